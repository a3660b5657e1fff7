#pragma once

#include "framework/library/database.h"
#include "song/instruments/instrument.h"

// The instruments that tracks can be played with, by the titles of the files that they come from: their names
// without folder and extension. The first one is "Host" of "Plug-in Host": MIDI for the music host.
//
// Look-ups match titles and names exactly, and give null when there is none.
class InstrumentDB : public Database2 {
public:
    using Found = std::shared_ptr<const Instrument>;

    explicit InstrumentDB(const PString& folder);
    ~InstrumentDB() override { Save(); }

    PString GetItemFileTitle(const DatabaseItem& item) const;

    // The n-th instrument of that file, from 0 on.
    Found FindByName(std::string_view file_title, int index = 0) const;

    // The first one that matches. An empty title or name means any.
    Found FindInstrument(std::string_view file_title = {}, std::string_view name = {}) const;

    // The first one of that file for which `matches(instrument)` is true.
    template <typename Predicate> Found FindIf(std::string_view file_title, Predicate matches) const
    {
        LockGuard guard(*this);
        for (const DatabaseItem* item : Items()) {
            if ((file_title.empty() || GetItemFileTitle(*item) == file_title)
                && matches(*item->Payload<Instrument>()))
                return std::static_pointer_cast<const Instrument>(item->payload);
        }
        return nullptr;
    }

    // "instkind": 1 MIDI, 2 SoundFont, 8 audio.
    bool ItemPropertyText(const DatabaseItem& item, std::string_view key, PString& text) const override;

    // Lines of library files that say where an instrument plug-in lies, by its file name: the first line for
    // each. Hold the library's lock while you read them.
    struct PluginLine {
        PString path;
        PString group; // the title of the library file
        TaggedRecord record;
    };
    const std::map<PString, PluginLine, LessNoCase>& PluginLines() const { return plugin_lines_; }

    // Takes the fields that describe an instrument out of a record, and leaves the user's own.
    static void StripKeys(TaggedRecord& record);

    // Brings the item's record up to date with its instrument.
    void WriteItemRecord(DatabaseItem& item);

protected:
    ItemResult ParseItem(DatabaseItem& item, const PropertyList& record) override;
    bool WriteItem(const DatabaseItem& item, PropertyList& record) override;
    void WriteHeader(PropertyList& file) override;

private:
    void AddPluginLine(const PString& path, const DatabaseItem& item, const PropertyList& record);

    std::map<PString, PluginLine, LessNoCase> plugin_lines_;
};

// Null while no libraries are loaded.
extern InstrumentDB* instrument_library;

// The instrument for what a MIDI file asks for, or the nearest there is: at last the library's first one.
// Null while no libraries are loaded.
InstrumentDB::Found find_instrument_by_program(int program, std::string_view file_title);
InstrumentDB::Found find_percussion_instrument(std::string_view file_title);
InstrumentDB::Found find_general_midi_instrument(int program);
