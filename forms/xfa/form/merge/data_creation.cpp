/*
 * Makes data for containers that have none and ties the two together. completeOnceBindings goes
 * down the form with the data of the container around as parent; bindNewData lets
 * createBindingData find or make a node by global name, by name or by reference, and bindFormNode
 * binds it, settles which side's value wins and has it counted as taken. rebindLostValues repairs
 * bindings whose data were removed, renamed or left in another group. Groups in unfilled_ stay
 * defaults until saveValue sees a value that isn't calculated.
 */
#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/description/references.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/som/steps.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/merge/groups_on_the_way.h"
#include "forms/xfa/form/merge/rows_alike.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"
#include "forms/xfa/template/properties/bindings.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

bool isEncrypted(const XFANodeImpl* data)
{
    return XFAEncryptedDataImpl::isEncryptedDataNode(data);
}

// The climb starts at the parent, so the connectionData group itself doesn't count, only what lies
// in it.
bool isConnectionData(const XFANodeImpl& data)
{
    for (XFANodeImpl* group = data.getParent(); XFADataNodeImpl::of(group);
         group = group->getParent())
        if (group->getName() == "connectionData"_xa)
            return true;
    return false;
}

bool holdsValue(XFANodeImpl& data)
{
    return data.getTag() == XFATag::dataValue ? !data.isNull() : data.hasChildren();
}

XFANodeImpl* dataOf(const XFADataBinding& binding)
{
    return binding.getBoundData() ? binding.getBoundData() : binding.getEncryptedBinding();
}

// Also on the way to what the reference names.
void openEmptyElements(XFANodeImpl& base, const xqString& reference, bool wantsGroup)
{
    const auto open = [&](const xqString& path) {
        const std::vector<XFANode> found = ResolveBindingData(base, path);
        if (found.size() == 1)
            OpenEmptyElement(*found[0]);
    };
    // For "$.order.item" the first cut gives "$", which is passed over as from is still 0; the
    // second gives "$.order", which is opened. The whole reference follows after the loop, and
    // only for a container that wants a group.
    std::size_t from = 0;
    while (const auto dot = FindNextSOMStep(reference.view(), from)) {
        const xqString path = reference.substring(0, *dot);
        if (HasMultiNodeStep(path))
            return;
        if (from > 0)
            open(path);
        from = *dot + 1;
    }
    if (wantsGroup && !HasMultiNodeStep(reference))
        open(reference);
}

XFADataNode openSelectedItem(XFADataNodeImpl& data)
{
    auto& item = static_cast<XFADataValueImpl&>(data);
    // The text has to be read before the item is emptied; it comes back as the child "value" of
    // the group. An element colour with the text red ends up as a group colour whose "value" is
    // red.
    const xqString text = item.getValue();
    item.setValue(xqString::getEmpty());
    if (xqNodeImpl* emptied = item.getValueNode()) // which would make it look like a value
        item.getXMLElement()->removeChild(emptied);
    XFADataNode group = ConvertDataNodeKind(item);
    const XFANode value = group->requireModel().createNode(
        XFATag::dataValue, group.get(), "value"_xa, ""_xa, false);
    static_cast<XFADataValueImpl&>(*value).setValue(text);
    return group;
}

// The data follows the order of the form, unless a reference is to find it where it is.
void moveIntoParent(XFANodeImpl& node, XFANodeImpl& data, XFANodeImpl& parent)
{
    // Data that another form node shows as well, or that a node with a bind reference shows, stay
    // put.
    if (const XFADataNodeImpl* plain = XFADataNodeImpl::of(&data);
        plain && std::ranges::any_of(plain->formNodes, [&](XFANodeImpl* bound) {
            return bound != &node || !GetBindRef(*bound, {}).text.isEmpty();
        }))
        return;
    XFANodeImpl* set = node.getParent();
    const bool isUnordered = set && set->getTag() == XFATag::subformSet
        && set->getEnum<XFASubformSetRelation>(XFATag::relation)
            == XFASubformSetRelation::unordered;
    const auto* value = castObject<XFADataValueImpl>(&data);
    // In an unordered set the data are appended even when the parent is right already, which puts
    // them last and thus in the order in which the form is walked. Attributes stay with their
    // element, and data that are the parent or lie around it can't go into it.
    if ((data.getParent() != &parent || isUnordered) && parent.getTag() == XFATag::dataGroup
        && !(value && value->isMetadata()) && &data != &parent && !data.isAncestorOf(parent))
        parent.appendChild(data);
}

// A group of the container's own would be where the references below it start when the form is
// opened again, and they would find nothing there.
bool holdsDataAround(XFANodeImpl& container)
{
    return std::ranges::any_of(container.children(), [](XFANodeImpl* child) {
        const XFADataBinding* binding = XFADataBinding::of(child);
        if (!binding || !binding->hasBinding())
            return HasMergedChildren(*child) && holdsDataAround(*child);
        const xqString reference = GetBindRef(*child, {}).text;
        return !reference.isEmpty() && !IsAbsoluteDataReference(reference);
    });
}

}

// Callers have to go on with the result, which may be another node than the one given.
XFANode OpenEmptyElement(XFANodeImpl& data)
{
    return CanBecomeSelection(data)
        ? XFANode(ConvertDataNodeKind(static_cast<XFADataNodeImpl&>(data)).get())
        : XFANode(&data);
}

// True for an exclusion group bound to one value or to encrypted data. Its fields get no data of
// their own, so completeOnceBindings and rebindLostValues stop at it.
bool IsBoundAsWhole(XFANodeImpl& container)
{
    const XFADataBinding* group
        = container.getTag() == XFATag::exclGroup ? XFADataBinding::of(&container) : nullptr;
    return group && group->hasBinding() && dataOf(*group)->getTag() != XFATag::dataGroup;
}

void XFAFormMerge::bindFormNode(
    XFANodeImpl& node, XFANodeImpl& given, Takes takes, MatchRecord* record)
{
    XFADataBinding& binding = *XFADataBinding::of(&node);
    // Keeps the given node alive while a conversion below may put another in its place.
    const XFANode held(&given);
    XFADataNode data = XFADataNodeImpl::of(&given);
    if (!data) {
        binding.setEncryptedBinding(&given);
        return consumeDataNode(given, record);
    }
    if (node.isKindOf(XFAFormChoiceListFieldImpl::classId)
        && (IsSelectedItem(*data) || CanBecomeSelection(*data))) {
        data = IsSelectedItem(*data) ? openSelectedItem(*data) : ConvertDataNodeKind(*data);
        // consumeDataNode takes a candidate off the list only if it is this very node, so the list
        // must hold the converted one.
        if (record && !record->first.list.empty() && record->first.list.back() == &given)
            record->first.list.back() = data;
    }

    auto* field = castObject<XFAFormFieldImpl>(&node);
    // True sends the form's value into the data. A consuming merge allows that only for data not
    // bound yet; otherwise a field without a value is kept from writing over the data.
    bool isTaken = takes == Takes::formValue
        && (consumesData_ ? !data->isBound() : !field || !field->isValueNull());
    // A placeholder has no value worth keeping, so the form's value wins whatever the caller asked
    // for.
    if (data->isPlaceholder()) {
        data->setPlaceholder(false);
        isTaken = true;
    }
    // Answers of a connection are bound without being attached, and the node goes into answered_;
    // bindNewData then lets its value go into the data it finds or makes, even if those hold one.
    const bool attaches = connection_.isEmpty() || !isConnectionData(*data);
    if (!attaches)
        answered_.insert(&node);
    if (isTaken && !isMerged_)
        filled_.insert(data.get());
    binding.bindData(data.get(), {XFABindOptions::Direction{isTaken}, attaches});
    // Comes last, as it marks the data bound in a consuming merge, which the choice of isTaken has
    // to see unset.
    consumeDataNode(*data, record);
}

void XFAFormMerge::bindNewData(XFANodeImpl& node, XFANodeImpl* parent, XFAMatch match)
{
    const XFANode data = createBindingData(node, parent, match);
    if (!data)
        return;
    // A reference may find data that the merge hasn't come by, which an empty field mustn't wipe.
    const bool keepsData = holdsValue(*data) && !answered_.contains(&node);
    bindFormNode(node, *data, keepsData ? Takes::dataValue : Takes::formValue);
}

XFANode XFAFormMerge::takeEmptyElement(XFANodeImpl& parent, xqAtom name)
{
    auto* const value = castObject<XFADataValueImpl>(parent.getChildByName(name));
    const bool isEmpty = value && !value->isBound() && value->getXMLElement()
        && !value->getXMLElement()->hasChildNodes();
    return isEmpty ? XFANode(ConvertDataNodeKind(*value).get()) : nullptr;
}

XFANode XFAFormMerge::createDataNamedLike(XFANodeImpl& node, XFANodeImpl* parent)
{
    // Only containers that want a group ask for an empty element, since taking it turns it into
    // one.
    if (parent && !IsGlobalBindable(node))
        if (XFANode empty = takeEmptyElement(*parent, node.getName()))
            return empty;
    if (XFANodeImpl* namesake = parent ? parent->getChildByName(node.getName()) : nullptr)
        if (XFANode value = TakeFromTheWay(node, *namesake); value.get() != namesake)
            return value;
    // The group may have been opened for the container around this one, with attributes in it.
    if (XFANodeImpl* design
        = consumesData_ && parent && IsGlobalBindable(node) ? GetXFATemplateNode(node) : nullptr)
        if (XFANodeImpl* free = findFreeChild(*design, *parent, node.getName()))
            return free;
    try {
        const XFANode data
            = data_->createNode(IsGlobalBindable(node) ? XFATag::dataValue : XFATag::dataGroup,
                parent, node.getName(), ""_xa, false);
        // Nothing is ever typed into a signature, and other viewers fail on an element for it.
        if (!createsData_ || IsSignatureField(&node) || WriteAsInOtherRows(*data))
            data->makeDefault();
        else if (!isMerged_ && followsTableOfItsName(node))
            unfilled_.emplace(data.get(), data);
        return data;
    } catch (xqExFull& error) {
        // Its name is none in XML: the rest of the form works all the same.
        error.severity = xfaWarning;
        form_.addError(error);
        return nullptr;
    }
}

// The first one takes all rows when the form is opened again, and this one would get another.
bool XFAFormMerge::followsTableOfItsName(XFANodeImpl& row) const
{
    XFANodeImpl* design = row.getTag() == XFATag::subform ? GetXFATemplateNode(row) : nullptr;
    const auto isTable = [&](XFANodeImpl& node) {
        return node.getTag() == XFATag::subform && getOccurValue(node, XFATag::max) < 0;
    };
    if (!design || !consumesData_ || !isTable(*design) || !design->getSibling(1, XFABy::name))
        return false;
    // Reaching the container itself first means that no table of its name comes before it. Of two
    // unbounded subforms called item, the first gets false and the second true.
    for (const XFATree& namesake : design->getAll(XFABy::name)->snapshot())
        if (namesake.get() == design)
            return false;
        else if (isTable(static_cast<XFANodeImpl&>(*namesake)))
            return true;
    return false;
}

void XFAFormMerge::saveValue(XFANodeImpl& node, XFADataNodeImpl& data)
{
    if (unfilled_.empty() || isBuilding_)
        return XFADataBinding::of(&node)->saveValueToData(data);
    // Gathered before the save, because isDefault tells here whether a script has already written;
    // the save itself may change the mark.
    std::vector<XFANode> around;
    for (XFANodeImpl* group = &data; group; group = group->getParent())
        if (const auto found = unfilled_.find(group); found != unfilled_.end()) {
            if (group->isDefault())
                around.push_back(found->second);
            else // a script has written into the data
                unfilled_.erase(found);
        }
    XFADataBinding::of(&node)->saveValueToData(data);
    if (around.empty())
        return;
    // A calculated value says nothing about whether the row is in use, unless its override flag is
    // set.
    XFANodeImpl* value = node.peekElement(XFATag::value);
    const bool isCalculated = PeekXFAPath(&node, {XFATag::calculate, XFATag::script})
        && !(value && value->getFlag(XFATag::override));
    const bool isFilled = !isCalculated && holdsValue(data);
    for (const XFANode& group : around) {
        // The mark is put back after the save and lifted for good only by a value that isn't
        // calculated: a total of 0 computed in a new row leaves it a default, a quantity of 5
        // typed there makes the whole group data.
        group->makeDefault();
        if (isFilled) {
            group->makeNonDefault(XFADepth::deep);
            unfilled_.erase(group.get());
        }
    }
}

xqString XFAFormMerge::makeReference(XFANodeImpl& node, XFAMatch match) const
{
    const auto indexed = [](xqString path, std::size_t index) {
        return path.appendChar('[').append(std::to_string(index)).appendChar(']');
    };
    xqString reference;
    if (match != XFAMatch::dataRef) {
        // A consuming merge asks for all namesakes, such as "item[*]", and takes a free one;
        // otherwise the third item asks for its own place, "item[2]".
        reference = EscapeSOMDots(node.getName());
        reference = consumesData_ ? reference.append("[*]")
                                  : indexed(reference, node.getIndex(XFABy::name));
    } else {
        reference = GetBindRef(node, {}).text;
        // The row's place replaces the star: the row at place 2 of "order.item[*]" asks for
        // "order.item[2]". Three is the length of "[*]".
        if (!consumesData_ && node.getTag() == XFATag::subform && reference.view().ends_with("[*]"))
            reference = indexed(
                reference.substring(0, reference.length() - 3), XFAInstance::of(&node)->getPlace());
    }
    const std::string_view text = reference.view();
    // In a scoped merge a relative reference is pinned to the current data, so "city" becomes
    // "$.city".
    return isScoped_ && !text.empty() && !text.starts_with('!') && !text.starts_with('$')
        ? xqString("$.").append(text)
        : reference;
}

XFANode XFAFormMerge::createBindingData(XFANodeImpl& node, XFANodeImpl* parent, XFAMatch match)
{
    const bool isByName = IsByName(match);
    if (match == XFAMatch::none || (isByName && (!parent || node.getName().isEmpty())))
        return nullptr;
    const xqString reference = match == XFAMatch::dataRef || (isByName && hasDescription_)
        ? makeReference(node, match)
        : xqString();
    // Nothing is made inside encrypted data: what would go in there is bound to the encrypted node
    // itself, except by global match or absolute reference.
    if (isEncrypted(parent) && match != XFAMatch::global && !IsAbsoluteDataReference(reference))
        return parent;
    if (isEncrypted(record_.get())
        && (reference.view().starts_with("$record") || reference.view().starts_with("$data.")))
        return record_;

    const std::uint64_t changes = XFATreeImpl::getChangeCount();
    const XFANode data = match == XFAMatch::global ? createGlobalData(node)
        : isByName && !hasDescription_             ? createDataNamedLike(node, parent)
                                                   : resolveOrReport(node, reference, parent);
    // With the compatibility flag set, the first mismatch is kept in messages_ and the container
    // stays without data; otherwise the error is thrown.
    if (data && !IsDataMatch(node, *data)) {
        const xqExFull error = MakeXFAError(
            XFAError::wrongDataKind, {reference, node.getName().view(), data->getName().view()});
        if (!form_.hasCompatibilityFlag(XFACompatibilityFlag::patchW3606164))
            throw error;
        if (!messages_.hasMessageId(XFAError::wrongDataKind))
            messages_ = error;
        return nullptr;
    }
    // Only after the merge, and only if the tree has changed during the call, so that finding
    // existing data raises no notification.
    if (data && isMerged_ && data->getParent() && XFATreeImpl::getChangeCount() != changes)
        data->getParent()->notifyPeers(XFANotification::childAdded, data->getName(), data.get());
    return data;
}

// A reference that can't be followed costs its own container the data.
XFANode XFAFormMerge::resolveOrReport(
    XFANodeImpl& node, const xqString& reference, XFANodeImpl* base)
try {
    return resolveDataRef(node, reference, base);
} catch (const xqExFull& cause) {
    if (cause.getFirstMessageId() != XFAError::malformedExpression)
        throw;
    // Reported once for each template node: a table of 100 rows with one bad reference gives one
    // warning.
    if (malformed_.insert(GetXFATemplateNode(node)).second)
        form_.addError(MakeXFAError(XFAError::notApplicable,
            {reference, node.getSOMExpression(&form_), cause.getMessageText()}, xfaWarning));
    return nullptr;
}

// The record that the condition asks for, so that it finds what is filled in when the form is
// opened again.
XFANode XFAFormMerge::makeDataForCondition(
    XFANodeImpl& node, XFANodeImpl& base, const xqString& reference)
{
    // For "item.[kind == 1].price" condition is 4, the dot before the bracket, and end is 16, the
    // dot before price. The nine characters from 6 on, "kind == 1", are what is read as
    // comparisons.
    const std::size_t condition = FindCondition(reference.view());
    const auto next = FindNextSOMStep(reference.view(), condition + 1);
    const std::size_t end = next.value_or(reference.length());
    const std::vector<XFAComparison> asked
        = ReadComparisons(reference.view().substr(condition + 2, end - condition - 3));
    if (asked.empty() || FindCondition(reference.view().substr(end)) != std::string_view::npos)
        return nullptr;

    const DescribedDataMaker::AsDefaults asDefaults{!createsData_};
    const xqString path = reference.substring(0, condition);
    const std::vector<XFANode> all = ResolveBindingData(base, xqString(path).append("[*]"));
    // Without a further step, those that match belong to others already.
    const std::vector<XFANode> matches
        = next ? resolveReference(base, reference.substring(0, end)) : std::vector<XFANode>();
    XFANode record = matches.empty() ? nullptr : matches.front();
    if (!record) {
        const bool isValue = !next && IsGlobalBindable(node);
        // The index after the last one stands for a new record: with three items there, "item[3]".
        record = ResolveDataReference(base,
            xqString(path).appendChar('[').append(std::to_string(all.size())).appendChar(']'),
            isValue, asDefaults);
        for (const XFAComparison& each : asked) {
            const XFANode value = record
                ? ResolveDataReference(*record, xqString("$.").append(each.name), true, asDefaults)
                : nullptr;
            auto* plain = castObject<XFADataValueImpl>(value.get());
            if (!plain)
                return nullptr;
            plain->setValue(each.isEqual ? each.value : xqString::getEmpty());
            const auto* model = all.empty()
                ? nullptr
                : castObject<XFADataValueImpl>(all.front()->getChildByName(plain->getName()));
            // Inside a record that is itself a value the compared data are made an attribute;
            // otherwise the first record shows whether this name is one.
            if (isValue || (model && model->isMetadata()))
                plain->setContains("metaData"_xq);
        }
        if (next || isValue) // a row is saved as any other
            unfilled_.emplace(record.get(), record);
    }
    // The rest of the reference starts in the record: ".price" is resolved as "$.price".
    return next ? ResolveDataReference(*record, xqString("$").append(reference.view().substr(end)),
               IsGlobalBindable(node), asDefaults)
                : record;
}

XFANode XFAFormMerge::resolveDataRef(XFANodeImpl& node, xqString reference, XFANodeImpl* base)
{
    if (reference.isEmpty() || (!base && !consumesData_ && !IsAbsoluteDataReference(reference)))
        return nullptr;
    if (!base)
        base = record_.get();
    // Has to precede the search, so that the path can lead through elements that were still
    // values.
    openEmptyElements(*base, reference, !IsGlobalBindable(node));
    const bool isMultiple = HasMultiNodeStep(reference);
    // A merge that doesn't consume sets no bound marks to tell taken results from free ones, so a
    // reference with several goes straight to making data.
    if (consumesData_ || !isMultiple) {
        Candidates found = findByReference(*base, reference);
        while (isMultiple && !found.list.empty() && found.list.back()->isBound())
            found.list.pop_back();
        if (!found.list.empty())
            return TakeFromTheWay(node, *found.list.back());
        XFANodeImpl* design = GetXFATemplateNode(node);
        if (XFANodeImpl* free
            = found.parent && design ? findFreeChild(*design, *found.parent, found.name) : nullptr)
            return free;
    }

    if (const std::size_t condition = FindCondition(reference.view());
        condition != std::string_view::npos) {
        if (XFANode asked = makeDataForCondition(node, *base, reference))
            return asked;
        // The condition and all that follows it are dropped: "item.[kind == 1].price" goes on as
        // "item[*]".
        reference = reference.substring(0, condition).append("[*]");
    }
    const std::uint64_t changes = XFATreeImpl::getChangeCount();
    const XFANode data = ResolveDataReference(
        *base, reference, IsGlobalBindable(node), DescribedDataMaker::AsDefaults{!createsData_});
    XFADataNodeImpl* plain = XFADataNodeImpl::of(data.get());
    if (!plain)
        return data;
    const bool isNew = XFATreeImpl::getChangeCount() != changes && !plain->getDescription();
    // A group in which the new node stands alone is marked as a placeholder further down, so a
    // container bound to that group later puts its own value in, as bindFormNode does for
    // placeholders.
    const bool isAlone = isNew && IsAloneInGroup(*plain);
    if (!form_.hasCompatibilityFlag(XFACompatibilityFlag::patchW2393121))
        ClearDataPlaceholders(*plain, XFADepth::shallow);
    if (isAlone)
        XFADataNodeImpl::of(plain->getParent())->setPlaceholder(true);
    // An attribute may be left out where an element may not.
    if (const auto* value = castObject<XFADataValueImpl>(plain);
        isNew && value && (value->isMetadata() || WriteAsInOtherRows(*plain)))
        plain->makeDefault();
    return data;
}

XFANode XFAFormMerge::createGlobalData(XFANodeImpl& node)
{
    if (XFANodeImpl* found = findGlobalData(node))
        return found;
    XFANode data;
    if (createsData_ && !isEncrypted(record_.get()))
        data = hasDescription_ ? ResolveDataReference(*record_,
                   xqString("$.").append(EscapeSOMDots(node.getName())), IsGlobalBindable(node))
                               : createDataNamedLike(node, record_.get());
    // Without a place in the record the data stand alone with no parent, yet fields of that name
    // still share them through globals_.
    if (!data)
        data = createDataNamedLike(node, nullptr);
    // The flag spares data without a parent from the check in findGlobalData that drops what has
    // left the data.
    if (data)
        globals_.emplace(node.getName(), Global{data, !data->getParent()});
    return data;
}

void XFAFormMerge::completeOnceBindings(XFANodeImpl& node, XFANodeImpl* dataParent)
{
    const XFAMatch match = node.isContainer() ? getBindMatch(node) : XFAMatch::none;
    const XFADataBinding* binding = XFADataBinding::of(&node);
    // Relies on the order of XFAMatch: for global and the values after it the walk ends here,
    // children included.
    if (match >= XFAMatch::global)
        return;
    const XFAInstance* instance = XFAInstance::of(&node);
    if (match == XFAMatch::once && !(instance && instance->isMadeByLayout)) {
        if (!binding->hasBinding() && !(node.getTag() == XFATag::subform && holdsDataAround(node)))
            bindNewData(node, dataParent ? dataParent : record_.get(), match);
        else if (dataParent && binding->hasBinding())
            moveIntoParent(node, *dataOf(*binding), *dataParent);
    }
    if (!HasMergedChildren(node) || IsBoundAsWhole(node))
        return;
    // A container without data passes on the parent it was given, so the data of its children land
    // in the nearest group around.
    const XFANode data = binding && binding->hasBinding() ? dataOf(*binding) : dataParent;
    for (const XFANode& child : node.children().snapshot())
        completeOnceBindings(*child, data.get());
}

void XFAFormMerge::rebindLostValues(XFANodeImpl& node, XFANodeImpl* dataParent)
{
    const XFADataNode data = GetXFABoundData(&node);
    const XFAMatch match = data ? getBindMatch(node) : XFAMatch::none;
    const bool isByName = match == XFAMatch::once && !hasDescription_;
    // What the layout repeats has data of its own that are never saved.
    if (data && match != XFAMatch::global && !data->isDefault() && holdsValue(*data)) {
        // Data taken out of the tree, or renamed so that the name no longer fits, are replaced by
        // binding the node anew.
        if (!data_->isAncestorOf(*data) || (isByName && data->getName() != node.getName()))
            bindNewData(node, dataParent, match);
        else if (isByName && consumesData_ && data->getParent() != dataParent)
            moveIntoParent(node, *data, *dataParent);
        XFADataNodeImpl* const first
            = isByName ? XFADataNodeImpl::of(dataParent->getChildByName(node.getName())) : nullptr;
        if (first && first->getTag() == XFATag::dataValue && !first->isBound()
            && data->getParent() == dataParent) // it would be found in its place
            dataParent->insertChild(*data, *first, XFAValidate::no);
    }
    if (!HasMergedChildren(node) || IsBoundAsWhole(node))
        return;
    // Asked for again, because bindNewData may have bound the node to other data.
    XFANodeImpl* const own = GetXFABoundData(&node);
    for (const XFANode& child : node.children().snapshot())
        rebindLostValues(*child, own ? own : dataParent);
}
