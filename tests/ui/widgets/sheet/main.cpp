#include "tests/ui/widgets/sheet/sheet.h"

int main(int count, char** arguments)
{
    return paint_sheet(count, arguments, {"Dark V5", "OS Y Light"});
}
