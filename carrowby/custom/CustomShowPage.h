// The list of a custom show with its commands, and the files in which it outlasts the program: CustomShow.txt, or while
// something else is shown the one beside it.
#pragma once

#include "controls/commands/Commands.h"
#include "suite/launch/CustomShows.h"

#include <QWidget>

class TEntryList;
class TFolderSource;
class TShow;
struct TCarrowbyOptions;

class TCustomShowPage : public QWidget
{
    Q_OBJECT
public:
    // Adds "MarkImage1", "CreateCustomButton1", "LoadCustomShow1", "SaveCustomShow1", "ListEditor1" and
    // "ClearCustomShow1".
    TCustomShowPage(TCommands& commands, TCarrowbyOptions& options, TShow& show, TFolderSource& folders);

    QStringList Entries() const;
    bool HasEntries() const;

    static QString StoredFile();
    void TakeKept(); // what was put aside, without showing it
    // These throw std::runtime_error with the reason, and ask before they replace marked images.
    void ApplyStored(); // what the last run or another program has left, unless that is being shown
    void ApplyListFile(const QString& path); // and stores it
    bool HasUnsavedWork() const; // also in the open editor
    // Marked images are only here until the list is stored.
    [[nodiscard]] bool MayForgetMarked(const QString& question, const QString& verb);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void AddCommands(TCommands& commands);
    void MakeLayout(TCommands& commands);
    bool Applied() const;
    bool Replace(const QStringList& entries);
    void Refuse(const QStringList& entries);
    bool MayReplace();
    void Store();
    void ForgetStored();
    void FollowFiles(const TFileMoves& moves);
    void MarkImage1Click();
    void Apply(bool fromStart);
    void Play();
    void Adopt(bool fromStart);
    void PreferOwnSettings();
    void LoadCustomShow1Click();
    void ListEditor1Click();
    void ClearCustomShow1Click();

    TCarrowbyOptions& fOptions;
    TShow& fShow;
    TFolderSource& fFolders;
    TEntryList* fEntryList;
    QStringList fStored; // what was last read from the settings folder or written there
    QStringList fSaved; // the same of the user's own files
    int fMarked = 0; // and not stored
    TShowKeeper fKeeper; // of all that lies there
    bool fReplaced = false; // since the editor was opened
};
