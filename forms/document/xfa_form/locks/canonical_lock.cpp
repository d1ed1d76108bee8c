/*
 * Writes what a signature locks as canonical XML text, so that two states of a form can be
 * compared as strings. One text is of the manifest that names the fields, the other of the locked
 * fields themselves, each copied into fresh XML by a recursive walk that keeps only what is
 * stated. Both are nullopt where there is no lock, which is different from an empty text.
 */
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/locks/field_lock.h"
#include "forms/engine/xml/document.h"
#include "forms/util/files/modification_log.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/security/xml/xml_serializer.h"
#include "forms/xfa/template/containers/container.h"

namespace {

enum class Passwords : bool { omitted, included };

// What the form and its template state of a field, in XML of its own: the open form and its saved
// copy have different nodes for it, and reading them makes more.
class LockedFieldXML {
public:
    LockedFieldXML(xqAtom namespaceURI, Passwords passwords)
        : namespaceURI_(namespaceURI)
        , passwords_(passwords)
    {
    }

    // Null for a node that says nothing.
    xqNode copy(XFANodeImpl& node, bool isInValue = false)
    {
        // Text and rich content have no attributes of their own to walk, so their XML is imported
        // whole.
        const XFATag tag = node.getTag();
        if (tag == XFATag::hashText || tag == XFATag::hashXHTML || tag == XFATag::hashXML)
            return node.getXMLNode() ? document_->importNode(*node.getXMLNode(), true) : nullptr;
        const bool isValue = tag == XFATag::value && isOfField(node);
        // A value that came with the data counts as a default, too.
        isInValue |= isValue;
        // Defaults are left out, including inherited ones, so a setting that was never stated
        // can't make two copies differ. Inside a value they are kept, as the flag is handed down
        // to all its descendants.
        if (tag == XFATag::proto || (!isInValue && node.isDefault(XFAInherit::yes)))
            return nullptr;
        const xqElement element = document_->createElementNS(namespaceURI_, node.getClassName());
        // Going by the schema gives the attributes one order, whatever order they were stated in.
        for (const XFAAttributeInfo& attribute : node.getNodeSchema().attributes())
            if (const XFAAttribute stated = node.peekAttribute(attribute.tag);
                stated && !isLeftOut(attribute.tag, isValue))
                element->setAttribute(
                    node.getTagName(attribute.tag), InternAtom(stated->toString()));
        // Only the content of a password is held back; the rest of its field is still written.
        if (!isValue || passwords_ == Passwords::included || !isPassword(node))
            for (const XFANode& child : node.getPropertyList({}))
                if (const xqNode content = copy(*child, isInValue))
                    element->appendChild(content);
        // An empty value and a missing one come out alike, as nothing. Elsewhere an empty element
        // is kept, since its presence alone says that it was stated.
        const bool isEmpty = !element->hasChildNodes() && element->getAttributes().empty();
        return isInValue && isEmpty ? nullptr : xqNode(element);
    }

private:
    static bool isOfField(const XFANodeImpl& node)
    {
        const XFATag parent = GetXFATag(node.getParent());
        return parent == XFATag::field || parent == XFATag::exclGroup;
    }
    // Where a prototype is, and whether a person has replaced a calculated value.
    static bool isLeftOut(XFATag attribute, bool isValue)
    {
        return attribute == XFATag::use || attribute == XFATag::usehref
            || (attribute == XFATag::override && isValue);
    }
    static bool isPassword(const XFANodeImpl& value)
    {
        // The value's parent is the field, whose kind of input tells whether it is a password.
        return GetXFATag(PeekXFAChoice(value.getParent(), XFATag::ui)) == XFATag::passwordEdit;
    }

    xqDocument document_ = xqDocumentImpl::create();
    xqAtom namespaceURI_;
    Passwords passwords_;
};

std::string canonicalTextOf(const std::vector<XFANode>& fields, Passwords passwords)
{
    std::string text;
    // The texts follow each other without a separator, in the order given, so the order of the
    // locked nodes is part of the result. A field that yields no XML adds nothing.
    for (const XFANode& field : fields) {
        LockedFieldXML xml(field->requireModel().getCurrentNS(), passwords);
        if (const xqNode copy = xml.copy(*field))
            text += XMLSerializer(copy).serializeToBuffer(CanonicalMethod::exclusive);
    }
    return text;
}

}

std::optional<std::string> piFieldMDP::getCanonicalManifest() const
{
    if (!hasLock())
        return std::nullopt;
    // A manifest that takes its content from a prototype is written as that prototype, since this
    // is where its references are.
    const XFANodeImpl* shared = static_cast<XFAProtoableNodeImpl&>(*manifest_).getProto();
    const XFANodeImpl& stated = shared ? *shared : *manifest_;
    if (!stated.getXMLNode())
        ThrowEngineError(XFAError::invalidManifestAction);
    return XMLSerializer(stated.getXMLNode()).serializeToBuffer(CanonicalMethod::exclusive);
}

std::optional<std::string> piFieldMDP::getCanonicalLockedFields() const
{
    if (!hasLock())
        return std::nullopt;
    const std::vector<XFANode> fields = getLockedNodes();
    constexpr const char* log = "LogFieldMDPAnalysis";
    // Anybody may read that file.
    if (PeluView.getBoolPref("AVPrivate", log, false))
        LogModificationAnalysis(
            form_.getDocument(), log, canonicalTextOf(fields, Passwords::omitted));
    return canonicalTextOf(fields, Passwords::included);
}
