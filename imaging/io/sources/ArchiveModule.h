// What the module "archive" does for the image library.
#pragma once

#include <QDateTime>

#include <memory>
#include <optional>

class QIODevice;

// Walks once through an archive, from its first entry on.
class TIEArchiveWalk
{
public:
    enum TKind : uint8_t { File, Folder, Other }; // Other: links and devices

    struct THeader
    {
        QByteArray Path; // as stored; empty for a file that is compressed by itself
        TKind Kind = File;
        qint64 Size = 0; // as stated
        QDateTime Created, Modified;
    };

    virtual ~TIEArchiveWalk() = default;

    virtual std::optional<THeader> Next() = 0; // none at the end and after an error
    virtual qint64 Read(char* data, qint64 size) = 0; // of the present entry; 0 at its end, negative after an error
    virtual QString Error() const = 0; // empty without one
};

class TIEArchiveModule
{
public:
    static constexpr const char* ModuleName = "archive";
    static constexpr const char* ModulePurpose = "Reading archives";

    virtual ~TIEArchiveModule() = default;

    // The whole stream is the archive; it outlives the walk, and nobody else moves it.
    virtual std::unique_ptr<TIEArchiveWalk> Walk(QIODevice& stream, const QString& password) = 0;
};
