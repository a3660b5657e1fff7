#pragma once

#include "framework/string.h"
#include "framework/threads/process_wide.h"
#include "ui/paint/text/font_face.h"

#include <atomic>
#include <deque>
#include <map>
#include <mutex>
#include <tuple>
#include <vector>

class PSmallBitmapCache;
struct PBufferWindow;

// A face at a size. It never changes; equal requests get the same font.
struct PFont {
    // A style is a sum of these.
    enum Style : int {
        regular = 0,
        bold = 0x001,
        italic = 0x002,
        underline = 0x004, // drawn by texts with tags
        not_smoothed = 0x010, // carried along, but glyphs are always smooth
        condensed = 0x020, // three quarters as wide
        narrow = 0x040, // half as wide
        black = 0x080, // heavier than bold
        medium = 0x100,
        light = 0x200,
        thin = 0x400,
    };

    const PString name; // as it was asked for: "system+2", "Roboto", "chord"
    const int flags; // a sum of Style
    const float size; // in points, which are pixels; below 0: pixels from the highest to the lowest letter
    const int rotation; // degrees: 0, 90 or 270

    // Whole pixels.
    const int ascent; // above the baseline
    const int descent; // below it
    const int gap; // between two lines, at least 2
    const int text_height; // of a measured text
    int LineStep() const { return ascent + descent + gap; } // from one baseline to the next

    const std::shared_ptr<PSmallBitmapCache> glyphs; // used with the engine's lock held
};

// Measured texts are never wider, in pixels: floats still count every one of them.
constexpr int widest_text = 1 << 24;

// The size of a measured text, in pixels.
struct PTextSize {
    int width = 0;
    int height = 0;

    bool operator==(const PTextSize&) const = default;
};

// Every font of the process. A text is UTF-8 and ends at its first zero byte; characters that a face lacks
// come from a face of symbols. Any thread may ask.
//
// A font's name is a role ("system", "chord"), a family ("Roboto"), or one of the logical names: "system-6"
// to "system+24" are so many points more or less than 12, whatever text size the user has set; "systembold",
// "systemmedium", "systemcond", "systemfixed" and "systemnonaa" are styles of the system font.
class PFontEngine {
public:
    // Opens the embedded faces; "system" and "chord" are "Roboto" until somebody sets them.
    PFontEngine();
    ~PFontEngine();

    static PFontEngine& Instance() { return ProcessWide<PFontEngine>::Instance(); }

    // Every operation takes the engine's lock. Who has many of them to do holds it around them all.
    // A window's lock is taken before it, never after.
    [[nodiscard]] std::unique_lock<std::recursive_mutex> Hold() { return std::unique_lock(mutex_); }

    // Text size of the interface

    // 12 points and the user's offset, times the scale of the display: for the fonts that are asked for from
    // now on. The system font's line height stays what it was when it was first asked for.
    void SetTextSize(int offset, int display_scale);

    // The text size times a factor, in whole pixels: spacing and icons grow with it.
    float ScaledFontSize(float factor) const;

    // Fonts, never null

    // A size of 0 is the interface's text size. No name is "system".
    std::shared_ptr<PFont> GetFont(
        float size, std::string_view name = {}, int flags = PFont::regular, int rotation = 0);
    std::shared_ptr<PFont> GetSystemFont() { return GetFont(0, "system"); }
    std::shared_ptr<PFont> GetSystemMediumFont() { return GetFont(0, "systemmedium"); }

    // For the rows of lists: letters as high as a line of the system font, less 4 pixels.
    std::shared_ptr<PFont> GetRowFont(int flags = PFont::regular);
    std::shared_ptr<PFont> GetRowMediumFont() { return GetRowFont(PFont::medium); }

    // The largest whole size, in points, at which the text fits the box.
    std::shared_ptr<PFont> GetFontToFit(std::string_view text, float max_width, float max_height,
        std::string_view name = {}, int flags = PFont::regular);

    // Measures, in pixels. No font is the system font.

    PTextSize MeasureText(std::string_view text, const PFont& font);
    PTextSize GetTextSize(std::string_view text) { return MeasureText(text, *GetSystemFont()); }

    // The height of a row with one line of text, and how far below the row's top a text is centred in it.
    float GetLineHeight(const PFont* font = nullptr);
    float GetCentringOffset(const PFont* font = nullptr);

    // Draws one line; its highest letters begin at `y`.
    void DrawText(const PBufferWindow& destination, std::string_view text, const PFont& font, uint32_t color,
        int x, int y);

    // Faces

    // Gives a role its family: by name, or by font files ("/fonts/Inter*.ttf"), which all are opened: the
    // first gives the family. Files without a folder are searched among the user's and the system's fonts.
    // Nothing means "Roboto"; for a file that can't be opened the role takes the family of "system".
    void SetFontForFunction(std::string_view role, std::string_view family_or_file);

    // "" for an unknown role.
    PString FamilyForFunction(std::string_view role);

private:
    struct Face {
        PString family;
        int flags;
        PString path; // "" when embedded
        std::shared_ptr<FontFace> font;
    };
    using FontKey = std::tuple<float, int, int, PString>; // size, flags, rotation, name

    const Face* FindFace(std::string_view name, int flags);
    const Face* FindFaceOfFamily(std::string_view family, int flags) const;
    PString FamilyOfFiles(const PString& path);
    const std::shared_ptr<PSmallBitmapCache>& GlyphsOf(const Face* face, FontSize size);
    const PFont& FontOfRows();

    std::atomic<int> text_size_ = 12;

    std::recursive_mutex mutex_; // guards all below
    std::deque<Face> faces_; // in the order in which they were opened
    std::shared_ptr<FontFace> symbols_;
    std::map<PString, PString> families_of_roles_;
    std::map<FontKey, std::weak_ptr<PFont>> fonts_;
    std::map<std::pair<const FontFace*, FontSize>, std::shared_ptr<PSmallBitmapCache>> glyphs_;
    std::shared_ptr<PFont> font_of_rows_; // the first system font
};

// Reads the character at `index` as fonts do, and moves the index behind it. Malformed bytes give some
// character too. 0 where the text ends: at a zero byte as well, or in the middle of a character.
char32_t utf8_decode_next(std::string_view text, size_t& index);
