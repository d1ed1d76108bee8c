/*
 * Gathers the scripts of a template into a flat list of TemplateScriptRecord. The walk goes depth
 * first: a container adds its own scripts, then its children are visited. Within one container
 * calculate, validate and calcProperty come first, followed by variables and events in the order
 * of the children.
 */
#include "forms/xfa/template/model/template_scripts.h"

#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/properties/event.h"

namespace {

// Other containers add nothing of their own, but CollectTemplateScripts still goes down through
// them.
bool hasScripts(const XFANodeImpl& node)
{
    const XFATag tag = node.getTag();
    return tag == XFATag::field || tag == XFATag::subform || tag == XFATag::exclGroup
        || tag == XFATag::draw;
}

void collectOwnScripts(XFANodeImpl& container, XFAListImpl& scripts, const xqString& filter)
{
    const auto add = [&](XFAScriptImpl* script, XFANodeImpl& node, XFAActivityCode kind,
                         const xqString& ref = xqString::getEmpty()) {
        // A null script is expected here: callers pass on what they found without checking it.
        if (!script || !script->isPropertySpecified(XFATag::hashText))
            return;
        const auto record = makeRef<TemplateScriptRecord>();
        record->contentType = script->getText(XFATag::contentType);
        record->text = script->getScriptText();
        record->node = &node;
        record->ref = ref;
        record->kind = kind;
        if (filter.isEmpty() || record->contentType == filter)
            scripts.append(record.get());
    };
    // Tells whether the property exists, not whether a script was added. The calcProperty loop
    // relies on this: of three, the second may have no script or a foreign binding, and the third
    // is still reached at occurrence 2.
    const auto addOfProperty = [&](XFANodeImpl* property, XFAActivityCode kind) {
        XFAScriptImpl* script = property ? XFAEvent(*property).peekScript() : nullptr;
        if (const xqString binding = script ? script->getText(XFATag::binding) : xqString();
            binding.isEmpty() || binding == "XFA")
            add(script, container, kind);
        return property != nullptr;
    };

    addOfProperty(container.peekElement(XFATag::calculate), XFAActivityCode::calculate);
    addOfProperty(container.peekElement(XFATag::validate), XFAActivityCode::validate);
    std::size_t occurrence = 0;
    while (addOfProperty(GetTemplateProperty(container, XFATag::calcProperty, occurrence),
        XFAActivityCode::calcProperty))
        ++occurrence;
    for (XFANodeImpl* child : container.children()) {
        // A script object is recorded with itself as the node and no activity; children of
        // variables that aren't scripts become null in the cast and are dropped. An event is
        // recorded with its container, and its binding isn't looked at.
        if (child->getTag() == XFATag::variables)
            for (XFANodeImpl* variable : child->children())
                add(castObject<XFAScriptImpl>(variable), *variable, XFAActivityCode::none);
        else if (child->getTag() == XFATag::event)
            add(XFAEvent(*child).peekScript(), container,
                XFAScriptHandler::getActivityCode(child->getText(XFATag::activity)),
                child->getText(XFATag::ref));
    }
}

}

void CollectTemplateScripts(XFANodeImpl& root, XFAListImpl& scripts, const xqString& contentType)
{
    if (hasScripts(root))
        collectOwnScripts(root, scripts, contentType);
    if (root.isContainer())
        for (XFANodeImpl* child : root.children())
            CollectTemplateScripts(*child, scripts, contentType);
}

void XFATemplateModelImpl::collectScripts(XFAListImpl& scripts, const xqString& contentType)
{
    CollectTemplateScripts(*this, scripts, contentType);
}

XFANodeImpl* GetTemplateProperty(XFANodeImpl& start, XFATag tag, std::size_t occurrence)
{
    // The first node in a template settles the answer: if it lacks the child, the result is null
    // and no further prototype is asked. A node without a model ends the search.
    for (XFANodeImpl* node = &start; node && node->getModel();) {
        if (node->getModel()->isKindOf(XFATemplateModelImpl::classId))
            return node->getChildByTag(tag, occurrence);
        const auto* user = castObject<XFAProtoableNodeImpl>(node);
        node = user ? user->getProto() : nullptr;
    }
    return nullptr;
}
