/*
 * Exercises PDModel's name trees: growing one to ten thousand entries and emptying it, reading
 * trees laid out in other ways, and finding and opening embedded files by name. The fixture parses
 * PDF syntax into objects of its own document, so a test can write trees, names and values as
 * text. Results are compared as text too, through the value that lookUp finds and the keys that
 * namesOf lists in order of enumeration.
 */
#include "pellumo/content/elements.h"
#include "pellumo/cos/safe_file.h"
#include "pellumo/model/attached_files.h"
#include "pellumo/model/testing.h"
#include "pellumo/text/text.h"

#include <algorithm>
#include <random>

namespace pellumo {
namespace {

class NameTreesTest : public ModelTest {
protected:
    CosObj parse(std::string_view text)
    {
        return cos::parseInto(PDModel.getCosDoc(document), text);
    }

    // A tree's handle is that of its root dictionary, so a parsed dictionary serves as a tree
    // without createNameTree.
    PDNameTree treeFrom(std::string_view text) { return reinterpret_cast<PDNameTree>(parse(text)); }

    static std::string lookUp(PDNameTree tree, const std::string& name)
    {
        // The name goes in as bare bytes with a length, without the parentheses of PDF syntax. For
        // a missing entry the tests expect the text null.
        return cos::text(
            PDModel.getNameTreeEntry(tree, name.data(), static_cast<std::int32_t>(name.size())));
    }

    static std::vector<std::string> namesOf(PDNameTree tree)
    {
        std::vector<std::string> names;
        // The visitor is a plain function pointer and can't capture, so the vector travels through
        // data. Returning true asks for the next entry.
        PDModel.enumerateNameTree(
            tree,
            [](CosObj name, CosObj, void* data) {
                static_cast<std::vector<std::string>*>(data)->push_back(cos::text(name));
                return true;
            },
            &names);
        return names;
    }

    PDDoc document = newDocument(0);
};

TEST_F(NameTreesTest, GrowAndShrink)
{
    constexpr int count = 10000;
    const Atom name = internAtom("JavaScript");
    EXPECT_FALSE(PDModel.isNameTreeValid(PDModel.getNameTree(document, name)));
    const PDNameTree tree = PDModel.createNameTree(document, name);
    EXPECT_EQ(PDModel.createNameTree(document, name), tree);
    std::vector<std::string> names;
    for (int i = 0; i < count; ++i)
        names.push_back("n" + std::to_string(i));
    // The fixed seed keeps the order of insertion repeatable, while the entries still land all
    // over the tree and not just at its end.
    std::shuffle(names.begin(), names.end(), std::mt19937{1});
    for (const std::string& each : names)
        PDModel.putNameTreeEntry(tree, parse("(" + each + ")"), parse(each.substr(1)));
    // Putting a name that is there replaces its value, so the count below stays at 10000.
    PDModel.putNameTreeEntry(tree, parse("(n77)"), parse("(changed)"));

    const std::vector<std::string> listed = namesOf(tree);
    EXPECT_EQ(listed.size(), std::size_t{count});
    // Without the closing parenthesis the bare names are compared: n1 comes before n10, and n10
    // before n2.
    EXPECT_TRUE(std::ranges::is_sorted(listed, [](const std::string& a, const std::string& b) {
        return a.substr(0, a.size() - 1) < b.substr(0, b.size() - 1);
    }));
    for (const std::string& each : names)
        ASSERT_EQ(lookUp(tree, each), each == "n77" ? "(changed)" : each.substr(1));
    // These two miss at either end: n sorts before n0, and zzz after n9999.
    EXPECT_EQ(lookUp(tree, "n"), "null");
    EXPECT_EQ(lookUp(tree, "zzz"), "null");

    for (const std::string& each : names)
        if (each != "n5")
            PDModel.removeNameTreeEntry(tree, each.data(), static_cast<std::int32_t>(each.size()));
    EXPECT_EQ(namesOf(tree), std::vector<std::string>{"(n5)"});
    // This was the last entry. The emptied tree must still take a new one.
    PDModel.removeNameTreeEntry(tree, "n5", 2);
    PDModel.putNameTreeEntry(tree, parse("(again)"), parse("1"));
    EXPECT_EQ(lookUp(tree, "again"), "1");
}

TEST_F(NameTreesTest, OfOtherProgramsAreRead)
{
    // One branch has two levels of Kids, the other is a leaf. The name d falls in the gap between
    // the limits of c and e, and f lies beyond the last limit.
    const PDNameTree levels = treeFrom(
        "<< /Kids [<< /Limits [(a) (c)] /Kids [<< /Limits [(a) (b)] /Names [(a) 1 (b) 2] >>"
        " << /Limits [(c) (c)] /Names [(c) 3] >>] >> << /Limits [(e) (e)] /Names [(e) 5] >>] >>");
    std::string found;
    for (const char* name : {"a", "b", "c", "d", "e", "f"})
        found += lookUp(levels, name) + " ";
    EXPECT_EQ(found, "1 2 3 null 5 null ");
    PDModel.putNameTreeEntry(levels, parse("(d)"), parse("4"));
    EXPECT_EQ(namesOf(levels), (std::vector<std::string>{"(a)", "(b)", "(c)", "(d)", "(e)"}));

    EXPECT_EQ(lookUp(treeFrom("<< /Names [(z) 1 (a) 2 (m) 3] >>"), "a"), "2") << "out of order";
    EXPECT_EQ(lookUp(treeFrom("<< /Names [(z)] /Kids 5 >>"), "z"), "null");

    // A root that is twice its own kid.
    const CosObj root = Cos.newDictionary(PDModel.getCosDoc(document), true, 1);
    const CosObj kids = parse("[<< /Names [(a) 1] >>]");
    // The leaf has place 0, so the root follows it twice. The enumeration must come to an end and
    // list the leaf's key once.
    for (const std::int32_t place : {1, 2})
        Cos.putArrayItem(kids, place, root);
    Cos.putDictEntry(root, internAtom("Kids"), kids);
    EXPECT_EQ(namesOf(reinterpret_cast<PDNameTree>(root)), std::vector<std::string>{"(a)"});
}

TEST_F(NameTreesTest, HoldEmbeddedFiles)
{
    const PDNameTree files = PDModel.createNameTree(document, internAtom("EmbeddedFiles"));
    PDModel.putNameTreeEntry(files, parse("(a.txt)"), parse("<< /EF << /F 9 >> >>"));
    HostNameRecord name;
    name.bytes = "a.txt";
    name.length = 5;
    EXPECT_TRUE(PDModel.isEmbeddedFileValid(CoreTool.findEmbeddedFile(document, name)));
    // The length decides and not the end of the bytes: four of them spell a.tx, which has no
    // entry.
    name.length = 4;
    EXPECT_FALSE(PDModel.isEmbeddedFileValid(CoreTool.findEmbeddedFile(document, name)));
}

TEST_F(NameTreesTest, EmbeddedFilesOpenWhateverTheirNamesAreWrittenIn)
{
    const std::string form = cos::readWholeFile(saveToNewFile(newDocument(1), "form.pdf")).value();
    const PDNameTree files = PDModel.createNameTree(document, internAtom("EmbeddedFiles"));
    // The same kind of name in PDFDocEncoding, where octal 341 is á, in UTF-16 with a byte order
    // mark, and in UTF-8, where octal 303 255 is í.
    for (const char* name : {"(\\341.pdf)", "<FEFF00E9002E007000640066>", "(\\303\\255.pdf)"}) {
        const CosObj file = parse("<< /Type /Filespec /EF << >> >>");
        Cos.putDictEntry(Cos.getDictEntry(file, internAtom("EF")), internAtom("F"),
            content::newStreamOf(PDModel.getCosDoc(document), form));
        PDModel.putNameTreeEntry(files, parse(name), file);
    }
    FileSystem fileSystem = nullptr;
    Path folder = nullptr;
    model::getPortfolioRootFolder(document, &fileSystem, &folder);
    for (const char* name : {"á.pdf", "é.pdf", "í.pdf"}) {
        const HostText text = text::newTextFromString(name, 2);
        const Path path
            = PeluSupport.createPath(fileSystem, internAtom("DIPathWithASText"), text, folder);
        text::destroyText(text);
        EXPECT_EQ(PDModel.getPageCount(open(PDModel.openDoc(path, fileSystem, nullptr, true))), 1)
            << name;
        PeluSupport.releasePath(fileSystem, path);
    }
    PeluSupport.releasePath(fileSystem, folder);
}

}
}
