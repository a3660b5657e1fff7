#pragma once

#include "ui/core/elements/element_host.h"
#include "ui/core/layers/layer.h"
#include "ui/paint/pixel_buffer.h"

#include <memory>

struct WindowParts;

// A layer with what the window keeps for it.
struct StackedLayer : Layer {
    bool IsPopup() const { return popup_area.has_value(); }
    PRect Area() const; // what it covers; invalid for a shade

    std::unique_ptr<UIElement> owned_root;
    std::optional<PRect> popup_area; // of its own window, in the coordinates of ours
    bool needs_layout = false;
    bool natural_layout = false;

    std::vector<uint32_t> pixels;
    PBufferWindow buffer;
    bool is_stale = true; // something inside has changed since the pixels were painted
};

// The layers of a window in their order: adding, removing, finding, moving and laying out.
class LayerStack {
public:
    explicit LayerStack(WindowParts& parts);
    ~LayerStack();

    LayerId Add(std::unique_ptr<UIElement> root, const LayerOptions& options);
    LayerId AddPopup(std::unique_ptr<UIElement> root, PPoint at);

    // What the user closes accepts an open edit; what goes by itself leaves it alone.
    enum class Edit { accept, leave };
    std::unique_ptr<UIElement> Take(LayerId id, Edit edit);
    void Remove(LayerId id, Edit edit);
    void RemovePopups();
    void RemoveAll();
    bool DismissTop();

    // The lowest first; good until a layer comes or goes.
    const std::vector<StackedLayer*>& All() const { return order_; }
    std::vector<LayerId> Ids() const;

    StackedLayer* Find(LayerId id) const;
    StackedLayer* FindContaining(const UIElement& element) const;
    StackedLayer* TopPopup() const;
    StackedLayer* TopModal() const; // of an active group
    StackedLayer* TopListener() const; // to the keys, of an active group
    bool WantKeyboard() const; // that of the host

    bool IsActive(const Layer& layer) const { return layer.group == 0 || (layer.group & layer_set_) != 0; }
    int LayerSet() const { return layer_set_; }
    void SetLayerSet(int layer_set);

    void Raise(StackedLayer& layer);
    void Move(StackedLayer& layer, PPoint to);
    void Resize(StackedLayer& layer, float width, float height);

    // Repaints what the layer covered before a change, and what it covers now.
    void Changed(StackedLayer& layer, const PRect& old_area);

    void RequestLayout(StackedLayer& layer, const LayoutRequest& request);
    bool IsLayoutPending() const;
    void FollowWindowSize(const PRect& bounds);
    void UpdateLayout();

private:
    StackedLayer& NewLayer(std::unique_ptr<UIElement> root, const LayerOptions& options);
    LayerId Show(StackedLayer& layer);
    void InsertInOrder(StackedLayer& layer);
    void LayOut(StackedLayer& layer);
    void KeepBubbleInside(StackedLayer& layer, BubbleShape& bubble, float tip_y);

    WindowParts& parts_;
    std::vector<std::unique_ptr<StackedLayer>> layers_;
    std::vector<StackedLayer*> order_;
    int64_t last_id_ = 0;
    int layer_set_ = 0;
};
