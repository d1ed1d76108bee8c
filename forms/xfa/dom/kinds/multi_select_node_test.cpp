/*
 * Checks how a multi-select value kept as XML is read as lines of text and written back from them.
 * The same field is loaded twice, so that two designs can get their values separately and then be
 * compared.
 */
#include "forms/xfa/dom/kinds/multi_select_node.h"

#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/template/testing.h"
#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>

using namespace XFATesting;

using MultiSelectNode = pellumo::HostTest;

TEST_F(MultiSelectNode, NewValuesKeepTheNameOfIndentedOnesAndTheirCaseCounts)
{
    const std::string field = "<field name='f'><ui><choiceList open='multiSelect'/></ui>"
                              "<value><exData contentType='text/xml'><f xmlns=''>\n"
                              "  <item>a</item>\n  <item>b</item>\n</f></exData></value></field>";
    const Design design(field), other(field);
    const auto listOf = [](const Design& from) {
        return castObject<XFAXMLMultiSelectNodeImpl>(from.at("f.value.#exData").getFirstChild());
    };
    ASSERT_TRUE(listOf(design));
    EXPECT_EQ(listOf(design)->getValueText().view(), "a\nb");

    // The empty line and the last line feed make no items. The new elements are still called
    // "item", with no white space between them.
    listOf(design)->setValueText("x\n\ny\n");
    EXPECT_THAT(design.save(), testing::HasSubstr("<item>x</item><item>y</item></f>"));
    listOf(other)->setValueText("x\ny");
    EXPECT_TRUE(CompareXFANodes(&design.field(), &other.field()));
    // A single letter in another case makes the fields differ.
    listOf(other)->setValueText("x\nY");
    EXPECT_FALSE(CompareXFANodes(&design.field(), &other.field()));
}
