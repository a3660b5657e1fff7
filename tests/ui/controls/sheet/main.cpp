#include "tests/ui/widgets/sheet/sheet.h"

int main(int count, char** arguments)
{
    return paint_sheet(count, arguments, {"Dark V5", "Dark With Orange", "Marisolde Dark", "Windy 10"});
}
