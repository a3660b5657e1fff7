#pragma once

#include "ui/controls/builders/preference_item.h"

class QuorvaneEditor;
class SettingsPage;

// The page "Miscellaneous": how notes are shown, what is taken from the host, and the pop-up help. It
// outlives its elements.
class EditingPage {
public:
    explicit EditingPage(QuorvaneEditor& editor); // which gets two preferences

    std::unique_ptr<UIElement> Build();

private:
    void AddEditingRows(SettingsPage& page);
    void AddHostRows(SettingsPage& page);
    void AddHelpRows(SettingsPage& page);
    void AddPreferences(SettingsPage& page, std::string_view category);

    QuorvaneEditor& editor_;
    PreferenceCollectionItem inverts_scrolling_;
    PreferenceCollectionItem uses_relative_sync_;
};
