/*
 * Tests the way of a form's packets from the file into the models and back: reading, mending,
 * loading, storing, importing, exporting, reporting and submitting. Forms are put together as
 * small XDP texts and go into the document through store(), as one stream or as an array of
 * streams. ReadCatalogXFA or a piCosDocument then works on that same file. What the user would be
 * told gathers in alerts, so a test that provokes several messages clears it in between or counts
 * on from the earlier ones.
 */
#include "forms/document/scripts/testing.h"
#include "forms/document/xfa_form/exports/packet_reports.h"
#include "forms/document/xfa_form/fdf/xdp_data.h"
#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/base/base64.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/pd_metadata.h"
#include "pellumo/cos/files.h"

#include <gmock/gmock.h>

namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// The pieces of a form are joined before they are parsed, so the first must begin with the opening
// and the last must end with the closing.
const std::string opening = "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'>";
const std::string closing = "</xdp:xdp>";
// A template is what makes a form usable for ReadCatalogXFA; its one field matches the value "a"
// in the data of many tests here.
const std::string formTemplate = "<template xmlns='http://www.xfa.org/schema/xfa-template/3.3/'>"
                                 "<subform name='form1'><field name='a'/></subform></template>";

std::string datasets(const std::string& content)
{
    // The element declares the prefix xfa itself, so the content can use xfa:data without doing
    // so.
    return "<xfa:datasets xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'>" + content
        + "</xfa:datasets>";
}

// Builds documents with an XFA entry and gives short ways to the values and packets in them.
class StoredPackets : public FormScriptTest {
protected:
    // In one stream, or in an array of pieces.
    CosDoc store(const std::vector<std::string>& pieces)
    {
        // The form has to be shown first, since the file is taken from document. After several
        // calls, document is the one stored last.
        showForm({});
        const CosDoc file = PDModel.getCosDoc(document);
        const auto stream
            = [&](const std::string& text) { return MakeCosStringOrStream(file, text, 0); };
        const CosObj all = Cos.newArray(file, false, 0);
        for (const std::string& piece : pieces) {
            append(all, stream(piece));
        }
        Cos.putDictEntry(
            GetFormDict(file), "XFA"_atom, pieces.size() == 1 ? stream(pieces[0]) : all);
        return file;
    }
    static void name(CosDoc file, const std::vector<std::string>& names)
    {
        const CosObj array = GetCatalogXFAEntry(file);
        // Each name goes in before its stream, and those already inserted have moved the rest
        // along. Streams s0, s1 become n0, s0, s1 and then n0, s0, n1, s1. So the array must hold
        // bare streams, at least one for each name.
        for (std::size_t i = 0; i < names.size(); ++i)
            Cos.insertArrayItem(
                array, static_cast<std::int32_t>(2 * i), NewStringObject(file, names[i]));
    }
    static void append(CosObj array, CosObj item)
    {
        Cos.insertArrayItem(array, Cos.getArrayLength(array), item);
    }

    static xqDocument parseXML(std::string_view text)
    {
        xqFixedMemoryStreamFile stream(text);
        return LoadXML(stream);
    }
    static std::vector<std::string> namesIn(const xqDocument& xdp)
    {
        std::vector<std::string> names;
        // Local names leave out the prefix: xfa:datasets is listed as "datasets", x:xmpmeta as
        // "xmpmeta".
        for (const xqElement& packet : GetChildElements(xdp->getDocumentElement()))
            names.emplace_back(packet->getLocalName().view());
        return names;
    }
    static xqDocument exported(piCosDocument& form, const XDPExportOptions& options)
    {
        xqMemoryStreamFile stream;
        EXPECT_TRUE(form.exportXDP(stream, options, false, {}));
        return parseXML(stream.getData());
    }
    // The first value of the first record.
    static xqString valueIn(piCosDocument& form)
    {
        // The alias node's first child is the record, and the record's first child must be a
        // value, not a group: in <form1><a>1</a></form1> this gives "1".
        XFANodeImpl* record = GetXFADataModel(*form.getAppModel())->getAliasNode()->getFirstChild();
        return castObject<XFADataValueImpl>(record->getFirstChild())->getValue();
    }
    static void setValue(piCosDocument& form, const xqString& value)
    {
        XFANodeImpl* record = GetXFADataModel(*form.getAppModel())->getAliasNode()->getFirstChild();
        castObject<XFADataValueImpl>(record->getFirstChild())->setValue(value);
    }
};

TEST_F(StoredPackets, AreReadHoweverTheyAreCut)
{
    const std::string xdp
        = opening + formTemplate + datasets("<PeluformData><a>1</a></PeluformData>") + closing;
    for (const auto& pieces :
        {std::vector{xdp}, {xdp.substr(0, 70), xdp.substr(70, 1), xdp.substr(71)}}) {
        const StoredForm form = ReadCatalogXFA(store(pieces), true);
        EXPECT_TRUE(form.isUsable);
        EXPECT_TRUE(form.hadOldData);
        // The last packet is datasets. Its child was PeluformData and must have been renamed to
        // xfa:data, in the same namespace as its parent.
        const xqNodeImpl* data = form.xdp->getDocumentElement()->getLastChild()->getFirstChild();
        EXPECT_EQ(data->getNodeName(), "xfa:data"_xa);
        EXPECT_EQ(data->getNamespaceURI(), data->getParentNode()->getNamespaceURI());
    }
    EXPECT_TRUE(alerts.empty());
}

// As browsers leave them: bytes of UTF-8 as letters.
TEST_F(StoredPackets, HaveDataWithoutMisreadLetters)
{
    const auto read = [&](const std::string& value) {
        // The value goes through a whole load, so this covers both the parsing and the mending
        // that needs the raw text.
        piCosDocument form{store({opening + formTemplate
            + datasets("<xfa:data><form1><a>" + value + "</a></form1></xfa:data>") + closing})};
        form.loadPackets();
        return std::string(valueIn(form).view());
    };
    // The letter ö is C3 B6 in UTF-8, which read as two letters gives Ã¶. Misread once more, these
    // become C3 83 and C2 B6, so mending has to go two steps back. In "Ã¶ ö" the last letter, F6,
    // can't belong to UTF-8, so the whole value stays. The bytes of "ß®", DF AE, would even be
    // valid UTF-8, yet that value must stay too. Hexadecimal references are mended where the same
    // letters as decimal ones are not.
    for (auto [stored, text] : std::initializer_list<std::pair<const char*, const char*>>{
             {"K&#xC3;&#xB6;ln", "Köln"}, {"&#xC5;&#xBB;ak &#xE2;&#x82;&#xAC; 5", "Żak € 5"},
             {"K&#xC3;&#x83;&#xC2;&#xB6;ln", "Köln"}, // twice
             {"K\xC3\x83\xC2\xB6ln", "Köln"}, // written anew since
             {"K&#xF6;ln", "Köln"}, // typed there
             {"Wei&#xDF;&#xAE;", "Weiß®"}, {"&#xC3;&#xB6; &#xF6;", "Ã¶ ö"},
             {"K&#195;&#182;ln", "KÃ¶ln"}, // pasted here
         })
        EXPECT_EQ(read(stored), text) << stored;
}

// Goes through the ways in which a form can be unusable. Without an entry, with a foreign root or
// without a template nothing is said; only a repeated packet or broken XML brings alerts.
TEST_F(StoredPackets, OfAFormThatCantBeUsedSaySo)
{
    showForm({});
    EXPECT_FALSE(ReadCatalogXFA(PDModel.getCosDoc(document), true).xdp);
    EXPECT_FALSE(piCosDocument(store({"<a/>"})).loadPackets());
    EXPECT_FALSE(ReadCatalogXFA(store({opening + datasets("") + closing}), true).isUsable);
    EXPECT_TRUE(alerts.empty());

    const std::string twice = opening + formTemplate + datasets("") + datasets("") + closing;
    // The same fault is silent when the caller passes false for showsAlert, though the form is
    // just as unusable.
    EXPECT_FALSE(ReadCatalogXFA(store({twice}), false).isUsable);
    EXPECT_TRUE(alerts.empty());
    EXPECT_FALSE(ReadCatalogXFA(store({twice}), true).isUsable);
    EXPECT_EQ(alerts,
        std::vector<std::string>{"A form can have only one packet of the kind \"xfa:datasets\"."});
    // The end tag of the root is missing, so parsing fails. That adds two alerts to the one from
    // the repeated packet: the parser's own and the general one about damaged packets.
    EXPECT_FALSE(ReadCatalogXFA(store({opening + formTemplate}), true).xdp);
    ASSERT_EQ(alerts.size(), 3U); // what is wrong, and what that means
    EXPECT_NE(alerts.back().find("nothing in it is calculated"), std::string::npos);
}

// A form without one of its pieces would lose it with the next save.
TEST_F(StoredPackets, AreReadWholeOrNotAtAll)
{
    const CosDoc file = store({opening + formTemplate, datasets(""), closing});
    const CosObj damaged = Cos.getArrayItem(GetCatalogXFAEntry(file), 1);
    // No decoder has this name, so the stream can't be read. Loading must throw instead of going
    // on with the other two pieces.
    Cos.putDictEntry(damaged, "Filter"_atom, Cos.newName(file, false, "Odd"_atom));
    EXPECT_THROW(piCosDocument(file).loadPackets(), xqExFull);

    // What is left of a file that was cut off: a name whose stream is gone, empty or something
    // else.
    const auto alertsWhen = [&](auto damage) {
        const CosDoc cut = store({opening + formTemplate, datasets(""), closing});
        name(cut, {"template", "datasets", "postamble"});
        // The form is shown to be usable before the damage is done, and alerts is cleared, so
        // whatever is told afterwards comes from the damage alone.
        EXPECT_TRUE(ReadCatalogXFA(cut, true).isUsable);
        alerts.clear();
        damage(cut, GetCatalogXFAEntry(cut));
        EXPECT_FALSE(ReadCatalogXFA(cut, true).isUsable);
        return alerts;
    };
    const std::vector<std::string> told{"The form packets of the PDF document are damaged: nothing "
                                        "in it is calculated or checked any more."};
    // The items are name, stream, name, stream, name, stream. Place 3 is the stream of "datasets";
    // without it the names "datasets" and "postamble" follow each other.
    EXPECT_EQ(told, alertsWhen([](CosDoc, CosObj packets) { Cos.removeArrayItemAt(packets, 3); }));
    for (const bool isStream : {false, true})
        EXPECT_EQ(told, alertsWhen([&](CosDoc cut, CosObj packets) {
            const CosObj none = Cos.getNullObject();
            const ByteStream nothing = PeluSupport.openMemoryReadStream("", 0);
            // The name at place 2 is now followed by a stream of no bytes or by a dictionary.
            // Neither can stand for the lost packet.
            Cos.putArrayItem(packets, 3,
                isStream ? Cos.newStream(cut, true, nothing, 0, false, none, none, 0)
                         : Cos.newDictionary(cut, true, 0));
            PeluSupport.closeStream(nothing);
        }));

    // So it is with a form in a single stream.
    for (const bool isGone : {true, false}) {
        const CosDoc cut = store({opening + formTemplate + closing});
        const CosObj form = GetFormDict(cut);
        alerts.clear();
        // Either the object is gone while the form dictionary still had an entry for it, or
        // something that is neither a stream nor an array has taken its place. Both must be told
        // like a damaged array.
        if (isGone)
            Cos.destroyObject(GetCatalogXFAEntry(cut));
        else
            Cos.putDictEntry(form, "XFA"_atom, Cos.newDictionary(cut, true, 0));
        EXPECT_FALSE(ReadCatalogXFA(cut, true).isUsable);
        EXPECT_EQ(alerts, told);
    }
    alerts.clear();
    const CosDoc plain = store({opening + formTemplate + closing});
    // With the key itself removed, this is simply a PDF form without XFA, and there is nothing to
    // tell.
    Cos.removeDictEntry(GetFormDict(plain), "XFA"_atom);
    EXPECT_FALSE(ReadCatalogXFA(plain, true).isUsable);
    EXPECT_TRUE(alerts.empty());
}

TEST_F(StoredPackets, BecomeModelsWithTheirConfiguration)
{
    // Only the agent "pellumo" counts, so the locale is de_CH and not the fr of the agent before
    // it. The other settings each have a check below: a namespace left out of the data, blanks
    // trimmed from "note", no adjusting, and two addresses to choose from.
    const std::string config
        = "<config><agent name='other'><common><locale>fr</locale></common></agent>"
          "<agent name='pellumo'><common><data><excludeNS>urn:a</excludeNS>"
          "<excludeNS>urn:b</excludeNS><transform ref='note'><whitespace>trim</whitespace><rename/>"
          "</transform><adjustData>0</adjustData></data><locale>de_CH</locale>"
          "<versionControl sourceBelow='maintain'/></common>"
          "<present><submitUrl>http://a</submitUrl><submitUrl>http://b</submitUrl></present>"
          "</agent></config>";
    const auto dataWith = [](const std::string& index) {
        return datasets("<xfa:data><form1><note> x </note><b:c xmlns:b='urn:b'>1</b:c></form1>"
                        "</xfa:data><s:variables xmlns:s='urn:pellumo:server-context:1.0'>"
                        "<s:submitUrlIndex>"
            + index + "</s:submitUrlIndex></s:variables>");
    };
    piCosDocument form(store({opening + config + formTemplate + dataWith("1") + closing}));
    ASSERT_TRUE(form.loadPackets());
    EXPECT_EQ(form.configLocale, "de_CH");
    EXPECT_FALSE(form.adjustsData);
    EXPECT_EQ(form.getAppModel()->settings.sourceBelow, XFASourceBelow::maintain);
    EXPECT_EQ(form.getSubmitURL(false), "http://b");
    const XFADataModelImpl* data = GetXFADataModel(*form.getAppModel());
    ASSERT_TRUE(data);
    const XFANode record = const_cast<XFADataModelImpl*>(data)->getAliasNode()->getFirstChild();
    // The stored text was " x "; the transform has trimmed it. The element b:c is missing from the
    // data because its namespace urn:b is excluded.
    EXPECT_EQ(castObject<XFADataValueImpl>(record->resolveNode("note"_xq).get())->getValue(), "x");
    EXPECT_FALSE(record->resolveNode("c"_xq));

    // There is no eighth address for index 7, so the first is taken. This form also has no
    // template: loadPackets accepts that, while ReadCatalogXFA would not call such a form usable.
    piCosDocument another(store({opening + config + dataWith("7") + closing}));
    ASSERT_TRUE(another.loadPackets());
    EXPECT_EQ(another.getSubmitURL(false), "http://a");
}

// Without a configuration, the submit address can come from the element FSTARGETURL_ in the data.
// Only getSubmitURL(false) gives it here; with true the result is empty.
TEST_F(StoredPackets, DataMayBringAnAddress)
{
    piCosDocument form(store({opening
        + datasets("<xfa:data><FSTARGETURL_>http://c</FSTARGETURL_></xfa:data>") + closing}));
    ASSERT_TRUE(form.loadPackets());
    EXPECT_EQ(form.getSubmitURL(false), "http://c");
    EXPECT_EQ(form.getSubmitURL(true), "");
}

TEST_F(StoredPackets, MetadataNameTheMakers)
{
    showForm({});
    const CosDoc file = PDModel.getCosDoc(document);
    // The metadata isn't well-formed: the prefixes are undeclared and xap:CreatorTool is never
    // closed. Both names have to be found all the same, and the creator tool is the text of the
    // inner element, without its tag.
    Cos.putDictEntry(Cos.getDocRoot(file), "Metadata"_atom,
        MakeCosStringOrStream(file,
            "<pdf:Producer>Library</pdf:Producer><xap:CreatorTool>"
            "<xmp:CreatorTool>Designer</xmp:CreatorTool>",
            0));
    const piCosDocument form(file);
    EXPECT_EQ(form.getProducer(), "Library");
    EXPECT_EQ(form.getCreatorTool(), "Designer");
}

// One changed value changes one packet; whatever else the form has stays as it is.
TEST_F(StoredPackets, AreStoredWhereTheyHaveChanged)
{
    // The instruction before the root, the extra namespace and the attribute with a reference
    // belong to no packet, so they show whether the opening is kept as well. The data relies on
    // this root for its prefix xfa.
    const std::string root = "<?a b?><xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/' "
                             "xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/' uuid='&amp;'>";
    const std::string data = "<xfa:datasets><xfa:data><form1><a>1</a></form1></xfa:data>"
                             "</xfa:datasets>";
    const std::string foreign = "<odd xmlns='urn:odd'><b c='d' e='f'/></odd>";
    // This fits an array with names, where pair 1 is the template and its stream is item 3.
    const auto streamAt = [](CosDoc file, int pair) {
        return Cos.getArrayItem(GetCatalogXFAEntry(file), 2 * pair + 1);
    };

    // Names make no difference to a single stream, so that case simply runs twice. An array
    // without names has only 5 items, which don't fit the pairs of name and stream that reuse
    // needs.
    for (const bool isOneStream : {false, true})
        for (const bool isNamed : {true, false}) {
            CosDoc file = isOneStream ? store({root + formTemplate + data + foreign + closing})
                                      : store({root, formTemplate, data, foreign, closing});
            if (isNamed && !isOneStream)
                name(file, {"preamble", "template", "datasets", "odd", "postamble"});
            const CosObj entry = GetCatalogXFAEntry(file);
            piCosDocument form(file);
            ASSERT_TRUE(form.loadPackets());
            // The same, made anew with its attributes in another order.
            const xqElement made = form.getAppModel()
                                       ->getXMLElement()
                                       ->getElementsByTagNameNS("urn:odd"_xa, "b"_xa)
                                       .at(0);
            // Taking c away and setting it again puts it behind e. The text of the packet changes
            // but its meaning doesn't, so the entry must remain the very same object.
            made->removeAttributeNS({}, "c"_xa);
            made->setAttribute("c"_xa, "d"_xa);
            form.embedXDPStream(true);
            EXPECT_EQ(GetCatalogXFAEntry(file), entry);

            // Only an array with names lets single streams be reused; in the other cases there is
            // nothing to compare.
            const CosObj templateBefore = isNamed && !isOneStream ? streamAt(file, 1) : nullptr;
            // The value has a character that XML must escape and one that takes two bytes in
            // UTF-8, and both have to survive storing and reading.
            setValue(form, "2 <\xC3\xA9"_xq);
            form.embedXDPStream(true);
            EXPECT_EQ(Cos.getObjectType(GetCatalogXFAEntry(file)),
                isOneStream ? CosKind::stream : CosKind::array);
            if (templateBefore) {
                // Only the data has changed, so the template must still be the same stream object
                // and not an equal copy.
                EXPECT_EQ(streamAt(file, 1), templateBefore);
            }

            const StoredForm stored = ReadCatalogXFA(file, true);
            ASSERT_TRUE(stored.isUsable);
            const xqElementImpl* xdp = stored.xdp->getDocumentElement();
            EXPECT_EQ(xdp->getAttribute("uuid"_xa), "&"_xa);
            const std::vector<xqElement> packets = GetChildElements(xdp);
            // Template, datasets and the foreign packet are there once each. The foreign one is
            // kept because the file already had it.
            ASSERT_EQ(packets.size(), 3U);
            EXPECT_EQ(packets.back()->getNamespaceURI(), "urn:odd"_xa);
            piCosDocument again(file);
            ASSERT_TRUE(again.loadPackets());
            EXPECT_EQ(valueIn(again), "2 <\xC3\xA9");
        }
    EXPECT_TRUE(alerts.empty());
}

// Saves a form a thousand times to see that the objects of each former entry are given back.
TEST_F(StoredPackets, ThatAreStoredAgainTakeTheRoomOfTheFormer)
{
    const CosDoc file = store(
        {opening, formTemplate, datasets("<xfa:data><form1><a>1</a></form1></xfa:data>"), closing});
    piCosDocument form(file);
    ASSERT_TRUE(form.loadPackets());
    for (int i = 0; i < 1000; ++i) {
        setValue(form, xqString(std::to_string(i)));
        form.embedXDPStream(true);
    }
    // A new object's number shows how far the file's numbers have grown. If each of the 1000 saves
    // left just one object behind, it would be above 1000; below 700 means that numbers are used
    // again.
    EXPECT_LT(Cos.getObjectNumber(Cos.newDictionary(file, true, 0)), 700);
    piCosDocument again(file);
    ASSERT_TRUE(again.loadPackets());
    EXPECT_EQ(valueIn(again), "999");
}

TEST_F(StoredPackets, AreSelectedByTheirNames)
{
    using Names = std::vector<xqString>;
    // Gives a letter for each selected packet and a dash for each other one, in the order
    // datasets, pdf, form: "d-f" would be datasets and form.
    const auto selected = [](const XDPPacketNames& names, bool isExplicit) {
        std::string text;
        for (const xqAtom packet : {"datasets"_xa, "pdf"_xa, "form"_xa})
            text += IsXDPPacketSelected(names, packet, isExplicit) ? packet.view()[0] : '-';
        return text;
    };
    // Without a choice, datasets and pdf are selected, but neither counts as explicitly chosen. An
    // empty list is a choice as well, and selects nothing.
    EXPECT_EQ(selected(std::nullopt, false), "dp-");
    EXPECT_EQ(selected(std::nullopt, true), "---");
    EXPECT_EQ(selected(Names{}, false), "---");
    EXPECT_EQ(selected(Names{"*"}, false), "dpf");
    // The star selects everything but names nothing, so only "form" is explicit here. A leading
    // "-" turns the list round: all but "form" are chosen, and explicitly.
    EXPECT_EQ(selected(Names{"*", "form"}, true), "--f");
    EXPECT_EQ(selected(Names{"-", "form"}, true), "dp-");
    EXPECT_EQ(selected(Names{"form"}, false), "--f");
}

// The document, its metadata and its notes are packets, too.
TEST_F(StoredPackets, AreExportedWithTheDocument)
{
    // The stored form brings metadata of its own, "old", so the export can be seen to take that of
    // the document instead.
    const CosDoc file
        = store({opening + formTemplate + datasets("<xfa:data><form1><a>1</a></form1></xfa:data>")
            + "<xmpmeta>old</xmpmeta><odd/>" + closing});
    const HeldPage page = HeldPage::own(PDModel.acquirePage(document, 0));
    // Coordinates are fixed-point numbers with 16 bits behind the point, so 20 << 16 is 20.
    const PDAnnot note = PDModel.createPageAnnot(page.get(), -2, "Text"_atom, {0, 20 << 16, 0, 0});
    Cos.putDictEntry(
        PDModel.getAnnotCosObj(note), "Contents"_atom, NewStringObject(file, "Remember"));
    PDMetadata.setDocXMP(document,
        CAS::Text::fromBytes("<?xpacket begin=''?><x:xmpmeta xmlns:x='adobe:ns:meta/'>new"
                             "</x:xmpmeta><?xpacket end='w'?>")
            .handle());

    piCosDocument form(file);
    // Nothing is loaded yet. Without options only the data is exported; with the star come the
    // packets as they are stored, but neither the document nor its notes.
    EXPECT_THAT(namesIn(exported(form, {})), ElementsAre("datasets"));
    const XDPExportOptions all{std::vector<xqString>{"*"}};
    EXPECT_THAT(
        namesIn(exported(form, all)), ElementsAre("template", "datasets", "odd", "xmpmeta"));
    EXPECT_THAT(namesIn(exported(form, {std::vector<xqString>{}, "a.pdf"})), ElementsAre("pdf"));

    // From here on the form counts as loaded, and the same options also bring pdf and xfdf. The
    // value is set only in the model and not stored, so the export has to take it from there.
    form.isLoaded = true;
    setValue(form, "typed"_xq);
    const xqDocument xdp = exported(form, all);
    EXPECT_THAT(namesIn(xdp), ElementsAre("template", "datasets", "odd", "pdf", "xmpmeta", "xfdf"));
    const xqElementImpl* pdf = FirstChildElementNamed(xdp->getDocumentElement(), "pdf"_xa);
    // The document is text in Base64, inside a chunk two levels below the pdf packet.
    const xqNodeImpl* chunk = FirstChildElementNamed(pdf->getFirstChild(), "chunk"_xa);
    const xqElementImpl* xfdf = NextSiblingElementNamed(*pdf, "xfdf"_xa);
    EXPECT_EQ(NextSiblingElementNamed(*pdf, "xmpmeta"_xa)->getFirstChild()->getNodeValue(), "new");
    EXPECT_TRUE(FirstChildElementNamed(FirstChildElementNamed(xfdf, "annots"_xa), "text"_xa));

    CosDoc copy = nullptr;
    // The exported document must open as a PDF and hold the typed value, so the current data has
    // to be in the form inside it, too.
    ASSERT_EQ(pellumo::cos::openBytes(DecodeBase64(chunk->getFirstChild()->getNodeValue().view()),
                  pellumo::cos::pdfMark, copy),
        pellumo::cos::OpenResult::opened);
    piCosDocument embedded(copy);
    ASSERT_TRUE(embedded.loadPackets());
    EXPECT_EQ(valueIn(embedded), "typed");
    // The test opened this document itself, so it also has to close it.
    Cos.closeDocument(copy);
    EXPECT_TRUE(alerts.empty());
}

TEST_F(StoredPackets, TakeTheDataOfFiles)
{
    // Its id is what marks this stylesheet as the one for imported data. It turns <x><y>4</y></x>
    // into the <form1><a>4</a></form1> that the form expects.
    const std::string stylesheet
        = "<xsl:stylesheet xmlns:xsl='http://www.w3.org/1999/XSL/Transform' version='1.0' "
          "id='XFADataInputXSL'><xsl:template match='/'><form1><a><xsl:value-of select='/x/y'/>"
          "</a></form1></xsl:template></xsl:stylesheet>";
    const auto import = [](piCosDocument& form, const std::string& file) {
        xqFixedMemoryStreamFile stream(file);
        form.importXFAData(stream);
    };
    // The form begins with "1", and each import brings another value, so a check can't pass on
    // what an earlier import left.
    const std::string own = datasets("<xfa:data><form1><a>1</a></form1></xfa:data>");
    piCosDocument form(store({opening + formTemplate + own + closing}));
    ASSERT_TRUE(form.loadPackets());
    import(form, "<form1><a>2</a></form1>");
    EXPECT_EQ(valueIn(form), "2");
    import(form,
        opening + formTemplate + datasets("<xfa:data><form1><a>3</a></form1></xfa:data>")
            + closing);
    EXPECT_EQ(valueIn(form), "3");
    // An XDP without data, one with empty datasets, broken XML and an empty file all have to fail.
    // The value is still "3" after each, so the old data may only give way once the new has been
    // read.
    for (const std::string& wrong :
        {opening + formTemplate + closing, opening + datasets("") + closing, "<a>"s, ""s}) {
        EXPECT_THROW(import(form, wrong), xqExFull) << wrong;
        EXPECT_EQ(valueIn(form), "3");
    }
    piCosDocument transforming(store({opening + formTemplate + own + stylesheet + closing}));
    // The file has another structure than the form. The "0" in z must be passed over and the "4"
    // in y must arrive in field a.
    ASSERT_TRUE(transforming.loadPackets());
    import(transforming, "<x><z>0</z><y>4</y></x>");
    EXPECT_EQ(valueIn(transforming), "4");
}

// A document without XFA packets can still be exported as XDP: its fields become data. The names
// are chosen so that some can't be XML names as they stand, with a blank, a leading digit or a dot
// at the end.
TEST_F(StoredPackets, OfAPlainFormAreItsFields)
{
    showForm({textField("first name", "/V (a)"), textField("1st", "/V (b)"),
        textField("\xE9", "/V (c)"), textField("group.x", "/V (e)"),
        textField("secret", "/Ff 8192 /V (d)"), textField("No.", "/V (f)"),
        widget("list", "/FT /Ch /Ff 2097152 /Opt [(x) (y) (z)] /V [(x) (z)]")});
    piCosDocument form(PDModel.getCosDoc(document));
    form.loadDataForExport();
    EXPECT_THAT(namesIn(exported(form, {std::vector<xqString>{"*"}})),
        ElementsAre("datasets", "pdf", "xfdf"));
    // The data is made for the export alone; the file must not get an XFA entry from it.
    EXPECT_EQ(GetCatalogXFAEntry(PDModel.getCosDoc(document)), Cos.getNullObject());
    const XFANode fields = GetXFADataModel(*form.getAppModel())->getAliasNode()->getFirstChild();
    xqMemoryStreamFile stream;
    fields->saveXML(stream);
    const std::string xml(stream.getData());
    // The blank is dropped to make an element name, and the real name goes along in an attribute,
    // from which the conversion to XFDF below gets it back. The value of "secret" must not appear
    // at all.
    EXPECT_THAT(xml, HasSubstr("<firstname xfdf:original=\"first name\""));
    EXPECT_THAT(xml, Not(HasSubstr(">d<")));

    const xqDocument xfdf = ConvertXDPToXFDF(*parseXML(xml), false);
    std::string read;
    for (const xqElement& value : xfdf->getDocumentElement()->getElementsByTagNameNS(
             xfdf->getDocumentElement()->getNamespaceURI(), "value"_xa)) {
        // Fields without a value, such as "secret", are left out of the text that is compared.
        if (!value->hasChildNodes())
            continue;
        // The walk goes from the value outwards, so the inner name comes first: x in group reads
        // as "xgroup".
        for (const xqElementImpl* field = asElement(value->getParentNode());
             field->getLocalName() == "field"_xa; field = asElement(field->getParentNode()))
            read += field->getAttribute("name"_xa).view();
        read += "=" + std::string(value->getFirstChild()->getNodeValue().view()) + " ";
    }
    // The list has two values and appears twice. "No." comes back without its dot.
    EXPECT_EQ(read, "1st=b No=f first name=a xgroup=e list=x list=z \xC3\xA9=c ");
}

TEST_F(StoredPackets, AreReportedInOneForm)
{
    // The same form can be made with blanks between its packets or with another value. The
    // attributes are out of order and there is a comment, so the report has to bring them into one
    // form.
    const auto storeForm = [&](const std::string& space, const std::string& value) {
        return store({opening + space + formTemplate + "<!--c-->"
            + datasets("<xfa:data><form1><a b='1' a='2'>" + value + "</a></form1></xfa:data>")
            + space + closing});
    };
    const auto report = [](CosDoc file, std::int32_t kind) {
        return piCosDocument(file).getDocModAnalysis(kind).value();
    };
    // Kind 1 covers the data as well, so its report changes with the value. Kind 3 stays the same
    // when only the value does. Kind 0 gives an empty report.
    const std::string before = report(storeForm("", "1"), 1),
                      design = report(storeForm("", "1"), 3);
    EXPECT_THAT(before, HasSubstr("<a a=\"2\" b=\"1\">1</a>"));
    EXPECT_EQ(report(storeForm("\n ", "1"), 1), before);
    EXPECT_NE(report(storeForm("", "2"), 1), before);
    EXPECT_EQ(report(storeForm("", "2"), 3), design);
    EXPECT_EQ(report(storeForm("", "2"), 0), "");
    void* buffer = nullptr;
    std::int32_t length = 0;
    // The document is now the last one stored, with value "2", and its report of kind 3 equals
    // that for "1". The buffer passes to the caller, who has to free it with PeluSupport.
    ASSERT_TRUE(XFAGetDocModAnalysis(document, 3, &buffer, &length));
    EXPECT_EQ(std::string(static_cast<char*>(buffer), static_cast<std::size_t>(length)), design);
    PeluSupport.freeMemory(buffer);
    showForm({});
    // No form gives an empty report, but a form that can't be parsed gives none at all, and one
    // alert.
    EXPECT_EQ(piCosDocument(PDModel.getCosDoc(document)).getChangeAnalysis(), "");
    EXPECT_FALSE(piCosDocument(store({opening + "<a>"})).getChangeAnalysis());
    EXPECT_EQ(alerts.size(), 1U);

    piCosDocument open(storeForm("", "1"));
    ASSERT_TRUE(open.loadPackets());
    open.isLoaded = true;
    // The merge makes the form model, whose fields then appear in the report as they are while the
    // form is open. Asking twice must give the same, so reporting may not change the model.
    GetXFAFormModel(open.getAppModel(), true)->doMerge({});
    const std::string live = open.getChangeAnalysis().value();
    EXPECT_THAT(live, HasSubstr("<field "));
    EXPECT_THAT(live, HasSubstr(" name=\"a\""));
    EXPECT_EQ(open.getChangeAnalysis(), live);
}

TEST_F(StoredPackets, HideWhatASubmissionEncrypts)
{
    const CosDoc file = store(
        {opening, formTemplate, datasets("<xfa:data><form1><a>1</a></form1></xfa:data>"), closing});
    // The entry is remembered as an object, to see at the end that the very same one is back and
    // not a copy.
    const CosObj entry = GetCatalogXFAEntry(file);
    piCosDocument form(file);
    ASSERT_TRUE(form.loadPackets());
    XFAAppModelImpl& appModel = *form.getAppModel();
    // EncryptedData isn't in the file yet, but it is among the packets that may be added to it.
    CreatePacketNode(appModel,
        *parseXML("<EncryptedData xmlns='http://www.w3.org/2001/04/xmlenc#'/>")
             ->getDocumentElement());
    // Marking the data model keeps it out of what is written, so the submission has no datasets
    // packet.
    appModel.findModel(XFATag::dataModel)->setMarked(true);
    {
        const piCosDocument::SubmittedPackets packets(form);
        // This must do nothing while the submission lasts; otherwise the submitted entry would be
        // replaced and released under it.
        form.embedXDPStream(true);
        EXPECT_THAT(namesIn(ParseStoredXDP(file)), ElementsAre("template", "EncryptedData"));
    }
    // The end of the block has run the destructor of SubmittedPackets, which puts the former entry
    // back.
    EXPECT_EQ(GetCatalogXFAEntry(file), entry);
}

}
