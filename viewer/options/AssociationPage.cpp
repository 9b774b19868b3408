#include "viewer/options/AssociationPage.h"

#include "controls/commands/Messages.h"
#include "platform/SettingsFolders.h"
#include "platform/desktop/Processes.h"
#include "suite/launch/Launchers.h"
#include "suite/options/OptionsWindow.h"
#include "viewer/options/Options.h"

#include <QGridLayout>
#include <QPushButton>

namespace {

void CheckAll(bool checked)
{
    for (TCheckOption& group : Options().Association.FileReg)
        group = checked;
}

void RunAssociate(QWidget& window, const QString& operation)
{
    const std::deque<TCheckOption>& groups = Options().Association.FileReg;
    if (std::ranges::none_of(groups, &TCheckOption::Value))
        return;
    const QString title = QObject::tr("Association");
    if (!IsProgramInstalled("Associate"))
        return ShowWarning(&window, title, QObject::tr("Associate is missing"), ProgramPath("Associate"));
    QStringList arguments = { operation };
    for (const TCheckOption& group : groups)
        arguments += group ? "FR" + QString::number(arguments.size()) : "0";
    StartAndWatch(
        ProgramPath("Associate"), arguments, &window,
        [&window, title] {
            ShowWarning(&window, title, QObject::tr("The handler of the file types could not be changed."));
        },
        [&window, operation] {
            ShowNote(window,
                operation == "/register" ? QObject::tr("The selected file types now open in Viewer.")
                                         : QObject::tr("The selected file types open as they did before Viewer."));
        });
}

QWidget* MakeGroupBoxes()
{
    constexpr int Rows = 12;
    auto* boxes = new QWidget;
    auto* grid = new QGridLayout(boxes);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(2);
    for (int index = 0; TCheckOption & group : Options().Association.FileReg) {
        grid->addWidget(MakeControl(group), index % Rows, index / Rows);
        ++index;
    }
    return boxes;
}

} // namespace

void AddAssociationPage(TOptionsWindow& window)
{
    QWidget& page = window.AddPage(QObject::tr("Association"), "document-open");
    page.setEnabled(!IsPortable());
    TOptionBox& group = window.AddGroup(QObject::tr("File Types"));
    group.AddLine({}, { MakeGroupBoxes() });
    group.AddLine({},
        { MakeButton("SelectAllButton", QObject::tr("Select All"), [] { CheckAll(true); }),
            MakeButton("DeSelectAllButton", QObject::tr("Deselect All"), [] { CheckAll(false); }),
            MakeButton("RegisterButton", QObject::tr("Register Selected"), [&] { RunAssociate(window, "/register"); }),
            MakeButton("UnRegisterButton", QObject::tr("UnRegister Selected"),
                [&] { RunAssociate(window, "/unregister"); }) });
}
