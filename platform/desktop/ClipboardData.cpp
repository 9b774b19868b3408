#include "platform/desktop/ClipboardData.h"

#include <QClipboard>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QMimeData>

namespace {

// Since the last question that nobody answered.
QElapsedTimer& Silence()
{
    static QElapsedTimer silence;
    [[maybe_unused]] static const auto newOwner =
        QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, qGuiApp, [] { silence.invalidate(); });
    return silence;
}

template <typename TQuestion> auto Ask(const TQuestion& question)
{
    constexpr int Unanswered = 2000, Rest = 30'000; // milliseconds
    decltype(question(std::declval<const QMimeData&>())) answer;
    if (Silence().isValid() && !Silence().hasExpired(Rest))
        return answer;
    QElapsedTimer asked;
    asked.start();
    if (const QMimeData* const data = QGuiApplication::clipboard()->mimeData())
        answer = question(*data);
    if (asked.hasExpired(Unanswered) && answer == decltype(answer)())
        Silence().start();
    return answer;
}

} // namespace

QStringList ClipboardFormats()
{
    return Ask([](const QMimeData& data) { return data.formats(); });
}

QByteArray ClipboardData(const QString& format)
{
    return Ask([&](const QMimeData& data) { return data.data(format); });
}

QImage ClipboardImage()
{
    return Ask([](const QMimeData& data) { return qvariant_cast<QImage>(data.imageData()); });
}
