/*
 * Checks that an open document is found on screen by the path of its file, and that a script set
 * to run before saving takes the place of an earlier one. The fixture collects the views handed to
 * keep() and closes them when the test ends, so a test that opens a window has to pass its view
 * through there.
 */
#include "forms/document/pageview/documents/documents.h"
#include "forms/util/pdf/pdf_objects.h"

#include "forms/fields/actions/javascript_actions.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/model/testing.h"
#include "pellumo/view/view.h"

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
        // The index names the page behind which the new one goes, so the first page is made with
        // -1.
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

private:
    std::vector<ViewDoc> views_;
};

}

TEST_F(DocumentsTest, DocumentsAreFoundOnScreenByTheirFile)
{
    const CAS::Path path = formPath();
    const PDDoc document = PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true);
    // An unrelated document is shown first, so that a search which took the first view it met
    // would fail here.
    show(1);
    const ViewDoc view = keep(PeluView.openDocWindow(document, nullptr));
    ViewOfDocFile shown{.path = path};
    FindViewForDocFile(shown);
    EXPECT_EQ(shown.document, document);
    EXPECT_EQ(shown.view, view);
    EXPECT_FALSE(IsPortfolio(document));
    EXPECT_TRUE(AllSignaturesValid(document));
}

TEST_F(DocumentsTest, TheScriptBeforeSavingIsReplaced)
{
    const PDDoc document = newDocument(0);
    const CosObj catalog = Cos.getDocRoot(PDModel.getCosDoc(document));
    // In the second round the first script is already in place. Reading the action back from the
    // catalog shows which of them a save would run.
    for (const char* script : {"first()", "second()"}) {
        SetDocWillSaveScript(document, CAS::Text::fromBytes(script));
        const CosObj action = Cos.getDictEntry(Cos.getDictEntry(catalog, "AA"_atom), "WS"_atom);
        EXPECT_EQ(GetJavaScriptText(PDModel.actionFromCosObj(action)).utf8(), script);
    }
}
