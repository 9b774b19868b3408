#include "editor/adjustments/Channels.h"

#include "editor/document/Frame.h"
#include "imaging/processing/pixels/AlphaPlane.h"

namespace {

// The order names where the new blue, green and red come from.
constexpr struct
{
    const char *Name, *Text, *Order;
} Swaps[] = { { "RtoG", "R <> G", "BRG" }, { "BtoR", "B <> R", "RGB" }, { "BtoG", "B <> G", "GBR" },
    { "GtoB", "G <> B", "GBR" }, { "GtoR", "G <> R", "BRG" }, { "RtoR", "R > R", "RRR" }, { "BtoB", "B > B", "BBB" },
    { "GtoG", "G > G", "GGG" } };

using TSplit = void (TZidarUdProc::*)(TIEBitmap*, TIEBitmap*, TIEBitmap*);

void SplitChannels(TEditorFrame& frame, TSplit split, const QStringList& names)
{
    TIEBitmap channels[3];
    frame.Document().ChooseBackground();
    (frame.Document().Proc().*split)(channels, channels + 1, channels + 2);
    const TIEBitmap& picture = frame.View().BackgroundBitmap();
    for (int i = 0; i < 3; ++i) {
        IECarryAlpha(picture, channels[i]);
        frame.NewDocument(std::move(channels[i]), names[i]);
    }
}

} // namespace

void AddChannelCommands(TEditorFrame& frame)
{
    const auto tr = [](const char* text) { return QObject::tr(text); };
    frame.Commands().Add({
        { "GetHSVchannels1", tr("Get HSV Channels"), "", {},
            [&frame] {
                SplitChannels(frame, &TZidarUdProc::GetHSVChannelAll, { "Hue", "Saturation", "Value" });
            },
            frame.HasDocument, {}, {}, tr("Shows HSV channels") },
        { "GetRGBchannels1", tr("Get RGB Channels"), "", {},
            [&frame] {
                SplitChannels(frame, &TZidarUdProc::GetRGBChannelAll, { "Red", "Green", "Blue" });
            },
            frame.HasDocument, {}, {}, tr("Shows RGB channels") },
    });
    TCommandNames names;
    for (const auto& swap : Swaps) {
        const auto run = [&frame, &swap] {
            frame.Edit("Swap Channels " + QString(swap.Text).remove(u' '),
                [&swap](TZidarUdProc& proc) { proc.DisposeChannels(swap.Order); });
        };
        names += QByteArray("SwapChannel") + swap.Name;
        frame.Commands().Add({ names.last(), swap.Text, "", {}, run, frame.HasDocument });
    }
    frame.Commands().AddMenu({ "SwapChannels1", tr("Swap Channels"), "", names, frame.HasDocument });
}
