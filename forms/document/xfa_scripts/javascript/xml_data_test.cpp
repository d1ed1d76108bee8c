/*
 * Runs scripts against XMLData in an open document: reading, changing and searching parsed XML,
 * its errors, its lifetime under garbage collection, external entities and submission as XML.
 * Later scripts use what earlier ones left in global variables such as d.
 */
#include "forms/document/scripts/testing.h"
#include "pellumo/testing/web_server.h"

#include <gmock/gmock.h>

using namespace testing;

using XMLData = FormScriptTest;

TEST_F(XMLData, IsReadChangedAndSearched)
{
    showForm({});
    run("d = XMLData.parse('<r k=\"v\"><a>1</a><a>Zoë</a><g><b/></g></r>', false)");
    // The four nodes of r are the attribute k, both a and g. Text that a script sets must be
    // escaped when saved. Parsing again must leave d as it was: 2 from the new document and 1 from
    // d join to 21.
    for (const auto& [script, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"[d.r.a.value, d.r.k.value, d.r.nodes.length, d.r === d.r, typeof xfa]",
                "1,v,4,true,undefined"},
            {"d.r.g.b.value = '<é>'; /<b\\s*>&lt;é(>|&gt;)<.b/.test(d.r.g.saveXML())", "true"},
            {"XMLData.applyXPath(d, 'count(//a)') + XMLData.applyXPath(d, 'string(//a[2])')",
                "2Zoë"},
            {"[XMLData.applyXPath(d, '//a').length, XMLData.applyXPath(d, '//g') === d.r.g]",
                "2,true"},
            {"XMLData.applyXPath(d, '//none') + ' ' + XMLData.applyXPath(d, '1 = 1')", "null true"},
            {"XMLData.parse('<r><a>2</a></r>', false).r.a.value + d.r.a.value", "21"},
        })
        EXPECT_EQ(run(script), expected) << script;
    for (const auto& [script, error] : std::initializer_list<std::pair<const char*, int>>{
             {"XMLData.parse('<r>')", 14}, {"XMLData.parse()", 14}, {"XMLData.applyXPath(d)", 3},
             {"XMLData.applyXPath({}, '.')", 1}, {"XMLData.applyXPath(d.r, '.')", 1},
             {"XMLData.applyXPath(d.r.nodes, '.')", 1}, {"XMLData.applyXPath(d, '//[')", 14}})
        EXPECT_EQ(errorOf(script), error) << script;
}

TEST_F(XMLData, AnyOfItsObjectsKeepsTheRestAlive)
{
    showForm({});
    // From here on only the list is held. Each round makes 20 more documents and 80 MB of buffers
    // before it collects, so an item that nothing kept alive could lose its mark.
    run("list = XMLData.parse('<r><a>1</a></r>', false).r.nodes; list.item(0).mark = 5;");
    for (int round = 0; round < 3; ++round) {
        run("for (let i = 0; i < 20; ++i) { XMLData.parse('<r><a/></r>', false).r.a; new "
            "ArrayBuffer(4e6) }");
        ESHFT.collectGarbage(ESHFT.getObjectContext(ESHFT.getDocObject(document)));
    }
    EXPECT_EQ(run("[list.item(0).mark, list.item(0).xfa.data.r.a.value]"), "5,1");
}

TEST_F(XMLData, ReadsNoFileAndIsSubmittedAsXML)
{
    const pellumo::WebServer server;
    server.write("secret.txt", "sésame");
    showForm({textField("a")});
    const std::string path = (server.folder / "secret.txt").string();
    for (const std::string& name : {path, "file://" + path})
        EXPECT_THAT(run("XMLData.parse('<!DOCTYPE r [<!ENTITY e SYSTEM \"" + name
                        + "\">]><r>&e;</r>', false).saveXML()"),
            Not(HasSubstr("sésame")));
    run("submitForm({cURL: '" + server.url("/status/204")
        + "', cSubmitAs: 'XML', oXML: XMLData.parse('<r><a>é</a></r>', false).r})");
    // The request goes out while the application idles; 5000 turns of at least a millisecond end
    // the wait if it never comes.
    for (int turn = 0; turn < 5000 && server.requestCount() == 0; ++turn)
        pellumo::view::runIdle(1), usleep(1000);
    EXPECT_THAT(server.lastRequest(), AllOf(HasSubstr("application/xml"), HasSubstr(">é</a")));
}
