// The options of an open device, by their names (SANE Standard, sections 4.2.9 and 4.5). One that the device lacks or
// has switched off reads as nothing and ignores what it is given.
#pragma once

#include <QStringList>

#include <sane/sane.h>

class TSaneOptions
{
public:
    explicit TSaneOptions(SANE_Handle device)
        : fDevice(device)
    { }

    QString Text(const char* name) const;
    QStringList Texts(const char* name) const; // to choose from
    void SetText(const char* name, const QString& text) const;

    double Number(const char* name) const;
    QList<double> Numbers(const char* name) const; // to choose from; of a range its ends
    bool IsRange(const char* name) const;
    bool IsInMillimetres(const char* name) const;
    void SetNumber(const char* name, double value) const; // the device takes the nearest that it can

private:
    struct TOption
    {
        int Index = 0;
        const SANE_Option_Descriptor* Form = nullptr;
    };

    TOption Find(const char* name, bool isText) const;

    const SANE_Handle fDevice;
};
