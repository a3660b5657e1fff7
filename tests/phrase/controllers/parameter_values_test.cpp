#include "phrase/controllers/parameter_values.h"

#include "phrase/controllers/parameter_rows.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(ParameterValues, MakeAnyStoredNumberSafe)
{
    constexpr int table[] = {10, 20, 30};
    constexpr int largest = ParameterValues::largest;
    constexpr struct {
        float stored;
        int whole;
        int entry;
    } cases[] = {{1.9f, 1, 20}, {-1.9f, -1, 10}, {7, 7, 30}, {NAN, 0, 10}, {INFINITY, largest, 30},
        {-3e9f, -largest, 10}};
    for (const auto& row : cases) {
        PhraseController controller;
        controller.AddParameter(choice_parameter("key", "Caption|A|B", row.stored)).value2 = row.stored;
        const ParameterValues values(controller, 0);
        EXPECT_EQ(values.Int(0), row.whole);
        EXPECT_EQ(values.Entry(0, table), row.entry);
        EXPECT_EQ(values.Second(0), values.Float(0));
    }
}

TEST(ParameterValues, ReadWhatIsMissingAsNothing)
{
    PhraseController controller;
    controller.AddParameter(
        note_selection_parameter("notes", "Notes", "#1,#3").With(&ParameterRow::value3, 2));
    const ParameterValues values(controller, 0);
    EXPECT_EQ(values.Text(0), "#1,#3");
    EXPECT_EQ(values.Third(0), 2);
    EXPECT_EQ(values.Text(1), "");
    EXPECT_EQ(values.Third(1), 0);
    EXPECT_EQ(values.Int(1, 5, 9), 5);
}

TEST(ParameterRows, TakeTheRangeOfChoicesFromTheCaption)
{
    EXPECT_EQ(choice_parameter("key", "Order|Up|Down|Both", 0).max_value, 2);
    EXPECT_EQ(choice_set_parameter("key", "Order|Up|Down|Both", 0).max_value, 7);
}
