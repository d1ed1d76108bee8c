/*
 * Checks from the host's side how documents with XFA forms answer to permissions and saves. Each
 * test opens a form with openXFA, acts through the host's own tables or its view, and looks at the
 * answer, the save flags or the written file.
 */
#include "forms/document/xfa_form/testing.h"
#include "pellumo/view/records.h"
#include "pellumo/view/saving.h"

#include <gmock/gmock.h>

using namespace testing;

// What the host asks and tells about documents with XFA forms.
using XFALifecycleTest = StaticXFATest;

TEST_F(XFALifecycleTest, PagesThatAFormLaysOutAreNotChangedByOthers)
{
    // Each answer but 0 counts as a refusal, so an unknown object or an operation that doesn't
    // apply would as well.
    const auto refuses = [&](std::int32_t object, std::int32_t operation) {
        return PDModel.checkDocPermission(document, object, operation, nullptr) != 0;
    };
    openXFA("<field name='a'/>");
    EXPECT_TRUE(refuses(permissionPage, createOperation));
    EXPECT_FALSE(refuses(permissionForm, fillInOperation));
    // Lifting a permission overrides the refusal for this one operation on this document.
    CoreTool.liftDocPermission(document, permissionPage, createOperation);
    EXPECT_FALSE(refuses(permissionPage, createOperation));
    // A form without XFA isn't handled by the plug-in's permission handler, so its pages may be
    // changed.
    showForm({textField("plain")});
    EXPECT_FALSE(refuses(permissionPage, createOperation));
}

TEST_F(XFALifecycleTest, TheHostLearnsHowALiveFormIsToBePacked)
{
    pdfOptions = " --dynamic";
    // The compression settings of the form decide the flags: level 0 with a compressed structure
    // gives 4, level 6 gives 0x1BA.
    for (const auto& [compression, expected] :
        {std::pair{"<level>0</level><compressLogicalStructure>1</compressLogicalStructure>", 4U},
            {"<level>6</level>", 0x1BAU}}) {
        openXFA("<pageSet><pageArea><contentArea w='500pt' h='700pt'/><medium stock='letter' "
                "short='612pt' long='792pt'/></pageArea></pageSet><field name='a'/>",
            {},
            "<config xmlns='http://www.xfa.org/schema/xci/3.1/'><present><pdf>"
            "<interactive>1</interactive><compression>"
                + std::string{compression}
                + "</compression></pdf></present><pellumo><pellumo7><dynamicRender>required"
                  "</dynamicRender></pellumo7></pellumo></config>");
        const Path path = PeluSupport.createPath(
            nullptr, "POSIXPath"_atom, (bench.folder / "live.pdf").c_str(), nullptr);
        SaveParams params;
        params.path = path;
        // Marked as a copy but not as incremental, so the save hook puts in its packing flags. It
        // writes them into these params, where they can be read after the save.
        params.flags = SaveParams::copy;
        PDModel.saveWithParams(document, &params);
        PeluSupport.releasePath(nullptr, path);
        EXPECT_EQ(params.secondFlags, expected) << compression;
    }
}

TEST_F(XFALifecycleTest, WhatTheViewerSavesByItselfHasNoPassword)
{
    openXFA("<field name='code'><ui><passwordEdit/></ui></field><field name='who'/>", {},
        "<config xmlns='http://www.xfa.org/schema/xci/3.1/'><present><pdf><interactive>1"
        "</interactive></pdf></present><pellumo><autoSave>enabled</autoSave>"
        "</pellumo></config>");
    // Makes sure that the autoSave setting has taken effect before the test relies on it.
    EXPECT_TRUE(view->savesItself);
    type("code", "hunter2");
    type("who", "Jane");
    const Path path = PeluSupport.createPath(
        nullptr, "POSIXPath"_atom, (bench.folder / "itself.pdf").c_str(), nullptr);
    EXPECT_EQ(
        pellumo::view::saveTo(view, nullptr, path, SaveParams::copy | SaveParams::automatic), 0);
    PeluSupport.releasePath(nullptr, path);
    // The form and the page each still hold the password after the save, hence the text twice: it
    // was left out of the file, not deleted.
    EXPECT_EQ(inForm("code") + onPage("code"), "hunter2hunter2");

    // The file is unpacked first, since a password inside a compressed stream would escape the
    // search. Finding Jane shows that typed values are readable in the result, so the missing
    // password means something.
    const auto written
        = bench.run("qpdf --qdf --object-streams=disable itself.pdf plain.pdf; cat plain.pdf");
    EXPECT_THAT(written.output, AllOf(HasSubstr("Jane"), Not(HasSubstr("hunter2"))));
}
