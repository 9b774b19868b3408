// A file list of the main window as the full view walks it.
#pragma once

#include "controls/files/list/FileList.h"
#include "viewer/fullview/FullViewList.h"

class TFileListForFullView : public TFullViewList
{
public:
    explicit TFileListForFullView(TFileList& list)
        : fList(list)
    {
        QObject::connect(&list, &TFileList::EnumFinished, &list, [this] {
            if (OnChange)
                OnChange();
        });
    }

    int Count() const override { return fList.Count(); }
    QString PathAt(int index) const override { return fList.PathAt(index); }
    bool IsFolder(int index) const override { return fList.Files()->Entry(index).IsFolder; }
    bool IsUpToDate(int index) override { return fList.Files()->IsUpToDate(index); }
    int Selected() const override { return fList.SelectedRow(); }
    int Next(int direction) const override { return fList.Next(direction); }
    void Select(int index) override { fList.SelectRow(index); }
    void Opened() override { fList.Files()->KeepOrder(true); }
    void HasShown(const TFile& file) override { fList.Files()->HasShown(file); }
    void Returned(int index) override
    {
        const QString path = fList.PathAt(index);
        fList.Files()->KeepOrder(false);
        if (!path.isEmpty())
            fList.SelectPath(path);
        fList.setFocus();
    }

private:
    TFileList& fList;
};
