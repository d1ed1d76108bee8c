/*
 * Sets up tests that write a form as source text, open it or send it, and look at what the
 * workflow store holds afterwards. newForm builds a document from dictionary entries and uses
 * parse to turn them into objects of that document. distribute saves such a form to a folder,
 * opens it from there and drives the two dialogs of the distribution. What a test leaves in the
 * workflow manager and in the Forms folder goes with the fixture.
 */
#pragma once

#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_manager.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/cos/object_parser.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/testing.h"

#include <string>
#include <vector>

// A test of forms that are written here as in a file.
class WorkflowTest : public pellumo::ui::DialogTest {
protected:
    // The manager is destroyed while its folder still exists; the other order would take the files
    // away from under a living manager.
    ~WorkflowTest() override
    {
        DestroyFormWorkFlowMgr();
        std::filesystem::remove_all(dataFolder() / "Forms");
    }

    // XDG_DATA_HOME must be set, because a path can't be made from the null pointer that getenv
    // returns otherwise.
    static std::filesystem::path dataFolder()
    {
        return std::filesystem::path{std::getenv("XDG_DATA_HOME")} / "pellumo";
    }

    static CAS::Text text(const std::string& utf8)
    {
        CAS::Text made;
        made.setFromUTF8(utf8);
        return made;
    }

    // Each field is one dictionary with its widget, and they lie below each other on one page.
    static PDDoc newForm(const std::vector<std::string>& fields)
    {
        const PDDoc document = CoreTool.newScratchDoc();
        // Whole units are scaled by fixedOne: the page is 600 wide and 800 high, which leaves room
        // above the first field.
        const PDPage page
            = PDModel.createPage(document, -1, {0, 800 * fixedOne, 600 * fixedOne, 0});
        const CosObj all
            = GetOrCreateArrayEntry(GetAllFields(document, true)->getFormDict(), "Fields"_atom);
        const CosObj annotations
            = GetOrCreateArrayEntry(PDModel.getPageCosObj(page), "Annots"_atom);
        // The first field reaches from 760 to 780, the second from 730 to 750, and so on with gaps
        // of 10. The 26th still ends at 10; one more would lie below the page.
        int top = 780;
        for (const std::string& entries : fields) {
            // The entries are pasted in as they are, so they must be valid dictionary source, such
            // as "/FT /Tx /T (a)".
            const CosObj field = parse(document,
                "<</Type /Annot /Subtype /Widget /Rect [10 " + std::to_string(top - 20) + " 110 "
                    + std::to_string(top) + "] " + entries + ">>");
            // The same object goes into both arrays, since it is the form's field and the page's
            // annotation at once.
            Cos.insertArrayItem(all, Cos.getArrayLength(all), field);
            Cos.insertArrayItem(annotations, Cos.getArrayLength(annotations), field);
            top -= 30;
        }
        PDModel.releasePage(page);
        return document;
    }

    // The copy is made within the one statement, while the temporary parser and its result still
    // live.
    static CosObj parse(PDDoc document, const std::string& source)
    {
        const CosDoc objects = PDModel.getCosDoc(document);
        return CopyCosObject(
            objects, pellumo::cos::ObjectParser{*objects, source, 0}.parse().handle(), false, true);
    }

    // Sends the form order.pdf, which is made in the folder, to Ann. Its answers go to the server.
    // The id of the workflow; empty when the form doesn't go out.
    CAS::Text distribute(const std::filesystem::path& folder, const std::string& server)
    {
        const PDDoc form = newForm({"/FT /Tx /T (a)", "/FT /Tx /T (b)"});
        CAS::Path path;
        path.fromString((folder / "order.pdf").c_str(), CAS::PathSyntax::platform);
        PDModel.saveDoc(form, 1, path.handle(), path.fileSystem());
        PDModel.closeDoc(form);
        open(folder / "order.pdf");
        // The answers are laid down before the command runs. The first dialog's answer in turn
        // prepares the second dialog's, and only then clicks Continue, which brings that one up.
        inNextDialog([&] {
            inNextDialog([&] {
                pellumo::ui::setItem("name", "Jane");
                pellumo::ui::setItem("mail", "jane@example.org");
                pellumo::ui::setItem("to", "ann@example.org");
                pellumo::ui::setItem("serv", server);
                pellumo::ui::clickItem("Distribute");
            });
            pellumo::ui::clickItem("Continue");
        });
        pellumo::ui::chooseCommand("PeluForm:Forms_DistributeForm");
        CAS::Text workflowId;
        // Returning true goes on with the visit, so the id of the last workflow visited is kept.
        // That is the new one where the store holds no other.
        store().visitAllWorkflows([&](const CAS::Text& id) {
            workflowId = id;
            return true;
        });
        return workflowId;
    }

    static WorkflowStore& store() { return GetWorkflowStore(); }
    static DocFormState& stateOf(PDDoc document)
    {
        // The result is dereferenced unchecked, so the document must be one that the open
        // documents know.
        return *GetOpenDocuments().getDocStateForDocument(document);
    }
};
