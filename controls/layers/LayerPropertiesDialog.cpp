#include "controls/layers/LayerPropertiesDialog.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "controls/layers/LayerChange.h"
#include "controls/layers/LayerEditing.h"
#include "controls/layers/LayerFields.h"
#include "controls/widgets/DialogButtons.h"
#include "controls/widgets/DrawnItems.h"
#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/PolylineLayer.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"

#include <QDialog>
#include <QTabWidget>

namespace {

constexpr int MostPixels = 100000;
constexpr TColor Red = IEMakeColor(255, 0, 0), Blue = IEMakeColor(0, 0, 255);

template <typename Member> auto In(Member member)
{
    return TIELayerFields::In(member);
}

class TLayerPropertiesDialog : public QDialog
{
public:
    explicit TLayerPropertiesDialog(TZidarUdView& view);

private:
    TIELayerFields AddPage(const QString& title);
    void AddPlace(const TIELayerFields& page);
    void AddLayerPage();
    void AddStylePage();
    void AddEffectsPage();
    void AddKindPage();

    TZidarUdView& fView;
    TIELayer& fLayer;
    QTabWidget* fPages = new QTabWidget;
};

TLayerPropertiesDialog::TLayerPropertiesDialog(TZidarUdView& view)
    : QDialog(view.window())
    , fView(view)
    , fLayer(view.CurrentLayer())
{
    setObjectName("LayerPropertiesDialog");
    const int count = view.LayersSelCount();
    setWindowTitle(count > 1 ? tr("Properties of %1 Layers").arg(count) : tr("Layer Properties"));
    AddKindPage();
    AddLayerPage();
    AddStylePage();
    AddEffectsPage();
    auto* buttons = MakeDialogButtons(*this);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(fPages);
    layout->addWidget(buttons);
}

TIELayerFields TLayerPropertiesDialog::AddPage(const QString& title)
{
    auto* page = new QWidget;
    fPages->addTab(page, title);
    return { fView, *new QFormLayout(page) };
}

void TLayerPropertiesDialog::AddPlace(const TIELayerFields& page)
{
    const QString unit = tr(" px");
    page.Number(tr("Left:"), fLayer.PosX, -MostPixels, MostPixels, 0, unit,
        [](TIELayer& layer, double to) { layer.PosX = to; });
    page.Number(
        tr("Top:"), fLayer.PosY, -MostPixels, MostPixels, 0, unit, [](TIELayer& layer, double to) { layer.PosY = to; });
    const auto addSide = [&](const QString& label, double value, double TIELayerProperties::*side) {
        page.Number(label, value, 1, MostPixels, 0, unit, [side](TIELayer& layer, double to) {
            layer.SetRect(layer.Rect());
            layer.*side = to;
            if (auto* text = dynamic_cast<TIETextLayer*>(&layer))
                text->AutoSize = false;
        });
    };
    addSide(tr("Width:"), fLayer.Width(), &TIELayerProperties::ResizedWidth);
    addSide(tr("Height:"), fLayer.Height(), &TIELayerProperties::ResizedHeight);
    page.Number(tr("Rotation:"), fLayer.Rotate, -360, 360, 1, tr("°"), &TIELayer::SetRotation);
}

void TLayerPropertiesDialog::AddLayerPage()
{
    const TIELayerFields page = AddPage(tr("Layer"));
    page.Text(tr("Name:"), In(&TIELayer::Name));
    if (fView.LayersCurrent() > 0 && !fView.Layer(0).Selected) // the background is the page
        AddPlace(page);
    page.Switch(tr("Visible"), In(&TIELayer::Visible));
    page.Switch(tr("Locked"), In(&TIELayer::Locked));
    page.Switch(tr("Aspect Ratio Locked"), In(&TIELayer::AspectRatioLocked));
    page.Switch(tr("Crop to Background"), In(&TIELayer::Cropped));
}

void TLayerPropertiesDialog::AddStylePage()
{
    const TIELayerFields page = AddPage(tr("Style"));
    page.Color(
        tr("Border/Line:"), [](TIELayer& layer) { return &IEOutlineColor(layer); }, clBlack);
    page.Pixels(
        tr("Width:"), [](TIELayer& layer) { return &IEOutlineWidth(layer); }, 1000);
    if (IESupportsFill(fLayer))
        page.Color(tr("Solid Fill:"), In(&TIELayer::FillColor), Red);
    if (IESupportsGradient(fLayer)) {
        page.Color(tr("Second Color:"), In(&TIELayer::FillColor2), Blue);
        page.Choice(tr("Gradient:"), In(&TIELayer::FillGradient), new TGradientComboBox);
    }
    page.Number(tr("Opacity:"), 100 * fLayer.Opacity, 0, 100, 0, tr(" %"),
        [](TIELayer& layer, double to) { layer.Opacity = to / 100; });
    page.Choice(tr("Blend:"), In(&TIELayer::Operation), IELayerOperationNames());
    page.Switch(tr("Anti-Alias"), In(&TIELayer::AntiAlias));
}

void TLayerPropertiesDialog::AddEffectsPage()
{
    const TIELayerFields page = AddPage(tr("Effects"));
    page.Pixels(tr("Edge Feather:"), In(&TIELayer::AlphaEdgeFeathering), 250);
    page.Switch(tr("Soft Shadow"), [](TIELayer& layer) { return &layer.SoftShadow.Enabled; });
    const auto addShadow = [&](const QString& label, double TIEVSoftShadow::*member, int least, int most) {
        page.Number(label, fLayer.SoftShadow.*member, least, most, 0, tr(" px"),
            [member](TIELayer& layer, double to) { layer.SoftShadow.*member = to; });
    };
    addShadow(tr("Shadow Blur:"), &TIEVSoftShadow::Radius, 0, 100);
    addShadow(tr("Shadow Right:"), &TIEVSoftShadow::OffsetX, -500, 500);
    addShadow(tr("Shadow Down:"), &TIEVSoftShadow::OffsetY, -500, 500);
    page.Switch(tr("Inner Glow"), [](TIELayer& layer) { return &layer.InnerGlow.Enabled; });
}

void TLayerPropertiesDialog::AddKindPage()
{
    if (fLayer.Kind() == ielkImage)
        return;
    const TIELayerFields page = AddPage(IELayerKindToStr(fLayer.Kind()));
    const QStringList dashes = { tr("Solid"), tr("Dashes"), tr("Dots"), tr("Dash, Dot"), tr("Dash, Dot, Dot") };
    switch (fLayer.Kind()) {
    case ielkShape:
        page.Choice(tr("Shape:"), In(&TIEShapeLayer::Shape), new TShapeComboBox);
        break;
    case ielkLine:
        page.Choice(tr("Line:"), In(&TIELineLayer::LineStyle), dashes);
        page.Choice(tr("Start:"), In(&TIELineLayer::StartShape), new TLineEndComboBox(true));
        page.Choice(tr("End:"), In(&TIELineLayer::EndShape), new TLineEndComboBox(false));
        page.Pixels(tr("Size of Ends:"), In(&TIELineLayer::ShapeSize), 2000);
        page.Text(tr("Label:"), In(&TIELineLayer::LabelText));
        page.Font(In(&TIELineLayer::Font));
        break;
    case ielkPolyline:
        page.Choice(tr("Line:"), In(&TIEPolylineLayer::LineStyle), dashes);
        page.Switch(tr("Closed"), In(&TIEPolylineLayer::PolylineClosed));
        break;
    case ielkText:
        page.LongText(tr("Text:"), In(&TIETextLayer::Text));
        page.Font(In(&TIETextLayer::Font));
        page.Choice(
            tr("Alignment:"), In(&TIETextLayer::Alignment), { tr("Left"), tr("Right"), tr("Center"), tr("Justified") });
        page.Choice(tr("Position:"), In(&TIETextLayer::Layout), { tr("Top"), tr("Bottom"), tr("Center") });
        page.Choice(tr("Shape:"), In(&TIETextLayer::BorderShape), new TShapeComboBox);
        page.Switch(tr("Word Wrap"), In(&TIETextLayer::WordWrap));
        page.Switch(tr("The box follows the text"), In(&TIETextLayer::AutoSize));
        break;
    default:
        page.Choice(
            tr("Angle:"), In(&TIEAngleLayer::AngleMode), { tr("Smaller"), tr("Clockwise"), tr("Counter-Clockwise") });
        page.Font(In(&TIEAngleLayer::Font));
    }
}

} // namespace

bool ShowLayerPropertiesDialog(TZidarUdView& view)
{
    TIELayerEditing& editing = TIELayerEditing::Of(view);
    editing.EndTextEditing();
    TIELayerChange change(view);
    if (WaitForAnswer(TLayerPropertiesDialog(view)) != QDialog::Accepted)
        change.Revert();
    const QString caption = QObject::tr("Update Layer Properties");
    bool hasChanged = false;
    RunGuarded(&view, caption, [&] { hasChanged = change.Commit(caption); });
    if (hasChanged)
        editing.Notify(view.LayersCurrent(), ielEdited);
    return hasChanged;
}
