#include "controls/dialogs/acquire/AcquireDialogs.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/acquire/AcquireBeside.h"
#include "controls/dialogs/acquire/ScanDialog.h"
#include "controls/dialogs/acquire/SourceDialog.h"
#include "controls/dialogs/files/ImageFileDialogs.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"

namespace {

TIEAcquireParams& LastUsed()
{
    static TIEAcquireParams params;
    return params;
}

bool ChooseCameraFiles(QWidget* window, TIEAcquireParams& params, bool onePage)
{
    TOpenZidarUdDialog dialog;
    dialog.Title = QObject::tr("Acquire from %1").arg(params.SelectedSource.Name);
    dialog.InitialDir = params.SelectedSource.Location;
    dialog.ShowFormats = iesfImagesOnly;
    dialog.MultiSelect = !onePage;
    const bool isChosen = dialog.Execute(window);
    params.CameraFiles = dialog.Files;
    return isChosen;
}

bool ChooseSettings(QWidget* window, TIEAcquireParams& params, bool onePage)
{
    if (params.SelectedSource.Api == ieaNone)
        params = LastUsed();
    if (params.SelectedSource.Api == ieaNone && !SelectAcquireSource(window, params))
        return false;
    while (params.SelectedSource.Api == ieaScanner) {
        TScanDialog dialog(window, params, onePage);
        const int answer = WaitForAnswer(dialog);
        if (answer == QDialog::Accepted)
            LastUsed() = params = dialog.Params();
        if (answer != TScanDialog::OtherSource)
            return answer == QDialog::Accepted;
        SelectAcquireSource(window, params);
    }
    return ChooseCameraFiles(window, params, onePage);
}

} // namespace

bool SelectAcquireSource(QWidget* window, TIEAcquireParams& params)
{
    TSourceDialog dialog(window, (params.SelectedSource.Api == ieaNone ? LastUsed() : params).SelectedSource);
    if (WaitForAnswer(dialog) != QDialog::Accepted)
        return false;
    if (dialog.Source() != params.SelectedSource)
        params = dialog.Source() == LastUsed().SelectedSource ? LastUsed() : TIEAcquireParams { dialog.Source() };
    LastUsed() = params;
    return true;
}

bool Acquire(QWidget* window, TZidarUdIO& io, bool resetParams)
{
    if (!ChooseSettings(window, io.AcquireParams, true))
        return false;
    const bool hasArrived = io.Acquire(resetParams, AcquirerBeside(window));
    ShowAcquireFailure(window, io.Error());
    return hasArrived;
}

bool Acquire(QWidget* window, TZidarUdMIO& io, bool appendAtEnd)
{
    if (!io.IEMBitmap() || !ChooseSettings(window, io.AcquireParams, false))
        return false;
    const int before = io.IEMBitmap()->Count();
    if (!io.Acquire(appendAtEnd, AcquirerBeside(window)))
        ShowAcquireFailure(window, io.Error());
    return io.IEMBitmap()->Count() > before;
}
