#pragma once

#include "framework/threads/looper.h"

// The root of one plug-in instance: the looper "APP" with the well-known folders and the settings,
// which one file keeps between runs. Its owner quits it, then deletes it.
//
// All instances share that file. Each stores what was changed in it, and leaves the rest as the file has it.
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

    // Takes over what others have changed since. What was changed here stays.
    void RefreshSettings();

    // For whoever changes a setting that several instances have, from any thread: a message with nothing but
    // the new value, below the names of its contexts. The last change is stored, whichever instance ends
    // last.
    void SettingChanged(const PMessage& change);

    // Once all have loaded theirs, and added the defaults of what was missing: none of that is a change.
    void SettingsLoaded();

    // Brings those changes of all instances into the settings; the file gets them in any case.
    void TakeLastChanges();

    enum class Save {
        interim, // they are saved again when the application ends
        last,
    };

    // Into the file loaded last. After a failure the old file stays. The user hears of it, but not again from
    // every instance that ends, until one could save.
    int SaveSettingsFile(Save save);

    // For an instance that has changed no settings, and needn't store the defaults.
    void EndWithoutSaving() { is_saved_at_end_ = false; }

private:
    struct LastChanges;
    PMessage WithChanges(PMessage stored) const;
    bool StoreChanges();

    const std::shared_ptr<LastChanges> last_changes_; // of all instances, for as long as one lives
    PString documents_folder_;
    PString common_documents_folder_;
    PString temporary_folder_;
    PString settings_file_;
    PMessage unchanged_settings_; // as they were when they were last loaded, read or written here
    bool is_saved_at_end_ = true;
};
