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

// Qt 6.4 tells readers that a name has changed, but not to what, and they keep silent. So the widget becomes another
// thing to them, which has got the keys: its name they say with any Qt, and once.
void SetSpokenName(QWidget& widget, const QString& name)
{
    if (name == widget.accessibleName())
        return;
    const bool isHeard = QAccessible::isActive() && widget.hasFocus();
    if (isHeard)
        QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(QAccessible::queryAccessibleInterface(&widget)));
    widget.setAccessibleName(name);
    if (isHeard) {
        QAccessibleEvent focus(&widget, QAccessible::Focus);
        QAccessible::updateAccessibility(&focus);
    }
}
