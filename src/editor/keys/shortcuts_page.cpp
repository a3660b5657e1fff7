#include "editor/keys/shortcuts_page.h"

#include "editor/keys/keyboard_focus_handler.h"
#include "editor/notification.h"
#include "editor/settings/settings_page.h"
#include "ui/dialogs/dialog_parts.h"
#include "ui/widgets/panels/rounded_background.h"

namespace {

// The editor handles these messages.
constexpr std::pair<const char*, uint32_t> file_commands[] = {
    {"Import...", fourcc("ShCI")},
    {"Export...", fourcc("ShCE")},
    {"Export HTML...", fourcc("ShCH")},
    {"Open HTML In Browser (1 Column)", fourcc("ShCB")},
    {"Open HTML In Browser (2 Columns)", fourcc("ShC2")},
};

std::unique_ptr<UIElement> make_file_menu()
{
    auto menu = std::make_unique<UIPopUp>();
    for (const auto& [label, code] : file_commands)
        menu->AddItem(label, PMessage(code));
    return make_menu_field("Select... ", std::move(menu), "Import or export keyboard shortcuts.");
}

std::unique_ptr<UIElement> make_prompt_panel(UIButton::Callback unassign)
{
    auto panel = std::make_unique<UIRoundedBackground>(UIColor::window_background);
    panel->body.radius = 8;
    panel->body.edge = RoundedBody::Edge::outline;
    panel->body.edge_color = 0xFF00FF00;
    panel->body.edge_width = 2;
    panel->layout_kind = LayoutKind::vertical;
    panel->padding = Insets::All(10);
    panel->Add<UIString>("[b]Press a key (+modifier)[/b]", nullptr, UIColor::label)->cross_align =
        align_center;

    UIButton* button = panel->Add<UIButton>("Set <Unassigned>", std::move(unassign));
    keep_at_least_as_wide(*button, 200);
    button->cross_align = align_center;
    return panel;
}

}

std::unique_ptr<UIElement> ShortcutsPage::Build()
{
    SettingsPage page({.caption_width = width_of_text(
                           "Toggle Between Composition View And Last Part/Line, Start Playback XX")});
    page.AddHeading("Shortcuts");
    page.AddRow("Shortcuts:", make_file_menu());
    FillShortcutList(page);
    return page.TakeRoot();
}

void ShortcutsPage::FillShortcutList(SettingsPage& page)
{
    const float key_width = width_of_text("<<<<Ctrl+Shift+Right>>>>");
    for (const focus_info& group : keys_.Groups()) {
        page.AddHeading(group.name);
        for (action_info& action : keys_.Actions()) {
            if (action.focus_id == group.id)
                page.AddRow(action.name, MakeKeyButton(action, key_width));
        }
    }
}

std::unique_ptr<UIButton> ShortcutsPage::MakeKeyButton(action_info& action, float least_width)
{
    auto button = std::make_unique<UIButton>("", [this, &action](UIButton&) { ShowShortcutPrompt(action); });
    button->SetPlain(true);
    button->SetLabel(KeyboardFocusHandler::KeyText(action));
    button->SetText("Click to assign a shortcut");
    keep_at_least_as_wide(*button, least_width);
    buttons_.push_back({button.get(), &action});
    return button;
}

void ShortcutsPage::ShowKeys()
{
    for (const auto& [button, action] : buttons_) {
        button->SetLabel(KeyboardFocusHandler::KeyText(*action));
        button->RequestLayout();
    }
}

// Only a key or its button ends the prompt, or the window's closing. Until then it gets every key, Escape
// too, wherever the pointer is.
void ShortcutsPage::ShowShortcutPrompt(action_info& action)
{
    std::unique_ptr<UIElement> panel = make_prompt_panel([this, &action](UIButton& button) {
        window_.RemoveLayer(window_.FindLayerContaining(&button));
        AssignShortcutKey(action, 0, 0);
    });
    fit_to_content(*panel, room_for_bubbles(window_));
    const PPoint corner = corner_for_centring(*panel, window_.GetPixelBounds());
    const LayerId id = window_.AddLayer(
        std::move(panel), {.flags = {.tier = LayerTier::middle, .modal = true}, .at = corner});
    Layer* layer = window_.GetLayer(id);
    if (!layer)
        return;

    layer->on_key = [this, &action, id](const KeyEvent& event) {
        if (event.key != 0) {
            window_.RemoveLayer(id);
            AssignShortcutKey(action, event.key, event.modifiers & shortcut_modifiers);
        }
        return true;
    };
    layer->on_close = [this] { window_.SetKeyboardCapture(false); };
    window_.SetKeyboardCapture(true);
}

// A conflict only warns: of two actions with one key the earlier one wins.
void ShortcutsPage::AssignShortcutKey(action_info& action, int key, int modifiers)
{
    const PString conflict = key != 0 ? keys_.CheckConflict(action.focus_id, key, modifiers) : PString();
    if (!conflict.IsEmpty())
        show_notification(window_, {Notification::warning, {conflict}});
    action.key = key;
    action.modifiers = modifiers;
    ShowKeys();
}
