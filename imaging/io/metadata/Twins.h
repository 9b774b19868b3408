// Twins are the fields of EXIF, IPTC and XMP that tell the same: one table in Twins.cpp lists them. Whoever changes one
// changes all of them that tell something. Of a list that is only what came and what went. A text that told something
// else before stays, and one that was cleared leaves the others.
#pragma once

#include "imaging/io/metadata/XmpPacket.h"

class TIOParams;

// Where photo managers repeat the keywords, each with those above it.
inline constexpr std::pair<TXmpName, TXmpKind> IEKeywordTrees[] = { { { Xmp::Lightroom, "hierarchicalSubject" },
                                                                        TXmpKind::Bag },
    { { Xmp::DigiKam, "TagsList" }, TXmpKind::Seq }, { { Xmp::MicrosoftPhoto, "LastKeywordXMP" }, TXmpKind::Bag } };

// `packet`, with what was changed in the record since it was read in place of the old values. What it doesn't tell
// isn't added.
QByteArray IEFollowTwins(const QByteArray& packet, const TIOParams& params);
// Where an EXIF and an IPTC field said the same and only one was changed, the other follows.
void IEMakeTwinsAgree(TIOParams& params);
// The list, by its data set in IPTC's record 2, becomes these texts wherever it is told, XMP included.
void IEReplaceList(TIOParams& params, int dataSet, const QStringList& texts);
QByteArray IEWithoutPlace(const QByteArray& packet); // on the globe
QByteArray IEWithoutThumbnails(const QByteArray& packet);

// The record's packet for files without a place for IPTC fields and comments: it tells those too, where it doesn't yet.
QByteArray IEXMPWithTexts(const TIOParams& params);
QByteArray IEXMPWithComment(const TIOParams& params); // for files that have a place for IPTC fields
bool IEHasPlaceInXMP(int dataSet); // of IPTC's record 2
QStringList IETextsInIPTCOrXMP(const TIOParams& params, int dataSet); // each once
QString IEUserComment(const TIOParams& params); // some programs write it in XMP alone
