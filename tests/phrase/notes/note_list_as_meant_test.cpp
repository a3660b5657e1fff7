#include "phrase/notes/note_list.h"

#include "tests/phrase/phrase_text.h"

#include <gtest/gtest.h>

TEST(NoteListAsMeant, BeginsStrokesTogetherAndCutsTails)
{
    struct {
        const char* what;
        const char* played;
        const char* meant;
    } cases[] = {
        {"a little beside the beat", "C4:236+264 D4:530+238", "C4:256+244 D4:512+256"},
        {"a chord", "C4:240+260 E4:255+257 G4:270+260 B4:290+222",
            "C4:256+244 E4:256+256 G4:256+256 B4:256+256"},
        {"a chord between the eighths", "C4:180+140 E4:186+134", "C4:186+134 E4:186+134"},
        {"legato", "C4:0+300 D4:250+321 E4:512+188", "C4:0+256 D4:256+256 E4:512+188"},
        {"over the bar line", "C4:0+1040", "C4:0+1024"},
        {"a note that lies half before the beat", "C4:240+32 D4:272+90", "C4:256+16 D4:272+90@256"},
        {"held on", "C4:0+320 D4:256+256", "C4:0+320 D4:256+256"},
        {"longer than a tail", "C4:0+340 D4:250+250", "C4:0+340 D4:256+244"},
        {"grace notes", "C4:236+20 D4:256+256 E4:512+18 F4:530+238",
            "C4:236+20@256 D4:256+256 E4:512+18 F4:530+238@512"},
        {"thirty-seconds", "C4:192+32 D4:224+32 E4:256+32 F4:288+32",
            "C4:192+32 D4:224+32@256 E4:256+32 F4:288+32@256"},
        {"triplets against sixteenths", "C4:85+86 D4:128+64 E4:171+128 F4:192+64",
            "C4:85+86 D4:128+64 E4:171+128 F4:192+64"},
    };
    for (const auto& c : cases) {
        PhraseNoteList list = read_phrase(2048, c.played);
        list.SetTimingOffsets(32);
        EXPECT_EQ(to_text(list.AsMeant()), c.meant) << c.what;
    }
}
