/*
 * Gives scripts the members of a node. Small free functions turn script arguments, with defaults
 * for the optional ones, into calls on XFANodeImpl, and scriptClass binds them to their script
 * names. Some methods have a twin whose name begins with "may": it takes the same arguments and
 * decides beforehand whether the call may go ahead. Attributes and property elements are not in
 * that table; getDynamicProperty finds them in the node's schema and hands out getProperty and
 * setAttributeProperty to read and write them.
 */
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/script/running_script.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/som/resolver.h"
#include "forms/xfa/dom/tree/closings.h"

namespace {

using std::optional;

// Negative ones are beyond every limit.
std::size_t occurrenceOf(optional<std::int32_t> given)
{
    // A missing occurrence is 0. The cast goes through 32 unsigned bits, so -1 becomes 4294967295
    // and finds nothing.
    return static_cast<std::uint32_t>(given.value_or(0));
}

// The message takes kind and name as one argument: "element" and "font" give " element[font]",
// with the space in front.
[[noreturn]] void throwOtherKind(const char* kind, const xqString& name)
{
    ThrowXFAError(XFAError::propertyNotFound,
        {xqString(" ").append(kind).appendChar('[').append(name).appendChar(']')});
}

void setOneOfChild(XFANodeImpl& node, XFANodeImpl& child)
{
    node.setOneOfChild(&child);
}

// The qualified call gets XFANodeImpl's own answer, even for a node whose class would override
// getNS.
xqAtom getNamespace(XFANodeImpl& node)
{
    return node.XFANodeImpl::getNS();
}

XFANode cloneNode(XFANodeImpl& node, bool isDeep)
{
    return node.clone(XFADepth{isDeep});
}

bool isPropertySpecified(XFANodeImpl& node, const xqString& name, optional<bool> inherits,
    optional<std::int32_t> occurrence)
{
    return node.isPropertySpecifiedByName(
        name, XFAInherit{inherits.value_or(true)}, occurrenceOf(occurrence));
}

// A property that is missing gives an empty script value, but one that is there and is no node is
// an error. An attribute is thus never passed off as an element.
XFAScriptValue getElement(
    XFANodeImpl& node, const xqString& name, optional<std::int32_t> occurrence)
{
    const xqObjRef property = node.getPropertyByName(name, occurrenceOf(occurrence));
    if (property && !property->isKindOf(XFANodeImpl::classId))
        throwOtherKind("element", name);
    return property ? XFAScriptValue(property) : XFAScriptValue();
}

xqString getAttribute(XFANodeImpl& node, const xqString& name)
{
    const xqObjRef property = node.getPropertyByName(name);
    if (property && !property->isKindOf(XFAAttributeImpl::classId))
        throwOtherKind("attribute", name);
    return GetXFAObjectString(property.get());
}

void setElement(XFANodeImpl& node, XFANodeImpl& element, optional<xqString> name)
{
    node.setPropertyByName(&element, name.value_or(xqString::getEmpty()));
}

// Asked before setElement. Besides the node itself, the first child with the new element's tag
// must be open with all that is below it; where there is no such child, the node alone decides.
bool maySetElement(XFANodeImpl& node, XFANodeImpl& element)
{
    const XFANodeImpl* present = node.getChildByTag(element.getTag(), 0);
    return node.checkAncestorPerms() && (!present || present->isSubtreeAccessible());
}

// The name of an element and of an attribute are one tag, but for "medium".
optional<XFATag> findOwnTag(XFANodeImpl& node, xqAtom name)
{
    // The attribute's tag counts only if this node's schema has that attribute, so one name may
    // lead to different tags on different nodes. Otherwise the general lookup decides, and the
    // result is empty when that knows no such name either.
    const auto attribute = LookupXFATagByName(name, XFANameKind::attribute);
    if (attribute && node.getNodeSchema().findAttribute(*attribute))
        return attribute;
    return LookupXFATagByName(name);
}

// Whether what is closed below the node stays where it is found, and as it is seen.
bool keepsClosed(XFANodeImpl& node, XFATag attribute, const xqString& value)
{
    // Where nothing is closed, or the value stays the same, nothing closed can be affected, and
    // the costlier questions below are spared.
    if (!XFATreeImpl::isAnyClosed() || node.getText(attribute) == value)
        return true;
    // A new name can change which node an expression finds, so renaming has a check of its own.
    if (attribute == XFATag::name)
        return MayXFATreeBeRenamed(node, InternAtom(value));
    // For other attributes only a container's change matters to what is below it, and then the
    // whole subtree must be open. Setting "access" is let through here, and so is any change while
    // the form is still taking shape.
    return attribute == XFATag::access || !node.isContainer() || IsXFAFormTakingShape()
        || node.isSubtreeAccessible();
}

void setAttribute(XFANodeImpl& node, const xqString& value, const xqString& name)
{
    // The name is tried as an attribute's first and as any other tag's after that; only when both
    // fail is it an error. The text is then made into a value for just that tag before it is set.
    auto tag = LookupXFATagByText(name, XFANameKind::attribute);
    if (!tag)
        tag = LookupXFATagByText(name);
    if (!tag)
        ThrowXFAError(XFAError::propertyNotSettable, {node.getClassName().view(), name});
    node.setAttribute(node.createAttributeValue(*tag, value), *tag);
}

// Data has nodes that are attributes.
bool maySetAttribute(XFANodeImpl& node, const xqString& value, const xqString& name)
{
    // An attribute that is a node has an access of its own, so it can be closed although the node
    // that holds it is open.
    const XFANodeImpl* attribute = XFANodeImpl::ofXMLNode(node.getXMLAttributeNode(FindAtom(name)));
    if (!node.checkAncestorPerms() || (attribute && attribute->isAccessDenied()))
        return false;
    const auto tag = findOwnTag(node, FindAtom(name));
    // A valid attribute is judged by what its new value does to closed nodes below. Any other name
    // is judged by whether children of that name would shift.
    return tag && node.isValidAttribute(*tag)
        ? keepsClosed(node, *tag, value)
        : MayXFANamesakesShift(node, FindAtom(name), node.getFirstChild());
}

void loadXML(
    XFANodeImpl& node, const xqString& xml, optional<bool> ignoresRoot, optional<bool> overwrites)
{
    // Without overwriting, the new content is appended. With it, nodes are replaced, except that a
    // packet has everything replaced unless the document carries the v32Scripting flag.
    XFALoadMode mode = XFALoadMode::append;
    if (overwrites.value_or(false)) {
        const bool replacesXML = node.getTag() == XFATag::packet
            && !node.hasCompatibilityFlag(XFACompatibilityFlag::v32Scripting);
        mode = replacesXML ? XFALoadMode::replaceAll : XFALoadMode::replaceNodes;
    }
    xqFixedMemoryStreamFile stream(xml.view());
    // Unless the script says otherwise, the root element of the text is ignored, but for exData,
    // where it is kept.
    node.loadXML(stream, ignoresRoot.value_or(node.getTag() != XFATag::exData), mode);
}

// Has the parameters of loadXML because it is asked with the same arguments. Appending needs only
// the node to be open; overwriting takes away what is below, so that must be open too.
bool mayLoadXML(XFANodeImpl& node, const xqString&, optional<bool>, optional<bool> overwrites)
{
    return node.checkAncestorPerms() && (!overwrites.value_or(false) || node.isSubtreeAccessible());
}

// No format leaves the default options and "pretty" indents. Any other text, the empty one
// included, is an error.
xqXMLSaveOptions optionsForFormat(const optional<xqString>& format)
{
    if (format && format->view() != "pretty")
        ThrowEngineError(XFAError::wrongArgumentType);
    xqXMLSaveOptions options;
    if (format)
        options.format = xqXMLSaveOptions::Format::indented;
    return options;
}

xqString saveXML(XFANodeImpl& node, optional<xqString> format, XFADependencyTracker* tracker)
{
    // The text is made from the whole subtree, so a calculation that reads it depends on each node
    // in there, not just on this one.
    node.markSubtreeDependencies(tracker);
    xqXMLSaveOptions options = optionsForFormat(format);
    options.writesMarked = node.isContentNode();
    xqMemoryStreamFile stream;
    node.saveXML(stream, &options, true);
    return stream.getText();
}

xqString saveFilteredXML(XFANodeImpl& node, XFATreeListImpl& nodes, optional<xqString> format,
    XFADependencyTracker* tracker)
{
    // Marks the whole subtree, not only the nodes in the list. Unlike saveXML, this leaves
    // writesMarked at its default.
    node.markSubtreeDependencies(tracker);
    const xqXMLSaveOptions options = optionsForFormat(format);
    xqMemoryStreamFile stream;
    node.saveFilteredXML(nodes, stream, &options);
    return stream.getText();
}

xqString applyXSL(XFANodeImpl& node, const xqString& stylesheet)
{
    xqFixedMemoryStreamFile input(stylesheet.view());
    xqMemoryStreamFile output;
    node.applyXSL(input, output);
    return output.getText();
}

// A missing value is the empty text and a missing mode is 0, which mayAssignNode has to read in
// the same way.
XFANode assignNode(XFANodeImpl& node, const xqString& expression, optional<xqString> value,
    optional<std::int32_t> mode)
{
    return node.assignNode(expression, value.value_or(xqString::getEmpty()),
        static_cast<XFAAssignMode>(mode.value_or(0)));
}

// What would be changed must be open, and so must the place where something would be made.
bool mayAssignNode(
    XFANodeImpl& node, const xqString& expression, optional<xqString>, optional<std::int32_t> mode)
{
    if (!node.checkAncestorPerms())
        return false;
    // Only peeks, since a mere question about permission must not make the nodes it asks about.
    const SOMOptions options{.peekOnly = true, .starMeansLast = true};
    if (const XFATree target = node.resolveNode(expression, options)) {
        // A new node would stand beside the target, so the target's parent must be open, not the
        // target. In mode 0, the default, the target itself is written and must be open with all
        // below it. Other modes pass.
        if (mode.value_or(0) == static_cast<std::int32_t>(XFAAssignMode::createNew))
            return !target->getParent() || target->getParent()->checkAncestorPerms();
        return mode.value_or(0) != 0
            || (target->checkAncestorPerms() && target->isSubtreeAccessible());
    }
    // Nothing was found, so nodes would be made. The deepest part of the path that exists is where
    // they would go: for "a.b.c" first "a" is tried, then "a.b", and if only "a" is there, that is
    // the place. The full expression has failed already and is not tried again.
    XFATree place;
    for (std::size_t from = 0; const auto dot = FindNextSOMStep(expression, from);) {
        // Steps over an empty step, as between the dots of "a..b", where the text before the
        // second dot would end in a dot. The exchange moves on in either case, so the loop comes
        // to an end.
        if (std::exchange(from, *dot + 1) == *dot)
            continue;
        const XFATree found = node.resolveNode(expression.substring(0, *dot), options);
        if (!found)
            break;
        place = found;
    }
    // Where not even the first step exists, the check of the node at the top is the one that
    // counts.
    return !place || place->checkAncestorPerms();
}

// The tracker is passed on only where there is an app model and the document lacks the
// v29Scripting flag. Otherwise resolving leaves no dependencies.
SOMOptions trackedOptions(XFANodeImpl& node, XFADependencyTracker* tracker)
{
    const bool isTracked = node.requireModel().getAppModel()
        && !node.hasCompatibilityFlag(XFACompatibilityFlag::v29Scripting);
    return {.tracker = isTracked ? tracker : nullptr};
}

XFATree resolveNode(XFANodeImpl& node, const xqString& expression, XFADependencyTracker* tracker)
{
    return node.resolveNode(expression, trackedOptions(node, tracker));
}

XFATreeList resolveNodes(
    XFANodeImpl& node, const xqString& expression, XFADependencyTracker* tracker)
{
    return node.resolveNodes(expression, trackedOptions(node, tracker));
}

// The getter that getDynamicProperty hands out, in a peeking form and in one that may make
// defaults. The tag can be dereferenced unchecked because getDynamicProperty has found it by the
// same findOwnTag for the same name.
template <XFARead read> optional<XFAScriptValue> getProperty(XFAObjectImpl& object, xqAtom name)
{
    auto& node = static_cast<XFANodeImpl&>(object);
    const XFATag tag = *findOwnTag(node, name);
    // Of the alternatives only the present child answers to its name. It is peeked at first, so
    // asking for another one makes nothing.
    if (node.getPropertyType(tag) == XFAPropertyType::oneOf) {
        const XFANodeImpl* child = node.peekOneOfChild();
        return child && child->getTag() == tag ? optional<XFAScriptValue>(node.getOneOfChild())
                                               : std::nullopt;
    }
    const xqObjRef property
        = read == XFARead::peek ? node.peekProperty(tag) : node.getProperty(tag);
    if (!property)
        return std::nullopt;
    // Scripts get an attribute as text and an element as an object.
    return property->isKindOf(XFAAttributeImpl::classId) ? XFAScriptValue(property->toString())
                                                         : XFAScriptValue(property);
}

bool setAttributeProperty(XFAObjectImpl& object, xqAtom name, const XFAScriptValue& value)
{
    auto& node = static_cast<XFANodeImpl&>(object);
    const XFATag tag = *findOwnTag(node, name);
    // writeDynamicProperty has already dealt with access to the node itself. What is left is
    // whether this value would disturb closed nodes below, which can't be known before the value
    // is.
    if (!keepsClosed(node, tag, value.getString()))
        ThrowXFAError(XFAError::noPermission, {name.view()});
    node.setText(value.getString(), tag);
    return true;
}

// Lists the children in document order. A transparent child is listed and its own children right
// behind it, as if they stood in this node. Property elements are left out, as
// listDynamicProperties gives those separately.
void listChildren(XFANodeImpl& node, std::vector<xqString>& names)
{
    for (XFANodeImpl* child : node.children()) {
        const XFAPropertyType type = node.getPropertyType(child->getTag());
        if (type != XFAPropertyType::oneOf && type != XFAPropertyType::child)
            continue;
        names.push_back(child->getSOMName());
        if (child->isTransparent())
            listChildren(*child, names);
    }
}

}

const XFAScriptClass& XFANodeImpl::scriptClass()
{
    using namespace XFAScript;
    constexpr XFASince always{10, 9};
    // Made at the first call and shared from then on. Where a method has two functions, the second
    // is the permission check. The leading :: is needed because a plain name would find a member
    // of XFANodeImpl before the function above.
    static const XFAScriptClass nodeClass{"node", &XFATreeImpl::scriptClass(),
        {
            property<&XFANodeImpl::isContainer>("isContainer", always),
            property<&XFANodeImpl::isNull>("isNull", always),
            property<&XFANodeImpl::getModel>("model", always),
            property<&XFANodeImpl::getOneOfChild, ::setOneOfChild>("oneOfChild", always),
            property<&XFANodeImpl::getID, &XFANodeImpl::setID>("id", always),
            property<getNamespace>("ns", always),
        },
        {
            method<cloneNode>("clone", always),
            method<::isPropertySpecified>("isPropertySpecified", always),
            ofKind(XFAScriptValue::Kind::object, method<::getElement>("getElement", always)),
            method<::setElement, maySetElement>("setElement", always),
            method<::getAttribute>("getAttribute", always),
            method<::setAttribute, maySetAttribute>("setAttribute", always),
            method<::loadXML, mayLoadXML>("loadXML", always),
            method<::saveXML>("saveXML", always),
            method<::saveFilteredXML>("saveFilteredXML", {24, 9}),
            method<::applyXSL>("applyXSL", always),
            method<::assignNode, mayAssignNode>("assignNode", always),
            method<::resolveNode>("resolveNode", {10, 63}),
            method<::resolveNodes>("resolveNodes", {10, 63}),
        }};
    return nodeClass;
}

const XFAScriptPropertyRecord* XFANodeImpl::findScriptProperty(xqAtom name)
{
    // A node without a model has no fixed members, so a script is told that there is no such
    // property.
    return getModel() ? XFATreeImpl::findScriptProperty(name) : nullptr;
}

const XFAScriptMethodRecord* XFANodeImpl::findScriptMethod(xqAtom name)
{
    return getModel() ? XFATreeImpl::findScriptMethod(name) : nullptr;
}

std::optional<XFADynamicProperty> XFANodeImpl::getDynamicProperty(
    xqAtom name, XFABy by, bool specifiedOnly)
{
    // The empty name means the default property, which is found among the fixed ones.
    if (name.isEmpty())
        return std::nullopt;
    const auto tag = findOwnTag(*this, name);
    XFAPropertyType type = XFAPropertyType::invalid;
    XFASince since;
    // The schema tells the kind and the version, and an attribute goes before a child of the same
    // tag.
    if (const XFAAttributeInfo* attribute = tag ? getNodeSchema().findAttribute(*tag) : nullptr) {
        type = XFAPropertyType::attribute;
        since = attribute->since;
    } else if (const XFAChildRelnInfo* child = tag ? getNodeSchema().findChild(*tag) : nullptr) {
        type = child->relation.getPropertyType();
        since = child->since;
    }

    // What the tree finds goes before the schema's properties, but takes its version from the
    // schema. A name that the schema doesn't know leaves the version at its default.
    if (auto child = XFATreeImpl::getDynamicProperty(name, by, specifiedOnly)) {
        child->since = since;
        return child;
    }
    // A plain child exists only if the tree has found it, and an unknown name has nothing to read,
    // so neither gets a getter.
    if (type == XFAPropertyType::child || type == XFAPropertyType::invalid)
        return std::nullopt;
    // Without specifiedOnly this may make the default child, and the name is still no property
    // unless that child has its tag.
    if (type == XFAPropertyType::oneOf) {
        const XFANodeImpl* child = specifiedOnly ? peekOneOfChild() : getOneOfChild();
        if (!child || child->getTag() != *tag)
            return std::nullopt;
    } else if (specifiedOnly && !isPropertySpecified(*tag))
        return std::nullopt;

    const bool isAttribute = type == XFAPropertyType::attribute;
    return XFADynamicProperty{
        .get = specifiedOnly ? ::getProperty<XFARead::peek> : ::getProperty<XFARead::get>,
        .set = isAttribute ? setAttributeProperty : nullptr,
        .isWritable = !isReadOnly(),
        .type = isAttribute ? XFAScriptValue::Kind::string : XFAScriptValue::Kind::object,
        .since = since,
    };
}

void XFANodeImpl::listDynamicProperties(std::vector<xqString>& names, DynamicNames which)
{
    if (which == DynamicNames::children)
        return listChildren(*this, names);
    for (const XFAAttributeInfo& attribute : getNodeSchema().attributes())
        names.emplace_back(getTagName(attribute.tag));
    // For renderAs the attributes are all that is listed.
    if (getTag() == XFATag::renderAs)
        return;
    // Names that begin with "#" are left out, because a script that used one would be asking for a
    // class.
    for (const XFAChildRelnInfo& child : getNodeSchema().children())
        if (child.relation.getPropertyType() == XFAPropertyType::element
            && !getTagName(child.tag).view().starts_with('#'))
            names.emplace_back(getTagName(child.tag));
}
