/*
 * Exercises the host's service tables as an extension would: function tables, error messages, work
 * done apart, named mutexes, text conversion and search, identifiers, random bytes and event
 * marks. Most tests call through the host's global tables and compare with literal results. The
 * tests of work apart and of mutexes depend on timing or on a second process, and use pipes to fix
 * the order of events.
 */
#include "pellumo/core/errors.h"
#include "pellumo/support/apart.h"
#include "pellumo/support/event_marks.h"
#include "pellumo/support/path_record.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "system/time_guard.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <set>
#include <string>

using ServicesTest = pellumo::HostTest;

TEST_F(ServicesTest, TablesCanBeMadeServedAndHooked)
{
    static const TableRoutine routines[] = {[] {}, [] {}};
    FunctionTableDescription description;
    description.entryCount = 2;
    description.version = 0x10002;
    description.routines = routines;
    // Static because the server below captures nothing and can only reach it that way, and because
    // that server is still registered after the test.
    static HostTable table = PeluSupport.newFunctionTable(nullptr, &description);
    EXPECT_TRUE(PeluSupport.isTableAvailable(table));
    EXPECT_FALSE(PeluSupport.isTableAvailable(nullptr));
    EXPECT_EQ(PeluSupport.getTableVersion(table), 0x10002u);
    // Entries are counted from 1, so the second routine is at index 2.
    EXPECT_EQ(table[2], routines[1]);

    // Refuses versions above the one it has, which is why 0x20000 gets null and 1 gets the table.
    const auto server
        = [](ExtensionID, std::uint32_t version) { return version > 0x10002 ? nullptr : table; };
    EXPECT_TRUE(PeluSupport.registerTableServer("Served", server));
    EXPECT_FALSE(PeluSupport.registerTableServer("Served", server));
    const Atom name = Core.atomFromString("Served");
    EXPECT_EQ(Core.getTable(name, 0x20000), nullptr);
    EXPECT_EQ(Core.getTable(name, 1), table);
    EXPECT_EQ(CoreTool.acquireHostTable(name, 1), table);

    // Only the pointers are compared; if anything called the hook, the test would abort.
    const TableRoutine hook = [] { std::abort(); };
    PeluSupport.replaceTableEntry(table, 1, hook, nullptr, 1);
    EXPECT_EQ(table[1], hook);
    // The replaced routine is found by table, index and hook together, so the same hook at another
    // index gives null.
    EXPECT_EQ(PeluSupport.getReplacedEntry(table, 1, hook), routines[0]);
    EXPECT_EQ(PeluSupport.getReplacedEntry(table, 2, hook), nullptr);

    HostTable empty = PeluSupport.newEmptyFunctionTable(nullptr, 36);
    EXPECT_TRUE(PeluSupport.isTableAvailable(empty));
    EXPECT_EQ(PeluSupport.getTableVersion(empty), 0xFFFFFFFFu);
    // The last valid index is the entry count itself, 36; the next one must raise an error.
    PeluSupport.replaceTableEntry(empty, 36, routines[0], nullptr, 0);
    EXPECT_NE(pellumo::catchError(
                  [&] { PeluSupport.replaceTableEntry(empty, 37, routines[0], nullptr, 0); }),
        0);
}

TEST_F(ServicesTest, ErrorsHaveMessages)
{
    char buffer[16];
    EXPECT_STREQ(
        PeluSupport.getErrorString(errOutOfMemory, buffer, sizeof buffer), "Out of memory.");
    // Four bytes hold three characters and the terminator, so the message is cut rather than
    // refused.
    EXPECT_STREQ(PeluSupport.getErrorString(errOutOfMemory, buffer, 4), "Out");
    EXPECT_EQ(PeluSupport.getErrorString(0x12345, buffer, sizeof buffer), nullptr);

    const std::int32_t code = PeluSupport.registerErrorString(4, "Caf\x8E zu");
    // The same text registered again gets the same code, and another text another one.
    EXPECT_EQ(PeluSupport.registerErrorString(4, "Caf\x8E zu"), code);
    EXPECT_NE(PeluSupport.registerErrorString(4, "Other"), code);
    // The first argument comes back in the top four bits of the code.
    EXPECT_EQ(static_cast<std::uint32_t>(code) >> 28, 4u);
    EXPECT_EQ(pellumo::catchError([&] { Core.raiseError(code); }), code);
    EXPECT_STREQ(PeluSupport.getErrorString(code, buffer, sizeof buffer), "Caf\x8E zu");
    HostText text = ASExtra.newText();
    EXPECT_TRUE(PeluSupport.getErrorText(code, text));
    EXPECT_EQ(pellumo::utf8Of(text), "Café zu");
    // A message may also start with the UTF-8 byte order mark and is then read as UTF-8; the mark
    // is not part of the text.
    EXPECT_TRUE(PeluSupport.getErrorText(
        PeluSupport.registerErrorString(0, "\xEF\xBB\xBF\u7530\u4E2D"), text));
    EXPECT_EQ(pellumo::utf8Of(text), "\u7530\u4E2D");
    EXPECT_FALSE(PeluSupport.getErrorText(0x12345, text));
    ASExtra.destroyText(text);
}

TEST_F(ServicesTest, WorkThatIsDoneApartEndsInTime)
{
    using namespace std::chrono_literals;
    using pellumo::support::runApart;
    const auto errorOf
        = [](std::string (*work)()) { return pellumo::catchError([&] { runApart(10s, work); }); };
    const std::string large(1 << 20, 'a');
    EXPECT_EQ(runApart(10s, [&] { return large; }), large);
    // An error raised in the work comes out of the call with the same code.
    EXPECT_EQ(
        errorOf([]() -> std::string { pellumo::raiseError(errNotSupported); }), errNotSupported);
    // Work that ends its process without giving a result has to be reported as an error and not as
    // an empty text.
    EXPECT_EQ(errorOf([]() -> std::string { std::_Exit(0); }), errGeneral);
    // Volatile, so that the compiler has to read it on each round and cannot assume that the loop
    // ends.
    volatile bool isEndless = true;
    const auto endless = [&] {
        while (isEndless) { }
        return large;
    };
    const os::TimeGuard word;
    const auto whole = os::TimeGuard::timeForPart();
    EXPECT_EQ(runApart(50ms, endless), std::nullopt);
    EXPECT_EQ(runApart(0ms, endless), std::nullopt);
    // The 50 ms spent on the endless work must be taken from the time that is left; 40 ms leaves
    // room for imprecise timing.
    EXPECT_LT(os::TimeGuard::timeForPart(), whole - 40ms);
    std::vector<std::string> parts;
    // The third part is never sent because its argument never finishes. The two before it must
    // still arrive, the empty one included.
    EXPECT_TRUE(pellumo::support::runApartByParts(
        100ms,
        [&](const auto& send) {
            send(large);
            send("");
            send(endless());
        },
        [&](const std::string& part) { parts.push_back(part); }));
    EXPECT_EQ(parts, (std::vector<std::string>{large, ""}));

    // A lock that another thread held when the process began is never free, but is for the next
    // one.
    int mark[2];
    // The single byte makes exactly one attempt hang. Whoever reads it pauses; the next attempt
    // finds the pipe empty, gets an error at once instead of waiting, and returns its text.
    ASSERT_EQ(pipe2(mark, O_NONBLOCK), 0);
    ASSERT_EQ(write(mark[1], "", 1), 1);
    const auto stuckOnce = [&] {
        char byte;
        if (read(mark[0], &byte, 1) == 1)
            pause();
        return large;
    };
    EXPECT_EQ(runApart(10s, stuckOnce), large);
    close(mark[0]);
    close(mark[1]);
}

TEST_F(ServicesTest, MutexesAreSharedByNameAndFreedWithTheirProcess)
{
    const std::string name = "a test/mutex";
    int locked[2];
    ASSERT_EQ(pipe(locked), 0);
    const pid_t other = fork();
    if (other == 0) {
        // The lock must be the same one although the two processes see different runtime folders.
        setenv("XDG_RUNTIME_DIR", "/nowhere", 1); // services have another one, or none
        const char held = CoreTool.tryLockMutex(CoreTool.createMutex(name.c_str()));
        // Tells the parent that the lock was taken, so that the parent does not try it too early.
        // The child then pauses and holds it until it is killed.
        static_cast<void>(!write(locked[1], &held, 1));
        pause();
        _exit(0);
    }
    char held = 0;
    ASSERT_EQ(read(locked[0], &held, 1), 1);
    ASSERT_TRUE(held);

    HostMutex mutex = CoreTool.createMutex(name.c_str());
    ASSERT_TRUE(mutex);
    EXPECT_FALSE(CoreTool.tryLockMutex(mutex));
    kill(other, SIGKILL);
    // Waits until the child is really gone, since its lock is free only then.
    waitpid(other, nullptr, 0);
    EXPECT_TRUE(CoreTool.tryLockMutex(mutex));

    HostMutex second = CoreTool.createMutex(name.c_str());
    EXPECT_TRUE(CoreTool.tryLockMutex(second)) << "the same holder";
    EXPECT_TRUE(CoreTool.unlockMutex(second));
    // The first handle still holds the lock here, yet the second has nothing left to release: each
    // handle can only undo its own locking.
    EXPECT_FALSE(CoreTool.unlockMutex(second));
    CoreTool.destroyMutex(second);
    EXPECT_TRUE(CoreTool.unlockMutex(mutex));
    CoreTool.destroyMutex(mutex);
    EXPECT_EQ(CoreTool.createMutex(""), nullptr);
}

TEST_F(ServicesTest, ConversionsTellWhatDidNotFit)
{
    struct Case {
        std::int32_t encoding;
        std::string_view text;
        std::int32_t size;
        std::string_view bytes;
        std::int32_t status;
    };
    // The texts are big-endian UTF-16. A character that the encoding lacks becomes a question mark
    // and the status lossy. In the fourth case that character is also the one that no longer fits,
    // and lossy is still what is reported.
    for (const Case& c : std::initializer_list<Case>{
             {-10, {"\0A\x20\xAC", 4}, 8, "A\xA0", conversionOk},
             {-10, {"\0A\x4E\x2D", 4}, 8, "A?", conversionLossy},
             {-10, {"\0A\0B\0C", 6}, 2, "AB", conversionBufferTooSmall},
             {-10, {"\0A\0B\x4E\x2D", 6}, 2, "AB", conversionLossy},
             {0, {}, 8, "", conversionOk},
         }) {
        char buffer[8];
        std::int32_t status = -1;
        const auto length = static_cast<std::int32_t>(c.text.size());
        const std::int32_t count = CoreTool.convertFromUnicode(
            c.encoding, c.text.data(), length, buffer, c.size, &status);
        EXPECT_EQ(std::string_view(buffer, static_cast<std::size_t>(count)), c.bytes);
        EXPECT_EQ(status, c.status) << c.bytes;
    }
    // Without a buffer the call returns the number of bytes needed.
    EXPECT_EQ(CoreTool.convertFromUnicode(0, "\0A\0B", 4, nullptr, 0, nullptr), 2);
    char units[2];
    EXPECT_EQ(CoreTool.convertToUnicode(-10, "\x80", 1, units, 2, nullptr), 2);
    EXPECT_EQ(std::string_view(units, 2), "\x20\x22");

    EXPECT_EQ(CoreTool.guessUnicodeEncoding("\x04\x14", 2), 7);
    EXPECT_EQ(PeluScriptInterface.bestEncoding("\0A", 2, 1), 1);
    EXPECT_EQ(PeluScriptInterface.bestEncoding("\x04\x14", 2, 0), 7);
}

TEST_F(ServicesTest, TextsAreSearchedByByteOffsets)
{
    HostText text = CoreTool.newTextFromValue(u"a: b: c");
    HostText colon = ASExtra.newTextFromString(":", 2);
    // Each character takes two bytes, so the colons at characters 1 and 4 are at offsets 2 and 8.
    // A start after the last colon, or far past the end of the text, finds nothing.
    EXPECT_EQ(CoreTool.findUnicode(text, colon, 0), 2);
    EXPECT_EQ(CoreTool.findUnicode(text, colon, 4), 8);
    EXPECT_EQ(CoreTool.findUnicode(text, colon, 10), -1);
    EXPECT_EQ(CoreTool.findUnicode(text, colon, 1000), -1);
    ASExtra.destroyText(colon);
    ASExtra.destroyText(text);
}

TEST_F(ServicesTest, IdentifiersAndRandomBytesDiffer)
{
    std::set<std::string> seen;
    for (int i = 0; i < 100; ++i) {
        UniqueId id;
        PeluSupport.generateUniqueId(&id);
        char* text = PeluSupport.uniqueIdToString(&id);
        EXPECT_EQ(std::string_view{text}.find_first_not_of("0123456789abcdef"), std::string::npos);
        // The insertion fails for an identifier that was already seen.
        EXPECT_TRUE(seen.insert(text).second);
        PeluSupport.freeMemory(text);
    }
    // Zeroed first, so that a part which was never filled would show; that 100 random bytes are
    // all zero is practically impossible.
    char bytes[1000] = {};
    EXPECT_TRUE(CoreTool.generateRandomBytes(bytes, sizeof bytes));
    EXPECT_NE(std::string(bytes + 900, 100), std::string(100, '\0')) << "up to the end";
}

TEST_F(ServicesTest, MarksComeInTheirOrder)
{
    PerformanceTimer.markEvent("StartFormsExtensionInit");
    PerformanceTimer.markEvent("EndFormsExtensionInit");
    const auto& marks = pellumo::eventMarks();
    ASSERT_EQ(marks.size(), 2u);
    EXPECT_EQ(marks[1].name, "EndFormsExtensionInit");
    // Two marks may fall on the same clock reading, so equal times are allowed.
    EXPECT_GE(marks[1].time, marks[0].time);
}
