#pragma once

#include <cstdint>

struct AudioTransport;
struct Instrument;

// Plays single notes outside any song, as when the user clicks one, and stops them. Without a transport they
// go to the process's current one.

void rt_preview_note_on(int channel, int note, int velocity, AudioTransport* transport = nullptr);
void rt_preview_note_off(int channel, int note, int velocity, AudioTransport* transport = nullptr);

// Anything else: a controller, pitch bend or pressure. The status comes without its channel.
void rt_preview_message(
    uint8_t status, int channel, int data1, int data2, AudioTransport* transport = nullptr);

void rt_send_all_notes_off(const Instrument& instrument, int channel, AudioTransport* transport = nullptr);

// The length is in ticks.
void rt_schedule_preview_note(float tempo, const Instrument& instrument, int channel, int length, int note,
    int velocity, AudioTransport* transport = nullptr);
