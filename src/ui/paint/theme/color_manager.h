#pragma once

#include "framework/string.h"
#include "framework/threads/process_wide.h"
#include "ui/paint/theme/color_ids.h"

#include <array>
#include <mutex>
#include <span>
#include <unordered_map>
#include <vector>

class PBuffer;
class PMessage;

// The colours and measures of the interface by number: themes replace them, users change them. Any thread may
// ask while another one changes them.
//
// An id has its entry number, 1 to 255, in bits 16 to 23. The other bits of a colour's id are 0 and those of
// a whole number's are 0xFFFF. Whoever asks for a colour may put a variant in the lower 12 bits: see
// apply_color_variant(). A value from 0x1000000 on is a colour, 0xAARRGGBB. Below, it is an alias: the id of
// another colour, with or without a variant.
class UIColorManager {
public:
    struct color_entry {
        uint32_t id = 0;
        uint32_t value = 0;
        PString name; // as the user sees it; nothing for an entry that only a theme knows
    };

    // Begins with the theme "Dark V5".
    UIColorManager();

    static UIColorManager& Instance() { return ProcessWide<UIColorManager>::Instance(); }

    // Asking

    // The colour of an id, or its whole number. Colours, numbers below 256 and ids that nobody has entered
    // come back as they are: who takes a colour may be given an id as well.
    uint32_t GetColor(uint32_t request) const;

    // What the entry is an alias of; 0 when it isn't one.
    uint32_t GetAlias(uint32_t id) const;

    // Entries in the order in which they came. Outside of them there are empty ones.
    int GetEntryCount() const;
    color_entry GetEntry(int index) const;

    // Changing

    // Adds an entry. One that exists takes over the name alone. Names are cut to 63 bytes.
    void SetEntry(uint32_t id, uint32_t value, std::string_view name);

    // Does nothing for an id that nobody has entered.
    void SetValue(uint32_t id, uint32_t value);

    // Removes one entry for each entry number, both ends included. Aliases of what is removed, here and
    // below, keep their colour.
    void RemoveEntryRange(uint32_t first_id, uint32_t last_id);
    void RemoveUnnamedEntries();

    // Themes

    // What becomes of a theme's colours that the table has no entry for
    enum class NewColors { added, left_out };

    // One of the themes in themes.h, by its exact name. Others change nothing.
    void ApplyBuiltInTheme(std::string_view name, NewColors new_colors = NewColors::added);

    // The whole table as bytes: a theme file is nothing else. Takes the older form as well, which had 12
    // bytes for each entry. Importing tells how many of the entries that were there it has set.
    void ExportColors(PBuffer& target) const;
    int ImportColors(std::span<const uint8_t> bytes, NewColors new_colors = NewColors::added);

    // The theme in the application's settings. -1 when there is none.
    int LoadFromSettings(const PMessage* settings);
    void SaveToSettings(PMessage* settings) const;
    void ApplyTheme(const PMessage& message);

private:
    const color_entry* EntryOfNumber(uint32_t id) const;
    uint32_t Resolve(uint32_t request) const;
    int Put(uint32_t id, uint32_t value); // gives its index
    void Add(uint32_t id, uint32_t value, std::string_view name);
    void Index(int index);
    template <typename Predicate> void RemoveWhere(Predicate goes);
    void RemoveFrom(int index);
    int ReadPairs(PBuffer& block, int known);
    int ReadOldRecords(PBuffer& block, int known);

    mutable std::mutex mutex_; // guards all below
    std::vector<color_entry> entries_;
    std::unordered_map<uint32_t, int> indices_; // by id
    std::array<int, 256> first_of_number_; // -1 = none
};

// Lighter, darker, more or less saturated, or what can be read on the colour. The operation stands in bits 8
// to 11 of the variant, its amount below.
uint32_t apply_color_variant(uint32_t color, uint32_t variant);
