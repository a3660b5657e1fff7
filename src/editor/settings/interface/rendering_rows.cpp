#include "editor/settings/interface/interface_rows.h"

#include "editor/page/main_page.h"
#include "editor/quorvane_editor.h"
#include "editor/settings/settings_page.h"
#include "ui/controls/builders/typed_choice.h"
#include "ui/desktop/screen/render_driver.h"
#include "ui/widgets/texts/string.h"

namespace {

using DriverChoice = UIUniversalControllerT<PString>;

std::unique_ptr<UIElement> make_driver_choice(QuorvaneEditor& editor)
{
    PString& driver = editor.Settings().values.render_driver;
    auto choice = std::make_unique<DriverChoice>(ChoiceMode::single, choice_style::buttons_or_menu);
    choice->SetText("[b]WARNING![/b]\n\nChange the render driver ONLY when you experience\n"
                    "rendering issues. Not all drivers work equally well.\n"
                    "The 'software' driver always works reliably.");
    choice->AddValue("Default", "");
    for (const std::string& name : ui_render_driver_names())
        choice->AddValue(name, PString(name));
    choice->BindValue(&driver);
    choice->on_change = [&editor, &driver](DriverChoice&, ui_action) {
        editor.Settings().Changed(&driver);
        editor.Page().ShowNotice(MainPage::Notice::hint, "The selected driver will be used next time.");
    };
    return choice;
}

PString current_driver_text(const PString& driver)
{
    return PString::Format("Current driver used: '%s'", driver.IsEmpty() ? "window surface" : driver.CStr());
}

}

void add_rendering_rows(SettingsPage& page, QuorvaneEditor& editor)
{
    auto column = std::make_unique<UIElement>(LayoutKind::vertical);
    column->spacing = 0;
    column->AddChild(make_driver_choice(editor));
    auto* current = column->Add<UIString>(current_driver_text(""), nullptr, UIColor::label);
    editor.on_window_opened = [current](
                                  const PString& driver) { current->SetText(current_driver_text(driver)); };

    page.AddHeading("Rendering");
    page.AddRow("Render driver", std::move(column));
}
