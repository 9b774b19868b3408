// The kinds of files that the lists are limited to: the menu FilterPopupMenu, and the bar with the patterns, which
// ShowFilterButton shows.
#pragma once

#include <QWidget>

class QLineEdit;
class TCommands;
class TFileListModel;

enum { ffCustom, ffAllImages }; // the first entries; a setting keeps the entry's number

class TFilterBar : public QWidget
{
    Q_OBJECT
public:
    TFilterBar(TCommands& commands, TFileListModel& files);

    void SetEntry(int entry);
    void LoadSettings();
    void SaveSettings() const;

Q_SIGNALS:
    void Closed(); // while it had the keys

private:
    void AddCommands(TCommands& commands);
    void Apply();
    void SetShown(bool shown);
    void TakeFocus();

    TFileListModel& fFiles;
    QLineEdit* fEditFilter;
    int fEntry = ffAllImages;
};
