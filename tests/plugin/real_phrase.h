#pragma once

#include "context/hosted_phrase.h"
#include "tests/plugin/test_parts.h"

// A plug-in with the real phrase and a TestEditor, for PluginHost::Start. It makes its context at the first
// drop, state or opening.

inline QuorvaneContext* newest_context = nullptr;

inline PluginRecord* make_real_plugin(InterfaceCall host)
{
    static constexpr PluginParts parts = {
        [](PApplication& application, RTSongRendererManager& manager) -> std::unique_ptr<HostedContext> {
            auto phrase = std::make_unique<HostedPhrase>(application, manager);
            newest_context = &phrase->Phrase();
            return phrase;
        },
        [](PApplication&, HostedContext&) -> std::unique_ptr<HostedEditor> {
            return std::make_unique<TestEditor>();
        },
    };
    return (new QuorvanePlugin(host, parts))->Record();
}
