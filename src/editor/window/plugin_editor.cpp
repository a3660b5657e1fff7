#include "editor/window/plugin_editor.h"

PluginEditor::PluginEditor(PApplication& application, QuorvaneContext& phrase)
    : WindowEditor(application), editor_(application, phrase, Window())
{
}

PluginEditor::~PluginEditor()
{
    Window().Quit();
}

void PluginEditor::BuildContent()
{
    editor_.LoadUISettings();
    editor_.Build();
}
