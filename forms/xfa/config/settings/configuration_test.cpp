/*
 * Exercises the `config` packet end to end: a test writes a small packet as text, loads it into a
 * fresh document, then asks for settings by expression, reads the logged errors or saves the
 * document and searches the text. Defaults depend on the parent element, and a setting that was
 * merely read must not turn up in the saved text. Later tests merge a second packet into a loaded
 * one, where locks decide what may change, and follow file names through script and non-script
 * changes.
 */
#include "forms/xfa/config/settings/viewer_settings.h"
#include "forms/xfa/config/testing.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "pellumo/model/testing.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Wraps the content in a packet of this model. Without a version a null pointer is passed on, so
// just the test that is about versions names one.
const auto configOf = [](const std::string& content, const char* version = {}) {
    return packetOf<XFAConfigurationModelImpl>(content, version);
};

// Gives "(none)" where no setting is found, so that a missing setting can be told from one whose
// text is empty.
std::string setting(const Packets& document, const char* expression)
{
    XFAConfigurationValueImpl* value = FindXFASetting(document.model(), expression);
    return value ? value->getValueString().c_str() : "(none)";
}

}

TEST(Configuration, TypesAndDefaultsDependOnTheParent)
{
    const Packets document(configOf("<present><pdf><version/><compression><level>9</level>"
                                    "</compression></pdf><image><version/></image>"
                                    "<layout>panel</layout></present>"));
    // Both `version` elements are empty, so the value comes from the grammar, and the parent
    // decides which: 1.7 below `pdf`, 1.3 below `image`.
    EXPECT_EQ(setting(document, "present.pdf.version"), "1.7");
    EXPECT_EQ(setting(document, "$config.present.image.version"), "1.3");
    EXPECT_EQ(setting(document, "present.pdf.tagged"), "(none)");
    EXPECT_EQ(setting(document, "present.pdf.name"), "(none)");

    // Starts as true, so that the false expected below proves that the call wrote it.
    bool usedDefault = true;
    const XFAAttribute level
        = document.at<XFAConfigurationValueImpl>("present.pdf.compression.level")
              .getValueAndDefaultFlag(usedDefault);
    EXPECT_EQ(dynamic_cast<XFAIntImpl&>(*level).getValue(), 9);
    EXPECT_FALSE(usedDefault);
    EXPECT_EQ(document.at<XFAConfigurationValueImpl>("present.layout").getValue(),
        XFAAttribute(XFAEnumImpl::of(XFAPresentLayout::panel)));
    // The packet has no `type`, so its default is given and the flag turns true again.
    EXPECT_EQ(document.at<XFAConfigurationValueImpl>("present.pdf.compression.type")
                  .getValueAndDefaultFlag(usedDefault)
                  ->toString(),
        "none");
    EXPECT_TRUE(usedDefault);

    const XFASchema& schema = *document.model().getSchema();
    // `level` is a setting of `compression`, not of `present`. `pdf` may stand in `present`, but
    // has no value of its own, and fails in the same way.
    EXPECT_EQ(errorOf([&] { schema.getDefaultAttribute(XFATag::level, XFATag::present); }),
        XFAError::propertyNotFound);
    EXPECT_EQ(errorOf([&] { schema.getDefaultAttribute(XFATag::pdf, XFATag::present); }),
        XFAError::propertyNotFound);
    // Below a generic key the tag has no type: "x" is kept as text, though `level` holds an
    // integer below `compression`.
    EXPECT_EQ(schema.newAttribute(XFATag::level, "x", XFATag::configurationKey)->toString(), "x");
}

TEST(Configuration, AnEmptyOneIsMadeAndSavesOnlyWhatIsSet)
{
    const auto xfa = makeRef<XFAAppModelImpl>();
    // Asking must not make a model; that takes XFACreate::yes, after which a plain request finds
    // the same one.
    EXPECT_FALSE(GetXFAConfigurationModel(*xfa));
    XFAConfigurationModelImpl* model = GetXFAConfigurationModel(*xfa, XFACreate::yes);
    ASSERT_EQ(GetXFAConfigurationModel(*xfa), model);
    XFANodeImpl& present = *model->getElement(XFATag::present);
    // Reads a default through the node. The saved text below has no `copies`, so reading it did
    // not count as setting it.
    EXPECT_EQ(present.getElement(XFATag::copies)->getScriptProperty("")->getString(), "1");
    present.setScriptProperty("destination", "pdf"_xq);
    // None of the three elements on this path exists yet; createIfMissing makes them all, and they
    // are saved after `present`.
    model->assignNode("pellumo.own.choice", "7", XFAAssignMode::createIfMissing);

    xqMemoryStreamFile saved;
    XFAXMLStorage().saveStream(*xfa, saved, "format=\"raw\"");
    EXPECT_THAT(std::string(saved.getData()),
        HasSubstr("xci/3.0/\"><present><destination>pdf</destination></present>"
                  "<pellumo><own><choice>7</choice></own></pellumo>"));
}

TEST(Configuration, LoadingLogsWhatIsWrongAndGoesOn)
{
    // Nested 600 deep, which is more than the loader places. It reports that once and goes on with
    // what follows.
    std::string deep;
    for (int i = 0; i < 600; ++i)
        deep = "<k>" + deep + "</k>";
    // Each content is paired with the errors that it logs. A second `layout` counts as unknown
    // because one is allowed, and each unknown attribute is reported by itself. A comment inside a
    // number is no error, and below `driver` unknown names, attributes and mixed content are
    // accepted.
    for (const auto& [content, expected] : std::initializer_list<std::pair<std::string, Ids>>{
             {"<odd>1</odd>", {XFAError::unknownElement}},
             {"<layout/><layout/>", {XFAError::unknownElement}},
             {"<pdf odd='1' x='1'/>", {XFAError::unknownAttribute, XFAError::unknownAttribute}},
             {"<layout>book</layout><copies>x</copies>",
                 {XFAError::valueReplaced, XFAError::valueReplaced}},
             {"<copies>1<!-- and -->2</copies>", {}},
             {"<driver><odd any='1'>1</odd><odd>a<b/>c<![CDATA[d]]></odd></driver>", {}},
             {"<driver>" + deep + "</driver>", {XFAError::cannotBePlaced}},
         }) {
        // `destination` comes after the faulty content, so finding its value shows that loading
        // did not stop there.
        const Packets document(
            configOf("<present>" + content + "<destination>pdf</destination></present>"));
        EXPECT_EQ(document.errors(), expected) << content;
        EXPECT_EQ(setting(document, "present.destination"), "pdf");
    }
    // The unusable "x" is replaced in the model itself: the default 1 is what gets saved.
    EXPECT_THAT(Packets(configOf("<present><copies>x</copies></present>")).save(),
        HasSubstr("<copies>1</copies>"));
    EXPECT_EQ(Packets(configOf("", "3.4")).errors(), Ids{XFAError::packetTooNew});
}

TEST(Configuration, PasswordsAreNotKept)
{
    // Two `encryption` elements with a different password in each, so that neither kind of
    // password nor a repeated parent lets the text through to the saved document.
    const Packets document(
        configOf("<present><pdf><encryption><masterPassword>secret</masterPassword></encryption>"
                 "<encryption><userPassword>secret</userPassword></encryption></pdf></present>"));
    EXPECT_THAT(document.save(), Not(HasSubstr("secret")));
}

TEST(Configuration, TheViewersAgentIsRenamedUnlessTheFactorySaysNo)
{
    const std::string packet = configOf(
        "<agent name='pellumo'><pellumo7><dynamicRender>required</dynamicRender></pellumo7></agent>"
        "<agent name=''/>");
    // The agent with the viewer's name is now an element `pellumo`, and its child is found
    // directly below it. The other agent keeps its tag.
    EXPECT_EQ(Packets(packet)["pellumo.pellumo7"].getTag(), XFATag::pellumo7);
    EXPECT_EQ(Packets(packet)["agent"].getTag(), XFATag::agent);

    const auto factory = NewXFAConfigurationModelFactory();
    // With this option the same agent keeps the tag `agent`, and the expression `pellumo` finds it
    // by its name instead.
    factory->setOptions("config_doFixups", "true", false);
    EXPECT_EQ(Packets(packet, factory)["pellumo"].getTag(), XFATag::agent);
    // The prefix is checked before the rest: "form_" and a bare "_" fail as prefixes, while
    // "config_other" gets past that and fails as an option.
    for (const auto& [name, error] : {std::pair{"form_doFixups", XFAError::invalidOptionPrefix},
             {"_doFixups", XFAError::invalidOptionPrefix},
             {"config_other", XFAError::unknownOption}})
        EXPECT_EQ(errorOf([&] { factory->setOptions(name, "1", false); }), error) << name;
}

TEST(Configuration, OtherViewersSettingsHoldWhereThisOneHasNone)
{
    // An element without the setting is passed over, so `more` answers for the empty `other`, and
    // its blank text is trimmed to an empty one that still counts as found. An empty `pellumo`
    // hides the others altogether, as does an agent of that name.
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<const char*, std::optional<std::string>>>{
            {"<other><validate>preSave</validate></other>", "preSave"},
            {"<other/><more><validate> </validate></more>", ""},
            {"<pellumo/><other><validate>preSave</validate></other>", std::nullopt},
            {"<agent name='pellumo'><validate>prePrint</validate></agent>"
             "<other><validate>preSave</validate></other>",
                "prePrint"},
            {"<agent name='other'><validate>preSave</validate></agent>", std::nullopt},
            {"<present><validate>preSave</validate></present>", std::nullopt},
        }) {
        const Packets document(configOf(content));
        const std::optional<xqString> found
            = ReadViewerSetting(*document.model().getXMLElement(), {"validate"});
        // Compares presence first, since a missing setting and an empty one are different results.
        // The text is compared only where both exist.
        EXPECT_EQ(found.has_value(), expected.has_value()) << content;
        if (found && expected) {
            EXPECT_EQ(found->view(), *expected) << content;
        }
    }
}

TEST(Configuration, AttributesOfGenericElementsAreProperties)
{
    const Packets document(configOf("<pellumo><a x='1'/><b x='1' lock='1'/></pellumo>"));
    document["pellumo.a"].setScriptProperty("x", "2"_xq);
    EXPECT_EQ(document["pellumo.a"].getScriptProperty("x")->getString(), "2");
    // Reading an unknown name gives an error value and does not throw, whereas setting a property
    // of a locked element, as below, throws.
    EXPECT_TRUE(document["pellumo.a"].getScriptProperty("y")->isError());
    EXPECT_EQ(errorOf([&] { document["pellumo.b"].setScriptProperty("x", "2"_xq); }),
        XFAError::propertyNotSettable);
}

TEST(Configuration, ASecondPacketChangesWhatIsNotLocked)
{
    const std::string first
        = configOf("<present><destination lock='1'>pdf</destination><submitUrl>a</submitUrl>"
                   "<pdf><version>1.5</version><fontInfo><map><equate from='A' to='B'/>"
                   "<equate from='L' to='B' lock='1'/></map></fontInfo></pdf>"
                   "<common><versionControl sourceAbove='warn'/></common>"
                   "<ps lock='1'><jog>none</jog></ps></present>");
    const std::string second = configOf(
        "<present><destination>ps</destination><submitUrl>b</submitUrl><copies>3</copies><odd/>"
        "<pdf><version>1.6</version><fontInfo><map><equate from='A' to='C' validate='x'/>"
        "<equate from='L' to='C'/><equate from='N' to='1'/><equate from='N' to='2'/></map>"
        "</fontInfo></pdf><common><versionControl sourceAbove='error'/></common>"
        "<ps><jog>pageSet</jog></ps></present>");
    // The result must be the same whether both packets stand in one text or the second is loaded
    // into a finished document.
    for (const bool inOneFile : {true, false}) {
        const Packets document(inOneFile ? first + second : first);
        if (!inOneFile) {
            // Reading may put defaults into the model. They must not pass for values that the
            // first packet set, or the second could not replace them.
            readAllValues(document.model()); // its defaults are no obstacle
            document.load(second);
        }
        EXPECT_EQ(document.errors(),
            (Ids{XFAError::unknownElement, XFAError::locked, XFAError::invalidValue,
                XFAError::locked}));
        // The second packet is merged into the first, so one model remains, and one `config` in
        // the saved text.
        EXPECT_EQ(document.xfa->getChildCount(), 1u);

        const std::string saved = document.save();
        EXPECT_EQ(saved.find("<config"), saved.rfind("<config"));
        // Loads the saved text again, so that the checks below cover what was written and not just
        // what was in memory.
        const Document again(saved, NewXFAConfigurationModelFactory());
        // The locked `destination` stays, `copies` is added, `submitUrl` gains a second entry
        // after "a", and `version` goes from 1.5 to 1.6. The lock on `ps` also covers the `jog`
        // inside it.
        for (const auto& [expression, value] : {std::pair{"destination", "pdf"}, {"copies", "3"},
                 {"submitUrl[1]", "b"}, {"pdf.version", "1.6"}, {"ps.jog", "none"}})
            EXPECT_EQ(FindXFASetting(again["present"], expression)->getValueString(), value);
        EXPECT_EQ(again["present.common.versionControl"].getText(XFATag::sourceAbove), "error");
        std::vector<xqString> targets;
        for (XFANodeImpl* equate : again["present.pdf.fontInfo.map"].children())
            targets.push_back(equate->getText(XFATag::to));
        // Entries are matched by `from`: A goes from B to C, the locked L keeps B, and N is added
        // with 1 and then changed to 2 by its repetition. That leaves three entries, not five.
        EXPECT_THAT(targets, ElementsAre("C", "B", "2"));
    }

    // A lock on the first `config` itself keeps out everything in the second, even settings that
    // the first does not have.
    const Packets locked("<config lock='1'/>" + second);
    EXPECT_EQ(setting(locked, "present.copies"), "(none)");
    EXPECT_EQ(locked.xfa->getChildCount(), 1u);
}

TEST(Configuration, OnlyStylesheetsAreMapped)
{
    const Packets document(
        configOf("<present><common><data><uri>d</uri><xsl><uri>s</uri></xsl><outputXSL><uri>s</uri>"
                 "</outputXSL></data><template><xsl><uri/></xsl></template></common></present>"));
    PrefixMapper mapper;
    document.xfa->checkVersionCompliance(mapper);
    // The mapper is asked for "s" once, though two elements hold it. The data's own "d" and the
    // empty address of the template's stylesheet are not asked about.
    EXPECT_THAT(mapper.asked, ElementsAre("s"));
    EXPECT_EQ(setting(document, "present.common.data.outputXSL.uri"), "new/s");
}

using ConfigurationUri = pellumo::ModelTest;

TEST_F(ConfigurationUri, ANewNameIsLookedForBesideTheOldOneUnlessAScriptSetsIt)
{
    const std::string folder = os::mainBundle().resources;
    // The file named here does not exist; what counts is its folder, where the sample file lies.
    const Packets document(
        configOf("<present><output><uri>" + folder + "/missing.pdf</uri></output></present>"));
    auto& uri = document.at<XFAConfigurationUriImpl>("present.output.uri");
    // Reads the property anew at each call, since the value changes between the checks.
    const auto file = [&] { return xqFileId(uri.getScriptProperty("file")->getString()); };

    // Set from code, the bare name is looked for in the folder of the old one, and so an existing
    // file is found. A clone must keep that base path to find the same file.
    uri.setValue(XFAStringImpl::fromText("sample.pdf"));
    EXPECT_TRUE(file().fileExists());
    EXPECT_EQ(dynamic_cast<XFAConfigurationUriImpl&>(*uri.clone(XFADepth::deep)).getBasePath(),
        uri.getBasePath());
    for (const char* name : {"sample.pdf", "http://127.0.0.1:9/a"}) {
        // Set by a script, the name is taken as it stands: no folder is put before it, whether it
        // is a plain name or a web address.
        uri.setScriptProperty("", xqString(name));
        EXPECT_EQ(file().getName(), name);
    }
}
