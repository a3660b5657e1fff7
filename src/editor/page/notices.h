#pragma once

#include "context/context_views.h"
#include "ui/core/elements/element_references.h"
#include "ui/core/layers/layer.h"

class IconButton;
class UIWindowBase;

// Tells the user what has failed or has been saved, one thing at a time. It needs the window's lock.
class Notices {
public:
    explicit Notices(UIWindowBase& window) : window_(window) { }

    void Show(ContextViews::Notice kind, const PString& plain_text); // in place of the one before

    WeakElement<IconButton> save_button; // at which a `saved` notice points

private:
    UIWindowBase& window_;
    LayerId message_ = LayerId::none;
    LayerId tick_ = LayerId::none;
};
