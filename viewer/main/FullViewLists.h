// A file list of the main window as the full view walks it.
#pragma once

#include "controls/files/list/FileList.h"
#include "viewer/fullview/FullViewList.h"

class TFileListForFullView : public TFullViewList
{
public:
    explicit TFileListForFullView(TFileList& list)
        : fList(list)
    { }

    int Count() const override { return fList.Count(); }
    QString PathAt(int index) const override { return fList.PathAt(index); }
    bool IsFolder(int index) const override { return fList.Files()->Entry(index).IsFolder; }
    int Selected() const override { return fList.SelectedRow(); }
    void Select(int index) override { fList.SelectRow(index); }
    void Returned(int index) override
    {
        if (index >= 0)
            fList.SelectPath(fList.PathAt(index));
        fList.setFocus();
    }

private:
    TFileList& fList;
};
