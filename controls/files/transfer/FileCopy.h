// A copy of a file, which appears under its name only when it is complete.
#pragma once

#include "platform/TemporaryFile.h"

#include <QtGlobal>

#include <functional>

struct TPlace;
struct stat;

enum TFactsKept : uint8_t {
    FactsOfCopy, // it belongs to who makes it
    FactsInGroup, // and the group that works together in its folder keeps what it might do with the original
    AllFacts // what is moved stays as it was
};

mode_t ModeOfNew(int from, const struct stat& source, TFactsKept kept); // with which it is made; CopyFacts ends it
void CopyFacts(int from, const struct stat& source, int to, TFactsKept kept);

class TFileCopy
{
public:
    TFileCopy(const struct stat& source, TFactsKept kept);
    ~TFileCopy();
    TFileCopy(const TFileCopy&) = delete;
    TFileCopy& operator=(const TFileCopy&) = delete;

    // Both answer 0 or the system's error. `advance` hears of each part, and answers false to stop: ECANCELED.
    int TakeContent(int from, const TOpenFolder& folder, const std::function<bool(qint64 bytes)>& advance);
    bool IsUnread() const { return fIsUnread; } // what failed was a read
    // With AllFacts it outlasts a power cut as soon as its folder does.
    int Appear(int from, TPlace& to, const struct stat* replaced);

private:
    const struct stat& fSource;
    const TFactsKept fKept;
    TTemporaryFile fPart;
    int fFile = -1;
    bool fIsUnread = false;
};
