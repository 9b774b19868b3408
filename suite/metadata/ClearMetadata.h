// Takes metadata out of a record, or out of a JPEG file, whose compressed picture stays as it is. Works on any thread.
#pragma once

#include "platform/FileId.h"

class TIEBitmap;
class TIOParams;

// A batch lists them in this order, but for those that tell of a topic (Topics.h).
enum TMetadataPart : uint8_t {
    mpEXIF,
    mpThumbnail,
    mpGPS,
    mpIPTC,
    mpXMP,
    mpEXIFAndIPTC,
    mpAll,
    mpCaptions,
    mpKeywords,
    mpPeople,
    mpPlaces,
    mpAuthor,
    mpRights
};

void ClearMetadata(TIOParams& params, TMetadataPart part);

// Of a sound JPEG file. How the picture lies and what its colours are stays, as it does wherever all is cleared.
QByteArray WithoutMetadata(const QByteArray& jpeg, bool keepsComments);

// These throw with the reason, which names the path, and the file is as it was.
[[nodiscard]] QByteArray WithoutMetadata(const QByteArray& jpeg, TMetadataPart part, const QString& path);
void ClearMetadataInFile(const TFile& file, TMetadataPart part);
void ReplaceThumbnailInFile(const TFile& file, const TIEBitmap& upright);
