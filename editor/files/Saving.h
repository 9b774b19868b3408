// Saves documents under a name that the user chooses. A save that fails or is cancelled leaves the document as it was.
#pragma once

#include "controls/dialogs/files/ImageFileDialogs.h"
#include "imaging/io/registry/ParamTypes.h"

#include <optional>

class TMDIChild;
struct TIESavedFile;

void SetPictureDefaults(); // for all that are read afterwards

class TDocumentSaver
{
public:
    bool SaveAs(TMDIChild& document); // true: a file was written

    bool UpdateThumbnail = true;

private:
    void PrepareDialog(const TMDIChild& document);
    template <class THub> bool ChooseFile(TMDIChild& document, THub& hub);
    std::optional<TIESavedFile> SavePages(TMDIChild& document); // what was written
    std::optional<TIESavedFile> SaveImage(TMDIChild& document, bool& withLayers);
    void UpdateExif(TZidarUdIO& io) const;

    TSaveZidarUdDialog fDialog;
    TIOTIFFCompression fCompression = ioTIFF_UNCOMPRESSED; // that was chosen last
};
