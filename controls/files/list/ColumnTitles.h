// The titles above a file list. Tab leads from the list to them; there the arrows go from one to the next, Enter sorts
// by it, and the menu key opens the choice of columns.
#pragma once

#include <QHeaderView>

class TColumnTitles : public QHeaderView
{
    Q_OBJECT
public:
    explicit TColumnTitles(QAbstractScrollArea& list);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void paintSection(QPainter* painter, const QRect& rect, int column) const override;

private:
    void GoTo(int column);
    void Step(int by);
    void TellReaders();

    QAbstractScrollArea& fList;
    int fCurrent = 0;
};
