/*
 * Checks that the name of a font's encoding loses its steps to parent folders when a kept page is
 * written as a file.
 */
#include "pellumo/graphics/pdf_content.h"

#include "pellumo/cos/testing.h"

#include <gmock/gmock.h>

namespace pellumo::graphics {
namespace {

using testing::HasSubstr;
using testing::Not;

using PaintedFiles = cos::CosTest;

TEST_F(PaintedFiles, HaveEncodingsOfNoOtherFolder)
{
    // In a PDF name #2F is a slash, so this encoding is ../../secret.
    const CosObj page = parse("<</Resources<</Font<</F<</Encoding/..#2F..#2Fsecret>>>>>>>>");
    const std::string file = writeAsFile(*keepPage(page, {0, fixedOne, fixedOne, 0}), 0);
    EXPECT_THAT(file, HasSubstr("#2Fsecret"));
    EXPECT_THAT(file, Not(HasSubstr("..#2F")));
}

}
}
