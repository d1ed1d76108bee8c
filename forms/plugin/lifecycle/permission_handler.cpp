/*
 * Answers the host when it asks whether an operation may be done to an object of a document with
 * an XFA form. handlesDocument picks the documents concerned, and newData can put the kind of a
 * form into a value that query accepts in place of a loaded form. query settles page operations
 * and document changes by its own rules where the form has its own pages, and otherwise reads the
 * answer from a table through lookUp. Nothing is remembered between calls.
 */
#include "forms/plugin/lifecycle/permission_handler.h"

#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/permissions.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"

#include <array>
#include <string_view>

namespace {

enum : std::int16_t {
    refused = -1,
    granted = 0,
    unknownObject = 1,
    unknownOperation = 2,
    notApplicable = 3
};

// A row for each object from 1 on, a letter for each operation from 1 to 31: "-" is refused, "+"
// granted, and "." doesn't apply.
constexpr std::array<std::string_view, 10> ofStaticForms{
    "-++++++++++++++++++++++++++++++",
    "+++++++++++++++++++++++++++++++",
    "++++...............+++......+++",
    "++++................++......+++",
    "+++.................++......+++",
    "+++++.........+....+++...++.+++",
    "----.......+.......+++.+-+.++++",
    "----.......+.........+......+++",
    "++++...............+++......+++",
    "+++++++++++++++++++++++++++++++",
};
// Same layout as the table for static forms, with more refusals and no additional grants.
constexpr std::array<std::string_view, 10> ofDynamicForms{
    "-++++++++++++++++++++++++++++++",
    "+++++++++++++++++++++++++++++++",
    "----...............---......+++",
    "++++................++......+++",
    "+--.................++......+++",
    "-+---.........-....---...--.+++",
    "----.......+.......+++.+-+.++++",
    "----.......+.........+......+++",
    "++++...............+++......+++",
    "+++++++++++++++++++++++++++++++",
};

// Both numbers count from 1 and the tables from 0: object 3 with operation 1 reads row 2, letter
// 0, which gives 0 for a static form and -1 for a dynamic one.
std::int16_t lookUp(std::int32_t object, std::int32_t operation, bool isDynamic)
{
    // Has to come before the casts below, where object 0 would turn into a huge index.
    if (object < 1 || operation < 1)
        return refused;
    if (object > 10)
        return unknownObject;
    if (operation > 31)
        return unknownOperation;
    const auto& rows = isDynamic ? ofDynamicForms : ofStaticForms;
    const char answer
        = rows[static_cast<std::size_t>(object - 1)][static_cast<std::size_t>(operation - 1)];
    return answer == '-' ? refused : answer == '+' ? granted : notApplicable;
}

// Data sets and archives are changed by the plug-in itself.
bool isFileOfResponses(PDDoc document)
{
    const DocFormState* const state = GetOpenDocuments().getDocStateForDocument(document);
    return state
        && (state->getWorkflowState() == WorkflowState::dataSet
            || state->getWorkflowState() == WorkflowState::archive);
}

bool handlesDocument(PDDoc document)
{
    const CosObj form = Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(document)), formDictKey);
    if (Cos.getObjectType(form) != CosKind::dictionary)
        return false;
    // XFA data is one stream or an array of packets; with a missing or other entry the document
    // isn't handled.
    const CosKind kind = Cos.getObjectType(Cos.getDictEntry(form, "XFA"_atom));
    return kind == CosKind::array || kind == CosKind::stream;
}

// Whoever asks for a form that isn't there yet says what kind it will have.
CosObj newData(PDDoc document, HostCab parameters)
{
    const CAS::Cab cab = CAS::Cab::borrow(parameters);
    return document && cab.hasKey("IsDynamic")
        ? Cos.newInteger(PDModel.getCosDoc(document), false, cab.getInt("IsDynamic", 0))
        : Cos.getNullObject();
}

std::int16_t query(PDDoc document, std::int32_t object, std::int32_t operation, CosObj data)
{
    bool isDynamic = false, hasOwnPages = true;
    // An integer, as newData makes it, speaks for a form that isn't loaded; its pages then count
    // as its own, dynamic or not.
    if (Cos.getObjectType(data) == CosKind::integer) {
        isDynamic = Cos.getInteger(data) == 1;
    } else {
        const piDocumentContext* const form = FindDocumentContext(document);
        if (!form || form->permissions().isAsking)
            return granted;
        isDynamic = form->needsDynamicRender(false);
        hasOwnPages = isDynamic || !form->isInteractiveFormsProfile();
    }
    constexpr std::int32_t pageChanges[] = {createOperation, removeOperation, 16, 17};
    // Pages of the form's own refuse each operation, other pages just these four. As this comes
    // before lookUp, a grant in the table can't override it.
    if (object == permissionPage && (hasOwnPages || std::ranges::count(pageChanges, operation) > 0))
        return refused;
    // With pages of its own, a document may be modified if it is a data set or an archive;
    // otherwise the table decides.
    if (object == permissionDocument && operation == modifyOperation && hasOwnPages)
        return isFileOfResponses(document) ? granted : refused;
    return lookUp(object, operation, isDynamic);
}

}

void RegisterXFAPermissionHandler()
{
    // Static, so that the address given to the host stays valid after this function returns.
    static const PermHandler handler{.query = hostCallback<query>(),
        .newData = hostCallback<newData>(),
        .handlesDocument = hostCallback<handlesDocument>()};
    CoreTool.registerPermHandler(&handler, "XFAPDPermHandler", 0);
}
