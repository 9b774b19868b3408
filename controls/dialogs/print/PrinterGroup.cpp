#include "controls/dialogs/print/PrinterGroup.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/ProgressWindow.h"
#include "platform/Module.h"

#include <QAbstractItemView>
#include <QFormLayout>

#include <future>
#include <thread>

namespace {

// The system that knows the printers may run on a computer that is off. Nothing: the user waits no longer.
template <typename TAnswer>
std::optional<TAnswer> AskPrinters(QWidget* window, std::function<TAnswer(TIEPrintQueues&)> ask)
{
    constexpr std::chrono::milliseconds Moment(300), LookAgain(50);
    std::packaged_task<TAnswer()> task([ask] {
        const TModule<TIEPrintQueues>& queues = LoadModule<TIEPrintQueues>();
        return queues ? ask(*queues.Instance) : TAnswer();
    });
    std::future<TAnswer> answer = task.get_future();
    std::thread(std::move(task)).detach();
    const auto wait = [&](TWorker& worker) {
        while (!worker.Stopped() && answer.wait_for(LookAgain) == std::future_status::timeout) { }
    };
    if (answer.wait_for(Moment) == std::future_status::timeout
        && !WaitWithProgress(window, QGroupBox::tr("Looking for printers"), wait))
        return {};
    return answer.get();
}

std::optional<TIEPrinterAbilities> AbilitiesOf(QWidget* window, const QString& queue)
{
    TIEPrinterAbilities ofFiles = { IEPapersOfFiles() };
    if (queue.isEmpty())
        return ofFiles;
    auto abilities =
        AskPrinters<TIEPrinterAbilities>(window, [queue](TIEPrintQueues& all) { return all.AbilitiesOf(queue); });
    if (abilities && abilities->Papers.empty()) // it doesn't answer, or takes any
        abilities->Papers = ofFiles.Papers;
    return abilities;
}

int IndexOfPaper(const TIEPrinterAbilities& abilities)
{
    const auto same = std::ranges::find(abilities.Papers, IEPrinter().Paper.Name, &TIEPaper::Name);
    return int(same - abilities.Papers.begin()) % int(abilities.Papers.size());
}

} // namespace

std::optional<TPrinters> FindPrinters(QWidget* window, bool replacesGone)
{
    const auto queues = AskPrinters<QStringList>(window, [](TIEPrintQueues& all) { return all.Names(); });
    if (!queues)
        return {};
    if (const TModule<TIEPrintQueues>& module = LoadModule<TIEPrintQueues>(); !module) {
        QMessageBox box(QMessageBox::Critical, QMessageBox::tr("Print"), {}, QMessageBox::Ok, window);
        SetMessageTexts(box,
            QMessageBox::tr(
                "The Print Preview could not be displayed because a printer has not been configured on this computer."),
            { module.Problem });
        WaitForAnswer(box);
        return {};
    }
    TIEPrinter& printer = IEPrinter();
    const bool isThere =
        printer.Queue.isEmpty() ? !printer.Queue.isNull() : !replacesGone || queues->contains(printer.Queue);
    const QString queue = isThere ? printer.Queue : queues->value(0, "");
    const auto abilities = AbilitiesOf(window, queue);
    if (!abilities)
        return {};
    if (!isThere)
        printer = { .Queue = queue, .Paper = abilities->Papers.front() };
    printer.SetPaper(abilities->Papers[size_t(IndexOfPaper(*abilities))], printer.Layout.orientation());
    return TPrinters { *queues, *abilities };
}

TPrinterGroup::TPrinterGroup(TPrinters printers, const std::function<void()>& changed)
    : QGroupBox(tr("Printer"))
    , fPrinters(std::move(printers))
    , fControls(changed)
    , fForm(new QFormLayout(this))
{
    fForm->setFieldGrowthPolicy(QFormLayout::ExpandingFieldsGrow);
    fQueueBox = fControls.Choice("PrinterComboBox", fPrinters.Queues + QStringList(tr("PDF file")), IndexOfQueue(),
        [this](int index) { ChooseQueue(index); });
    fPaperBox = fControls.Choice("PaperComboBox", {}, 0, [this](int index) {
        IEPrinter().SetPaper(fPrinters.Abilities.Papers[size_t(index)], IEPrinter().Layout.orientation());
    });
    fOrientationBox =
        fControls.Choice("OrientationComboBox", { tr("Portrait"), tr("Landscape") }, IEPrinter().Layout.orientation(),
            [](int index) { IEPrinter().SetPaper(IEPrinter().Paper, QPageLayout::Orientation(index)); });
    AddRow(tr("Nam&e:"), fQueueBox);
    AddRow(tr("Paper si&ze:"), fPaperBox);
    AddRow(tr("&Orientation:"), fOrientationBox);
    constexpr int UsualName = 22; // letters; longer ones are whole in the list
    fQueueBox->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    fQueueBox->setMinimumContentsLength(UsualName);
    fQueueBox->view()->setMinimumWidth(fQueueBox->view()->sizeHintForColumn(0));
    fPaperBox->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    ShowAbilities();
}

void TPrinterGroup::AddRow(const QString& label, QWidget* control)
{
    fForm->addRow(label, control);
}

int TPrinterGroup::IndexOfQueue() const
{
    const QString& queue = IEPrinter().Queue;
    return int(queue.isEmpty() ? fPrinters.Queues.size() : fPrinters.Queues.indexOf(queue));
}

void TPrinterGroup::ChooseQueue(int index)
{
    const QString queue = fPrinters.Queues.value(index, "");
    const auto abilities = AbilitiesOf(this, queue);
    if (!abilities) {
        fQueueBox->setCurrentIndex(IndexOfQueue());
        return;
    }
    fPrinters.Abilities = *abilities;
    IEPrinter().Queue = queue;
    IEPrinter().Settings.clear();
    IEPrinter().SetPaper(abilities->Papers.front(), IEPrinter().Layout.orientation());
    ShowAbilities();
}

void TPrinterGroup::ShowAbilities()
{
    const TIEPrinterAbilities& abilities = fPrinters.Abilities;
    fPaperBox->clear();
    for (const TIEPaper& paper : abilities.Papers)
        fPaperBox->addItem(paper.Name);
    fPaperBox->setCurrentIndex(IndexOfPaper(abilities));

    for (QWidget* control : std::exchange(fSettings, {}))
        fForm->removeRow(control);
    constexpr int FirstRow = 3;
    for (const TIEPrinterSetting& setting : abilities.Settings) {
        QStringList values = setting.Values, texts = setting.Texts;
        if (!values.contains(setting.Default)) {
            values.prepend(QString());
            texts.prepend(tr("As the printer is set"));
        }
        const qsizetype chosen = values.indexOf(IEPrinter().Settings.value(setting.Name, setting.Default));
        fSettings.push_back(fControls.Choice(setting.Name.toUtf8(), texts, int(std::max<qsizetype>(chosen, 0)),
            [name = setting.Name, values](int index) { IEPrinter().Settings[name] = values[index]; }));
        fForm->insertRow(FirstRow + int(fSettings.size()) - 1, setting.Text, fSettings.back());
    }
}
