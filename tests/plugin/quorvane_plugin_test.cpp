#include "plugin/quorvane_plugin.h"

#include "host/plugin_host.h"
#include "tests/environment.h"
#include "tests/plugin/test_parts.h"
#include "tests/temp_folder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <numeric>

namespace {

std::vector<uint32_t> heard_midi;

constexpr PluginParts test_parts = {
    [](PApplication&, RTSongRendererManager& manager) -> std::unique_ptr<HostedContext> {
        return std::make_unique<TestContext>(manager);
    },
    [](PApplication&, HostedContext&) -> std::unique_ptr<HostedEditor> {
        return std::make_unique<TestEditor>();
    },
    [](uint32_t message) { heard_midi.push_back(message); },
};

PluginRecord* make_plugin(InterfaceCall host)
{
    return (new QuorvanePlugin(host, test_parts))->Record();
}

std::vector<uint8_t> chunk(std::string_view state)
{
    PBuffer buffer;
    write_state_chunk(buffer, {}, {reinterpret_cast<const uint8_t*>(state.data()), state.size()});
    return {buffer.Bytes().begin(), buffer.Bytes().end()};
}

class ThreadsQuorvanePlugin : public testing::Test {
protected:
    ThreadsQuorvanePlugin() { heard_midi.clear(); }

    std::unique_ptr<PluginHost> Start() const { return PluginHost::Start(make_plugin, 48000, 1000); }

    // The notes that begin in so many blocks of 1000 samples: "60@0 ", with the sample.
    static std::string Play(PluginHost& host, int blocks)
    {
        std::string notes;
        host.transport.SetPlaying(true);
        for (int block = 0; block < blocks; block++) {
            host.RunBlock(1000);
            for (const MidiEvent& event : host.MidiOut()) {
                if (event.status == 0x90)
                    notes += std::to_string(event.data1) + "@"
                        + std::to_string(block * 1000 + event.delta_frames) + " ";
            }
        }
        return notes;
    }

    TempFolder folder_;
    EnvironmentVariable data_home_{"XDG_DATA_HOME", folder_.Path()};
};

}

TEST_F(ThreadsQuorvanePlugin, LeavesNothingBehindWhenItIsOnlyScanned)
{
    {
        auto host = Start();
        EXPECT_EQ(host->AskForText(PluginCall::get_name), "Quorvane");
        EXPECT_EQ(host->AskForText(PluginCall::get_maker), "Brindlewick");
        EXPECT_EQ(host->Record().unique_id, 0x5176726e);
        EXPECT_EQ(host->GetEditorBounds().right, 1000);
        EXPECT_EQ(host->GetEditorBounds().bottom, 600);
        EXPECT_EQ(host->SaveState(), chunk(""));
    }
    EXPECT_TRUE(std::filesystem::is_empty(folder_.Path()));
    EXPECT_EQ(TestContext::alive, 0);
}

TEST_F(ThreadsQuorvanePlugin, PlaysADeliveredStateWithoutAWindow)
{
    auto host = Start();
    EXPECT_EQ(Play(*host, 48), "");
    host->transport.MoveTo(0);
    EXPECT_TRUE(host->LoadState(chunk("note 60")));
    EXPECT_EQ(Play(*host, 48), "60@0 60@24000 ");
    EXPECT_EQ(host->SaveState(), chunk("note 60"));

    EXPECT_FALSE(host->LoadState(std::vector<uint8_t>{'a', 'b', 'c', 'd', 'e'}));
    EXPECT_TRUE(host->LoadState(chunk("what is this")));
    EXPECT_EQ(host->SaveState(), chunk("note 60"));
}

TEST_F(ThreadsQuorvanePlugin, KeepsAStateThatItDoesNotUnderstand)
{
    auto host = Start();
    EXPECT_TRUE(host->LoadState(chunk("from the future")));
    EXPECT_EQ(host->SaveState(), chunk("from the future"));
    EXPECT_EQ(Play(*host, 48), ""); // not the phrase of the last run
    EXPECT_EQ(TestContext::alive, 0);

    EXPECT_FALSE(host->DropFile("/a/text.txt"));
    EXPECT_EQ(host->SaveState(), chunk("from the future"));
    EXPECT_TRUE(host->DropFile("/a/song.mid"));
    EXPECT_EQ(host->SaveState(), chunk("note 2"));
}

TEST_F(ThreadsQuorvanePlugin, KeepsTheStateWithoutADataFolder)
{
    EnvironmentVariable nowhere("XDG_DATA_HOME", folder_.Write("file", ""));
    auto host = Start();
    EXPECT_TRUE(host->LoadState(chunk("note 60")));
    EXPECT_EQ(Play(*host, 48), "");
    EXPECT_EQ(host->SaveState(), chunk("note 60"));
    EXPECT_FALSE(host->DropFile("/a/song.mid"));
}

TEST_F(ThreadsQuorvanePlugin, HandsOverMidiThatCameBeforeItSounds)
{
    auto host = Start();
    const MidiEvent note{.status = 0x91, .data1 = 60, .data2 = 100};
    const MidiEvent clock{.status = 0xF8};
    host->RunBlock(64, std::vector{note, clock});
    host->RunBlock(64, std::vector(3000, note));
    EXPECT_TRUE(heard_midi.empty());
    host->LoadState(chunk("note 60"));
    host->RunBlock(64);
    EXPECT_EQ(heard_midi, std::vector<uint32_t>(2063, 0x643C91));
    host->RunBlock(64);
    EXPECT_EQ(heard_midi.size(), 2063u);
}
