/*
 * Checks what forms leave in a PDF document: bookmarks, field flags, signature seed values,
 * language and title, the embedded form with its packets and pictures, and the scripts that check
 * the viewer's version. Some tests read the finished file with command-line tools; others inspect
 * the objects while the document is open, so they close it last. entriesOf collects a line for
 * each field and then the messages, which lets one comparison cover both.
 */
#include "forms/document/xfa_output/pdf/testing.h"

#include "forms/document/net/host_protocol.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/document/xfa_output/pdf/entries/document_entries.h"
#include "forms/document/xfa_output/pdf/entries/field_entries.h"
#include "forms/document/xfa_output/pdf/entries/form_packets.h"
#include "forms/document/xfa_output/pdf/entries/name_trees.h"
#include "forms/document/xfa_output/pdf/entries/version_check.h"
#include "forms/document/xfa_scripts/testing.h"
#include "forms/engine/base/at_end.h"
#include "forms/host/tables/host_services.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/cos/testing.h"
#include "pellumo/testing/web_server.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using pellumo::cos::text;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

using WrittenEntries = pellumo::PluginTest;

std::string bookmark(const std::string& title, const std::string& more = {})
{
    return "<extras name='bookmark'><text name='name'>" + title + "</text>" + more + "</extras>";
}

std::string fieldWith(const std::string& title)
{
    return "<field w='50pt' h='20pt'><ui><textEdit/></ui>" + bookmark(title) + "</field>";
}

// Answers every request for access with 1, so that in the stylesheet test nothing but the source
// of the form decides whether the file is read.
struct OpenFiles final : xqProtocol {
    std::uint32_t checkAccess(const xqString&, std::uint32_t, std::uint32_t) override { return 1; }
};

// Asks for what is to be said of each field while it is written.
class EntryReader : public WholeDocumentDriver {
public:
    using WholeDocumentDriver::WholeDocumentDriver;
    std::string found;

protected:
    void endField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override
    {
        // The widget has to exist before its flags and its seed value can be set, as both are read
        // back from its dictionary below.
        const PDAnnot widget = addWidgetAnnot(node, origin);
        const auto [isReadOnly, isRequired] = SetWidgetAnnotFlags(*this, node, widget, false);
        const CosObj annotation = PDModel.getAnnotCosObj(widget);
        WriteSignatureSeedValue(*this, annotation);
        // A line reads "must closed required 68 null": the name, a word for each flag that is set,
        // then the F and SV entries, with null for one that isn't there.
        found += std::string(node.getFormNode()->getName().view()) + (isReadOnly ? " closed" : "")
            + (isRequired ? " required" : "") + ' ' + text(Cos.getDictEntry(annotation, "F"_atom))
            + ' ' + text(Cos.getDictEntry(annotation, "SV"_atom)) + '\n';
        WholeDocumentDriver::endField(node, origin);
    }
};

std::string entriesOf(const std::string& fields, std::int64_t version = 33)
{
    WrittenForm form(fields);
    form.options.isInteractive = true;
    form.options.targetVersion = version;
    EntryReader driver(form.options, form.xfa.get(), form.messenger, {});
    driver.openDocument();
    driver.render(*form.layout);
    driver.closeDocument();
    // Gathered after the document is closed, so that messages from the closing are included.
    for (const XFALogMessage& message : form.messenger->getMessages())
        for (const XFALogMessageData& part : message->data)
            driver.found += std::string(part.text.view()) + '\n';
    return driver.found;
}

}

TEST_F(WrittenEntries, BookmarksAreNestedAsTheirObjectsAre)
{
    const pellumo::Workbench bench;
    // The field of 270 points takes the flow from page 1, where One is, to page 3, where Two is
    // expected. The colour's 999 is beyond 255 and mustn't keep Other from being written.
    WrittenForm form("<subform layout='tb' w='180pt'>" + bookmark("Chapter") + fieldWith("One")
        + "<field h='270pt' w='50pt'/>" + fieldWith("Two") + "</subform><subform y='60pt'>"
        + bookmark("Other",
            "<text name='style'>bold-italic</text>"
            "<text name='color'>255,128,999</text>")
        + "<field w='50pt' h='20pt'>" + bookmark("") + "</field></subform>");
    form.write(bench.folder / "form.pdf");
    // Tabs and all that follows the first ampersand are removed, which leaves the sign, the title
    // and the page. The minus stands before an open entry with children, the bar before one
    // without.
    EXPECT_EQ(bench.run("mutool show form.pdf outline | tr -d '\\t' | cut -d '&' -f 1").output,
        "-\"Chapter\"#page=1\n|\"One\"#page=1\n|\"Two\"#page=3\n|\"Other\"#page=3\n");
    EXPECT_EQ(form.messenger->getMessages().size(), 1U) << "of the one without a title";
}

TEST_F(WrittenEntries, BookmarksMayRunWhatTheDesignHasForThem)
{
    const pellumo::Workbench bench;
    WrittenForm form("<subform w='99pt'>"
        + bookmark("Script",
            "<text name='action'>runScript</text>"
            "<text name='script'>app.beep(0)</text>")
        + "</subform><subform w='99pt'><field name='f' w='50pt' h='20pt'><ui><textEdit/></ui>"
        + bookmark("Focus", "<text name='action'>setFocus</text>") + "</field></subform>");
    form.options.isInteractive = true;
    form.write(bench.folder / "form.pdf");
    // Streams are unpacked and line breaks and spaces removed, so the texts sought below must be
    // written without spaces. Their brackets carry backslashes, as the file has them within a
    // string.
    const std::string file
        = bench.run("qpdf --qdf --object-streams=disable form.pdf - | tr -d '\\n '").output;
    EXPECT_THAT(file, HasSubstr("/JS(app.beep\\(0\\))"));
    EXPECT_THAT(file, HasSubstr("xfa.host.setFocus\\(\"xfa.form."));
}

TEST_F(WrittenEntries, FieldsSayWhetherTheyCanBeChanged)
{
    // The plain field has 4 and the read-only one 68 = 64 + 4, so closing a field adds a flag and
    // keeps the other. The nullTest is what makes it required.
    EXPECT_EQ(entriesOf("<field name='plain' w='9pt' h='9pt'><ui><textEdit/></ui></field>"
                        "<field name='must' w='9pt' h='9pt' access='readOnly'><ui><textEdit/></ui>"
                        "<validate nullTest='error'/></field>"),
        "plain 4 null\nmust closed required 68 null\n");
}

TEST_F(WrittenEntries, ASignatureFieldSaysHowItIsToBeSigned)
{
    const std::string field
        = "<field name='s' w='90pt' h='20pt'><ui><signature type='PDF1.6'><filter "
          "addRevocationInfo='optional'><handler type='required'>Vendor.Sig</handler>"
          "<reasons><reason>I agree</reason></reasons><mdp signatureType='author' permissions='2'/>"
          "<certificates><keyUsage "
          "digitalSignature='yes'/></certificates></filter></signature></ui>"
          "</field>";
    // The default version gets the whole seed value. Only the first of nine key usages is asked
    // for, hence a 1 and eight times X.
    EXPECT_EQ(entriesOf(field),
        "s 4 <</Filter /Vendor.Sig/Reasons [(I agree)]/AddRevInfo true/MDP <</P 2>>"
        "/LockDocument /false/Cert <</KeyUsage [(1XXXXXXXX)]/URLType /Browser/Ff 0>>"
        "/V 2.0/Ff 1>>\n");
    constexpr std::int64_t versionOfPDF15 = 21;
    // For the older target MDP, AddRevInfo, LockDocument, KeyUsage and URLType are left out, V
    // falls from 2.0 to 1.0, and a message names the element that was lost.
    EXPECT_THAT(entriesOf(field, versionOfPDF15),
        AllOf(HasSubstr("<</Filter /Vendor.Sig/Reasons [(I agree)]/Cert <</Ff 0>>/V 1.0/Ff 1>>"),
            HasSubstr("The element \"mdp\" needs PDF version 1.6 or later.")));
}

TEST_F(WrittenEntries, TheDocumentSaysWhatTheFormDoes)
{
    struct Case {
        const char *locale, *own; // what the document says before
        bool isInsisting;
        const char *language, *title;
    };
    // The two rows with "en" differ in whether the form insists: if so, it replaces the language
    // by nb-NO but not the title; if not, both stay. With ambient the form names no language, so
    // none is written.
    for (const auto& [locale, own, isInsisting, language, title] :
        {Case{"en_GB", "", false, "(en-GB)", "Request"},
            {"sr_Latn_CS", "", false, "(sr-Latn-CS)", "Request"},
            {"th_TH_TH", "", false, "(th-TH-x-lvariant-th)", "Request"},
            {"no_NO", "en", true, "(nb-NO)", "en"}, {"fr_FR", "en", false, "(en)", "en"},
            {"ambient", "", true, "null", "Request"}}) {
        WrittenForm form("<desc><text name='title'>Request</text></desc>");
        for (const XFACompatibilityFlag flag :
            {XFACompatibilityFlag::displayLangAndTabOrder, XFACompatibilityFlag::displayDocTitle})
            GetXFATemplateModel(form.xfa.get())->setCompatibilityFlag(flag, isInsisting);
        form.model().getFormRoot()->setText(xqString(locale), XFATag::locale);
        form.options.creator = "Maker"_xq;
        WholeDocumentDriver driver(form.options, form.xfa.get(), form.messenger, {});
        driver.openDocument();
        const CosObj root = Cos.getDocRoot(driver.getCosDocument());
        // The same "en" serves as title and as language. Both have to be there before the form's
        // are written, since they decide whether it may write its own.
        if (*own) {
            SetDocInfoValue(driver.getPdfDocument(), "Title", own);
            PutTextEntry(root, "Lang"_atom, NewFormStringFromXQString(xqString(own)));
        }
        WriteDocLanguage(driver);
        WriteDisplayDocTitle(driver);
        // Looked at before WriteXMPMetadata writes the packet again, so that this shows the title
        // put there by WriteDisplayDocTitle.
        if (!*own)
            EXPECT_THAT(ReadStreamData(Cos.getDictEntry(root, "Metadata"_atom)),
                HasSubstr("<rdf:li xml:lang=\"x-default\">Request</rdf:li>"));
        WriteXMPMetadata(driver);
        EXPECT_EQ(text(Cos.getDictEntry(root, "Lang"_atom)), language);
        char told[20];
        PDModel.getInfoString(driver.getPdfDocument(), "Title", told, sizeof told);
        EXPECT_STREQ(told, title);
        // A title taken from the form is shown in any case, one of the document's own only when
        // the form insists.
        const bool isShown = !*own || isInsisting;
        EXPECT_EQ(text(Cos.getDictEntry(root, "ViewerPreferences"_atom)),
            isShown ? "<</DisplayDocTitle true>>" : "null");
        // The packet has the form's title in every row, even where the info entry keeps "en".
        EXPECT_THAT(ReadStreamData(Cos.getDictEntry(root, "Metadata"_atom)),
            AllOf(HasSubstr("Maker"), HasSubstr("Request")));
        driver.closeDocument();
    }
}

TEST_F(WrittenEntries, TheFormItselfGoesIntoTheFileWithoutItsPasswords)
{
    // The password stands in the form's configuration, which would carry it into the file if it
    // were embedded as it is.
    const LaidOutForm form(smallPages, {},
        {.packets = "<config xmlns='http://www.xfa.org/schema/xci/3.0/'><present><pdf><encryption>"
                    "<userPassword>secret</userPassword></encryption></pdf></present></config>"});
    RenderOptions options;
    options.isDynamic = true;
    WholeDocumentDriver driver(options, form.xfa.get(), {}, {});
    driver.openDocument();
    EXPECT_TRUE(EmbedXFA(driver));
    std::string xdp;
    const CosObj entry = GetCatalogXFAEntry(driver.getCosDocument());
    // The entry is an array of names and streams by turns, so the contents are at 1, 3, 5 and so
    // on. Joined in order they make up one XDP.
    for (std::int32_t i = 1; i < Cos.getArrayLength(entry); i += 2)
        xdp += ReadStreamData(Cos.getArrayItem(entry, i));
    EXPECT_THAT(xdp,
        AllOf(HasSubstr("<template"), HasSubstr(">required</dynamicRender"),
            HasSubstr("</xdp:xdp>"), Not(HasSubstr("secret"))));
    driver.closeDocument();
}

TEST_F(WrittenEntries, AStylesheetForTheDataComesFromWhereTheFormIs)
{
    const pellumo::Workbench bench;
    bench.write("data.xsl", "<style/>");
    const LaidOutForm form(smallPages, {},
        {.packets
            = "<config xmlns='http://www.xfa.org/schema/xci/3.0/'><present><common><data><xsl>"
              "<uri>"
                + (bench.folder / "data.xsl").string()
                + "</uri></xsl></data></common></present></config>"});
    WholeDocumentDriver driver({}, form.xfa.get(), {}, {});
    driver.openDocument();
    // Embeds the form anew each time and counts a name and its stream as one packet. Equal counts
    // in a row thus show that an earlier entry is replaced, not added to.
    const auto countPackets = [&] {
        EXPECT_TRUE(EmbedXFA(driver));
        return Cos.getArrayLength(GetCatalogXFAEntry(driver.getCosDocument())) / 2;
    };
    const std::int32_t without = countPackets();
    RegisterProtocol(std::make_unique<OpenFiles>());
    // The registration outlasts the driver, so without this a later test would still find files
    // open to it.
    const AtEnd putBack([] { RegisterProtocol(std::make_unique<piProtocol>()); });
    EXPECT_EQ(countPackets(), without) << "a form from elsewhere names no files of this machine";
    // Only now does the form have a place of its own, the folder in which the stylesheet lies, and
    // the one packet more is that stylesheet.
    form.xfa->getXMLDocument()->setSource(xqString((bench.folder / "form.xdp").string()), {}, 0);
    EXPECT_EQ(countPackets(), without + 1);
    EXPECT_EQ(countPackets(), without + 1);
    driver.closeDocument();
}

TEST_F(XFAScriptTest, PicturesThatAFormNamesAreFoundInItsDocument)
{
    const pellumo::WebServer server;
    server.write("b.png", "picture");
    const std::string address = server.url("/file/b.png");
    openXFA("<draw name='a'><value><image href='" + address + "'/></value></draw>");
    const piProtocol::ActingFor actingFor(GetHostProtocol(), document);
    XFAImageService images(nullptr);
    RenderOptions options;
    options.imageService = &images;
    options.isDynamic = true;
    options.targetVersion = 33;
    WholeDocumentDriver driver(options, form->xfa.get(), {}, {});
    driver.openDocument();
    const CosObj root = Cos.getDocRoot(driver.getCosDocument());
    // A tree that is there already, with z before a. Embedding has to put the names in order, as
    // readers of a name tree rely on it.
    const CosObj tree
        = GetOrCreateDictEntry(GetOrCreateDictEntry(root, "Names"_atom), "XFAImages"_atom);
    Cos.putDictEntry(
        tree, "Names"_atom, pellumo::cos::parseInto(driver.getCosDocument(), "[(z) 1 (a) 2]"));
    // The second time mustn't add the picture again: three pairs make the six items expected
    // below, four would make eight.
    for (int time = 0; time < 2; ++time)
        EXPECT_TRUE(EmbedXFA(driver));
    const CosObj names = Cos.getDictEntry(tree, "Names"_atom);
    ASSERT_EQ(Cos.getArrayLength(names), 6);
    std::string keys;
    for (std::int32_t i = 0; i < 6; i += 2)
        keys += pellumo::cos::text(Cos.getArrayItem(names, i));
    EXPECT_EQ(keys, "(a)(" + address + ")(z)");
    // Item 3 is the value of the second pair, whose name is the address. The bytes are kept as
    // they came, so they needn't be a real image.
    EXPECT_EQ(ReadStreamData(Cos.getArrayItem(names, 3)), "picture");
    driver.closeDocument();
}

TEST_F(XFAScriptTest, ViewersThatAreTooOldForAFormSaySoOnce)
{
    openXFA("");
    struct Case {
        std::int64_t form;
        const char *viewer, *calls;
    };
    // Form version 28 leads to an alert in one viewer and to a question through response in
    // another. Each row lists the calls expected, in their order.
    for (const auto& [version, viewer, calls] : std::initializer_list<Case>{
             {28, "viewerType: 'Ovelin', viewerVersion: 8", "alert getURL "},
             {28, "viewerType: 'Other', viewerVersion: 6", "response "},
             {36, "viewerType: 'Other', viewerVersion: 8", "alert launchURL "},
             {26, "viewerType: 'Other', viewerVersion: 9", "alert findComponent "},
             {21, "viewerType: 'Ovelin', viewerVersion: 6.01", "alert findComponent "},
         }) {
        const PDDoc written = PDModel.createDoc();
        const CosDoc file = PDModel.getCosDoc(written);
        const PDNameTree tree = PDModel.createNameTree(written, "JavaScript"_atom);
        // An entry from before, which empties calls. As d starts with 'none' and no expected list
        // has that word, each row also shows that this script still runs, and does so before the
        // others call anything.
        PDModel.putNameTreeEntry(tree, pellumo::cos::parseInto(file, "(!ZRVK::0100_VersChkVars)"),
            pellumo::cos::parseInto(file, "<</S /JavaScript /JS (calls = '';)>>"));
        // Added twice, the scripts must still lead to a single round of calls.
        for (int time = 0; time < 2; ++time)
            AddVersionCheckScripts(written, version);
        std::string scripts;
        for (const auto& [name, entry] : ReadNameTree(tree))
            scripts += CAS::Text::fromCosObject(Cos.getDictEntry(entry.value, "JS"_atom)).utf8();
        PDModel.closeDoc(written);

        const std::string app = "{" + std::string(viewer)
            + ", platform: 'X', language: 'ENU', alert: function() { d.calls += 'alert '; return "
              "1; }"
              ", launchURL: function() { d.calls += 'launchURL '; }"
              ", response: function() { d.calls += 'response '; }"
              ", findComponent: function() { d.calls += 'findComponent '; }}";
        // With d as this, names in the scripts such as calls are found and set in d, while app is
        // the viewer made up above and not the real one.
        const std::string opening
            = "(function(app) { with (this) {" + scripts + "} }).call(d, app);";
        // The calls are noted after the first opening and handed back after a second, which
        // therefore has to get through without an error as well.
        EXPECT_EQ(
            js("var d = {calls: 'none', xfa_installed: true, xfa_version: 1, getURL: function() {"
               " d.calls += 'getURL '; }}; var app = "
                + app + ";" + opening + "var first = d.calls;" + opening + "first"),
            calls)
            << version << viewer;
    }
}
