/*
 * Checks that the texts of XFADesign change with what the author made, and stay the same for
 * answers and for another way of writing the same XML. The first test edits a sample form in one
 * place per case, the second feeds in very deep nesting.
 */
#include "pellumo/security/xfa_design.h"

#include <gtest/gtest.h>

namespace pellumo::security {
namespace {

constexpr const char* form = R"(<x:xdp xmlns:x="xdp"><template xmlns="t"><subform name="f">
    <field name="land"><bindItems ref="$record.lands.land[*]"/></field>
    <field name="who" locale="ambient"><format><picture>9</picture></format></field>
    <field name="sum" w="9pt" h="8pt"><calculate><script>1</script></calculate></field></subform></template>
    <form xmlns="k"><subform name="f"><field name="who" locale="de"/></subform></form><config>1</config>
    <datasets><data><f><lands><land>Mali</land></lands><who>Ann</who></f></data></datasets></x:xdp>)";

// What differs, and for parts their path.
std::string compare(const XFADesign& one, const XFADesign& other)
{
    std::string changes;
    for (std::size_t i = 0; i < one.parts.size(); ++i) {
        // Parts are paired by position, so a case must not remove or move one; at throws when the
        // other form has fewer.
        const auto& [path, before] = one.parts[i];
        const XFADesign::Part& now = other.parts.at(i).second;
        changes += (before.choices != now.choices ? path + " choices " : "")
            + (before.look != now.look ? path + " look " : "")
            + (before.actions == now.actions ? "" : path + " actions ");
    }
    // Tells what the other form newly keeps. A changed locale is reported as "format" too.
    for (const XFADesign::Kept& kept : other.kept)
        changes += one.kept.contains(kept) ? "" : kept.path + (kept.isList ? " list " : " format ");
    return changes + (one.locales == other.locales ? "" : "locales ")
        + (one.settings == other.settings ? "" : "settings ");
}

TEST(XFADesign, IsAllButWhatPeopleFillIn)
{
    for (const auto& [old, changed, told] :
        std::initializer_list<std::tuple<std::string, std::string, std::string>>{
            {"Ann", "Bob", ""},
            {"Mali", "Peru", "f.land choices "},
            {"<picture>9", "<picture>99", "f.who look "},
            {"<script>1", "<script>2", "f.sum actions "},
            {"locale=\"de\"/>", "locale=\"en\"/>", ""}, // of whoever has filled it in
            {"locale=\"de\"/>", "><items>1</items></field>", "f.who list "},
            {"locale=\"de\"/>", "/><field name=\"sum\" locale=\"en\"/>", "f.sum format "},
            {"<config>1", "<config>2", "settings "},
            {"<config>", "<localeSet/><config>", "locales "},
            // As another program writes the same.
            {"w=\"9pt\" h=\"8pt\"", "h=\"8pt\"\n w='9pt'", ""},
            {"<template xmlns=\"t\"", "<template\n  xmlns=\"t\"", ""},
        }) {
        std::string other = form;
        // Changes the first occurrence. If the old text is not in the form, find returns npos and
        // replace throws, so a mistyped case cannot pass unnoticed.
        other.replace(other.find(old), old.size(), changed);
        EXPECT_EQ(compare(XFADesign{form}, XFADesign{other}), told) << changed;
    }
}

TEST(XFADesign, EndsWhereNoFormGoesOn)
{
    std::string nested = "<xdp><template>";
    for (int i = 0; i < 100'000; ++i)
        nested += "<subform name='longer'>";
    // Reading stops at depth 2000. Less xdp and template, that is 1998 subforms, each with its own
    // path; the template's empty path makes it 1999 parts. All 100,000 would need some 35 billion
    // characters of paths.
    EXPECT_LT(XFADesign{nested}.parts.size(), 2500);
}

}
}
