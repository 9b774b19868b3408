// The commands of the Layer menu, the tools that select and draw layers, and the panel that follows the current layer.
#pragma once

#include "controls/layers/LayerEditing.h"
#include "editor/document/Frame.h"
#include "editor/layers/LayerPanel.h"

class TToolSwitch;

class TLayerCommands : public QObject
{
    Q_OBJECT
public:
    explicit TLayerCommands(TEditorFrame& frame); // the frame owns it

    TLayerPanel& Panel() const { return *fPanel; }
    void ConverttoImageLayer1Click();

private:
    using TEdit = std::function<void(TZidarUdView&)>;

    void AddTools();
    void AddClipboardCommands();
    void AddCommands();
    void AddMenus();
    std::function<void()> Editing(TEdit edit);
    TCondition OfView(std::function<bool(TZidarUdView&)> condition) const;

    void Attach(TMDIChild& document);
    void Activate(TMDIChild* document);
    void LayerNotifyEx(TZidarUdView& view, int layer, TIELayerEvent event);
    void NewLayer(TZidarUdView& view, int index, TIELayerKind kind);
    void OfferPaste(bool offered);
    void FollowClipboard();

    void Copy2Click();
    void CreateLayer1Click();
    void DeleteLayerButtonClick();

    TEditorFrame& fFrame;
    TToolSwitch& fTools;
    TLayerPanel* fPanel;
    bool fOffersPaste = false;
};

// What all tools that show the panel begin with: no pixels and no layers are selected.
void DeselectPixelsAndLayers(TZidarUdView& view);
