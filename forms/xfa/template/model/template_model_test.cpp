/*
 * Tests template models from loading to saving, mostly by building a Design from a piece of XML
 * and looking at its nodes, its logged errors or its saved text. The tests share no state but the
 * fixture, so each can run alone. Several are tables of input and expected result, and a new case
 * is best added as a row there. One test runs xmllint and needs it installed, and two read a
 * sample form by a relative path.
 */
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/model/reference_mapper.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/security/testing.h"
#include "forms/xfa/template/model/template_scripts.h"
#include "forms/xfa/template/svg/svg_queries.h"
#include "forms/xfa/template/testing.h"

#include <fstream>
#include <gmock/gmock.h>
#include <set>
#include <sstream>

using namespace XFATesting;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using enum XFACompatibilityFlag;

namespace {

struct Template : SecurityTest {
    static std::string everyElement()
    {
        std::ostringstream text;
        // The path is relative, so the tests must be started from the directory that holds
        // "resources". If the file can't be opened the text is empty, and the first test fails at
        // its count of tags.
        text << std::ifstream("resources/test-forms/every-element.xdp").rdbuf();
        return text.str();
    }
};

std::string configWith(const std::string& present)
{
    return std::string("<config xmlns='") + XFANamespace::configBase + "3.0/'><present>" + present
        + "</present></config>";
}

void collectTags(const XFANodeImpl& node, std::set<XFATag>& tags)
{
    // Both bounds are excluded, so text, opaque content and SVG don't count towards the number
    // expected below.
    if (node.getTag() > XFATag::hashXML && node.getTag() < SVGTag::hashText)
        tags.insert(node.getTag());
    for (const XFANodeImpl* child : node.children())
        collectTags(*child, tags);
}

}

TEST_F(Template, EveryElementLoadsAndReadingChangesNothing)
{
    const Design design(Design::Packets{everyElement()});
    std::set<XFATag> tags;
    collectTags(design.model(), tags);
    // A set holds each tag once, however often the form uses it. A new element in the grammar
    // needs a place in the sample form and a higher number here.
    EXPECT_EQ(tags.size(), 113) << "all but defaultUi, which names no widget";
    EXPECT_TRUE(design.xfa->testCompatibilityFlags(XFALayoutOverride::allowJaggedRowSplits));

    // Loading may leave the model marked as modified, so the mark is cleared first; whatever sets
    // it after this is due to reading. Derived values are read both before and after everything
    // else, so that a value worked out from others is asked for in both states.
    design.model().clearModified();
    readDerivedValues(design.model());
    readEverything(design.model());
    readDerivedValues(design.model());
    EXPECT_THAT(design.takeErrors(), IsEmpty());
    EXPECT_FALSE(design.model().isModified());

    // Reduces a document to its template in canonical form, without blank nodes, so that the order
    // of attributes and the indentation don't count as differences.
    const auto canonical = [&](const std::string& xml) {
        bench.write("in.xml", xml);
        return bench
            .run("xmllint --xpath \"//*[local-name()='template']\" in.xml | xmllint --noblanks "
                 "--exc-c14n -")
            .output;
    };
    const std::string original = canonical(everyElement());
    // Shows that the command gave real output with its spaces intact. Had it failed, both sides of
    // the next comparison could be equally empty and the test would pass for nothing.
    EXPECT_THAT(original, HasSubstr("  as it is "));
    EXPECT_EQ(canonical(design.save()), original);
}

TEST_F(Template, PicturesOfObjectsAreRead)
{
    const Design design(Design::Packets{everyElement()});
    XFANodeImpl* picture = design.at("rich.renderAs").getFirstChild();
    XFANodeImpl* caption = FindSVGGroup(picture, SVGGroup::caption);
    XFANodeImpl* span = caption->getLastChild()->getFirstChild();
    // The search starts from a span inside the caption and still finds the content group, which is
    // the caption's next sibling.
    EXPECT_EQ(FindSVGGroup(span, SVGGroup::content), caption->getNextSibling());
    EXPECT_EQ(GetSVGColor(span, SVGTag::fill), (XFARGB{255, 128, 0}));
    EXPECT_EQ(GetSVGLength(span, SVGTag::x).toString(), "1.5pt");
    EXPECT_EQ(GetSVGWidth(span).toString(), "10mm");
    // The text is a single space, which loading must not take for indentation.
    EXPECT_EQ(dynamic_cast<SVGTextDataImpl&>(*span->getFirstChild()).getText(), " ");
    const SVGTransform transform = GetSVGTransform(caption);
    EXPECT_EQ(std::tuple(transform.x.getValue(), transform.y.getValue(), transform.angle),
        std::tuple(10, 20, 90));
    // Blanks before, between and after the numbers are ignored, in any amount.
    EXPECT_THAT(ParseGlyphList("  12 7   300 "), ElementsAre(12, 7, 300));
}

TEST_F(Template, WhatIsWrongIsLoggedOrEndsTheLoad)
{
    // Two of these attributes are logged: "presence" for its value and "colour" for its name. The
    // huge rotation is accepted and the prefixed attribute is passed over in silence.
    const Design design("<field name='f' presence='there' colour='red' rotate='1e300' x:a='1' "
                        "xmlns:x='urn:x'/><layout/>");
    EXPECT_THAT(
        design.takeErrors(), ElementsAre(XFAError::unknownAttribute, XFAError::unknownAttribute));
    // A refused value doesn't stop the field from loading, and its presence reads as the default.
    EXPECT_EQ(design.field().getText(XFATag::presence), "visible");
    EXPECT_LE(std::stod(design.field().getText(XFATag::rotate).c_str()), 360);
    EXPECT_THAT(design.save(), Not(HasSubstr("<layout")));

    std::string deep;
    // The nesting is far deeper than a real form would have, and must end in an error rather than
    // use up the stack.
    for (int i = 0; i < 2000; ++i)
        deep = "<subform>" + deep + "</subform>";
    // Each of these ends the load. A dataGroup is refused as unknown though the name belongs to
    // another packet, and the second of two borders is refused because a field takes one.
    for (const auto& [content, error] : std::initializer_list<std::pair<std::string, int>>{
             {"<nonsense/>", XFAError::unknownElement}, {"<dataGroup/>", XFAError::unknownElement},
             {"<edge/>", XFAError::cannotContain}, {"<template/>", XFAError::unknownElement},
             {"<border/><border/>", XFAError::cannotContain}, {deep, XFAError::cannotBePlaced}})
        EXPECT_EQ(errorOf([&] { Design{content}; }), error) << content.substr(0, 30);
}

TEST_F(Template, OnlyWhatIsRelevantToTheConfiguredViewGetsNodes)
{
    const std::string config
        = configWith("<common><template><relevant>print</relevant></template></common>");
    for (const auto& [relevant, isLoaded] : std::initializer_list<std::pair<std::string, bool>>{
             {"-print", false}, {"+print", true}, {"screen", false}, {"-screen", true},
             {"print screen", true}, {"screen print", false}, {"-screen -print", false}}) {
        const Design design("<subform name='s' relevant='" + relevant + "'/>", "3.6", config);
        EXPECT_EQ(design.at("$").hasChildren(), isLoaded) << relevant;
        // Checked in both cases: an element that got no node must still be there, attribute and
        // all, when the form is saved.
        EXPECT_THAT(design.save(), HasSubstr(relevant));
    }
}

TEST_F(Template, FlagsFollowTheVersionTheInstructionAndTheConfiguration)
{
    const std::string base = XFANamespace::templateBase;
    struct Case {
        std::string version, instruction, configured;
        std::vector<XFACompatibilityFlag> on, off;
    };
    // A row gives the template's version, what follows the namespace in the originalXFAVersion
    // instruction, the behaviorOverride setting, and the flags that must then be on or off. In the
    // fourth row the stated 2.1 brings back the old event model but not the old positioning. In
    // the eighth the instruction turns displayDocTitle on and the configuration turns it off, and
    // the configuration wins. The last two rows ask for the same setting, which takes effect in
    // 3.0 but not in 3.3.
    for (const auto& [version, instruction, configured, on, off] : std::initializer_list<Case>{
             {"2.1", "", "", {legacyPositioning, legacyRendering, v35Layout}, {patchW3063202}},
             {"2.8", "", "", {v28Layout, v35Layout}, {v27Layout, legacyPositioning}},
             {"3.6", "", "", {firstLineSpacingAdjust}, {v35Layout}},
             {"3.3", "2.1/", "", {legacyEventModel}, {legacyPositioning}},
             {"3.0", "", "v2.8-layout:1", {v28Layout, v29Layout}, {v27Layout, v28Scripting}},
             {"2.8", "2.8/ v2.8-layout:0", "", {v29Layout}, {v28Layout}},
             {"3.3", "3.3/ v2.7-scripting:0", "", {v34Scripting}, {v30Scripting, v32Scripting}},
             {"3.6", "3.6/ DisplayDocTitle:1 v2.7-traversalOrder", "DisplayDocTitle:0",
                 {v29TraversalOrder}, {displayDocTitle}},
             {"3.3", "", "LegacyRendering:1", {}, {legacyRendering}},
             {"3.0", "", "LegacyRendering:1", {legacyRendering}, {}},
         }) {
        // The configuration comes last, and counts all the same. So does the stated version,
        // whatever the form has of later ones, as this list.
        const Design design(Design::Packets{xdpWith(
            templateOf(
                (instruction.empty() ? "" : "<?originalXFAVersion " + base + instruction + "?>")
                    + "<subform><traversal><traverse/></traversal><draw><value>"
                      "<exData contentType='text/html'><body "
                      "xmlns='http://www.w3.org/1999/xhtml'><ul>"
                      "<li>item</li></ul></body></exData></value></draw></subform>",
                version)
            + configWith("<behaviorOverride>" + configured + "</behaviorOverride>"))});
        for (const auto flag : on)
            EXPECT_TRUE(design.model().hasCompatibilityFlag(flag)) << version << int(flag);
        for (const auto flag : off)
            EXPECT_FALSE(design.model().hasCompatibilityFlag(flag)) << version << int(flag);
    }
    // A version newer than any known one still loads, with two errors logged.
    const Design future("", "4.0");
    EXPECT_TRUE(future.model().isCompatibilityFlagSet(patchW3063202));
    EXPECT_THAT(future.takeErrors(), ElementsAre(XFAError::packetTooNew, XFAError::unknownVersion));

    const auto empty = makeRef<XFAAppModelImpl>();
    // Without the second argument nothing is made. With it the first call makes a template, and
    // the next one must answer that same model instead of making another.
    EXPECT_FALSE(GetXFATemplateModel(empty.get()));
    XFATemplateModelImpl* made = GetXFATemplateModel(empty.get(), true);
    ASSERT_TRUE(made);
    EXPECT_EQ(made->getOriginalVersion(), 36);
    EXPECT_EQ(GetXFATemplateModel(empty.get(), true), made);
}

TEST_F(Template, ColoursAndGlobalNamesAreThoseThatPrototypesBring)
{
    // The first field has no name of its own and gets "a" from the prototype p, while its fill
    // gets the value of c. Neither is known until prototypes are resolved.
    const Design design("<field use='#p'><bind match='global'/><font><fill><color use='#c'/></fill>"
                        "</font></field><field name='a'/><field name='b'/>"
                        "<proto><color id='c' value='1,2,300'/><field id='p' name='a'/></proto>");
    // The 300 is cut down to 255. The colour is there once, though both the prototype and the
    // element that uses it stand for it, and it comes after white and the default XFARGB.
    EXPECT_THAT(std::vector(design.model().getResolver().getColors().begin(),
                    design.model().getResolver().getColors().end()),
        ElementsAre(XFARGB{255, 255, 255}, XFARGB{}, XFARGB{1, 2, 255}));
    EXPECT_TRUE(design.model().checkGlobalBinding(design.at("a[0]")));
    // It shares the name of the globally bound field but has no global bind itself. The field "b"
    // passes because nothing of that name is bound globally.
    EXPECT_FALSE(design.model().checkGlobalBinding(design.at("a[1]")));
    EXPECT_TRUE(design.model().checkGlobalBinding(design.at("b")));
}

TEST_F(Template, ScriptsAreCollectedByLanguage)
{
    // The calculation has no content type, so it is found when every type is asked for but not
    // under "js". The last field's script names another binding and must turn up in neither list.
    const Design design(
        "<variables><script name='s' contentType='js'>library</script></variables>"
        "<field name='f'><validate><script contentType='js'>check</script></validate>"
        "<calculate><script>sum</script></calculate>"
        "<event activity='exit'><script contentType='js'>leave</script></event></field>"
        "<field><calculate><script binding='other'>foreign</script></calculate></field>");
    const auto collect = [&](const char* type) {
        XFAListImpl scripts;
        design.xfa->collectScripts(scripts, type);
        std::string text;
        for (std::size_t i = 0; i < scripts.getLength(); ++i) {
            const auto& record = dynamic_cast<TemplateScriptRecord&>(*scripts.getItem(i));
            // Each record becomes name, kind and text run together: "f25leave" is field f, kind
            // 25, text "leave".
            text += record.node->getName().c_str() + std::to_string(int(record.kind))
                + record.text.c_str() + " ";
        }
        return text;
    };
    // The calculation comes before the validation, although the field states them the other way
    // round.
    EXPECT_EQ(collect(""), "s0library f1sum f3check f25leave ");
    EXPECT_EQ(collect("js"), "s0library f3check f25leave ");
    EXPECT_FALSE(design.at("f.calculate.script").checkAncestorPerms());
}

TEST_F(Template, ReferencesAreConvertedAndMapped)
{
    const std::string content = "<pageSet><pageArea name='p'/></pageSet><subform name='s'>"
                                "<breakBefore target='som(p)' leader='nowhere'/></subform>";
    // Version 2.4 still names targets by id, so "som(p)" becomes a reference to an id made from
    // the name p. In 2.6 the expression stays as it was written.
    for (const auto& [version, target] : {std::pair{"2.4", "#p_ID"}, {"2.6", "som(p)"}}) {
        const Design design(content, version);
        design.model().convertLegacyReferences();
        EXPECT_EQ(design.at("s.#breakBefore").getText(XFATag::target), target);
        // One error is expected where the target was converted, for the leader that names nothing,
        // and none where it was left alone. The comparison gives the 1 or 0.
        EXPECT_EQ(design.takeErrors().size(), *target == '#');
    }

    struct Mapper : ReferenceMapper {
        int calls = 0;
        void mapReference(XFANodeImpl&, XFATag, xqString& text) override
        {
            ++calls;
            // Replaces no characters at position 0, which puts "new/" in front of the reference.
            text.replace("new/", 0, 0);
        }
    } mapper;
    const Design design("<draw><value><image href='a'/></value></draw><draw usehref='a#id'/>"
                        "<draw><value><exData contentType='text/html'><p xmlns='"
        + std::string(XFANamespace::xhtml) + "'><a href='b?x#y'>b</a></p></exData></value></draw>");
    design.xfa->checkVersionCompliance(mapper);
    // Two calls are enough for the three references looked for below, of which "a" and "a#id"
    // differ only after the "#". The query and fragment of "b?x#y" must survive the mapping.
    EXPECT_EQ(mapper.calls, 2);
    for (const char* mapped : {"\"new/a\"", "\"new/a#id\"", "\"new/b?x#y\""})
        EXPECT_THAT(design.save(), HasSubstr(mapped));
}

TEST_F(Template, NormalisingLeavesWhatSaysSomething)
{
    // In the first row the fifth edge goes although it is round, being one too many, and the four
    // alike ones shrink to one. In the second the dashed edge keeps all four, while the hidden
    // fill goes. In the third the caption repeats the field's font, is empty without it and goes
    // too. In the last a stated placement is enough to keep an empty caption.
    for (const auto& [before, after] : std::initializer_list<std::pair<std::string, std::string>>{
             {"<border><edge/><edge/><edge/><edge/><edge cap='round'/></border>",
                 "<border><edge/></border>"},
             {"<border><edge/><edge/><edge stroke='dashed'/><edge/><fill "
              "presence='hidden'/></border>",
                 "<border><edge/><edge/><edge stroke='dashed'/><edge/></border>"},
             {"<font size='9pt'/><caption><font size='9pt'/></caption><margin topInset='0'/>",
                 "<font size='9pt'/>"},
             {"<value><text>kept</text></value><caption placement='top'/>",
                 "<value><text>kept</text></value><caption placement='top'/>"},
         }) {
        // The x of 0 must go and the w of 0 must stay, in every row.
        const Design design("<field w='0' x='0'>" + before + "</field>");
        design.model().pruneDefaults(design.model());
        // The expected text is loaded and written out as well, so that both sides are written in
        // the same way.
        EXPECT_EQ(GetXFANodeXMLText(design.at("#field")),
            GetXFANodeXMLText(Design("<field w='0'>" + after + "</field>").at("#field")));
    }
}
