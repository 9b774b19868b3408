// Resources of Windows programs and libraries, after Microsoft's "PE Format", section "The .rsrc Section".
#pragma once

#include <QByteArrayView>
#include <QString>

#include <vector>

enum TIEResourceType : uint8_t {
    ietrAccelerator,
    ietrAniCursor,
    ietrAniIcon,
    ietrBitmap,
    ietrCursor,
    ietrDialog,
    ietrDlgInclude,
    ietrFont,
    ietrFontDir,
    ietrGroupCursor,
    ietrGroupIcon,
    ietrHTML,
    ietrIcon,
    ietrManifest,
    ietrMenu,
    ietrMessageTable,
    ietrPlugPlay,
    ietrRCData,
    ietrString,
    ietrVersion,
    ietrVXD,
    ietrOther
};

// Looks into the bytes of a module, which outlive it. Of a resource in several languages the first counts; of a group
// of icons or cursors, the one with the most data.
class TIEResourceExtractor
{
public:
    struct TResource
    {
        TIEResourceType Kind;
        QString Type, Name; // a text, or "#7" for a number
        QByteArrayView Data;
    };

    explicit TIEResourceExtractor(QByteArrayView module); // one that isn't, or is damaged, has few resources or none

    // nullptr: none. A type may be named as its kind is ("GroupIcon"), a number be written without "#".
    const TResource* Find(const QString& type, const QString& name) const;
    const TResource* Find(TIEResourceType kind, int index) const;

private:
    const TResource* Resolved(const TResource& resource) const;

    std::vector<TResource> fResources;
};
