// What a row of the layer list holds, and how it looks.
#pragma once

#include "controls/layers/LayerList.h"

#include <QStyledItemDelegate>

class TIELayer;

class TIELayerRow : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    static void Describe(QListWidgetItem& row, const TIELayer& layer, int index);
    static void Depict(QListWidgetItem& row, const TIELayer& layer, double pixelRatio);
    static QRect ButtonRect(const QRect& row, TIELayerMView::TButton button);

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
};
