#pragma once

#include "platform/child_process.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace platform {

enum class FileDialogKind { open_file, open_files, pick_folder, save_file };

// One entry of a dialog's list of file types.
struct FileFilter {
    std::string name;
    std::string patterns; // "*.mid;*.midi"; "*.*" = all files
};

// What a file dialog asks of the user.
struct FileDialogRequest {
    FileDialogKind kind = FileDialogKind::open_file;
    std::string title = {};
    std::string folder = {}; // where it begins; the home folder when there is no such one
    std::string file_name = {}; // offered for saving
    std::vector<FileFilter> filters = {}; // the first is chosen
};

// The desktop's own dialog for choosing files: zenity or kdialog, in a process of its own. Saving asks before
// it gives the path of an existing file. Deleting this closes the dialog.
class FileDialog {
public:
    // Null when the user has neither program.
    static std::unique_ptr<FileDialog> Start(const FileDialogRequest& request);

    int ProcessId() const { return process_.Id(); }

    // The absolute paths that the user chose, none after a cancel. Nothing while the dialog is open: ask
    // again later. Never waits.
    std::optional<std::vector<std::string>> Result();

private:
    FileDialog(ChildProcess process, FileDialogKind kind) : process_(std::move(process)), kind_(kind) { }

    ChildProcess process_;
    FileDialogKind kind_;
};

}
