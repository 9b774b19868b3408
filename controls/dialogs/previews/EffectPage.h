// The controls of one effect, made from its table.
#pragma once

#include "imaging/processing/effects/EffectControls.h"

#include <QWidget>

class QGridLayout;

class TEffectPage : public QWidget
{
    Q_OBJECT
public:
    // `source` is what the effect works on; `filtersDir` is where user filters are kept, and follows the user.
    TEffectPage(TPreviewEffect operation, const TIEBitmap& source, QString& filtersDir, QWidget* parent = nullptr);

    void Show(const TIEImageEffect& effect); // tells nobody

Q_SIGNALS:
    void Edited(const TIEImageEffect& effect); // what was shown, with the user's change

private:
    using TShow = std::function<void()>;

    void Edit(const std::function<void(TIEImageEffect&)>& change);
    void AddControls(QGridLayout& grid, const TEffectControls& controls);
    QWidget* MakeControl(const TEffectControl& control);
    QWidget* MakeSlider(const TEffectControl& control);
    QWidget* MakeChoice(const TEffectControl& control);
    QWidget* MakeHistogram(const TIEBitmap& source);
    QWidget* MakeCurve(const TIEBitmap& source);
    QWidget* MakeFilter(QString& filtersDir);

    const TIEEffectKind& fKind;
    TIEImageEffect fEffect;
    QSize fImageSize;
    std::vector<TShow> fShows; // each brings a control in line with fEffect
    bool fShowing = false;
};
