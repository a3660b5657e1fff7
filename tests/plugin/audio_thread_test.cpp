#include "host/plugin_host.h"
#include "tests/allocation_counter.h"
#include "tests/environment.h"
#include "tests/plugin/test_parts.h"
#include "tests/temp_folder.h"

#include <gtest/gtest.h>

// Whatever the host does with its transport.
TEST(ThreadsAudio, BlocksNeverAllocate)
{
    TempFolder folder;
    EnvironmentVariable data_home("XDG_DATA_HOME", folder.Path());
    auto host = PluginHost::Start(make_test_plugin, 48000, 1024);
    host->LoadState(test_chunk("note 60"));
    host->transport.SetLoop(0, 1);
    host->transport.SetPlaying(true);
    const MidiEvent note{.status = 0x90, .data1 = 60, .data2 = 100};

    int64_t before = allocations_of_this_thread;
    int note_count = 0;
    for (int block = 0; block < 1000; block++) {
        host->transport.SetTempo(100 + block % 50);
        host->transport.SetSignature(3 + block % 2, 4);
        if (block % 100 == 99)
            host->transport.SetPlaying(block % 200 == 99);
        host->RunBlock(1024, {&note, 1});
        note_count += static_cast<int>(host->MidiOut().size());
    }
    EXPECT_EQ(allocations_of_this_thread, before);
    EXPECT_GT(note_count, 50);
}
