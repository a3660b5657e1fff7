#include "song/instruments/instrument.h"

#include "song/instruments/soundfont_player.h"

#include <algorithm>

void Instrument::Assign(const Instrument& source)
{
    Instrument assigned = source;
    assigned.channel = channel;
    assigned.port = port;
    if (source.kind == sound_font)
        assigned.loaded_sound_font = SoundFontPlayer::Load(source.file_path);
    if (assigned.loaded_sound_font) {
        assigned.loaded_sound_font->Player().ProgramSelect(*assigned.loaded_sound_font,
            std::max(assigned.program, 0), std::max(assigned.bank_msb, 0), channel);
    }
    *this = std::move(assigned);
}
