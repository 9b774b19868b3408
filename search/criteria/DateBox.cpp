#include "search/criteria/DateBox.h"

#include <QCalendarWidget>
#include <QLocale>
#include <QMenu>
#include <QWidgetAction>

namespace {

const QDate FirstDate(1900, 1, 1);

QString ShownFormat()
{
    QString format = QLocale().dateFormat(QLocale::ShortFormat);
    return format.contains("yyyy") ? format : format.replace("yy", "yyyy");
}

// Invalid while the text is none.
QDate DateOf(const QString& text)
{
    const QString shown = ShownFormat();
    for (const QString& format : { shown, QString(shown).replace("dd", "d").replace("MM", "M"),
             QStringLiteral("d MMM yyyy"), QStringLiteral("d MMMM yyyy"), QStringLiteral("yyyy-M-d"),
             QStringLiteral("yyyy:M:d"), QStringLiteral("yyyyMMdd") })
        for (const QLocale& locale : { QLocale(), QLocale::c() })
            if (const QDate date = locale.toDate(text.simplified(), format); date >= FirstDate)
                return date;
    return {};
}

} // namespace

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
    return DateOf(text()).isValid();
}

void TDateBox::SetDate(QDate date)
{
    fDate = date;
    setText(QLocale().toString(date, ShownFormat()));
    setPalette({});
}

void TDateBox::Type(const QString& text)
{
    const QDate date = DateOf(text);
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
    calendar->setMinimumDate(FirstDate);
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
