#include "editor/title_page.h"

#include "context/hosted_context.h"
#include "framework/threads/application.h"
#include "tests/eventually.h"
#include "tests/ui/desktop/hosted_window_test.h"
#include "ui/desktop/ui_thread.h"
#include "ui/paint/theme/color_manager.h"

namespace {

struct DropTarget : HostedContext {
    void Serialize(PBuffer&) override { }
    bool Unserialize(PBuffer&) override { return false; }
    bool DropFile(const PString& path) override
    {
        drops++;
        return path == "/good.mid";
    }
    uint32_t EditCount() const override { return 0; }
    void OnHostTransport(bool) override { }
    bool SetHostTempo(float) override { return false; }
    std::optional<TickRange> LoopRange() const override { return std::nullopt; }

    std::atomic<int> drops = 0;
};

class ThreadsTitlePage : public testing::Test {
protected:
    ThreadsTitlePage()
    {
        XServer::Start();
        XServer::Do("mousemove 5 5");
        host.emplace(500, 300);
        thread = UIThread::Get();
        thread->Call([&] {
            window = PlatformWindow::Open(host->Inner(), 500, 300, page.Client());
            page.Attach(*window);
        });
    }
    ~ThreadsTitlePage() override
    {
        thread->Call([&] {
            page.Detach();
            window.reset();
        });
    }

    void Drag(DragAction action, const std::string& file)
    {
        thread->Call([&] { page.Client().OnDrag({action, {250, 150}, {&file, 1}}); });
    }
    std::vector<uint32_t> Screen() const { return host->Pixels(500, 300); }

    PApplication application;
    DropTarget context;
    TitlePage page{application, context};
    std::optional<HostWindow> host;
    std::shared_ptr<UIThread> thread;
    std::unique_ptr<PlatformWindow> window;
    const uint32_t ground = UIColorManager::Instance().GetColor(UIColor::window_background) & 0xffffff;
};

}

TEST_F(ThreadsTitlePage, ShowsItsNameAndTakesDroppedFiles)
{
    ASSERT_TRUE(eventually([&] { return host->Pixel(0, 0) == ground; }));
    const std::vector<uint32_t> at_rest = Screen();
    EXPECT_GT(std::ranges::count_if(at_rest, [&](uint32_t pixel) { return pixel != ground; }), 500);

    Drag(DragAction::over, "/good.mid");
    EXPECT_TRUE(eventually([&] { return host->Pixel(0, 0) != ground; }));
    Drag(DragAction::left, "");
    EXPECT_TRUE(eventually([&] { return Screen() == at_rest; }));

    Drag(DragAction::dropped, "/bad.txt");
    EXPECT_TRUE(
        eventually([&] { return Screen() != at_rest && host->Pixel(0, 0) == ground; })); // says why not
    Drag(DragAction::dropped, "/good.mid");
    EXPECT_TRUE(eventually([&] { return Screen() == at_rest; }));
    EXPECT_EQ(context.drops, 2);

    page.ShowError("Something went wrong.");
    EXPECT_TRUE(eventually([&] { return Screen() != at_rest; }));
}

TEST_F(ThreadsTitlePage, IsResizedByItsCornerWithinItsLimits)
{
    ASSERT_TRUE(eventually([&] { return host->Pixel(0, 0) == ground; }));
    XServer::Do(HostWindow::PointerTo(495, 295) + " mousedown 1 " + HostWindow::PointerTo(525, 285));
    EXPECT_TRUE(eventually([&] { return window->TakeAskedSize() == WindowSize{530, 300}; }));
    host->Resize(530, 300);
    XServer::Do(HostWindow::PointerTo(400, 345) + " mouseup 1");
    EXPECT_TRUE(eventually([&] { return window->TakeAskedSize() == WindowSize{500, 350}; }));
}
