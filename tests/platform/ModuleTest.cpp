#include "platform/Module.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

extern "C" const char SuiteModuleInterfaces[];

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

struct TUpdated
{
    static constexpr const char* ModuleName = "updated";
    static constexpr const char* ModulePurpose = "Reading PDF files";
};

TEST(Module, OneOfAnotherVersionIsNotUsed)
{
    const QDir modules(QCoreApplication::applicationDirPath() + "/modules");
    QFile present(modules.filePath("download.so")), updated(modules.filePath("updated.so"));
    if (!present.open(QIODevice::ReadOnly))
        GTEST_SKIP() << "no module is built";
    QByteArray content = present.readAll();
    const QByteArray ours(&SuiteModuleInterfaces[0]);
    ASSERT_TRUE(content.contains(ours));
    content.replace(ours, QByteArray(ours.size(), 'x'));
    ASSERT_TRUE(updated.open(QIODevice::WriteOnly) && updated.write(content) == content.size());
    updated.close();
    EXPECT_FALSE(LoadModule<TUpdated>());
    EXPECT_TRUE(LoadModule<TUpdated>().Problem.contains("was updated")) << qPrintable(LoadModule<TUpdated>().Problem);
    updated.remove();
}

} // namespace
