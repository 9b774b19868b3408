// How the thumbnail list presents a folder: view style, order and size of the thumbnails, as menus for bars and menus.
#pragma once

#include "controls/files/list/FileList.h"

#include <QActionGroup>
#include <QMenu>

class TListPresentation : public QObject
{
    Q_OBJECT
public:
    TListPresentation(TFileList& list, QWidget* parent);

    QMenu& ViewMenu() { return fViewMenu; } // "Change View"
    QMenu& SortAscendingMenu() { return fSortMenus[Qt::AscendingOrder]; }
    QMenu& SortDescendingMenu() { return fSortMenus[Qt::DescendingOrder]; }
    QMenu& ThumbSizeMenu() { return fSizeMenu; }

Q_SIGNALS:
    void ThumbSizeChosen(int width, int height); // in tens of pixels; 0: as it was

private:
    void MakeViewMenu();
    void MakeSortMenus();
    void MakeSizeMenu();
    void ShowOrder();

    TFileList& fList;
    QMenu fViewMenu, fSizeMenu;
    QMenu fSortMenus[2];
    QActionGroup fStyles, fOrders;
};
