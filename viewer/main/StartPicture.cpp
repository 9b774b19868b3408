#include "viewer/main/StartPicture.h"

#include "imaging/io/registry/FileFormats.h"
#include "platform/IniStore.h"
#include "suite/application/Styles.h"
#include "viewer/fullview/BigPicture.h"
#include "viewer/options/Options.h"

#include <QFileInfo>

namespace {

constexpr char16_t Section[] = u"Window State";

} // namespace

QString StartPath(const QStringList& arguments)
{
    for (const QString& argument : arguments)
        if (QFileInfo::exists(argument) || QFileInfo(argument).isSymLink())
            return argument;
    return {};
}

bool StartsInFullView()
{
    return Options().FullScreenandExitViewerWhenStartingWithImage
        || !ViewerIni().HasKey(u"ViewerOptions", u"FullScreenandExitViewerWhenStartingWithImage_Checked");
}

void DecodeStartPicture(const QStringList& arguments)
{
    const QString path = StartPath(arguments);
    if (!IsKnownImageFormat(path))
        return;
    if (StartsInFullView()) {
        TBigPicture& fullView = GetBigPicture();
        ApplyFullViewOptions(fullView);
        PictureLoader().DecodeAhead({ fullView.WishFor(path) });
    } else if (!Options().StartinThumbview) {
        // The window will most probably be as it was. If not, the picture is decoded again.
        const QSize size(WindowStates().ReadInteger(Section, u"PreviewWidth", 0),
            WindowStates().ReadInteger(Section, u"PreviewHeight", 0));
        if (!size.isEmpty())
            PictureLoader().DecodeAhead({ Options().Preview.Values().WishFor(path, size) });
    }
}

void KeepPreviewSize(QSize screenPixels)
{
    WindowStates().WriteInteger(Section, u"PreviewWidth", screenPixels.width());
    WindowStates().WriteInteger(Section, u"PreviewHeight", screenPixels.height());
}

void ApplyFullViewOptions(TBigPicture& fullView)
{
    const TOptions& options = Options();
    fullView.Options = options.FullScreen.Values();
    fullView.ApplyOptions();
    fullView.Image1().SetBackground(
        StyleFollowsDesktop() ? options.FullScreenBackgroundColor.Color : int32_t(clBtnFace));
    if (options.ShrinkToFit)
        fullView.ShrinkToFit2Click();
    if (options.OriginalSize)
        fullView.OriginalSize2Click();
    if (options.FullScreenView)
        fullView.FullScreenView1Click();
    else
        fullView.Unhide1Click();
}
