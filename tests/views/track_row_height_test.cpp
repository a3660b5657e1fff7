#include "views/track_row_height.h"

#include "song/tracks/track.h"
#include "ui/paint/text/font_engine.h"

#include <gtest/gtest.h>

TEST(TrackRowHeight, FollowsTheTextSizeAndTheType)
{
    ProcessWide<PFontEngine>::User user;
    PFontEngine& fonts = PFontEngine::Instance();
    Track track(nullptr, 1, nullptr);
    EXPECT_EQ(track_row_height(track), 120);
    fonts.SetTextSize(2, 1);
    EXPECT_EQ(track_row_height(track), 140);
    track.type = Track::silent;
    EXPECT_NEAR(track_row_height(track), 35, 10); // two lines of text
}
