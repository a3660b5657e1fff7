#pragma once

class IconButton;
class PageCalls;
struct WheelEvent;

// The toolbar's buttons that are dragged up and down, or wheeled.
enum class DraggedTool { quantize, transpose, velocity, length };

// For a press on the button: follows the pointer until the release, with the value in a bubble. All of it is
// one step of the history, also when the pointer never moves.
void track_tool(PageCalls& calls, DraggedTool tool, IconButton& button);

// For a notch of the wheel over the button.
void wheel_tool(PageCalls& calls, DraggedTool tool, IconButton& button, const WheelEvent& notch);
