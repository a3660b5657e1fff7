#include "phrase/notes/note_modes.h"

#include <gtest/gtest.h>

TEST(NoteModes, KeepTheirStoredNumbers)
{
    EXPECT_EQ(to_quantize_grid(13), QuantizeGrid::septuplet_7_6);
    EXPECT_EQ(to_applied_lengths(3), AppliedLengths::of_rhythm);
    EXPECT_EQ(to_mapped_lengths(1), MappedLengths::cut);
    EXPECT_EQ(to_note_times(1), NoteTimes::lengths);
    EXPECT_EQ(to_slice_notes(2), SliceNotes::split);
    EXPECT_EQ(to_slice_boundary(4), SliceBoundary::quarter);
    EXPECT_EQ(to_formula_mode(2), FormulaMode::keep_locked);
    EXPECT_EQ(to_keep(1), Keep::highest);
    EXPECT_EQ(to_connect(5), Connect::around_from_opposite);
    EXPECT_EQ(to_approach(1), Approach::from_opposite);
}

TEST(NoteModes, TakeNumbersOutsideTheirLists)
{
    for (int stored : {-1, 14}) {
        EXPECT_EQ(to_quantize_grid(stored), QuantizeGrid::none);
        EXPECT_EQ(to_applied_lengths(stored), AppliedLengths::kept);
        EXPECT_EQ(to_mapped_lengths(stored), MappedLengths::kept);
        EXPECT_EQ(to_note_times(stored), NoteTimes::both);
        EXPECT_EQ(to_slice_notes(stored), SliceNotes::shorten);
        EXPECT_EQ(to_formula_mode(stored), FormulaMode::renew);
        EXPECT_EQ(to_keep(stored), Keep::random);
        EXPECT_EQ(to_approach(stored), Approach::random);
    }
    EXPECT_EQ(to_slice_boundary(-1), SliceBoundary::between_notes);
    EXPECT_EQ(to_slice_boundary(14), SliceBoundary::eight_quarters);
    EXPECT_EQ(to_connect(-1), Connect::from_below);
    EXPECT_EQ(to_connect(14), Connect::around_from_above);
}
