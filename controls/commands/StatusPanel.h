// One line of plain text, shortened in the middle where it doesn't fit and then whole in its tool tip.
#pragma once

#include <QLabel>

class QStatusBar;

class TStatusPanel : public QLabel
{
    Q_OBJECT
public:
    explicit TStatusPanel(QWidget* parent = nullptr);

    // `tail` follows the text and stays in sight however long that is.
    void SetText(const QString& text, const QString& tail = {});

    QSize sizeHint() const override; // the text never moves the layout
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;

private:
    QString ShownText() const;

    qsizetype fTailSize = 0;
};

// At least `width` logical pixels wide, and with large letters as wide as its `longest` text; what is left is shared by
// `stretch`.
TStatusPanel* AddStatusPanel(QStatusBar& bar, int width, int stretch = 0, const QString& longest = {});
