#include "forms/appearance/fonts/font_scratch_docs.h"
#include "forms/pageview/annot_focus.h"
#include "forms/pageview/documents/documents.h"
#include "forms/scripts/text_update_script.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/values/cagg.h"
#include "forms/util/web/web_urls.h"

#include "forms/host/tables/host_calls.h"
#include "forms/scripts/field_scripts.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/core/errors.h"
#include "pellumo/model/testing.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#include <cstring>
#include <filesystem>
#include <string>
#include <vector>

namespace {

class DocumentsTest : public pellumo::ModelTest {
protected:
    ~DocumentsTest() override
    {
        for (const ViewDoc view : views_)
            pellumo::view::closeDoc(view); // and with it the document
    }

    ViewDoc show(int pageCount)
    {
        const PDDoc document = CoreTool.newScratchDoc();
        for (int i = 0; i < pageCount; ++i)
            PDModel.releasePage(PDModel.createPage(document, i - 1, size));
        return keep(PeluView.openDocWindow(document, nullptr));
    }
    ViewDoc keep(ViewDoc view)
    {
        views_.push_back(view);
        return view;
    }
    static CAS::Path formPath()
    {
        CAS::Path path;
        const auto file = std::filesystem::absolute("resources/test-forms/plain.pdf");
        path.fromString(file.c_str(), CAS::PathSyntax::platform);
        return path;
    }
    static constexpr FixedRect size{0, 100 * fixedOne, 100 * fixedOne, 0};

    CosObj make(const char* bytes, CosDoc document)
    {
        return Cos.newString(document, false, bytes, static_cast<std::int32_t>(std::strlen(bytes)));
    }

private:
    std::vector<ViewDoc> views_;
};

FormString plain(const char* text)
{
    return FormString(text, FormString::pdfDocEncoding);
}

std::string textOf(CosObj object)
{
    return std::string(NewFormStringFromCosObj(object).bytes());
}

}

TEST_F(DocumentsTest, ShadowsMoveOutOfADocumentThatCloses)
{
    const PDDoc document = CoreTool.newScratchDoc();
    const CosDoc cosDoc = PDModel.getCosDoc(document);
    const CosObj array = Cos.newArray(cosDoc, true, 1);
    Cos.putArrayItem(array, 0, make("x", cosDoc));
    const CosObjShadow shadow(array);
    const CosObjShadow same = shadow;
    EXPECT_EQ(shadow.getObject(), array) << "not before";
    PDModel.closeDoc(document);
    EXPECT_EQ(textOf(Cos.getArrayItem(shadow.getObject(), 0)), "x");
    EXPECT_EQ(same.getObject(), shadow.getObject());
}

TEST_F(DocumentsTest, ShadowsOfObjectsThatCantMoveReadTheNullObject)
{
    const PDDoc document = CoreTool.newScratchDoc();
    const CosObj object = Cos.newDictionary(PDModel.getCosDoc(document), true, 0);
    const CosObjShadow shadow(object);
    TableRoutine& copyObject = CosTable::routines[Cos.copyObject.number];
    const TableRoutine working = copyObject;
    copyObject = reinterpret_cast<TableRoutine>(
        +[](CosObj, CosDoc, bool) -> CosObj { pellumo::raiseError(errOutOfMemory); });
    PDModel.closeDoc(document);
    copyObject = working;
    EXPECT_TRUE(IsNull(shadow.getObject()));
}

TEST_F(DocumentsTest, PagesAreHeldByTheirValues)
{
    const PDDoc document = newDocument(2);
    CAgg first = HeldPage::own(PDModel.acquirePage(document, 0));
    const CAgg copy = first;
    const CosObj dictionary = first.asCosObj(nullptr);
    CAgg found = dictionary;
    found.convertTo(CAgg::Type::Page);
    EXPECT_EQ(found, copy);
    EXPECT_EQ(CAgg(copy).asInt(), 0);
    EXPECT_NE(copy, CAgg(HeldPage::own(PDModel.acquirePage(document, 1))));
    EXPECT_NE(copy, CAgg(HeldPage()));
}

TEST_F(DocumentsTest, ObjectsAreComparedByValueEvenWhenEndless)
{
    const CosDoc document = PDModel.getCosDoc(newDocument(0));
    const auto array = [&](const char* text) {
        const CosObj made = Cos.newArray(document, true, 2);
        Cos.putArrayItem(made, 0, Cos.newInteger(document, false, 1));
        Cos.putArrayItem(made, 1, make(text, document));
        return made;
    };
    EXPECT_TRUE(CosObjectsEquivalent(array("a"), array("a")));
    EXPECT_FALSE(CosObjectsEquivalent(array("a"), array("b")));
    EXPECT_FALSE(CosObjectsEquivalent(
        Cos.newDictionary(document, false, 0), Cos.newDictionary(document, false, 0)));

    const CosObj a = array("a"), b = array("a");
    for (const CosObj self : {a, b}) {
        Cos.putArrayItem(self, 0, self);
        Cos.putArrayItem(self, 1, self);
    }
    EXPECT_FALSE(CosObjectsEquivalent(a, b));
}

TEST_F(DocumentsTest, RecordsAreStoredAsArrays)
{
    const CosDoc document = PDModel.getCosDoc(newDocument(0));
    const CosObj dictionary = Cos.newDictionary(document, true, 0);
    const FixedRect rect{1 << 16, 4 << 16, 3 << 16, 2 << 16};
    PutRectEntry(dictionary, "R"_atom, rect);
    EXPECT_EQ(GetRectEntry(dictionary, "R"_atom), rect);
    EXPECT_EQ(Cos.getFixed(Cos.getArrayItem(Cos.getDictEntry(dictionary, "R"_atom), 1)), 2 << 16);
    const FixedMatrix matrix{1, 2, 3, 4, 5, 6};
    PutMatrixEntry(dictionary, "M"_atom, matrix);
    EXPECT_EQ(GetMatrixEntry(dictionary, "M"_atom), matrix);
    EXPECT_EQ(GetMatrixEntry(dictionary, "none"_atom), FixedMatrix());

    const ColorSpec red{ColorSpec::rgb, {fixedOne}};
    PutColorArray(dictionary, "BC"_atom, red);
    PutColorArray(dictionary, "BC"_atom, {ColorSpec::gray, {fixedOne + 1}});
    EXPECT_EQ(GetColorArray(Cos.getDictEntry(dictionary, "BC"_atom)), red);
    PutColorArray(dictionary, "BC"_atom, {ColorSpec::transparent});
    EXPECT_EQ(Cos.getArrayLength(Cos.getDictEntry(dictionary, "BC"_atom)), 0);
    PutRectEntry(dictionary, "R"_atom, {});
    Cos.putArrayItem(Cos.getDictEntry(dictionary, "R"_atom), 2, make("no number", document));
    EXPECT_EQ(GetRectEntry(dictionary, "R"_atom), FixedRect());

    EXPECT_EQ(Cos.getObjectType(MakeCosStringOrStream(document, "abc", 3)), CosKind::string);
    const CosObj stream = MakeCosStringOrStream(document, std::string(500, 'a'), 3);
    EXPECT_EQ(Cos.getObjectType(stream), CosKind::stream);
    EXPECT_LT(Cos.getStreamLength(stream), 100);
    EXPECT_EQ(textOf(stream), std::string(500, 'a'));
}

TEST_F(DocumentsTest, EmbeddedFilesAreFoundByEitherFormOfTheirName)
{
    const PDDoc document = newDocument(0);
    const CosDoc cosDoc = PDModel.getCosDoc(document);
    EXPECT_EQ(CountEmbeddedFiles(document), 0);
    EXPECT_TRUE(PutEmbeddedFile(document, plain("b.pdf"), Cos.newDictionary(cosDoc, true, 0)));
    EXPECT_TRUE(PutEmbeddedFile(document, plain("a.pdf"), Cos.newDictionary(cosDoc, true, 0)));
    EXPECT_EQ(CountEmbeddedFiles(document), 2);
    EXPECT_EQ(GetEmbeddedFileName(document, 0), plain("a.pdf"));
    EXPECT_EQ(GetEmbeddedFileName(document, 2), plain(""));
    EXPECT_TRUE(RemoveEmbeddedFile(document, plain("a.pdf")));
    EXPECT_EQ(GetEmbeddedFileName(document, 0), plain("b.pdf"));
    EXPECT_FALSE(HasEmbeddedFile(document, plain("a.pdf")));
}

TEST_F(DocumentsTest, WidgetsLearnTheirPages)
{
    const ViewDoc view = show(3);
    const PDDoc document = PeluView.getPDFDocument(view);
    PDAnnot widgets[2];
    for (int i = 0; i < 2; ++i) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i + 1));
        widgets[i] = PDModel.createPageAnnot(page.get(), -2, "Widget"_atom, size);
        Cos.removeDictEntry(PDModel.getAnnotCosObj(widgets[i]), "P"_atom);
    }
    EXPECT_EQ(GetAnnotPageIndex(widgets[0]), 1);
    EXPECT_TRUE(IsDict(Cos.getDictEntry(PDModel.getAnnotCosObj(widgets[1]), "P"_atom)));
    EXPECT_EQ(GetAnnotPageIndex(PDModel.annotFromCosObj(Cos.getNullObject())), -1);

    const PageView pageView = PeluView.getPageView(view);
    PeluView.goToPage(pageView, 2);
    const int current = PeluView.getCurrentPageNum(pageView);
    int page = -1;
    EXPECT_TRUE(IsAnnotVisible(pageView, widgets[1], page));
    EXPECT_EQ(page, 2);
    InvalidateWidgets(view);
    InvalidateAnnotInAllViews(view, widgets[1]);
    EXPECT_EQ(PeluView.getCurrentPageNum(pageView), current);
}

TEST_F(DocumentsTest, ScratchDocumentsHaveTheFontsOfTheForm)
{
    const PDDoc document = newDocument(0);
    const CosDoc cosDoc = PDModel.getCosDoc(document);
    const CosObj form = GetOrCreateDictEntry(Cos.getDocRoot(cosDoc), formDictKey, true);
    const CosObj fonts = GetOrCreateDictEntry(GetOrCreateDictEntry(form, "DR"_atom), "Font"_atom);
    Cos.putDictEntry(fonts, "Own"_atom, Cos.newDictionary(cosDoc, true, 0));

    const CosDoc scratch = GetFontScratchDoc(document);
    EXPECT_EQ(GetFontScratchDoc(document), scratch);
    EXPECT_EQ(FindDocOfScratch(scratch), document);
    EXPECT_EQ(FindDocOfScratch(cosDoc), nullptr);
    const CosObj copies
        = Cos.getDictEntry(Cos.getDictEntry(GetFormDict(scratch), "DR"_atom), "Font"_atom);
    EXPECT_TRUE(IsDict(Cos.getDictEntry(copies, "Own"_atom)));
}

TEST_F(DocumentsTest, TheTextUpdateScriptIsAddedOnce)
{
    const ViewDoc view = show(1);
    const PDDoc document = PeluView.getPDFDocument(view);
    const auto script = [&] {
        const PDNameTree scripts = PDModel.getNameTree(document, "JavaScript"_atom);
        return PDModel.getNameTreeEntry(scripts, "!ZRVK::TextUpdate.js", 20);
    };
    InstallTextUpdateScript(view);
    const CosObj first = script();
    const std::string text = GetJavaScriptText(PDModel.actionFromCosObj(first)).utf8();
    EXPECT_NE(text.find("app.alert(\"This form"), text.npos) << text;
    InstallTextUpdateScript(view);
    EXPECT_EQ(script(), first);
    EXPECT_TRUE(OpenWebURL(nullptr, CAS::Text::fromBytes("http://x"), true)) << "opens nothing";
}

TEST_F(DocumentsTest, DocumentsAreFoundOnScreenByTheirFile)
{
    const CAS::Path path = formPath();
    const PDDoc document = PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true);
    show(1);
    const ViewDoc view = keep(PeluView.openDocWindow(document, nullptr));
    ViewOfDocFile shown{.path = path};
    FindViewForDocFile(shown);
    EXPECT_EQ(shown.document, document);
    EXPECT_EQ(shown.view, view);
    EXPECT_FALSE(IsPortfolio(document));
}

TEST_F(DocumentsTest, AnAnnotationComesIntoViewOnceTheHostIsIdle)
{
    const CAS::Path path = formPath();
    const PDDoc document = PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true);
    const ViewDoc view = keep(PeluView.openDocWindow(document, nullptr));
    const PageView pageView = PeluView.getPageView(view);
    PDModel.releasePage(PDModel.createPage(document, -1, size)); // the fields are on the next one
    const HeldPage page = HeldPage::own(PDModel.acquirePage(document, 1));
    PeluView.setPageViewPageNum(pageView, 0);

    ScheduleShowAnnot(view, PDModel.getPageAnnot(page.get(), 0));
    CancelShowAnnot(view);
    pellumo::view::runIdle();
    EXPECT_EQ(PeluView.getCurrentPageNum(pageView), 0);
    for (int i = 0; i < 2; ++i)
        ScheduleShowAnnot(view, PDModel.getPageAnnot(page.get(), i));
    pellumo::view::runIdle();
    EXPECT_EQ(PeluView.getCurrentPageNum(pageView), 1);
    EXPECT_TRUE(AllSignaturesValid(document));
}

TEST_F(DocumentsTest, TheScriptBeforeSavingIsReplaced)
{
    const PDDoc document = newDocument(0);
    const CosObj catalog = Cos.getDocRoot(PDModel.getCosDoc(document));
    for (const char* script : {"first()", "second()"}) {
        SetDocWillSaveScript(document, CAS::Text::fromBytes(script));
        const CosObj action = Cos.getDictEntry(Cos.getDictEntry(catalog, "AA"_atom), "WS"_atom);
        EXPECT_EQ(GetJavaScriptText(PDModel.actionFromCosObj(action)).utf8(), script);
    }
}
