/*
 * Checks that the "Forms" table is found at version 0x10002 but not at 0x10003, and that a
 * one-page document survives a click on its page.
 */
#include "pellumo/testing/plugin_test.h"

namespace pellumo {
namespace {

using PluginLoadTest = PluginTest;

TEST_F(PluginLoadTest, ThePlugInRunsOnThisHostAndSeesItsDocuments)
{
    EXPECT_TRUE(findTable("Forms", 0x10002));
    EXPECT_FALSE(findTable("Forms", 0x10003)) << "newer than what it serves";
    ViewDoc document = open("resources/sample.pdf");
    EXPECT_EQ(PDModel.getPageCount(PeluView.getPDFDocument(document)), 1);
    view::click(view::getPageView(document), 300, 300);
    EXPECT_FALSE(PeluView.isViewDocDead(document));
}

}
}
