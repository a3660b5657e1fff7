#pragma once

#include "platform/descriptor.h"

#include <optional>
#include <string>
#include <vector>

namespace platform {

// Another program that runs for us, and what it writes to its standard output. No shell reads the arguments.
// It inherits none of the host's open files, blocked signals or LD_LIBRARY_PATH.
class ChildProcess {
public:
    // The first argument names the program, which is looked for on the PATH. Nothing when it isn't there.
    static std::optional<ChildProcess> Start(const std::vector<std::string>& arguments);

    // Ends the program, and what it has started, if it still runs.
    ~ChildProcess();
    ChildProcess(ChildProcess&& other) noexcept;

    int Id() const { return id_; }

    // All its output once it has ended; nothing until then. Never waits. There is no exit status: hosts that
    // collect all their children take it away.
    std::optional<std::string> Output();

private:
    ChildProcess(int id, Descriptor pipe) : id_(id), pipe_(std::move(pipe)) { }
    bool IsRunning();

    int id_; // 0 once it has ended
    Descriptor pipe_;
    std::string output_;
};

// Opens a file, a folder or an address in the program that the user's desktop has for it, and leaves that
// running. Files go by their absolute path. False when `xdg-open` couldn't be started.
bool open_with_desktop(const std::string& target);

}
