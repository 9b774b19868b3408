#include "carrowby/options/Options.h"

#include "platform/IniStore.h"
#include "suite/settings/UnicodeSettings.h"

#include <QColorDialog>

namespace {

const QString IniName = QStringLiteral("Carrowby.ini");
constexpr QStringView IndexKey = u"Index", LastImageKey = u"LastImage";

// The colour dialogs share their own colours, so the three lists are alike: "ColorA=BBGGRR", "ColorB=..."
constexpr QStringView CustomColorKeys[] = { u"BackgroundColor_ColorDlgCustomColors", u"FrameColor_ColorDlgCustomColors",
    u"FontColor_ColorDlgCustomColors" };

void ReadCustomColors()
{
    for (const QStringView key : CustomColorKeys)
        for (const QString& item : CarrowbyIni().ReadList(OptionsSection, key)) {
            bool valid = false;
            const uint color = item.section(u'=', 1).toUInt(&valid, 16);
            if (valid && item.indexOf(u'=') == 6)
                QColorDialog::setCustomColor(
                    item[5].unicode() - u'A', QColor(qBlue(color), qGreen(color), qRed(color)));
        }
}

void WriteCustomColors()
{
    QStringList items;
    for (int i = 0; i < QColorDialog::customCount(); ++i)
        if (const QColor color = QColorDialog::customColor(i); color != Qt::white)
            items += QString::asprintf("Color%c=%02X%02X%02X", 'A' + i, color.blue(), color.green(), color.red());
    for (const QStringView key : CustomColorKeys)
        CarrowbyIni().WriteList(OptionsSection, key, items);
}

} // namespace

TIniStore& CarrowbyIni()
{
    return UnicodeSettings(IniName);
}

int StoredStyle()
{
    TOptionGroup group;
    const TStyleOption style(&group);
    group.Read(CarrowbyIni(), OptionsSection);
    return style;
}

TListOnlyOptions::TListOnlyOptions(TOptionGroup* parent, const QString& name, const QString& caption)
    : TOptionGroup(parent)
    , Menu(this, name, caption, false)
{
    for (const int minutes : Choices)
        Items.emplace_back(this, name + QString::number(minutes), tr("%1 min").arg(minutes), false);
}

int TListOnlyOptions::Minutes() const
{
    for (size_t i = 0; i < Items.size(); ++i)
        if (Items[i])
            return Choices[i];
    return 0;
}

void TListOnlyOptions::SetMinutes(int minutes)
{
    Menu = minutes != 0;
    for (size_t i = 0; i < Items.size(); ++i)
        Items[i] = Choices[i] == minutes;
}

TCarrowbyOptions::TCarrowbyOptions()
{
    Read(CarrowbyIni(), OptionsSection);
    General.Read(CarrowbyIni(), DefaultSection);
    ReadCustomColors();
    if (!CarrowbyIni().HasSection(OptionsSection)) // other programs leave a folder in a file of their making
        ClearOldImage = true;
    Couple();
}

// Options that bring others with them.
void TCarrowbyOptions::Couple()
{
    const auto implies = [this](const TCheckOption& cause, TCheckOption& effect, bool value) {
        OnChangeOf(cause, this, [&cause, &effect, value] {
            if (cause)
                effect = value;
        });
    };
    implies(ReverseStyle, ClearOldImage, true);
    implies(AutoMonitorSwitch, ClearOldImage, true);
    implies(RotatebyEXIFOrientation, ResizeImagetoFullScreen, false);
    implies(RotatePortraitLandscape, ResizeImagetoFullScreen, false);
    AutoMonitorSwitchMonitor1.Watch(this, [this] { AutoMonitorSwitchMonitor2 = 1 - AutoMonitorSwitchMonitor1; });
    AutoMonitorSwitchMonitor2.Watch(this, [this] { AutoMonitorSwitchMonitor1 = 1 - AutoMonitorSwitchMonitor2; });
    Watch(this, [this] {
        if (RandomChangeSet)
            NonStop = true;
        if (AutoFitSmallImage)
            AutoFillSmallImage = false;
        if (LaunchInBorderOnlyView) {
            LaunchAsMaximized = false;
            LaunchInFullScreenView = false;
        }
    });
}

void TCarrowbyOptions::WriteToAppStorage() const
{
    General.Write(CarrowbyIni(), DefaultSection);
    Write(CarrowbyIni(), OptionsSection);
    WriteCustomColors();
}

TShowSettings TCarrowbyOptions::ShowSettings() const
{
    return { Style, Step, Delay, ShowPause, TimeButton, BackgroundColor, FrameWidth, FrameColor };
}

void TCarrowbyOptions::ChooseCustomStyle()
{
    for (const TRadioOption* style : { &ManualStyle, &TurnStyle, &RandomStyle })
        if (*style)
            StyleBefore = style->Name;
    CustomStyle = true;
}

void TCarrowbyOptions::BringStyleBack()
{
    for (TRadioOption* style : { &ManualStyle, &TurnStyle, &RandomStyle })
        if (CustomStyle && StyleBefore.Value() == style->Name)
            *style = true;
    StyleBefore = QString();
}

TListPlace TCarrowbyOptions::LastPlace() const
{
    if (!StartfromLastImage)
        return {};
    return { CarrowbyIni().ReadInteger(OptionsSection, IndexKey, -1),
        CarrowbyIni().ReadString(OptionsSection, LastImageKey) };
}

void TCarrowbyOptions::WriteLastPlace(const TListPlace& place)
{
    CarrowbyIni().WriteInteger(OptionsSection, IndexKey, place.Index);
    CarrowbyIni().WriteString(OptionsSection, LastImageKey, place.Path);
}
