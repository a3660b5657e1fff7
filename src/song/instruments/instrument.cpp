#include "song/instruments/instrument.h"

#include "song/instruments/instrument_manager.h"
#include "song/instruments/soundfont_player.h"

#include <algorithm>

Instrument Instrument::Host()
{
    Instrument host;
    host.name = "Host";
    return host;
}

void Instrument::Assign(const Instrument& source)
{
    Instrument assigned = source;
    assigned.channel = channel;
    assigned.port = port;
    if (source.kind == sound_font) {
        assigned.loaded_sound_font = SoundFontPlayer::Load(source.file_path);
        if (port >= first_preview_port && port <= last_preview_port)
            assigned.channel = SoundFontPlayer::channel_count - 1 - (port - first_preview_port);
    }
    if (assigned.loaded_sound_font) {
        assigned.loaded_sound_font->Player().ProgramSelect(*assigned.loaded_sound_font,
            std::max(assigned.program, 0), std::max(assigned.bank_msb, 0), assigned.channel);
    }
    *this = std::move(assigned);
}

const LoadedPluginInfo* Instrument::GetLoadedPlugin() const
{
    return InstrumentManager::Get().FindLoaded(file_path);
}
