/*
 * Checks how the XFA entry of a PDF is read, turned into models and stored again. The fixture
 * writes XML into the entry, as one stream or as an array of them, with names in between where a
 * test wants them. Tests then read it with ReadCatalogXFA or load it into a piCosDocument, and
 * look at the resulting XML, models, settings and alerts. The last test also changes a value,
 * embeds the packets and reads the file once more.
 */
#include "forms/engine/xml/child_elements.h"
#include "forms/scripts/testing.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/client/packets/cos_document.h"
#include "forms/xfa/client/packets/stored_form.h"
#include "forms/xfa/data/nodes/data_value.h"

namespace {

// Kept apart from the end tag, so that tests can set packets between them or leave the form
// unclosed.
const std::string opening = "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'>";
const std::string closing = "</xdp:xdp>";
const std::string formTemplate = "<template xmlns='http://www.xfa.org/schema/xfa-template/3.3/'>"
                                 "<subform name='form1'><field name='a'/></subform></template>";

std::string datasets(const std::string& content)
{
    return "<xfa:datasets xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'>" + content
        + "</xfa:datasets>";
}

class StoredPackets : public FormScriptTest {
protected:
    // In one stream, or in an array of pieces.
    CosDoc store(const std::vector<std::string>& pieces)
    {
        showForm({});
        const CosDoc file = PDModel.getCosDoc(document);
        const auto stream
            = [&](const std::string& text) { return MakeCosStringOrStream(file, text, 0); };
        const CosObj all = Cos.newArray(file, false, 0);
        for (const std::string& piece : pieces) {
            append(all, stream(piece));
        }
        // A single piece becomes the entry itself; the array is then not stored.
        Cos.putDictEntry(
            GetFormDict(file), "XFA"_atom, pieces.size() == 1 ? stream(pieces[0]) : all);
        return file;
    }
    // Works from the front, where earlier names have already moved the streams: s0, s1 become n0,
    // s0, s1 and then, with the insert at 2, n0, s0, n1, s1.
    static void name(CosDoc file, const std::vector<std::string>& names)
    {
        const CosObj array = GetCatalogXFAEntry(file);
        for (std::size_t i = 0; i < names.size(); ++i)
            Cos.insertArrayItem(
                array, static_cast<std::int32_t>(2 * i), NewStringObject(file, names[i]));
    }
    static void append(CosObj array, CosObj item)
    {
        Cos.insertArrayItem(array, Cos.getArrayLength(array), item);
    }
};

TEST_F(StoredPackets, AreReadHoweverTheyAreCut)
{
    const std::string xdp
        = opening + formTemplate + datasets("<PeluformData><a>1</a></PeluformData>") + closing;
    // The second round cuts inside the template's namespace: the opening has 46 characters, so the
    // first 70 end just after the double slash of that name. An empty piece and one of a single
    // character follow, then the rest.
    for (const auto& pieces :
        {std::vector{xdp}, {xdp.substr(0, 70), "", xdp.substr(70, 1), xdp.substr(71)}}) {
        const StoredForm form = ReadCatalogXFA(store(pieces), true);
        EXPECT_TRUE(form.isUsable);
        EXPECT_TRUE(form.hadOldData);
        // The old PeluformData element has to come back as xfa:data, in the namespace of the
        // datasets packet around it.
        const xqNodeImpl* data = form.xdp->getDocumentElement()->getLastChild()->getFirstChild();
        EXPECT_EQ(data->getNodeName(), "xfa:data"_xa);
        EXPECT_EQ(data->getNamespaceURI(), data->getParentNode()->getNamespaceURI());
    }
    EXPECT_TRUE(alerts.empty());
}

TEST_F(StoredPackets, OfAFormThatCantBeUsedSaySo)
{
    showForm({});
    EXPECT_FALSE(ReadCatalogXFA(PDModel.getCosDoc(document), true).xdp);
    // Without a template the form isn't usable, yet that raises no alert.
    EXPECT_FALSE(ReadCatalogXFA(store({opening + datasets("") + closing}), true).isUsable);
    EXPECT_TRUE(alerts.empty());

    const std::string twice = opening + formTemplate + datasets("") + datasets("") + closing;
    // The second argument decides whether the reason is shown: the same form stays silent here and
    // raises an alert with true.
    EXPECT_FALSE(ReadCatalogXFA(store({twice}), false).isUsable);
    EXPECT_TRUE(alerts.empty());
    EXPECT_FALSE(ReadCatalogXFA(store({twice}), true).isUsable);
    EXPECT_EQ(alerts,
        std::vector<std::string>{"A form can have only one packet of the kind \"xfa:datasets\"."});
    // The XML breaks off before its end tag, so there is no document to return, and a second alert
    // joins the first.
    EXPECT_FALSE(ReadCatalogXFA(store({opening + formTemplate}), true).xdp);
    EXPECT_EQ(alerts.size(), 2U);
}

// A form without one of its pieces would lose it with the next save.
TEST_F(StoredPackets, AreReadWholeOrNotAtAll)
{
    const CosDoc file = store({opening + formTemplate, datasets(""), closing});
    const CosObj damaged = Cos.getArrayItem(GetCatalogXFAEntry(file), 1);
    Cos.putDictEntry(damaged, "Filter"_atom, Cos.newName(file, false, "Odd"_atom));
    // The filter is unknown, so the stream can't be decoded. Loading must raise an error then, not
    // go on without the datasets packet.
    EXPECT_NE(tryHost([&] { piCosDocument(file).loadPackets(); }), 0);
}

TEST_F(StoredPackets, BecomeModelsWithTheirConfiguration)
{
    // Only the agent named pellumo counts: fr, the locale of the other one, must not show up
    // below.
    const std::string config
        = "<config><agent name='other'><common><locale>fr</locale></common></agent>"
          "<agent name='pellumo'><common><data><excludeNS>urn:a</excludeNS>"
          "<excludeNS>urn:b</excludeNS><transform ref='note'><whitespace>trim</whitespace><rename/>"
          "</transform><adjustData>0</adjustData></data><locale>de_CH</locale>"
          "<versionControl sourceBelow='maintain'/></common>"
          "<present><submitUrl>http://a</submitUrl><submitUrl>http://b</submitUrl></present>"
          "</agent></config>";
    // The index counts from 0 and comes with the data: 1 picks the second of the two addresses,
    // while 7 is past the end and falls back to the first.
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
    // The transform trims the spaces around x. The element c is missing from the model because its
    // namespace, urn:b, is excluded.
    EXPECT_EQ(castObject<XFADataValueImpl>(record->resolveNode("note"_xq).get())->getValue(), "x");
    EXPECT_FALSE(record->resolveNode("c"_xq));

    piCosDocument another(store({opening + config + dataWith("7") + closing}));
    ASSERT_TRUE(another.loadPackets());
    EXPECT_EQ(another.getSubmitURL(false), "http://a");
}

TEST_F(StoredPackets, DataMayBringAnAddress)
{
    piCosDocument form(store({opening
        + datasets("<xfa:data><FSTARGETURL_>http://c</FSTARGETURL_></xfa:data>") + closing}));
    ASSERT_TRUE(form.loadPackets());
    EXPECT_EQ(form.getSubmitURL(false), "http://c");
    // With the data's own address left out nothing remains, since no configuration names one.
    EXPECT_EQ(form.getSubmitURL(true), "");
}

TEST_F(StoredPackets, MetadataNameTheMakers)
{
    showForm({});
    const CosDoc file = PDModel.getCosDoc(document);
    // This isn't a whole XML document: it has no single root and declares no prefixes. Of the
    // nested CreatorTool elements, the inner text must be found.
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
    // The datasets packet uses the xfa prefix that only the root declares, so it can't be read
    // without the root. The escaped uuid shows later whether the root's attributes survive
    // storing.
    const std::string root = "<?a b?><xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/' "
                             "xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/' uuid='&amp;'>";
    const std::string data = "<xfa:datasets><xfa:data><form1><a>1</a></form1></xfa:data>"
                             "</xfa:datasets>";
    const std::string foreign = "<odd xmlns='urn:odd'><b c='d'/></odd>";
    // In a named array, names have the even indexes and streams the odd ones: pair 1 is the
    // template's stream at 3.
    const auto streamAt = [](CosDoc file, int pair) {
        return Cos.getArrayItem(GetCatalogXFAEntry(file), 2 * pair + 1);
    };
    const auto change = [](piCosDocument& form) {
        XFANodeImpl* record = GetXFADataModel(*form.getAppModel())->getAliasNode()->getFirstChild();
        // One character that XML must escape and one outside ASCII; both have to survive storing
        // and reading.
        castObject<XFADataValueImpl>(record->getFirstChild())->setValue("2 <\xC3\xA9"_xq);
    };

    // Names apply only to arrays, so the one-stream layout simply runs twice.
    for (const bool isOneStream : {false, true})
        for (const bool isNamed : {true, false}) {
            CosDoc file = isOneStream ? store({root + formTemplate + data + foreign + closing})
                                      : store({root, formTemplate, data, foreign, closing});
            if (isNamed && !isOneStream)
                name(file, {"preamble", "template", "datasets", "odd", "postamble"});
            const CosObj entry = GetCatalogXFAEntry(file);
            piCosDocument form(file);
            ASSERT_TRUE(form.loadPackets());
            // Nothing has changed yet, so storing must leave the entry the same object.
            form.embedXDPStream(true);
            EXPECT_EQ(GetCatalogXFAEntry(file), entry);

            const CosObj templateBefore = isNamed && !isOneStream ? streamAt(file, 1) : nullptr;
            change(form);
            form.embedXDPStream(true);
            EXPECT_EQ(Cos.getObjectType(GetCatalogXFAEntry(file)),
                isOneStream ? CosKind::stream : CosKind::array);
            if (templateBefore) {
                // Only the datasets packet has changed, so the template must keep its stream
                // object.
                EXPECT_EQ(streamAt(file, 1), templateBefore);
            }

            const StoredForm stored = ReadCatalogXFA(file, true);
            ASSERT_TRUE(stored.isUsable);
            const xqElementImpl* xdp = stored.xdp->getDocumentElement();
            EXPECT_EQ(xdp->getAttribute("uuid"_xa), "&"_xa);
            const std::vector<xqElement> packets = GetChildElements(xdp);
            ASSERT_EQ(packets.size(), 3U);
            EXPECT_EQ(packets.back()->getNamespaceURI(), "urn:odd"_xa);
            // A new document object takes the value from the file, not from the models that were
            // changed.
            piCosDocument again(file);
            ASSERT_TRUE(again.loadPackets());
            XFANodeImpl* record
                = GetXFADataModel(*again.getAppModel())->getAliasNode()->getFirstChild();
            EXPECT_EQ(
                castObject<XFADataValueImpl>(record->getFirstChild())->getValue(), "2 <\xC3\xA9");
        }
    EXPECT_TRUE(alerts.empty());
}

}
