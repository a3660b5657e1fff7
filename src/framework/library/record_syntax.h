#pragma once

#include "framework/string.h"

// The syntax of a library record, for all that read or write one:
//     key=value,value; key=value;
// A value is a text between double quotes, a block between braces, or bare text. Between quotes a backslash
// protects the character behind it.

// Where the line ends that `start` stands in: at its first CR or LF, or with the text.
size_t end_of_line(std::string_view text, size_t start = 0);

// Places in the record's line. A key that stands alone has no list: its start is 0.
struct RecordField {
    size_t key_start = 0;
    size_t key_end = 0;
    size_t list_start = 0;
    size_t list_end = 0;
};

// Reads the next field and moves the position behind it. False at the end of the line.
// What follows a key but isn't "=" or ";" ends the line.
bool next_field(std::string_view line, size_t& position, RecordField& field);

// Where the value that begins at `start` ends: at its "," or ";", or with the text.
size_t end_of_value(std::string_view text, size_t start);

// Whether the text is one value between quotes and nothing else.
bool is_quoted(std::string_view text);

// A value as it is meant: without its quotes, if it has any.
PString unquoted(std::string_view value);

// The text between quotes, on one line.
PString quoted(std::string_view text);
