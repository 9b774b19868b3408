// A date that can be typed over the old one as a whole, in the usual ways to write one, or chosen from a calendar.
#pragma once

#include <QDate>
#include <QLineEdit>

class TDateBox : public QLineEdit
{
    Q_OBJECT
public:
    TDateBox();

    QDate Date() const { return fDate; }
    bool ShowsDate() const; // else the text is none, and red
    void SetDate(QDate date); // tells nobody

Q_SIGNALS:
    void Chosen(QDate date); // by the user

private:
    void Type(const QString& text);
    void ShowCalendar();

    QDate fDate;
};
