#include "controls/dialogs/AviCodecDialog.h"

#include "controls/commands/InnerLoop.h"
#include "imaging/io/sources/AviWriter.h"

namespace {

QByteArray ChooseCodec(const QList<TIEAVICodec>& codecs)
{
    static QByteArray lastChoice = "MJPG";
    QStringList names;
    for (const TIEAVICodec& codec : codecs)
        names += codec.Name;
    QInputDialog dialog(QApplication::activeWindow());
    dialog.setWindowTitle(QObject::tr("Video Compression"));
    dialog.setLabelText(QObject::tr("&Compressor:"));
    dialog.setOption(QInputDialog::UseListViewForComboBoxItems);
    dialog.setComboBoxItems(names);
    dialog.setTextValue(names.value(std::ranges::find(codecs, lastChoice, &TIEAVICodec::Code) - codecs.begin()));
    if (WaitForAnswer(dialog) != QDialog::Accepted)
        return {};
    return lastChoice = codecs.value(names.indexOf(dialog.textValue())).Code;
}

} // namespace

void AskUserForAVICodecs()
{
    IEChooseAVICodec = ChooseCodec;
}
