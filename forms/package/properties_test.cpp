/*
 * Checks that properties survive commits, saves, aborts and reopening, and that documents which
 * break the rules set nothing. Packages are written to a.zip and mostly opened again before they
 * are asked, so that the answers come from the file and not from memory. The XML goes through
 * Expat, which makes the tests cover the event handler and the written text together.
 */
#include "forms/package/testing.h"
#include "forms/package/xml_parser.h"

#include <expat.h>

using pkg::EntryType;
using pkg::openRead;
using pkg::openWrite;
using pkg::PackageError;

namespace {

constexpr const char* documentPath = "META-INF/pkgproperties.xml";

// Passes Expat's C callbacks on to the handler. Both setters have to be called before parse(),
// which uses the pointers unchecked. Nothing is owned, so handler and stream must live until
// parse() returns.
class ExpatParser final : public pkg::IXMLParser {
public:
    void setEventHandler(pkg::IXMLParser_EventHandler& handler) override { handler_ = &handler; }
    void setInputStream(std::istream& stream) override { stream_ = &stream; }
    void parse() override
    {
        const std::string text(std::istreambuf_iterator<char>(*stream_), {});
        const XML_Parser parser = XML_ParserCreate(nullptr);
        XML_SetUserData(parser, handler_);
        // The handler's results are dropped and Expat goes on after a broken rule, so the handler
        // has to ignore later events by itself.
        XML_SetElementHandler(
            parser,
            [](void* data, const char* name, const char** attributes) {
                static_cast<pkg::IXMLParser_EventHandler*>(data)->startElement(name, attributes);
            },
            [](void* data, const char* name) {
                static_cast<pkg::IXMLParser_EventHandler*>(data)->endElement(name);
            });
        XML_SetCharacterDataHandler(parser, [](void* data, const char* text, int length) {
            static_cast<pkg::IXMLParser_EventHandler*>(data)->characters(
                text, static_cast<std::uint32_t>(length));
        });
        // The text goes in as one final piece. A document that isn't well-formed fails the test
        // here, so those below may break only the handler's rules.
        EXPECT_EQ(
            XML_Parse(parser, text.data(), static_cast<int>(text.size()), true), XML_STATUS_OK);
        XML_ParserFree(parser);
    }

private:
    pkg::IXMLParser_EventHandler* handler_ = nullptr;
    std::istream* stream_ = nullptr;
};

}

class PropertiesTest : public pkg::PackageTest {
protected:
    std::shared_ptr<pkg::zip::ZipPackage> reopen()
    {
        return open(path("a.zip"), openRead | openWrite, nullptr, &parser);
    }
    // A package with one file and this document.
    std::shared_ptr<pkg::zip::ZipPackage> withDocument(std::string_view document)
    {
        // Opened without a parser, so writeDocument() returns at once and the document stays
        // exactly as given.
        const auto package = open(path("a.zip"), openWrite);
        package->beginUpdate();
        put(*package, "a.txt", "a");
        put(*package, documentPath, document);
        package->commitUpdate();
        return reopen();
    }
    static std::string dateTimeOf(pkg::zip::ZipPackage& package)
    {
        return package.getFile("a.txt")->getProperty(pkg::kPkgPropDateTime);
    }
    // Packages get its address, so it is kept for the whole test.
    ExpatParser parser;
};

TEST_F(PropertiesTest, AreKeptInADocument)
{
    // Between them they hold all the characters that escapeXML() replaces, and one beyond ASCII
    // that it leaves alone. Unescaped, the \r\n would come back as a single \n.
    const std::string name = "a <&\">.txt", value = "1 < 2 &\t\"\u00e9\"\r\n";
    auto package = open(path("a.zip"), openWrite, nullptr, &parser);
    const auto file = package->getFile(name);
    EXPECT_EQ(errorOf([&] { file->setProperty(pkg::kPkgPropMacType, value); }),
        PackageError::notInUpdate);
    package->beginUpdate();
    put(*package, name.c_str(), "content");
    put(*package, "b.txt", "b");
    file->setProperty(pkg::kPkgPropMacType, value);
    // XML 1.0 can't hold this character even as a reference, so it has to be refused before it
    // gets into the store.
    EXPECT_EQ(
        errorOf([&] { file->setProperty(pkg::kPkgPropMacType, "\1"); }), PackageError::badArgument);
    EXPECT_EQ(errorOf([&] { file->setProperty(3, ""); }), PackageError::badArgument);
    package->commitUpdate();
    package->beginUpdate();
    // The package is open only for writing. Had the first commit not set isLoaded, writeDocument()
    // would try to load the document now.
    put(*package, "c.txt", "c");
    package->commitUpdate();

    // Updates that touch no property keep them; those that remove all remove the document.
    package = reopen();
    put(*package, "b.txt", "changed");
    package->save();
    package = reopen();
    // No property was asked for before save(), which loaded the document by itself and wrote it
    // anew.
    EXPECT_EQ(package->getFile(name)->getProperty(pkg::kPkgPropMacType), value);
    EXPECT_EQ(package->getFile("b.txt")->getProperty(pkg::kPkgPropMacType), "");
    EXPECT_EQ(get(*package, documentPath).find("b.txt"), std::string::npos);

    EXPECT_EQ(
        errorOf([&] { open(path("a.zip"))->getFile(name)->getProperty(pkg::kPkgPropMacType); }),
        PackageError::unsupported);
}

TEST_F(PropertiesTest, DocumentsThatBreakTheRulesCountForNothing)
{
    const std::string prop = "<prop key='datetime'>now</prop>";
    // In turn: unknown elements and a late package are allowed; a second entries, an entry outside
    // entries, a prop without a key, and entries below an unknown root are not.
    for (const auto& [document, expected] :
        std::initializer_list<std::pair<std::string, const char*>>{
            {"<pkgProperties><other/><entries><entry path='a.txt'>" + prop
                    + "<x/></entry></entries><package/></pkgProperties>",
                "now"},
            {"<pkgProperties><entries><entry path='a.txt'>" + prop
                    + "</entry></entries><entries/></pkgProperties>",
                ""},
            {"<pkgProperties><entry path='a.txt'>" + prop + "</entry></pkgProperties>", ""},
            {"<pkgProperties><entries><entry path='a.txt'>" + prop
                    + "<prop/></entry></entries></pkgProperties>",
                ""},
            {"<x><entries/></x>", ""},
        }) {
        const auto package = withDocument(document);
        // In the second row, "now" has reached the store before the second entries comes, so the
        // empty result shows that the store was put back.
        EXPECT_EQ(dateTimeOf(*package), expected) << document;
        package->save();
        // After a broken rule the store is empty but not loaded, so save() neither rewrites nor
        // removes the document.
        EXPECT_EQ(package->getEntryType(documentPath), EntryType::file) << "it isn't lost";
    }
    const auto package
        = withDocument("<pkgProperties><package>" + prop + "</package></pkgProperties>");
    // The place of the prop is allowed, so the error comes from setting the property: the handler
    // catches it, and loadDocument() throws it again after parsing.
    EXPECT_EQ(errorOf([&] { dateTimeOf(*package); }), PackageError::badArgument);
    EXPECT_EQ(dateTimeOf(*withDocument("<pkgProperties/>")), "");
}

TEST_F(PropertiesTest, AnAbortedUpdateBringsThemBack)
{
    const auto package
        = withDocument("<pkgProperties><entries><entry path='a.txt'>"
                       "<prop key='datetime'>now</prop></entry></entries></pkgProperties>");
    // This one isn't among the keys of the document, so the abort has to bring back properties of
    // both kinds.
    const std::string date = package->getFile("a.txt")->getProperty(pkg::kPkgPropDate);
    package->beginUpdate();
    package->getFile("a.txt")->setProperty(pkg::kPkgPropDate, "2100");
    package->getFile("a.txt")->setProperty(pkg::kPkgPropDateTime, "later");
    package->abortUpdate();
    EXPECT_EQ(package->getFile("a.txt")->getProperty(pkg::kPkgPropDate), date);
    EXPECT_EQ(dateTimeOf(*package), "now");

    package->beginUpdate();
    package->getFile("a.txt")->setProperty(pkg::kPkgPropDate, "2100");
    package->getFile("a.txt")->setProperty(pkg::kPkgPropExtra, "0102030405060708");
    package->commitUpdate();
    // Neither property is written to the document, so the new package has to find them elsewhere
    // in the file. The update also shows that another can follow an abort.
    EXPECT_EQ(reopen()->getFile("a.txt")->getProperty(pkg::kPkgPropDate), "2100");
    EXPECT_EQ(reopen()->getFile("a.txt")->getProperty(pkg::kPkgPropExtra), "0102030405060708");
}
