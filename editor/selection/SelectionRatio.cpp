#include "editor/selection/SelectionRatio.h"

#include "controls/commands/Messages.h"
#include "editor/options/Options.h"
#include "editor/tools/InputBox.h"
#include "platform/IniStore.h"
#include "platform/PlainDigits.h"

#include <QMainWindow>

namespace {

// A command's name also begins its key in the settings.
constexpr char Remember[] = "RememberSelectionRatio", Landscape[] = "LandscapeSelectionAspectRatio",
               Portrait[] = "PortraitSelectionAspectRatio", Free[] = "FreeSelectionAspectRatio",
               FromImage[] = "SelectionRatioFromImage", Custom[] = "CustomSelectionAspectRatio";
constexpr char16_t CustomValueKey[] = u"CustomSelectionAspectRatio_Value";

constexpr struct
{
    const char *Name, *Text;
    double Landscape, Portrait;
} Presets[] = {
    { "N10111", "1.0 (1:1)", 1, 1 },
    { "N20211", "2.0 (2:1)", 2, 0.5 },
    { "N15321", "1.5 (3:2)", 1.5, 0.67 },
    { "N133431", "1.33 (4:3)", 1.33, 0.75 },
    { "N166531", "1.66 (5:3)", 1.66, 0.6 },
    { "N125541", "1.25 (5:4)", 1.25, 0.8 },
    { "N14751", "1.4 (7:5)", 1.4, 0.71 },
    { "N128971", "1.28 (9:7)", 1.28, 0.78 },
    { "N1212101", "1.2 (12:10)", 1.2, 0.83 },
    { "N1781691", "1.78 (16:9)", 1.78, 0.56 },
    { "N1616101", "1.6 (16:10)", 1.6, 0.625 },
    { "N141A4A3A21", "1.41 (A4,A3,A2..)", 1.41, 0.707 },
    { "N129USLetter1", "1.29 (US Letter)", 1.29, 0.77 },
};

TCommandNames RatioNames()
{
    TCommandNames names = { Free, FromImage, Custom };
    for (const auto& preset : Presets)
        names += preset.Name;
    return names;
}

QString KeyOf(const QByteArray& name)
{
    return QString(name) + "_Checked";
}

// As a number or as two sides, "35:45".
std::optional<double> RatioIn(const QString& text)
{
    const QString plain = InPlainDigits(text).replace(',', '.');
    const double height = plain.contains(':') ? plain.section(':', 1).toDouble() : 1;
    const double ratio = plain.section(':', 0, 0).toDouble() / height;
    return ratio > 0 && std::isfinite(ratio) ? std::optional(ratio) : std::nullopt;
}

} // namespace

TSelectionRatio::TSelectionRatio(TEditorFrame& frame)
    : fFrame(frame)
    , fRatio(Free)
{
    const auto addRatio = [this](const char* name, const QString& text, const std::function<void()>& run = {}) {
        AddItem(
            name, text, run ? run : [this, name] { Choose(name); }, [this, name] { return fRatio == name; });
    };
    const auto addOrientation = [this](const char* name, const QString& text, bool portrait) {
        const auto choose = [this, portrait] {
            fPortrait = portrait;
            SetFree();
        };
        AddItem(name, text, choose, [this, portrait] { return fPortrait == portrait; });
    };
    AddItem(
        Remember, tr("Remember Selection Ratio"), [this] { fRemember = !fRemember; }, [this] { return fRemember; });
    addOrientation(Landscape, tr("Landscape"), false);
    addOrientation(Portrait, tr("Portrait"), true);
    addRatio(Free, tr("Free"));
    addRatio(FromImage, tr("From Image"));
    addRatio(Custom, tr("Custom"), [this] { AskForCustom(); });
    for (const auto& preset : Presets)
        addRatio(preset.Name, preset.Text);
    TCommandNames items = RatioNames();
    items.insert(3, "");
    frame.Commands().AddMenu({ "SelectionRatio1", tr("Selection Ratio"), "",
        TCommandNames { Remember, "", Landscape, Portrait, "" } + items, frame.HasDocument });
    connect(&frame, &TEditorFrame::DocumentActivated, this, [this] { Choose(fRemember ? fRatio : Free); });
    connect(&frame, &TEditorFrame::SavingSettings, this,
        [this] { WriteSelectionRatioSettings(EditorIni(), OptionsSection); });
    ReadSelectionRatioSettings(EditorIni(), OptionsSection);
}

void TSelectionRatio::AddItem(
    const QByteArray& name, const QString& text, const std::function<void()>& run, const TCondition& checked)
{
    fFrame.Commands().Add({ name, text, "", {}, run, fFrame.HasDocument, checked });
}

void TSelectionRatio::SetFree()
{
    Choose(Free);
}

void TSelectionRatio::Choose(const QByteArray& ratio)
{
    fRatio = ratio;
    if (TZidarUdView* view = fFrame.ActiveView())
        view->SelectionLockAspectRatio = Ratio(view->BitmapRect().size());
}

double TSelectionRatio::Ratio(QSize image) const
{
    for (const auto& preset : Presets)
        if (fRatio == preset.Name)
            return fPortrait ? preset.Portrait : preset.Landscape;
    if (fRatio == FromImage && !image.isEmpty())
        return fPortrait ? double(image.height()) / image.width() : double(image.width()) / image.height();
    return fRatio == Custom ? CustomSelectionAspectRatio : -1;
}

void TSelectionRatio::AskForCustom()
{
    const QString title = tr("Custom Selection Aspect Ratio");
    const auto answer = AskText(fFrame.Window(), title, tr("Insert aspect ratio (ex. 1,33):"));
    if (!answer)
        return;
    const auto ratio = RatioIn(*answer);
    if (!ratio)
        return ShowWarning(
            &fFrame.Window(), title, tr("This is no ratio. Type a number as 1.33, or two as 4:3."), *answer);
    CustomSelectionAspectRatio = *ratio;
    Choose(Custom);
}

void TSelectionRatio::ReadSelectionRatioSettings(TIniStore& store, QStringView section)
{
    const auto isChecked = [&](const QByteArray& name) { return store.ReadBoolean(section, KeyOf(name), false); };
    fRemember = isChecked(Remember);
    if (!fRemember)
        return;
    fPortrait = isChecked(Portrait);
    CustomSelectionAspectRatio =
        RatioIn(store.ReadString(section, CustomValueKey, {})).value_or(CustomSelectionAspectRatio);
    const TCommandNames names = RatioNames();
    const auto checked = std::ranges::find_if(names, isChecked);
    Choose(checked == names.end() ? Free : *checked);
}

void TSelectionRatio::WriteSelectionRatioSettings(TIniStore& store, QStringView section) const
{
    store.WriteBoolean(section, KeyOf(Remember), fRemember);
    if (!fRemember)
        return;
    store.WriteBoolean(section, KeyOf(Landscape), !fPortrait);
    store.WriteBoolean(section, KeyOf(Portrait), fPortrait);
    for (const QByteArray& name : RatioNames()) {
        store.WriteBoolean(section, KeyOf(name), fRatio == name);
        if (name == Custom)
            store.WriteString(section, CustomValueKey, QString::number(CustomSelectionAspectRatio, 'g', 15));
    }
}
