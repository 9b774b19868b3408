#include "imaging/codecs/jxr/IsolatedWork.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/prctl.h>

TEST(IsolatedWork, HoldsNoFileOfTheProgramAndEndsWithIt)
{
    const int lock = open("/dev/null", O_RDONLY);
    ASSERT_GE(lock, 0);
    EXPECT_TRUE(IERunIsolated([&] { return fcntl(lock, F_GETFD) < 0; }, {}));
    close(lock);
    const auto endsWithParent = [] {
        int signal = 0;
        return prctl(PR_GET_PDEATHSIG, &signal) == 0 && signal == SIGKILL;
    };
    EXPECT_TRUE(IERunIsolated(endsWithParent, {}));
}
