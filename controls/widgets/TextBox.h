// A QTextEdit or QPlainTextEdit to write in. Qt 6.4 ends the program where somebody pastes and nothing was copied.
#pragma once

#include <QMimeData>

template <class TQtBox> class TTextBox : public TQtBox
{
public:
    using TQtBox::TQtBox;

protected:
    void insertFromMimeData(const QMimeData* source) override
    {
        if (!source->formats().isEmpty())
            TQtBox::insertFromMimeData(source);
    }
};
