#include "tests/ui/core/probe.h"
#include "tests/ui/paint/canvas.h"
#include "ui/desktop/input/keyboard.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t rows = fourcc("rows");

struct ThreadsDrags : testing::Test, ProbedWindow {
    ThreadsDrags()
    {
        target->AcceptDrops(UIWindowBase::dropped_files);
        target->AcceptDrops(rows);
        target->on_drop = [this](UIElement&, PMessage* message) { LogDrop("target", *message); };
        auto on_stray_drop = [](void* self, PMessage* message) {
            static_cast<ThreadsDrags*>(self)->LogDrop("looper", *message);
            return true;
        };
        window.AddMessageHandler(UIWindowBase::dropped_files, on_stray_drop, this);
    }

    void LogDrop(const char* who, const PMessage& message)
    {
        PPoint at;
        message.FindPoint("drop_point", at);
        const int files = message.CountData("file");
        log.Add(PString::Format("%s gets %d files, effect %d at", who, files, message.GetInt32("drop_effect"))
                    .CStr(),
            at);
    }

    void DragOnPress(const PMessage& message, const DragImages& images = {})
    {
        source->on_release = [](UIElement&, PPoint) {};
        source->on_press = [=, this](UIElement&, const MouseEvent&) {
            log.Add(window.DragFilesOut(message, images) ? "taken" : "not taken");
        };
    }

    void TellWhoseDropComes()
    {
        target->on_drop = [this](UIElement&, PMessage* message) {
            log.Add(window.IsDraggingOut(message->FindCString("file")) ? "own" : "another's");
        };
    }

    Probe* source = Add("source", {0, 0, 100, 100});
    Probe* target = Add("target", {200, 0, 300, 100}, Probe::hoverable);
};

TEST_F(ThreadsDrags, DroppedFilesGoToTheirTargetOrTheLooperButNotThroughALayer)
{
    test.DragFiles(DragAction::over, {210, 10}, {"/a.mid", "/b.mid"});
    test.DragFiles(DragAction::dropped, {210, 10}, {"/a.mid", "/b.mid"});
    EXPECT_EQ(log.Take(),
        "target entered with drag 210,10; target gets 2 files, effect 1 at 210,10; target left -1,-1");

    test.DragFiles(DragAction::dropped, {10, 10}, {"/a.mid"});
    EXPECT_EQ(log.Take(), "looper gets 1 files, effect 1 at 10,10");

    AddLayer("", {200, 0, 300, 100}, {});
    test.DragFiles(DragAction::dropped, {210, 10}, {"/a.mid"});
    EXPECT_EQ(log.Take(), "");
}

TEST_F(ThreadsDrags, FilesGoOutThroughTheDesktopAndOurOwnTargetsSeeThem)
{
    PMessage files(UIWindowBase::dropped_files);
    files.AddCString("file", "/a.mid");
    files.AddCString("file", "/b.mid");
    DragOnPress(files);
    test.Press({10, 10});
    EXPECT_EQ(test.desktop.dragged_files, (std::vector<std::string>{"/a.mid", "/b.mid"}));
    EXPECT_TRUE(window.IsDraggingOut("/a.mid"));

    test.DragFiles(DragAction::over, {210, 10}, test.desktop.dragged_files);
    test.DragFiles(DragAction::left, {}, {});
    test.Release();
    EXPECT_EQ(log.Take(), "target entered with drag 210,10; target left -1,-1; taken");
}

TEST_F(ThreadsDrags, ADropCanBeToldToBeOurOwnButNotOnceTheDragIsOver)
{
    auto drop = [&] { test.DragFiles(DragAction::dropped, {210, 10}, {"/a.mid"}); };
    const std::pair<std::function<void()>, const char*> ends[] = {
        {[&] {
             test.Together([&] {
                 drop();
                 test.Release();
             });
         },
            "own; taken"},
        {[&] { test.Release(); }, "taken"},
        {[&] {
             test.Close();
             test.Reopen();
         },
            "not taken"},
        {[&] {
             test.Do([&] { test.Root().DeleteChild(source); });
             test.Release();
         },
            "not taken"},
    };
    PMessage files(UIWindowBase::dropped_files);
    files.AddCString("file", "/a.mid");
    TellWhoseDropComes();
    for (const auto& [end, told] : ends) {
        DragOnPress(files);
        test.Press({10, 10});
        end();
        EXPECT_EQ(log.Take(), told);
        drop();
        EXPECT_EQ(log.Take(), "another's");
    }
}

TEST_F(ThreadsDrags, AnOwnDropIsKnownWhenTheLooperComesToItDuringTheNextDrag)
{
    TellWhoseDropComes();
    test.Do([this] { window.Wait(1000); });
    for (const char* path : {"/a.mid", "/b.mid"}) {
        PMessage files(UIWindowBase::dropped_files);
        files.AddCString("file", path);
        DragOnPress(files);
        test.Press({10, 10});
        if (test.desktop.dragged_files == std::vector<std::string>{"/b.mid"})
            test.Advance(1000);
        test.DragFiles(DragAction::dropped, {210, 10}, {path});
        test.Release();
    }
    EXPECT_EQ(log.Take(), "taken; own; own; taken");
}

TEST_F(ThreadsDrags, OtherMessagesAreDraggedInsideWithTheirImage)
{
    const Canvas moved(10, 10, 0xFF00FF00);
    const Canvas copied(10, 10, 0xFF0000FF);
    DragOnPress(PMessage(rows), {.image = &moved.view, .hot = {8, 8}, .copy_image = &copied.view});
    test.Press({10, 10});
    test.Move({150, 50});
    EXPECT_GT(test.Pixel(142, 42) & 0xFF00, 0xF000u);
    test.desktop.modifiers = ModifierKey::ctrl;
    test.Move({210, 50});
    EXPECT_GT(test.Pixel(202, 42) & 0xFF, 0xF0u);
    EXPECT_EQ(test.Pixel(142, 42), 0xFF000000);

    test.Together([&] {
        test.Move({220, 50});
        test.Release();
    });
    EXPECT_EQ(log.Take(),
        "target entered with drag 210,50; target moved with drag 220,50; "
        "target gets 0 files, effect 1 at 220,50; target left -1,-1; taken; target entered 220,50");
    EXPECT_TRUE(window.Layers().empty());
}

TEST_F(ThreadsDrags, EscapeGivesUp)
{
    DragOnPress(PMessage(rows));
    test.Press({10, 10});
    test.Move({210, 50});
    EXPECT_TRUE(test.Key(NamedKey::escape));
    test.Release();
    EXPECT_EQ(log.Take(), "target entered with drag 210,50; target left -1,-1; not taken");
}

}
