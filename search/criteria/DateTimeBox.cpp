#include "search/criteria/DateTimeBox.h"

#include "platform/DateTexts.h"
#include "search/rules/TypedDate.h"

#include <QCalendarWidget>
#include <QLocale>
#include <QMenu>
#include <QWidgetAction>

TDateTimeBox::TDateTimeBox(TDateTimeOption::TPart part)
    : fPart(part)
{
    connect(this, &QLineEdit::textChanged, this, [this] {
        Color();
        if (fPart == TDateTimeOption::Date)
            return;
        QPalette colors = palette(); // a time shows nothing while it isn't used
        colors.setColor(QPalette::Disabled, QPalette::Text, Qt::transparent);
        setPalette(colors);
    });
    connect(this, &QLineEdit::textEdited, this, [this] {
        if (const QDateTime typed = Typed(); typed.isValid() && typed != fValue)
            Q_EMIT Chosen(fValue = typed);
    });
    connect(this, &QLineEdit::editingFinished, this, [this] {
        if (Problem().isEmpty())
            SetValue(fValue);
    });
    if (part == TDateTimeOption::Time)
        return;
    QAction* calendar = addAction(QIcon::fromTheme("view-calendar"), TrailingPosition);
    calendar->setToolTip(tr("Choose from a Calendar"));
    connect(calendar, &QAction::triggered, this, &TDateTimeBox::ShowCalendar);
}

QDateTime TDateTimeBox::Typed() const
{
    if (fPart == TDateTimeOption::Date)
        return { TypedDate(text()), fValue.time(), Qt::UTC };
    const QTime time = TypedTime(text());
    return { time.isValid() ? fValue.date() : QDate(), time, Qt::UTC };
}

QString TDateTimeBox::Problem() const
{
    if (Typed().isValid())
        return {};
    return fPart == TDateTimeOption::Date ? tr("This is no date.") : tr("This is no time.");
}

void TDateTimeBox::SetValue(const QDateTime& value)
{
    fValue = value;
    setText(fPart == TDateTimeOption::Date ? QLocale().toString(value.date(), ShownDateFormat())
                                           : QLocale().toString(value.time(), u"H:mm:ss"));
}

void TDateTimeBox::ShowCalendar()
{
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    auto* calendar = new QCalendarWidget;
    calendar->setMinimumDate(FirstTypedDate);
    calendar->setSelectedDate(fValue.date());
    auto* item = new QWidgetAction(menu);
    item->setDefaultWidget(calendar);
    menu->addAction(item);
    const auto choose = [this, menu](QDate date) {
        SetValue({ date, fValue.time(), Qt::UTC });
        Q_EMIT Chosen(fValue);
        menu->close();
    };
    connect(calendar, &QCalendarWidget::clicked, this, choose);
    connect(calendar, &QCalendarWidget::activated, this, choose);
    menu->popup(mapToGlobal(rect().bottomLeft()));
    calendar->setFocus();
}
