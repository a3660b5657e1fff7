#pragma once

#include <string_view>

struct LoadedPluginInfo;

// Answers which instrument plug-ins are loaded. Quorvane is a plug-in itself and leaves instruments to its
// host, so none ever is.
class InstrumentManager {
public:
    static const InstrumentManager& Get()
    {
        static constexpr InstrumentManager manager;
        return manager;
    }

    const LoadedPluginInfo* FindLoaded(std::string_view path) const { return nullptr; }
};
