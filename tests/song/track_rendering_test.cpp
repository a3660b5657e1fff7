#include "song/published_song.h"
#include "tests/song/track_text.h"

#include <gtest/gtest.h>

namespace {

class TrackRendering : public testing::Test, protected SongWithTrack { };

}

TEST_F(TrackRendering, PlaysNotesWhereTheyStand)
{
    auto phrase = make_instance(bar, "C4:0+256 E4:256+256 G4:250+10@256");
    phrase->def.notes.events[0].level = 64;
    phrase->def.notes.events[1].level = medium_accent;
    ASSERT_TRUE(track->AddPhraseInstance(phrase, bar));
    EXPECT_EQ(played_text(*track),
        "on60@1024+256:64 on67@1274+10:127 off60@1280 on64@1280+256:101 off67@1284 off64@1536");
}
