#include "context/hosted_phrase.h"
#include "editor/window/plugin_editor.h"
#include "plugin/quorvane_plugin.h"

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
