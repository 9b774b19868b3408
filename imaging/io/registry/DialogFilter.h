// The format lists of open and save dialogs.
#pragma once

#include <QString>
#include <QStringList>

enum TIEShowFormats : uint8_t {
    iesfImagesAndVideos,
    iesfImagesOnly,
    iesfVideosOnly,
    iesfAllOnly,
    iesfLayerFormatsOnly,
    iesfLayerFormatsPriority,
    iesfMultiImagesAndVideos,
    iesfMultiImagesOnly
};

// "JPEG Image (*.jpeg;*.jpg)|*.jpeg;*.jpg;*.jpe|..." With a default type a save dialog offers only that one, and an
// open dialog that one and everything. `extendedFilters` has the same form. maxAllPatterns limits what each format adds
// to the entry for all images; 0 is no limit.
QString IEBuildDialogFilter(bool isSaveDialog, TIEShowFormats showFormats, int defaultFileType = 0,
    const QString& extendedFilters = {}, int maxAllPatterns = 0);

// The same as QFileDialog::setNameFilters takes it.
QStringList IENameFilters(const QString& dialogFilter);

QString IEFormatPatterns(int fileType); // "*.jpeg;*.jpg"
QString IEAllFormatsPatterns(bool forReading, bool forWriting, bool includeVideo);
QString IEVideoPatterns(); // of all films

// Formats that the multi-frame hub loads or saves with all their images.
bool IEMIOCanLoad(int fileType);
bool IEMIOCanSave(int fileType);
