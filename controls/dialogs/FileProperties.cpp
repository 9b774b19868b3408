#include "controls/dialogs/FileProperties.h"

#include "controls/files/disk/FileTypes.h"
#include "platform/BackgroundWork.h"
#include "platform/DateTexts.h"
#include "platform/OpenFolder.h"
#include "platform/Volumes.h"
#include "platform/desktop/FileManager.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QLocale>

#include <sys/stat.h>

namespace {

struct TContent
{
    qint64 Bytes = 0, Files = 0, Folders = 0;

    void Add(bool isFolder, qint64 size)
    {
        ++(isFolder ? Folders : Files);
        Bytes += isFolder ? 0 : size;
    }
};

// Also what has a name in an old encoding. Links count as what they lead to, but aren't followed.
void MeasureInside(const TOpenFolder& folder, const TWorker& worker, TContent& content)
{
    std::vector<TOpenFolder::TItem> items;
    std::ignore = folder.Read(items); // one may not look into every folder
    for (const TOpenFolder::TItem& item : items) {
        if (worker.Stopped())
            return;
        struct stat facts = {};
        fstatat(folder.Handle(), item.Name.constData(), &facts, 0);
        content.Add(S_ISDIR(facts.st_mode), facts.st_size);
        if (item.IsFolder)
            MeasureInside(TOpenFolder(folder, item.Name), worker, content);
    }
}

TContent Measure(const QStringList& paths, const TWorker& worker)
{
    TContent content;
    for (const QString& path : paths) {
        if (const QFileInfo item(path); !item.isDir() || paths.size() > 1)
            content.Add(item.isDir(), item.size());
        MeasureInside(TOpenFolder(QFile::encodeName(path)), worker, content);
    }
    return content;
}

QString SizeText(qint64 bytes)
{
    const QLocale numbers;
    const QString rough = numbers.formattedDataSize(bytes, 2, QLocale::DataSizeTraditionalFormat);
    return bytes < 1024 ? rough : QObject::tr("%1 (%2 bytes)").arg(rough, numbers.toString(bytes));
}

QString PermissionsText(const QFileInfo& item)
{
    QString text;
    for (const int shift : { 12, 4, 0 }) // owner, group, others
        for (int bit = 0; bit < 3; ++bit)
            text += item.permissions().toInt() >> shift & 4 >> bit ? "rwx"[bit] : '-';
    return text;
}

class TPropertiesWindow : public QDialog
{
public:
    TPropertiesWindow(QWidget& parent, const QStringList& paths)
        : QDialog(&parent)
        , fGroups(new QVBoxLayout(this))
    {
        setObjectName("PropertiesWindow");
        setWindowTitle(tr("Properties"));
        setAttribute(Qt::WA_DeleteOnClose);
        setMinimumWidth(460);
        const QFileInfo first(paths.first());
        const bool single = paths.size() == 1;

        AddGroup(tr("General"));
        AddLine(tr("Name:"), single ? first.fileName() : tr("%1 items").arg(paths.size()));
        if (single)
            AddLine(tr("Type:"), FileTypeOf(first.fileName(), first.isDir()).Name);
        AddLine(tr("Location:"), first.path());
        if (single && first.isSymLink())
            AddLine(tr("Points to:"), first.symLinkTarget());
        AddContent(paths, !single || first.isDir());
        if (single)
            AddTimesAndAccess(first);

        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::close);
        fGroups->addWidget(buttons);
    }

private:
    void AddGroup(const QString& title)
    {
        auto* group = new QGroupBox(title);
        fLines = new QFormLayout(group);
        fGroups->addWidget(group);
    }

    QLineEdit* AddLine(const QString& label, const QString& text)
    {
        auto* line = new QLineEdit(text);
        line->setReadOnly(true);
        line->setFrame(false);
        line->setFocusPolicy(Qt::ClickFocus);
        line->setCursorPosition(0);
        QPalette clear;
        clear.setColor(QPalette::Base, Qt::transparent);
        line->setPalette(clear);
        fLines->addRow(label, line);
        return line;
    }

    void AddContent(const QStringList& paths, bool counted)
    {
        QLineEdit* size = AddLine(tr("Size:"), "...");
        QLineEdit* count = counted ? AddLine(tr("Contains:"), "...") : nullptr;
        fWork.Start([paths](TWorker& worker) { return Measure(paths, worker); },
            [size, count](TContent content) {
                size->setText(SizeText(content.Bytes));
                if (count)
                    count->setText(tr("%1 files, %2 folders").arg(content.Files).arg(content.Folders));
            });
    }

    void AddTimesAndAccess(const QFileInfo& item)
    {
        AddGroup(tr("Times and Access"));
        const std::pair<QString, QDateTime> times[] = { { tr("Created:"), item.birthTime() },
            { tr("Modified:"), item.lastModified() }, { tr("Accessed:"), item.lastRead() } };
        for (const auto& [label, time] : times)
            if (time.isValid())
                AddLine(label, ShownDateTime(time));
        AddLine(tr("Owner:"), item.owner() + ", " + item.group());
        AddLine(tr("Permissions:"), PermissionsText(item));
    }

    QVBoxLayout* fGroups;
    QFormLayout* fLines = nullptr;
    TBackgroundWork fWork;
};

} // namespace

void ShowProperties(QWidget& window, const QStringList& paths)
{
    if (paths.isEmpty())
        return;
    RequireVolume(paths.first());
    ShowItemProperties(paths, &window, [&window, paths] { (new TPropertiesWindow(window, paths))->show(); });
}
