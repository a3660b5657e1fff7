#pragma once

#include "framework/threads/process_wide.h"
#include "host/transport_bar.h"

class FrameWindow;
class PFontEngine;
class PluginHost;
class UIColorManager;

// Where a person uses a plug-in: its editor, with the transport above. One thread uses it.
class PluginWindow {
public:
    // Null without a display.
    static std::unique_ptr<PluginWindow> Open(PluginHost& host);
    ~PluginWindow();

    TransportBar& Bar() { return bar_; }

    // Handles what happens during a frame. False when the user has closed the window.
    bool RunFrame();

private:
    explicit PluginWindow(PluginHost& host);
    bool OpenFrame();

    ProcessWide<PFontEngine>::User fonts_;
    ProcessWide<UIColorManager>::User colors_;
    PluginHost& host_;
    TransportBar bar_;
    std::unique_ptr<FrameWindow> frame_;
};
