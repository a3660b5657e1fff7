#include "framework/buffer.h"
#include "framework/fourcc.h"
#include "phrase/controllers/phrase_controller.h"
#include "phrase/controllers/stored_controllers.h"
#include "phrase/instance/phrase_def.h"
#include "phrase/instance/phrase_instance.h"

namespace {

constexpr int version = 1;

}

PhraseController::PercussionTrackInfo::PercussionTrackInfo(PhraseController rhythm)
    : controller(std::make_unique<PhraseController>(std::move(rhythm)))
{
}

void PhraseController::WritePercussionTracks(PBuffer& target) const
{
    target.WriteUInt32(fourcc("PrcG"));
    target.WriteInt32(version);
    target.WriteInt32(percussion_tracks.Count());
    for (const PercussionTrackInfo& track : percussion_tracks) {
        target.WriteInt32(track.muted);
        target.WriteInt32(track.locked);
        target.WriteInt32(track.stored_flag);
        target.WriteInt32(track.drum_note);
        target.WriteInt32(track.offset);
        target.WriteInt16(0);
        track.controller->Write(target);
    }
    target.WriteInt16(0);
}

int PhraseController::ReadPercussionTracks(PBuffer& source)
{
    if (source.ReadUInt32() != fourcc("PrcG") || source.ReadInt32() != version)
        return -1;
    percussion_tracks.MakeEmpty();
    for (int count = source.ReadInt32(); count > 0 && !source.IsAtEnd(); count--) {
        bool muted = source.ReadInt32() != 0;
        bool locked = source.ReadInt32() != 0;
        bool stored_flag = source.ReadInt32() != 0;
        auto drum_note = static_cast<int16_t>(source.ReadInt32());
        int offset = read_ticks(source);
        source.ReadInt16();
        if (source.IsAtEnd())
            break;
        std::unique_ptr<PhraseController> rhythm = read_rhythm_controller(source);
        if (!rhythm)
            return -1;
        PercussionTrackInfo& track = percussion_tracks.Add(PercussionTrackInfo(std::move(*rhythm)));
        track.muted = muted;
        track.locked = locked;
        track.stored_flag = stored_flag;
        track.drum_note = drum_note;
        track.offset = offset;
    }
    source.ReadInt16();
    return 0;
}
