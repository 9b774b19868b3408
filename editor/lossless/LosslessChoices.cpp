#include "editor/lossless/LosslessChoices.h"

#include "editor/dialogs/EditorDialog.h"

#include <QAbstractButton>

namespace {

QStringList TransformationNames(bool withCut)
{
    QStringList names = { "No transformation.", "Cuts out part of the image.",
        "Mirror image horizontally (left-right).", "Mirror image vertically (top-bottom).",
        "Transpose image (across UL-to-LR axis).", "Transverse transpose (across UR-to-LL axis).",
        "Rotate image 90 degrees clockwise.", "Rotate image 180 degrees.",
        "Rotate image 270 degrees clockwise (or 90 ccw).", "Rotate by EXIF orientation" };
    if (!withCut)
        names.remove(iejtCut);
    return names;
}

} // namespace

TLosslessChoices::TLosslessChoices(TOptionGroup* parent, bool withCut, TIEJpegTransform initial)
    : TOptionGroup(parent)
    , fWithCut(withCut)
    , fTransformation(
          this, "TransformationRadioGroup", tr("Transformation"), initial - !withCut, TransformationNames(withCut))
{ }

void TLosslessChoices::MakeControls(QBoxLayout& first, QBoxLayout& second, QWidget* further)
{
    first.addWidget(MakeRadioGroup(fTransformation));
    second.addWidget(MakeRadioGroup(fCopyMarkers));
    QAbstractButton* update = MakeControl(fUpdateEXIF);
    auto* grid = new QGridLayout;
    grid->setVerticalSpacing(2);
    grid->addWidget(MakeControl(fGrayscale), 0, 0);
    grid->addWidget(update, 0, 1);
    grid->addWidget(MakeControl(fKeepOriginal), 1, 0);
    grid->addWidget(MakeControl(fKeepModified), 2, 0, 1, 2);
    if (further)
        grid->addWidget(further, 1, 1);
    second.addLayout(grid);
    fTransformation.Watch(update, [this, update] {
        update->setEnabled(Chosen().Transform.has_value());
        fUpdateEXIF = fUpdateEXIF || !update->isEnabledTo(update->parentWidget());
    });
}

TLosslessOptions TLosslessChoices::Chosen() const
{
    const int code = fTransformation + (!fWithCut && fTransformation > 0);
    return { code > iejtRotate270 ? std::nullopt : std::optional(TIEJpegTransform(code)), {},
        TIEJpegCopyMarkers(fCopyMarkers.Value()), fGrayscale, fUpdateEXIF, fKeepOriginal, fKeepModified };
}
