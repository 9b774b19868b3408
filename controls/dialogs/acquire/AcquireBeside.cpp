#include "controls/dialogs/acquire/AcquireBeside.h"

#include "controls/commands/Messages.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/bitmap/Bitmap.h"

#include <QObject>

TIEAcquirer AcquirerBeside(QWidget* window)
{
    return [window](const TIEAcquireParams& params, bool onePage, TProgressRec& progress, const TIEPageEvent& onPage) {
        TIEFailure failure;
        bool isCut = true;
        const auto work = [&](TWorker& worker) {
            int number = 1;
            TProgressRec beside(worker.StopFlag(), [&](int percent) {
                worker.Report(percent, onePage ? params.SelectedSource.Name : QObject::tr("Page %1").arg(number));
                if (progress.Aborted())
                    worker.StopFlag() = true;
            });
            beside.Failure = &failure;
            IEAcquire(params, onePage, beside, [&](TIEBitmap&& page) {
                auto held = std::make_shared<TIEBitmap>();
                held->Params = page.Params;
                *held = std::move(page);
                worker.Post([&onPage, held] { onPage(std::move(*held)); });
                ++number;
            });
            isCut = beside.Aborted() && !(onePage && number > 1);
        };
        (void)WaitWithProgress(window, QObject::tr("Acquire"), work);
        if (!failure.Reason.isEmpty())
            progress.Abort(failure.Reason, failure.Kind);
        else if (isCut)
            progress.Abort();
    };
}

void ShowAcquireFailure(QWidget* window, const QString& reason)
{
    if (!reason.isEmpty())
        ShowWarning(window, QObject::tr("Acquire"), QObject::tr("The picture could not be acquired."), reason);
}
