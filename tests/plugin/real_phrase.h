#pragma once

#include "context/hosted_phrase.h"
#include "plugin/quorvane_plugin.h"

// A plug-in with the real phrase and no editor, for PluginHost::Start. It makes its context at the first drop
// or state.

inline QuorvaneContext* newest_context = nullptr;

inline PluginRecord* make_real_plugin(InterfaceCall host)
{
    static constexpr PluginParts parts = {
        [](PApplication& application, RTSongRendererManager& manager) -> std::unique_ptr<HostedContext> {
            auto phrase = std::make_unique<HostedPhrase>(application, manager);
            newest_context = &phrase->Phrase();
            return phrase;
        },
        nullptr,
    };
    return (new QuorvanePlugin(host, parts))->Record();
}
