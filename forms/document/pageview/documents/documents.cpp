/*
 * Answers questions about a document as a whole: what fields and signatures it has, what may be
 * changed, whether it needs saving and which view shows it. Most functions stand alone and ask the
 * host or the field tree each time. HasFieldsAnywhere builds on DocumentHasFormFields, and
 * FindViewForDocFile has matchView called for one view after the other, with the ViewOfDocFile as
 * both question and result.
 */
#include "forms/document/pageview/documents/documents.h"

#include "forms/document/pageview/drawing/font_check.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// Looks for the file among the views, one after the other.
bool matchView(ViewDoc view, void* search)
{
    // True lets the host go on to the next view, false ends the search. While file.document is
    // unset, the path decides and the document found is noted; once it is set, only that document
    // counts and the path isn't compared.
    auto& file = *static_cast<ViewOfDocFile*>(search);
    if (!PeluViewUserInterface.isDocumentView(view))
        return true;
    const PDDoc document = PeluViewUserInterface.getViewPDFDocument(view);
    if (!file.document) {
        const HostFile shown = document ? PDModel.getDocFile(document) : nullptr;
        if (!shown)
            return true;
        CAS::Path path;
        path.fromFile(shown);
        if (!path.isSame(file.path))
            return true;
        file.document = document;
    } else if (document != file.document) {
        return true;
    }
    file.view = view;
    return false;
}

}

bool IsPortfolio(PDDoc document)
{
    // Stays false if the host raises an error before the entry is read.
    bool isOne = false;
    tryHost([&] {
        const CosObj catalog = Cos.getDocRoot(PDModel.getCosDoc(document));
        isOne = IsDict(Cos.getDictEntry(catalog, "Collection"_atom));
    });
    return isOne;
}

bool CollectionSchemaHasField(CosObj collection, Atom key)
{
    // A bad collection is an error, while one without a schema just lacks the field.
    if (!PDModel.isCollectionValid(collection))
        raiseHostError(errBadCollection);
    const CosObj schema = Cos.getDictEntry(collection, "Schema"_atom);
    return IsDict(schema) && Cos.dictHasKey(schema, key);
}

bool DocumentHasFormFields(PDDoc document)
{
    // Both answers are needed: the result says whether the question could be answered, hasFields
    // what the answer is.
    if (bool hasFields = false; HasZazoFormFields(document, hasFields) && hasFields)
        return true;
    const XFAFormOfFields* form = FindXFAFormOfFields(document, true);
    return form && form->needsDynamicRender(true);
}

bool HasFieldsAnywhere(PDDoc document)
{
    // The field tree is asked only if this finds nothing.
    if (DocumentHasFormFields(document))
        return true;
    bool hasFields = false;
    tryHost([&] {
        CPDFieldTree* tree = GetAllFields(document, true);
        hasFields = tree && tree->hasTerminalFields();
    });
    return hasFields;
}

bool AllSignaturesValid(PDDoc document)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    for (std::uint32_t i = 0; tree && i < tree->getTerminalFieldCount(); ++i) {
        CPDField* field = tree->getTerminalField(i);
        if (!field || field->getType() != "Sig"_atom)
            continue;
        const int status = ValidateSignature(document, field);
        // One signature field with another status is enough for false. A document without
        // signature fields gives true.
        if (status != 3 && status != 4)
            return false;
    }
    return true;
}

bool MayModifyDocForms(PDDoc document)
{
    // Zero stands for permission granted.
    return PDModel.checkDocPermission(document, permissionForm, exportDataOperation, nullptr) == 0;
}

void SetDocWillSaveScript(PDDoc document, const CAS::Text& script)
{
    const CosDoc cosDoc = PDModel.getCosDoc(document);
    const CosObj catalog = Cos.getDocRoot(cosDoc);
    ActionList actions = ActionList::collect(catalog, "WS"_atom, false);
    // Without an action a new one is put into the catalog first, so that the text below has a
    // place to go.
    if (actions.count() == 0) {
        const PDAction action = PDModel.newAction(document, "JavaScript"_atom);
        if (!PDModel.isActionValid(action) || !actions.insert(0, action))
            return;
        actions.write(catalog, false);
    }
    const PDAction first = actions.at(0);
    // Only the first action is changed, and only if it is a script: one of another type stays, and
    // the text is then not set.
    if (PDModel.getActionType(first) == "JavaScript"_atom)
        SetJavaScriptActionText(first, script);
}

bool HasUnsavedChanges(PDDoc document)
{
    constexpr std::uint32_t needsSaving = 2;
    return PDModel.getDocFlags(document) & (docModified | needsSaving);
}

std::vector<PDDoc> ListShownDocuments()
{
    std::vector<PDDoc> documents;
    // Goes through all views, as the callback returns true each time. Views without a PDF document
    // are passed over, and nothing removes repeats.
    PeluView.enumViewDocs(hostCallback<[](ViewDoc view, void* list) {
        if (const PDDoc document = PeluView.getPDFDocument(view))
            static_cast<std::vector<PDDoc>*>(list)->push_back(document);
        return true;
    }>(),
        &documents);
    return documents;
}

void FindViewForDocFile(ViewOfDocFile& file)
{
    // The search runs once for each ViewOfDocFile. Later calls keep the view found then, or null,
    // even if views have opened or closed since.
    if (std::exchange(file.searched, true))
        return;
    file.view = nullptr;
    PeluView.enumViewDocs(hostCallback<matchView>(), &file);
}
