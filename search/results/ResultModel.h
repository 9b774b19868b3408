// The files that a search has found, in the order of their finding until the user asks for another.
#pragma once

#include "controls/files/browser/FileListModel.h"
#include "suite/finder/FindFile.h"

enum TResultColumn : int { rcName, rcSize, rcType, rcModified, rcAttributes, rcAccessed, rcCreated, rcDosName, rcPath };

// `folder` as in TFileEntry; files of one folder should share the text.
TFileEntry EntryOf(const TFindData& file, const QString& folder);

class TResultModel : public TFileListModel
{
    Q_OBJECT
public:
    explicit TResultModel(QObject* parent);

    using TFileListModel::Apply;
    using TFileListModel::Clear;
    using TFileListModel::NoteReplaced;
    using TFileListModel::Sort;
    void Add(TFileEntries&& found) { Append(std::move(found)); }
    void SetEmptyText(const QString& text) { fEmptyText = text; }
    void SetImagesOnly(bool on) { fImagesOnly = on; } // that is what was looked for
    bool IsImage(int row) const;
    QHash<QString, TFileEntries> ListedIn(const QSet<QString>& folders) const; // those that can be asked about
    // Results go with their folders. What has the names of those in a folder that is gone is something else.
    void FollowFolders(const TFileMoves& moves, const QSet<QString>& gone);

    const std::vector<TColumnDesign>& Columns() const override;
    QString Text(int row, int column) const override;
    QString EmptyText() const override { return fEmptyText; }
    void RereadAndRefresh() override { } // the watches tell what has changed

protected:
    TSorter Sorter() const override;
    bool KnowsPlaces() const override { return false; } // results have no keys for it

private:
    QString fEmptyText;
    bool fImagesOnly = false;
};
