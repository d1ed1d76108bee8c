/*
 * Builds small PDF files from text, runs the checker over them and compares the dump and the
 * object list with what is expected. A test calls make, or opens a file itself, and the document
 * stays in the fixture for the runs that follow. Then check empties the checker file, runs and
 * returns the dump, while checkThrough passes that dump through a shell command first. The later
 * tests turn to XFA names, to other PDF tools as a second opinion, and to loops, depth and damaged
 * objects.
 */
#include "forms/tools/dialogs/checker/doc_checker.h"

#include "forms/fields/testing.h"
#include "forms/xfa/form/testing.h"
#include "pellumo/testing/workbench.h"

namespace {

// The length is counted from the data, so a test can change a stream without touching its
// dictionary.
std::string stream(const std::string& entries, const std::string& data = "")
{
    return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>stream\n" + data
        + "\nendstream";
}

// The box of 5 by 5 at the origin is where the rectangles in the expected dump start from.
std::string form(const std::string& entries, const std::string& data = "")
{
    return stream("/Subtype/Form/BBox[0 0 5 5]" + entries, data);
}

class DocCheckerTest : public FieldsTest {
protected:
    // The catalog is object 1, the one page 3, and the given objects count from 4.
    void make(const std::string& catalog, const std::string& page, std::vector<std::string> objects)
    {
        objects.insert(objects.begin(),
            {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 50.5]" + page + ">>"});
        // No cross-reference table is written, so the host has to find the objects by their "N 0
        // obj" lines. Numbering them in the order of the vector is what makes references such as
        // "8 0 R" in the tests come out right.
        std::string file = "%PDF-1.7\n";
        for (int number = 0; const std::string& object : objects)
            file += std::to_string(++number) + " 0 obj\n" + object + "\nendobj\n";
        // Documents made in a loop get names of their own, 1.pdf and then 2.pdf, so a new one
        // doesn't overwrite the file of the one before.
        const std::string name = std::to_string(++made) + ".pdf";
        bench.write(name, file + "trailer<</Root 1 0 R>>\n%%EOF\n");
        document = openFile(bench.folder / name);
    }
    static std::string formEntry(const std::string& entries)
    {
        // The key comes from the engine's own atom, so the tests find the form dictionary under
        // the same name as the engine does.
        return std::string{"/"} + Core.getAtomString(formDictKey) + "<<" + entries + ">>";
    }

    void run(bool checksXFA = false, bool lists = true)
    {
        // doc.PdF is just a path here: it is printed in the header and gives the object list its
        // name, doc.afOut. The checker is a temporary, so it is gone, and its file closed, when
        // this returns, also after an error.
        CDynamicDocChecker{xqString{(bench.folder / "check.txt").c_str()}, document,
            xqString{(bench.folder / "doc.PdF").c_str()}, "PostLoad", checksXFA}
            .run(lists);
    }
    std::string check(bool checksXFA = false)
    {
        // The checker needs the file to exist and appends to it, so an empty one is put in place
        // before the run.
        bench.write("check.txt", "");
        run(checksXFA);
        return bench.read("check.txt");
    }
    // The dump, as a command leaves it.
    std::string checkThrough(const std::string& command, bool checksXFA = false)
    {
        check(checksXFA);
        return bench.run("<check.txt " + command).output;
    }

    pellumo::Workbench bench;
    int made = 0;
};

TEST_F(DocCheckerTest, DumpsAndChecksEveryPart)
{
    // The objects from 4 on are the page content, the forms A, B and C, the merged field a (8),
    // the field b (9) with its widgets 10 and 11, the appearance 12, the shared stream 13, the
    // font 14, the structure tree 15 to 18, the script 19 and the nested form 20. Several links
    // disagree: widget 10 names object 2 as its page, 11 names none, and number 2 in the parent
    // tree leads to element 18, whose kid is object 8 although widget 10 carries that number.
    make(formEntry("/Fields[8 0 R 9 0 R]/XFA[13 0 R(template)13 0 R]/DR<</Font<</X 1/F 14 0 R>>>>")
            + "/StructTreeRoot 15 0 R/Names<</JavaScript<</Names[(go)19 0 R]>>>>",
        "/Contents 4 0 R/Annots[8 0 R 10 0 R 11 0 R null]"
        "/Resources<</Properties<</P<</T(sub)>>>>/XObject<</A 5 0 R/B 6 0 R/C 7 0 R>>>>",
        {stream("",
             "/Sub/P BDC/A Do EMC/Bare BMC/A Do EMC/Field<</T(f)/TM(m)>>BDC/C Do/C Do/C Do/C Do"),
            form("/Matrix[1 0 0 1 10 20]/StructParents 0", "/In<<>>BDC/B Do EMC"),
            form("/Matrix[1 0 0 1 1 2]"), form("", "BT/Caption<</MCID 3>>BDC EMC ET"),
            "<</T(a)/FT/Tx/Subtype/Widget/P 3 0 R/StructParent 1/AP<</N 12 0 R>>>>",
            "<</T(b)/FT/Btn/Kids[10 0 R 11 0 R]>>",
            "<</Parent 9 0 R/Subtype/Widget/P 2 0 R/StructParent 2/AP<</D<</On 6 0 R>>>>>>",
            "<</Parent 9 0 R/Subtype/Widget>>", form("/Resources<</XObject<</Fm1 20 0 R>>>>"),
            stream(""), "<</FontDescriptor<</FontFile2 13 0 R>>>>",
            "<</K[16 0 R 17 0 R]/ParentTree<</Kids[<</Nums[0[17 0 R]1 18 0 R]>>"
            "<</Nums[2 18 0 R 3 18 0 R 4[null 16 0 R]5<<>>]>>]>>>>",
            "<</S/Document/T<FEFF00E4>/K[17 0 R 18 0 R 7<</Type/MCR/Stm 6 0 R>>"
            "<</Type/OBJR/Obj 11 0 R>>]>>",
            "<</S/P/P 16 0 R/K<</Type/MCR/Stm 5 0 R>>>>",
            "<</S/Form/P 16 0 R/K<</Type/OBJR/Obj 8 0 R>>>>", "<</JS 13 0 R>>",
            form("/Resources<</XObject<</Fm2 6 0 R>>>>")});
    // In the dump below, offsets add up over nested forms but a box is moved by its form's own
    // matrix alone. A at 10, 20 has its box from 10 to 15 and from 20 to 25. B lies in A at 1, 2,
    // so its offset is 11, 22 while its box still runs from 1 to 6 and from 2 to 7.
    const std::string none = ": No structParent or StructParents Key.";
    // The page draws C four times; the expected dump has this block three times, then the message
    // about more than one form.
    const std::string caption = " #7BBox  (left=0, top=5, right=5, bottom=0) " + none
        + "\n   Stream has: Caption MCID 3 ERROR: Has an MCID, should have a structparent\n";
    // Behind the header, with "#7" for the identification of object 7.
    EXPECT_EQ(
        checkThrough("sed -E '1,3d; s/ CosObj = [0-9A-F]{8} 0{8} or [0-9]{8} 0{8}, ID# / #/g'"),
        "Walking PDF CONTENT\nNumber of Pages: 1\nPage 1\n"
        "MediaBox (left=0, top=50.5, right=100, bottom=0)  Matrix( h= 0, v= 0)  \n"
        "Start Page Content \n"
        " Sub sub #5 Matrix( h= 10, v= 20) BBox  (left=10, top=25, right=15, bottom=20) "
        " StructParents 0  \n"
        "  In  #6 Matrix( h= 11, v= 22) BBox  (left=1, top=7, right=6, bottom=2) "
            + none + " \n Bare  \n Field f m" + caption + caption + caption
            + "More than one form in the content!!!!\n\nEnd Page Content\n"
              "Walking PDF Annots\nNumber of Pages: 1\nPage 1\n #8\n"
              " #10 ERROR: Annots array: Page does not agree page 0 on annot 1 \n"
              " #11 WARNING: Annots array: Page does not exist page 0 on annot 2 \n"
              " #0 WARNING: Annots array: Page does not exist page 0 on annot 3 \n"
              "End Walking PDF Annots\n"
              "a :  #8 StructParent 1 \nb :  #9\n - CWidget  #10 StructParent 2 \n - CWidget  #11"
            + none + R"(

Document : ä: i=0
 P: i=0: Stream exists in set  #5
 Form: i=1: Obj/PDAnnot exists in set #8: : ERROR: Stream DOES NOT exist in set: ERROR: Obj/PDAnnot DOES NOT exist in set #11
Start Structure Parent NumTree
 PDNumTreeEntry 0 :
     MC 0 Stream exists in set  #5Stream in PDSElement is same as Stream in Content
 PDNumTreeEntry 1 :
     OBJRObj/PDAnnot exists in set #8Obj in PDSElement is same as obj in PDAnnot #8
 PDNumTreeEntry 2 :
     OBJRObj/PDAnnot exists in set #8ERROR: Obj in PDSElement is NOT the same as obj in PDAnnot #8
 PDNumTreeEntry 3 :
     OBJRObj/PDAnnot exists in set #8ERROR: No Obj with parentID exists in map #8
 PDNumTreeEntry 4 :
     ERROR - Found empty Entry in Array index 0
     ERROR - Found Entry with No P Key, probably garbage, in Array index 1
)"
            + "     MC 4 \n"
              "     MC 4 ERROR: Stream DOES NOT exist in setERROR: No Stream with parentID exists "
              "in map\n"
              " PDNumTreeEntry 5 :\nERROR: PDNumTreeEntry NEITHER OBJR OR MC 5 \n"
              " PDNumTree: Errors in 4 of 6 Entries\n");

    // The line break in front lets the expected texts begin with one, which ties them to the start
    // of a line. Roles are listed newest first, and nested forms add their names to the label:
    // appearance 12 holds Fm1, which holds Fm2, so object 6 gets "XObjectFm1Fm2".
    const std::string list = "\n" + bench.read("doc.afOut");
    for (const char* line : {"\n5,sub,XObject- PDEContent\n6,",
             "CWidget-FaceDown AppearanceOn && CWidget-Normal AppearanceXObjectFm1Fm2 && XObject- "
             "PDEContent\n",
             "\n8,a && a,XObject- Annot in NumTree NOT in PDSTree && Merged CPDField And Annot\n",
             "\n9,b,Terminal CPDField with >1 Children Annots\n10,b,CWidget\n",
             "\n11,b,XObject- Garbage Annot pointed to by Structure && CWidget\n",
             "\n13,go && F && template,JS Stream in Names && Peluform FontFile2 DR && XFA Template "
             "Stream && XFA Other Stream\n",
             "\n14,F,Peluform Font in DR\n15,,XObject- PDStructureTreeRoot\n",
             "\n17,.Document.P,XObject- PDStructureElement\n",
             "\n19,go,JS in Names Dict in Catalog\n"})
        EXPECT_NE(list.find(line), list.npos) << line << list;
}

TEST_F(DocCheckerTest, AppendsToItsFileAndNeverMakesIt)
{
    make("", "", {});
    bench.write("doc.afOut", std::string(1000, '~')); // an older, longer list
    // There is no check.txt yet, so the dump goes nowhere, but the walks still run and the list is
    // written. That the list ends in a font's line shows that the older tildes are gone.
    run();
    EXPECT_FALSE(std::filesystem::exists(bench.folder / "check.txt"));
    EXPECT_TRUE(bench.read("doc.afOut").ends_with("Peluform Font in DR\n"));

    const std::string once = check();
    EXPECT_TRUE(once.starts_with(
        std::string(65, '=') + "\n" + (bench.folder / "doc.PdF").string() + "\nPostLoad\nWalking"));
    std::filesystem::remove(bench.folder / "doc.afOut");
    // Unlike check, run doesn't empty the file, so a second dump lands behind the first. Being
    // equal to it, it also shows that a dump is the same from run to run.
    run(false, false);
    EXPECT_EQ(bench.read("check.txt"), once + once);
    EXPECT_FALSE(std::filesystem::exists(bench.folder / "doc.afOut"));
}

TEST_F(DocCheckerTest, ComparesFieldsWithTheirXFANodes)
{
    // The group has two fields that differ only in case, x and X, and one named y. Compared in
    // small letters, the button x finds two fields, Y finds one and z none, so x and z are
    // reported and Y is not.
    const XFATesting::Form xfa{"<field name='a'/><exclGroup name='r'><field name='x'/>"
                               "<field name='X'/><field name='y'/></exclGroup>"};
    const auto button = [](const std::string& name) {
        return "<</Parent 7 0 R/Subtype/Widget/NM(form[0].r[0]." + name + "[0])>>";
    };
    make(formEntry("/Fields[4 0 R 5 0 R 6 0 R]"), "/Annots[4 0 R 5 0 R 8 0 R 9 0 R 10 0 R]",
        {"<</T(a)/FT/Tx/Subtype/Widget>>", "<</T(b)/FT/Tx/Subtype/Widget>>",
            "<</T(form[0])/Kids[7 0 R]>>",
            "<</T(r[0])/Parent 6 0 R/FT/Btn/Ff 32768/Kids[8 0 R 9 0 R 10 0 R]>>", button("x"),
            button("Y"), button("z")});
    tree = GetAllFields(document, true);
    // The node bound here is form[0].a[0] while the field is just a, which gives the message about
    // differing names. Field b stays without a node, and the group's field has the same name as
    // its node.
    find("a")->bindXFANode(XFANode{&xfa.at("a")});
    find("form[0].r[0]")->bindXFANode(XFANode{&xfa.at("r")});
    // The same mismatches go unreported as long as the XFA check isn't asked for.
    EXPECT_EQ(check().find("FAILURE"), std::string::npos);
    EXPECT_EQ(checkThrough("grep -E 'FAILURE|Name is'", true),
        R"(FAILURE: The CPDField and XFAField names are not the same!
XFAFieldName is: form[0].a[0]
FAILURE: This CPDField's points to A NULL XFAFORM NODE!!!b
FAILURE: Found 2 XFAFormField SOM names in the exclusion group for the CWidget NM key!
CWidgetAnnotName is: form[0].r[0].x[0]
FAILURE: The CWidget NM key did not match any XFAFormField SOM names in the exclusion group!
CWidgetAnnotName is: form[0].r[0].z[0]
)");
}

TEST_F(DocCheckerTest, AgreesWithOtherReadersOfATaggedForm)
{
    // The commands below name their files without a folder, so they run in the bench's folder,
    // where a relative path would not lead to this form.
    const std::string file
        = std::filesystem::absolute("forms/tools/dialogs/checker/testdata/tagged.pdf");
    document = openFile(file);
    // The other reader follows the role map.
    const std::string listed
        = checkThrough(R"(sed -nE 's/Standard/P/; s/^( *)(\w+).*: i=.*/\1\1\2/p')");
    // Two empty lists would agree as well, so one element that has to be there is looked for
    // first.
    EXPECT_NE(listed.find("Form"), listed.npos);
    // The dump indents by one space a level; the sed command doubles that to match pdfinfo. The
    // grep pattern leaves out pdfinfo's lines about objects, which are not structure elements.
    EXPECT_EQ(listed,
        bench.run("pdfinfo -struct " + file + " | grep -oP '^ *(?!Object )[A-Z]\\w*'").output);

    // An object listed as a merged field must be a widget too, so qpdf has to show /Widget in it.
    std::istringstream numbers{bench.run("grep 'Merged CPDField' doc.afOut | cut -d, -f1").output};
    int count = 0;
    for (std::string number; numbers >> number; ++count)
        EXPECT_TRUE(
            bench.run("qpdf --show-object=" + number + " " + file + " | grep /Widget").succeeded);
    EXPECT_GT(count, 0);
}

TEST_F(DocCheckerTest, EndsOnLoopsDepthAndSharing)
{
    // The form 5 has itself among its resources, the element 7 is its own kid twice, and the tree
    // node 8 is its own kid. An object that is being walked isn't entered again, so Sect appears
    // once and the one entry of the parent tree is counted once.
    make(formEntry("/Fields[6 0 R]") + "/StructTreeRoot<</K 7 0 R/ParentTree 8 0 R>>",
        "/Contents 4 0 R/Annots[6 0 R]/Resources<</XObject<</A 5 0 R>>>>",
        {stream("", "/S<</T<FEFFD8>>>BDC/A Do EMC"),
            form(
                "/Matrix[1 0 0 1 30000 0]/Resources<</XObject<</A 5 0 R>>>>", "/S<<>>BDC/A Do EMC"),
            "<</T(a)/FT/Tx/Subtype/Widget/AP<</N 5 0 R>>>>", "<</S/Sect/K[7 0 R 7 0 R]>>",
            "<</Kids[8 0 R]/Nums[0 7 0 R]>>"});
    EXPECT_EQ(
        checkThrough("grep -aoE 'Sect|Errors in.*|Too many'"), "Sect\nErrors in 1 of 1 Entries\n");

    // With one copy the chain is merely deep. With two, the number of paths doubles at each level,
    // far beyond what could be walked, and the limit on visits has to end the run.
    for (const int copies : {1, 2}) {
        std::vector<std::string> chain;
        // Objects 4 to 303 point to the next one, which makes 300 levels, more than the 250 that
        // may be entered. The last one points to object 304, which isn't in the file.
        for (int next = 5; next < 305; ++next) {
            const std::string kid = std::to_string(next) + " 0 R ";
            chain.push_back("<</S/Sect/K[" + kid + (copies == 2 ? kid : "") + "]>>");
        }
        make("/StructTreeRoot<</K 4 0 R>>", "", chain);
        const std::string dump = check();
        EXPECT_EQ(dump.ends_with("the rest is not checked\n"), copies == 2);
        // The first level has no indent, so the 250th and deepest has 249 spaces, and no line may
        // have more.
        EXPECT_NE(dump.find("\n" + std::string(249, ' ') + "Sect"), dump.npos);
        EXPECT_EQ(dump.find("\n" + std::string(250, ' ')), dump.npos);
    }
}

TEST_F(DocCheckerTest, GoesOnAfterDamagedTextsAndEntriesOfAnyKind)
{
    // Every entry that the walks read is object 7.
    for (const std::string& odd : std::initializer_list<std::string>{"<FEFFD800>", "<FFFE00DC41>",
             "<E400FF>", "()", "/#FE#FF#D8", "99999999999", "-1.5", "true", "null", "[]",
             "[7 0 R 7 0 R 7 0 R 7 0 R 1e9 -99999999999]", "<</K 7 0 R/S 7 0 R/N 7 0 R>>",
             stream("/Subtype/Form/Filter/FlateDecode", "not deflated"),
             stream("/Subtype/Form/Filter/Unknown", "x")}) {
        // Object 7 takes each form from the list in turn: broken text, numbers, an array and a
        // dictionary that contain themselves, streams that can't be decoded. It stands in for
        // names, matrices, boxes, resources, appearances, packets, fonts and structure kids at
        // once.
        make(formEntry("/Fields[6 0 R]/XFA[7 0 R 5 0 R]/DR<</Font<</F 7 0 R>>>>")
                + "/Names<</JavaScript<</Names[7 0 R<</JS 7 0 R>>]>>>>"
                  "/StructTreeRoot<</K 8 0 R/ParentTree<</Nums[0 7 0 R 1 8 0 R 2[7 0 R 8 0 R]]>>>>",
            "/Contents 4 0 R/Annots[6 0 R 7 0 R]"
            "/Resources<</Properties<</P<</T 7 0 R/TM 7 0 R>>/Q 7 0 R>>/XObject<</A 5 0 R/B 7 0 "
            "R>>>>",
            {stream("", "/Field/P BDC/A Do/B Do EMC/S/Q BDC/B Do EMC BDC EMC 1<<BDC"),
                stream("/Subtype/Form/Matrix 7 0 R/BBox 7 0 R/Resources 7 0 R/StructParent 7 0 R"),
                "<</T(a)/FT/Tx/Subtype/Widget/P 7 0 R/AP<</N 7 0 R/D<</On 7 0 R>>>>>>", odd,
                "<</S 7 0 R/T 7 0 R/K[7 0 R<</Type/OBJR/Obj 7 0 R>><</Type/MCR/Stm 7 0 R>>]>>"});
        std::string dump;
        EXPECT_NO_THROW(dump = check(true)) << odd;
        // The parent tree is the last part to be dumped and has the numbers 0, 1 and 2, so this
        // ending shows that no earlier part stopped the run. How many entries have errors depends
        // on the object and is left open.
        EXPECT_TRUE(dump.ends_with(" of 3 Entries\n")) << odd;
    }
}

TEST_F(DocCheckerTest, EndsOnEveryTestForm)
{
    for (const auto& entry : std::filesystem::directory_iterator{"resources/test-forms"}) {
        if (entry.path().extension() != ".pdf"
            || tryHost([&] { document = openFile(entry.path()); }))
            continue;
        // Emptied for each form, so that the text looked for below can't come from the form
        // before.
        bench.write("check.txt", "");
        tryHost([&] { run(true); }); // a damaged tree of fields raises
        // The annotations are walked before the fields, so this line is in the file even when the
        // fields raise an error.
        EXPECT_NE(bench.read("check.txt").find("End Walking PDF Annots"), std::string::npos)
            << entry.path();
    }
}

}
