/*
 * Compares canonical output with four references: what xmllint prints for whole documents, the
 * bytes that xmlsec1 shows before it digests subtrees and node sets, a saved and reparsed copy for
 * a tree changed in memory, and the input itself for a very deep tree. The first two tests share
 * one sample, wrapped in the same root tag, and run the tools in a Workbench, into which they
 * first write the input.
 */
#include "forms/xfa/security/xml/xml_serializer.h"

#include "forms/xfa/security/xml/testing.h"
#include "pellumo/testing/workbench.h"

#include <gtest/gtest.h>

namespace {

using enum CanonicalMethod;
using pellumo::Workbench;

// Holds the cases that canonical order and escaping turn on. For example, y:b and w:a both belong
// to urn:a, so their local names decide and w:a comes first; z:a follows, since urn:z sorts behind
// urn:a. The inner xmlns="" and the return to urn:default make declarations change twice on one
// path.
const std::string content = R"(
  <group xmlns="urn:default" xml:lang="fr" id="1" xmlns:id="urn:id" xmlns:q="urn:query">
    <row Id="r" z:a="1" b="&lt;&amp;>&quot;&#9;&#10;&#13;" y:b="2" a="" w:a="3" xmlns:w="urn:a"
         xmlns:z="urn:z"><!-- note -->a&lt;b&amp;c>d&#13;"é<![CDATA[<x>]]><?do it?><?done?>
      <plain xmlns="" xml:space="default"><y:deep y:k="v"><last xmlns="urn:default"/></y:deep></plain>
    </row>
  </group>)";
// Left open for each test to close. The xml: attributes and the unused prefix matter when a
// subtree is written alone: the inclusive methods carry them down to it, the exclusive ones don't.
const std::string rootTag
    = R"(<root xmlns:z="urn:z" xmlns:y="urn:a" xmlns:unused="urn:u" xml:lang="en" xml:space="preserve">)";

TEST(XMLSerializer, WholeDocumentsAreWhatXmllintWrites)
{
    // The DOCTYPE itself has no place in canonical XML, but the default attribute d that it
    // declares does. The comments and instructions outside the root check the line breaks that
    // separate them from it.
    const std::string text = "<?xml version='1.0'?>\n<!DOCTYPE root [<!ATTLIST root d CDATA 'e'>]>"
                             "<?first?> <!--before-->\n"
        + rootTag + content + "</root>\n<!--after--><?last one?>\n";
    const Workbench bench;
    bench.write("in.xml", text);
    const XMLSerializer serializer(parse(text));
    EXPECT_EQ(serializer.serializeToBuffer(inclusiveWithComments),
        bench.run("xmllint --c14n in.xml").output);
    EXPECT_EQ(serializer.serializeToBuffer(exclusiveWithComments),
        bench.run("xmllint --exc-c14n in.xml").output);

    // The enum has a fixed underlying type, so numbers without an enumerator can be cast to it and
    // passed on.
    EXPECT_EQ(serializer.serializeToBuffer(CanonicalMethod(4)),
        serializer.serializeToBuffer(inclusiveWithComments));
    EXPECT_EQ(
        serializer.serializeToBuffer(CanonicalMethod(7)), serializer.serializeToBuffer(inclusive));
    EXPECT_EQ(XMLSerializer().serializeToBuffer(inclusive), "");
}

TEST(XMLSerializer, SubtreesAndNodeSetsAreWhatXmlsecDigests)
{
    const Workbench bench;
    bench.write("key", "secret");
    // Signs a document whose only reference goes through an XPath filter with the condition and
    // then the method, and returns the text that xmlsec1 was about to digest.
    const auto digested = [&](const std::string& condition, const std::string& method) {
        bench.write("in.xml",
            rootTag + content
                + R"(<Signature xmlns="http://www.w3.org/2000/09/xmldsig#"><SignedInfo>
            <CanonicalizationMethod Algorithm="http://www.w3.org/2001/10/xml-exc-c14n#"/>
            <SignatureMethod Algorithm="http://www.w3.org/2000/09/xmldsig#hmac-sha1"/>
            <Reference URI='#xpointer(/)'><Transforms>
            <Transform Algorithm="http://www.w3.org/TR/1999/REC-xpath-19991116"><XPath>)"
                + condition + "</XPath></Transform><Transform Algorithm='" + method
                + R"('/></Transforms>
            <DigestMethod Algorithm="http://www.w3.org/2000/09/xmldsig#sha1"/><DigestValue/>
            </Reference></SignedInfo><SignatureValue/></Signature></root>)");
        const std::string output
            = bench.run("xmlsec1 --sign --hmackey key --store-references in.xml").output;
        // The line break is part of the mark, and the end mark is sought with the break before it,
        // so neither gets into the returned text.
        const std::string_view mark = "== PreDigest data - start buffer:\n";
        const std::size_t start = output.find(mark) + mark.size();
        return output.substr(start, output.find("\n== PreDigest data - end") - start);
    };

    // Has no Signature, unlike the text that xmlsec1 gets. That makes no difference as long as no
    // condition selects anything inside the Signature.
    const xqDocument document = parse(rootTag + content + "</root>");
    const std::string inRow = "ancestor-or-self::*[@Id]";
    // Leaves out an element between others, and some attributes.
    const std::string withHoles = "ancestor-or-self::*[@id] and name() != 'b' and "
                                  "not(ancestor-or-self::*[1][name() = 'plain'])";
    // Selects plain with all below it and the texts directly in row, but not row itself, so the
    // output has no single top element.
    const std::string siblings = "ancestor-or-self::plain or self::text()[parent::*[@Id]]";
    for (const auto& [method, uri] :
        std::initializer_list<std::pair<CanonicalMethod, const char*>>{
            {inclusiveWithComments, "http://www.w3.org/TR/2001/REC-xml-c14n-20010315#WithComments"},
            {inclusive, "http://www.w3.org/TR/2001/REC-xml-c14n-20010315"},
            {exclusiveWithComments, "http://www.w3.org/2001/10/xml-exc-c14n#WithComments"},
            {exclusive, "http://www.w3.org/2001/10/xml-exc-c14n#"},
        }) {
        // One deep node must give the same as the full list of the nodes in its subtree.
        EXPECT_EQ(
            XMLSerializer(named(document, "row")).serializeToBuffer(method), digested(inRow, uri));
        for (const std::string& condition : {inRow, withHoles, siblings}) {
            // The set isn't deep, so attributes have to be selected beside the other nodes.
            const auto nodes = selectAll(document, "(//. | //@*)[" + condition + "]");
            EXPECT_EQ(
                XMLSerializer(nodes, false).serializeToBuffer(method), digested(condition, uri))
                << uri << " " << condition;
        }
    }
}

TEST(XMLSerializer, BuiltTreesReadAsTheirSavedFiles)
{
    const xqDocument document = parse("<a xmlns='urn:a' xmlns:v='urn:v'><gone/><kept/></a>");
    const xqElement root = document->getDocumentElement();
    // Nothing declares p or q, and the ampersand in the namespace has to be escaped once a
    // declaration is written for it.
    const xqElement built = document->createElementNS("urn:p?a&b"_xa, "p:b"_xa);
    built->setAttributeNS("urn:q"_xa, "q:c"_xa, "1"_xa);
    built->setAttribute("gone"_xa, "1"_xa);
    built->appendChild(document->createElementNS(""_xa, "plain"_xa));
    // XML 1.0 doesn't allow the character U+0001, so the text expected below is "xy".
    built->appendChild(document->createTextNode("x\x01y"));
    root->appendChild(built);
    built->getAttributeNodeNS(""_xa, "gone"_xa)->setMarked(true, false);
    named(document, "gone")->setExcluded(true, true);
    named(document, "kept")->setMarked(true, true);
    named(document, "kept")->setKeepMark(true, true);

    // What saving leaves out and adds is taken from the saved file instead of being listed here.
    const xqDocument saved = parse(save(*document));
    for (const CanonicalMethod method : {inclusive, exclusive}) {
        const std::string expected = XMLSerializer(saved).serializeToBuffer(method);
        EXPECT_EQ(XMLSerializer(root, false).serializeToBuffer(method), expected);
        EXPECT_EQ(XMLSerializer(selectAll(document, "//. | //@*"), false, false)
                      .serializeToBuffer(method),
            expected);
        EXPECT_NE(XMLSerializer(root).serializeToBuffer(method).find("<gone>"), std::string::npos);
    }
    // The prefix v is declared though no name uses it, and so is the default namespace, which then
    // forces xmlns="" on plain. A prefix that isn't in scope adds nothing.
    const xqAtom listed[] = {"v"_xa, ""_xa, "unknown"_xa};
    EXPECT_EQ(XMLSerializer(built, false).serializeToBuffer(exclusive, listed),
        R"(<p:b xmlns="urn:a" xmlns:p="urn:p?a&amp;b" xmlns:q="urn:q" xmlns:v="urn:v" q:c="1">)"
        R"(<plain xmlns=""></plain>xy</p:b>)");
}

// A call for each of the 100,000 levels could exhaust the stack. The text is already canonical, so
// it serves as its own expected output; comparing inside EXPECT_TRUE keeps a failure from printing
// 700,000 characters.
TEST(XMLSerializer, DeepTreesNeedNoStack)
{
    std::string text;
    for (const char* tag : {"<a>", "</a>"}) {
        for (int level = 0; level < 100'000; ++level)
            text += tag;
    }
    EXPECT_TRUE(XMLSerializer(parse(text)).serializeToBuffer(inclusive) == text);
}

}
