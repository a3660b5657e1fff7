#include "music/library_menus.h"

#include "framework/library/database.h"
#include "framework/objects/menu.h"
#include "music/chords/chord_library.h"
#include "music/chords/voicing.h"
#include "music/scales/scale_library.h"

static void add_items(const Database2& library, UIPopUp& menu, std::string_view group)
{
    for (const DatabaseItem* item : library.Items()) {
        if (item->hidden || library.GroupPathAt(item->group).View() != group)
            continue;
        PMessage message(fourcc("item"));
        message.AddCString("name", item->name);
        menu.AddItem(item->name, message);
    }
}

// The groups one level below a group, in the order of the items. "" is above all.
static TObjectList<PString*> child_groups(const Database2& library, std::string_view parent)
{
    TObjectList<PString*> children;
    for (const DatabaseItem* item : library.Items()) {
        std::string_view group = library.GroupPathAt(item->group);
        bool is_below = parent.empty()
            ? !group.empty()
            : group.size() > parent.size() && group.starts_with(parent) && group[parent.size()] == '\\';
        if (item->hidden || !is_below)
            continue;
        std::string_view child = group.substr(0, group.find('\\', parent.size() + 1));
        if (!children.FindIf([child](const PString* known) { return known->View() == child; }))
            children.Add(std::make_unique<PString>(child));
    }
    return children;
}

void build_library_group_menu(const Database2& library, UIPopUp& menu, std::string_view group)
{
    LockGuard guard(library);
    for (const PString* child : child_groups(library, group)) {
        auto submenu = std::make_unique<UIPopUp>();
        build_library_group_menu(library, *submenu, *child);
        menu.AddSubMenu(child->View().substr(group.empty() ? 0 : group.size() + 1), std::move(submenu));
    }
    if (!group.empty())
        add_items(library, menu, group);
}

static void build_library_menu(const Database2* library, UIPopUp& menu)
{
    if (!library)
        return;
    LockGuard guard(*library);
    add_items(*library, menu, "");
    build_library_group_menu(*library, menu, "");
}

void build_chord_menu(UIPopUp& menu)
{
    build_library_menu(chord_library, menu);
}

void build_scale_menu(UIPopUp& menu)
{
    build_library_menu(scale_library, menu);
}

void build_voicing_menu(UIPopUp& menu, int tone_count, std::string_view current_voicing)
{
    for (const VoicingPreset& preset : voicing_presets) {
        if (tone_count > 0 && voicing_text_select_list(preset.text, tone_count).empty())
            continue;
        PString name = voicing_name_from_text(preset.text);
        menu.AddItem(name, PString(preset.text))->checked = name.View() == current_voicing;
    }
}
