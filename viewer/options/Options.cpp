#include "viewer/options/Options.h"

#include "imaging/io/registry/Formats.h"
#include "platform/ColorText.h"
#include "platform/IniStore.h"
#include "suite/application/Extensions.h"
#include "suite/application/Styles.h"
#include "suite/settings/UnicodeSettings.h"

#include <QDir>

namespace {

constexpr int32_t Black = 0x000000, Blue = 0xFF0000;

} // namespace

bool TCacheOptions::IsCentral() const
{
    return CentralFolder || !QDir::isAbsolutePath(CustomFolderCache);
}

QString TCacheOptions::RepositoryFolder() const
{
    return IsCentral() ? ThumbnailsFolder() : QDir::cleanPath(CustomFolderCache);
}

QString TCacheOptions::StoragePath() const
{
    const QString& name = CacheFileName;
    const bool isName = !name.isEmpty() && !name.contains('/') && !name.startsWith('.');
    return RepositoryFolder() + '/' + (isName ? name : CacheFileName.Default);
}

TColorOptions::TColorOptions(TOptionGroup* parent)
    : TOptionGroup(parent)
    , TextColor(this, "TextColor", tr("Text"), clDefault, { .Reset = Black })
    , CompressedTextColor(this, "CompressedTextColor", tr("Compressed"), Blue)
    , ExpandedMarkTextColor(this, "ExpandedMarkTextColor", tr("Expand \"+\""), clWindowText, { .Reset = Black })
    , HighlightFillColor(this, "HighlightFillColor", tr("Fill"), clHighlight)
    , HighlightBorderColor(this, "HighlightBorderColor", tr("Border"), clHighlight)
    , DropTargetFillColor(this, "DropTargetFillColor", tr("Fill"), clHighlight)
    , DropTargetBorderColor(this, "DropTargetBorderColor", tr("Border"), clHighlight)
    , AlphaSelectRectDrag(this, "AlphaSelectRectDrag", tr("Alpha Blend Select Rect:"), false)
    , AlphaBlendSelectFillColor(this, "AlphaBlendSelectFillColor", tr("Fill"), clHighlight)
    , AlphaBlendSelectBorderColor(this, "AlphaBlendSelectBorderColor", tr("Border"), clHighlight)
    , TreeLineColor(this, "TreeLineColor", tr("Tree Line"), clBtnShadow)
    , HotTrackColor(this, "HotTrackColor", tr("Hot Track"), clWindowText)
    , PreviewBackgroundColor(this, "PreviewBackgroundColor", tr("Preview Background Color:"), clBtnFace)
    , FullScreenBackgroundColor(this, "FullScreenBackgroundColor", tr("Full Screen Background Color:"), clBtnFace)
    , BackgroundColor(this, "BackgroundColor", tr("Background Color:"), clWindow)
{ }

int32_t TColorOptions::InUse(const TColorOption& option)
{
    return StyleFollowsDesktop() ? option.Value() : option.Default;
}

QColor TColorOptions::Chosen(const TColorOption& option)
{
    return InUse(option) == option.Default || option == option.ResetValue ? QColor() : option.Color();
}

TAssociationOptions::TAssociationOptions(TOptionGroup* parent)
    : TOptionGroup(parent)
{
    constexpr int MostInCaption = 8;
    for (int group = 1; group <= IEAssociationGroupCount; ++group) {
        const QStringList patterns = PatternsOf(IEExtensionsOfGroup(group), u';').split(u';');
        const QString caption =
            patterns.mid(0, MostInCaption).join(u';') + (patterns.size() > MostInCaption ? "..." : "");
        FileReg.emplace_back(this, QStringLiteral("FileReg%1").arg(group), caption, false,
            TOptionExtras<bool> { .Kept = true, .Hint = patterns.join(u';') });
    }
}

// Some options of the preview and the full view count only in pairs.
void TOptions::ReadFromAppStorage()
{
    Read(ViewerIni(), OptionsSection);
    const bool filters = Preview.ZoomFilter.WasStored() && FullScreen.ZoomFilter.WasStored();
    const bool levels = Preview.QuickZoomLevel.WasStored() && FullScreen.QuickZoomLevel.WasStored();
    for (TPictureOptions* picture : { &Preview, &FullScreen }) {
        if (!filters) {
            picture->ZoomFilter.Reset();
            picture->DelayedFiltering.Reset();
        }
        if (!levels)
            picture->QuickZoomLevel.Reset();
    }
}

void TOptions::WriteToAppStorage() const
{
    Write(ViewerIni(), OptionsSection);
}

TIniStore& ViewerIni()
{
    return TIniStore::ForFile(SettingsFile(QStringLiteral("Viewer.ini")));
}

TIniStore& WindowStates()
{
    return UnicodeSettings("ViewerWindowColumnStates.ini");
}

TOptions& Options()
{
    static TOptions options;
    [[maybe_unused]] static const bool read = (options.ReadFromAppStorage(), true);
    return options;
}
