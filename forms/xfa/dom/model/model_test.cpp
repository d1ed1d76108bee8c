/*
 * Tests models from the outside: most cases load a small document from a string, change it or run
 * something on it, and then look at its nodes, its error list or the saved XML. Where a change has
 * to be in the XML and not just in memory, the saved text is loaded into a second document. Tables
 * of cases build a fresh document for each row, so no row depends on the one before.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/messages.h"
#include "forms/xfa/dom/model/log_messages.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/dom/testing.h"
#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

using XFAModels = pellumo::HostTest;

std::string templateOf(const std::string& version, const std::string& content)
{
    // The version goes into the namespace unchecked, so tests can also pass text that is no
    // version, such as "x".
    return std::string("<template xmlns='") + XFANamespace::templateBase + version + "/'>" + content
        + "</template>";
}

const std::string oneField = "<subform name='s'><field name='f'/></subform>";

std::string namesOfChildren(XFANodeImpl& node)
{
    std::string names;
    // A space follows each name, the last one too, which is why the expected strings end in a
    // space.
    for (XFANodeImpl* child : node.children())
        names += std::string(child->getSOMName().view()) + " ";
    return names;
}

// Ignores the script and returns a fixed answer, so the result of a script tells which handler ran
// it.
struct Handler : XFAScriptHandler {
    Handler(const char* answer, XFAScriptMonitor* monitor)
        : XFAScriptHandler(monitor)
        , answer(answer)
    {
    }
    xqString getLanguage() const override { return "formcalc"; }
    std::unique_ptr<XFAScriptHandler> clone() const override
    {
        return std::make_unique<Handler>(*this);
    }
    XFAScriptValue execute(const xqString&, const xqString&, XFAActivityCode) override
    {
        return answer;
    }
    void checkSyntax(const xqString&) override { }

    // Just a pointer, shared by all clones: the text has to outlive them, as a string literal
    // does.
    const char* answer;
};

}

TEST_F(XFAModels, TextInPiecesBecomesOneNode)
{
    // Four pieces of text, two of them CDATA sections, stand around a comment. They join to "<a>b
    // d" in the first one's place, and the comment ends up behind them.
    const Document document(xdpOf("<subform name='s'><field name='f'><value><text><![CDATA[<a>]]>b"
                                  "<!-- c --> <![CDATA[d]]></text></value></field></subform>"));
    EXPECT_THAT(document.errors(), IsEmpty());
    XFANodeImpl& text = document["s.f.value.#text"];
    EXPECT_EQ(text.getChildCount(), 1u);
    EXPECT_EQ(GetXFANodeText(text).view(), "<a>b d");
    EXPECT_THAT(document.save(), HasSubstr("b d<!-- c --></text>"));
}

TEST_F(XFAModels, ErrorsTellTheLineAndReachTheApplicationModel)
{
    const Document document(xdpOf("\n<subform presence='shy'>\n<nonsense/></subform>"));
    const auto errors = document.xfa->getErrorList();
    ASSERT_EQ(errors.size(), 2u);
    EXPECT_EQ(
        errors[0].getMessageText().view(), "\"shy\" is not a valid value.\nThis is on line 2.\n");
    EXPECT_EQ(errors[0].severity, xfaWarning);
    EXPECT_EQ(errors[1].getMessageText().view(),
        "The element \"nonsense\" is not known.\nThis is on line 3.\n");
    document.xfa->clearErrorList();
    EXPECT_THAT(document.errors(), IsEmpty());
}

TEST_F(XFAModels, LoadingEndsHoweverItEnds)
{
    const Document document(templateOf("3.6", oneField));
    EXPECT_FALSE(document.xfa->isLoading());
    // The document has a template already, so loading a second one throws. Neither model may be
    // left in the loading state by that.
    EXPECT_EQ(errorOf([&] { document.load(templateOf("3.6", "")); }), XFAError::packetRepeated);
    EXPECT_FALSE(document.xfa->isLoading());
    EXPECT_FALSE(document.model().isLoading());
}

TEST_F(XFAModels, LoadXMLAppendsOrReplaces)
{
    // Each row gives ignoresRoot, the mode, the children expected after saving and reloading, and
    // whether the comment survives. The comment has no node, so replaceNodes leaves it and only
    // replaceAll removes it.
    const std::tuple<bool, XFALoadMode, const char*, bool> cases[] = {
        {false, XFALoadMode::append, "f outer ", true},
        {true, XFALoadMode::append, "f inner ", true},
        {true, XFALoadMode::replaceNodes, "inner ", true},
        {true, XFALoadMode::replaceAll, "inner ", false},
    };
    for (const auto& [ignoresRoot, mode, names, keepsComment] : cases) {
        // The second subform supplies the prototype that the loaded field refers to.
        const Document document(xdpOf("<subform name='s'><!--c--><field name='f'/></subform>"
                                      "<subform><field id='p' w='2in'/></subform>"));
        const std::string xml = std::string("<subform xmlns='") + XFANamespace::templateBase
            + "3.6/' name='outer'> <field name='inner' use='#p'/> </subform>";
        xqFixedMemoryStreamFile stream(xml);
        document["s"].loadXML(stream, ignoresRoot, mode);
        // Two dots search at any depth, as "inner" lies below "outer" in the first row. The width
        // can only come from the prototype, so this shows that the reference was resolved.
        EXPECT_EQ(document["s..inner"].getText(XFATag::w).view(), "2in");
        // Read from a reloaded copy, which proves that the XML was changed along with the nodes.
        EXPECT_EQ(namesOfChildren(Document(document.save())["s"]), names);
        EXPECT_EQ(document.save().find("<!--c-->") != std::string::npos, keepsComment);
    }
}

TEST_F(XFAModels, TheSettingsDecideAboutWhatIsTooNew)
{
    using Settings = XFAAppModelImpl::Settings;
    using enum XFAVersionVerdict;
    // Each row gives the settings, the version asked for, the verdict, and the model's version
    // afterwards. The model starts at 30: asking for 28 is allowed but doesn't lower it, 33 raises
    // it, and 37 is refused. A target of 31 makes 33 too high unless outputBelow is update.
    const std::tuple<Settings, XFAVersion, XFAVersionVerdict, XFAVersion> cases[] = {
        {{}, 28, allowed, 30},
        {{}, 33, allowed, 33},
        {{}, 37, refused, 30},
        {{.sourceAbove = XFASourceAbove::error}, 37, fatal, 30},
        {{.sourceBelow = XFASourceBelow::maintain}, 33, fatal, 30},
        {{.targetVersion = 31}, 33, refused, 30},
        {{.targetVersion = 31, .outputBelow = XFAOutputBelow::error}, 33, fatal, 30},
        {{.targetVersion = 31, .outputBelow = XFAOutputBelow::update}, 33, allowed, 33},
    };
    for (const auto& [settings, asked, verdict, versionThen] : cases) {
        const Document document(templateOf("3.0", ""));
        document.xfa->settings = settings;
        // Without a report the verdict is merely a question and must leave the version alone; the
        // second call below may raise it.
        EXPECT_EQ(document.model().judgeVersion({asked}, XFAReport::no), verdict);
        EXPECT_EQ(document.model().getVersion(), 30u);
        document.model().judgeVersion({asked}, XFAReport::yes);
        EXPECT_EQ(document.model().getVersion(), versionThen);
    }
}

TEST_F(XFAModels, TheNamespaceTellsTheVersion)
{
    // What can't be read as a version, such as "x" or "-1", becomes 36 without an error. "4.0" and
    // "1e300" are read as numbers, but are too high: they are cut to 36 and reported.
    const std::tuple<const char*, XFAVersion, bool> cases[]
        = {{"2.8", 28, false}, {"3.3", 33, false}, {"x", 36, false}, {"-1", 36, false},
            {"4.0", 36, true}, {"1e300", 36, true}};
    for (const auto& [text, version, isTooNew] : cases) {
        const Document document(templateOf(text, ""));
        EXPECT_EQ(document.model().getVersion(), version) << text;
        // Built from a count and a value: false gives an empty list, true a list with one
        // packetTooNew.
        EXPECT_EQ(document.errors(), std::vector<std::uint16_t>(isTooNew, XFAError::packetTooNew))
            << text;
    }
    // With this setting a version that is too new ends the loading with an exception instead of an
    // entry in the error list.
    const Document strict("<xfa/>");
    strict.xfa->settings.sourceAbove = XFASourceAbove::error;
    EXPECT_EQ(errorOf([&] { strict.load(templateOf("4.0", "")); }), XFAError::packetTooNew);
}

TEST_F(XFAModels, ANewNamespaceSparesForeignElementsAndRichText)
{
    // The document mixes template elements with one from a foreign namespace and a body without
    // any; only the template's own may follow the change.
    const Document document(templateOf("2.8",
        "<?embedIdentityFont Mono,,Serif?><subform name='s'><x "
        "xmlns='urn:x'/><field><value><exData>"
        "<body xmlns=''/></exData></value></field></subform>"));
    XFAModelImpl& model = document.model();
    model.setNamespace(model.getCurrentNS());
    EXPECT_EQ(document["s"].getNS(), model.getCurrentNS());
    EXPECT_THAT(document.save(), HasSubstr("<x xmlns=\"urn:x\"/>"));
    EXPECT_THAT(document.save(), HasSubstr("<body xmlns=\"\"/>"));

    // The original version outlives the new namespace. Setting 26 must survive saving and loading,
    // and 0 takes the instruction out of the XML.
    EXPECT_EQ(model.getOriginalVersion(), 28u);
    model.setOriginalVersion(26);
    EXPECT_EQ(Document(document.save()).model().getOriginalVersion(), 26u);
    model.setOriginalVersion(0);
    EXPECT_THAT(document.save(), Not(HasSubstr("originalXFAVersion")));

    // "Serif" matches as a part of the font's name. The empty entry between the two commas must
    // match nothing, or the second font would be accepted as well.
    EXPECT_TRUE(model.embedsIdentityFont("DejaVu Serif Bold"));
    EXPECT_FALSE(model.embedsIdentityFont("DejaVu Sans"));
}

TEST_F(XFAModels, PruningDropsDefaultsButNotWhatHidesAPrototype)
{
    // The subform loses presence="visible", which is the default, but keeps "odd", which the
    // schema doesn't know. The second field keeps the same default because it hides the
    // prototype's "hidden".
    const Document document(
        xdpOf("<subform name='s' presence='visible' odd=''><field id='p' presence='hidden'/>"
              "<field use='#p' presence='visible'/></subform>"));
    document.model().pruneDefaults(document.model());
    EXPECT_THAT(document.save(),
        HasSubstr(R"(<subform name="s" odd=""><field id="p" presence="hidden"/>)"
                  R"(<field use="#p" presence="visible"/>)"));
}

TEST_F(XFAModels, ScriptsReachModelsByTheirAliases)
{
    const Document document(xdpOf(oneField));
    XFAModelImpl& model = document.model();
    const auto create = [&](const char* className) {
        const XFAScriptValue arguments[] = {className, "made"};
        return *model.callScriptMethod("createNode", arguments);
    };
    EXPECT_EQ(castObject<XFANodeImpl>(create("field").getObject())->getName(), "made"_xa);
    EXPECT_EQ(errorOf([&] { create("template").toString(true); }), XFAError::cannotBePlaced);
    EXPECT_EQ(
        errorOf([&] { model.setScriptProperty("name", "other"); }), XFAError::propertyNotSettable);
    EXPECT_EQ(errorOf([&] { model.setScriptProperty("aliasNode", "text"); }),
        XFAError::wrongArgumentType);
    // Scripts write "event" without the "$" that the pseudo model's own name carries.
    EXPECT_EQ(document.xfa->getScriptProperty("event")->getObject(),
        document.xfa->getPseudoModel("$event"_xa));

    XFANodeImpl* subform = &document["s"];
    // From here on the model's alias leads to the subform, both as a script property and in an
    // expression with "$".
    model.setScriptProperty("aliasNode", subform);
    EXPECT_EQ(document.xfa->getScriptProperty("template")->getObject(), subform);
    EXPECT_EQ(&document["$template"], subform);
    // "f" lies below the subform, so the short name is found only with the subform as the context.
    model.setContextNode(subform);
    EXPECT_EQ(document["f"].getParent(), subform);
}

TEST_F(XFAModels, ANewDocumentHasOneEmptyPacketForEachFactory)
{
    const Document document(xdpOf(oneField, "<other/>"));
    document.xfa->addFactory(makeRef<Factory>());
    // Starts over: neither the field nor the "other" packet may turn up in the saved document.
    document.xfa->newDocument();
    document.model().appendChild(*document.model().createNode(XFATag::subform, "new"));
    document.xfa->appendChild(*document.xfa->createNode(XFATag::packet, "mine", "urn:mine"));

    const Document loaded(document.save());
    EXPECT_EQ(namesOfChildren(*loaded.xfa), "template mine ");
    EXPECT_EQ(namesOfChildren(loaded.model()), "new ");
    EXPECT_EQ(errorOf([&] { document.xfa->createNode(XFATag::field); }), XFAError::unknownElement);
    EXPECT_EQ(
        errorOf([&] { document.xfa->setText("x", XFATag::name); }), XFAError::propertyNotSettable);
}

TEST_F(XFAModels, TheLastHandlerOfALanguageRunsItsScripts)
{
    // Optional, so that it can be destroyed while the document and its handlers are still alive.
    std::optional<XFAScriptMonitor> monitor(std::in_place);
    const Document document(xdpOf(oneField));
    document.xfa->addScriptHandler(Handler("first", &*monitor));
    document.xfa->addScriptHandler(Handler("second", &*monitor));
    // Both handlers have the same language, and the content type leads to it; the later one has
    // taken the place of the first.
    EXPECT_EQ(document["s"].evaluateScript("", "application/x-formcalc").getString(), "second");

    XFAScriptHandler* handler = document.xfa->getScriptHandler("formcalc");
    // The temporaries and the replaced handler must have left the monitor, so that just the one in
    // use remains.
    EXPECT_THAT(monitor->getHandlers(), ElementsAre(handler));
    monitor.reset();
    // The monitor clears the handler's pointer when it goes, so none is left dangling.
    EXPECT_EQ(handler->getMonitor(), nullptr);

    // A round trip from the name to the code, to the enumeration value and back to the same text.
    // An activity without such a value, like calculate, gives nothing.
    for (const char* name : {"initialize", "click", "docClose", "mouseDown", "validationState"})
        EXPECT_EQ(XFAEnumImpl::of(
                      *XFAScriptHandler::getActivityValue(XFAScriptHandler::getActivityCode(name)))
                      ->toString(),
            name);
    EXPECT_FALSE(XFAScriptHandler::getActivityValue(XFAActivityCode::calculate));
}

TEST_F(XFAModels, KnowsCreatorsAndTheirBuilds)
{
    // Names are matched with regard to case, and an unknown one gives 0.
    EXPECT_EQ(XFACreatorInfo("XFA2_4", "").getCreatorCode(), 154);
    EXPECT_EQ(XFACreatorInfo("xfa2_4", "").getCreatorCode(), 0);
    // The build is the third part of the version. Empty parts don't count, so ".2..6.7116b" has
    // the parts 2, 6 and 7116b, and the letter after the digits is ignored. With two parts the
    // build is 0.
    for (const auto& [version, build] :
        {std::pair{"2.6.7116.0", 7116}, {"2.6", 0}, {".2..6.7116b", 7116}})
        EXPECT_EQ(XFACreatorInfo("", version).getBuild(), build) << version;
}

TEST_F(XFAModels, OverridesDecideWhichMessagesAreKept)
{
    const auto messenger = makeRef<XFALogMessengerImpl>();
    // An override of 0 drops the message, although it is sent with severity 5.
    messenger->severityOverrides[EngineError::indexOutOfRange] = 0;
    messenger->sendMessage(makeRef<XFALogMessageImpl>(xqMessage(EngineError::indexOutOfRange), 5));
    EXPECT_THAT(messenger->getMessages(), IsEmpty());

    // No override exists for this one, so it keeps severity 3. The space and line break at the end
    // of its text are cut off.
    messenger->sendMessage(
        makeRef<XFALogMessageImpl>(xqExFull(EngineError::internal, "Broken. \n"), 3));
    EXPECT_EQ(messenger->getHighestSeverity(), 3);
    const XFALogMessageData& data = messenger->getMessages().at(0)->data.at(0);
    EXPECT_EQ(data.text, "Broken.");
    // The pattern has no end mark, so more may follow the milliseconds.
    EXPECT_THAT(std::string(data.date.view()) + " " + std::string(data.time.view()),
        testing::ContainsRegex("^[0-9]{4}-[0-9]{2}-[0-9]{2} [0-9:]{8}\\.[0-9]{3}"));
}
