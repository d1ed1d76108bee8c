/*
 * Tells whether a form is bound to a schema whose file name begins with "qbxml", and whether the
 * document and its view allow working with it. The checks build on one another: a view needs a
 * form in a workflow and a document with fields, the document needs permission to export form
 * data, and the form needs at least one fitting XSD connection.
 */
#include "forms/document/formdata/accounting_forms.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/above/workflow.h"
#include "forms/xfa/config/connections/connection_set.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/model/app_model.h"
#include "pellumo/api/pd_model.h"

namespace {

bool namesAccountingSchema(XFANodeImpl& connection)
{
    const XFANodeImpl* uri = connection.peekElement(XFATag::uri);
    // More than one child is refused, as the address must be a single text.
    if (!uri || uri->getFirstChild() != uri->getLastChild())
        return false;
    const auto* text = castObject<XFATextNodeImpl>(uri->getFirstChild());
    // Position 0 means that the file name begins with the word, in whatever case; a name that has
    // it further on does not count.
    return text && xqFileId{text->getValue()}.getFileName().findNoCase("qbxml") == 0;
}

}

bool IsQBXMLForm(XFAAppModelImpl& appModel)
{
    const XFAConnectionSetModelImpl* connections = GetXFAConnectionSetModel(appModel);
    if (!connections)
        return false;
    for (XFANodeImpl* connection : connections->children()) {
        if (connection->getTag() == XFATag::xsdConnection && namesAccountingSchema(*connection))
            return true;
    }
    return false;
}

bool IsQBXMLForm(PDDoc document)
{
    piDocumentContext* context = FindDocumentContext(document);
    XFAAppModelImpl* appModel = context ? context->getAppModel() : nullptr;
    return appModel && IsQBXMLForm(*appModel);
}

bool IsAccountingFormDocument(PDDoc document)
{
    // Here 0 means that the permission is granted. It is asked first, so without it the form is
    // not searched.
    return PDModel.checkDocPermission(document, permissionForm, exportDataOperation, nullptr) == 0
        && IsQBXMLForm(document);
}

bool IsAccountingFormView(ViewDoc view)
{
    if (!GetFormInWorkflow(view))
        return false;
    const PDDoc document = PeluView.getPDFDocument(view);
    return DocumentHasFormFields(document) && IsAccountingFormDocument(document);
}

bool HasAccountingCompanyFile(ViewDoc view)
{
    // The order matters: the first check is false for a view without a form in a workflow, so the
    // pointer is not null in the second.
    return IsAccountingFormView(view)
        && !GetFormInWorkflow(view)->getWorkflowText("quickBooksCompanyFile").isEmpty();
}
