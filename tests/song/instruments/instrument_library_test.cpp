#include "song/instruments/instrument_library.h"

#include "song/instruments/general_midi.h"
#include "tests/temp_folder.h"

#include <gtest/gtest.h>

namespace {

class InstrumentLibrary : public testing::Test {
protected:
    TempFolder folder_;
    InstrumentDB library_{folder_.Path()};

    void SetUp() override { instrument_library = &library_; }
    void TearDown() override { instrument_library = nullptr; }

    void Load(const char* file, const std::string& records)
    {
        folder_.Write(file, "// Instruments of a test, long enough\r\n" + records);
        EXPECT_EQ(library_.LoadFile(folder_.Path(), folder_ / file), 0);
    }

    PString NameOf(const InstrumentDB::Found& found) { return found ? found->name : "none"; }
};

}

TEST_F(InstrumentLibrary, BeginsWithTheHost)
{
    auto host = library_.FindInstrument("Plug-in Host", "Host");
    ASSERT_TRUE(host);
    EXPECT_EQ(host->kind, Instrument::midi);
    EXPECT_EQ(host->program, -1);
    EXPECT_EQ(library_.FindByName("Plug-in Host"), host);
    EXPECT_EQ(library_.FindInstrument(), host);
    for (int program : {-1, 0, 127})
        EXPECT_EQ(find_general_midi_instrument(program), host);
    EXPECT_EQ(find_percussion_instrument("Drums"), host);
    EXPECT_EQ(find_instrument_by_program(3, "Synths"), host);
    EXPECT_FALSE(library_.FindInstrument("Plug-in Host", "host"));
    EXPECT_FALSE(library_.FindByName("Plug-in Host", 1));
}

TEST_F(InstrumentLibrary, ReadsInstruments)
{
    Load("Synths.vzINST",
        "name=\"Lead\"; kind=MIDI; _program=80; _midibankmsb=2; _midibanklsb=3; function=4;\r\n"
        "name=\"Pad\"; kind=MIDI; _midibankmsb=2; _bank=5; function=-3;\r\n"
        "name=\"Hosted\"; kind=VST3CHUNK; _file=\"x.vst3\";\r\n"
        "name=\"Refused\"; kind=VSTI;\r\n"
        "name=\"Without file\"; kind=SF2;\r\n"
        "kind=MIDI; _program=1;\r\n"
        "vstiplugin=\"C:\\plugins\\synth.dll\"; name=\"Plug-in\";\r\n"
        "name=\"Beside\"; kind=SF2; _file=\"font.sf2\"; _program=7;\r\n"
        "name=\"Elsewhere\"; kind=SF2; _file=\"/fonts/font.sf2\"; _bank=128;\r\n");
    struct {
        const char* name;
        Instrument::Kind kind;
        int program;
        int bank_msb;
        int bank_lsb;
        int function;
        PString file;
    } cases[] = {
        {"Lead", Instrument::midi, 80, 2, 3, 4, ""},
        {"Pad", Instrument::midi, -1, 5, -1, 0, ""},
        {"Hosted", Instrument::midi, -1, -1, -1, 0, ""},
        {"Beside", Instrument::sound_font, 7, -1, -1, 0, folder_ / "font.sf2"},
        {"Elsewhere", Instrument::sound_font, -1, 128, -1, 0, "/fonts/font.sf2"},
    };
    int index = 0;
    for (const auto& expected : cases) {
        auto found = library_.FindByName("Synths", index++);
        ASSERT_TRUE(found) << expected.name;
        EXPECT_EQ(found->name, expected.name);
        EXPECT_EQ(found->kind, expected.kind) << expected.name;
        EXPECT_EQ(found->program, expected.program) << expected.name;
        EXPECT_EQ(found->bank_msb, expected.bank_msb) << expected.name;
        EXPECT_EQ(found->bank_lsb, expected.bank_lsb) << expected.name;
        EXPECT_EQ(found->function, expected.function) << expected.name;
        EXPECT_EQ(found->file_path, expected.file) << expected.name;
        EXPECT_FALSE(found->loaded_sound_font);
    }
    EXPECT_FALSE(library_.FindByName("Synths", index));
    EXPECT_EQ(library_.FindItem("Pad")->record.GetValue("function"), "0");
    EXPECT_EQ(NameOf(find_percussion_instrument("Synths")), "Elsewhere");
}

TEST_F(InstrumentLibrary, FindsWhatMidiFilesAskFor)
{
    Load("GeneralMIDI.vzINST",
        "name=\"Violin\"; _program=40;\r\nname=\"Acoustic Piano\"; _program=0;\r\nname=\"Cello\"; "
        "_program=42;\r\n");
    Load(
        "GeneralMIDIPercussion.vzINST", "name=\"Kick\"; _program=0;\r\nname=\"Side Stick\"; _program=0;\r\n");
    EXPECT_EQ(NameOf(find_general_midi_instrument(42)), "Cello");
    EXPECT_EQ(NameOf(find_general_midi_instrument(43)), "Acoustic Piano");
    EXPECT_EQ(NameOf(find_instrument_by_program(42, "GeneralMIDI")), "Cello");
    EXPECT_EQ(NameOf(find_instrument_by_program(43, "GeneralMIDI")), "Violin");
    EXPECT_EQ(NameOf(find_instrument_by_program(43, "Other")), "Host");
    EXPECT_EQ(NameOf(find_percussion_instrument("GeneralMIDI")), "Side Stick");
}

TEST_F(InstrumentLibrary, KeepsInstrumentsWhenItIsSaved)
{
    Load("Synths.vzINST",
        "name=\"Lead\"; kind=MIDI; _program=80; _midibankmsb=2; category=\"Synth\"; _polyphony=4; "
        "author=\"me\";\r\n"
        "name=\"Beside\"; kind=SF2; _file=\"font.sf2\"; _bank=128; group2=\"Drums\";\r\n");
    library_.FindItem("Lead")->modified = true;
    ASSERT_EQ(library_.Save(), 0);

    InstrumentDB read(folder_.Path());
    ASSERT_EQ(read.LoadFile(folder_.Path(), folder_ / "Synths.vzINST"), 0);
    EXPECT_EQ(read.FindByName("Synths")->bank_msb, 2);
    EXPECT_EQ(read.FindByName("Synths", 1)->file_path, PString(folder_ / "font.sf2"));
    EXPECT_EQ(read.GroupPathAt(read.FindItem("Beside")->group), "Drums");
    const TaggedRecord& kept = read.FindItem("Lead")->record;
    EXPECT_EQ(kept.GetValue("author"), "me");
    EXPECT_EQ(kept.IndexOf("category"), -1);
    EXPECT_EQ(kept.IndexOf("_polyphony"), -1);
}

TEST(GeneralMidi, NamesItsPrograms)
{
    EXPECT_STREQ(general_midi_program_name(0), "Acoustic Piano");
    EXPECT_STREQ(general_midi_program_name(127), "Gunshot");
    EXPECT_STREQ(general_midi_program_name(128), "No PRG");
    EXPECT_STREQ(general_midi_program_name(-1), "No PRG");
}

TEST_F(InstrumentLibrary, KeepsTheFirstLineForEachPlugIn)
{
    Load("Synths.vzINST",
        "vstiplugin=\"/a/Lead.so\"; maker=Me;\r\nvstiplugin=\"/b/LEAD.SO\";\r\nvstiplugin=\"Pad.so\";\r\n");
    ASSERT_EQ(library_.PluginLines().size(), 2u);
    const InstrumentDB::PluginLine& line = library_.PluginLines().at("lead.so");
    EXPECT_EQ(line.path, "/a/Lead.so");
    EXPECT_EQ(line.group, "Synths");
    EXPECT_EQ(line.record.GetValue("maker"), "Me");
    EXPECT_EQ(library_.Items().Count(), 1);
    EXPECT_EQ(Instrument::Host().GetLoadedPlugin(), nullptr);
}

TEST_F(InstrumentLibrary, BringsARecordUpToDate)
{
    Load("Synths.vzINST", "name=\"Lead\"; kind=MIDI; _program=80; _wave=2; mood=dark;\r\n");
    DatabaseItem& item = *library_.FindItem("Lead");
    static_cast<Instrument*>(item.payload.get())->program = 5;
    library_.WriteItemRecord(item);
    EXPECT_EQ(item.record.GetText(), "name=Lead; kind=MIDI; _program=5; function=0; mood=dark; ");
    InstrumentDB::StripKeys(item.record);
    EXPECT_EQ(item.record.GetText(), "mood=dark; ");
}
