// What readers find out about a file to get to one of its frames. Where the frames of a file are read one by one, and
// it doesn't change meanwhile, they find it here again, and reading n frames costs n.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <typeindex>

class QIODevice;

class TIEFileNotes
{
public:
    // The one note of this type, empty when it is first asked for. Threads may share it.
    template <typename TNote> std::shared_ptr<TNote> Get()
    {
        const std::lock_guard lock(fMutex);
        std::shared_ptr<void>& note = fNotes[typeid(TNote)];
        if (!note)
            note = std::make_shared<TNote>();
        return std::static_pointer_cast<TNote>(note);
    }

    // Those of the stream's file; outside a scope nobody sees them again.
    static std::shared_ptr<TIEFileNotes> Of(const QIODevice* stream);

private:
    std::mutex fMutex;
    std::map<std::type_index, std::shared_ptr<void>> fNotes;
};

// While this lives, whoever reads from the stream uses these notes.
class TIEFileNotesScope
{
public:
    explicit TIEFileNotesScope(
        QIODevice& stream, const std::shared_ptr<TIEFileNotes>& notes = std::make_shared<TIEFileNotes>());
    ~TIEFileNotesScope();
    TIEFileNotesScope(const TIEFileNotesScope&) = delete;
    TIEFileNotesScope& operator=(const TIEFileNotesScope&) = delete;

private:
    QIODevice& fStream;
};
