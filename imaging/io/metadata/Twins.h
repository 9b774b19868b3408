// Values that stand in XMP too: as a field of the EXIF group, as an IPTC data set, or both.
#pragma once

#include <QByteArray>
#include <QStringList>

class TIOParams;

// Whoever has read a record calls the first, so that the second knows what was changed in it since: `packet`, with the
// new values in place of the old ones. What it doesn't tell isn't added.
void IERememberTwins(TIOParams& params);
QByteArray IEFollowTwins(const QByteArray& packet, const TIOParams& params);
// Where an EXIF and an IPTC field said the same and only one was changed, the other follows. True: an EXIF field did.
bool IEMakeTwinsAgree(TIOParams& params);
QByteArray IEWithoutPlace(const QByteArray& packet); // on the globe
QByteArray IEWithoutThumbnails(const QByteArray& packet);

// The record's packet for files without a place for IPTC fields and comments: it tells those too, where it doesn't yet.
QByteArray IEXMPWithTexts(const TIOParams& params);
QByteArray IEXMPWithComment(const TIOParams& params); // for files that have a place for IPTC fields
bool IEHasPlaceInXMP(int dataSet); // of IPTC's record 2
QStringList IETextsInXMP(const QByteArray& packet, int dataSet); // what the packet tells of it
