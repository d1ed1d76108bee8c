#include "forms/host/tables/atoms.h"
#include "forms/host/values/host_memory.h"
#include "forms/util/strings/bounded_string.h"
#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/amount_marks.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

namespace {

using namespace std::string_literals;

using StringsTest = pellumo::HostTest;

// "AB" behind the mark; the literal's own terminator completes the zero unit.
constexpr char markedAB[] = "\xFE\xFF\0A\0B\0";

std::vector<std::wstring> reports;
void report(const wchar_t* message, const wchar_t* routine, int, int, int)
{
    reports.push_back(std::wstring(routine) + L": " + message);
}

}

TEST_F(StringsTest, AtomsAreInternedOnce)
{
    CachedAtom record{"Kids"};
    EXPECT_EQ(record.atom, Atom::none);
    EXPECT_EQ(Atom(record), Core.atomFromString("Kids"));
    EXPECT_EQ("Kids"_atom, record.atom);
    EXPECT_NE("Kid"_atom, "Kids"_atom);
}

TEST_F(StringsTest, MarkedStringsAreReadByUnits)
{
    EXPECT_EQ(StringLength(markedAB), 6u);
    EXPECT_EQ(StringLength("abc"), 3u);
    EXPECT_EQ(StringLength(nullptr), 0u);
    EXPECT_EQ(FindChar(markedAB, 'B'), markedAB + 4);
    EXPECT_EQ(FindChar(markedAB, 0x4100), nullptr);
    EXPECT_EQ(FindChar("xA", 0x141), nullptr);

    const HostMemory<char> copy(DupString(markedAB));
    EXPECT_TRUE(StringsEqual(copy.get(), markedAB));
    EXPECT_LT(CompareStrings(markedAB, "\xFE\xFF\0A\0C\0"), 0);
    EXPECT_EQ(CompareStringsNoCase(markedAB, "\xFE\xFF\0a\0b\0"), 0);
    EXPECT_GT(CompareStrings(markedAB, "AB"), 0) << "one mark alone: bytes";

    EXPECT_EQ(tryHost([] { CompareStrings(nullptr, "a"); }), errBadParameter);
    EXPECT_EQ(tryHost([] { CompareStringsN("a", "a", 0); }), errBadParameter);
}

TEST_F(StringsTest, AppendingConvertsAndCutsBetweenUnits)
{
    char marked[12] = "\xFE\xFF\0A";
    EXPECT_TRUE(AppendStringN(marked, "bc", sizeof marked));
    EXPECT_EQ(fromBigEndian({marked, 10}), u"\uFEFFAbc\0"s.substr(0, 4) + u'\0');
    EXPECT_FALSE(AppendStringN(marked, "de", sizeof marked));
    EXPECT_EQ(UTF16ByteLength(marked), 10u);

    char plain[6] = "x";
    EXPECT_TRUE(AppendStringN(plain, markedAB, sizeof plain));
    EXPECT_STREQ(plain, "xAB");
    EXPECT_FALSE(AppendStringN(plain, "long", sizeof plain));
    EXPECT_STREQ(plain, "xABlo");
}

TEST_F(StringsTest, SpacesAreTrimmedInBothForms)
{
    char plain[] = " \ta b\r ";
    EXPECT_TRUE(TrimSpaces(plain));
    EXPECT_STREQ(plain, "a b");
    char marked[] = "\xFE\xFF\x30\0\0A\0 \0";
    EXPECT_TRUE(TrimSpaces(marked));
    EXPECT_EQ(fromBigEndian({marked, 6}), u"\uFEFFA"s + u'\0');
    char blank[] = "  ";
    EXPECT_FALSE(TrimSpaces(blank));

    std::u16string text = u"\uFEFF \u3000a b";
    EXPECT_TRUE(RemoveSpacesUTF16(text));
    EXPECT_EQ(text, u"\uFEFFab");
    EXPECT_EQ(FindLastCharUTF16(u"\U0001F600a\U0001F600", U'\U0001F600'), 3u);
}

TEST_F(StringsTest, BoundedRoutinesNeverLeaveTheirBuffer)
{
    reports.clear();
    char text[6] = "ab";
    EXPECT_EQ(ASstrcat_safe(text, sizeof text, "cdefg", report), 0);
    EXPECT_STREQ(text, "abcde");
    EXPECT_EQ(ASstrcat_safe(text, 3, "x", report), -1);
    EXPECT_STREQ(text, "");
    EXPECT_EQ(miUCSStrlen_safe("abcdef", 4, report), 4u);

    char wide[8] = {};
    EXPECT_EQ(miUCSStrcat_safe(wide, sizeof wide, markedAB, report), 0);
    EXPECT_EQ(fromBigEndian({wide, 6}), u"AB"s + u'\0') << "without the mark";
    EXPECT_EQ(miUCSStrcat_safe(wide, sizeof wide, markedAB, report), -1) << "no mark to append to";
    EXPECT_THAT(reports,
        ::testing::ElementsAre(L"ASstrcat_safe: Destination too small",
            L"ASstrcat_safe: Destination not null terminated",
            L"ASstrnlen_safe: String greater than maxSize", L"miUCSStrcat_safe: Bad parameter"));
}

TEST_F(StringsTest, BoundedCopiesAreCutAndTerminated)
{
    reports.clear();
    char text[5];
    EXPECT_EQ(miUCSStrcpy_safe(text, 4, "abc", report), 0);
    EXPECT_EQ(miUCSStrcpy_safe(text, 3, "abc", report), 0);
    EXPECT_STREQ(text, "ab");
    EXPECT_EQ(miUCSStrcpy_safe(text, 5, markedAB, report), 0);
    EXPECT_EQ(fromBigEndian({text, 4}), u"\uFEFF"s + u'\0');
    EXPECT_EQ(ASstrncpy_safe(text, 5, "abc", 2, report), 0);
    EXPECT_STREQ(text, "ab");
    EXPECT_EQ(ASstrncpy_safe(text, 2, "abc", 2, report), 0);
    EXPECT_STREQ(text, "a");
    EXPECT_EQ(ASstrncpy_safe(text, 5, nullptr, 2, report), -1);
    EXPECT_THAT(reports,
        ::testing::ElementsAre(L"ASstrcpy_safe: Destination too small",
            L"miUCSStrcpy_safe: Destination too small", L"ASstrncpy_safe: Destination too small",
            L"ASstrcpy_safe: Bad parameter"));
}

TEST_F(StringsTest, NumbersAreWrittenInAnyRadix)
{
    const auto write = [](std::int64_t value, int radix, std::size_t size) {
        char buffer[70] = "unchanged";
        const int result = AS_xtox_safe(value, buffer, size, radix, value < 0);
        return std::to_string(result) + " " + buffer;
    };
    EXPECT_EQ(write(0, 10, 2), "0 0");
    EXPECT_EQ(write(255, 16, 4), "0 ff");
    EXPECT_EQ(write(-7, 10, 3), "0 -7");
    EXPECT_EQ(write((std::int64_t{1} << 40) + 1, 10, 34), "0 1099511627777");
    EXPECT_EQ(write(INT64_MIN, 2, 70), "0 -1" + std::string(63, '0'));
    EXPECT_EQ(write(10, 10, 2), "-1 ");
    EXPECT_EQ(write(5, 10, 2), "-1 ");
    EXPECT_EQ(write(5, 37, 34), "-1 unchanged");
    EXPECT_EQ(IntToStringUpper(-255, 16), "-FF");
}

TEST_F(StringsTest, DoublesBecomeTheNearestIntegerThereIs)
{
    EXPECT_EQ(RoundToInt(2.5), 2);
    EXPECT_EQ(RoundToInt(2.6), 3);
    EXPECT_EQ(RoundToInt(-2.6), -3);
    EXPECT_EQ(FloorToInt(-0.5), -1);
    EXPECT_EQ(CeilToInt(1e300), INT32_MAX);
    EXPECT_EQ(ParseInt(" -12x"), -12);
    EXPECT_EQ(ParseInt("99999999999999999999"), INT32_MAX);
}

TEST_F(StringsTest, TokensLieBetweenDelimiters)
{
    char text[] = "a, b,,c";
    char* rest = nullptr;
    std::vector<std::string> tokens;
    for (char* s = text; char* token = ASstrtok_safe(s, ", ", rest, sizeof text); s = nullptr)
        tokens.push_back(token);
    EXPECT_THAT(tokens, ::testing::ElementsAre("a", "b", "c"));
}

TEST_F(StringsTest, HostMemoryIsRefusedBeyondFourGigabytes)
{
    EXPECT_EQ(AllocZeroed(1 << 20, 1 << 20), nullptr);
    EXPECT_EQ(tryHost([] { AllocZeroedOrRaise(SIZE_MAX, 2); }), errOutOfMemory);
    const HostMemory<char> grown(static_cast<char*>(ReallocOrRaise(nullptr, 4)));
    EXPECT_EQ(grown.get()[3], 0);
}

TEST(AmountMarks, TellWhichOneStandsBeforeDecimals)
{
    for (const auto& [text, marks] : std::initializer_list<std::pair<const char*, const char*>>{
             {"1,250.00", "."},
             {"-1.250,50 \u20AC", ","},
             {"1.250.000", ","},
             {"1 250,5", ","},
             {"0.300", "."},
             {"1250,000", ","},
             {"12.50", "."},
             {"1.250", "? ."},
             {"1.250,\u2013 \u20AC", ","},
             {"1.250-", "? ."},
             {"$2,000", "? ,"},
             {"2000", ""},
             {"11.10.2029", ""},
             {"1.5 x 2,5", ""},
             {"n/a.", ""},
         }) {
        const auto [decimal, open] = FindAmountMarks(text);
        EXPECT_EQ(open ? "? "s + open : decimal ? std::string(1, decimal) : "", marks) << text;
    }
}
