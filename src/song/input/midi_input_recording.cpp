#include "song/input/midi_input_recording.h"

#include "music/midi.h"

MidiInputRecording::MidiInputRecording(RTMidiEventHandler& input, Content content)
    : input_(input), content_(content)
{
    input_.AddListener(this, [this](const RTMidiEventHandler::Event& event) { Record(event); });
}

std::vector<MidiInputRecording::Message> MidiInputRecording::Messages() const
{
    std::lock_guard guard(mutex_);
    return messages_;
}

void MidiInputRecording::Record(const RTMidiEventHandler::Event& event)
{
    std::lock_guard guard(mutex_);
    bool is_note_on = midi::kind_of(event.status) == midi::note_on;
    bool is_note_off = midi::kind_of(event.status) == midi::note_off;
    if (is_note_off && !held_notes_[event.data1]) // the note began before the recording, or has already ended
        return;
    if (!is_note_on && !is_note_off && (content_ == notes || messages_.empty()))
        return;
    if (is_note_on || is_note_off)
        held_notes_.set(event.data1, is_note_on);
    if (messages_.empty())
        start_us_ = event.time_us;
    int time = static_cast<int>((event.time_us - start_us_) / 1000);
    messages_.push_back({time, event.status, event.data1, event.data2});
}
