#include "host/plugin_window.h"

#include "host/frame_window.h"
#include "host/plugin_host.h"
#include "platform/clock.h"
#include "ui/paint/text/font_engine.h"
#include "ui/paint/theme/color_manager.h"

std::unique_ptr<PluginWindow> PluginWindow::Open(PluginHost& host)
{
    std::unique_ptr<PluginWindow> window(new PluginWindow(host));
    return window->OpenFrame() ? std::move(window) : nullptr;
}

PluginWindow::PluginWindow(PluginHost& host) : host_(host), bar_(host.transport) { }

bool PluginWindow::OpenFrame()
{
    WindowSize size;
    if (host_.Record().flags & PluginFlag::has_editor) {
        EditorBounds bounds = host_.GetEditorBounds();
        size = {bounds.right - bounds.left, bounds.bottom - bounds.top};
    }
    frame_ = FrameWindow::Open(host_.AskForText(PluginCall::get_name),
        {bar_, TransportBar::height, TransportBar::least_width}, size);
    if (!frame_)
        return false;
    host_.on_resize = [this](int width, int height) { return frame_->ResizeContent({width, height}); };
    if (frame_->Content() && !host_.OpenEditor(frame_->Content()))
        bar_.SetNotice("The editor doesn't open");
    return true;
}

PluginWindow::~PluginWindow()
{
    if (!frame_)
        return;
    if (frame_->Content())
        host_.CloseEditor();
    host_.on_resize = nullptr;
}

bool PluginWindow::RunFrame()
{
    constexpr int64_t frame_us = 33'000;
    host_.Idle();
    return frame_->Run(platform::steady_us() + frame_us);
}
