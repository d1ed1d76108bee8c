/*
 * Answers what the host asks about an open document's XFA form: whether loading changed it,
 * whether it can be certified or submitted, and which field an expression or a name finds. Several
 * entries go through askForm, which finds the form, runs the question where engine errors are
 * reported and turns a missing form into false. The two lookups of fields share findField and
 * differ in the prefix of the expression and in how they describe the field they find.
 */
#include "forms/document/xfa_form/exports/form_queries.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/certification.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/fields/base/field.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/as_extra.h"

namespace {

xqString stringOf(HostText text)
{
    return xqString(CAS::Text::fromTextHandle(text).utf8());
}

void setText(HostText out, const xqString& text)
{
    ASExtra.copyText(out, NewASTextFromXQString(text).handle());
}

// The answer of an error is false.
template <class Question> bool askForm(PDDoc document, bool requireLoaded, Question question)
{
    // The reference keeps the context alive until the question has returned, even if the document
    // closes meanwhile.
    const xqRef form(FindDocumentContext(document, requireLoaded));
    bool answer = false;
    if (form)
        ReportingEngineErrors([&] { answer = question(*form); });
    return answer;
}

bool findField(PDDoc document, const char* where, HostText what, HostText out,
    xqString (*describe)(XFANodeImpl& field, XFAFormModelImpl& model))
{
    return askForm(document, true, [&](piDocumentContext& form) {
        const xqString path = stringOf(what);
        const XFAFormModel model = GetXFAFormModel(form.getAppModel());
        // Tested before the prefix is added, since an empty path behind "$form.." would no longer
        // be empty.
        if (path.isEmpty() || !model)
            return false;
        const XFANode node
            = castObject<XFANodeImpl>(model->resolveNode(xqString(where).append(path)).get());
        // Another kind of node than a form field gives the empty text, which counts below as not
        // found.
        const xqString found
            = IsXFAKindOf(node, classFormField) ? describe(*node, *model) : xqString::getEmpty();
        if (!found.isEmpty())
            setText(out, found);
        return !found.isEmpty();
    });
}

}

bool XFAAddDocumentListItem(PDDoc document, void (*callback)(PDDoc document, bool isChanged))
{
    piDocumentContext* form = FindDocumentContext(document);
    if (form && callback)
        form->dataChangeCallbacks.push_back(callback);
    // Tells only whether there is a form. A null callback isn't added and still gives true, and
    // one that is added twice stands in the list twice.
    return form;
}

std::int16_t XFAGetContextState(PDDoc document)
{
    const piDocumentContext* form = FindDocumentContext(document);
    return form && form->loading().wasModifiedByLoading;
}

bool XFAValidateFormStructure(PDDoc document, bool showsAlerts, HostText reasons)
{
    return askForm(document, false, [&](piDocumentContext& form) {
        const XFACertifiable answer = CheckXFAFormCertifiable(form, {.showsAlerts = showsAlerts});
        // Set for both answers, so a text from an earlier call doesn't survive a form that can be
        // certified.
        setText(reasons, answer.message);
        return answer.isCertifiable;
    });
}

bool XFACheckSubmitState(PDDoc document)
{
    return askForm(document, false, [](piDocumentContext& form) {
        return HasNoXFADataSubmitTarget(form) && HasNoXFAFormState(form);
    });
}

bool XFAGetApprovalState(PDDoc document, HostText kind, HostText value, std::int16_t* state)
{
    const xqRef form(FindDocumentContext(document));
    const xqString kindName = stringOf(kind), signature = stringOf(value);
    bool answer = true, isListed = false;
    // The state is written only when the form was asked without an error. Otherwise the caller's
    // value stays as it was, so he has to give it one beforehand, and the answer remains true.
    if (form && !kindName.isEmpty() && !signature.isEmpty() && ReportingEngineErrors([&] {
            answer = IsXFAApprovalChecked(*form, kindName, signature, isListed);
        })
        && state)
        *state = isListed;
    return answer;
}

bool XFANormalizeFieldSOM(PDDoc document, HostText expression, HostText out)
{
    return findField(
        document, "", expression, out, [](XFANodeImpl& field, XFAFormModelImpl& model) {
            return field.getShortestSOMExpression(model);
        });
}

bool XFAFindFieldSOMByName(PDDoc document, HostText name, HostText out)
{
    return findField(document, "$form..", name, out,
        [](XFANodeImpl& field, XFAFormModelImpl&) { return field.getSOMExpression(); });
}

bool XFAGetFieldUIType(CPDField* field, HostText out)
{
    const XFANode node = field ? field->getXFANode(true) : nullptr;
    if (GetXFATag(node) != XFATag::field)
        return false;
    xqString name;
    ReportingEngineErrors([&] {
        if (XFANodeImpl* ui = node->peekElement(XFATag::ui))
            if (const XFANode widget = ui->peekOneOfChildOrDefault())
                name = widget->getClassName();
    });
    // The name is still empty after an error or for a field without a ui element, and both give
    // false.
    if (!name.isEmpty())
        setText(out, name);
    return !name.isEmpty();
}
