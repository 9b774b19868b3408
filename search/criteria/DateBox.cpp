#include "search/criteria/DateBox.h"

#include "search/rules/TypedDate.h"

#include <QCalendarWidget>
#include <QLocale>
#include <QMenu>
#include <QWidgetAction>

TDateBox::TDateBox()
{
    connect(this, &QLineEdit::textEdited, this, &TDateBox::Type);
    connect(this, &QLineEdit::editingFinished, this, [this] {
        if (ShowsDate())
            SetDate(fDate);
    });
    QAction* calendar = addAction(QIcon::fromTheme("view-calendar"), TrailingPosition);
    calendar->setToolTip(tr("Choose from a Calendar"));
    connect(calendar, &QAction::triggered, this, &TDateBox::ShowCalendar);
}

bool TDateBox::ShowsDate() const
{
    return TypedDate(text()).isValid();
}

void TDateBox::SetDate(QDate date)
{
    fDate = date;
    setText(QLocale().toString(date, ShownDateFormat()));
    setPalette({});
}

void TDateBox::Type(const QString& text)
{
    const QDate date = TypedDate(text);
    QPalette colors;
    if (!date.isValid())
        colors.setColor(QPalette::Text, Qt::red);
    setPalette(colors);
    if (date.isValid() && date != fDate)
        Q_EMIT Chosen(fDate = date);
}

void TDateBox::ShowCalendar()
{
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    auto* calendar = new QCalendarWidget;
    calendar->setMinimumDate(FirstTypedDate);
    calendar->setSelectedDate(fDate);
    auto* item = new QWidgetAction(menu);
    item->setDefaultWidget(calendar);
    menu->addAction(item);
    const auto choose = [this, menu](QDate date) {
        SetDate(date);
        Q_EMIT Chosen(date);
        menu->close();
    };
    connect(calendar, &QCalendarWidget::clicked, this, choose);
    connect(calendar, &QCalendarWidget::activated, this, choose);
    menu->popup(mapToGlobal(rect().bottomLeft()));
    calendar->setFocus();
}
