// A button that shows a colour and lets the user choose another. Colours are those of platform/ColorText.h.
#pragma once

#include <QPushButton>

QColor ShownColor(int32_t color); // a system colour as the present theme has it

class TColorButton : public QPushButton
{
    Q_OBJECT
public:
    explicit TColorButton(const QString& title, QWidget* parent = nullptr); // of the dialog

    int32_t SelectedColor() const { return fColor; }
    void SetSelectedColor(int32_t color);

Q_SIGNALS:
    void ColorChange(int32_t color); // from code too

private:
    void ShowColor();

    int32_t fColor = 0;
};
