#include "tests/test_window.h"
#include "ui/core/input/cursors.h"

#include <gtest/gtest.h>

TEST(Cursors, EachWindowTakesItsOwnLastChangeBack)
{
    TestWindow first(50, 50);
    TestWindow second(50, 50);
    ui_set_cursor(CursorKind::pencil, &first.Window());
    ui_set_cursor(CursorKind::hand, &first.Window());
    ui_set_cursor(CursorKind::eraser, &second.Window());
    ui_set_cursor(CursorKind::wait, nullptr);
    ui_refresh_cursor(&first.Window());
    EXPECT_EQ(first.desktop.cursor, CursorKind::pencil);
    EXPECT_EQ(second.desktop.cursor, CursorKind::eraser);
    ui_refresh_cursor(&first.Window());
    EXPECT_EQ(first.desktop.cursor, CursorKind::pencil);
}
