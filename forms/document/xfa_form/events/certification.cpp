/*
 * Answers what has to be known about a form when it is certified or its signatures are checked,
 * and strips secure delivery from single nodes. CheckXFAFormCertifiable gathers its reasons from
 * the restore setting of the template, the submit buttons and HasNoXFAFormState, and can show each
 * refusal in an alert. The questions about buttons and field names share hasField, which walks the
 * form model until a test succeeds. The checks read the models without changing them;
 * RemoveXFASecureDelivery does change the template side of a node.
 */
#include "forms/document/xfa_form/events/certification.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/queries/field_visiting.h"

#include <algorithm>

namespace {

// The strings are joined in the given order with nothing put between them, so any space has to be
// part of the strings themselves.
xqString textsOf(std::initializer_list<UIStringId> ids)
{
    std::string all;
    for (const UIStringId id : ids) {
        const CAS::Text text;
        LoadUIString(id, text.handle());
        all += text.utf8();
    }
    return xqString(all);
}

void showAlert(piDocumentContext& form, const xqString& message)
{
    // The alert record takes only the handles of these two texts, so both must live until
    // showAlert has returned.
    const CAS::Text title, text = NewASTextFromXQString(message);
    LoadUIString(IDS_VUV_CANNOT_CERTIFY_FORM_TITLE, title.handle());
    AlertRecord alert;
    alert.owner = PeluView.findViewDoc(form.getDocument());
    alert.title = title.handle();
    alert.icon = 1;
    alert.message = text.handle();
    alert.buttons[0].shown = 1;
    alert.buttonSet = AlertRecord::ok;
    PeluView.showAlert(&alert);
}

// False, too, without a template.
bool isStateKeptByHand(piDocumentContext& form)
{
    XFATemplateModelImpl* design = form.getTemplateModel();
    // The first subform of the template is taken as the root, and its setting decides for the
    // whole form.
    XFANodeImpl* root = design ? design->getChildByTag(XFATag::subform, 0) : nullptr;
    return root && root->getEnum<XFARestoreState>(XFATag::restoreState) == XFARestoreState::manual;
}

// Looks at the submit actions directly below the field's own events; one button with an empty
// target is enough.
bool submitsWithoutTarget(XFANodeImpl& field)
{
    for (XFANodeImpl* event : field.children())
        if (event->getTag() == XFATag::event)
            for (XFANodeImpl* action : event->children())
                if (action->getTag() == XFATag::submit && action->getText(XFATag::target).isEmpty())
                    return true;
    return false;
}

// True when the visitor has found what it looks for.
template <class Test> bool hasField(piDocumentContext& form, Test test)
{
    const XFANode model = form.getFormModel();
    // The test is turned round because a visitor that answers false ends the walk, and
    // VisitFormFields then gives false as well. Without a form model nothing is found.
    return model && !VisitFormFields(model, [&](XFANodeImpl& field) { return !test(field); });
}

}

XFACertifiable CheckXFAFormCertifiable(piDocumentContext& form, const XFACertifiableCheck& check)
{
    XFACertifiable result;
    const auto refuse = [&](std::initializer_list<UIStringId> reasons) {
        result = {false, textsOf(reasons)};
        if (check.showsAlerts)
            showAlert(form, result.message);
    };
    // Without both models there is nothing to judge: the form is refused with an empty message and
    // no alert.
    if (!form.getTemplateModel() || !form.getFormModel())
        return {false, {}};
    if (!check.mayRestoreState && !isStateKeptByHand(form))
        refuse({IDS_VUV_CANNOT_CERTIFY_FORM_1, IDS_VUV_CANNOT_CERTIFY_FORM_2,
            IDS_VUV_CANNOT_CERTIFY_FORM_3, IDS_VUV_CANNOT_CERTIFY_FORM_4});
    // A button without a target does no harm where the form as a whole has a submit address.
    if (hasField(form, submitsWithoutTarget) && form.getSubmitURL(true).isEmpty())
        refuse({IDS_VUV_CANNOT_CERTIFY_FORM_5, IDS_VUV_CANNOT_CERTIFY_FORM_6,
            IDS_VUV_CANNOT_CERTIFY_FORM_7});
    if (!HasNoXFAFormState(form))
        refuse({IDS_VUV_CANNOT_CERTIFY_FORM_8});
    return result;
}

bool HasNoXFAFormState(piDocumentContext& form)
{
    // Once a saved state has been taken up the answer is no, whatever the packet holds now.
    if (!form.getFormModel() || form.fields().isFormStateRestored)
        return false;
    for (XFANodeImpl* packet : form.getAppModel()->children())
        if (packet->getTag() == XFATag::packet && packet->getName() == "formState"_xa)
            return GetChildElements(packet->getXMLElement()).empty();
    return true;
}

bool HasNoXFADataSubmitTarget(piDocumentContext& form)
{
    XFADataModelImpl* data = form.getAppModel() ? GetXFADataModel(*form.getAppModel()) : nullptr;
    if (!form.getFormModel() || !data)
        return false;
    // The data matter only if some button lacks a target and the form has no address either;
    // otherwise the answer is yes without a look at them.
    if (!hasField(form, submitsWithoutTarget) || !form.getSubmitURL(true).isEmpty())
        return true;
    const XFAObject found
        = data->resolveNode("data.FSTARGETURL_"_xq, {.peekOnly = true, .nodesOnly = true});
    if (!found)
        return true;
    // A node that is found but is no data value counts as a target, an empty data value does not.
    auto* value = castObject<XFADataValueImpl>(found.get());
    return value && value->getValue().isEmpty();
}

bool IsXFAApprovalChecked(
    piDocumentContext& form, const xqString& kind, const xqString& signature, bool& isListed)
{
    isListed = false;
    XFAConfigurationModelImpl* config
        = form.getAppModel() ? GetXFAConfigurationModel(*form.getAppModel()) : nullptr;
    // The kind is compared without regard to case. Other kinds, and forms without a configuration,
    // are checked with isListed left false.
    if (kind.compareNoCase("approval"_xq) != 0 || !config)
        return true;
    const XFANodeImpl* list
        = PeekXFAPath(config, {XFATag::pellumo, XFATag::validateApprovalSignatures});
    if (!list)
        return true; // unless somebody says otherwise, all are
    // Set before the name is looked at, so a signature without a name is told as listed and not
    // checked.
    isListed = true;
    const xqString names = PeekXFAText(const_cast<XFANodeImpl*>(list));
    if (signature.isEmpty())
        return false;
    // Spaces on both sides make whole names match: " boss clerk " contains " boss " but not " bos
    // ". The names in the list must therefore be separated by spaces.
    const std::string padded = " " + std::string(names.view()) + " ";
    return padded.find(" " + std::string(signature.view()) + " ") != std::string::npos;
}

bool IsXFAWorkflowServerForm(piDocumentContext& form)
{
    // One field whose name begins so is enough, and case counts.
    return hasField(form,
        [](XFANodeImpl& field) { return xqString(field.getName()).view().starts_with("KVQ_"); });
}

void RemoveXFASecureDelivery(XFANodeImpl& node)
{
    constexpr std::string_view marker = "// Secure Delivery script added by Pellumo";
    auto* own = castObject<XFAProtoableNodeImpl>(&node);
    // The additions are taken from the prototype in the template, not from the node that was
    // passed; a node without one is left as it is.
    const XFANode proto = own ? own->getProto() : nullptr;
    if (!proto)
        return;
    // Collected first, since removing an event changes the list of children that is being walked.
    std::vector<XFANode> events;
    for (XFANodeImpl* child : proto->children())
        if (child->getTag() == XFATag::event)
            events.push_back(child);
    for (const XFANode& event : events) {
        const XFANode action = event->peekOneOfChild();
        if (GetXFATag(action) == XFATag::submit) {
            // The submission itself stays and merely loses its cipher.
            if (const XFANode cipher = action->peekElement(XFATag::encrypt))
                cipher->remove();
        } else if (GetXFATag(action) == XFATag::script
            && PeekXFAText(action).view().starts_with(marker)) {
            // The whole event goes, but only if its script begins with the marker; a script that
            // has it further down stays.
            event->remove();
        }
    }
}
