#include "editor/capture/PortalDesktop.h"

#include "controls/commands/InnerLoop.h"
#include "platform/desktop/Portal.h"

#include <QEventLoop>
#include <QFile>
#include <QGuiApplication>
#include <QTimer>
#include <QUrl>

namespace {

constexpr int LongestWait = 15'000; // milliseconds; the user may have to allow it

struct TAnswer
{
    bool IsAwaited = true;
    QString Problem, Path;
};

// Null when the user, or another start of the program, has ended the wait.
QImage Screenshot()
{
    QEventLoop wait;
    const auto end = [&wait] { QMetaObject::invokeMethod(&wait, &QEventLoop::quit, Qt::QueuedConnection); };
    const auto answer = std::make_shared<TAnswer>();
    const auto fail = [=](const QString& problem) {
        if (answer->IsAwaited) {
            answer->Problem = problem;
            end();
        }
    };
    QTimer::singleShot(
        LongestWait, &wait, [=] { fail("The desktop doesn't answer when it is asked for a screenshot."); });
    AskPortal(
        "Screenshot", "Screenshot", {}, {}, qApp, [=] { fail("This desktop doesn't let programs take screenshots."); },
        [=](const QVariantMap& results) {
            answer->Path = QUrl(results.value("uri").toString()).toLocalFile();
            answer->IsAwaited ? end() : void(QFile::remove(answer->Path));
        });
    {
        const TInnerLoop loop(TInnerLoop::Work, end);
        wait.exec(QEventLoop::ExcludeUserInputEvents);
    }
    answer->IsAwaited = false;
    if (!answer->Problem.isEmpty())
        throw std::runtime_error(answer->Problem.toStdString());
    const QImage image = answer->Path.isEmpty() ? QImage() : QImage(answer->Path);
    if (!image.isNull())
        QFile::remove(answer->Path); // it was made for us
    return image;
}

class TPortalDesktop : public TDesktop
{
public:
    // All pixels that the portal gives, which may be more or fewer than the screens are thought to have.
    QImage Grab(const QRect& area) override
    {
        const QImage all = Screenshot();
        const QRect desktop = WholeDesktop();
        const QTransform toImage = QTransform::fromTranslate(-desktop.x(), -desktop.y())
            * QTransform::fromScale(double(all.width()) / desktop.width(), double(all.height()) / desktop.height());
        return all.isNull() ? all : all.convertToFormat(QImage::Format_RGB32).copy(toImage.mapRect(area));
    }
};

} // namespace

std::unique_ptr<TDesktop> MakePortalDesktop()
{
    return std::make_unique<TPortalDesktop>();
}
