#include "imaging/io/streams/FileNotes.h"

#include <QIODevice>
#include <QVariant>

namespace {

constexpr char Property[] = "FileNotes";

} // namespace

std::shared_ptr<TIEFileNotes> TIEFileNotes::Of(const QIODevice* stream)
{
    const auto notes = stream ? stream->property(Property).value<std::shared_ptr<TIEFileNotes>>() : nullptr;
    return notes ? notes : std::make_shared<TIEFileNotes>();
}

TIEFileNotesScope::TIEFileNotesScope(QIODevice& stream, const std::shared_ptr<TIEFileNotes>& notes)
    : fStream(stream)
{
    fStream.setProperty(Property, QVariant::fromValue(notes));
}

TIEFileNotesScope::~TIEFileNotesScope()
{
    fStream.setProperty(Property, {});
}
