#include "search/criteria/Pages.h"

#include "search/options/Options.h"
#include "suite/options/OptionsWindow.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QHBoxLayout>
#include <QSpinBox>

QWidget* MakeOptionsPage(TSearchOptions& options)
{
    auto* page = new QWidget;
    auto* layout = new QHBoxLayout(page);
    const auto addGroup = [layout](const char* title) -> TOptionBox& {
        auto* group = new TOptionBox(QObject::tr(title));
        layout->addWidget(group, 1);
        return *group;
    };
    addGroup("Preview").Add(
        options.RotatebyEXIFOrientation, options.UseColorManagementSystem, options.MouseInteractForPreview);
    TOptionBox& list = addGroup("Font && Size");
    options.Font.AddLinesTo(list);
    list.Add(options.NodeHeight);
    const auto closeProgram = [page] {
        QMetaObject::invokeMethod(page->window(), &QWidget::close, Qt::QueuedConnection);
    };
    addGroup("Style").AddLine({}, { MakeControl(options.Style, closeProgram) });
    return page;
}
