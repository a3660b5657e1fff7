#pragma once

#include <cstdint>

class PhraseController;

// What the actions of a generator, such as "Randomize!", ask of the panel that shows its parameters. Without
// a panel they work all the same. A parameter is named by its controller and its index there.
class ParameterPanel {
public:
    virtual ~ParameterPanel() = default;

    // The parameter has a new value, which its control should show.
    virtual void ShowValue(const PhraseController& controller, int index) { }

    // Sends the parameter's control a four-character code.
    virtual void PostCommand(const PhraseController& controller, int index, uint32_t command) { }

    virtual bool IsCtrlHeld() { return false; }
};

inline ParameterPanel no_parameter_panel;
inline ParameterPanel* parameter_panel = &no_parameter_panel;
