#pragma once

#include "framework/string.h"

#include <string>
#include <vector>

// The text in which libraries store their records, one line each:
//     name="Major"; shortname=",M"; notes=0,4,7; group2="Triads";
// A list stands on one record: getters read it, and while a list is being built, Add... writes it.
// Results are 0, or -1 when there is no such key or value.
class PropertyList {
public:
    enum class Mode { read, build };

    // Reads a file, packed or plain, or starts an empty text for one. The destructor writes what was built,
    // unless Save() or Discard() came first. Without a path a text is built in memory alone.
    PropertyList(const PString& path, Mode mode);

    // Reads a text in memory.
    explicit PropertyList(std::string_view text);

    ~PropertyList();
    PropertyList(const PropertyList&) = delete;
    PropertyList& operator=(const PropertyList&) = delete;

    // -1 when the file could not be read or holds something else than text.
    int Status() const { return status_; }

    // Walking. A list that was read stands on its first record.

    // The current line; empty for a blank one.
    std::string_view RecordText() const;
    std::string_view CommentText() const; // the line before it, without its "#"; empty when that is none
    bool IsAtEnd() const { return record_start_ >= text_.size(); }

    // Moves past the current line and the comments behind it, but not past a blank line.
    void NextRecord() { StandOn(NextStart()); }
    bool IsLastRecord() const { return NextStart() >= text_.size(); }

    // Reading. A key is also found when it is stored with a "_" in front.

    // The n-th number of a list such as `notes=0,4,7;`, also between quotes. What isn't a number reads as 0.
    int GetInt(std::string_view key, int& value, int index = 0) const;

    // The n-th text. A key that stands there twice has one list, continued.
    int GetString(std::string_view key, PString& text, int index = 0) const;

    // The first text; empty when the key is missing.
    int GetText(std::string_view key, PString& text) const;

    // The first text of "explanation", with its line breaks.
    int GetExplanation(PString& text) const;

    // Building. The first value makes a new field, further ones extend its list.

    void AddInt(std::string_view key, int value);
    void AddString(std::string_view key, std::string_view text);
    void AppendText(std::string_view text); // as it stands: fields, or whole lines
    void EndRecord() { AppendText("\r\n"); }

    // A line of its own at the beginning of a record. A file's first 32 bytes must be ASCII,
    // else it can't be read back: begin with a comment at least that long.
    void WriteComment(std::string_view text);

    // Writes the file, packed. The old one stays when this fails. 0 or -1.
    int Save();

    // Leaves the file as it is.
    void Discard() { path_.MakeEmpty(); }

private:
    enum class Values { texts, numbers };

    // Places in the text. Going through a list value by value goes on where the last search ended.
    struct Field {
        size_t key_start;
        size_t key_end;
        size_t list_start;
        size_t list_end;
        size_t value_start;
        int value_index;
        Values values = Values::texts; // as which the last search read the list
    };

    void ReadText(std::string_view text);
    size_t NextStart() const;
    void StandOn(size_t record_start);
    std::vector<Field>& Fields() const;
    int FindKey(std::string_view key, int first = 0) const;
    int FindValue(Field& field, int index, Values values, std::string_view& value) const;
    void AddValue(std::string_view key, std::string_view value);

    PString path_; // while there is something to write
    int status_ = 0;
    std::string text_;
    size_t record_start_ = 0;

    // The fields of the current record that have values, found when they are first asked for.
    mutable std::vector<Field> fields_;
    mutable bool has_fields_ = false;
};
