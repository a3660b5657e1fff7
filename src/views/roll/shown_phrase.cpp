#include "views/roll/shown_phrase.h"

#include "song/song.h"
#include "song/tracks/track.h"

namespace {

PhraseNoteList notes_of(const PhraseInstance& instance, PhraseEditorType type)
{
    const DeepPtr<PhraseController>& generator = instance.def.generator_controller;
    switch (type) {
    case PhraseEditorType::rendered:
        return instance.events;
    case PhraseEditorType::editing:
    case PhraseEditorType::working:
        return instance.editor_notes;
    case PhraseEditorType::definition:
        return instance.def.notes;
    case PhraseEditorType::generator:
        break;
    }
    return generator && generator->notes ? *generator->notes : PhraseNoteList();
}

const PhraseInstance& topmost_parent(const PhraseInstance& instance)
{
    const PhraseInstance* root = &instance;
    while (root->parent)
        root = root->parent;
    return *root;
}

} // namespace

ShownPhrase::ShownPhrase(std::shared_ptr<const PhraseNoteList> shown_notes)
    : notes(std::move(shown_notes)), index(*notes), length(notes->length)
{
}

ShownPhrase::ShownPhrase(PhraseInstance& instance, PhraseEditorType type)
    : ShownPhrase(std::make_shared<PhraseNoteList>(notes_of(instance, type)))
{
    position = instance.position;
    pre_roll = std::min(instance.rendered_start, 0);
    if (!shows_working_notes(type) || length <= 0)
        length = instance.GetRootLength();

    is_marked = instance.marked;
    is_muted = instance.muted;
    is_edited = instance.def.flags & PhraseDef::edited;
    has_parent = instance.parent;

    const PhraseDef& source = topmost_parent(instance).def;
    is_audio = source.flags & PhraseDef::audio;
    samples = source.audio_samples;
    if (const auto* track = dynamic_cast<const Track*>(instance.track)) {
        color = oklch_to_argb(track->colour.hue, track->colour.chroma, track->colour.lightness, 1);
        tempo = track->song ? track->song->TempoAt(position) : tempo;
    }
}

std::vector<ShownPhrase> shown_phrases_of(Track& track, PhraseEditorType type)
{
    std::unique_lock<std::recursive_mutex> song_lock;
    if (track.song)
        song_lock = std::unique_lock(track.song->Mutex());

    std::vector<ShownPhrase> phrases;
    for (const std::shared_ptr<PhraseInstance>& instance : track.Instances())
        phrases.emplace_back(*instance, type).is_from_track = true;
    return phrases;
}
