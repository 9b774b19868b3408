// The dialogs that open and save images. An object keeps its folder and its filter from one use to the next.
//
//     fSaveDialog.FileName.clear();
//     if (fSaveDialog.Execute(this, view.IO()) && !view.IO().SaveToFile(fSaveDialog.FileName))
//         Tell(view.IO().Error());
#pragma once

#include "imaging/io/registry/DialogFilter.h"

#include <functional>

class QComboBox;
class QFileDialog;
class QWidget;
class TZidarUdIO;
class TZidarUdMIO;
struct TSaveSample;

class TImageFileDialog
{
public:
    QString Title;
    QString InitialDir; // afterwards the folder chosen
    QString FileName; // proposed; afterwards the one chosen
    QString FileInSight; // to whose row the list is scrolled, so that one click chooses it
    // "JPEG (*.jpg)|*.jpg;*.jpeg|..."; patterns match in either case. Empty: built from the three below.
    QString Filter;
    TIEShowFormats ShowFormats = iesfImagesAndVideos;
    int FilterDefault = 0; // a file type
    QString ExtendedFilters;
    int FilterIndex = 1; // counts from 1

    // Whether the file's name tells no format, but its content is of the one with these patterns.
    static bool IsNamelessOf(const QString& path, const QString& patterns);
    // For the constructor of QFileDialog. Of itself it begins in the folder from which the desktop has started the
    // program, and where one in there doesn't answer, it lists no other any more.
    QString FirstFolder() const;

protected:
    static QComboBox& FilterList(const QFileDialog& dialog);
    QString FilterText(bool forSaving) const;
    void Prepare(QFileDialog& dialog, QWidget* sidePane) const;
    QStringList Run(QFileDialog& dialog); // none: cancelled
};

// Shows the picture of the marked file, and what is known of it.
class TOpenZidarUdDialog : public TImageFileDialog
{
public:
    [[nodiscard]] bool Execute(QWidget* window);

    bool MultiSelect = false;
    QStringList Files; // afterwards, all that were chosen
};

// Shows the options of the chosen format, the image as it will be saved, and the file's size. After true the hub's
// records have those options; saving is left to the caller. A name without a known extension gets the filter's, unless
// a file of that format has it.
class TSaveZidarUdDialog : public TImageFileDialog
{
public:
    [[nodiscard]] bool Execute(QWidget* window, TZidarUdIO& io);
    [[nodiscard]] bool Execute(QWidget* window, TZidarUdMIO& io);

    // The file of an image that wasn't edited. It stays as it is where the name allows that, unless options are chosen.
    QString FileToKeep;
    std::function<bool(const QString& path)> CanKeepAs;
    bool KeepsFile = false; // afterwards; the records are as before then

private:
    bool Execute(QWidget* window, const TSaveSample& sample);
};

// With the formats that the hub can load or save. No name: cancelled.
QStringList ExecuteOpenDialog(
    QWidget* window, TZidarUdMIO& io, const QString& initialDir = {}, bool multiSelect = false);
QString ExecuteOpenDialog(QWidget* window, TZidarUdIO& io, const QString& initialDir = {});
QString ExecuteSaveDialog(QWidget* window, TZidarUdMIO& io, const QString& fileName = {});
QString ExecuteSaveDialog(QWidget* window, TZidarUdIO& io, const QString& fileName = {});
