#pragma once

#include <compare>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

class PString;
template <typename T> class TObjectList;

// The text of the whole system: UTF-8, zero-terminated, up to 47 bytes without the heap.
class PString {
public:
    PString() = default;
    PString(const char* text) : PString(text ? std::string_view(text) : std::string_view()) { }
    PString(std::string_view text) { Set(text); }
    PString(const std::string& text) : PString(std::string_view(text)) { }
    explicit PString(const char16_t* text) { AssignWide(text); }

    // At most `length` bytes, up to a zero byte; -1 = all of it.
    PString(const char* text, int length) { Assign(text, length); }

    PString(const PString& other) : PString(other.View()) { }
    PString(PString&& other) noexcept { Take(other); }
    ~PString() { ReleaseHeap(); }

    // Formats like printf, with a point in numbers whatever locale the host has set.
    // The format is always our own text, never one from a file, a user or a host.
    static PString Format(const char* format, ...) __attribute__((format(printf, 1, 2)));

    // The source may be a part of this text.
    void Assign(const char* text, int length = -1);
    PString& operator=(const PString& other);
    PString& operator=(PString&& other) noexcept;
    PString& operator=(const char* text);
    PString& operator=(std::string_view text);
    PString& operator=(const std::string& text) { return *this = std::string_view(text); }

    // Reading

    const char* CStr() const { return text_; }
    std::string_view View() const { return {text_, static_cast<size_t>(length_)}; }
    operator std::string_view() const { return View(); }
    int Length() const { return length_; }
    bool IsEmpty() const { return length_ == 0; }
    char operator[](int index) const { return text_[index]; }

    // Into the text at an index that is clamped to it; the length itself gives the final zero.
    const char* PtrAt(int index) const;

    // Every text contains the empty one, but none starts or ends with it.
    bool Contains(std::string_view text) const { return View().find(text) != std::string_view::npos; }
    bool StartsWith(std::string_view prefix) const { return !prefix.empty() && View().starts_with(prefix); }
    bool EndsWith(std::string_view suffix) const { return !suffix.empty() && View().ends_with(suffix); }

    // Changing

    void MakeEmpty() { Set({}); }
    void Append(std::string_view text);
    void AppendChar(char character) { Append({&character, 1}); }
    PString& operator+=(std::string_view text)
    {
        Append(text);
        return *this;
    }

    // From left to right, going on behind each replacement. An empty searched text changes nothing.
    void ReplaceAll(std::string_view searched, std::string_view replacement);

    // Deriving

    PString Replace(std::string_view searched, std::string_view replacement) const;
    PString WithoutChar(char character) const;

    // Appends the pieces to the list. A run of separators counts as one; a piece that begins with a double
    // quote reaches over separators to its closing quote, and keeps both quotes.
    void Split(TObjectList<PString*>& pieces, char separator) const;

    // Of a path, divided at its last '/' or, without one, at its last '\'.
    PString GetDirectory() const;
    PString GetFileName() const;

    // Characters that file systems refuse become look-alikes and come back when decoded. A file name has
    // its backslashes encoded too; in a file path they divide folders.
    PString EncodeFilePath() const;
    PString EncodeFileName() const;
    PString DecodeFileName() const;

    // Numbers as users see them, with this text as the display format: see value_format.h.
    PString FormatValue(float value) const;
    float ParseValue(const char* typed) const;

    // UTF-16, for peers that speak it. A byte-order mark in front is skipped.

    void AssignWide(const char16_t* text);
    std::u16string GetWide() const;
    const char* GetUTF8() const { return text_; }

    // Friends, so that they don't take part in comparing two views.
    friend bool operator==(const PString& a, const PString& b) { return a.View() == b.View(); }
    friend bool operator==(const PString& a, std::string_view b) { return a.View() == b; }
    friend bool operator==(const PString& a, const char* b) { return a.View() == std::string_view(b); }
    friend std::strong_ordering operator<=>(const PString& a, const PString& b)
    {
        return a.View() <=> b.View();
    }

private:
    static constexpr int inline_capacity = 47;

    void Set(std::string_view text);
    void Take(PString& other) noexcept;
    void GrowTo(int capacity);
    void ReleaseHeap();

    char* text_ = inline_text_;
    int length_ = 0;
    int capacity_ = inline_capacity;
    char inline_text_[inline_capacity + 1] = {};
};

PString operator+(const PString& a, std::string_view b);

template <> struct std::hash<PString> {
    size_t operator()(const PString& text) const { return std::hash<std::string_view>()(text.View()); }
};

// -1, 0 or 1. Only a to z are folded; bytes of 128 and above come before every ASCII character.
int strcmp_nocase(const char* a, const char* b);
int strncmp_nocase(const char* a, const char* b, int count);

// Reads the character at `index` and moves the index behind it. Bytes that aren't UTF-8 give U+FFFD, each.
char32_t next_utf8(std::string_view text, size_t& index);
void append_utf8(std::string& text, char32_t code);

char fold_case(char character);
PString to_lower(std::string_view text);

// The sum of the text's 4-byte little-endian groups: settings are found by it.
uint32_t string_word_sum(std::string_view text);

// Makes sure that no tag of rich text begins in a text, such as a user's name for something that is shown
// between tags of ours.
PString escape_markup(std::string_view text);
