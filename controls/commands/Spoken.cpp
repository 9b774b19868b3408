#include "controls/commands/Spoken.h"

#include <QAccessibleWidget>
#include <QTimer>

// Qt hands on no QAccessible::Alert. Readers also say what a notification is called that comes into sight.
void ReadOut(QWidget& window, const QString& text)
{
    constexpr int Heard = 10'000; // milliseconds: a reader asks for the text when its turn comes
    if (!QAccessible::isActive() || text.isEmpty())
        return;
    auto* const news = new QWidget(&window);
    news->hide(); // also when the window is shown again
    QAccessible::registerAccessibleInterface(new QAccessibleWidget(news, QAccessible::Notification, text));
    QAccessibleEvent shown(news, QAccessible::ObjectShow);
    QAccessible::updateAccessibility(&shown);
    QTimer::singleShot(Heard, news, &QObject::deleteLater);
}
