// What the tools that make layers have in common. The grips of the selected layer go on working. The new layer joins
// the view only when it is finished.
#pragma once

#include "controls/layers/tools/LayerTool.h"

class TIENewLayerTool : public TIELayerTool
{
public:
    using TIELayerTool::TIELayerTool;

    bool Press(const TIEPointer& at) final;
    void Drag(const TIEPointer& at) final;
    void Release(const TIEPointer& at) final;
    void Cancel() override;
    std::optional<QCursor> Cursor(const TIEPointer& at) const override;
    void Paint(QPainter& painter) const override;

protected:
    virtual void Begin(const TIEPointer& at) = 0; // at every press that isn't on a grip
    virtual void Draw(const TIEPointer& at) = 0;
    virtual void End(const TIEPointer& at) = 0;

    uint32_t Allowed() const override;
    void MakeDraft(TIELayerKind kind, const TIEPointer& at); // with lines and letters that can be seen there
    void ShowDraft();
    int AddDraft(); // -1: it has failed
    void DropDraft();

    std::unique_ptr<TIELayer> fDraft;
};
