// The image formats that the library knows: their names, extensions and codecs, and which one a file holds.
//
// A codec joins by a file named XxxFormats.cpp beside it, in imaging/codecs/ or imaging/documents/. The build finds it
// and calls its one function. What is the same for all files of the format is its row in Formats.h.
//
//     void IERegisterPngFormats(TIEFileFormats& formats)
//     {
//         formats.SetCodec(ioPNG, ReadPNGStream, WritePNGStream, IsPNGStream);
//     }
#pragma once

#include "imaging/io/registry/CodecSlots.h"
#include "imaging/io/registry/ParamTypes.h"

#include <QHash>
#include <QStringList>

#include <functional>
#include <memory>
#include <vector>

using TIEReadImageStream = std::function<void(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)>;
using TIEWriteImageStream =
    std::function<void(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)>;
using TIETryImageStream = std::function<bool(QIODevice& stream)>; // keeps the stream's position
using TIECountImageStream = std::function<int(QIODevice& stream)>; // frames or pages

struct TIEFileFormatInfo
{
    int FileType = ioUnknown;
    QString FullName = {}; // for people
    QString Extensions = {}; // "JPEG;JPG;JPE"; empty for a format that is never chosen by extension
    bool InternalFormat = false; // false: a plug-in's format, whose extension decides the type of a file
    TIEReadImageStream ReadFunction = {}; // none: can't be read
    TIEWriteImageStream WriteFunction = {}; // none: can't be written
    TIETryImageStream TryFunction = {};
    TIECountImageStream CountFunction = {}; // none: one frame
    TIECodecSlots Slots = {};

    bool CanRead() const { return ReadFunction && (!Slots.CanReadNow || Slots.CanReadNow()); }
    bool CanWrite() const { return WriteFunction && (!Slots.CanWriteNow || Slots.CanWriteNow()); }
    QStringList ExtensionList() const;
    QString SuitableExtension() const; // "jpeg"
};

class TIEFileFormats
{
public:
    TIEFileFormats(); // with the formats of the library

    // Gives a format of the library its codec, and answers the slots for what more it can do.
    TIECodecSlots& SetCodec(int fileType, TIEReadImageStream read, TIEWriteImageStream write = {},
        TIETryImageStream test = {}, TIECountImageStream count = {});

    const std::vector<std::unique_ptr<TIEFileFormatInfo>>& All() const { return fFormats; }
    TIEFileFormatInfo* Find(int fileType) const;
    TIEFileFormatInfo* FindWithVideos(int fileType) const; // they have readers, but aren't among the image formats
    TIEFileFormatInfo* FindExtension(const QString& extension) const; // lower case, without dot
    void Add(TIEFileFormatInfo format);
    void Remove(int fileType);

private:
    void IndexExtensions();

    std::vector<std::unique_ptr<TIEFileFormatInfo>> fFormats;
    std::vector<std::unique_ptr<TIEFileFormatInfo>> fVideos;
    QHash<QString, TIEFileFormatInfo*> fByExtension;
};

// The one list of the process. Any thread may look things up; formats are added and removed at start only.
TIEFileFormats& IEFileFormats();
void IERegisterFileFormat(TIEFileFormatInfo format);
void IEUnregisterFileFormat(int fileType);

const TIEFileFormatInfo* IEFileFormatInfoOf(int fileType);
const TIEFileFormatInfo* IEFileFormatInfoOfExt(const QString& extension); // with or without dot, any case
const TIECodecSlots& IECodecSlotsOf(int fileType); // all empty for an unknown type
int IEFileFormatExtCount(int fileType);
QString IEFileFormatExt(int fileType, int index); // "JPG"
QString IEWICExtensions(); // the further extensions of the global settings, "JXL;ABC"

// ---- Which format?

// By the name: can the library show it? Archives aren't images. Fast enough for every file of a folder.
// What has a path and no name of a format may be an unnamed DICOM file.
bool IsKnownImageFormat(const QString& fileName, bool includeVideo = false);

bool IEIsFilm(const QString& fileName);

// Clinics name their files "IM000001", or by a number with dots. Only files with such names are looked into, and each
// version of them once.
bool IEMayBeUnnamedDICOM(const QString& fileName);
bool IEIsUnnamedDICOM(const QString& path);

// By the content. 0 when nothing recognises it; the stream stands where it stood.
int DetectFileFormat(QIODevice& stream);

enum TIEFileTypeMode : uint8_t {
    ieftContent, // the content decides
    ieftBothAgree, // 0 when the extension says something else
    ieftContentFirst // the extension counts when nothing recognises the content
};
int IEFileTypeOfFile(const QString& fileName, TIEFileTypeMode mode);
int IEFileTypeOfFile(QIODevice& file, const QString& fileName, TIEFileTypeMode mode); // when it is open already

// By the name alone, video files included.
int IEFileTypeOfExtension(const QString& fileName);
int IEFileTypeOfExtText(const QString& extension);
int IEExtensionToFileType(const QString& fileName); // as above, with AVI and all kinds of archives
int IEFileTypeOrVideo(const QString& fileName, int fileType); // for ioUnknown: the kind of video that the name says
bool IEIsArchiveName(const QString& fileName);

// The kinds of metadata that files of a type can hold.
TIEMetaInfoItems IEMetaInfoSupport(int fileType);

// Whether a list such as "*.AVI;*.MPG" names the extension.
bool IEMatchesPatterns(const QString& extension, const QString& patterns);
QString IEExtractFileExt(const QString& fileName); // ".jpg", lower case
