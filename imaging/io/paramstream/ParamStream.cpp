// The record in a stream or a file of its own.
#include "imaging/bitmap/Exception.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/ExifTags.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/paramstream/ParamForm.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/IfdReader.h"
#include "platform/SafeFile.h"

#include <QFile>

namespace {

constexpr QByteArrayView Magic("\x0F\0\0\0IEIOPARAMSMAGIC", 19); // behind its length
constexpr QByteArrayView EmptyTIFF("II\x2A\0\x08\0\0\0\0\0\0\0\0\0", 14);

void ReadEXIF(const QByteArray& tiff, TIOParams& params)
{
    params.ResetEXIF();
    TIETIFFIFDReader page(tiff, 0);
    uint64_t first = 0;
    if (page.ReadHeader(first) && page.ReadIFD(first))
        IEReadEXIFTags(page, params, false);
    if (params.EXIF_HasEXIFData) // with its bytes, so that the photo can be saved with all of them
        IELoadEXIFFromBuffer(tiff, params, false);
}

} // namespace

void TIOParams::SaveToStream(QIODevice& stream)
{
    TIEDictionary dictionary = Dict();
    dictionary.Remove("PDF:Password");
    QString json = dictionary.ToJson();
    QByteArray tiff = EXIF_HasEXIFData ? BuildExifBlock(*this, false) : EmptyTIFF.toByteArray();
    TIEFormWriter(stream).Bytes(Magic);
    TParamForm form(stream, false);
    form(form.Version, json, tiff);
    IETransferParamFields(form, *this);
}

void TIOParams::LoadFromStream(QIODevice& stream, bool checkMagicString)
{
    if (checkMagicString && stream.read(Magic.size()) != Magic)
        throw EIEException("Invalid TIOParams stream. Do not use TIOParams.LoadFromStream or LoadFromFile to load "
                           "parameters from image files");
    TParamForm form(stream, true);
    form(form.Version);
    if (form.Version < 0 || form.Version > TParamForm::CurrentVersion)
        throw EIEException("The parameters were stored by a later version");
    fXMPInDict = XMP_Info;
    fDict.Clear();
    if (form.Version >= 51)
        fDict.ParseJson(form.Read<QString>());
    if (form.Version >= 43)
        ReadEXIF(form.Read<QByteArray>(), *this);
    IETransferParamFields(form, *this);
    UpdateDpi(dpiCheckValidity); // without EXIF data its resolution is that of the record
}

void TIOParams::SaveToFile(const QString& fileName)
{
    TSafeFile file(fileName);
    const bool isOpen = file.Open();
    if (isOpen)
        SaveToStream(file.Device());
    if (!isOpen || !file.Commit())
        throw EIEException(file.Error().toStdString());
}

void TIOParams::LoadFromFile(const QString& fileName, bool checkMagicString)
{
    QFile file(fileName);
    if (!IEOpenForReading(file))
        throw EIEException("Cannot open " + fileName.toStdString());
    LoadFromStream(file, checkMagicString);
}
