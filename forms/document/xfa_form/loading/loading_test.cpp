/*
 * Tests what opening, merging, saving and closing do to a form and to its document. The first test
 * analyses bare models; the others open a form made of short snippets with openXFA() and then
 * type, press buttons, run scripts, save or load. They compare three places: the page, the form's
 * model, and the packets stored in the file. Values of several fields are often joined into one
 * string before they are compared.
 */
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/document/xfa_form/testing.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/testing.h"
#include "pellumo/api/xfa.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Adds saving and reading back. stored() parses the packets that the document holds and not the
// live models, so tests save() before they look for what was entered.
class XFALoading : public StaticXFATest {
protected:
    void save()
    {
        SaveParams params;
        params.flags = SaveParams::full;
        PDModel.saveWithParams(document, &params);
    }
    // What the document's file has of that packet now.
    std::string stored(const std::string& packet)
    {
        const xqDocument xdp = ParseStoredXDP(PDModel.getCosDoc(document));
        for (const xqElement& each : GetChildElements(xdp->getDocumentElement()))
            if (each->getLocalName().view() == packet) {
                std::string text;
                // Joins the values of all nodes below the packet in document order and without
                // separators: 5 in one field and 10 in the next give "510". A packet that isn't
                // there gives "none", which differs from an empty one.
                for (const xqNodeImpl* node = each.get(); node;
                     node = node->getNextInTree(each.get()))
                    text += node->getNodeValue().view();
                return text;
            }
        return "none";
    }
};

std::string fieldWith(const std::string& name, const std::string& content = {})
{
    return "<field name='" + name + "'><ui><textEdit/></ui>" + content + "</field>";
}

std::string settings(const std::string& pdf, const std::string& viewer = {})
{
    return "<config xmlns='http://www.xfa.org/schema/xci/3.1/'><present><pdf>" + pdf
        + "</pdf></present>" + viewer + "</config>";
}
const std::string dynamic
    = "<pellumo><pellumo7><dynamicRender>required</dynamicRender></pellumo7></pellumo>";

// i interactive, d laid out while it is filled in, l drawn live, f of the foreground subset, n
// without scripts; then the version.
std::string outline(const XFAFormAnalysis& analysis)
{
    std::string text;
    // The letters come in this fixed order, whatever the settings' order, so that one string can
    // be compared.
    for (const auto& [letter, isSet] : {std::pair{'i', analysis.isInteractive},
             {'d', analysis.needsDynamicRender}, {'l', analysis.usesZazoFormLayout},
             {'f', analysis.isInteractiveFormsProfile}, {'n', analysis.isScriptModelNone}})
        text += isSet ? std::string(1, letter) : "";
    // The space is there even when nothing else is: a form without any of these traits and without
    // a version gives " ". A negative extension level adds nothing, while 3 with version 1.7 gives
    // "1.7+3".
    return text + " " + analysis.version.c_str()
        + (analysis.extensionLevel < 0 ? "" : "+" + std::to_string(analysis.extensionLevel));
}

}

TEST_F(XFALoading, TheSettingsAndTheTemplateTellWhatKindOfFormItIs)
{
    const std::string interactive = "<interactive>1</interactive>";
    // In each row: the configuration, attributes of the template, the version in the template's
    // namespace, and the expected outline. An extension level of "3x" is read as 3. Dynamic
    // rendering together with `interactive` gives "idl", but in the row with version 1.5, which
    // lacks `interactive`, neither d nor l.
    for (const auto& [config, attributes, version, expected] :
        std::initializer_list<std::array<std::string, 4>>{
            {"", "", "3.6", " "},
            {settings(interactive), "", "3.6", "i "},
            {settings("<interactive>true</interactive><scriptModel>none</scriptModel>"), "", "3.6",
                "n "},
            {settings("<version>1.7</version><zorvikExtensionLevel>3x</zorvikExtensionLevel>"
                     + interactive,
                 dynamic),
                "", "3.0", "idl 1.7+3"},
            {settings("<version>1.5</version>", dynamic), "", "3.6", " 1.5"},
            {settings("", dynamic), "baseProfile='interactiveForms'", "3.6", "f "},
        }) {
        // A new model for each row, so that no packet of the row before is left in it. The
        // factories are added before the stream is loaded, because they make the models of its
        // packets.
        const auto model = makeRef<XFAAppModelImpl>();
        model->addFactory(CreateXFATemplateModelFactory());
        model->addFactory(NewXFAConfigurationModelFactory());
        const std::string xdp = "<xfa>" + config
            + "<template xmlns='http://www.xfa.org/schema/xfa-template/" + version + "/' "
            + attributes + "><subform name='a'/></template></xfa>";
        xqFixedMemoryStreamFile stream(xdp);
        XFAXMLStorage().loadStream(*model, stream, {});
        EXPECT_EQ(outline(AnalyzeXFAAppModel(*model)), expected) << xdp;
    }
}

TEST_F(XFALoading, OpeningAFormChangesNothingButShowsWhatItCalculates)
{
    openXFA(fieldWith("a")
            + fieldWith("b", "<calculate>" + script("a.rawValue * 2") + "</calculate>")
            + "<event activity='docReady' ref='$host'>" + script("console.println('ready')")
            + "</event>",
        "<a>4</a>");
    ASSERT_TRUE(context);
    // That is 4 for a on the page, then 8 for b in the form and 8 on the page.
    EXPECT_EQ(onPage("a") + inForm("b") + onPage("b"), "488");
    // b was calculated while the form opened, which must not mark the document as modified. Typing
    // does so further down.
    EXPECT_EQ(PDModel.getDocFlags(document) & docModified, 0U);
    EXPECT_THAT(console, ElementsAre("ready"));
    type("a", "5");
    EXPECT_EQ(onPage("b"), "10");
    EXPECT_NE(PDModel.getDocFlags(document) & docModified, 0U);
    save();
    // 5 was typed into a, and 10 calculated for b.
    EXPECT_EQ(stored("datasets"), "510");
}

// Reading the name works, but setting `presence` ends the script, so its last line prints nothing.
// The form must still take entries after that.
TEST_F(XFALoading, ScriptsMayReadHowAFormIsMadeButNotChangeIt)
{
    openXFA(fieldWith("a")
        + pushButton("go",
            "var made = xfa.template.form.a; console.println(made.name); made.presence = 'hidden';"
            "console.println('changed')"));
    ASSERT_TRUE(context);
    press("go");
    ASSERT_FALSE(console.empty());
    EXPECT_EQ(console.front(), "a");
    EXPECT_THAT(console, Not(Contains("changed")));
    type("a", "5");
    EXPECT_EQ(inForm("a"), "5");
}

TEST_F(XFALoading, AFormWithoutInteractionIsKnownByItsFieldsAlone)
{
    openXFA(fieldWith("a", "<calculate>" + script("4") + "</calculate>"), "",
        settings("<interactive>0</interactive>"));
    ASSERT_TRUE(context);
    // The calculation would give 4. The empty field shows that it hasn't run, though the document
    // has a context.
    EXPECT_EQ(onPage("a"), "");
    type("a", "5");
    EXPECT_EQ(onPage("a"), "5");
}

// It ends, and its fields go on showing what they had.
TEST_F(XFALoading, AFormThatCantBeMergedKeepsItsDataInTheFile)
{
    openXFA(
        fieldWith("a") + "<subform name='Row'><occur min='4' max='-1'/><field name='b'/></subform>",
        "<a>kept</a>");
    ASSERT_TRUE(context);
    XFAFormModelImpl& model = *GetXFAFormModel(context->getAppModel());
    // With its rows gone from the data, the four that `min` demands must be made without data
    // asking for them. That is more than the limit of 1 set below, so the merge fails, and it
    // would do so without data as well. The loop walks a snapshot because it removes children on
    // the way.
    for (const XFANode& row :
        model.getDataModel()->getDataWindow().getRecord(0)->children().snapshot())
        if (row->getName() == "Row"_xa)
            row->remove();
    model.merge().mostUnaskedContainers = 1;
    context->loading().mergeFormData(true);
    EXPECT_EQ(alerts.size(), 1U);
    EXPECT_FALSE(FindDocumentContext(document));
    type("a", "changed");
    EXPECT_EQ(onPage("a"), "changed");
    save();
    // What was typed reached the page only. The packet still has the value from before the failed
    // merge.
    EXPECT_EQ(stored("datasets"), "kept");
}

// The events are bound to different objects, `$host` and `$form`, and must come in this order:
// before saving, after saving, and on closing.
TEST_F(XFALoading, ADocumentThatClosesTellsItsScripts)
{
    openXFA("<event activity='docClose' ref='$host'>" + script("console.println('closed')")
        + "</event><event activity='preSave' ref='$form'>" + script("console.println('saving')")
        + "</event><event activity='postSave' ref='$host'>" + script("console.println('saved')")
        + "</event>");
    ASSERT_TRUE(context);
    save();
    PeluView.closeViewDoc(view, false);
    EXPECT_THAT(console, ElementsAre("saving", "saved", "closed"));
}

TEST_F(XFALoading, ABrokenFormIsToldOfOnce)
{
    // The template has no element `nothing`, so the form can't be loaded. Asking for the form
    // again must not bring a second alert, and the plain field still takes what is typed.
    openXFA("<field name='a'><nothing/></field>", "<a>4</a>");
    EXPECT_FALSE(context);
    EXPECT_FALSE(HasXFAForm(document));
    EXPECT_EQ(alerts.size(), 1U);
    type("a", "5");
    EXPECT_EQ(onPage("a"), "5");
}

// Neither scripts of the document nor those of the form change it, whichever way its pages are
// made.
TEST_F(XFALoading, AFileThatIsClosedToFillingKeepsItsValues)
{
    for (const char* const kind : {"", " --dynamic", " --written"}) {
        SCOPED_TRACE(kind);
        // Set before openXFA(), which makes the file.
        pdfOptions = kind;
        openXFA("<pageSet><pageArea><contentArea w='500pt' h='700pt'/>"
                "<medium short='612pt' long='792pt'/></pageArea></pageSet>"
                + fieldWith("a")
                + fieldWith("b", "<calculate><script>Concat(a, \"new\")</script></calculate>"),
            "<a>old</a><b>kept</b>");
        // An empty user password lets the file open without a question, while --modify=none
        // forbids changes of it.
        ASSERT_TRUE(bench.run("qpdf --encrypt '' owner 256 --modify=none -- form.pdf closed.pdf")
                        .succeeded);
        openFile("closed.pdf");
        ASSERT_TRUE(context);
        EXPECT_THAT(run("xfa.form.form.a.rawValue = 'new'"), StartsWith("threw"));
        // If the calculation had its way, b would be "oldnew". It keeps the value from the data,
        // and a keeps its own against the script.
        EXPECT_EQ(inForm("a") + inForm("b"), "oldkept");
        EXPECT_THAT(alerts, IsEmpty());
    }
}

// The default value fails the form's test, which is no news beside the missing data.
TEST_F(XFALoading, DataThatCantBeMergedStayInTheFileUntilAScriptSetsAValue)
{
    openXFA(fieldWith("a",
                "<value><text>bad</text></value><validate scriptTest='error'>"
                    + script("this.rawValue != 'bad'") + "</validate>")
            + "<subform name='Row'><occur min='0' max='-1'/><subform name='Part'>"
              "<occur min='4' max='-1'/><field name='b'/></subform></subform>"
            + pushButton("go", "a.rawValue = 'set'"),
        "<a>kept</a><Row><c>1</c></Row><Row><c>2</c></Row>");
    ASSERT_TRUE(context);
    XFAFormModelImpl& model = *GetXFAFormModel(context->getAppModel());
    // Here the parts are removed from within the rows. Each Row in the data then needs four parts
    // that nothing asked for, which is over the limit of 1. Without the data there is no Row at
    // all, since its `min` is 0, so the form can be merged without them and stays open, unlike one
    // whose rows are required at the top.
    for (const XFANode& row :
        model.getDataModel()->getDataWindow().getRecord(0)->children().snapshot())
        for (const XFANode& part : row->children().snapshot())
            if (part->getName() == "Part"_xa)
                part->remove();
    model.merge().mostUnaskedContainers = 1;
    context->loading().mergeFormData(true);
    // One alert, for the data. The default "bad" fails the test of a, but adds none.
    EXPECT_EQ(alerts.size(), 1U);
    ASSERT_TRUE(FindDocumentContext(document));
    save();
    // "kept" is from a, 1 and 2 are from c in the two rows, for which the template has no field.
    // All of it is still stored, although the form was merged without it.
    EXPECT_EQ(stored("datasets"), "kept12");
    press("go");
    save();
    // A value set by a script ends that: now the form's own data are written.
    EXPECT_THAT(stored("datasets"), StartsWith("set"));
}

TEST_F(XFALoading, AnotherFormTakesThePlaceOfTheOpenOneOnlyWhenItIsSound)
{
    openXFA(fieldWith("a"), "<a>old</a>");
    ASSERT_TRUE(context);
    // The data are the same at each call, with "new" for a. Only the template's content differs.
    const auto load = [&](const std::string& content) {
        bench.write("other.xdp",
            "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'><subform "
            "name='form'>"
                + content
                + "</subform></template><xfa:datasets "
                  "xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><xfa:data><form><a>new</a>"
                  "</form></xfa:data></xfa:datasets></xfa>");
        CAS::Path path;
        path.fromPathValue("POSIXPath"_atom, (bench.folder / "other.xdp").c_str());
        return XFA.loadFormDataFile(path.fileSystem(), path.handle(), document);
    };
    EXPECT_FALSE(load(fieldWith("a") + "<nothing/>"));
    EXPECT_EQ(alerts.size(), 1U);
    // The failed load has left the open form in place, and it takes entries as before.
    EXPECT_EQ(inForm("a"), "old");
    type("a", "typed");
    EXPECT_EQ(inForm("a"), "typed");
    EXPECT_TRUE(load(fieldWith("a") + fieldWith("b")));
    // The typed value has given way to the one from the file, and b is empty.
    EXPECT_EQ(inForm("a") + inForm("b"), "new");
}
