#include "ui/dialogs/owned_dialog.h"

#include "ui/core/elements/element.h"
#include "ui/core/window/window.h"
#include "ui/dialogs/dialog.h"

#include <utility>

void OwnedDialog::Open(std::unique_ptr<UIElement> content, const PRect& target, TailSide tail)
{
    Close();
    UIWindowBase* window = owner_.Window();
    if (!window)
        return;
    layer_ = show_dialog(*window, std::move(content), {.target = target, .tail = tail});
    if (Layer* layer = window->GetLayer(layer_))
        layer->on_close = [&owner = owner_] { owner.Invalidate(); };
    owner_.Invalidate();
}

void OwnedDialog::Close()
{
    if (IsOpen())
        owner_.Window()->RemoveLayer(std::exchange(layer_, LayerId::none));
}

bool OwnedDialog::IsOpen() const
{
    return owner_.Window() && owner_.Window()->GetLayer(layer_);
}
