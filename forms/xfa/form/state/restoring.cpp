/*
 * Brings the state of a saved form back into one that is being merged again. loadSavedForm takes
 * the saved form out of its packet, or keepPresentState makes one from the present form, and both
 * leave it in savedForm_. restoreInstance then looks up the counterpart of a node in it and
 * restores row counts and values first, and after them either all other differences or a chosen
 * few. Values of fields on pages are kept apart in pageValues_, by path, so that they can be given
 * to page areas made later. While isMerging_ is set, wasEmptied and leaveEmpty can tell that a
 * list of rows is to stay empty.
 */
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/xfa/data/nodes/data_group.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/compare/delta.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/tree/occurrences.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/merge/property_bindings.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/field_visiting.h"

#include <unordered_map>
#include <utility>
#include <vector>

namespace {

// Looks at direct children only. A null name takes all elements, which applyFormState uses to see
// whether there are any.
std::vector<xqElementImpl*> elementsIn(const xqNodeImpl& parent, xqAtom name)
{
    std::vector<xqElementImpl*> elements;
    for (xqNodeImpl* child = parent.getFirstChild(); child; child = child->getNextSibling())
        if (child->isElement() && (!name || child->getLocalName() == name))
            elements.push_back(asElement(child));
    return elements;
}

void restoreDeltas(XFANodeImpl& node, XFANodeImpl& saved)
{
    // All differences are collected before the first is restored, so the trees don't change while
    // they are compared.
    const auto deltas = makeRef<XFAListImpl>();
    node.collectDeltas(saved, deltas.get());
    for (std::size_t i = 0; i < deltas->getLength(); ++i)
        static_cast<XFADeltaImpl*>(deltas->getItem(i))->restore();
}

// As the value of a group of buttons says which of them are on.
bool isValueInData(XFANodeImpl& field)
{
    // Data count only if they are still in a tree and aren't a default. A button in an exclGroup
    // may have none of its own, so the data of the group are asked too.
    const auto isSaved
        = [](XFANodeImpl* data) { return data && data->getParent() && !data->isDefault(); };
    XFANodeImpl* const parent = field.getParent();
    return isSaved(GetXFABoundData(&field))
        || (GetXFATag(parent) == XFATag::exclGroup
            && isSaved(castObject<XFADataValueImpl>(GetXFABoundData(parent))));
}

bool isRestOfData(XFANodeImpl& field, XFANodeImpl& savedValue)
{
    // Saved content with nothing in it is no rest of anything, so the data stand.
    auto* const content = castObject<XFAContentImpl>(savedValue.peekOneOfChild());
    return content && content->hasChildren() && HasXFAShortData(field, content->getValue());
}

// What is restored leaves the saved form, so that a later merge doesn't get it again. The data may
// be signed, so the saved form can't make a field show anything else than they have, but for what
// their picture had no place for.
void restoreValue(XFANodeImpl& field, XFANodeImpl& savedValue)
{
    // Only the children go. The value element itself stays and is still compared below.
    if (isValueInData(field) && !isRestOfData(field, savedValue))
        for (const XFANode& content : savedValue.children().snapshot())
            content->remove();

    // Looked up after the removal: where the data have won there is no saved content any more, and
    // the null state of the field is left alone too.
    const XFAContent saved = castObject<XFAContentImpl>(savedValue.peekOneOfChild());
    const bool hasContent = saved && saved->hasChildren();
    // The attribute can be there without the content being null, so both are noted. It is taken
    // off before the deltas are collected, and null is set by hand afterwards.
    xqAttrImpl* nil = saved ? saved->getXMLElement()->getNilAttribute() : nullptr;
    const bool isNull = nil && saved->isNull();
    if (nil)
        saved->getXMLElement()->removeAttributeNode(nil);
    restoreDeltas(*field.getElement(XFATag::value), savedValue);

    // Nothing is settled here unless the saved content had the attribute or something in it. If it
    // was null, the field becomes null. Otherwise an attribute left over in the field is removed,
    // so that restored text doesn't stand beside a mark for null.
    auto* content
        = nil || hasContent ? castObject<XFAContentImpl>(&GetXFAValueContent(field)) : nullptr;
    if (content && isNull)
        content->setNull(true);
    else if (xqAttrImpl* stale = content ? content->getXMLElement()->getNilAttribute() : nullptr)
        content->getXMLElement()->removeAttributeNode(stale);
}

// Only a field's value comes back as null. Captions, draws and variables that were saved so get an
// empty text, of which there is a delta.
void fillEmptied(XFANodeImpl& saved)
{
    // Ends the descent here, so the value of a field keeps its attribute for restoreValue.
    if (saved.getTag() == XFATag::value && GetXFATag(saved.getParent()) == XFATag::field)
        return;
    auto* content = castObject<XFAContentImpl>(&saved);
    if (content && content->getXMLElement()->getNilAttribute() && content->isNull())
        return content->setValue(xqString::getEmpty());
    for (XFANodeImpl* child : saved.children())
        fillEmptied(*child);
}

// The rows of a manager are the siblings behind it, up to the next manager. With manager, row,
// row, draw, manager the count is 2, as the draw has another tag than the design.
std::size_t countSavedRows(XFANodeImpl& savedManager, XFANodeImpl& design)
{
    std::size_t count = 0;
    for (XFANodeImpl* row = savedManager.getNextSibling();
         row && row->getTag() != XFATag::instanceManager; row = row->getNextSibling())
        count += row->getTag() == design.getTag() && row->getName() == design.getName();
    return count;
}

bool hasNoSavedRows(XFANodeImpl& savedParent, XFAFormInstanceManagerImpl& rows)
{
    // Several managers may have one name, so the index among them counts as well. A manager that
    // wasn't saved gives false, which is not the same as one saved with 0 rows.
    XFANodeImpl* const saved
        = savedParent.getChildByName(rows.getName(), rows.getIndex(XFABy::name));
    return saved && saved->getTag() == XFATag::instanceManager
        && countSavedRows(*saved, *rows.getTemplate()) == 0;
}

void restoreRows(XFAFormInstanceManagerImpl& manager, XFANodeImpl& saved, bool restoresLimits)
{
    XFANodeImpl* design = manager.getTemplate();
    if (!design)
        return;
    // The limits come before the count, so that restoreCount meets the saved ones. Only those that
    // the file states are taken over: if it has just a max, min and initial stay as they are.
    if (XFANodeImpl* occur = restoresLimits ? saved.peekElement(XFATag::occur) : nullptr)
        for (const xqAtom limit : {"min"_xa, "max"_xa, "initial"_xa})
            if (const xqAttrImpl* stated = occur->getXMLAttributeNode(limit))
                manager.getElement(XFATag::occur)->setXMLAttribute(limit, stated->getValueAtom());
    const std::size_t count = countSavedRows(saved, *design);
    manager.restoreCount(count);
    if (count == 0) // which the next file has to say again
        manager.makeNonDefault();
}

// Pairs each saved container with its partner among the children of the node and skips those that
// have none. The snapshot lets the callback change the saved children meanwhile.
template <class Restore>
void forEachSavedContainer(XFANodeImpl& node, XFANodeImpl& saved, const Restore& restore)
{
    if (!saved.hasChildren())
        return;
    XFAOccurrences matches(node.children());
    for (const XFANode& child : saved.children().snapshot())
        if (XFATreeImpl* partner = child->isContainer() ? matches.next(*child).partner : nullptr)
            restore(static_cast<XFANodeImpl&>(*partner), *child);
}

// Does for the whole tree what restoreUse does for one node. restoreSaved needs it only if
// properties in general aren't restored.
void restoreAllUse(XFANodeImpl& node, XFANodeImpl& saved)
{
    XFAFormState::restoreUse(node, saved);
    forEachSavedContainer(node, saved, restoreAllUse);
}

// Empty where the node can't have a presence, so takePageChanges finds such nodes equal before and
// after.
std::optional<XFAPresence> presenceOf(XFANodeImpl& node)
{
    return node.isValidAttribute(XFATag::presence)
        ? std::optional(node.getEnum<XFAPresence>(XFATag::presence))
        : std::nullopt;
}

// Lists that are only defaults don't count. The loop ends at the first index without a list.
bool hasOwnItems(XFANodeImpl& node)
{
    for (std::size_t i = 0; XFANodeImpl* items = node.getChildByTag(XFATag::items, i); ++i)
        if (!items->isDefault())
            return true;
    return false;
}

// What somebody has chosen had another text.
bool readsOtherwise(XFAFieldImpl& field, XFAFieldImpl& saved)
{
    // A field with several choices has them in exData, any other has one item value.
    auto* const several = castObject<XFAExDataImpl>(PeekXFAValueContent(field));
    const std::vector<xqString> chosen
        = several ? several->getValues() : std::vector{field.getItemValue()};
    return std::ranges::any_of(chosen, [&](const xqString& value) {
        // The same value is looked up in both lists. If 1 was "Yes" and is now "No", the field
        // reads otherwise. An empty value, or one without a text in the saved list, says nothing.
        const xqString text = value.isEmpty() ? xqString() : saved.lookupDisplayText(value);
        return !text.isEmpty() && text != field.lookupDisplayText(value);
    });
}

void restoreItems(XFANodeImpl& node, XFANodeImpl& saved)
{
    // The index counts saved lists only, so the first goes with the first list of the field and
    // the second with the second.
    for (std::size_t i = 0; const XFANode& child : saved.children().snapshot())
        if (child->getTag() == XFATag::items)
            restoreDeltas(*node.getElement(XFATag::items, i++), *child);
}

void leaveOutOtherRows(XFANodeImpl& node, XFANodeImpl& saved)
{
    // Takes them out of the saved tree, not out of the form, so that the deltas collected
    // afterwards don't have them. Parts that fit need nothing done.
    ForEachFormerXFAPart(
        node, saved, [](auto&, auto&) {}, [](XFANodeImpl& former) { former.remove(); });
}

// Nodes further down may have protos of their own, so the whole subtree is visited.
void releaseProtos(XFANodeImpl& node)
{
    if (auto* user = castObject<XFAProtoableNodeImpl>(&node))
        user->releaseProto();
    for (XFANodeImpl* child : node.children())
        releaseProtos(*child);
}

std::vector<xqString> textsIn(const xqElementImpl& state, xqAtom name)
{
    std::vector<xqString> texts;
    for (const xqElementImpl* items : elementsIn(state, "items"_xa))
        for (const xqElementImpl* item : elementsIn(*items, name)) {
            // An item without text still gives an empty entry. Skipping it would shift the later
            // ones, and values would get the labels of others.
            const xqNodeImpl* text = item->getFirstChild();
            texts.push_back(text && text->isText() ? text->getNodeValue() : xqString::getEmpty());
        }
    return texts;
}

void applyItems(XFAFieldImpl& field, const xqElementImpl& state)
{
    // The old items go even if the state brings no new ones.
    field.clearItems();
    const std::vector<xqString> values = textsIn(state, "save"_xa);
    std::vector<xqString> labels = textsIn(state, "display"_xa);
    // Without labels the values are shown themselves.
    if (labels.empty())
        labels = values;
    const auto [display, save] = field.getItemLists(XFAFieldImpl::Items::own);
    // Items without a partner are dropped: 3 values and 2 labels make 2 items, and labels without
    // any values make none. If the field has one list for both purposes, only the label is added.
    for (std::size_t i = 0; i < std::min(values.size(), labels.size()); ++i) {
        display->addItem(labels[i]);
        if (save != display)
            save->addItem(values[i]);
    }
}

}

// For expressions that may no longer fit the form, such as those from a file. An xqExFull counts
// as not found; other exceptions go on to the caller.
XFANode XFAFormState::findQuietly(
    XFANodeImpl& start, const xqString& expression, const SOMOptions& options)
{
    try {
        return castObject<XFANodeImpl>(start.resolveNode(expression, options).get());
    } catch (const xqExFull&) {
        return nullptr;
    }
}

// Brings back a fixed choice of properties, for forms that don't restore all of them.
void XFAFormState::restoreUse(XFANodeImpl& node, XFANodeImpl& saved)
{
    // An attribute that wasn't saved leaves the present one as it is, and one that the node can't
    // have isn't set.
    const auto restore = [](XFANodeImpl& to, XFANodeImpl& from, XFATag tag) {
        if (const XFAAttribute value = to.isValidAttribute(tag) ? from.peekAttribute(tag) : nullptr)
            to.setAttribute(value, tag);
    };
    for (const XFATag tag : {XFATag::presence, XFATag::access, XFATag::x, XFATag::y, XFATag::w,
             XFATag::h, XFATag::minW, XFATag::minH, XFATag::maxW, XFATag::maxH})
        restore(node, saved, tag);
    // Only the attribute is set here. restoreSaved makes the dispatchers for these nodes
    // afterwards.
    if (XFANodeImpl* validate
        = XFADataBinding::of(&node) ? saved.peekElement(XFATag::validate) : nullptr)
        restore(*node.getElement(XFATag::validate), *validate, XFATag::nullTest);
    if (XFAContentImpl* text = peekPageText(saved); GetXFATag(text) == XFATag::text)
        setPageText(node, text->getValue());
    // Only the first of each is looked at, and one that wasn't saved leaves the node unchanged.
    for (const XFATag tag :
        {XFATag::format, XFATag::ui, XFATag::font, XFATag::para, XFATag::border})
        if (XFANodeImpl* const look = saved.getChildByTag(tag, 0))
            restoreDeltas(*node.getElement(tag), *look);
    // Of the caption just the text and the font come back, so the font is restored by itself and
    // not through the whole caption.
    if (XFANodeImpl* const font = PeekXFAPath(&saved, {XFATag::caption, XFATag::font}))
        restoreDeltas(*node.getElement(XFATag::caption)->getElement(XFATag::font), *font);
}

// Ends in one of three ways: with savedForm_ ready for a merge, with only outdatedForm because the
// checksum doesn't fit, or with neither. Without a packet an earlier savedForm_ stays.
void XFAFormState::loadSavedForm(const XFAMergeOptions& options, XFANodeImpl& rootDesign)
{
    restoresProperties_ = options.restoresState
        && (options.forcesRestore
            || rootDesign.getEnum<XFARestoreState>(XFATag::restoreState) == XFARestoreState::auto_);
    XFAPacket packet;
    // There is no stop at the first match, so the last packet of that name counts.
    for (XFANodeImpl* child : form_.getAppModel()->children())
        if (child->getTag() == XFATag::packet && child->getName() == "form"_xa)
            packet = castObject<XFAPacketImpl>(child);
    if (!packet) {
        // The file brought no form, but one is still there, for example from keepPresentState. It
        // remains in use, and its fields have their calculation resumed.
        if (savedForm_ && dataOrigin == Origin::file) // whose amounts nobody has corrected
            VisitFormFields(savedForm_.get(), [](XFANodeImpl& field) {
                ResumeXFACalculation(field);
                return true;
            });
        return;
    }
    // Out of the model whatever follows; the reference held here keeps it for the rest of the
    // method.
    packet->remove();
    // Dropped before the checks below, so that none of their returns leaves an earlier form in
    // place.
    savedForm_ = outdatedForm = nullptr;
    isMerging_ = hasOtherData_ = false;

    const xqString checksum = packet->getAttributeText("checksum"_xq);
    constexpr Variant variants[] = {{true, false, false}, {true, false, true}, {true, true, false},
        {false, true, false}, {false, false, false}};
    if (checksum.isEmpty() || !form_.settings.digestService)
        return;
    // The checksum may have been made in more than one way, and it is enough that one of them
    // fits. The search ends at the first that does.
    isAsSaved_ = std::ranges::any_of(
        variants, [&](const Variant& variant) { return computeChecksum(variant) == checksum; });
    // Read before the decision on outdated forms, so the lines are there even if the form itself
    // isn't restored.
    readLaterUse(*packet);
    const auto roots = elementsIn(*packet->getXMLNode(), "subform"_xa);
    if (roots.empty())
        return;
    // Such a form isn't merged. It is only kept aside, where leaveEmpty can still see which lists
    // had no rows.
    if (!*isAsSaved_ && !restoresOutdated) {
        try {
            outdatedForm = loadSavedRoot(*roots.front());
        } catch (const xqException&) { // nobody needs it
        }
        return;
    }
    savedForm_ = loadSavedRoot(*roots.front());
    fillEmptied(*savedForm_);
    // Copied now, since restoreValue may take content out of the saved tree during the merge.
    keepPageValues(*savedForm_);
    isMerging_ = true;
}

XFANode XFAFormState::loadSavedRoot(xqElementImpl& element)
{
    // Made without an XML node, as the element from the file becomes that of the root. The
    // children are loaded from it afterwards.
    const XFANode root
        = form_.getSchema()->createNode(XFATag::subform, &form_, nullptr, {.makesXMLNode = false});
    root->setXMLNode(&element);
    form_.loadChildren(*root);
    return root;
}

// Writes the present form to memory and reads it back as savedForm_, so that it can be restored
// like one from a file when other data are merged.
void XFAFormState::keepPresentState()
{
    XFANodeImpl* const root = form_.getFormRoot();
    if (!root)
        return;
    const PeerNotificationMute mute(form_);
    xqMemoryStreamFile stream;
    // Marks are ended before and after the writing, so that neither an earlier save nor this one
    // affects the next.
    endSave();
    markForSave(*root);
    VisitFormFields(root, [this](XFANodeImpl& field) { // the data say what stands there
        leaveOut(field.getChildByTag(XFATag::value, 0));
        return true;
    });
    form_.writeXML(stream, {.format = xqXMLSaveOptions::Format::compact, .hasDeclaration = false});
    endSave();

    xqFixedMemoryStreamFile written(stream.getData());
    const xqDocument state = LoadXML(written);
    const auto roots = elementsIn(*state->getDocumentElement(), "subform"_xa);
    savedForm_ = nullptr;
    if (roots.empty())
        return;
    // The parsed document lives only as long as this method, so the element is imported into that
    // of the form before nodes are built on it.
    const xqNode copy = form_.documentFor(form_.getXMLNode()).importNode(*roots.front(), true);
    savedForm_ = loadSavedRoot(*asElement(copy.get()));
    fillEmptied(*savedForm_);
    // Tells the next restoreSaved that finds a counterpart to leave out saved rows that no longer
    // fit. It is cleared there after one use.
    hasOtherData_ = true;
}

bool XFAFormState::wasEmptied(XFAFormInstanceManagerImpl& rows)
{
    // A list that needs at least one row can't stay empty, whatever was saved.
    if (!isMerging_ || rows.getMin() > 0)
        return false;
    const XFANode parent = findCounterpart(*rows.getParent());
    return parent && hasNoSavedRows(*parent, rows);
}

// Asks three sources in turn: the saved form, the outdated one, and data that are known to be
// complete. For the last two it calls keepEmpty itself. In all cases a min above 0 rules it out.
bool XFAFormState::leaveEmpty(XFAFormInstanceManagerImpl& rows)
{
    if (wasEmptied(rows))
        return true;
    // Nor do data in which another program has changed something else since.
    XFANodeImpl* const root = form_.getFormRoot();
    XFANodeImpl* const parent = rows.getParent();
    if (outdatedForm && root && rows.getMin() <= 0) {
        // The parent is looked for by its expression from the root, with the root itself going to
        // the outdated root. A parent outside the form has no counterpart.
        const XFANode former = parent == root ? outdatedForm
            : root->isAncestorOf(*parent)     ? findQuietly(*outdatedForm,
                      xqString("$.").append(parent->getSOMExpression(root)), {.peekOnly = true})
                                              : nullptr;
        if (former && hasNoSavedRows(*former, rows)) {
            rows.keepEmpty();
            return true;
        }
    }
    const auto* around = castObject<XFADataGroupImpl>(FindXFADataAround(rows.getParent()));
    // An answer has all data. A file has them only if the group around the rows carries a dataNode
    // attribute; otherwise missing rows may simply not have been written.
    const bool hasAll = dataOrigin == Origin::answer
        || (dataOrigin == Origin::file && around
            && FindDataAttribute(around->getXMLNode(), "dataNode"_xa));
    // Rows that don't bind to data aren't missing from them, so they are made as usual.
    if (!hasAll || rows.getMin() > 0
        || form_.merge().getBindMatch(*rows.getTemplate()) == XFAMatch::none)
        return false;
    rows.keepEmpty(); // so that the next file says it
    return true;
}

XFANode XFAFormState::findCounterpart(XFANodeImpl& node)
{
    XFANodeImpl* root = form_.getFormRoot();
    // Without a saved form this gives null for every node, which the callers take as nothing to
    // restore.
    if (!savedForm_ || &node == root)
        return savedForm_;
    // Expressions count pages through sets without a name, of which not all may be saved.
    if (node.getTag() == XFATag::pageArea) {
        // Goes down one place at a time; a step that isn't found makes the rest null.
        XFANode saved = savedForm_;
        for (const Place& place : pathTo(node))
            saved = saved ? XFANode(findPlace(*saved, place)) : nullptr;
        return saved;
    }
    // A node that isn't in the form has no expression from the root that could be looked up.
    return root && root->isAncestorOf(node) ? findQuietly(
               *savedForm_, xqString("$.").append(node.getSOMExpression(root)), {.peekOnly = true})
                                            : nullptr;
}

// What comes back whether or not properties do: rows, values, and the wish to hear no more of
// tests.
void XFAFormState::restoreContent(
    XFANodeImpl& node, XFANodeImpl& saved, std::vector<XFANode>& validated)
{
    if (XFANodeImpl* validate
        = XFADataBinding::of(&node) ? saved.peekElement(XFATag::validate) : nullptr) {
        // Noted even if nothing is set here, as the dispatcher has to wait until the other
        // properties of the node are back.
        validated.emplace_back(&node);
        if (const XFAAttribute disablesAll = validate->peekAttribute(XFATag::disableAll))
            node.getElement(XFATag::validate)->setAttribute(disablesAll, XFATag::disableAll);
    }
    // The descent ends at a field. One saved without a value keeps what it has.
    if (node.getTag() == XFATag::field) {
        if (XFANodeImpl* value = saved.peekElement(XFATag::value))
            restoreValue(node, *value);
        return;
    }
    if (!saved.hasChildren())
        return;

    // The rows are made first, as the containers below are paired with them. In the other order
    // saved rows would find no partners.
    XFAOccurrences managers(node.children());
    for (const XFANode& child : saved.children().snapshot())
        if (child->getTag() == XFATag::instanceManager)
            if (XFATreeImpl* manager = managers.next(*child).partner)
                restoreRows(static_cast<XFAFormInstanceManagerImpl&>(*manager), *child,
                    restoresProperties_);
    forEachSavedContainer(node, saved, [&](XFANodeImpl& container, XFANodeImpl& child) {
        restoreContent(container, child, validated);
    });
}

// To be called when a part has been made and stands in the form. It ends the time in which
// wasEmptied can say yes, and from here on the data count as coming from the form.
void XFAFormState::restoreInstance(XFANodeImpl& node)
{
    isMerging_ = false;
    dataOrigin = Origin::form;
    restoreSaved(node);
    if (node.getTag() != XFATag::pageArea)
        return;
    // Kept values come after the saved form and so win over it. The callback comes last and sees
    // the finished page.
    if (!pageValues_.empty())
        restorePageValues(node);
    if (const auto callback = pageMadeCallback)
        callback(node);
}

// Orders the paths that are the keys of pageValues_. Names are compared by their text.
bool XFAFormState::Place::operator<(const Place& other) const
{
    return std::tuple(tag, name.view(), index)
        < std::tuple(other.tag, other.name.view(), other.index);
}

XFAFormState::Place XFAFormState::placeOf(XFANodeImpl& node)
{
    // The index counts earlier siblings with the same tag and name: the second of two equal ones
    // gets 1.
    Place place{node.getTag(), node.getName()};
    for (XFANodeImpl* before = &node; (before = before->getPreviousSibling());)
        place.index += before->getTag() == place.tag && before->getName() == place.name;
    return place;
}

XFANodeImpl* XFAFormState::findPlace(XFANodeImpl& parent, Place place)
{
    // The index is counted down only where tag and name fit, as the conditions are checked from
    // left to right. With index 1 the first match is passed and the second returned.
    for (XFANodeImpl* child : parent.children())
        if (child->getTag() == place.tag && child->getName() == place.name && place.index-- == 0)
            return child;
    return nullptr;
}

// Leaves out the root, so the first place is that of one of its children. keepPageValues begins
// its paths at the same level, and they have to agree for restorePageValues to find anything.
XFAFormState::Path XFAFormState::pathTo(XFANodeImpl& pageArea) const
{
    Path path;
    for (XFANodeImpl* node = &pageArea; node && node != form_.getFormRoot();
         node = node->getParent())
        path.insert(path.begin(), placeOf(*node));
    return path;
}

// The path is that of the container, and of each field while that is visited.
template <class Visit>
void XFAFormState::visitFields(XFANodeImpl& container, Path& path, const Visit& visit)
{
    // There is no list to find partners in; only the counting of occurrences is used.
    XFAOccurrences row(std::vector<XFANode>{});
    for (const XFANode& child : container.children().snapshot()) {
        if (!child->isContainer())
            continue;
        // Pushed before the visit and popped after it, so a visitor can use the path as the key of
        // its field and the caller gets it back unchanged.
        path.push_back({child->getTag(), child->getName(), row.next(*child).occurrence});
        if (child->getTag() == XFATag::field)
            visit(*child);
        else
            visitFields(*child, path, visit);
        path.pop_back();
    }
}

void XFAFormState::keepPageValues(XFANodeImpl& root)
{
    Path path;
    const auto keep = [&](XFANodeImpl& field) {
        XFANodeImpl* const value = field.getChildByTag(XFATag::value, 0);
        const bool isBound = HasXFAFieldData(field);
        // A result is calculated again, unless somebody has corrected it.
        const bool isKept = value && !value->isDefault()
            && (PeekXFAPath(&field, {XFATag::calculate, XFATag::script})
                    ? value->getFlag(XFATag::override)
                    : !isBound);
        if (isKept) {
            // For a bound field only the value element is copied, without its content, which the
            // data have.
            const XFANode copy = value->clone(isBound ? XFADepth::shallow : XFADepth::deep);
            releaseProtos(*copy);
            pageValues_.insert_or_assign(
                path, PageValue{copy, GetXFATag(PeekXFAWidget(field)) == XFATag::passwordEdit});
        } else
            pageValues_.erase(path);
    };
    for (XFANodeImpl* child : root.children())
        if (child->getTag() == XFATag::pageSet) {
            // Started anew for each page set; visitFields adds the rest.
            path = {placeOf(*child)};
            visitFields(*child, path, keep);
        }
}

void XFAFormState::forget()
{
    // loadSavedForm doesn't clear these, so they outlast a load until this is called or the same
    // path is kept again.
    pageValues_.clear();
    savedForm_ = outdatedForm = nullptr;
    savedUse_.clear();
    hiddenAnswers_.clear();
}

void XFAFormState::restorePageValues(XFANodeImpl& pageArea)
{
    const XFAModelImpl::Loading quiet(form_);
    Path path = pathTo(pageArea);
    visitFields(pageArea, path, [&](XFANodeImpl& field) {
        // Restored from a clone, as restoreValue may empty what it is given and another page area
        // may need the kept value again.
        if (const auto kept = pageValues_.find(path); kept != pageValues_.end())
            restoreValue(field, *kept->second.value->clone(XFADepth::deep));
    });
}

void XFAFormState::restoreSaved(XFANodeImpl& node)
{
    const XFANode saved = findCounterpart(node);
    // An expression can lead to another kind of node than the one it was made from, so tag and
    // name have to agree too.
    if (!saved || saved->getTag() != node.getTag() || saved->getName() != node.getName())
        return;
    std::vector<XFANode> validated;
    {
        // Lasts to the end of the block, so the dispatchers below are made after loading is over.
        const XFAModelImpl::Loading quiet(form_);
        restoreContent(node, *saved, validated);
        // Comes after the row counts are restored and before deltas are collected.
        if (std::exchange(hasOtherData_, false))
            leaveOutOtherRows(node, *saved);
        if (restoresProperties_)
            restoreDeltas(node, *saved);
        else {
            node.collectDeltas(*saved, nullptr); // for the locales
            if (restoresUse)
                restoreAllUse(node, *saved);
        }
        // Noted after the restoring, so that what it has changed doesn't count as a page change.
        if (keepsPages)
            notePageParts(node, saved.get());
    }
    // What a script has made mandatory is so again.
    for (const XFANode& container : validated)
        form_.events().createValidateDispatcher(*container);
}

// Gives the fields whose lists were replaced, or were left without the items they had before.
// Those that merely get their saved items back aren't among them.
std::vector<XFANode> XFAFormState::restoreLists(
    const std::function<bool(XFANodeImpl& list)>& mayBeOfOtherChoice)
{
    std::vector<XFANode> changed;
    const XFANode former = getFormerForm();
    XFANodeImpl* const root = former ? form_.getFormRoot() : nullptr;
    if (!root)
        return changed;
    const XFAModelImpl::Loading quiet(form_);
    ForEachFormerXFAPart(*root, *former, [&](XFANodeImpl& node, XFANodeImpl& saved) {
        auto* const field = castObject<XFAFieldImpl>(&node);
        auto* const before = castObject<XFAFieldImpl>(&saved);
        if (!field || !before)
            return;
        // The saved items may belong to another choice, so they aren't put back. The field is
        // reported if it had a list and now has no items of its own.
        if (mayBeOfOtherChoice(node)) {
            if (before->getChildByTag(XFATag::items, 0) && !hasOwnItems(node))
                changed.push_back(&node);
            return;
        }
        // Own items stay unless the chosen value reads differently in them; then the saved ones
        // replace them. A field without own items gets the saved ones here only if properties
        // weren't restored.
        if (hasOwnItems(node)) {
            if (!readsOtherwise(*field, *before))
                return;
            field->clearItems();
            changed.push_back(&node);
        } else if (restoresProperties_)
            return;
        restoreItems(node, saved);
    });
    return changed;
}

// Texts aren't restored, unless the form asks for that.
void XFAFormState::notePageParts(XFANodeImpl& node, XFANodeImpl* saved)
{
    // The saved text is preferred, so a script that writes the same text again makes no change.
    // Presence is always that of the node itself.
    XFAContentImpl* text = saved ? peekPageText(*saved) : nullptr;
    if (!text)
        text = peekPageText(node);
    pageParts_.push_back(
        {&node, text ? std::optional(text->getValue()) : std::nullopt, presenceOf(node)});
    // Children without a partner are noted too, with their own text.
    std::optional<XFAOccurrences> partners;
    if (saved && saved->hasChildren())
        partners.emplace(saved->children());
    for (XFANodeImpl* child : node.children())
        if (child->isContainer())
            notePageParts(*child,
                partners ? static_cast<XFANodeImpl*>(partners->next(*child).partner) : nullptr);
}

bool XFAFormState::takePageChanges()
{
    // The notes are taken out, so each set is compared once.
    return std::ranges::any_of(std::exchange(pageParts_, {}), [](const PagePart& part) {
        // Parts that no longer belong to a model don't count.
        if (!part.node->getModel())
            return false;
        const XFAContent text = peekPageText(*part.node);
        // The text has to stand in the part itself and not be a default. If none was noted before,
        // a written one counts as a change.
        const bool isWritten = text && !text->isDefault() && part.node->isAncestorOf(*text);
        return presenceOf(*part.node) != part.presence
            || (isWritten && text->getValue() != part.text);
    });
}

XFAList XFAFormState::getDeltas(XFANodeImpl& node)
{
    // Without a counterpart the list is empty, not null. Nothing is restored here.
    const auto deltas = makeRef<XFAListImpl>();
    if (const XFANode saved = findCounterpart(node))
        node.collectDeltas(*saved, deltas.get());
    return deltas;
}

XFAObject XFAFormState::createDelta(XFANodeImpl& node, const xqString& property)
{
    return makeRef<XFADeltaImpl>(node, findCounterpart(node).get(), property);
}

bool XFAFormState::applyFormState()
{
    XFAAppModelImpl* appModel = form_.getAppModel();
    const XFANode packet = appModel ? appModel->getChildByName("formState"_xa) : nullptr;
    if (!packet || !packet->getXMLNode())
        return false;
    // A state that can't be applied doesn't stop the others. One without a ref, or whose ref leads
    // nowhere, gives a warning; a node that is no choice list is passed over silently.
    for (const xqElement state : elementsIn(*packet->getXMLNode(), "state"_xa)) {
        const xqString reference = state->getAttribute("ref"_xa);
        const XFANode node = reference.isEmpty() ? nullptr : findQuietly(form_, reference, {});
        if (!node)
            form_.addError(MakeXFAError(
                XFAError::stateWithoutObject, {reference, packet->getSOMExpression()}, xfaWarning));
        else if (auto* field = castObject<XFAFormFieldImpl>(node.get());
                 field && GetXFATag(PeekXFAWidget(*field)) == XFATag::choiceList)
            applyItems(*field, *state);
    }
    // True as soon as the packet has any element in it, even if none of its states was applied.
    return !elementsIn(*packet->getXMLNode(), {}).empty();
}

// Walks through both trees together and calls fits for a pair before its children. The descendants
// of a part without a partner aren't visited.
void ForEachFormerXFAPart(XFANodeImpl& node, XFANodeImpl& saved,
    const std::function<void(XFANodeImpl& node, XFANodeImpl& saved)>& fits,
    const std::function<void(XFANodeImpl& saved)>& hasNoPartner)
{
    fits(node, saved);
    // Each list begins behind its manager, and several may have rows of one name.
    std::vector<std::unordered_map<xqAtom, std::size_t>> lists(1);
    // Counted before any callback runs, as hasNoPartner may remove rows. The entry that is there
    // from the start is for subforms before the first manager.
    for (XFANodeImpl* child : saved.children())
        if (child->getTag() == XFATag::instanceManager)
            lists.emplace_back();
        else if (child->getTag() == XFATag::subform)
            ++lists.back()[child->getName()];
    auto rows = lists.begin();
    XFAOccurrences matches(node.children());
    for (const XFANode& child : saved.children().snapshot()) {
        // Steps to the counts of the next list whenever a manager is passed.
        rows += child->getTag() == XFATag::instanceManager;
        if (!child->isContainer())
            continue;
        const XFANode partner = static_cast<XFANodeImpl*>(matches.next(*child).partner);
        const XFAInstance* const row = XFAInstance::of(partner.get());
        const XFAFormInstanceManagerImpl* const manager = row ? row->getManager() : nullptr;
        // Rows fit only if the list has as many as were saved. With 3 saved and 2 present there is
        // no telling which one went, so all 3 go to hasNoPartner. Parts that aren't rows of a
        // manager need only a partner.
        if (partner && (!manager || manager->getCount() == (*rows)[child->getName()]))
            ForEachFormerXFAPart(*partner, *child, fits, hasNoPartner);
        else if (hasNoPartner)
            hasNoPartner(*child);
    }
}
