#pragma once

#include "framework/string.h"

#include <memory>
#include <optional>

class PBuffer;
class PhraseController;

// Controllers are stored without their descriptions: each is read into a copy of the generator that its name
// calls for. The buffers stand at the beginning of a controller's chunk.

// The name of the controller that comes next, without moving the buffer. Nothing when the data is cut short.
std::optional<PString> peek_controller_name(const PBuffer& source);

// A rhythm generator, also under a name that it had in older versions. One that nobody knows does nothing,
// but keeps its name. Null when the data is damaged.
std::unique_ptr<PhraseController> read_rhythm_controller(PBuffer& source);

// Null also when there is no such variation: the next save would lose it.
std::unique_ptr<PhraseController> read_variation(PBuffer& source);
