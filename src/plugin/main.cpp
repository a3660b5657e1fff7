#include "context/hosted_phrase.h"
#include "editor/window/plugin_editor.h"
#include "plugin/quorvane_plugin.h"

// Hosts may leave by exit() while the threads of open plug-ins are at work, so no static object of this
// library ends. Nothing is lost by it: the library stays loaded until the process is gone.
extern "C" int __cxa_atexit(void (*)(void*), void*, void*) noexcept
{
    return 0;
}

// What hosts look for in the library.
extern "C" [[gnu::visibility("default")]] PluginRecord* VSTPluginMain(InterfaceCall host)
{
    static constexpr PluginParts parts = {
        [](PApplication& application, RTSongRendererManager& manager) -> std::unique_ptr<HostedContext> {
            return std::make_unique<HostedPhrase>(application, manager);
        },
        [](PApplication& application, HostedContext& context) -> std::unique_ptr<HostedEditor> {
            return std::make_unique<PluginEditor>(application, static_cast<HostedPhrase&>(context).Phrase());
        },
    };
    PluginRecord* plugin = nullptr;
    if (host)
        run_guarded("start", [&] { plugin = (new QuorvanePlugin(host, parts))->Record(); });
    return plugin;
}
