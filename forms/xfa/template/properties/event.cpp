/*
 * Reads and writes the scripts of events, calculations and the like, and the texts of their
 * messages. XFAEvent hides that an event holds its script as its one-of child, while other nodes
 * hold it as a plain property. The peek methods are used for reading, and the get methods where
 * something is about to be written. Scripts that belong to a template are closed to access as soon
 * as they are constructed.
 */
#include "forms/xfa/template/properties/event.h"

#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/template/content/content.h"

XFAScriptImpl::XFAScriptImpl(const XFANodeInit& init)
    : XFAProtoableNodeImpl(init)
{
    // Scripts without a model, or in a model other than the template, stay open.
    if (!init.model || init.model->getTag() != XFATag::template_)
        return;
    // To tell anybody, it would have to be held, and it ends when that reference does.
    setMuted(true);
    setAccessDenied(true);
    setMuted(false);
}

xqString XFAScriptImpl::getScriptText()
{
    return GetXFANodeText(*this);
}

void XFAScriptImpl::setScriptText(const xqString& text)
{
    SetXFANodeText(*this, text);
}

const XFAScriptClass& XFAScriptImpl::scriptClass()
{
    static const XFAScriptClass scriptClass{"script", &XFANodeImpl::scriptClass(),
        {XFAScript::property<&XFAScriptImpl::getScriptText, &XFAScriptImpl::setScriptText>(
            "value", {10, 9})}};
    return scriptClass;
}

XFAAttribute XFACalculateImpl::getDefaultAttribute(XFATag tag)
{
    // A calculation whose script is missing or empty keeps the ordinary default, and so does one
    // in a document with the legacy flag.
    if (tag == XFATag::override && !XFAEvent(*this).getScriptText().isEmpty()
        && !hasCompatibilityFlag(XFACompatibilityFlag::legacyCalcOverride))
        return XFAEnumImpl::of(XFAOverride::error);
    return XFAProtoableNodeImpl::getDefaultAttribute(tag);
}

XFAScriptImpl* XFAEvent::peekScript() const
{
    // The cast gives null when the event's child is something other than a script.
    return castObject<XFAScriptImpl>(
        isEvent() ? node_->peekOneOfChild() : node_->peekElement(XFATag::script));
}

XFAScriptImpl* XFAEvent::getScript() const
{
    return castObject<XFAScriptImpl>(
        isEvent() ? node_->getOneOfChild() : node_->getElement(XFATag::script));
}

void XFAEvent::setScript(XFANodeImpl& script) const
{
    if (isEvent())
        node_->setOneOfChild(&script);
    else
        node_->setElement(&script, XFATag::script);
}

xqString XFAEvent::getActivity() const
{
    return isEvent() ? node_->getText(XFATag::activity) : xqString(node_->getClassName());
}

xqString XFAEvent::getScriptText() const
{
    XFAScriptImpl* script = peekScript();
    return script ? script->getScriptText() : xqString::getEmpty();
}

void XFAEvent::setScriptText(const xqString& text) const
{
    // Held by a reference, so that the script outlives its removal below.
    XFANode script = getScript();
    // An event that does something else has no script here, and an empty text leaves it alone.
    if (text.isEmpty()) {
        if (script)
            script->remove();
        return;
    }
    // Null means that the node's child is no script, so a new one is set in that place before the
    // text is written.
    if (!script) {
        script = node_->requireModel().createNode(XFATag::script);
        setScript(*script);
    }
    SetXFANodeText(*script, text);
}

void XFAEvent::setScriptContentType(const xqString& type) const
{
    // Without a script the type is dropped, so on an event that does something else,
    // setScriptText() has to come first.
    if (XFAScriptImpl* script = getScript())
        script->setText(type, XFATag::contentType);
}

void XFAEvent::setScriptLanguage(const xqString& name) const
{
    // compareNoCase() gives 0 for equal names. "formcalc" becomes "application/x-formcalc", and
    // any name but these two is stored as the type itself.
    if (name.compareNoCase("JavaScript") == 0)
        setScriptContentType("application/x-javascript"_xq);
    else
        setScriptContentType(name.compareNoCase("FormCalc") ? name : "application/x-formcalc"_xq);
}

xqString GetMessageText(XFANodeImpl* node, xqAtom name)
{
    XFANodeImpl* message = node ? node->peekElement(XFATag::message) : nullptr;
    // Goes through all the children for the name first, and only then for a text without one, so a
    // nameless text further up doesn't win.
    for (const xqAtom wanted : {name, ""_xa})
        for (XFANodeImpl* child = message ? message->getFirstChild() : nullptr; child;
             child = child->getNextSibling())
            if (auto* text = castObject<XFATextImpl>(child); text && text->getName() == wanted)
                return ConcatStrings(xqString::getEmpty(), text->getText());
    return xqString::getEmpty();
}

void SetMessageText(XFANodeImpl& node, const xqString& text, xqAtom name)
{
    const XFANode message = node.getElement(XFATag::message);
    bool isStored = false;
    // Walks a snapshot, so changes to the children during a write don't disturb the loop.
    for (const XFANode& child : message->children().snapshot()) {
        auto* content = castObject<XFATextImpl>(child.get());
        const bool isNamed = child->getName() == name;
        // Takes the first nameless text, which GetMessageText() falls back to, and goes on until
        // the named one. With children "", "" and "a" and the name "a", the first and the third
        // are written.
        if (!content || !(isNamed || (child->getName().isEmpty() && !isStored)))
            continue;
        content->setValue(text);
        isStored = true;
        if (isNamed)
            break;
    }
    if (isStored)
        return;
    // The message may be a default that getElement() has just supplied, but with a text added it
    // no longer is one.
    message->makeNonDefault();
    const XFANode made
        = node.requireModel().createNode(XFATag::text, message.get(), name, ""_xa, true);
    static_cast<XFATextImpl&>(*made).setValue(text);
}
