/*
 * Saves live forms and inspects the written files with outside tools such as qpdf and pdftotext,
 * and by opening them again. The fixture's openForm sets up the usual form, save writes into the
 * bench folder and returns the host's error, and describe takes a fingerprint of the open
 * document. Many tests compare that fingerprint before and after a save, because the save swaps
 * objects of the open document for those of the file and has to swap them back. Tests that need
 * other fields open a form of their own.
 */
#include "forms/document/xfa_form/saving/transient_objects.h"
#include "forms/document/xfa_form/testing.h"
#include "forms/fields/access/edit_rights.h"
#include "pellumo/api/errors.h"
#include "pellumo/testing/picture.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/view/saving.h"

#include <gmock/gmock.h>

using namespace testing;

class SavedFormTest : public LiveXFATest {
protected:
    void openForm()
    {
        const auto field = [](const std::string& name, const std::string& ui, int y) {
            return "<field name='" + name + "' w='200pt' h='20pt' y='" + std::to_string(y)
                + "pt'><ui><" + ui + "/></ui></field>";
        };
        // The data gives who the value Jane. Pressing rename changes it to Joe, so a test can tell
        // a file that holds the latest state from one that holds an earlier one.
        openLive(field("who", "textEdit", 0) + field("Sign", "signature", 30)
                + field("sign", "signature", 60) + pushButton("rename", "who.rawValue = 'Joe'"),
            "<who>Jane</who>");
        ASSERT_TRUE(context);
        ASSERT_TRUE(context->rendering().isDisplayEnabled());
    }

    std::int32_t save(const std::string& name, std::uint16_t flags = SaveParams::copy)
    {
        const Path path = PeluSupport.createPath(
            nullptr, "POSIXPath"_atom, (bench.folder / name).c_str(), nullptr);
        // The error is kept until the path is released, so the path goes back to the host after a
        // failed save, too.
        const std::int32_t error = pellumo::view::saveTo(view, nullptr, path, flags);
        PeluSupport.releasePath(nullptr, path);
        return error;
    }
    std::string print(const std::string& command) { return bench.run(command).output; }

    // What is in the open document.
    std::string describe()
    {
        const CosDoc objects = PDModel.getCosDoc(document);
        const CosObj catalog = Cos.getDocRoot(objects);
        // Objects are compared by handle and not by content, so an equal copy in the place of the
        // former object counts as a difference.
        const auto id = [](CosObj object) {
            return std::to_string(reinterpret_cast<std::uintptr_t>(object)) + " ";
        };
        return id(Cos.getDictEntry(catalog, "Pages"_atom))
            + id(Cos.getDictEntry(catalog, "StructTreeRoot"_atom))
            + id(Cos.getDictEntry(catalog, "MarkInfo"_atom))
            + id(Cos.getDictEntry(GetFormDict(objects), "Fields"_atom))
            + id(Cos.getDictEntry(GetFormDict(objects), "CO"_atom))
            + std::to_string(PDModel.getDocFlags(document) & docModified) + "\n"
            + pellumo::cos::text(field("sign").getDict());
    }
};

TEST_F(SavedFormTest, OtherViewersSayWhatItIs)
{
    openForm();
    ASSERT_EQ(save("saved.pdf"), 0);
    EXPECT_TRUE(bench.run("qpdf --check saved.pdf").succeeded) << bench.read("output");
    EXPECT_THAT(print("pdfinfo saved.pdf"),
        AllOf(ContainsRegex("Pages: +1\n"), ContainsRegex("Page size: +612 x 792 pts")));
    EXPECT_THAT(print("pdftotext -layout saved.pdf -"),
        AllOf(HasSubstr("Please wait..."), HasSubstr("with Pellumo."), Not(HasSubstr("Jane"))));
    EXPECT_THAT(print("pdfinfo -struct-text saved.pdf"),
        AllOf(HasSubstr("Document"), HasSubstr("Please wait...")));
    // Its largest line begins an inch below the top.
    EXPECT_THAT(print("pdftotext -bbox saved.pdf -"), ContainsRegex("xMin=\"72.0+\" yMin=\"[67]"));

    // The page showed nothing of Jane, so the value can come only from the form data that was
    // saved beside the notice.
    openFile("saved.pdf");
    ASSERT_TRUE(context);
    EXPECT_EQ(inForm("who"), "Jane");
}

TEST_F(SavedFormTest, AFormInOneStreamIsSavedWhole)
{
    openForm();
    const CosDoc objects = PDModel.getCosDoc(document);
    // Puts one piece of outdated content where the form's packets were. Joe is in the saved file
    // only if the save writes this entry anew from the open form.
    Cos.putDictEntry(GetFormDict(objects), "XFA"_atom, MakeCosStringOrStream(objects, "old", 0));
    press("rename");
    ASSERT_EQ(save("saved.pdf"), 0);
    openFile("saved.pdf");
    ASSERT_TRUE(context);
    EXPECT_EQ(inForm("who"), "Joe");
}

TEST_F(SavedFormTest, SavingLeavesTheOpenFormAlone)
{
    openForm();
    const std::string before = describe();
    ASSERT_EQ(save("1.pdf"), 0);
    EXPECT_EQ(describe(), before);
    for (int i = 2; i <= 10; ++i)
        ASSERT_EQ(save(std::to_string(i) + ".pdf"), 0);
    // The notice is made once and used again, so nine further saves may add no more than 20 bytes.
    // A new notice for each save would use up object numbers and exceed that.
    EXPECT_LE(std::filesystem::file_size(bench.folder / "10.pdf"),
        std::filesystem::file_size(bench.folder / "1.pdf") + 20);
    ASSERT_EQ(save("whole.pdf", SaveParams::full), 0);
    EXPECT_EQ(describe(), before);
    press("rename");
    ASSERT_EQ(save("whole.pdf", SaveParams::full), 0);
    openFile("whole.pdf");
    EXPECT_EQ(inForm("who"), "Joe");
}

TEST_F(SavedFormTest, APasswordStaysInTheOpenFormAlone)
{
    openLive("<field name='code'><ui><passwordEdit/></ui></field><field name='who'/>",
        "<who>Jane</who>");
    run("xfa.form.form.code.rawValue = 'hunter2'");
    ASSERT_EQ(save("saved.pdf"), 0);
    EXPECT_EQ(inForm("code"), "hunter2");
    // The qdf mode writes streams uncompressed, so the text can be searched. Finding Jane proves
    // that the search reaches the form's data, without which the missing password would prove
    // nothing.
    EXPECT_THAT(print("qpdf --qdf --object-streams=disable saved.pdf -"),
        AllOf(HasSubstr("Jane"), Not(HasSubstr("hunter2"))));
}

// Whichever of its calls the host refuses.
TEST_F(SavedFormTest, ASaveThatFailsPutsEverythingBack)
{
    // These are static because the replacement below is a plain function without captures. The
    // original routine is fetched before it is replaced, or the replacement would call itself.
    static int countdown;
    static decltype(Cos.putDictEntry)::Routine put;
    put = reinterpret_cast<decltype(put)>(CosTable::routines[decltype(Cos.putDictEntry)::number]);
    openForm();
    // With a value the field counts as signed, so the refusals also hit the steps that move
    // signatures into the file.
    Cos.putDictEntry(field("sign").getDict(), "V"_atom, parse("<</Contents <00>>>"));
    // Starts from an unmodified document, so that describe notices a save that leaves it marked as
    // modified.
    PDModel.clearDocFlags(document, docModified);
    const std::string before = describe();
    bool isSaved = false;
    int failures = 0;
    // Each round refuses one call later than the round before, until a save needs fewer calls than
    // are let through. The limit of 200 ends the loop if no save ever succeeds.
    for (; !isSaved && failures < 200; ++failures) {
        countdown = -1;
        CoreTool.registerSaveCallback( // the first to hear of a save
            [](CosDoc, std::uint16_t phase, void* fail, std::uint32_t) {
                countdown = phase == 0 ? *static_cast<int*>(fail) : -1;
            },
            0, &failures);
        const pellumo::Replaced refusal{
            Cos.putDictEntry, [](CosObj dictionary, Atom key, CosObj value) {
                // With failures at 3, three calls pass while countdown falls from 3 to 0, and the
                // fourth is refused. Countdown is then -1, so the calls that put things back go
                // through.
                if (countdown >= 0 && countdown-- == 0)
                    pellumo::raiseError(errGeneral);
                put(dictionary, key, value);
            }};
        isSaved = save("saved.pdf") == 0;
        ASSERT_EQ(describe(), before) << failures;
    }
    // The callback was given the address of a local variable, so it must be gone before the test
    // returns.
    CoreTool.registerSaveCallback(nullptr, 0, nullptr);
    EXPECT_TRUE(isSaved);
    // The last round succeeds and is counted as well, so at least ten different calls have been
    // refused before it.
    EXPECT_GT(failures, 10);
    EXPECT_NE(save("no/folder.pdf"), 0);
    EXPECT_EQ(describe(), before);
}

TEST_F(SavedFormTest, SignaturesStayInTheFile)
{
    openForm();
    // Two whose names differ in case alone, and one that another program has added.
    for (const char* name : {"Sign", "sign"})
        Cos.putDictEntry(field(name).getDict(), "V"_atom,
            parse("<</Type /Sig /Contents <00> /Name (" + std::string(name) + ")>>"));
    const CosObj fields = Cos.getDictEntry(GetFormDict(PDModel.getCosDoc(document)), "Fields"_atom);
    // This field has no parent, which is how the save tells it from the form's own. It keeps its
    // rectangle and its flags.
    const CosObj added = parse("<</FT /Sig /T (added) /Subtype /Widget /F 4 /Rect [1 2 3 4] "
                               "/V <</Type /Sig /Contents <00> /Name (added)>>>>");
    Cos.putArrayItem(fields, Cos.getArrayLength(fields), added);
    const std::string before = describe(), addedBefore = pellumo::cos::text(added);
    ASSERT_EQ(save("saved.pdf"), 0);
    EXPECT_EQ(describe(), before);
    EXPECT_EQ(pellumo::cos::text(added), addedBefore);

    // Prints for each field its full name, the name in its signature, its rectangle, its flags and
    // its page. The helper value follows a reference such as "12 0 R" to the object itself.
    bench.write("names.py", R"(
import json, sys
fields = json.load(open("json"))["acroform"]["fields"]
objects = json.load(open("json"))["qpdf"][1]
value = lambda o: objects["obj:" + o]["value"] if isinstance(o, str) and o.endswith(" R") else o
for field in fields:
    own = value(field["object"])
    print(field["fullname"], value(own["/V"])["/Name"], own["/Rect"], own.get("/F"), field["pageposfrom1"])
)");
    EXPECT_TRUE(bench.run("qpdf --check saved.pdf").succeeded) << bench.read("output");
    // The form's own fields arrive with an empty rectangle and without flags, while the added one
    // keeps both. All three are on page 1, the notice.
    EXPECT_EQ(print("qpdf --json saved.pdf > json; python3 names.py | sort"),
        "added u:added [1, 2, 3, 4] 4 1\n"
        "form[0].Sign[0] u:Sign [0.0, 0.0, 0.0, 0.0] None 1\n"
        "form[0].sign[0] u:sign [0.0, 0.0, 0.0, 0.0] None 1\n");

    openFile("saved.pdf");
    for (const char* name : {"added", "form[0].sign[0]", "form[0].Sign[0]"}) {
        CPDField* const reopened = find(name);
        EXPECT_TRUE(reopened && IsFieldSigned(*reopened)) << name;
    }
}

TEST_F(SavedFormTest, OtherFormsAndAutomaticSavesKeepTheirPages)
{
    openForm();
    ASSERT_EQ(save("saved.pdf", SaveParams::copy | SaveParams::automatic), 0);
    EXPECT_THAT(print("pdftotext saved.pdf -"), Not(HasSubstr("Please wait")));
    openWritten();
    ASSERT_EQ(save("saved.pdf"), 0);
    EXPECT_THAT(print("pdftotext saved.pdf -"), HasSubstr("Jane"));
}

TEST_F(SavedFormTest, WrittenPagesShowWhatTheSaveHasChanged)
{
    // The event changes the value during the save itself, so the pages must be brought up to date
    // after it has run and before they go into the file.
    openLive("<event activity='preSave' ref='$host'>" + script("who.rawValue = 'stamped'")
        + "</event><field name='who' w='200pt' h='20pt'/><field name='pin' y='30pt' w='200pt' "
          "h='20pt'><ui><passwordEdit/></ui></field>");
    openWritten();
    type("pin", "hunter2");
    ASSERT_EQ(save("saved.pdf"), 0);
    EXPECT_THAT(print("pdftotext saved.pdf -"), AllOf(HasSubstr("stamped"), Not(HasSubstr("*"))));
}

TEST_F(SavedFormTest, AWrittenCombIsDividedWhateverItsBorder)
{
    pdfOptions = " --needs-rendering";
    for (const std::string stroke : {"solid", "lowered", "raised"}) {
        openLive("<field name='comb' w='80pt' h='20pt'><ui><textEdit><comb numberOfCells='4'/>"
                 "<border hand='right'><edge thickness='1pt' stroke='"
            + stroke + "'/></border></textEdit></ui></field>");
        ASSERT_EQ(save("saved.pdf"), 0);
        bench.run("pdftocairo -png -singlefile -r 144 saved.pdf page");
        const pellumo::Picture page{bench.read("page.png")};
        // Four cells in 80pt are 20pt each, which is 40 pixels at 144 dpi. The points at 60 and
        // 100 therefore lie on neighbouring dividers, and the one at 75 lies in the white between
        // them.
        EXPECT_EQ(page.colorsAt({{60, 60}, {75, 60}, {100, 60}}), "000 fff 000 ") << stroke;
    }
}

// People have a form open for weeks, and its pages are written anew whenever something comes or
// goes.
TEST_F(SavedFormTest, PagesThatAreWrittenAgainTakeTheRoomOfTheFormer)
{
    pdfOptions = " --needs-rendering";
    openXFA(
        "<pageSet><pageArea name='P'><contentArea w='580pt' h='700pt'/><medium stock='letter' "
        "short='612pt' long='792pt'/></pageArea></pageSet><draw w='90pt' h='20pt'><font "
        "typeface='DejaVu Sans'/><value><text>Why?</text></value></draw><draw w='9pt' h='9pt' "
        "y='30pt'><value><image contentType='image/png'>iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFc"
        "SJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==</image></value></draw><field "
        "name='why' w='90pt' h='20pt' x='99pt'/>"
            + pushButton(
                "toggle", "why.presence = why.presence == 'hidden' ? 'visible' : 'hidden'"),
        "<why>because</why>",
        "<config xmlns='http://www.xfa.org/schema/xci/3.1/'><present><pdf><version>1.7</version>"
        "<interactive>1</interactive><tagged>1</tagged></pdf></present></config>");
    // An even number of presses leaves the field visible, which the search for "because" at the
    // end relies on. Idle work runs after each press, so that the changes are not gathered into
    // one.
    for (int i = 0; i < 200; ++i) {
        press("toggle");
        pellumo::view::runIdle();
    }
    const CosObj next = Cos.newDictionary(PDModel.getCosDoc(document), true, 0);
    // A new indirect object shows how far the numbers have got. Ten fresh numbers in each of the
    // 200 rounds would already reach 2000.
    EXPECT_LT(Cos.getObjectNumber(next), 2000);
    ASSERT_EQ(save("saved.pdf"), 0);
    EXPECT_TRUE(bench.run("qpdf --check saved.pdf").succeeded) << bench.read("output");
    EXPECT_THAT(print("pdftotext saved.pdf -"), AllOf(HasSubstr("Why?"), HasSubstr("because")));
}
