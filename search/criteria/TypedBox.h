// A field that understands only some texts. While one of them holds another, no search begins.
#pragma once

#include <QLineEdit>

class TTypedBox : public QLineEdit
{
    Q_OBJECT
public:
    virtual QString Problem() const = 0; // of the text, which then is red; empty: it is understood

protected:
    void Color()
    {
        QPalette colors;
        if (!Problem().isEmpty())
            colors.setColor(QPalette::Text, Qt::red);
        setPalette(colors);
    }
};
