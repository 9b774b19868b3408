// The kinds of options that only the criteria of a search need.
#pragma once

#include "suite/finder/FindData.h"
#include "suite/options/Options.h"

// A stored number outside the range becomes the nearer bound.
class TBoundedOption : public TNumberOption
{
public:
    using TNumberOption::TNumberOption;
    using TOption::operator=;

private:
    std::optional<int> Stored(TIniStore& store, QStringView section) const override;
};

// A check box with three states.
class TStateOption : public TOption<Qt::CheckState>
{
public:
    TStateOption(TOptionGroup* group, const QString& name, const QString& caption, Qt::CheckState initial);
    using TOption::operator=;

private:
    std::optional<Qt::CheckState> Stored(TIniStore& store, QStringView section) const override;
    void Write(TIniStore& store, QStringView section) const override;
};

// The date or the time of a picker; at first and after a reset, that of the moment. Stored as the ten bytes of an
// 80-bit floating-point TDateTime in hexadecimal.
class TDateTimeOption : public TOption<QDateTime>
{
public:
    enum TPart : uint8_t { Date, Time };
    const TPart Part;

    TDateTimeOption(TOptionGroup* group, const QString& name, TPart part);
    using TOption::operator=;

    void Reset() override;
    bool WasUnreadable() const { return fUnreadable; }

private:
    std::optional<QDateTime> Stored(TIniStore& store, QStringView section) const override;
    void Write(TIniStore& store, QStringView section) const override;

    mutable bool fUnreadable = false;
};

// The history of a box, or the lines of a text.
class TLinesOption : public TOption<QStringList>
{
public:
    TLinesOption(TOptionGroup* group, const QString& name, const char* property);
    using TOption::operator=;

private:
    std::optional<QStringList> Stored(TIniStore& store, QStringView section) const override;
    void Write(TIniStore& store, QStringView section) const override;
};
