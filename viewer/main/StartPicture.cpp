#include "viewer/main/StartPicture.h"

#include "imaging/io/registry/FileFormats.h"
#include "platform/IniStore.h"
#include "platform/Volumes.h"
#include "viewer/fullview/BigPicture.h"
#include "viewer/options/Options.h"

#include <QFileInfo>

namespace {

constexpr char16_t Section[] = u"Window State";

} // namespace

QString StartPath(const QStringList& arguments)
{
    for (const QString& path : arguments)
        if (!VolumeAnswers(path) || QFileInfo::exists(path))
            return path;
    return arguments.value(0);
}

bool StartsInFullView()
{
    const TRadioOption& option = Options().General.FullScreenandExitViewerWhenStartingWithImage;
    return option || !option.WasStored();
}

void DecodeStartPicture(const QStringList& arguments)
{
    const QString path = StartPath(arguments);
    if (!IsKnownImageFormat(path))
        return;
    if (StartsInFullView()) {
        PictureLoader().DecodeAhead({ GetBigPicture().WishFor(path) });
    } else if (!Options().General.StartinThumbview) {
        // The window will most probably be as it was. If not, the picture is decoded again.
        const QSize size(WindowStates().ReadInteger(Section, u"PreviewWidth", 0),
            WindowStates().ReadInteger(Section, u"PreviewHeight", 0));
        if (!size.isEmpty())
            PictureLoader().DecodeAhead({ Options().Preview.WishFor(path, size) });
    }
}

void KeepPreviewSize(QSize screenPixels)
{
    WindowStates().WriteInteger(Section, u"PreviewWidth", screenPixels.width());
    WindowStates().WriteInteger(Section, u"PreviewHeight", screenPixels.height());
}
