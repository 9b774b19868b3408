#include "platform/Module.h"

#include <gtest/gtest.h>

namespace {

struct TAbsent
{
    static constexpr const char* ModuleName = "absent";
    static constexpr const char* ModulePurpose = "Flying";
};

TEST(Module, AMissingOneSaysWhatCannotBeDone)
{
    EXPECT_FALSE(IsModuleInstalled(TAbsent::ModuleName));
    EXPECT_FALSE(LoadModule<TAbsent>());
    EXPECT_EQ(LoadModule<TAbsent>().Problem, "Flying needs the module \"absent\", which isn't installed.");
}

} // namespace
