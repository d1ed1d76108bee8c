#include "forms/pageview/annot_focus.h"

#include "forms/ui/textedit/testing.h"

using AnnotFocusTest = FormFillingTest;

TEST_F(AnnotFocusTest, WhatIsBeingEditedIsTakenOver)
{
    showForm({{"fruit", "/FT /Ch /Opt [(1) (2) (3)] /Rect [10 10 110 80] /V (2) /I [1]"},
        {"text", "/FT /Tx"}});
    EXPECT_FALSE(HasFieldFocus(view));
    EXPECT_FALSE(CommitFocusedField(view, "ListBox"_atom));

    const FocusRecord byTab{.origin = FocusRecord::tab};
    PeluView.setFocusAnnot(pageView, widgetOf("fruit"), &byTab);
    press(downKey);
    EXPECT_FALSE(CommitFocusedField(view, "Tx"_atom)) << "another type of field";
    EXPECT_EQ(valueOf("fruit"), "2");
    EXPECT_TRUE(HasFieldFocus(view));
    EXPECT_TRUE(CommitFocusedField(view, "ListBox"_atom));
    EXPECT_EQ(valueOf("fruit"), "3");
    EXPECT_FALSE(HasFieldFocus(view));

    click("text");
    type(u"abc");
    CommitFocusedListBox(view);
    EXPECT_EQ(valueOf("text"), "abc");
}
