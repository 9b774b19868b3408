// Typing into a text layer where it stands. Esc gives the typing up; Ctrl+Enter, a click elsewhere or a command of the
// window keeps it, as one undo entry. It deletes itself afterwards.
#pragma once

#include "controls/layers/LayerChange.h"
#include "controls/widgets/TextBox.h"
#include "imaging/layers/TextLayer.h"

#include <QTextEdit>

class TZidarUdView;

class TIELayerTextEditor : public TTextBox<QTextEdit>
{
    Q_OBJECT
public:
    TIELayerTextEditor(TZidarUdView& view, int index);
    static TIELayerTextEditor* OpenIn(const TZidarUdView& view);
    void Finish(bool keep);

Q_SIGNALS:
    void Edited(int index);

protected:
    bool event(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    TIETextLayer* Layer() const; // nullptr: it is gone
    void Place();

    TZidarUdView& fView;
    uint64_t fId;
    TIELayerChange fChange;
    bool fFinished = false;
};
