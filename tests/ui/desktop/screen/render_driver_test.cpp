#include "ui/desktop/screen/render_driver.h"

#include "tests/eventually.h"
#include "tests/ui/desktop/hosted_window_test.h"

using ThreadsRenderDriver = HostedWindowTest;

TEST_F(ThreadsRenderDriver, ServesTheNextWindowUnlessItFails)
{
    // This X server has no OpenGL.
    for (auto [wanted, used] :
        {std::pair{"software", "software"}, {"Software", ""}, {"opengl", ""}, {"", ""}}) {
        SCOPED_TRACE(wanted);
        ui_set_render_driver(wanted);
        window.reset();
        host->Resize(400, 300);
        window = PlatformWindow::Open(host->Inner(), 400, 300, client);
        EXPECT_EQ(window->RenderDriver(), used);
        client.Paint(0xff50a060);
        EXPECT_TRUE(eventually([&] { return host->Pixel(399, 299) == 0x50a060u; }));
        host->Resize(500, 400);
        EXPECT_TRUE(eventually([&] { return host->Pixel(499, 399) == 0x50a060u; }));
    }
}

TEST(RenderDriver, ReportsEachDriver)
{
    std::vector<std::string> names = ui_render_driver_names();
    ASSERT_EQ(names.back(), "software");
    std::string report = ui_render_driver_report().CStr();
    EXPECT_TRUE(report.starts_with(std::to_string(names.size()) + " render drivers found:\n[0] '"));
    EXPECT_NE(report.find("] 'software':   SW "), std::string::npos) << report;
    EXPECT_NE(report.find("TXTR     formats={0x16362004, 0x"), std::string::npos) << report;
    EXPECT_TRUE(report.ends_with("}\n"));
}
