// What a photo tells of, also where no grid shows it: other programs have many places for the same. A topic goes with
// all that tells of it, but for what its own fields say by then.
#pragma once

#include "suite/metadata/ClearMetadata.h"

#include <QRegularExpression>
#include <QStringList>

#include <span>
#include <vector>

class TIOParams;

struct TTopic
{
    QString Name; // for a question
    TMetadataPart Part;
    QStringList Fields; // by their labels
    std::vector<int> DataSets; // of IPTC's record 2 that no grid shows
    QRegularExpression InXMP; // finds the namespace and name of a property, with a space between
    std::vector<int> ExifTags = {}; // that no grid shows
};

std::span<const TTopic> Topics();

QByteArray WithoutTopic(const TIOParams& params, const TTopic& topic); // the record's XMP
