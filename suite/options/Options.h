// What the user has chosen. An option is one row; its key in the settings file and its control follow from it.
//
//     struct TGridOptions : TOptionGroup
//     {
//         using TOptionGroup::TOptionGroup;
//         TCheckOption ShowGrid { this, "ShowGrid", tr("Show Grid"), true }; // kept as "ShowGrid_Checked"
//         TNumberOption Spacing { this, "Spacing", tr("Spacing"), 8, { 2, 64 } }; // as "Spacing_Value"
//     };
//
// Options are read and assigned like their values. Whoever is concerned watches them, so it doesn't matter whether the
// options window, a menu or the file made the change:
//
//     grid.Watch(view, [&] { view->SetGrid(grid.ShowGrid, grid.Spacing); });
#pragma once

#include <QColor>
#include <QObject>
#include <QStringList>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class TIniStore;
class TOptionBase;

// Options that belong together, and further groups.
class TOptionGroup : public QObject
{
    Q_OBJECT
public:
    explicit TOptionGroup(TOptionGroup* parent = nullptr, const QString& suffix = {}); // ends its options' names

    void Read(TIniStore& store, QStringView section); // what is missing or damaged gets its default
    // What was changed here since it was read or written, or is missing there: another computer or instance may have
    // changed the rest.
    void Write(TIniStore& store, QStringView section) const;
    void Reset(); // as "Default Settings" does

    // Calls `apply` now and after every change in the group, as long as `context` lives.
    void Watch(const QObject* context, const std::function<void()>& apply) const;

Q_SIGNALS:
    void Changed(); // once for a Read or Reset

private:
    friend class TOptionBase;

    void ChangeAtOnce(const std::function<void()>& change);
    void Notify();

    TOptionGroup* fParent;
    QString fSuffix;
    std::vector<TOptionBase*> fOptions; // also of the groups in it
    std::vector<TOptionGroup*> fGroups;
    bool fSilent = false;
};

class TOptionBase
{
public:
    TOptionBase(const TOptionBase&) = delete;
    TOptionBase& operator=(const TOptionBase&) = delete;

    const QString Name; // of its control
    const QString Caption;
    const QString Hint;
    const QString Key;

    bool WasStored() const { return fStored; } // the last Read found a sound value
    virtual void Reset() = 0;

protected:
    friend class TOptionGroup;

    TOptionBase(TOptionGroup* group, const QString& name, const QString& caption, const QString& hint,
        const QString& key, const char* property);
    virtual ~TOptionBase() = default;

    virtual void TakeDefault() = 0;
    virtual void Read(TIniStore& store, QStringView section) = 0;
    virtual void Write(TIniStore& store, QStringView section) const = 0;
    virtual bool TakeChange() = 0; // whether it was changed since the file was read or written
    const std::vector<TOptionBase*>& Siblings() const { return fGroup.fOptions; }
    void Notify() { fGroup.Notify(); }

    TOptionGroup& fGroup;
    bool fStored = false;
};

// What only some rows have, by name: { .Reset = 12, .Hint = tr("...") }
template <typename T> struct TOptionExtras
{
    std::optional<T> Reset = {}; // where "Default Settings" gives another value than the first start
    bool Kept = false; // "Default Settings" leaves it alone
    QString Key = {}; // where the file spells it differently
    QString Hint = {};
};

template <typename T> class TOption : public TOptionBase
{
public:
    const T Default;
    const T ResetValue;

    const T& Value() const { return fValue; }
    operator const T&() const { return fValue; }
    void operator=(const T& value)
    {
        if (Take(value))
            Notify();
    }
    void Reset() override
    {
        if (!fKept)
            *this = ResetValue;
    }

    // Calls `apply` now and whenever this value has changed.
    void Watch(const QObject* context, const std::function<void()>& apply) const
    {
        fGroup.Watch(context, [this, apply, seen = std::make_shared<std::optional<T>>()] {
            if (std::exchange(*seen, fValue) != fValue)
                apply();
        });
    }

protected:
    TOption(TOptionGroup* group, const QString& name, const QString& caption, const T& initial,
        const TOptionExtras<T>& extras, const char* property)
        : TOptionBase(group, name, caption, extras.Hint, extras.Key, property)
        , Default(initial)
        , ResetValue(extras.Reset.value_or(initial))
        , fValue(initial)
        , fKept(extras.Kept)
    { }

    virtual bool Take(const T& value) { return std::exchange(fValue, value) != value; } // true: it has changed
    virtual std::optional<T> Stored(TIniStore& store, QStringView section) const = 0;
    void TakeDefault() final { Take(Default); }
    void Read(TIniStore& store, QStringView section) final
    {
        fInFile = Stored(store, section);
        fStored = fInFile.has_value();
        if (fInFile)
            Take(*fInFile);
    }
    bool TakeChange() final { return std::exchange(fInFile, fValue) != fValue; }

    T fValue;

private:
    bool fKept;
    std::optional<T> fInFile; // as far as this program knows
};

// ---- The kinds of rows

class TCheckOption : public TOption<bool>
{
public:
    TCheckOption(TOptionGroup* group, const QString& name, const QString& caption, bool initial,
        const TOptionExtras<bool>& extras = {});
    using TOption::operator=;

protected:
    std::optional<bool> Stored(TIniStore& store, QStringView section) const override;
    void Write(TIniStore& store, QStringView section) const override;
};

// Of the rows of a group that name the same `choice`, exactly one is true: it is chosen by assigning true.
class TRadioOption : public TCheckOption
{
public:
    TRadioOption(TOptionGroup* group, const QString& name, const QString& caption, bool initial, const char* choice,
        const TOptionExtras<bool>& extras = {});
    using TOption::operator=;

private:
    bool Take(const bool& value) override;
    void Write(TIniStore& store, QStringView section) const override;

    QByteArray fChoice;
};

struct TOptionRange
{
    int Lowest, Highest;
};

class TNumberOption : public TOption<int>
{
public:
    TNumberOption(TOptionGroup* group, const QString& name, const QString& caption, int initial, TOptionRange range,
        const TOptionExtras<int>& extras = {}, const char* property = "Value");
    using TOption::operator=;

    const TOptionRange Range;

private:
    bool Take(const int& value) override;
    std::optional<int> Stored(TIniStore& store, QStringView section) const override;
    void Write(TIniStore& store, QStringView section) const override;
};

class TSliderOption : public TNumberOption
{
public:
    // The number beside the slider is its position times `unit`.
    TSliderOption(TOptionGroup* group, const QString& name, const QString& caption, int initial, TOptionRange range,
        int unit = 1, const TOptionExtras<int>& extras = {});
    using TOption::operator=;

    const int Unit;
};

// The number of the item chosen.
class TListOption : public TNumberOption
{
public:
    TListOption(TOptionGroup* group, const QString& name, const QString& caption, int initial, const QStringList& items,
        const TOptionExtras<int>& extras = {});
    using TOption::operator=;

    const QStringList Items;
};

class TTextOption : public TOption<QString>
{
public:
    TTextOption(TOptionGroup* group, const QString& name, const QString& caption, const QString& initial = {},
        const TOptionExtras<QString>& extras = {}, const char* property = "Text");
    using TOption::operator=;

private:
    std::optional<QString> Stored(TIniStore& store, QStringView section) const override;
    void Write(TIniStore& store, QStringView section) const override;
};

// A colour as platform/ColorText.h has it.
class TColorOption : public TOption<int32_t>
{
public:
    TColorOption(TOptionGroup* group, const QString& name, const QString& caption, int32_t initial,
        const TOptionExtras<int32_t>& extras = {}, const char* property = "SelectedColor");
    using TOption::operator=;

    QColor Color() const;

private:
    std::optional<int32_t> Stored(TIniStore& store, QStringView section) const override;
    void Write(TIniStore& store, QStringView section) const override;
};
