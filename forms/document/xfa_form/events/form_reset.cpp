/*
 * Puts fields back to their defaults, by way of the form's own nodes and, for signatures, of the
 * PDF fields bound to them. Names come in as text and are turned into nodes during the call. Of
 * the two resets, ResetXFAForm checks the permission of the document and recalculates at the end,
 * while ResetXFAFieldsWithoutWidgets does neither and leaves alone what has a PDF field.
 */
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/xfa_reset.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/host/host_pseudo_model.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

#include <unordered_set>

// `fields` may be an array of names; anything else counts as none. With `include` false the names
// are those to spare, but an empty list goes to the host as it is either way.
bool CheckXFAResetPermission(piDocumentContext& context, CosObj fields, bool include)
{
    const XFAFormModel form = GetXFAFormModel(context.getAppModel());
    XFAHostPseudoModelImpl* host = form ? form->getHost() : nullptr;
    if (!host)
        return true; // a form without interaction
    std::vector<xqString> named;
    if (IsArray(fields))
        for (const CosObj name : GetArrayItems(fields))
            named.push_back(XQStringFromFormString(FormString::fromCosObj(name)));
    // Turns the spared names into all the others: of the fields price, sum and note, sparing sum
    // asks about price and note. Names match only if spelt exactly as getSOMExpression gives them
    // relative to the form.
    if (!include && !named.empty()) {
        const std::unordered_set<xqString> spared(named.begin(), named.end());
        named.clear();
        VisitFormFields(form, [&](XFANodeImpl& field) {
            if (xqString expression = field.getSOMExpression(form.get());
                !spared.contains(expression))
                named.push_back(std::move(expression));
            return true;
        });
    }
    return host->resetDataPermsCheck(named);
}

void ResetXFAForm(piDocumentContext& context, const std::vector<FormString>& expressions)
{
    const PDDoc document = context.getDocument();
    const XFAFormModel form = GetXFAFormModel(context.getAppModel());
    // Comes before anything is changed, and applies to documents without an XFA form too.
    if (PDModel.checkDocPermission(document, permissionForm, fillInOperation, nullptr) != 0)
        raiseHostError(errNotPermitted);
    if (!form)
        return;
    bool isSignatureKept = false;
    const auto resetSignature = [&](CPDField* field) {
        if (!field || field->getType() != "Sig"_atom)
            return;
        // A signature that may not be reset is only noted, so that the other fields are still
        // reset; the refusal is raised at the end. Other errors end the reset at once.
        if (const std::int32_t error = tryHost([&] { field->resetToDefault(true); });
            error == errNotPermitted)
            isSignatureKept = true;
        else if (error)
            raiseHostError(error);
    };
    // Rows may have come or gone since a signature's field got its name.
    const auto findNode = [&](const FormString& expression) {
        CPDField* const field = FindFieldByName(GetAllFields(document, true), expression);
        const XFANode node = field ? field->getXFANode(true) : nullptr;
        return node ? node : FindXFAFieldNode(&context, XQStringFromFormString(expression));
    };
    for (const FormString& expression : expressions)
        if (const XFANode node = findNode(expression)) {
            resetSignature(GetBoundField(node));
            form->resetFields(node.get());
        }
    if (expressions.empty()) {
        if (CPDFieldTree* tree = GetAllFields(document, true))
            tree->forEachField(true, [&](CPDField* field) {
                resetSignature(field);
                return true;
            });
        form->resetFields();
    }
    // Only after the resets, so that calculations see the default values, and before the refusal
    // is raised, which would skip it.
    context.events().recalculateWithScriptTests();
    if (isSignatureKept)
        raiseHostError(errNotPermitted);
}

void ResetXFAFieldsWithoutWidgets(
    piDocumentContext& context, const std::vector<FormString>& expressions, bool include)
{
    const XFAFormModel form = GetXFAFormModel(context.getAppModel());
    if (!form)
        return;
    const XFAFieldVisitor reset = [&](XFANodeImpl& field) {
        if (!GetBoundField(XFANode{&field}))
            form->resetFields(&field);
        return true;
    };
    std::unordered_set<const XFANodeImpl*> spared;
    const XFAFieldVisitor spare = [&](XFANodeImpl& field) {
        spared.insert(&field);
        return true;
    };
    for (const FormString& expression : expressions)
        VisitFormFields(FindXFAFieldNode(&context, XQStringFromFormString(expression)),
            include ? reset : spare);
    // With `include` false the loop above only gathers nodes, and the reset itself happens here,
    // once all of them are known.
    if (!include)
        VisitFormFields(
            form, [&](XFANodeImpl& field) { return spared.contains(&field) || reset(field); });
}
