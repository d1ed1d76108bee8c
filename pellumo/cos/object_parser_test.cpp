/*
 * Checks the parser by writing its result back and comparing text, so lexer, numbers and writer
 * are covered along the way.
 */
#include "pellumo/cos/object_parser.h"

#include "pellumo/cos/testing.h"

#include <utility>

namespace pellumo::cos {
namespace {

class ObjectParserTest : public CosTest { };

TEST_F(ObjectParserTest, ReadsWhatFilesHoldAndWritesItBack)
{
    // Each pair holds the source and what it must be written as. The cases cover references out of
    // range, kept decimals, joined numbers, escapes, null entries and text that breaks off.
    for (const auto& [source, written] : std::initializer_list<std::pair<std::string, std::string>>{
             {"[1 -2 +3 4294967296 0 R 7 0 R 7 1 R]", "[1 -2 3 null 7 0 R 7 1 R]"},
             {"[1.0 -.5 4. 0.00010 123456789012.5 99999999999]",
                 "[1.0 -0.5 4.0 0.00010 123456789012.5 99999999999]"},
             {"[--5 1.5-3 true false null nonsense]", "[-5 1.5 true false null null]"},
             {"(a(b)\\)\\\\ \\101\\7x\\n\\\r\nz\r\n\r)", "(a\\(b\\)\\)\\\\ A\7x\nz\n\n)"},
             {"(\\r)", "(\\r)"},
             {"< 48 6 5 6>", "<486560>"},
             {"/A#20b#2F#00c", "/A#20b#2F#2300c"},
             {"<</A 1/B<</C[]>>/A 2 % a comment >>\n/D null>>", "<</A 2/B <</C []>>>>"},
             {"<</A(unended", "<</A (unended)>>"},
             {"<</A[1 2 endobj 5 0 obj", "<</A [1 2]>>"},
             {"<</A 1 stray/B 2>>", "<</A 1/B 2>>"},
             {"]", "null"},
             {"", "null"},
         })
        EXPECT_EQ(text(parse(source)), written) << source;
}

TEST_F(ObjectParserTest, StopsAtAbsurdNesting)
{
    const auto opened = [&](std::size_t brackets) {
        const std::string written = text(parse(std::string(brackets, '[')));
        // The leading brackets in the output tell how many arrays were really opened.
        return written.find_first_not_of('[');
    };
    EXPECT_EQ(opened(400), 400u);
    // The brackets beyond the limit become nulls in the innermost array, so the depth stays
    // bounded however long the input is.
    EXPECT_LE(opened(100'000), 500u);
}

}
}
