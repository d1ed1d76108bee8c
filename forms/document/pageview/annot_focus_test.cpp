/*
 * Tries out the taking over of edits and the delayed showing of annotations in an open view. The
 * first test types into a list box and a text field and compares the values before and after; the
 * second moves between two pages and lets the idle calls run by hand.
 */
#include "forms/document/pageview/annot_focus.h"

#include "forms/fields/textedit/testing.h"
#include "forms/util/pdf/held_page.h"

using AnnotFocusTest = FormFillingTest;

TEST_F(AnnotFocusTest, WhatIsBeingEditedIsTakenOver)
{
    showForm({{"fruit", "/FT /Ch /Opt [(1) (2) (3)] /Rect [10 10 110 80] /V (2) /I [1]"},
        {"text", "/FT /Tx"}});
    EXPECT_FALSE(HasFieldFocus(view));
    EXPECT_FALSE(CommitFocusedField(view, "ListBox"_atom));

    const FocusRecord byTab{.origin = FocusRecord::tab};
    PeluView.setFocusAnnot(pageView, widgetOf("fruit"), &byTab);
    // Moves the choice from 2 to 3, but the value stays 2 until the edit is taken over.
    press(downKey);
    EXPECT_FALSE(CommitFocusedField(view, "Tx"_atom)) << "another type of field";
    EXPECT_EQ(valueOf("fruit"), "2");
    EXPECT_TRUE(HasFieldFocus(view));
    EXPECT_TRUE(CommitFocusedField(view, "ListBox"_atom));
    EXPECT_EQ(valueOf("fruit"), "3");
    // Goes back from 3 to 2, which only works if the list box still takes keys after the commit.
    press(upKey);
    leave();
    EXPECT_EQ(valueOf("fruit"), "2") << "the field has kept the focus";

    click("text");
    type(u"abc");
    // The focus is in a text field, so its text is taken over by the loss of the focus.
    CommitFocusedListBox(view);
    EXPECT_EQ(valueOf("text"), "abc");
}

using ShowAnnotTest = pellumo::PluginTest;

TEST_F(ShowAnnotTest, AnAnnotationComesIntoViewOnceTheHostIsIdle)
{
    const ViewDoc view = open("resources/test-forms/plain.pdf");
    const PDDoc document = PeluView.getPDFDocument(view);
    const PageView pageView = PeluView.getPageView(view);
    PDModel.releasePage(PDModel.createPage(
        document, -1, {0, fixedOne, fixedOne, 0})); // the fields are on the next one
    const HeldPage page = HeldPage::own(PDModel.acquirePage(document, 1));
    PeluView.setPageViewPageNum(pageView, 0);

    // Cancelled before the host is idle, so page 0 stays in view.
    ScheduleShowAnnot(view, PDModel.getPageAnnot(page.get(), 0));
    CancelShowAnnot(view);
    pellumo::view::runIdle();
    EXPECT_EQ(PeluView.getCurrentPageNum(pageView), 0);
    // The second request replaces the first. Both annotations are on page 1.
    for (int i = 0; i < 2; ++i)
        ScheduleShowAnnot(view, PDModel.getPageAnnot(page.get(), i));
    pellumo::view::runIdle();
    EXPECT_EQ(PeluView.getCurrentPageNum(pageView), 1);
}
