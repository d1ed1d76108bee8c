/*
 * Checks reading and writing of XML against each other, mostly by parsing a short text from
 * memory, writing the tree without a declaration and comparing the strings. The tests of the
 * progressive loader step through the elements while the rest is unread, and look at whether texts
 * after a KeepOnDisk instruction stay in the stream. Those on the plug-in fixture check the places
 * named in error messages, and references between real files in a temporary folder.
 */
#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/io/testing.h"
#include "forms/engine/xml/dtd.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/query/xpath.h"
#include "forms/engine/xml/xml_error_ids.h"
#include "pellumo/testing/plugin_test.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <string>

namespace {

// The stream ends with this function while the document lives on. That works because LoadXML
// passes no shared owner, without which no text stays behind in the stream.
xqDocument read(std::string_view text, const XMLLoadOptions& options = {})
{
    xqFixedMemoryStreamFile stream(text);
    return LoadXML(stream, options);
}

std::string write(
    xqDocumentImpl& document, xqXMLSaveOptions options = {}, const xqNodeImpl* node = nullptr)
{
    // The options are a copy, so the declaration can be dropped for each caller; expected strings
    // then start at the first node.
    options.hasDeclaration = false;
    xqMemoryStreamFile stream;
    SaveXML(document, stream, node, options);
    return std::string(stream.getData());
}

const xqXMLSaveOptions compact{.format = xqXMLSaveOptions::Format::compact};

}

TEST(XMLFiles, WhatIsReadIsWritten)
{
    // Tabs and line breaks in the attribute must come out as references, since a parser would turn
    // plain ones into blanks. The same goes for the carriage return in the text, which would be
    // read back as a line feed.
    for (const std::string text : {
             "<a/>",
             "<a b=\"1\" c=\"x&amp;y&quot;&#x9;&#xA;&#xD;'\">t&lt;&gt;&amp;&#xD;\"'</a>",
             "<?pi data?><!--c--><a>1<b>2</b>3<![CDATA[<&]]>4<!--x--><?p?></a><!--end-->",
             "<a xmlns=\"u\"><b xmlns=\"\"><c xmlns=\"u\"/></b></a>",
             "<p:a xmlns:p=\"u\" p:b=\"1\" p=\"2\" xml:lang=\"de\"><b xmlns:p=\"v\" "
             "p:b=\"1\"/></p:a>",
             "<a>\n  <b> x </b>\n  <b/>\n</a>",
             "<\xC3\xA4>\xF0\x9F\x98\x80</\xC3\xA4>",
         })
        EXPECT_EQ(write(*read(text), compact), text);
}

using XMLFileErrors = pellumo::PluginTest; // their texts are the plug-in's

TEST_F(XMLFileErrors, TellWhere)
{
    // Columns count from one: in the first text a blank, the three characters of <b> and the two
    // of </ come before the wrong name, which is therefore at column 7. The last text comes from
    // memory and names a local file, which must fail as malformed and not be read in.
    for (const auto& [text, place] : std::initializer_list<std::pair<const char*, const char*>>{
             {"<a>\n <b></a>", "2, column 7"},
             {"", "column 1"},
             {"<a", "line 1"},
             {"<?xml version=\"1.0\" encoding=\"unheard-of\"?><a/>", "line 1"},
             {"<!DOCTYPE a [<!ENTITY e SYSTEM \"/etc/hostname\">]><a>&e;</a>", "line 1"},
         }) {
        try {
            read(text);
            // Without this, a text that parses without an error would pass unnoticed.
            ADD_FAILURE() << text;
        } catch (xqExFull& error) {
            EXPECT_TRUE(error.hasMessageId(XMLError::malformed)) << text;
            EXPECT_TRUE(error.getMessageText().find(place)) << error.getMessageText().view();
        }
    }
}

TEST(XMLFiles, EntitiesGrowOnlySoFar)
{
    std::string text = "<!DOCTYPE a [<!ENTITY e0 \"" + std::string(1000, 'x') + "\">";
    // Each entity holds the one before ten times, so e8 stands for 1000 times 10 to the 8th, or
    // 100 billion characters, from a source of about 1500. The parser has to give up long before
    // it has built them.
    for (int i = 1; i < 9; ++i) {
        const std::string inner = "&e" + std::to_string(i - 1) + ";";
        text += "<!ENTITY e" + std::to_string(i) + " \"";
        for (int k = 0; k < 10; ++k)
            text += inner;
        text += "\">";
    }
    EXPECT_THROW(read(text + "]><a>&e8;</a>"), xqExFull);
}

TEST(XMLFiles, CharacterSets)
{
    const std::string xml = "<a>\xC3\xA4\xE3\x81\x82</a>";
    const xqDocument document = read(xml);
    for (const char* name : {"UTF-16LE", "UTF-16BE", "Shift_JIS"}) {
        xqMemoryStreamFile stream;
        stream.setCharConverter(xqCharConverter::createConverter(name).get());
        SaveXML(*document, stream, nullptr, compact);
        stream.seek(0);
        EXPECT_EQ(write(*LoadXML(stream), compact), xml) << name; // Shift_JIS lacks one of them
    }

    xqMemoryStreamFile stream;
    stream.setCharConverter(xqCharConverter::createConverter("ISO-8859-1").get());
    // ISO-8859-1 has no euro sign, and a character reference means nothing inside a CDATA section.
    // So the section has to be closed before the reference and opened again after it.
    SaveXML(*read("<a><![CDATA[<\xE2\x82\xAC>]]></a>"), stream, nullptr, compact);
    stream.seek(0);
    EXPECT_TRUE(stream.readRest().ends_with("<a><![CDATA[<]]>&#x20ac;<![CDATA[>]]></a>"));
}

TEST(XMLFiles, LargeTextsMayStayInTheirFile)
{
    const std::string text = "<a><?KeepOnDisk?><b>0123456789</b><?KeepOnDisk?><b>x&amp;y</b>"
                             "<?KeepOnDisk?><b>1<c>2</c>3</b></a>";
    auto stream = std::make_shared<xqFixedMemoryStreamFile>(text);
    XMLProgressiveLoader loader(stream);
    // The document is complete only once the loader has run dry.
    while (loader.nextLoadedElement()) { }
    const xqDocument document = loader.getDocument();
    // The root's first child is the instruction, its second the <b> whose text is wanted.
    auto* kept = static_cast<xqCharacterDataImpl*>(
        document->getDocumentElement()->getFirstChild()->getNextSibling()->getFirstChild());
    // Checked on both sides of the writing, which has to copy the text from the stream without
    // loading it into the node.
    EXPECT_FALSE(kept->isLoaded());
    EXPECT_EQ(write(*document, compact), text);
    EXPECT_FALSE(kept->isLoaded());
    EXPECT_EQ(kept->getData(), "0123456789");
    EXPECT_EQ(write(*document, compact), text);
}

TEST(XMLFiles, OnlyWhatReadsAsItStandsStaysOnDisk)
{
    // In each of these the bytes in the file differ from the text they stand for: an entity, a
    // line end that XML normalizes and a character reference. Leaving such a text in the file
    // would later give back the raw bytes.
    for (const auto& [inner, expected] :
        {std::pair{"&e;", "abc"}, {"1\r2", "1\n2"}, {"a&#9;", "a\t"}}) {
        const std::string text = "<!DOCTYPE a [<!ENTITY e \"abc\">]><a><?KeepOnDisk?><b>"
            + std::string(inner) + "</b>" + std::string(10'000, ' ') + "<c/></a>";
        XMLProgressiveLoader loader(std::make_shared<xqFixedMemoryStreamFile>(text));
        // The first element handed out is the root <a>; the next is the <b> under test.
        loader.nextLoadedElement();
        EXPECT_EQ(loader.nextLoadedElement()->element->getFirstChild()->getNodeValue(), expected);
    }
}

// They are never in memory as a whole, unless it turns out that they read otherwise.
TEST(XMLFiles, TextsMayBeLargerThanMemoryLikes)
{
    const std::string large(3'000'000, 'x');
    // An escape anywhere in the text forces all of it into memory, here 6,000,001 characters. A
    // child or a comment merely ends the first text node, which can stay in the file up to there.
    for (const auto& [inner, expected, staysInFile] :
        {std::tuple{large, large, true}, {large + "&amp;" + large, large + "&" + large, false},
            {large + "<c/>", large, true}, {large + "<!--c-->" + large, large, true}}) {
        const std::string text = "<a><?KeepOnDisk?><b>" + inner + "</b><d>e</d></a>";
        XMLProgressiveLoader loader(std::make_shared<xqFixedMemoryStreamFile>(text));
        while (loader.nextLoadedElement()) { }
        const xqNodeImpl* root = loader.getDocument()->getDocumentElement();
        auto* kept = static_cast<xqCharacterDataImpl*>(
            root->getFirstChild()->getNextSibling()->getFirstChild());
        EXPECT_EQ(kept->isLoaded(), !staysInFile);
        // Compared outside EXPECT_EQ, which would print millions of characters on a failure.
        EXPECT_TRUE(kept->getData().view() == expected);
        // The element after the large text shows that none of it leaks into what follows.
        EXPECT_EQ(root->getLastChild()->getFirstChild()->getNodeValue(), "e");
    }
}

TEST(XMLFiles, ElementsChangeWhileTheRestIsRead)
{
    const std::string text = "<a><?KeepOnDisk?><b>0123456789</b>" + std::string(10'000, ' ') + "<c>"
        + std::string(10'000, ' ') + "<d/></c><e/></a>";
    XMLProgressiveLoader loader(std::make_shared<xqFixedMemoryStreamFile>(text));
    loader.nextLoadedElement();
    EXPECT_EQ(loader.nextLoadedElement()->element->getFirstChild()->getNodeValue(), "0123456789");
    // One that is still open is thrown away, and the next can't be registered.
    const xqDocument document = loader.getDocument();
    // This is <c>, whose child <d/> is still to come. The parser must go on filling it although it
    // has left the tree, and then find its way back to the root for <e/>.
    document->getDocumentElement()->removeChild(loader.nextLoadedElement()->element.get());
    // A lone bracket is no valid expression, so the key fails when <e/> arrives; the loader still
    // has to finish.
    document->defineKey(""_xa, "e"_xa, "[", nullptr);
    while (loader.nextLoadedElement()) { }
    EXPECT_FALSE(document->getDocumentElement()->isOpen());
    EXPECT_EQ(document->getDocumentElement()->getLastChild()->getNodeName(), "e"_xa);
}

TEST(XMLFiles, ElementsComeAsTheyAreRead)
{
    // The blanks keep the end tag of <a> far behind its start, so the root is still open when it
    // is handed out, whereas <b/> and <c/> come out finished.
    const std::string text = "<a><b/>" + std::string(10000, ' ') + "<c/></a>";
    XMLProgressiveLoader loader(std::make_shared<xqFixedMemoryStreamFile>(text));
    for (const auto& [name, depth] : {std::pair{"a", 0}, {"b", 1}, {"c", 1}}) {
        const auto loaded = loader.nextLoadedElement();
        ASSERT_TRUE(loaded);
        EXPECT_EQ(loaded->element->getNodeName().view(), name);
        EXPECT_EQ(loaded->depth, depth);
        EXPECT_EQ(loaded->element->isOpen(), depth == 0);
    }
    EXPECT_FALSE(loader.nextLoadedElement());
}

TEST(XMLFiles, ASecondIdentifierIsLeftOut)
{
    // Only the repeated identifier goes. The attributes on both sides of it must survive, and so
    // must the element.
    EXPECT_EQ(write(*read("<a xml:id=\"x\"><b c=\"1\" xml:id=\"x\" d=\"2\"/></a>"), compact),
        "<a xml:id=\"x\"><b c=\"1\" d=\"2\"/></a>");
}

TEST(XMLFiles, WritingFollowsItsOptions)
{
    using Format = xqXMLSaveOptions::Format;
    // The default format breaks lines inside the tags, which adds no white space to the content.
    // The indented one replaces white space between elements, but puts no break between the text x
    // and <b/>, where it would become part of the text.
    const struct {
        const char* source;
        xqXMLSaveOptions options;
        const char* expected;
    } cases[] = {
        {"<a><b>t</b><c/></a>", {}, "<a\n><b\n>t</b\n><c\n/></a\n>"},
        {"<a>\n<b><c/></b></a>", {.format = Format::indented, .indentation = 2},
            "<a>\n  <b>\n    <c/>\n  </b>\n</a>"},
        {"<a>x<b/></a>", {.format = Format::indented}, "<a>x<b/>\n</a>"},
        {"<a b=\"'&quot;\"><c/></a>",
            {.format = Format::compact, .closesEmptyElements = true, .usesApostrophes = true},
            "<a b='&apos;\"'><c></c></a>"},
        {"<a x=\"1\" xmlns:c=\"u\" xmlns:b=\"v\" xmlns=\"w\"/>",
            {.format = Format::compact, .sortsNamespaces = true},
            "<a xmlns=\"w\" xmlns:b=\"v\" xmlns:c=\"u\" x=\"1\"/>"},
        {"<template xmlns=\"u\"><template xmlns=\"v\"/></template>",
            {.format = Format::compact, .templateNamespace = "w"_xa},
            "<template xmlns=\"w\"><template xmlns=\"v\"/></template>"},
        {"<a>\xC3\xA4</a>", {.format = Format::compact, .escapes = {.low = 128}}, "<a>&#xe4;</a>"},
    };
    // Sorted namespaces go by prefix, the default one first, and stand before other attributes.
    // The template namespace replaces that of the outer element only. With a low limit of 128, the
    // character 0xE4, which is 228, is written as a reference.
    for (const auto& [source, options, expected] : cases)
        EXPECT_EQ(write(*read(source), options), expected) << source;
}

TEST(XMLFiles, APartTakesItsNamespacesAlong)
{
    const xqDocument document
        = read("<p:a xmlns:p=\"u&amp;\" xmlns=\"v\"><p:b p:c=\"1\"><d xmlns=\"\"/></p:b></p:a>");
    const xqNodeImpl* part = document->getDocumentElement()->getFirstChild();
    // The part needs p, which only its ancestor declares. The default namespace v isn't used in it
    // and isn't taken along, so <d> has nothing to undo and loses its empty declaration.
    EXPECT_EQ(write(*document, compact, part), "<p:b xmlns:p=\"u&amp;\" p:c=\"1\"><d/></p:b>");

    // An element that was made without declarations gets those it needs.
    const xqElement added = document->createElementNS(""_xa, "e"_xa);
    document->getDocumentElement()->appendChild(added);
    // Below <a> the default namespace is v, so an element in no namespace must say so.
    EXPECT_TRUE(write(*document, compact).ends_with("<e xmlns=\"\"/></p:a>"));
}

TEST(XMLFiles, APrefixStandsForOneNamespaceInATag)
{
    const xqDocument document = read("<a/>");
    const xqElement element = document->createElementNS("u"_xa, "p:e"_xa);
    // Both attributes ask for the prefix that the element already uses for another namespace. One
    // tag can't bind p three times, so the element keeps it and the attributes get p1 and p2.
    element->setAttributeNS("v"_xa, "p:x"_xa, "1"_xa);
    element->setAttributeNS("w"_xa, "p:y"_xa, "2"_xa);
    EXPECT_EQ(write(*document, compact, element.get()),
        "<p:e xmlns:p1=\"v\" xmlns:p2=\"w\" p1:x=\"1\" p2:y=\"2\" xmlns:p=\"u\"/>");
}

TEST(XMLFiles, CommentsAndInstructionsEndWhereTheyShould)
{
    const xqDocument document = read("<a/>");
    xqElementImpl* root = document->getDocumentElement();
    // A comment may neither contain two hyphens in a row nor end in one, so a blank follows each
    // hyphen that would break this. An instruction gets one between the question mark and the
    // bracket that would end it.
    root->appendChild(document->createComment("--><b/>---"));
    root->appendChild(document->createProcessingInstruction("p"_xa, "?><b/>"));
    EXPECT_EQ(write(*document, compact), "<a><!--- -><b/>- - - --><?p ? ><b/>?></a>");
}

TEST(XMLFiles, WhatIsNoUTF8IsNotWritten)
{
    const xqDocument document = read("<a/>");
    xqElementImpl* root = document->getDocumentElement();
    // The lone byte 0xEB becomes U+FFFD, while the proper two-byte sequence after it is kept. The
    // cut-off sequence in the CDATA section below yields one replacement, not one for each byte.
    root->setAttribute("b"_xa, InternAtom("Zo\xEB & \xC3\xAB"));
    root->appendChild(document->createTextNode("caf\xE9"));
    root->appendChild(document->createComment("\x80-"));
    root->appendChild(document->createCDATASection("\xE2\x82"));
    EXPECT_EQ(write(*document, compact),
        "<a b=\"Zo\uFFFD &amp; \u00EB\">caf\uFFFD<!--\uFFFD- --><![CDATA[\uFFFD]]></a>");
}

TEST(XMLFiles, CDATASectionsAndMarks)
{
    const xqDocument document = read("<a><b/><c/></a>");
    xqElementImpl* root = document->getDocumentElement();
    // The end mark inside the data is split over two sections, the first ending in ]] and the
    // second starting with >. Reading them back must give one node with the whole text.
    root->appendChild(document->createCDATASection("x]]>y"));
    // A marked element is left out of the output unless writesMarked asks for it.
    root->getFirstChild()->setMarked(true, true);
    EXPECT_EQ(write(*document, compact), "<a><c/><![CDATA[x]]]]><![CDATA[>y]]></a>");
    EXPECT_EQ(read(write(*document, compact))->getDocumentElement()->getLastChild()->getNodeValue(),
        "x]]>y");
    EXPECT_TRUE(
        write(*document, {.format = xqXMLSaveOptions::Format::compact, .writesMarked = true})
            .starts_with("<a><b/>"));
}

TEST(XMLFiles, NamesOfCharacterSetsAndEntitiesThatNobodyDeclared)
{
    EXPECT_EQ(write(*read("<?xml version='1.0' encoding='utf8'?><a>\xF0\x9F\x98\x80</a>"), compact),
        "<a>\xF0\x9F\x98\x80</a>");
    // With an external DTD that isn't read, an undeclared entity is no error, as the DTD might
    // declare it. The reference stays as plain text, so its ampersand is escaped on writing.
    EXPECT_EQ(
        write(*read("<!DOCTYPE a SYSTEM 'a.dtd'><a>1&nbsp;2</a>"), compact), "<a>1&amp;nbsp;2</a>");
}

TEST(XMLFiles, DeepTreesNeedNoStack)
{
    // Depths at which code that calls itself for each level would run out of stack, first in a
    // content model and then in the elements.
    const std::string opening(50'000, '(');
    read("<!DOCTYPE a [<!ELEMENT a " + opening + "b" + std::string(50'000, ')') + ">]><a/>");

    std::string text;
    for (int i = 0; i < 200'000; ++i)
        text += "<a>";
    for (int i = 0; i < 200'000; ++i)
        text += "</a>";
    // Only the innermost element is empty: its <a></a> shrinks to <a/>, three characters fewer.
    EXPECT_EQ(write(*read(text), compact).size(), text.size() - 3);
}

TEST_F(XMLFileErrors, FilesReadFilesAndAreSavedInPlace)
{
    allowLocalReferences();
    // The process number keeps test runs at the same time out of each other's folder.
    const std::filesystem::path folder
        = std::filesystem::temp_directory_path() / ("pellumo-xml-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder / "inner");
    // Each of these streams is a temporary that closes at the end of its statement, so the
    // contents are on disk before anything is loaded.
    std::ofstream(folder / "e.xml") << "x<i/>y";
    std::ofstream(folder / "inner/a.dtd") << "<!ENTITY f SYSTEM 'f.xml'>";
    std::ofstream(folder / "inner/f.xml") << "<f/>";
    const xqString outer((folder / "outer.xml").string());
    std::ofstream(std::string(outer)) << "<!DOCTYPE a SYSTEM 'inner/a.dtd'><a>&f;</a>";
    // The entity f is declared in inner/a.dtd, so its file must be looked for in inner and not
    // beside outer.xml, where there is none.
    EXPECT_TRUE(write(*LoadXMLFile(xqFileId(outer), {.readsParameterEntities = true}), compact)
                    .ends_with("<a><f/></a>"));
    const xqString name((folder / "a.xml").string());
    const std::string content = "1x<i/>y2</a>";
    std::ofstream(std::string(name)) << "<!DOCTYPE a [<!ELEMENT a ANY><!ENTITY e PUBLIC 'p' "
                                        "'e.xml'>]><a><?KeepOnDisk?><b>0123</b>1&e;2</a>";
    const xqDocument document = LoadXMLFile(xqFileId(name));
    EXPECT_EQ(document->getDTDSchema()->getSystemId(), "e.xml");
    EXPECT_EQ(document->getDTDSchema()->getPublicId(), "p");
    // The instruction, <b>, the text 1x, <i/> and the text y2: the entity's text must join that
    // around the reference.
    EXPECT_EQ(document->getDocumentElement()->getLength(), 5U); // one text on each side

    xqFixedMemoryStreamFile fragment("<?xml version='1.0' encoding='US-ASCII'?><f/>");
    ParseXMLFragment(*document, fragment);
    // A fragment has a declaration and a stream of its own, neither of which may change what the
    // document says about its source.
    EXPECT_EQ(document->getSourceName(), name);
    EXPECT_EQ(document->getDeclaredEncoding(), "");

    // Overwrites the very file in which the text of <b> may still lie, so saving must not destroy
    // the text before it has been copied.
    SaveXMLToFile(*document, xqFileId(name), "UTF-8", nullptr, compact);
    EXPECT_TRUE(write(*LoadXMLFile(xqFileId(name)), compact).ends_with("<b>0123</b>" + content));
    std::filesystem::remove_all(folder);
}
