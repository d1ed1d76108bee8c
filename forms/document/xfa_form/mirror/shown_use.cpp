/*
 * Keeps the widgets of a static form in step with fields that are shown, hidden or locked while
 * nobody listens. XFAShownUse notes presence and access of each field, and its follow() tells the
 * listeners of those that differ afterwards; BeginXFAFormAnew puts the two around a new merge. The
 * other functions show parts that have been filled in, or are about to be, and pass that on to
 * their widgets.
 */
#include "forms/document/xfa_form/mirror/shown_use.h"

#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/document/xfa_form/rendering/shown_parts.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/queries/field_visiting.h"

XFAShownUse::XFAShownUse(piDocumentContext& form)
    : form_(&form)
{
    // For a form without a model, or one that is rendered dynamically, before_ stays empty, and
    // follow() then does nothing.
    const XFANode model = form.needsDynamicRender(true) ? nullptr : form.getFormModel();
    if (!model)
        return;
    const XFAFormNodes nodes(*model);
    for (const XFANode& field : nodes.getFields())
        before_.emplace(field->getSOMExpression(model.get()).view(), useOf(*field));
}

void XFAShownUse::follow() const
{
    const XFANode model = form_->getDocument() ? form_->getFormModel() : nullptr;
    if (!model || before_.empty())
        return;
    const XFAFormNodes nodes(*model);
    for (const XFANode& field : nodes.getFields()) {
        // Done for every field, as the comparison below knows nothing of items.
        form_->fields().syncChoiceListItems(*field, true);
        const auto former = before_.find(std::string(field->getSOMExpression(model.get()).view()));
        // A field that wasn't there before has nothing to compare with and isn't announced. For
        // the others, both properties are announced even if just one has changed.
        const xqPeer listener = former != before_.end() && former->second != useOf(*field)
            ? FindFieldFormListener(field)
            : nullptr;
        if (listener)
            for (const char* property : {"presence", "access"})
                listener->peerNotify(*field, XFANotification::attributeChanged, property, nullptr);
    }
}

XFAShownUse::Use XFAShownUse::useOf(XFANodeImpl& field)
{
    return {GetXFAEffectivePresence(field), GetXFAEffectiveAccess(field)};
}

void ShowXFAWidgets(const std::vector<XFANode>& parts)
{
    for (const XFANode& part : parts)
        VisitFormFields(part, [](XFANodeImpl& field) {
            if (const xqPeer listener = FindFieldFormListener(&field))
                listener->peerNotify(field, XFANotification::attributeChanged, "presence", nullptr);
            return true;
        });
}

void ShowFilledXFAFields(piDocumentContext& form)
{
    if (const XFAFormModel model
        = form.getDocument() ? GetXFAFormModel(form.getAppModel()) : nullptr)
        ShowXFAWidgets(ShowFilledXFAParts(*model));
}

void ShowXFAFieldsToFill(piDocumentContext& form, const std::vector<FormString>& names)
{
    const XFAFormModel model = GetXFAFormModel(form.getAppModel());
    if (names.empty() || !model || !HasOwnXFAPages(form.getDocument()))
        return;
    const XFAFormNodes nodes(*model);
    std::vector<XFANode> hidden;
    for (const FormString& name : names) {
        const XFANode field = nodes.find(std::string(XQStringFromFormString(name).view()));
        // A field with a value is left alone: the "1" would replace it, and the clearing below
        // would lose it.
        if (field && GetXFAEffectivePresence(*field) != XFAPresence::visible
            && GetXFARawValueText(*field).isEmpty()) {
            SetXFARawValue(*field, "1"_xq);
            hidden.push_back(field);
        }
    }
    if (hidden.empty())
        return;
    // The "1" has to stand in the fields during this call, which shows parts by what is filled in,
    // and must be gone before the pages are made again, or they would show it.
    ShowFilledXFAFields(form);
    for (const XFANode& field : hidden)
        SetXFARawValue(*field, {});
    if (XFAFormLayout* const layout = form.rendering().getLayout()) {
        layout->requestFullRelayout();
        layout->haveContentsChanged = true;
    }
    form.rendering().regenerate(false);
}

void BeginXFAFormAnew(piDocumentContext& form)
{
    // Must be made before the state is forgotten and the form merged, or it would compare the new
    // form with itself. A form model has to be there.
    const XFAShownUse use(form);
    const XFAFormModel model = GetXFAFormModel(form.getAppModel());
    model->state().forget();
    model->remerge();
    use.follow();
    if (XFAFormLayout* const layout = form.getDocument() ? form.rendering().getLayout() : nullptr;
        layout && HasOwnXFAPages(form.getDocument()))
        layout->haveContentsChanged = true;
}
