#pragma once

#include "framework/string.h"
#include "platform/file_dialog.h"

#include <functional>

class UIWindowBase;

// Lets the user choose files or a folder, in the desktop's own dialog. Where the desktop has none, a prompt
// asks for the path.
//
//     UIFilePanel panel(UIFilePanel::Kind::save_file, folder, "Keys.html", "Save shortcuts", write_table);
//     panel.filters = "HTML Files (*.html):*.html:All Files:*.*";
//     std::move(panel).Show(window);
class UIFilePanel {
public:
    using Kind = platform::FileDialogKind;

    // Runs on the window's looper, and only when something was chosen.
    using Completion = std::function<void(UIFilePanel&)>;

    // The file name is offered for saving.
    UIFilePanel(Kind kind, std::string_view folder, std::string_view file_name, std::string_view title,
        Completion on_chosen);

    // Returns at once, and the window takes no input until the dialog has ended: Escape, a press or closing
    // the window cancel it. From here on the panel owns itself, and goes after its callback.
    void Show(UIWindowBase& window) &&;

    // 0 once something was chosen, else -1.
    int Status() const { return paths_.empty() ? -1 : 0; }

    // The absolute path. With Kind::open_files all of them, each followed by a line break.
    PString Result() const;
    const std::vector<std::string>& Paths() const { return paths_; }

    // Names and patterns in turn, between colons. The first eight pairs count.
    PString filters;

private:
    using Shown = std::shared_ptr<UIFilePanel>;

    static void Watch(UIWindowBase& window, std::shared_ptr<platform::FileDialog> dialog, Shown panel);
    void Finish(std::vector<std::string> paths);

    platform::FileDialogRequest request_;
    Completion on_chosen_;
    std::vector<std::string> paths_;
};
