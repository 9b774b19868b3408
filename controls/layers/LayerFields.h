// The rows of a form for the properties of a view's layers. Each shows the current layer's value, and a change goes
// at once into all selected layers that have that property.
#pragma once

#include "imaging/view/View.h"

#include <QComboBox>
#include <QFormLayout>

class TIELayerFields
{
public:
    // `Value` in the layer; nullptr where its kind has none.
    template <typename Value> using TPlace = std::function<Value*(TIELayer&)>;
    using TChange = std::function<void(TIELayer&)>;

    template <typename Record, typename Value> static TPlace<Value> In(Value Record::*member)
    {
        return [member](TIELayer& layer) {
            auto* const record = dynamic_cast<Record*>(&layer);
            return record ? &(record->*member) : nullptr;
        };
    }

    TIELayerFields(TIEView& view, QFormLayout& form)
        : fView(&view)
        , fForm(&form)
    { }

    void Switch(const QString& text, TPlace<bool> place) const;
    void Text(const QString& label, TPlace<QString> place) const;
    void LongText(const QString& label, TPlace<QString> place) const;
    void Color(const QString& label, TPlace<TColor> place, TColor standIn) const; // with a box for having none
    void Font(TPlace<TFont> place) const;
    void Number(const QString& label, double value, double least, double most, int decimals, const QString& unit,
        std::function<void(TIELayer&, double)> set) const;
    void Pixels(const QString& label, TPlace<int> place, int most) const;

    template <typename Enum> void Choice(const QString& label, TPlace<Enum> place, QComboBox* box) const
    {
        box->setCurrentIndex(Shown(place) < box->count() ? Shown(place) : 0);
        QObject::connect(box, &QComboBox::activated, [*this, place](int index) { Set(place, Enum(index)); });
        fForm->addRow(label, box);
    }
    template <typename Enum> void Choice(const QString& label, TPlace<Enum> place, const QStringList& items) const
    {
        auto* box = new QComboBox;
        box->addItems(items);
        Choice(label, place, box);
    }

private:
    void Change(const TChange& change) const;
    template <typename Value> Value Shown(const TPlace<Value>& place) const { return *place(fView->CurrentLayer()); }
    template <typename Value, typename Edit> void Alter(const TPlace<Value>& place, const Edit& edit) const
    {
        Change([&](TIELayer& layer) {
            if (Value* value = place(layer))
                edit(*value);
        });
    }
    template <typename Value> void Set(const TPlace<Value>& place, const Value& to) const
    {
        Alter(place, [&](Value& value) { value = to; });
    }

    TIEView* fView;
    QFormLayout* fForm;
};
