#pragma once

// "Acoustic Piano" for 0, and "No PRG" outside 0 to 127.
const char* general_midi_program_name(int program);
