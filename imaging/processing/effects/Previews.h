// What the engine hands to the previews dialog, and what it takes back. The dialog itself lives among the widgets.
#pragma once

#include "imaging/processing/effects/EffectSubject.h"
#include "imaging/processing/engine/Proc.h"

#include <QTransform>

struct TIEPreviewsRun
{
    TZidarUdProc& Engine; // for its options, its view and its events
    TPreviewEffects Effects; // the pages
    std::shared_ptr<const TIEEffectSubject> Subject; // replaced with each effect that is applied while the dialog stays
    bool IsResizeable = true;
    bool NeedsResult = true;
    QPoint FormPlace = { -1, -1 }; // both negative: as the description has it, else in the middle of the screen
    QSize FormSize; // a side below 1: as the description has it, else the default

    // Its operation is the page in front. The dialog's place and size come back in any case, all else after OK.
    TIEImageEffect Effect;
    TPRPreviewsParams Options = 0;
    std::shared_ptr<TIEBitmap> Result = {}; // as the subject gives it, where it was asked for
    QString UndoCaption = {};
    QStringList Log = {}; // a line for each effect
    bool ChangesProportions = false;
    QTransform PictureMove = {}; // from where its points were
};

// Shows the dialog, and answers true after OK. A program that offers it fills this at its start.
std::function<bool(TIEPreviewsRun& run)>& IEPreviewsDialog();
