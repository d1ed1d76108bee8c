/*
 * Holds the grammar of a kind of model and answers from it which attributes and children an
 * element has, what an attribute defaults to and how a node is made. addRows fills one Element per
 * tag, with a factory and an XFANodeSchema whose lists are kept sorted by declare. Questions about
 * an element go to the schema that covers its tag, this one or its base. createNode checks the
 * parent, makes the XML node if asked to and lets the factory build the node around it.
 */
#include "forms/xfa/dom/schema/schema.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/kinds/shared_elements.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

namespace {

std::size_t numberOf(XFATag tag)
{
    return static_cast<std::size_t>(tag);
}

template <class Info>
void declare(std::vector<Info>& list, std::vector<std::uint8_t>& places, Info info)
{
    // The list stays sorted by tag, and a tag stands in it once: a second declaration overwrites
    // the first, and the places needn't change.
    const auto place = std::ranges::lower_bound(list, info.tag, {}, &Info::tag);
    if (place != list.end() && place->tag == info.tag) {
        *place = std::move(info);
        return;
    }
    // Places are bytes that count from 1 and keep 0 for a tag that isn't there, so 255 entries are
    // the most they can number.
    if (list.size() == std::numeric_limits<std::uint8_t>::max())
        ThrowEngineError(EngineError::internal);
    list.insert(place, std::move(info));
    // An insertion shifts what follows, so all places are counted anew. With tags 5, 9 and 12,
    // adding 7 moves 9 from place 2 to place 3, and the table has 13 bytes, enough for the highest
    // tag.
    places.assign(numberOf(list.back().tag) + 1, 0);
    for (std::size_t i = 0; i < list.size(); ++i)
        places[numberOf(list[i].tag)] = static_cast<std::uint8_t>(i + 1);
}

XFAAttribute makeDefault(const XFAGrammar::Default& value)
{
    if (!value.fromText)
        return XFAEnumImpl::of(value.enumValue);
    return value.fromText(xqString::borrow(value.text));
}

void addCommonAttributes(XFANodeSchema& element, XFAGrammar::CommonAttributes common)
{
    if (common == XFAGrammar::noCommonAttributes)
        return;
    const XFAAttribute empty = makeDefault({});
    if (common == XFAGrammar::nameIdUse)
        element.setAttribute({XFATag::name, {10, 7}, empty});
    element.setAttribute({XFATag::id, {10, 7}, empty});
    element.setAttribute({XFATag::use, {10, 3}, empty});
    element.setAttribute({XFATag::usehref, {26, 3}, empty});
}

[[noreturn]] void throwUnknownAttribute(std::string_view name, const xqString* text)
{
    xqString description(" (");
    description.append(name);
    if (text)
        description.appendChar('=').append(*text);
    ThrowXFAError(XFAError::propertyNotFound, {description.appendChar(')')});
}

}

const XFANodeSchema& XFANodeSchema::getEmpty()
{
    static const XFANodeSchema empty;
    return empty;
}

void XFANodeSchema::setAttribute(XFAAttributeInfo attribute)
{
    declare(attributes_, attributePlaces_, std::move(attribute));
}

void XFANodeSchema::addChild(XFAChildRelnInfo child)
{
    declare(children_, childPlaces_, child);
}

XFASchema::XFASchema(xqAtom namespaceURI)
    : XFASchema(namespaceURI, Range{}, ProtoChildren::yes)
{
    addRows(GetXFASharedElements());
}

// There is one slot for each element tag of the range, both ends included, so 0 to 421 makes 422.
// A slot stays null until the element is declared.
XFASchema::XFASchema(xqAtom namespaceURI, Range range, ProtoChildren protoChildren)
    : namespace_(namespaceURI)
    , range_(range)
    , protoChildren_(protoChildren)
    , elements_(range.elementMax - range.elementMin + 1)
{
}

XFASchema::~XFASchema() = default;

const XFASchema::Element* XFASchema::findElement(XFATag tag) const
{
    // A tag below the range wraps round to a huge unsigned number and so fails the size test, just
    // as one above the range does.
    const std::size_t place = numberOf(tag) - range_.elementMin;
    return place < elements_.size() ? elements_[place].get() : nullptr;
}

XFASchema::Element& XFASchema::ensureElement(XFATag tag)
{
    std::unique_ptr<Element>& element = elements_.at(numberOf(tag) - range_.elementMin);
    if (!element)
        element = std::make_unique<Element>();
    return *element;
}

void XFASchema::addRows(std::span<const XFAGrammar::Row> rows)
{
    // An element row must come before the first attribute or child row, as those go to the element
    // named last.
    Element* element = nullptr;
    for (const XFAGrammar::Row& row : rows) {
        switch (row.kind) {
        case XFAGrammar::Row::Kind::element:
            element = &ensureElement(row.tag);
            if (row.factory) {
                element->factory = row.factory;
                element->classId = row.classId;
            }
            addCommonAttributes(element->nodeSchema, row.common);
            break;
        case XFAGrammar::Row::Kind::attribute:
            element->nodeSchema.setAttribute({row.tag, row.since, makeDefault(row.defaultValue)});
            break;
        case XFAGrammar::Row::Kind::child:
            element->nodeSchema.addChild({row.tag, row.since, row.relation});
            // Here the child may occur any number of times, whatever its limit under the element.
            // Elements that share a child declare it again, and the last row's version stands.
            // Tags beyond elementMax are left out, since this schema has no slots for them.
            if (protoChildren_ == ProtoChildren::yes && row.tag > XFATag::hashXML
                && row.tag != XFATag::proto && numberOf(row.tag) <= range_.elementMax)
                ensureElement(XFATag::proto)
                    .nodeSchema.addChild({row.tag, row.since, XFAGrammar::zeroOrMore});
            break;
        }
    }
}

void XFASchema::copyElements(const XFASchema& source)
{
    // Slots are matched by position, so both ranges must begin at the same tag. Each Element is
    // copied, so rows added here later don't change the source's lists, and an element that was in
    // the slot before is replaced whole.
    base_ = source.base_;
    for (std::size_t i = 0; i < source.elements_.size(); ++i)
        if (source.elements_[i])
            elements_.at(i) = std::make_unique<Element>(*source.elements_[i]);
}

const XFASchema* XFASchema::findCoveringSchema(XFATag tag) const
{
    // This schema's own range goes first, and the base's own base isn't asked. The range reaches
    // up to attributeMax, so a schema found here may still lack the element.
    for (const XFASchema* schema : {this, base_})
        if (schema && numberOf(tag) >= schema->range_.elementMin
            && numberOf(tag) <= schema->range_.attributeMax)
            return schema;
    return nullptr;
}

const XFANodeSchema& XFASchema::getNodeSchema(XFATag tag) const
{
    const XFASchema* schema = findCoveringSchema(tag);
    const Element* element = schema ? schema->findElement(tag) : nullptr;
    return element ? element->nodeSchema : XFANodeSchema::getEmpty();
}

const XFASchema& XFASchema::requireCoveringSchema(XFATag tag) const
{
    const XFASchema* schema = findCoveringSchema(tag);
    if (!schema)
        ThrowXFAError(XFAError::unknownElement, {""});
    return *schema;
}

XFAAttribute XFASchema::newAttribute(XFATag attribute, const xqString& text, XFATag element) const
{
    // The call is virtual, so an override in the base answers for the base's elements.
    if (const XFASchema& schema = requireCoveringSchema(element); &schema != this)
        return schema.newAttribute(attribute, text, element);
    const XFAAttributeInfo* info = getNodeSchema(element).findAttribute(attribute);
    if (!info)
        throwUnknownAttribute(getTagAtom(attribute).view(), &text);
    // The default value decides what kind of value the text becomes.
    return info->defaultValue->newValue(text);
}

XFAAttribute XFASchema::getDefaultAttribute(XFATag attribute, XFATag element) const
{
    if (const XFASchema& schema = requireCoveringSchema(element); &schema != this)
        return schema.getDefaultAttribute(attribute, element);
    const XFAAttributeInfo* info = getNodeSchema(element).findAttribute(attribute);
    if (!info)
        throwUnknownAttribute(getTagAtom(attribute).view(), nullptr);
    return info->defaultValue;
}

XFAAttribute XFASchema::newAttributeByName(
    xqAtom attribute, const xqString& text, xqAtom element) const
{
    const auto elementTag = lookupElementTag(namespace_, element);
    const auto attributeTag = lookupAttributeTag(namespace_, attribute);
    if (!elementTag || !attributeTag)
        throwUnknownAttribute(attribute.view(), &text);
    return newAttribute(*attributeTag, text, *elementTag);
}

XFAAttribute XFASchema::getDefaultAttributeByName(xqAtom attribute, xqAtom element) const
{
    const auto elementTag = lookupElementTag(namespace_, element);
    const auto attributeTag = lookupAttributeTag(namespace_, attribute);
    if (!elementTag || !attributeTag)
        throwUnknownAttribute(attribute.view(), nullptr);
    return getDefaultAttribute(*attributeTag, *elementTag);
}

std::optional<XFATag> XFASchema::lookupElementTag(xqAtom namespaceURI, xqAtom name) const
{
    // Only the base's namespace sends a name to the base; for another one the common lookup is
    // used. A tag found there doesn't yet mean that this schema has the element.
    if (base_ && base_->namespace_ == namespaceURI)
        return base_->lookupElementTag(namespaceURI, name);
    return LookupXFATagByName(name, XFANameKind::element);
}

std::optional<XFATag> XFASchema::lookupAttributeTag(xqAtom namespaceURI, xqAtom name) const
{
    if (base_ && base_->namespace_ == namespaceURI)
        return base_->lookupAttributeTag(namespaceURI, name);
    return LookupXFATagByName(name, XFANameKind::attribute);
}

std::optional<XFATag> XFASchema::getTagForXMLNode(const xqNodeImpl& xml) const
{
    if (xml.isText())
        return XFATag::hashText;
    return lookupElementTag(xml.getNamespaceURI(), xml.getLocalName());
}

xqAtom XFASchema::getTagAtom(XFATag tag) const
{
    return base_ && findCoveringSchema(tag) == base_ ? base_->getTagAtom(tag) : GetXFATagAtom(tag);
}

XFANode XFASchema::createNode(
    XFATag tag, XFAModelImpl* model, XFANodeImpl* parent, XFACreateOptions options) const
{
    if (const XFASchema& schema = requireCoveringSchema(tag); &schema != this)
        return schema.createNode(tag, model, parent, options);
    const xqAtom name = getTagAtom(tag);
    const Element* element = findElement(tag);
    if (!element)
        ThrowXFAError(XFAError::unknownElement, {name.view()});
    // An element can have a grammar but no factory, as "proto" does when only its children's rows
    // have created it.
    if (!element->factory)
        ThrowEngineError(EngineError::internal);

    if (parent) {
        const XFAChildRelnInfo* child = parent->getNodeSchema().findChild(tag);
        if (!child)
            ThrowXFAError(XFAError::cannotContain, {parent->getClassName().view(), name.view()});
        if (options.checksVersion && model)
            CheckChildRelationVersion(*model, *parent, *child);
    }

    const xqNode xml
        = options.makesXMLNode && model ? model->createXMLNode(namespace_, name, parent) : nullptr;
    // An element without its node would still be saved.
    const auto takeBack = [&] {
        // This is needed both when the factory throws and when it returns null. The xml reference
        // keeps the node alive while it is taken out of its parent.
        if (xml && xml->getParentNode())
            xml->getParentNode()->removeChild(xml.get());
    };
    try {
        XFANode node = element->factory({parent, model, xml.get(), tag, element->classId});
        if (!node)
            takeBack();
        return node;
    } catch (...) {
        takeBack();
        throw;
    }
}

void CheckChildRelationVersion(
    XFAModelImpl& model, const XFANodeImpl& parent, const XFAChildRelnInfo& child)
{
    const XFAVersionVerdict verdict = model.judgeVersion(child.since, XFAReport::yes);
    if (verdict == XFAVersionVerdict::allowed)
        return;
    // One message serves both outcomes: a fatal verdict throws it, while otherwise it stays with
    // the model as a warning and the caller goes on.
    const xqExFull error = MakeXFAError(XFAError::elementNotInVersion,
        {parent.getTagName(child.tag).view(), parent.getClassName().view()}, xfaWarning);
    if (verdict == XFAVersionVerdict::fatal)
        throw error;
    model.addError(error);
}
