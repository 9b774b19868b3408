#include "viewer/batch/SetImageInfoForm.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/files/transfer/TransferWindow.h"
#include "platform/SideBySide.h"
#include "platform/Ticket.h"
#include "suite/application/Extensions.h"
#include "suite/metadata/Tags.h"
#include "suite/metadata/Topics.h"
#include "viewer/info/ImageGeoInfoForm.h"
#include "viewer/info/MetadataGrid.h"

#include <QBoxLayout>
#include <QMessageBox>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QStringListModel>
#include <QTabWidget>
#include <QTreeView>

namespace {

class TFileNames : public QStringListModel
{
public:
    using QStringListModel::QStringListModel;

    QVariant headerData(int, Qt::Orientation, int role) const override
    {
        return role == Qt::DisplayRole ? tr("File Name") : QVariant();
    }
};

QString ShortText(const QString& text)
{
    constexpr qsizetype Most = 60;
    return OneLine(text.size() > Most ? text.first(Most) + QStringLiteral("…") : text);
}

QPushButton* MakeButton(const char* name, const char* icon, const QString& text)
{
    auto* button = new QPushButton(QIcon::fromTheme(icon), text);
    button->setObjectName(name);
    button->setAutoDefault(false);
    return button;
}

} // namespace

TSetImageInfoForm::TSetImageInfoForm(QWidget* parent)
    : TSelectedFilesForm(parent, "SetImageInfoForm", tr("Set Image Info"))
    , fTopPanel(new QTabWidget)
    , fExif(new TMetadataGrid("StringGrid1", WritableExifLabels()))
    , fIptc(new TMetadataGrid("StringGrid2", LabelsOf(IptcFields())))
    , fFiles(new TFileNames(this))
    , fFileList(new QTreeView)
    , fGoandSaveEXIFIPTCInfo(MakeButton("GoandSaveEXIFIPTCInfo", "document-save", tr("Go and Save EXIF/IPTC Info")))
    , fPickupImageGeoInfo(MakeButton("PickupImageGeoInfo", "mark-location", tr("Pickup Image Geo Info")))
{
    fTopPanel->setObjectName("TopPanel");
    for (TMetadataGrid* grid : { fExif, fIptc }) {
        fTopPanel->addTab(grid, QString());
        connect(grid, &TPropertyGrid::Edited, this, &TSetImageInfoForm::ShowCounts);
    }
    fFileList->setObjectName("VST1");
    fFileList->setModel(fFiles);
    fFileList->setRootIsDecorated(false);
    fFileList->setUniformRowHeights(true);
    fFileList->setTextElideMode(Qt::ElideMiddle);
    fFileList->setEditTriggers(QTreeView::NoEditTriggers);
    fFileList->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    fCloseButton->setText(tr("Clos&e"));
    connect(fGoandSaveEXIFIPTCInfo, &QPushButton::clicked, this, &TSetImageInfoForm::GoandSaveEXIFIPTCInfoClick);
    connect(fPickupImageGeoInfo, &QPushButton::clicked, this, &TSetImageInfoForm::PickupImageGeoInfoClick);

    auto* buttons = new QHBoxLayout;
    buttons->addWidget(fGoandSaveEXIFIPTCInfo);
    buttons->addWidget(fPickupImageGeoInfo);
    buttons->addStretch();
    buttons->addWidget(fCloseButton);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(fTopPanel, 3);
    layout->addWidget(fProgress);
    layout->addWidget(fFileList, 1);
    layout->addLayout(buttons);
    fExif->setFocus();
}

QStringList TSetImageInfoForm::Execute(const QList<TFile>& files)
{
    const auto leftOut = std::ranges::count_if(files, [](const TFile& file) { return !HasJpegExtension(file.Path); });
    if (leftOut == files.size()) {
        ShowInformation(parentWidget(), tr("Set Image Info"),
            tr("This info can be written into JPEG files only, and none is selected."));
        return {};
    }
    fProgress->setFormat(leftOut == 0 ? "%p%" : tr("%p% - Left out, since they aren't JPEG files: %1").arg(leftOut));
    ShowCounts();
    setProperty("firstFocus", QVariant::fromValue(QPointer(fTopPanel->currentWidget()))); // not the one behind it
    return Open(files, 600);
}

// The values of the last time would be written from behind the other tab too.
void TSetImageInfoForm::ShowCounts()
{
    for (int page = 0; const auto& [grid, title] : { std::pair(fExif, tr("EXIF")), { fIptc, tr("IPTC") } }) {
        const TMetadataEdit cells = grid->Cells();
        const auto filled = std::ranges::count_if(cells, [](const auto& cell) { return !cell.second.isEmpty(); });
        fTopPanel->setTabText(page++, filled == 0 ? title : tr("%1 (%2 filled in)").arg(title).arg(filled));
    }
}

void TSetImageInfoForm::ShowPaths(const QStringList& paths)
{
    fFiles->setStringList(paths);
}

void TSetImageInfoForm::SetEditing(bool editing)
{
    fFileList->setVisible(editing);
    for (QWidget* input : std::initializer_list<QWidget*> { fTopPanel, fGoandSaveEXIFIPTCInfo, fPickupImageGeoInfo })
        input->setEnabled(editing);
}

void TSetImageInfoForm::PickupImageGeoInfoClick()
{
    if (const QStringList position = TImageGeoInfoForm::Pickup(*this); !position.isEmpty()) {
        fTopPanel->setCurrentWidget(fExif);
        fExif->EditPosition(position);
    }
}

bool TSetImageInfoForm::ConfirmWriting(TMetadataEdit& edit)
{
    QStringList replaced, cleared, inTopics;
    for (const TTopic& topic : Topics()) {
        edit[topic.Name].clear();
        cleared += topic.Name;
        inTopics += topic.Fields;
    }
    const auto byText = [](const QString& name, const QString& text) { return tr("%1 by \"%2\"").arg(name, text); };
    const auto withOthers = [&edit](const QString& name) {
        QStringList others = FieldsOfSameList(name);
        others.removeIf([&edit](const QString& label) { return !edit[label].isEmpty(); });
        return others.isEmpty() ? name : tr("%1 (also %2)").arg(name, others.join(", "));
    };
    for (const QStringList& labels : { WritableExifLabels(), LabelsOf(IptcFields()) })
        for (const QString& label : labels) {
            const QString name =
                label == "User Comment" ? tr("User Comment (with the color label)") : label.section(" (", 0, 0);
            if (edit[label].isEmpty() && IsClearedWhenEmpty(label) && !inTopics.contains(label))
                cleared += name;
            else if (!edit[label].isEmpty() && !PositionLabels().contains(label))
                replaced += byText(withOthers(name), ShortText(edit[label]));
        }
    if (HasWholePosition(edit))
        replaced += byText(tr("GPS position"), fExif->Position().sliced(1).join(' '));
    if (RemovesPosition(edit))
        cleared.prepend(tr("GPS position"));
    const bool isAnyFilled = !replaced.isEmpty();
    QStringList lines; // two, which are always shown
    if (isAnyFilled)
        lines += tr("Replaced: %1").arg(replaced.join(", "));
    lines += (isAnyFilled ? tr("Cleared only by \"Clear Them\", but for the new texts: %1")
                          : tr("Cleared only by \"Clear Them\": %1"))
                 .arg(cleared.join(", "));
    QMessageBox box(QMessageBox::Question, windowTitle(), {}, QMessageBox::Cancel, this);
    SetMessageTexts(box,
        tr("This replaces all that the pictures say in these fields. JPEG files selected: %1.")
            .arg(std::ranges::count_if(fPaths, HasJpegExtension)),
        lines);
    QPushButton* onlyFilled = box.addButton(tr("&Only Filled-in Fields"), QMessageBox::AcceptRole);
    const QPushButton* all = box.addButton(tr("C&lear Them"), QMessageBox::DestructiveRole);
    onlyFilled->setEnabled(isAnyFilled);
    box.setDefaultButton(isAnyFilled ? onlyFilled : static_cast<QPushButton*>(box.button(QMessageBox::Cancel)));
    WaitForAnswer(box);
    if (box.clickedButton() == onlyFilled)
        std::erase_if(edit, [](const auto& cell) { return cell.second.isEmpty(); });
    return box.clickedButton() == onlyFilled || box.clickedButton() == all;
}

void TSetImageInfoForm::GoandSaveEXIFIPTCInfoClick()
{
    fExif->EndEditing();
    fIptc->EndEditing();
    TMetadataEdit edit = fExif->Cells();
    edit.merge(fIptc->Cells());
    if (const QStringList problems = ProblemsOf(edit); !problems.isEmpty())
        return ShowFailures(this, windowTitle(), tr("Nothing was written yet."), problems);
    if (!HasWholePosition(edit) && !fExif->Position().join("").isEmpty()
        && !Confirm(this, windowTitle(), tr("The GPS position is incomplete. Write the other fields without it?"), {},
            tr("&Write")))
        return;
    if (!ConfirmWriting(edit))
        return;
    ShowStage(tr("Creating list..."));
    KeepRefused(fPaths);
    Run(tr("%1 of %2 files could not be written."),
        [this, chosen = fFollowed, edit, ticket = TTicket(fPaths)](TWorker& worker, TOutcomes& outcomes) {
            ticket.Wait(&worker);
            worker.Post([this] { ShowStage(tr("Setting EXIF Info ...")); });
            const TFollowedFiles files(chosen->Files()); // while the texts were typed, others may have got these names
            RunSideBySide(worker, qsizetype(outcomes.size()), [&](qsizetype i) {
                const QString& given = chosen->Given()[i];
                try {
                    if (HasJpegExtension(given))
                        outcomes[size_t(i)] =
                            files.Given()[i].isEmpty() ? WhyMissing(given) : files.Write(i, [&](const TFile& file) {
                                return WriteMetadata(file, edit, TOtherItems::Go);
                            });
                } catch (const std::exception&) {
                    outcomes[size_t(i)] = ReasonOf(std::current_exception());
                }
            });
        });
}
