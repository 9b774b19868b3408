// The process that reads CHM files for the module "archive".
#include "modules/archive/ChmRequests.h"
#include "modules/process/Server.h"

#include <algorithm>
#include <chm_lib.h>
#include <cstring>
#include <vector>

namespace {

constexpr uint64_t MostMemory = uint64_t(1) << 30;
constexpr int MostSeconds = 3; // for one request

class TServer
{
public:
    explicit TServer(const char* path)
        : fChm(chm_open(path))
    {
        fIsSound = fChm && chm_enumerate(fChm, CHM_ENUMERATE_NORMAL | CHM_ENUMERATE_FILES, Add, this);
    }

    void Run()
    {
        for (TRequest request; ReceiveAll(ProgramSocket, &request, 1);) {
            LimitTime(MostSeconds);
            if (!(request == NextEntry ? AnswerNext() : AnswerRead()))
                return;
        }
    }

private:
    static int Add(chmFile*, chmUnitInfo* unit, void* server)
    {
        auto& entries = static_cast<TServer*>(server)->fEntries;
        constexpr size_t MostEntries = 100'000;
        if (unit->length > 0)
            entries.push_back(*unit);
        return entries.size() < MostEntries ? CHM_ENUMERATOR_CONTINUE : CHM_ENUMERATOR_FAILURE;
    }

    bool AnswerNext()
    {
        fPosition = 0;
        if (!fIsSound || fNext == fEntries.size())
            return SendAll(ProgramSocket, fIsSound ? &End : &Damaged, sizeof End);
        const chmUnitInfo& entry = fEntries[fNext++];
        const auto length = int64_t(strlen(entry.path));
        return SendAll(ProgramSocket, &length, sizeof length)
            && SendAll(ProgramSocket, &entry.length, sizeof entry.length)
            && SendAll(ProgramSocket, entry.path, size_t(length));
    }

    bool AnswerRead()
    {
        chmUnitInfo& entry = fEntries[fNext - 1];
        const auto left = int64_t(entry.length - fPosition);
        int64_t count = std::min<int64_t>(left, BlockSize);
        if (count > 0 && (count = chm_retrieve_object(fChm, &entry, fBlock, fPosition, count)) <= 0)
            count = Damaged;
        fPosition += uint64_t(std::max(count, End));
        return SendAll(ProgramSocket, &count, sizeof count)
            && SendAll(ProgramSocket, fBlock, size_t(std::max(count, End)));
    }

    chmFile* const fChm;
    bool fIsSound = false;
    std::vector<chmUnitInfo> fEntries;
    size_t fNext = 0;
    uint64_t fPosition = 0;
    unsigned char fBlock[BlockSize];
};

} // namespace

int main(int, char* arguments[])
{
    BeginService();
    LimitMemory(MostMemory);
    LimitTime(MostSeconds);
    TServer(arguments[1]).Run();
    return 0;
}
