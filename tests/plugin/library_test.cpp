#include "host/plugin_host.h"
#include "platform/folders.h"
#include "tests/environment.h"
#include "tests/song/midi_bytes.h"
#include "tests/temp_folder.h"

#include <gtest/gtest.h>

namespace {

// The plug-in as hosts find it.
class ThreadsLibrary : public testing::Test {
protected:
    std::unique_ptr<PluginHost> Load() const
    {
        std::string error;
        auto host = PluginHost::Load(platform::library_folder() + "/quorvane.so", 48000, 1000, error);
        EXPECT_TRUE(host) << error;
        return host;
    }

    // What it sends in two seconds, a line for each message.
    static std::string Play(PluginHost& host)
    {
        std::string sent;
        host.transport.SetPlaying(true);
        for (int sample = 0; sample < 96000; sample += 1000) {
            host.RunBlock(1000);
            for (const MidiEvent& event : host.MidiOut())
                sent += PString::Format(
                    "%d: %02x %d %d\n", sample + event.delta_frames, event.status, event.data1, event.data2);
        }
        return sent;
    }

    TempFolder folder_;
    EnvironmentVariable data_home_{"XDG_DATA_HOME", folder_.Path()};
};

}

TEST_F(ThreadsLibrary, PlaysADroppedFileAndKeepsItInTheProject)
{
    // A note on the second beat and one on the third. The silence before them is left out.
    std::string song = folder_.Write(
        "song.mid", midi_file(96, {"00 C1 05 60 91 3C 64 30 81 3C 40 30 91 3E 50 60 81 3E 40"}));
    const char* expected = "0: 90 60 100\n12000: 80 60 100\n24000: 90 62 80\n48000: 80 62 80\n";
    auto host = Load();
    EXPECT_FALSE(host->DropFile(folder_.Write("text.mid", "no song")));
    EXPECT_TRUE(host->DropFile(song));
    EXPECT_EQ(Play(*host), expected);

    std::vector<uint8_t> state = host->SaveState();
    host = Load();
    EXPECT_TRUE(host->LoadState(state));
    EXPECT_EQ(host->SaveState(), state);
    EXPECT_EQ(Play(*host), expected);
}

TEST_F(ThreadsLibrary, WorksWhenItIsCopiedAlone)
{
    std::filesystem::copy_file(platform::library_folder() + "/quorvane.so", folder_ / "copy.so");
    std::string error;
    auto host = PluginHost::Load(folder_ / "copy.so", 48000, 1000, error);
    ASSERT_TRUE(host) << error;
    EXPECT_TRUE(host->DropFile(folder_.Write("song.mid", midi_file(96, {"00 90 3C 64 60 80 3C 40"}))));
    EXPECT_NE(folder_.Read("Quorvane/DB/Chords.vzCHRD").find("Major"), std::string::npos);
}

TEST_F(ThreadsLibrary, OtherLibrariesAreNoPlugIns)
{
    std::string error;
    EXPECT_FALSE(PluginHost::Load(folder_.Write("a.so", "text"), 48000, 64, error));
    EXPECT_NE(error, "");
    EXPECT_FALSE(PluginHost::Load("libz.so.1", 48000, 64, error));
    EXPECT_EQ(error, "libz.so.1: this is no plug-in");
}
