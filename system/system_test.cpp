#include "system/bundle.h"
#include "system/clock.h"
#include "system/folders.h"
#include "system/locale.h"
#include "system/memory_limit.h"
#include "system/network.h"
#include "system/user_cancel.h"
#include "system/volumes.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <ctime>
#include <fstream>
#include <new>

namespace fs = std::filesystem;

static int theAnswer()
{
    return 42;
}

TEST(Bundle, FindsItsResourcesFromWhereItsCodeLies)
{
    const fs::path start = fs::current_path();
    fs::current_path("/");
    const os::Bundle& program = os::mainBundle();
    EXPECT_TRUE(fs::exists(program.resources / "sample.pdf")) << program.resources;
    const os::Bundle& module = os::bundleOf(reinterpret_cast<void*>(&os::now));
    EXPECT_EQ(module.identifier, "libpellumo_system");
    EXPECT_EQ(module.resources, program.resources);
    EXPECT_EQ(&os::bundleOf(reinterpret_cast<void*>(&theAnswer)), &program);
    fs::current_path(start);

    const std::string* sample = os::findResource(program, "sample.pdf");
    ASSERT_NE(sample, nullptr);
    EXPECT_EQ(sample->substr(0, 5), "%PDF-");
    EXPECT_EQ(os::findResource(program, "sample.pdf"), sample);
    EXPECT_EQ(os::findResource(program, "no such file"), nullptr);
    EXPECT_EQ(os::findResource(program, "test-forms"), nullptr) << "a folder";

    EXPECT_EQ(os::bundleOfResourceMap(os::openResourceMap(program)), &program);
    EXPECT_EQ(os::bundleOfResourceMap(0), nullptr);
    EXPECT_EQ(os::bundleOfResourceMap(0xFFFFFFFF), nullptr);
}

TEST(Environment, TellsFoldersAndLocale)
{
    setenv("XDG_CACHE_HOME", "relative", 1);
    EXPECT_EQ(os::cachesFolder(), os::homeFolder() / ".cache");
    setenv("XDG_CACHE_HOME", "/elsewhere", 1);
    EXPECT_EQ(os::cachesFolder(), "/elsewhere");

    for (auto [value, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{{"ja_JP.UTF-8", "ja_JP"},
            {"de_DE@euro", "de_DE"}, {"C.UTF-8", "en_US"}, {"fr", "fr"}}) {
        setenv("LC_ALL", value, 1);
        EXPECT_EQ(os::userLocale(), expected) << value;
    }
    unsetenv("LC_ALL");
}

TEST(Volumes, ListsTheRoot)
{
    EXPECT_THAT(os::listMounts(), testing::Contains(testing::Field(&os::Mount::folder, "/")));
    EXPECT_NE(os::mountServerVolume("smb://server/share"), 0);
}

TEST(Network, NamesOnlyHostsThatThereAre)
{
    EXPECT_NE(os::canonicalHostName("localhost"), "");
    EXPECT_EQ(os::canonicalHostName("no-such-host.invalid"), "");
    EXPECT_EQ(os::canonicalHostName(""), "");
}

TEST(Clock, StandsStillWhileFrozen)
{
    {
        os::FrozenClock clock{1709249400};
        EXPECT_EQ(os::now(), 1709249400);
    }
    EXPECT_NEAR(os::now(), std::time(nullptr), 2);
}

TEST(UserCancel, AnswersOnce)
{
    EXPECT_FALSE(os::checkUserCancel());
    os::requestUserCancel();
    EXPECT_TRUE(os::checkUserCancel());
    EXPECT_FALSE(os::checkUserCancel());
}

TEST(MemoryLimit, GrowsWithTheFilesThatWereRead)
{
    constexpr std::size_t gigabyte = std::size_t{1} << 30;
    os::countAllocation(2 * gigabyte); // without a limit
    os::MemoryLimit outer;
    {
        os::MemoryLimit inner;
        os::countAllocation(gigabyte / 2);
        EXPECT_FALSE(inner.isPassed());
        EXPECT_THROW(os::countAllocation(2 * gigabyte), std::bad_alloc);
        EXPECT_TRUE(inner.isPassed());
    }
    EXPECT_FALSE(outer.isPassed());
    os::noteFileSize(10'000'000);
    os::countAllocation(2 * gigabyte);
    EXPECT_FALSE(outer.isPassed());
}
