#include "viewer/info/ImageInfoForm.h"

#include "imaging/io/hub/IO.h"
#include "viewer/info/ImageSummary.h"

#include <QFileInfo>
#include <QLabel>
#include <QPlainTextEdit>
#include <QVBoxLayout>

TImageInfoForm::TImageInfoForm(QWidget* parent)
    : QDialog(parent)
    , fPicture(new QLabel)
    , fMemo1(new QPlainTextEdit)
{
    setWindowTitle(tr("Image Info"));
    fPicture->setAlignment(Qt::AlignCenter);
    fMemo1->setObjectName("Memo1");
    fMemo1->setReadOnly(true);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(fPicture);
    layout->addWidget(fMemo1, 1);
    resize(320, 380);
}

void TImageInfoForm::LoadandShowImageInfo(const QString& path, const QString& size)
{
    TZidarUdIO io;
    io.ParamsFromFile(path);
    const TIEThumbnail& thumbnail = io.Params().EXIF_Bitmap;
    fPicture->setVisible(bool(thumbnail));
    fPicture->setPixmap(thumbnail ? QPixmap::fromImage(thumbnail->ToQImage()) : QPixmap());
    fMemo1->setPlainText(ImageSummary(QFileInfo(path).fileName(), size, io.Params()).join('\n'));
}
