/*
 * Checks the os functions against the real system: temporary folders, child processes, mapped
 * memory and actual processor time. Tests that save files work in folders of their own, made by
 * mkdtemp and removed at the end. Some change what the whole process shares, such as its
 * environment, its descriptor limit, its user or a callback. Where such a change would disturb
 * later tests, as with the limit, the user or a callback that refers to local variables, it is
 * taken back before the test ends.
 */
#include "system/applications.h"
#include "system/bundle.h"
#include "system/clock.h"
#include "system/evaluation_time.h"
#include "system/folders.h"
#include "system/locale.h"
#include "system/network.h"
#include "system/replacement.h"
#include "system/save_lock.h"
#include "system/time_guard.h"
#include "system/user_cancel.h"
#include "system/volumes.h"
#include "system/work_limit.h"

#include <gmock/gmock.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fstream>
#include <list>
#include <memory>
#include <new>
#include <vector>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace fs = std::filesystem;

// Only its address matters: it is code of the test program itself, where os::now belongs to the
// library.
static int theAnswer()
{
    return 42;
}

TEST(Applications, GetTheirArgumentAndLiveOnTheirOwn)
{
    // mkdtemp writes the final name over the X's, so it needs a string that can be changed.
    std::string name = fs::temp_directory_path() / "pellumo-app-XXXXXX";
    const fs::path folder = mkdtemp(name.data()), app = folder / "Some Forms.app";
    fs::create_directory(app);
    // The folder has no program in it yet, so there is nothing to launch.
    EXPECT_FALSE(os::launchApplication(app, ""));
    // The script writes the number of its arguments and the first of them. Renaming the finished
    // file keeps the loop below from reading a half-written one.
    std::ofstream{app / "Some Forms"} << "#!/bin/sh\necho \"$#$1\" > \"$0.part\"\n"
                                         "mv \"$0.part\" \"$0.out\"\n";
    fs::permissions(app / "Some Forms", fs::perms::owner_all);
    EXPECT_TRUE(os::launchApplication(app, "a b.pdf"));
    // The launch doesn't wait for the program, so this does: 1000 times 10 ms, or ten seconds at
    // most.
    for (int tries = 0; !fs::exists(app / "Some Forms.out") && tries < 1000; ++tries)
        usleep(10'000);
    std::string told;
    std::getline(std::ifstream{app / "Some Forms.out"}, told);
    // One argument, "1", and then its text: the blank must not have split it in two.
    EXPECT_EQ(told, "1a b.pdf");
    fs::remove_all(folder);
}

TEST(Bundle, FindsItsResourcesFromWhereItsCodeLies)
{
    const fs::path start = fs::current_path();
    // From here a path relative to the current folder would lead nowhere, so the bundle must be
    // found by other means.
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
    // The same pointer, not just the same text: a second search must give the string that is
    // already there.
    EXPECT_EQ(os::findResource(program, "sample.pdf"), sample);
    EXPECT_EQ(os::findResource(program, "no such file"), nullptr);
    EXPECT_EQ(os::findResource(program, "test-forms"), nullptr) << "a folder";

    EXPECT_EQ(os::bundleOfResourceMap(os::openResourceMap(program)), &program);
    EXPECT_EQ(os::bundleOfResourceMap(0), nullptr);
    EXPECT_EQ(os::bundleOfResourceMap(0xFFFFFFFF), nullptr);
}

TEST(Environment, TellsFoldersAndLocale)
{
    // The XDG rules want a relative path ignored, so the usual place under the home folder is
    // expected.
    setenv("XDG_CACHE_HOME", "relative", 1);
    EXPECT_EQ(os::cachesFolder(), os::homeFolder() / ".cache");
    setenv("XDG_CACHE_HOME", "/elsewhere", 1);
    EXPECT_EQ(os::cachesFolder(), "/elsewhere");

    // The encoding after "." and the variant after "@" go away, "C" becomes American English, and
    // a language without a country stays as it is.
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
    // As long as no mounter is set, the answer is EOPNOTSUPP.
    EXPECT_NE(os::mountServerVolume("smb://server/share"), 0);
}

TEST(Network, NamesOnlyHostsThatThereAre)
{
    EXPECT_NE(os::canonicalHostName("localhost"), "");
    // Names under ".invalid" are reserved and never resolve.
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
    // Nothing was requested yet. After one request the first question gets true and clears it, so
    // the second gets false.
    EXPECT_FALSE(os::checkUserCancel());
    os::requestUserCancel();
    EXPECT_TRUE(os::checkUserCancel());
    EXPECT_FALSE(os::checkUserCancel());
}

TEST(WorkLimit, CountsWhatFormerOnesHaveLeftInMemory)
{
    constexpr std::size_t piece = std::size_t{64} << 20;
    const int file = ::memfd_create("pieces", 0);
    ASSERT_EQ(::ftruncate(file, piece), 0);
    std::vector<void*> pieces; // the same memory each time, which counts as often
    const auto grow = [&](int count) {
        // MAP_POPULATE maps the pages at once; otherwise they would count as resident only after
        // being touched.
        while (count-- > 0)
            pieces.push_back(::mmap(nullptr, piece, PROT_READ, MAP_SHARED | MAP_POPULATE, file, 0));
    };
    {
        const os::WorkLimit first;
        // 14 pieces of 64 MiB are 896 MiB, which stay mapped after the first limit has ended.
        grow(14);
        os::countAllocation(piece);
    }
    // Under this limit 6 pieces are counted and 10 mapped, 1 GiB together. With 5 more, 320 MiB,
    // it must throw, while the third limit below begins anew and lets one piece through.
    const os::WorkLimit second;
    os::countAllocation(6 * piece);
    grow(10);
    EXPECT_THROW(os::countAllocation(5 * piece), std::bad_alloc);
    const os::WorkLimit third;
    os::countAllocation(piece); // the form can still be saved
    EXPECT_FALSE(third.isPassed());
    for (void* each : pieces)
        ::munmap(each, piece);
    ::close(file);
}

TEST(WorkLimit, GrowsWithTheFilesThatWereRead)
{
    constexpr std::size_t gigabyte = std::size_t{1} << 30;
    os::countAllocation(2 * gigabyte); // without a limit
    // The inner limit takes half a gigabyte, and 2 more are too many for it. That must not pass
    // the outer one, which goes on with its own count.
    os::WorkLimit outer;
    {
        os::WorkLimit inner;
        os::countAllocation(gigabyte / 2);
        EXPECT_FALSE(inner.isPassed());
        EXPECT_THROW(os::countAllocation(2 * gigabyte), std::bad_alloc);
        EXPECT_TRUE(inner.isPassed());
    }
    EXPECT_FALSE(outer.isPassed());
    // Larger files allow for more memory: with 25 MB read, 1.5 GiB go through but 2 more don't;
    // with another 1,000 MB, 4 more do.
    os::noteFileSize(25'000'000);
    os::countAllocation(gigabyte * 3 / 2);
    EXPECT_FALSE(outer.isPassed());
    EXPECT_THROW(os::countAllocation(2 * gigabyte), std::bad_alloc) << "most of it may be unused";
    os::noteFileSize(1'000'000'000);
    os::countAllocation(4 * gigabyte);
}

TEST(WorkLimit, EndsWhatTakesTooLong)
{
    constexpr std::size_t untilNextLook = std::size_t{32} << 20;
    // Its time was over before it began, so the test needn't wait.
    os::WorkLimit outer{std::chrono::hours{-1000}};
    {
        os::WorkLimit inner;
        // The inner limit has time left, but the outer one has none, and that is enough to throw.
        // Only the outer one counts as passed.
        EXPECT_THROW(os::countAllocation(untilNextLook), std::bad_alloc);
        EXPECT_FALSE(inner.isPassed());
    }
    EXPECT_TRUE(outer.isPassed() && outer.isTimeUp());
    os::countAllocation(untilNextLook); // by whoever cleans up
}

TEST(TimeGuard, EndsWhatTakesTooLong)
{
    static std::atomic<int> timesEnded = 0;
    // In the program this has to end the process; here it only counts, so that the test can go on.
    // It must be set before the first TimeGuard, which starts no watching thread without it.
    os::TimeGuard::whenUp = [] { ++timesEnded; };
    // Spins rather than sleeps, because the guard measures processor time, which stands still in a
    // sleeping thread. `longest` is by the wall clock, so that a failure can't hang the test.
    const auto workUntilEnded = [](int times, std::chrono::seconds longest) {
        const auto end = std::chrono::steady_clock::now() + longest;
        while (timesEnded < times && std::chrono::steady_clock::now() < end) { }
    };
    const os::TimeGuard word{std::chrono::hours{1}};
    {
        const os::TimeGuard part{std::chrono::seconds{0}};
        os::WorkLimit outer;
        {
            const os::WorkLimit limit;
            constexpr std::size_t untilNextLook = std::size_t{32} << 20;
            // The guard tells of its end only once, so the first count throws and the next one
            // goes through.
            EXPECT_THROW(os::countAllocation(untilNextLook), std::bad_alloc);
            os::countAllocation(untilNextLook); // by whoever cleans up
        }
        EXPECT_TRUE(outer.isTimeUp());
        // The watching thread leaves five more seconds of processor time for cleaning up, which
        // this loop has to use.
        workUntilEnded(1, std::chrono::minutes{1});
        EXPECT_EQ(timesEnded, 1) << "what never takes memory";
    }
    // The inner guard has given back the rest of the hour, so one more second must not end
    // anything.
    workUntilEnded(2, std::chrono::seconds{1});
    EXPECT_EQ(timesEnded, 1) << "the time of a part is not that of the whole";
}

class ReplacementTest : public testing::Test {
protected:
    ReplacementTest()
    {
        std::string name = fs::temp_directory_path() / "pellumo-replacement-XXXXXX";
        folder = ::mkdtemp(name.data());
        target = folder / "form.pdf";
        std::ofstream{target} << "old";
    }
    ~ReplacementTest() override { fs::remove_all(folder); }

    std::string content() const
    {
        std::ifstream file{target};
        return {std::istreambuf_iterator<char>{file}, {}};
    }

    fs::path folder, target;
};

TEST_F(ReplacementTest, OfANewFileTakesItsPlaceAsWell)
{
    // The inner ones replace the outer one's unfinished file. The outer commit must then move what
    // lies at its path now, "new", and not the file that it created itself.
    const auto outer = os::Replacement::begin(target);
    ASSERT_TRUE(outer);
    for (const char* text : {"first", "new"}) {
        const auto inner = os::Replacement::begin(outer->path());
        ASSERT_TRUE(inner && inner->append(text) && inner->commit());
    }
    EXPECT_EQ(content(), "old");
    EXPECT_TRUE(outer->commit());
    EXPECT_EQ(content(), "new");
}

TEST_F(ReplacementTest, KeepsWhatOthersHavePutThereMeanwhile)
{
    for (const std::string text : {"another's", "his"}) { // as long as ours, in the same second
        // Ten milliseconds back, so that the write below changes the time even where file times
        // advance in coarse steps. "his" has three bytes like the text before it, so the size
        // gives nothing away.
        fs::last_write_time(target, fs::last_write_time(target) - std::chrono::milliseconds{10});
        const auto file = os::Replacement::begin(target);
        ASSERT_TRUE(file && file->append("new"));
        std::ofstream{target} << text;
        EXPECT_FALSE(file->commit());
        EXPECT_EQ(errno, ESTALE);
        EXPECT_EQ(content(), text);
        // From here the other's file is what may be replaced, so the same commit now succeeds.
        file->acceptTarget();
        EXPECT_TRUE(file->commit());
        EXPECT_EQ(content(), "new");
    }
}

TEST_F(ReplacementTest, MoreCanWaitThanMayBeOpenAtOnce)
{
    // 200 locks and 200 replacements wait together, where only 64 descriptors may be open.
    constexpr int count = 200;
    rlimit usual;
    ::getrlimit(RLIMIT_NOFILE, &usual);
    // Only the soft limit goes down. A lowered hard limit could not be raised again without
    // special rights.
    const rlimit few{64, usual.rlim_max};
    ::setrlimit(RLIMIT_NOFILE, &few);
    {
        std::list<os::SaveLock> locks;
        std::vector<std::unique_ptr<os::Replacement>> files;
        for (int i = 0; i < count; ++i) {
            const fs::path place = folder / std::to_string(i);
            locks.emplace_back(place).setAside();
            files.push_back(os::Replacement::begin(place));
            ASSERT_TRUE(locks.back() && files.back() && files.back()->append("new")) << i;
            files.back()->setAside();
        }
        // One at a time is resumed, finished and let go, so its descriptor is free for the next.
        for (int i = 0; i < count; ++i) {
            ASSERT_TRUE(files[i]->resume() && files[i]->append("er"));
            EXPECT_TRUE(files[i]->commit());
            files[i].reset();
        }
    }
    ::setrlimit(RLIMIT_NOFILE, &usual);
    for (int i = 0; i < count; ++i)
        EXPECT_EQ(fs::file_size(folder / std::to_string(i)), std::strlen("newer"));
    // The 200 files and form.pdf: neither locks nor unfinished copies may be left.
    EXPECT_EQ(std::distance(fs::directory_iterator{folder}, fs::directory_iterator{}), count + 1);
}

TEST_F(ReplacementTest, RefusesWhatIsWriteProtected)
{
    // Everybody may write to the folder, so a refusal can only come from the file's own rights.
    fs::permissions(folder, fs::perms::all);
    fs::permissions(target, fs::perms::owner_read);
    const uid_t user = ::geteuid();
    constexpr uid_t nobody = 65534;
    // Root may write to protected files, so the test acts as another user meanwhile. errno is kept
    // before the way back can change it, and that comes before the checks, so that the folder can
    // be removed.
    if (user == 0)
        ASSERT_EQ(::seteuid(nobody), 0);
    const auto file = os::Replacement::begin(target);
    const int error = errno;
    if (user == 0)
        ASSERT_EQ(::seteuid(user), 0);
    EXPECT_FALSE(file);
    EXPECT_EQ(error, EACCES);
}

TEST_F(ReplacementTest, KeepsTheAccessList)
{
    // The owner, one more user and the mask may read and write; the group and others nothing.
    struct Entry {
        std::uint16_t tag, rights;
        std::uint32_t id;
    };
    constexpr std::uint32_t version = 2, none = ~0U;
    struct {
        std::uint32_t head = version;
        Entry entries[5]
            = {{1, 6, none}, {2, 6, 12345}, {4, 0, none}, {16, 6, none}, {32, 0, none}};
    } const list;
    constexpr const char* name = "system.posix_acl_access";
    if (::setxattr(target.c_str(), name, &list, sizeof list, 0) != 0)
        GTEST_SKIP() << "the file system has no access lists";
    const auto file = os::Replacement::begin(target);
    ASSERT_TRUE(file && file->append("new") && file->commit());
    std::string kept(sizeof list, '\0');
    // A longer list would not fit and give -1, so this also notices added entries.
    EXPECT_EQ(::getxattr(target.c_str(), name, kept.data(), kept.size()), sizeof list);
    EXPECT_EQ(kept, std::string(reinterpret_cast<const char*>(&list), sizeof list));
    EXPECT_EQ(content(), "new");
}

TEST_F(ReplacementTest, RemovesWhatKilledRunsHaveLeft)
{
    // The first two names have the form of an unfinished copy, the third doesn't and must be left
    // alone.
    const fs::path left = folder / ".pellumo-0123456789abcdef01234567",
                   used = folder / ".pellumo-0123456789abcdef01234568",
                   other = folder / ".pellumo-x";
    for (const fs::path& path : {left, used, other})
        std::ofstream{path} << "copy";
    // flock belongs to the open file and not to the process, so this lock also shows to a
    // Replacement in the same process, which must then spare the copy.
    const int worker = ::open(used.c_str(), O_RDONLY | O_CLOEXEC);
    ASSERT_EQ(::flock(worker, LOCK_EX), 0);
    EXPECT_TRUE(os::Replacement::begin(target));
    ::close(worker);
    EXPECT_FALSE(fs::exists(left));
    EXPECT_TRUE(fs::exists(used) && fs::exists(other));
}

TEST(SaveLock, OneProcessHasItAtATimeAndNoneAfterItsEnd)
{
    std::string name = fs::temp_directory_path() / "pellumo-lock-XXXXXX";
    const fs::path folder = mkdtemp(name.data()), file = folder / "shared.pdf";
    // The child is killed rather than ended, so no destructor runs and nothing of the parent's
    // test goes on in it.
    const auto inProcess = [](auto work) {
        const pid_t child = ::fork();
        if (child == 0) {
            work();
            ::kill(::getpid(), SIGKILL);
        }
        return child;
    };
    const auto readCount = [&] {
        int count = 0;
        std::ifstream{file} >> count;
        return count;
    };
    constexpr int processes = 6, rounds = 20;
    for (int i = 0; i < processes; ++i)
        inProcess([&] {
            for (int round = 0; round < rounds; ++round) {
                // The second lock on the same file must not wait for the first, which its own
                // process holds.
                const os::SaveLock lock{file}, again{file};
                // Reading and writing are separate steps: if two processes were between them at
                // once, a count would be lost and the sum fall short of 6 times 20, or 120.
                const int count = readCount();
                std::ofstream{file} << count + 1;
            }
            // Never deleted, so each process dies while holding the lock, and the others have to
            // get past that.
            new os::SaveLock{file}; // it is killed with that
        });
    for (int i = 0; i < processes; ++i)
        ::wait(nullptr);
    EXPECT_TRUE(os::SaveLock{file});
    EXPECT_EQ(readCount(), processes * rounds);
    EXPECT_EQ(std::distance(fs::directory_iterator{folder}, fs::directory_iterator{}), 1);
    EXPECT_TRUE(os::SaveLock{"/proc/version"}) << "where nothing can be saved";
    fs::remove_all(folder);
}

TEST(SaveLock, NobodyWaitsForWhoCantHaveIt)
{
    std::string name = fs::temp_directory_path() / "pellumo-lock-XXXXXX";
    const fs::path folder = mkdtemp(name.data()), file = folder / "shared.pdf";
    fs::path place;
    std::string system, machine, person;
    {
        const os::SaveLock lock{file};
        EXPECT_TRUE(os::SaveLock::isHeldHere(file));
        // shared.pdf was never written, so the only entry in the folder is the lock's own file.
        place = *fs::directory_iterator{folder};
        std::ifstream own{place};
        std::getline(own, system) && std::getline(own, machine) && std::getline(own, person);
    }
    EXPECT_FALSE(os::SaveLock::isHeldHere(file));
    static std::string told;
    os::SaveLock::whenWaiting() = [&](const fs::path&, const std::string& owner) {
        told += owner;
        fs::remove(place); // as its owner does, when he has saved
    };
    // The map goes through these sorted by their text, which does no harm, as each starts with a
    // new file and an empty `told`. What this machine has left is taken over silently; only the
    // owner on another machine is waited for and named.
    for (const auto& [left, waitsFor] : std::map<std::string, std::string>{
             {"", ""}, // killed before he could say who he is
             {system + '\n' + machine + '\n' + person + '\n', ""},
             {"before it went down\n" + machine + '\n' + person + '\n', ""},
             {"another\nanother\nJane on files\n", "Jane on files"},
         }) {
        told.clear();
        std::ofstream{place} << left;
        EXPECT_TRUE(os::SaveLock{file});
        EXPECT_EQ(told, waitsFor) << left;
    }
    told.clear();
    std::ofstream{place} << "another\nanother\nJane on files\n";
    fs::last_write_time(place, fs::file_time_type::clock::now() - std::chrono::hours{48});
    EXPECT_TRUE(os::SaveLock{file});
    EXPECT_EQ(told, "") << "her machine went down days ago";
    // The callback refers to `place`, which ends with this test.
    os::SaveLock::whenWaiting() = nullptr;
    fs::remove_all(folder);
}

TEST(EvaluationTime, IsUpAsLongAsWhatNeedsItIsToEnd)
{
    static bool ends;
    // Set apart from the declaration, which would set it only once if the test is repeated in one
    // run.
    ends = true;
    os::EvaluationTime::endWhen([] { return ends; });
    const auto isUp = [] {
        ::usleep(20'000); // until its clock has ticked
        return os::EvaluationTime::isUp();
    };
    EXPECT_TRUE(isUp());
    ends = false;
    EXPECT_FALSE(isUp());
    os::EvaluationTime::endWhen(nullptr);
}
