// Entries of archives, through libarchive.
#include "modules/archive/Chm.h"
#include "platform/Module.h"

#include <QIODevice>

#include <archive.h>
#include <archive_entry.h>
#include <array>
#include <clocale>

namespace {

// The library turns names into the thread's character set, and drops those that don't fit.
class TUtf8Names
{
public:
    TUtf8Names()
    {
        static const locale_t utf8 = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
        fBefore = uselocale(utf8);
    }
    ~TUtf8Names() { uselocale(fBefore); }

private:
    locale_t fBefore;
};

TIEArchiveWalk::TKind KindOf(archive_entry* entry)
{
    if (archive_entry_filetype(entry) == AE_IFDIR)
        return TIEArchiveWalk::Folder;
    const bool isFile = archive_entry_filetype(entry) == AE_IFREG && !archive_entry_hardlink(entry);
    return isFile ? TIEArchiveWalk::File : TIEArchiveWalk::Other;
}

QDateTime TimeOf(bool isSet, time_t seconds)
{
    return isSet ? QDateTime::fromSecsSinceEpoch(seconds) : QDateTime();
}

class TWalk : public TIEArchiveWalk
{
public:
    TWalk(QIODevice& stream, const QString& password)
        : fStream(stream)
    {
        // Named one by one: of "all", some start other programs.
        for (const auto support : { archive_read_support_filter_gzip, archive_read_support_filter_bzip2,
                 archive_read_support_filter_xz, archive_read_support_filter_zstd, archive_read_support_format_zip,
                 archive_read_support_format_7zip, archive_read_support_format_rar, archive_read_support_format_rar5,
                 archive_read_support_format_tar, archive_read_support_format_cab, archive_read_support_format_iso9660,
                 archive_read_support_format_lha, archive_read_support_format_raw })
            support(fArchive);
        if (!password.isEmpty())
            archive_read_add_passphrase(fArchive, password.toUtf8().constData());
        archive_read_set_callback_data(fArchive, this);
        archive_read_set_read_callback(fArchive, ReadBlock);
        archive_read_set_seek_callback(fArchive, Seek);
        fStream.seek(0);
        const TUtf8Names names;
        Check(archive_read_open1(fArchive));
    }
    ~TWalk() override { archive_read_free(fArchive); }

    std::optional<THeader> Next() override
    {
        const TUtf8Names names;
        archive_entry* entry = nullptr;
        if (!fError.isEmpty() || !Check(archive_read_next_header(fArchive, &entry)))
            return {};
        const bool isBare = archive_format(fArchive) == ARCHIVE_FORMAT_RAW;
        if (isBare && archive_filter_code(fArchive, 0) == ARCHIVE_FILTER_NONE) {
            fError = QStringLiteral("it is no archive of a known kind");
            return {};
        }
        const char* const path = archive_entry_pathname(entry);
        return THeader { isBare ? "" : path, KindOf(entry), archive_entry_size(entry),
            TimeOf(archive_entry_birthtime_is_set(entry), archive_entry_birthtime(entry)),
            TimeOf(archive_entry_mtime_is_set(entry), archive_entry_mtime(entry)) };
    }

    qint64 Read(char* data, qint64 size) override
    {
        const la_ssize_t count = archive_read_data(fArchive, data, size_t(size));
        if (count < 0)
            Check(ARCHIVE_FAILED); // a wrong checksum comes as a mere warning
        return count;
    }

    QString Error() const override { return fError; }

private:
    bool Check(int status)
    {
        if (status == ARCHIVE_OK || status == ARCHIVE_WARN)
            return true;
        const char* const text = archive_error_string(fArchive);
        if (status != ARCHIVE_EOF)
            fError = QString::fromUtf8(text && *text ? text : "it is damaged").trimmed();
        return false;
    }

    static la_ssize_t ReadBlock(archive*, void* data, const void** block)
    {
        TWalk& walk = *static_cast<TWalk*>(data);
        *block = walk.fBlock.data();
        return walk.fStream.read(walk.fBlock.data(), qint64(walk.fBlock.size()));
    }

    static la_int64_t Seek(archive*, void* data, la_int64_t offset, int from)
    {
        QIODevice& stream = static_cast<TWalk*>(data)->fStream;
        const qint64 base = from == SEEK_CUR ? stream.pos() : from == SEEK_END ? stream.size() : 0;
        const bool isInside = offset >= -base && offset <= stream.size() - base;
        return isInside && stream.seek(base + offset) ? base + offset : ARCHIVE_FATAL;
    }

    QIODevice& fStream;
    archive* const fArchive = archive_read_new();
    std::array<char, 65536> fBlock;
    QString fError;
};

class TArchives : public TIEArchiveModule
{
public:
    std::unique_ptr<TIEArchiveWalk> Walk(QIODevice& stream, const QString& password) override
    {
        stream.seek(0);
        return IsChm(stream) ? WalkThroughChm(stream) : std::make_unique<TWalk>(stream, password);
    }
};

} // namespace

SUITE_MODULE(TIEArchiveModule, TArchives)
