#include "editor/capture/SelectionDimensions.h"

#include "controls/commands/Commands.h"
#include "controls/commands/InnerLoop.h"
#include "controls/widgets/DialogButtons.h"
#include "suite/launch/Help.h"

#include <QActionGroup>
#include <QDialog>
#include <QFormLayout>
#include <QGroupBox>
#include <QMenu>
#include <QSpinBox>

namespace {

class TSelectionDimensionForm : public QDialog
{
public:
    explicit TSelectionDimensionForm(QWidget* window)
        : QDialog(window)
    {
        setWindowTitle(tr("Selection Dimensions"));
        auto* group = new QGroupBox(windowTitle());
        auto* lines = new QFormLayout(group);
        lines->addRow(tr("Width:"), fWidth = MakeField("edWidth"));
        lines->addRow(tr("Height:"), fHeight = MakeField("EdHeight"));
        auto* buttons = MakeDialogButtons(*this);
        auto* column = new QVBoxLayout(this);
        column->addWidget(group);
        column->addWidget(buttons);
        MakeIncrementMenu();
        AddHelpCommand(fCommands);
    }
    QSize Size() const { return { fWidth->value(), fHeight->value() }; }

private:
    static constexpr int FirstValue = 100;

    QSpinBox* MakeField(const char* name)
    {
        auto* field = new QSpinBox;
        field->setObjectName(name);
        field->setRange(1, 10000);
        field->setValue(FirstValue);
        field->setSingleStep(FirstValue);
        field->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(field, &QWidget::customContextMenuRequested, this,
            [this, field](QPoint place) { fMenu.popup(field->mapToGlobal(place)); });
        return field;
    }
    void MakeIncrementMenu()
    {
        QMenu* increments = fMenu.addMenu(tr("Increment"));
        auto* choice = new QActionGroup(this);
        for (const int step : { 1, 5, 10, 20, 40, 50, 100 }) {
            QAction* item = choice->addAction(increments->addAction(QString::number(step), this, [this, step] {
                fWidth->setSingleStep(step);
                fHeight->setSingleStep(step);
            }));
            item->setCheckable(true);
            item->setChecked(step == FirstValue);
        }
    }

    QSpinBox *fWidth, *fHeight;
    QMenu fMenu;
    TCommands fCommands { *this };
};

} // namespace

std::optional<QSize> AskSelectionDimensions(QWidget* window)
{
    TSelectionDimensionForm form(window);
    return WaitForAnswer(form) ? std::optional(form.Size()) : std::nullopt;
}
