#pragma once

#include "framework/threads/looper.h"
#include "framework/threads/pending_calls.h"

// The root of one plug-in instance: the looper "APP" with the well-known folders and the settings,
// which one file keeps between runs. Its owner quits it, then deletes it.
class PApplication : public PLooper {
public:
    // The code of the message that asks for the editor's window to be closed.
    static constexpr uint32_t close_editor = fourcc("QWIT");

    PApplication();

    // Saves the settings once more, unless SaveSettingsFile(Save::last) or EndWithoutSaving() came last.
    ~PApplication() override;

    // Folders, without a final slash; empty where there is none.

    const PString& DocumentsFolder() const { return documents_folder_; }
    const PString& GetCommonDocumentsFolder() const { return common_documents_folder_; }
    const PString& TemporaryFolder() const { return temporary_folder_; }

    PString data_folder; // the product's, set by the owner
    PString alternative_base_folder; // looked at first for the data folder

    // Settings. Fields of their own and a nested message for each context.

    PMessage settings;

    // Results are 0 or -1. The file loaded last isn't read again. A missing file leaves the settings as they
    // are, a damaged one leaves them empty.
    int LoadSettingsFile(const PString& path);

    enum class Save {
        interim, // they are saved again when the application ends
        last,
    };

    // Into the file loaded last. The user hears of a failure, and the old file stays.
    int SaveSettingsFile(Save save);

    // For an instance that has changed no settings: the file may hold newer ones of another instance.
    void EndWithoutSaving() { is_saved_at_end_ = false; }

private:
    PString documents_folder_;
    PString common_documents_folder_;
    PString temporary_folder_;
    PString settings_file_;
    bool is_saved_at_end_ = true;
};
