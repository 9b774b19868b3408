// A date or a time that can be typed over the old one as a whole, in the usual ways to write one. A date can also be
// chosen from a calendar.
#pragma once

#include "search/criteria/TypedBox.h"
#include "search/options/OptionKinds.h"

class TDateTimeBox : public TTypedBox
{
    Q_OBJECT
public:
    explicit TDateTimeBox(TDateTimeOption::TPart part);

    const QDateTime& Value() const { return fValue; }
    void SetValue(const QDateTime& value); // tells nobody
    QString Problem() const override; // empty: it shows the value

Q_SIGNALS:
    void Chosen(const QDateTime& value); // by the user

private:
    QDateTime Typed() const; // invalid where the text is none
    void ShowCalendar();

    const TDateTimeOption::TPart fPart;
    QDateTime fValue;
};
