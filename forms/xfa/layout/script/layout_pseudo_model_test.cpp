/*
 * Lays out one small form over three pages and compares what scripts learn from $layout with the
 * places worked out by hand. The answers come back as text, so several are joined into one string.
 */
#include "forms/xfa/layout/testing.h"
#include "pellumo/testing/plugin_test.h"

using namespace XFATesting;

namespace {

using LayoutScripts = pellumo::PluginTest;

}

TEST_F(LayoutScripts, KnowWhereTheObjectsOfAFormStand)
{
    // The first page has no number, and the next one is page 5.
    const std::string body = "<contentArea x='10pt' y='10pt' w='180pt' h='100pt'/>"
                             "<medium stock='custom' short='200pt' long='150pt'/>";
    const LaidOutForm form(
        "<pageSet><pageArea name='Cover' numbered='0' initialNumber='5'><occur max='1'/>" + body
            + "</pageArea><pageArea name='P'><draw name='foot' y='120pt' w='9pt' "
              "h='9pt'/>"
            + body
            + "</pageArea></pageSet><field name='a' w='50pt' h='36pt'/>"
              "<subform name='S' layout='tb' x='3pt'><field name='b' w='72pt' h='60pt'/>"
              "<field name='c' w='50pt' h='60pt'/><field name='d' w='50pt' h='60pt'/></subform>",
        {}, {.root = "layout='tb'"});
    // "363" reads as 3 pages, a last number of 6 and 3 sheets.
    for (const auto& [script, expected] : {
             std::pair{"$layout.ready", "1"},
             {"Concat($layout.absPageCount(), $layout.pageCount(), $layout.sheetCount())", "363"},
             {"Concat($layout.absPage(Ref(a)), $layout.absPage(Ref(S)), $layout.absPage(Ref(S.d)))",
                 "002"},
             {"Concat($layout.page(Ref(a)), $layout.page(Ref(S)), $layout.page(Ref(S.c)))", "005"},
             {"Concat($layout.absPageSpan(Ref(S)), $layout.pageSpan(Ref(S)), "
              "$layout.pageSpan(Ref(a)))",
                 "320"},
             {"$layout.sheet(Ref(S.d))", "2"},
             {"a = 7 Concat($layout.absPage(S.d), $layout.absPage(S), $layout.page(a))", "200"},
             {"Concat($layout.w(Ref(S.b), \"in\"), \" \", $layout.h(Ref(S.b)), \" \", "
              "$layout.y(Ref(S)))",
                 "1 60 36"},
             {"Concat($layout.h(Ref(S), \"pt\", 1), \" \", $layout.h(Ref(S), \"pt\", 9))", "60 0"},
             {"$layout.pageContent(1, \"field\").length", "1"},
             {"$layout.pageContent(1, \"field\").item(0).name", "c"},
             {"$layout.pageContent(1, \"\", 1).length", "2"},
             {"$layout.pageContent(9).length", "0"},
         })
        EXPECT_EQ(form.run(script), expected) << script;
    // A class that isn't laid out as a box raises an error, whose message names it.
    EXPECT_NE(form.run("$layout.pageContent(0, \"text\")").find("text"), std::string::npos);
}
