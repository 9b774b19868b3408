#include "suite/metadata/ClearMetadata.h"
#include "tests/controls/files/Fixture.h"

#include <gtest/gtest.h>

#include <sys/syscall.h>
#include <unistd.h>

static std::function<void()> DuringSave;

extern "C" int fdatasync(int file)
{
    if (const auto work = std::exchange(DuringSave, {}))
        work();
    return int(syscall(SYS_fdatasync, file));
}

TEST(ClearMetadata, KeepsWhatAnotherProgramWritesMeanwhile)
{
    const TTestFolder folder;
    const QString path = folder.WritePicture("a.jpg");
    folder.Write("a.jpg", folder.Read("a.jpg").insert(2, "\xFF\xFE\0\x04me", 6)); // a comment
    DuringSave = [&] { folder.Write("a.jpg", "with a star"); };
    EXPECT_THROW(ClearMetadataInFile(IEFileAt(path), mpAll), std::runtime_error);
    EXPECT_EQ(folder.Read("a.jpg"), "with a star");
}
