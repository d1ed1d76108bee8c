/*
 * Implements the data node that holds other data, mostly by keeping its XML, the model's record
 * window and the saved form in line with the tree. Changes of name and content are passed on to
 * the model, which knows the records. Before saving, prepareSave works through the children first,
 * then decides whether the group itself is written. Names that the description lists as
 * associations are offered to scripts as properties.
 */
#include "forms/xfa/data/nodes/data_group.h"

#include "forms/xfa/data/description/associations.h"
#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_xml.h"

namespace {

bool isSaved(const xqNodeImpl* xml)
{
    return xml && !xml->isMarked() && !xml->isExcluded();
}

// As a loader would take it, were it not told.
bool looksLikeValue(const xqElementImpl& element)
{
    // Any text directly inside makes it a value, even next to elements, and so does having no
    // elements: <a/> and <a>x<b/></a> look like values, <a><b/></a> like a group.
    bool hasElement = false;
    for (const xqNodeImpl* xml = element.getFirstChild(); xml; xml = xml->getNextSibling()) {
        if (xml->isText())
            return true;
        hasElement |= xml->isElement() && !xml->isExcluded();
    }
    return !hasElement;
}

std::optional<XFAScriptValue> getAssociation(XFAObjectImpl& object, xqAtom name)
{
    const auto found = ResolveAssociation(static_cast<XFADataGroupImpl&>(object), name);
    if (!found)
        return std::nullopt;
    return XFAScriptValue::Object{.object = *found, .dataLookupMark = true};
}

}

XFADataGroupImpl::XFADataGroupImpl(const XFANodeInit& init)
    : XFADataNodeImpl(init, XFATag::dataGroup)
{
}

bool XFADataGroupImpl::isOtherRecord()
{
    XFADataWindowImpl* window = getDataModel() ? &getDataModel()->getDataWindow() : nullptr;
    return window && window->isDefined() && window->isRecordGroup(*this)
        && window->getRecord(0) != this;
}

// The root of a bare file can have no siblings until the file has become a packet.
xqElementImpl* XFADataGroupImpl::prepareForChild()
{
    const xqNodeImpl* xml = getXMLNode();
    if (xml && !xml->getParentNode() && getParent() && getParent() == getDataModel())
        rebuildXMLTree();
    return XFADataNodeImpl::prepareForChild();
}

void XFADataGroupImpl::rebuildXMLTree()
{
    if (XFADataModelImpl* model = getDataModel())
        model->rebuildXMLTree();
}

// The window hears of the group under its old name before the change and under the new one after
// it. Dropping the tree name in between lets the name come from the XML again.
void XFADataGroupImpl::setName(xqAtom name)
{
    XFADataModelImpl* model = getDataModel();
    if (model)
        model->getDataWindow().nodeLeaves(*this);
    renameXML(name);
    setTreeName({});
    if (model)
        model->getDataWindow().nodeChanged(*this);
}

XFATreeImpl* XFADataGroupImpl::createChildByName(bool isLeaf, xqAtom name)
{
    return requireModel()
        .createNode(isLeaf ? XFATag::dataValue : XFATag::dataGroup, this, name, ""_xa, true)
        .get();
}

XFANode XFADataGroupImpl::clone(XFANodeImpl* parent, XFADepth depth)
{
    // The copy is made without a parent, so that it already has its final tree name when the
    // parent receives it.
    const XFANode copy = XFANodeImpl::clone(nullptr, depth);
    copy->setTreeName(getNameOverride());
    if (parent)
        parent->appendChild(*copy);
    return copy;
}

void XFADataGroupImpl::loadXML(xqStreamFile& stream, bool ignoresRoot, XFALoadMode mode)
{
    prepareForChild();
    XFANodeImpl::loadXML(stream, ignoresRoot, mode);
}

void XFADataGroupImpl::clearNullState()
{
    if (XFADataModelImpl* model = getDataModel())
        model->noteLoadedInto(*this);
}

void XFADataGroupImpl::prepareSave(bool)
{
    const xqElementImpl* element = getXMLElement();
    if (element && !getDescription()) {
        // Children exist, but the element is a root without a parent, so their XML may not be
        // inside it and its emptiness proves nothing.
        const bool hasContentElsewhere = hasChildren() && !element->getParentNode();
        // A list of several that has nothing selected finds its data without that, and browsers
        // find them only so.
        const bool isEmptySelection = !element->hasChildNodes() && !formNodes.empty()
            && formNodes.front()->getTag() == XFATag::field;
        const bool isDeclared = lacksNoRows
            || (!isEmptySelection && !hasContentElsewhere && looksLikeValue(*element));
        // An empty atom takes away a declaration that is no longer needed.
        declareKind(isDeclared ? "dataGroup"_xa : xqAtom());
    }
    bool hasContent = false;
    for (XFANodeImpl* child : children()) {
        child->prepareSave(false);
        hasContent |= isSaved(child->getXMLNode());
    }
    // The two are equal just when the mark is wrong: content but marked, or no content and
    // unmarked. A group whose children are all left out is thus left out too, and comes back once
    // one of them is saved.
    if (hasContent == isMarked() && getDescribedNullType() == XFANullType::exclude)
        setMarked(!hasContent);
}

std::optional<XFADynamicProperty> XFADataGroupImpl::getDynamicProperty(
    xqAtom name, XFABy by, bool specifiedOnly)
{
    if (getDescription() && FindOwnAssociation(*getDescription(), name))
        return XFADynamicProperty{.get = getAssociation, .since = {31, 63}};
    return XFANodeImpl::getDynamicProperty(name, by, specifiedOnly);
}
