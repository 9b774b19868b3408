#include "viewer/commands/FilterBar.h"

#include "controls/commands/Commands.h"
#include "controls/files/browser/FileListModel.h"
#include "imaging/io/registry/DialogFilter.h"
#include "platform/IniStore.h"
#include "suite/application/Extensions.h"
#include "viewer/options/Options.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QToolButton>

namespace {

constexpr char16_t EntryKey[] = u"FilterComboBox_ItemIndex", CustomKey[] = u"CustomFilter";
constexpr int EntriesBesideMore = 3; // the rest stands in a submenu

struct TFilterEntry
{
    const char* Caption;
    QString Patterns;
};

const QList<TFilterEntry>& Entries()
{
    static const QString films = IEVideoPatterns().replace(';', '|');
    static const QList<TFilterEntry> entries = {
        { "Custom Filter", "*.JPG|*.PNG" },
        { "All Known Image Formats", PatternsOf(ImageExtensions(), '|') },
        { "All Known Image+Video Formats", PatternsOf(ImageExtensions(), '|') + '|' + films },
        { "Standard Windows BitMap (*.BMP)", "*.BMP" },
        { "Standard Windows RLE (*.RLE)", "*.RLE" },
        { "Standard Windows DIB (*.DIB)", "*.DIB" },
        { "JPEG (*.JPG;*.JPE;*.JPEG)", "*.JPG|*.JPE|*.JPEG" },
        { "JPEG2000 (*.JP2;*.J2K;*.JPC;*.J2C)", "*.JP2|*.J2K|*.JPC|*.J2C" },
        { "JIF (*.JIF)", "*.JIF" },
        { "MetaFiles (*.EMF;*.WMF)", "*.EMF|*.WMF" },
        { "Icon and Cursor (*.ICO;*.CUR)", "*.ICO|*.CUR" },
        { "Compuserve (*.GIF)", "*.GIF" },
        { "Tif (*.TIF;*.TIFF;*.G3N;*.G3F;*.XIF)", "*.TIF|*.TIFF|*.G3N|*.G3F|*.XIF" },
        { "Truevision (*.TGA;*.VST;*.ICB;*.VDA)", "*.TGA|*.VST|*.ICB|*.VDA" },
        { "ZSoft Paintbrush (*.PCX)", "*.PCX" },
        { "Multipage PCX (*.DCX)", "*.DCX" },
        { "Portable pixel/gray map (*.PPM;*.PGM;*.PBM;*.PXM)", "*.PPM|*.PGM|*.PBM|*.PXM" },
        { "PIX (*.PIX)", "*.PIX" },
        { "Photoshop (*.PSD;*.PSB)", "*.PSD|*.PSB" },
        { "Scalable Vector Graphics (*.SVG)", "*.SVG" },
        { "GFI fax image (*.FAX)", "*.FAX" },
        { "Portable Network Graphic (*.PNG)", "*.PNG" },
        { "Wireless Bitmap (*.WBMP)", "*.WBMP" },
        { "DICOM Bitmap (*.DCM;*.DIC;*.DICOM)", "*.DCM|*.DIC|*.DICOM" },
        { "WebP (*.WEBP)", "*.WEBP" },
        { "Microsoft HD Photo and JPEG XR (*.WDP;*.HDP;*.JXR)", "*.WDP|*.HDP|*.JXR" },
        { "WIC (*.DDS;*.HEIC;*.HEIF;*.HEICS;*.AVCS;*.HEIFS;*.AVIF)", PatternsOf(ExtensionsOf({ ioDDS, ioHEIF }), '|') },
        { "Camera RAW (*.CRW;*.CR2;*.CR3;*.NEF;*.RAW..)", PatternsOf(ExtensionsOf({ ioRAW }), '|') },
        { "Video (*.AVI;*.MPE;*.MPG;*.MPEG;*.MP4;*.MKV;*.WMV..)", films },
    };
    return entries;
}

} // namespace

TFilterBar::TFilterBar(TCommands& commands, TFileListModel& files)
    : fFiles(files)
    , fEditFilter(new QLineEdit)
{
    setObjectName("GroupBoxFilter");
    fEditFilter->setObjectName("EditFilter");
    fEditFilter->setClearButtonEnabled(true);
    const auto take = [this] {
        SaveSettings();
        Apply();
    };
    connect(fEditFilter, &QLineEdit::returnPressed, this, take);
    // The cross tells of its click before the field is empty.
    connect(fEditFilter->findChild<QToolButton*>(), &QToolButton::clicked, this, take, Qt::QueuedConnection);
    auto* label = new QLabel(tr("Fi&lter:"));
    label->setBuddy(fEditFilter);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(6, 3, 6, 3);
    layout->addWidget(label);
    layout->addWidget(fEditFilter, 1);
    auto* hint = new QLabel(tr("Such as *.jpg;*.png or trip*, then Enter"));
    hint->setForegroundRole(QPalette::PlaceholderText);
    layout->addWidget(hint);
    hide();
    AddCommands(commands);
}

void TFilterBar::AddCommands(TCommands& commands)
{
    TCommandNames names;
    for (int entry = 0; entry < Entries().size(); ++entry) {
        names += "FilterPopupMenuFilter" + QByteArray::number(entry + 1);
        commands.Add({ .Name = names.last(),
            .Text = tr(Entries()[entry].Caption),
            .Run =
                [this, entry] {
                    SetEntry(entry);
                    TakeFocus();
                },
            .Checked = [this, entry] { return fEntry == entry; },
            .Group = "Filter" });
    }
    commands.AddMenu({ "More1", tr("More"), "", names.mid(EntriesBesideMore) });
    commands.AddMenu({ "FilterPopupMenu", tr("File Types"), "", names.first(EntriesBesideMore) << "More1" });
    commands.Add({ "ShowFilterButton", tr("Show Filter"), "view-filter", {},
        [this] {
            SetShown(isHidden());
            TakeFocus();
        },
        Always, [this] { return !isHidden(); } });
}

// Qt would give the keys to the next control, which is the folder tree.
void TFilterBar::SetShown(bool shown)
{
    const bool hasKeys = window()->focusWidget() == fEditFilter;
    setVisible(shown);
    if (hasKeys && !shown)
        Q_EMIT Closed();
}

// Who has just asked for the field types into it.
void TFilterBar::TakeFocus()
{
    if (isHidden())
        return;
    fEditFilter->setFocus();
    fEditFilter->selectAll();
}

void TFilterBar::SetEntry(int entry)
{
    fEntry = entry >= 0 && entry < Entries().size() ? entry : ffAllImages;
    const QString patterns = Entries()[fEntry].Patterns;
    fEditFilter->setText(fEntry == ffCustom ? ViewerIni().ReadString(OptionsSection, CustomKey, patterns) : patterns);
    SetShown(fEntry == ffCustom);
    Apply();
}

// Who empties the field wants no filter.
void TFilterBar::Apply()
{
    const QString patterns = fEditFilter->text().trimmed();
    fFiles.SetFilter(patterns.isEmpty() ? QStringLiteral("*") : patterns);
}

void TFilterBar::LoadSettings()
{
    SetEntry(ViewerIni().ReadInteger(OptionsSection, EntryKey, ffAllImages));
}

void TFilterBar::SaveSettings() const
{
    ViewerIni().WriteInteger(OptionsSection, EntryKey, fEntry);
    if (fEntry == ffCustom)
        ViewerIni().WriteString(OptionsSection, CustomKey, fEditFilter->text());
}
