// The files that a search has found, in the order of their finding until the user asks for another.
#pragma once

#include "controls/files/browser/FileListModel.h"
#include "suite/finder/FindFile.h"

enum TResultColumn : int { rcName, rcSize, rcType, rcModified, rcAttributes, rcAccessed, rcCreated, rcDosName, rcPath };

// `folder` as in TFileEntry; files of one folder should share the text.
TFileEntry EntryOf(const TFindData& file, const QString& folder);

// By folder and name. A file without an entry has gone.
using TResultsByFolder = QHash<QString, QHash<QString, std::optional<TFileEntry>>>;

class TResultModel : public TFileListModel
{
    Q_OBJECT
public:
    explicit TResultModel(QObject* parent);

    void Clear();
    void Add(TFileEntries&& found) { Append(std::move(found)); }
    void SetEmptyText(const QString& text) { fEmptyText = text; }
    void Apply(TResultsByFolder changes);
    bool Sorting() const { return fSorting.Running(); }

    // Of a file, as much as tells whether it has changed.
    struct TListed
    {
        QString Name;
        qint64 Size, Modified;
        quint32 Attributes;
    };
    QHash<QString, std::vector<TListed>> ListedIn(const QSet<QString>& folders) const;

    const std::vector<TColumnDesign>& Columns() const override;
    QString Text(int row, int column) const override;
    QString EmptyText() const override { return fEmptyText; }
    void RereadAndRefresh() override { } // the watches tell what has changed

    void Sort() override; // beside the window

Q_SIGNALS:
    void AboutToSort();
    void Sorted();

private:
    QString fEmptyText;
    TBackgroundWork fSorting, fFreeing;
};
