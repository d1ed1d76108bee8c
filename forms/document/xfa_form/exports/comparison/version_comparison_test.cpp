/*
 * Tests the comparison of document versions through the public function table, on pairs of forms
 * that start out as copies. openBoth() makes the pair, the tests change the copy by typing,
 * scripts or raw values, and differences() lists what the comparison finds. The expected texts
 * spell out the whole key, with kind, page and expression, so they also depend on the layout of
 * the test pages.
 */
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/testing.h"
#include "forms/host/values/cab.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/xfa.h"

#include <gmock/gmock.h>
#include <random>
#include <set>

using namespace testing;

namespace {

class XFAVersions : public StaticXFATest {
protected:
    // Two copies of the form.
    void openBoth(const std::string& content, const std::string& data = {}, bool isDynamic = false)
    {
        openXFA(content, data);
        if (isDynamic) {
            // A dynamic form is made by a script from form.xdp in the bench folder, so openXFA()
            // has to run first.
            const std::string script
                = std::filesystem::absolute("resources/test-forms/xfa/to_pdf.py").string();
            const auto made = bench.run("python3 " + script + " form.xdp form2.pdf --dynamic");
            ASSERT_TRUE(made.succeeded) << made.errors;
            openFile("form2.pdf");
        }
        // The original has to be kept before openFile() replaces document. From here on, document
        // is the copy that the tests change and other is what it is measured against.
        other = document;
        std::filesystem::copy(
            bench.folder / (isDynamic ? "form2.pdf" : "form.pdf"), bench.folder / "copy.pdf");
        openFile("copy.pdf");
        ASSERT_TRUE(context) << PrintToString(alerts);
    }

    // "KEY=TEXT" of each, in order; "same" when there are none and the entry says so.
    std::vector<std::string> differences(std::int32_t mode = 0)
    {
        const CAS::Cab found = CAS::Cab::create();
        // The comparison runs with a cabinet and without one, and both must agree. This covers the
        // full listing as well as the way that ends at the first difference.
        const bool isSame = XFA.compareDocumentVersions(document, other, mode, found.handle());
        EXPECT_EQ(XFA.compareDocumentVersions(document, other, mode, nullptr), isSame);
        std::vector<std::string> all;
        for (const std::string& key : CollectCabKeys(found.handle()))
            all.push_back(key + "=" + found.getText(key).utf8());
        EXPECT_EQ(isSame, all.empty());
        // Sorted by character, which is why page -1 comes before page 0 in the expected lists.
        std::ranges::sort(all);
        return all;
    }

    PDDoc other = nullptr;
};

// The content area is 105mm high and takes ten of the 10mm fields that entry() makes; an eleventh
// would need 110mm.
const std::string pages = "<pageSet><pageArea><contentArea w='200mm' h='105mm'/><medium "
                          "short='210mm' long='297mm'/></pageArea></pageSet>";

std::string entry(const std::string& name, const std::string& attributes = {})
{
    return "<field name='" + name + "' w='50mm' h='10mm' " + attributes
        + "><ui><textEdit/></ui></field>";
}

}

TEST_F(XFAVersions, OnlyWhatWasDoneDiffers)
{
    openBoth(pages + entry("a") + entry("b") + entry("hidden", "presence='hidden'")
            + pushButton(
                "look", "a.border.edge.thickness = '2pt'; xfa.record.unbound.value = 'new'"),
        "<a>one</a><unbound>old</unbound>");
    EXPECT_THAT(differences(), IsEmpty());
    // An emptied field, a filled one and a hidden one cover the three forms of the entry:
    // "(blank)", a text, and page -1.
    type("a", "");
    type("b", "two");
    type("hidden", "three");
    EXPECT_THAT(differences(),
        ElementsAre("Field:Fill:-1:form[0].hidden[0]=three", "Field:Fill:0:form[0].a[0]=(blank)",
            "Field:Fill:0:form[0].b[0]=two"));
    EXPECT_THAT(differences(3), IsEmpty()) << "the design is the same";
    // Putting the old values back must leave no trace, even in fields that were empty at first.
    type("a", "one");
    type("b", "");
    type("hidden", "");
    EXPECT_THAT(differences(), IsEmpty());

    // The script changes a border, which is a modification and no fill, and a data value that no
    // field shows, which is told by its data node.
    press("look");
    EXPECT_THAT(differences(),
        ElementsAre(StartsWith("Field:Modify:0:form[0].a[0]="), HasSubstr("unbound[0]=")));
}

TEST_F(XFAVersions, RandomChangesAreFoundOnTheirPages)
{
    constexpr int count = 60;
    std::string fields;
    for (int i = 0; i < count; ++i)
        fields += entry("f" + std::to_string(i));
    openBoth(pages + "<subform name='body' layout='tb'>" + fields + "</subform>", {}, true);
    // The seed is fixed, so each run of the test makes the same changes.
    std::mt19937 random(7);
    for (int round = 0; round < 5; ++round) {
        std::set<std::string> expected;
        for (int i = 0; i < count; ++i) {
            const bool changes = random() % 5 == 0;
            const std::string path = "form[0].body[0].f" + std::to_string(i) + "[0]";
            // Every field is set in each round, also to empty, so nothing is carried over from the
            // round before and expected can start out empty.
            SetXFARawValue(*FindXFAFieldNode(context.get(), xqString(path)),
                changes ? "x"_xq : xqString::getEmpty());
            // Ten fields fill a page: field 37 is expected on page 3.
            if (changes)
                expected.insert("Field:Fill:" + std::to_string(i / 10) + ":" + path + "=x");
        }
        EXPECT_THAT(differences(), UnorderedElementsAreArray(expected)) << round;
    }
}

TEST_F(XFAVersions, ASavedFormIsTheSameAsBefore)
{
    openBoth(
        entry("a") + entry("b") + "<field name='n'><ui><numericEdit/></ui></field>", "<a>one</a>");
    type("b", "two");
    type("n", "3");
    SaveParams params;
    params.flags = SaveParams::full;
    PDModel.saveWithParams(document, &params);
    std::filesystem::copy(bench.folder / "copy.pdf", bench.folder / "saved.pdf");
    // The document with the typed values, still open, now becomes the one to measure against, and
    // its saved file is opened as the other version.
    other = document;
    openFile("saved.pdf");
    EXPECT_THAT(differences(), IsEmpty());
}

TEST_F(XFAVersions, RowsAndPacketsComeAndGo)
{
    openBoth(pages + "<subform name='row'><occur max='-1'/>" + entry("a")
            + "<field name='c'><ui><dateTimeEdit/></ui></field></subform>"
            + pushButton("add", "_row.addInstance(1)"),
        {}, true);
    press("add");
    // The new row needs a place in the layout first. Without a page its differences would be
    // dropped.
    context->rendering().rerender();
    EXPECT_THAT(differences(),
        ElementsAre("Field:Create:0:form[0].row[1].a[0]=textEdit",
            "Field:Create:0:form[0].row[1].c[0]=dateTimeEdit",
            "Field:Create:0:form[0].row[1]=subform"));
    // With the sides exchanged, the added row exists in the second version alone and is told as
    // deleted.
    std::swap(document, other);
    EXPECT_THAT(differences(), Contains("Field:Delete:0:form[0].row[1].a[0]=textEdit"));
}

TEST_F(XFAVersions, WhatAListHasSelectedIsOneValue)
{
    openBoth(pages
        + "<field name='m' w='50mm' h='20mm'><ui><choiceList open='multiSelect'/></ui><items>"
          "<text>A</text><text>B</text></items><value><exData contentType='text/xml'/></value>"
          "</field>");
    // One entry and then two are selected. Each time a single difference of the field is expected,
    // and none for the data nodes of the entries.
    for (const char* selected : {"A", "A\nB"}) {
        SetXFARawValue(
            *FindXFAFieldNode(context.get(), xqString("form[0].m[0]")), xqString(selected));
        EXPECT_THAT(differences(), ElementsAre(StartsWith("Field:Fill:0:form[0].m[0]=")));
    }
}
