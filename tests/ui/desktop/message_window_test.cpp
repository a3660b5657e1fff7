#include "ui/desktop/message_window.h"

#include "platform/message_box.h"
#include "tests/host_window.h"
#include "tests/x_server.h"
#include "ui/desktop/ui_thread.h"

#include <gtest/gtest.h>
#include <thread>

TEST(ThreadsMessageWindow, ClosesWithThePlugIns)
{
    XServer::Start();
    std::thread owner([] {
        XServer::Do("search --sync --onlyvisible --name Quorvane");
        close_message_windows();
    });
    show_message_window("Error", "Nobody reads this.");
    owner.join();
}

TEST(ThreadsMessageWindow, StaysUntilTheUserHasReadIt)
{
    XServer::Start();
    std::shared_ptr<UIThread> thread = UIThread::Get();
    ASSERT_TRUE(thread);
    std::thread user([] {
        XServer::Do("search --sync --onlyvisible --name Quorvane windowfocus --sync");
        XServer::Do("key Return");
    });
    platform::show_message_box("Fatal error", "Cannot locate the data files.");
    user.join();
}
