// The list of a custom show with its commands, and CustomShow.txt, in which it outlasts the program.
#pragma once

#include "carrowby/custom/CustomShowLine.h"
#include "controls/commands/Commands.h"

#include <QWidget>

class TEntryList;

// What the list needs of the show.
struct TCustomShowHost
{
    TCondition Running;
    TCondition Applied; // the pictures are those of a custom show, not of the folders
    std::function<QString()> Folders; // the text of the folder box
    std::function<void()> StopShow;
    // The entries become the pictures. Unless `fromStart`, "Start from Last Image" keeps the position.
    std::function<void(const QStringList& entries, bool fromStart)> Apply;
    std::function<void()> UseOwnSettings; // chooses the style "Custom"
    std::function<void()> ReturnToFolders;
};

class TCustomShowPage : public QWidget
{
    Q_OBJECT
public:
    // Adds "CreateCustomButton1", "LoadCustomShow1", "SaveCustomShow1", "ListEditor1" and "ClearCustomShow1".
    TCustomShowPage(TCommands& commands, TCustomShowHost host);

    QStringList Entries() const;
    bool HasEntries() const;

    static QString StoredFile();
    // These throw std::runtime_error with the reason.
    void ApplyStored(); // what the last run or another program has left
    void ApplyListFile(const QString& path); // and stores it
    void MarkImage(const QString& path, const TShowSettings& settings); // neither applies nor stores the list

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void AddCommands(TCommands& commands);
    void MakeLayout(TCommands& commands);
    void Apply(bool fromStart);
    void Adopt(bool fromStart);
    void LoadCustomShow1Click();
    void ListEditor1Click();
    void ClearCustomShow1Click();

    TCustomShowHost fHost;
    TEntryList* fCustomShowListBox1;
};
