// A date or a time that can be typed over the old one as a whole, in the usual ways to write one. A date can also be
// chosen from a calendar.
#pragma once

#include "search/options/OptionKinds.h"

#include <QLineEdit>

class TDateTimeBox : public QLineEdit
{
    Q_OBJECT
public:
    explicit TDateTimeBox(TDateTimeOption::TPart part);

    const QDateTime& Value() const { return fValue; }
    void SetValue(const QDateTime& value); // tells nobody
    QString Problem() const; // of the text, which then is red; empty: it shows the value

Q_SIGNALS:
    void Chosen(const QDateTime& value); // by the user

private:
    QDateTime Typed() const; // invalid where the text is none
    void Color();
    void ShowCalendar();

    const TDateTimeOption::TPart fPart;
    QDateTime fValue;
};
