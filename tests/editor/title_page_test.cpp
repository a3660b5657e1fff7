#include "editor/title_page.h"

#include "context/hosted_context.h"
#include "ui/paint/theme/color_manager.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

struct DropTarget : HostedContext {
    void Serialize(PBuffer&) override { }
    bool Unserialize(PBuffer&) override { return false; }
    bool DropFile(const PString& path) override
    {
        dropped += path;
        return path == "good.mid";
    }
    uint32_t EditCount() const override { return 0; }
    void OnHostTransport(bool) override { }
    bool SetHostTempo(float) override { return false; }
    std::optional<TickRange> LoopRange() const override { return std::nullopt; }

    PString dropped;
};

}

TEST(TitlePage, ShowsItsNameAndTakesDroppedFiles)
{
    DropTarget context;
    TitlePage page(context);
    std::vector<uint32_t> memory(400 * 300);
    PBufferWindow pixels(memory.data(), 400, 300);
    auto paint = [&] {
        EXPECT_EQ(page.OnFrame(pixels), pixels.clip);
        EXPECT_FALSE(page.OnFrame(pixels).HasArea()); // nothing new
        return memory;
    };
    std::vector<uint32_t> at_rest = paint();
    uint32_t ground = UIColorManager::Instance().GetColor(UIColor::window_background);
    EXPECT_EQ(at_rest[0], ground);
    EXPECT_GT(std::ranges::count_if(at_rest, [=](uint32_t pixel) { return pixel != ground; }), 500);

    const std::string good[] = {"good.mid"};
    const std::string bad[] = {"bad.txt"};
    page.OnDrag({DragAction::over, {}, good});
    EXPECT_NE(paint()[0], ground);
    page.OnDrag({DragAction::left, {}, {}});
    EXPECT_EQ(paint(), at_rest);
    page.OnDrag({DragAction::dropped, {}, bad});
    EXPECT_NE(paint(), at_rest); // says why not
    page.OnDrag({DragAction::dropped, {}, good});
    EXPECT_EQ(paint(), at_rest);
    EXPECT_EQ(context.dropped, "bad.txtgood.mid");
}
