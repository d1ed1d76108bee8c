/*
 * Turns single items of a "desc" into promoted XMP properties and writes Dublin Core values back
 * into such items. PublishDescItem() picks a name, has writeValue() choose the kind of value, and
 * then adds the path of the owner as a qualifier. UpdateDescItemFromXMP() goes the other way and
 * makes an item only when there is a value for it.
 */
#include "forms/xfa/xmp/template_descriptions.h"

#include "forms/engine/base/base64.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/locale/char_classes.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/query/xpath.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/image.h"
#include "forms/xfa/template/content/numbers.h"

namespace {

// PublishDescItem() applies this to the items of every node, so a "title" on a field isn't
// promoted either.
bool travelsInDublinCore(const xqString& name)
{
    return name == "created" || name == "issued" || name == "description" || name == "creator"
        || name == "title";
}

// Holds the first child alone, written as XML without a declaration. The text "abc" gives
// "data:;base64,YWJj", and without a child nothing follows the comma.
xqString dataURIOf(XFANodeImpl& exData)
{
    xqMemoryStreamFile stream;
    if (XFANodeImpl* content = exData.getFirstChild()) {
        const xqXMLSaveOptions options{.hasDeclaration = false};
        content->saveXML(stream, &options);
    }
    return ConcatStrings("data:;base64,"_xq, EncodeBase64(stream.getText(), true));
}

// False when the item has become no property.
bool writeValue(XMPWrapper& xmp, const xqString& name, XFANodeImpl& item)
{
    const xqString ns = XMPWrapper::PromotedDescNamespace();
    // Returns true so that a branch can set the property and report it in one statement.
    const auto set = [&](XMPValueKind kind, const XMPWrapper::Value& value) {
        xmp.SetProperty(ns, name, kind, value);
        return true;
    };
    if (auto* text = castObject<XFATextImpl>(&item))
        return set(XMPValueKind::text, text->getText());
    if (item.isKindOf(XFAExDataImpl::classId)) {
        // Linked content is published as its address alone; only embedded content gets a data URI
        // and its type.
        if (item.isSpecified(XFATag::href))
            return set(XMPValueKind::uri, item.getText(XFATag::href));
        set(XMPValueKind::uri, dataURIOf(item));
        // A qualifier needs its property, so the value has to be set first.
        xmp.SetQualifier(ns, name, ns, "contentType", item.getText(XFATag::contentType));
        return true;
    }
    if (auto* image = castObject<XFAImageImpl>(&item)) {
        if (item.isSpecified(XFATag::href))
            return set(XMPValueKind::uri, image->getHrefOrData());
        xmp.AddThumbnail(item.getText(XFATag::contentType), item.getText(XFATag::transferEncoding),
            image->getHrefOrData());
        // No property of this name was made, so the caller must not put a "ref" on it.
        return false;
    }
    if (auto* decimal = castObject<XFADecimalImpl>(&item))
        return set(XMPValueKind::real, decimal->getNumber());
    if (auto* real = castObject<XFAFloatImpl>(&item))
        return set(XMPValueKind::real, real->getNumber());
    if (auto* integer = castObject<XFAIntegerImpl>(&item))
        return set(XMPValueKind::integer, integer->getInteger());
    if (item.isKindOf(XFADateImpl::classId) || item.isKindOf(XFADateTimeImpl::classId))
        return set(XMPValueKind::dateTime, GetXFANodeText(item).trimBlank());
    if (item.isKindOf(XFATimeImpl::classId))
        return set(XMPValueKind::timeOfDay, GetXFANodeText(item));
    if (auto* boolean = castObject<XFABooleanImpl>(&item))
        return set(XMPValueKind::boolean, std::int32_t{boolean->getBoolean()});
    return false;
}

}

void PublishDescItem(XMPWrapper& xmp, XFANodeImpl& item, XFANodeImpl& owner)
{
    const xqString ns = XMPWrapper::PromotedDescNamespace();
    const xqString name = MakeXMLName(item.getName().isEmpty() ? owner.getName() : item.getName());
    // The first item to claim a name keeps it, since its "ref" can point to one owner only.
    if (xqString existing; travelsInDublinCore(name) || xmp.GetProperty(ns, name, existing))
        return;
    if (writeValue(xmp, name, item))
        xmp.SetQualifier(ns, name, ns, "ref", GetTemplateNodePath(owner));
}

XFANodeImpl* FindDescItem(XFANodeImpl& desc, const xqString& name)
{
    return castObject<XFANodeImpl>(desc.resolveNode(ConcatStrings("$."_xq, name)).get());
}

// An item that exists keeps its kind and gets a new text; one that is made here is a text.
void UpdateDescItemFromXMP(const XMPWrapper& xmp, const xqString& dcName, std::int32_t index,
    XFANodeImpl& desc, const xqString& itemName)
{
    xqString value;
    // Returns before anything is made, so an absent value neither clears nor adds an item.
    if (!xmp.GetArrayItem(XMPWrapper::DublinCoreNamespace(), dcName, index, value))
        return;
    XFANode item = FindDescItem(desc, itemName);
    if (!item) {
        item = desc.requireModel().createNode(XFATag::text);
        desc.appendChild(*item);
    }
    // A new item has no name until here, and without one FindDescItem() couldn't find it the next
    // time.
    item->setName(InternAtom(itemName));
    SetXFANodeText(*item, value);
}

// The steps lead from the model's element down to the node, so "/template" is put in front of
// them. Each step loses its namespace prefix: "x:field[2]" would become "field[2]".
xqString GetTemplateNodePath(XFANodeImpl& node)
{
    XPathPrefixes prefixes;
    const xqString steps
        = BuildPath(*node.getXMLNode(), prefixes, node.requireModel().getXMLNode());
    xqString path = "/template";
    for (std::size_t position = 0; const auto step = steps.nextToken("/"_xq, position);) {
        const auto colon = step->findChar(':');
        path.appendChar('/').append(step->substring(colon ? *colon + 1 : 0));
    }
    return path;
}

// "1 dept.x" gives "dept_x": the digit and the blank come before any letter and are dropped, and
// the dot becomes "_". A text without a letter gives an empty name.
xqString MakeXMLName(const xqString& text)
{
    xqString name = xqString::getEmpty();
    for (std::size_t position = 0; position < text.length();) {
        const char32_t c = text.nextCodePoint(position);
        if (c == 0)
            break;
        if (IsLetter(c) || !name.isEmpty())
            name.appendCodePoint(IsAlphanumeric(c) || c == '-' ? c : '_');
    }
    return name;
}
