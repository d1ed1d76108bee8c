/*
 * Makes hidden parts of a form visible again where something speaks for it: the pages on which it
 * was written, the form as it was saved, or a template and scripts that let the part be shown.
 * Each way sets the presence of nodes in the form model, and the latter two also ask
 * IsXFAPartFilledIn, so that empty parts stay hidden. ShowXFAPartsOnPages and ShowFilledXFAParts
 * keep the model in its loading state while they change it; ShowXFAPartsAsSaved doesn't.
 */
#include "forms/document/xfa_form/rendering/shown_parts.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/document/xfa_form/rendering/switched_parts.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/queries/field_visiting.h"

#include <functional>
#include <optional>
#include <string>

namespace {

// One widget without the hidden flag is enough. A field that has no widgets isn't in sight.
bool isInSight(CPDField& field)
{
    for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i)
        if (!(PDModel.getAnnotFlags(field.getWidget(i)->getAnnot()) & annotHidden))
            return true;
    return false;
}

// Gathers the text inside each script element of the template's XML. Without a template the walk
// doesn't start and the list is empty.
std::vector<std::string> findScripts(XFAFormModelImpl& form)
{
    std::vector<std::string> scripts;
    const xqElementImpl* const root
        = FirstChildElementNamed(form.getAppModel()->getXMLElement(), "template"_xa);
    for (const xqNodeImpl* node = root; node; node = node->getNextInTree(root))
        if (node->getParentNode() && node->getParentNode()->getLocalName() == "script"_xa)
            scripts.emplace_back(node->getNodeValue().view());
    return scripts;
}

}

bool IsXFAPartFilledIn(XFANodeImpl& part)
{
    // The visit goes on past fields that don't count and ends at the first that does. An unticked
    // check button doesn't count even if it has data, nor does a calculated value, as nobody has
    // entered it.
    return !VisitFormFields(&part, [](XFANodeImpl& node) {
        auto* const field = castObject<XFAFieldImpl>(&node);
        const bool isOff
            = field && !field->isOn() && GetXFATag(PeekXFAWidget(node)) == XFATag::checkButton;
        return isOff || !HasXFAFieldData(node) || IsXFAFieldUnfilled(node) || IsXFACalculated(node);
    });
}

void ShowXFAPartsOnPages(PDDoc document, XFAFormModelImpl& form)
{
    CPDFieldTree* const fields = HasOwnXFAPages(document) ? GetAllFields(document, true) : nullptr;
    if (!fields)
        return;
    const XFAFormNodes nodes(form);
    const XFAModelImpl::Loading quiet(form);
    const bool hasOtherRows = form.state().isAsSaved() == false;
    fields->forEachField(true, [&](CPDField* field) {
        XFANode node = nodes.find(std::string(XQStringFromFormString(field->getFullName()).view()));
        if (!node || !isInSight(*field) || (hasOtherRows && IsInXFARow(*node)))
            return true;
        // Climbs from the field to the form, since a single hidden ancestor would keep it out of
        // sight. Only parts that are hidden without saying so themselves are changed: a presence
        // set on the node in the form stays, and so does any other than hidden.
        for (; node && node.get() != &form; node = node->getParent())
            if (node->isValidAttribute(XFATag::presence) // areas and sets of subforms have none
                && !node->isPropertySpecified(XFATag::presence, XFAInherit::no)
                && node->getEnum<XFAPresence>(XFATag::presence) == XFAPresence::hidden)
                node->setEnum(XFAPresence::visible, XFATag::presence);
        return true;
    });
}

void ShowXFAPartsAsSaved(XFAFormModelImpl& form)
{
    const XFANode saved = form.state().getFormerForm();
    XFANodeImpl* const root = saved ? form.getFormRoot() : nullptr;
    if (!root)
        return;
    ForEachFormerXFAPart(*root, *saved, [](XFANodeImpl& part, XFANodeImpl& former) {
        // Requires a presence on the former part that says visible; one that has none proves
        // nothing about a script.
        if (part.isValidAttribute(XFATag::presence) && former.peekAttribute(XFATag::presence)
            && former.getEnum<XFAPresence>(XFATag::presence) == XFAPresence::visible
            && part.getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible
            && IsXFAPartFilledIn(part))
            part.setEnum(XFAPresence::visible, XFATag::presence);
    });
}

std::vector<XFANode> ShowFilledXFAParts(XFAFormModelImpl& form, bool isSaved)
{
    std::vector<XFANode> shown;
    std::optional<XFASwitchedParts> switched;
    // A part that its template shows must have been hidden later, so it qualifies without a look
    // at the scripts. Otherwise its name has to turn up in them.
    const auto isSwitched = [&](XFANodeImpl& part) {
        auto* const design = castObject<XFAProtoableNodeImpl>(&part);
        if (design && design->getProto()
            && design->getProto()->getEnum<XFAPresence>(XFATag::presence) == XFAPresence::visible)
            return true;
        // The scripts are read when the first part needs them, and then kept for all the others.
        if (!switched)
            switched.emplace(findScripts(form));
        return switched->contains(part.getName().view());
    };
    const XFAModelImpl::Loading quiet(form);
    const std::function<void(XFANodeImpl&)> show = [&](XFANodeImpl& container) {
        // Walks over a copy of the list of children, so that changes to the list meanwhile don't
        // disturb it.
        for (const XFANode& child : container.children().snapshot()) {
            if (!child->isContainer())
                continue;
            if (child->isValidAttribute(XFATag::presence)
                && child->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible
                && IsXFAPartFilledIn(*child) && isSwitched(*child)) {
                // Leaves out everything below this part too, so nothing inside it is shown or
                // returned.
                if (isSaved && form.state().wasHiddenWithAnswers(*child))
                    continue;
                child->setEnum(XFAPresence::visible, XFATag::presence);
                shown.push_back(child);
            }
            // Goes on below parts that stay hidden for other reasons as well. Outer parts come
            // before inner ones in the result.
            show(*child);
        }
    };
    // The root itself is never tested, only what is below it.
    if (XFANodeImpl* const root = form.getFormRoot())
        show(*root);
    return shown;
}
