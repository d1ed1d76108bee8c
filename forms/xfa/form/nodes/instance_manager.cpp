/*
 * Adds, removes and moves the rows of a repeated subform, and keeps four orders in step: the
 * manager's list, the form tree, the bound data and the template's list of users. Public calls
 * check everything that can be refused first, then change the rows, fire indexChange and end in
 * noteChange. Rows and manager point at each other by plain pointers, which are cleared from
 * whichever side goes first. Scripts run in the middle of this, so strong references are held and
 * counts are read again after each event.
 */
#include "forms/xfa/form/nodes/instance_manager.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/messages.h"
#include "forms/xfa/data/nodes/data_group.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/tree/closings.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/merge/property_bindings.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "system/evaluation_time.h"

namespace {

using Manager = XFAFormInstanceManagerImpl;

void unbindInstanceData(XFANodeImpl& node, bool keepsChildren)
{
    // Must be read before the bindings are released, since afterwards the node no longer leads to
    // its data.
    const XFADataNode data = GetXFABoundData(&node);
    if (XFADataBinding* binding = XFADataBinding::of(&node))
        binding->releaseBindings();
    if (data && data->getParent()) {
        // Data that another form node still shows stay in the tree.
        if (data->formNodes.empty())
            data->remove();
        if (keepsChildren)
            return;
    }
    // Also reached when the node has no data in the tree, so a set is searched down to the bound
    // nodes inside it. The snapshot keeps the loop steady whatever unbinding does to the children.
    if (HasMergedChildren(node))
        for (const XFANode& child : node.children().snapshot())
            unbindInstanceData(*child, keepsChildren);
}

// What is inside a row's own data moves with it.
void collectRowData(XFANodeImpl& node, std::vector<XFANode>& found)
{
    // The search ends at the first bound node on each path. If its data have no parent, they add
    // nothing and the children aren't searched either.
    XFADataNodeImpl* data = GetXFABoundData(&node);
    if (data && data->getParent())
        found.emplace_back(data);
    else if (!data && HasMergedChildren(node))
        for (XFANodeImpl* child : node.children())
            collectRowData(*child, found);
}

// Each once, and without what the other row shows as well: that stays where it is.
std::vector<XFANode> rowDataOf(XFANodeImpl& instance, XFANodeImpl& other)
{
    std::vector<XFANode> found, others;
    collectRowData(instance, found);
    collectRowData(other, others);
    std::unordered_set<const XFANodeImpl*> seen;
    for (const XFANode& data : others)
        seen.insert(data.get());
    // The set already holds the other row's data, so an insertion fails for shared data and for
    // repeats. If this row shows A, B, A and the other shows B, only A is left, once.
    std::erase_if(found, [&](const XFANode& data) { return !seen.insert(data.get()).second; });
    return found;
}

void placeBefore(XFANodeImpl& node, XFANodeImpl& parent, XFANodeImpl* next)
{
    // A node that already stands there is left alone. With next equal to node, it would otherwise
    // be inserted before itself.
    if (next == &node || (node.getParent() == &parent && node.getNextSibling() == next))
        return;
    if (next)
        parent.insertChild(node, *next, XFAValidate::no);
    else
        parent.appendChild(node, XFAValidate::no);
}

// Throws if the neighbour has no parent, as there is then no place beside it. Data that come from
// another parent are moved into the neighbour's.
void placeBeside(XFANodeImpl& data, XFANodeImpl& neighbour, bool isBehind)
{
    if (!neighbour.getParent())
        ThrowEngineError(XFAError::neighbourNotFound);
    placeBefore(data, *neighbour.getParent(), isBehind ? neighbour.getNextSibling() : &neighbour);
}

// Visits a container before its children, in the order of the form. Nodes without a prototype are
// passed over, but their children are still searched.
template <class Visit> void forEachContainer(XFANodeImpl& node, const Visit& visit)
{
    if (auto* user = node.isContainer() ? castObject<XFAProtoableNodeImpl>(&node) : nullptr;
        user && user->hasProto())
        visit(*user);
    if (HasMergedChildren(node))
        for (XFANodeImpl* child : node.children())
            forEachContainer(*child, visit);
}

// True if neither the design nor any container inside it matches data of its own. A global match
// doesn't count, because such data aren't tied to one row.
bool bindsNothingOfItsOwn(XFAFormMerge& merge, XFANodeImpl& design)
{
    const XFAMatch match = merge.getBindMatch(design);
    return (match == XFAMatch::none || match == XFAMatch::global)
        && std::ranges::all_of(design.children(), [&](XFANodeImpl* child) {
               return !child->isContainer() || bindsNothingOfItsOwn(merge, *child);
           });
}

void requirePlaces(Manager& manager, std::size_t count)
{
    const XFAFormMerge& merge = XFAFormModelImpl::require(manager).merge();
    // The hook is optional and is asked about growth only. Going from five rows to three needs no
    // new places.
    if (merge.requirePlaces && count > manager.getCount())
        merge.requirePlaces(manager, count);
}

// Those behind a row that comes or goes get other names.
void requireMovable(Manager& manager, std::size_t from, std::size_t end)
{
    const XFAFormMerge& merge = XFAFormModelImpl::require(manager).merge();
    // An empty or reversed range asks nothing, so setInstances can pass its new count as the start
    // even when rows are added.
    if (merge.requireMovable && from < end)
        merge.requireMovable(manager, from, end);
}

// Whoever presses a button that adds a row reads this, so it says why there is none.
xqMessage explain(Manager& manager, std::uint16_t reason)
{
    // The design's name is preferred, since the manager's own has an underscore in front.
    XFANodeImpl* const design = manager.getTemplate();
    return xqMessage(reason, (design ? *design : manager).getSOMName());
}

[[noreturn]] void refuseCount(Manager& manager, std::uint16_t reason)
{
    throw xqExFull(XFAError::limitReached, explain(manager, reason));
}

// Returns true or throws, never false, so a script gets the reason in the error.
bool mayChange(Manager& manager)
{
    if (manager.checkAncestorPerms() && manager.areInstancesOpen())
        return true;
    throw xqExFull(explain(manager, XFAError::rowsStay));
}

void assignCount(Manager& manager, const XFAScriptValue& count)
{
    // Assigning null leaves the rows as they are and doesn't count as zero.
    if (!count.isNull())
        manager.setInstances(count.getInteger());
}

XFANode insertInstance(Manager& manager, std::int32_t index, std::optional<bool> merges)
{
    return manager.insertInstance(index, merges.value_or(true));
}

XFANode addInstance(Manager& manager, std::optional<bool> merges)
{
    // The count itself is a valid index for an insertion and means behind the last row.
    return insertInstance(manager, static_cast<std::int32_t>(manager.getCount()), merges);
}

}

void XFAInstance::leaveManager()
{
    // Both members are cleared before the manager hears of it. It then renumbers only the rows
    // that are left.
    if (manager_)
        std::exchange(manager_, nullptr)->forgetInstance(std::exchange(place_, 0));
}

XFAFormInstanceManagerImpl::~XFAFormInstanceManagerImpl()
{
    // Rows can outlive their manager, and would keep a dangling pointer to it if this were left
    // out.
    forgetInstances();
}

void XFAFormInstanceManagerImpl::forgetInstances()
{
    // The list is emptied first, so nobody finds a row in it whose link is already cut.
    for (XFANodeImpl* node : std::exchange(instances_, {})) {
        XFAInstance::of(node)->manager_ = nullptr;
        XFAInstance::of(node)->place_ = 0;
    }
}

void XFAFormInstanceManagerImpl::setTemplate(XFAProtoableNodeImpl& design, bool isScoped)
{
    template_ = &design;
    isScoped_ = isScoped;
    // A design called Row gets a manager called _Row, which is the name scripts use to reach it.
    setNameQuiet(InternAtom(std::string("_").append(design.getName().view())));
    // Without an "occur" in the design, the manager takes over none, and getMin and getMax read
    // what getElement supplies.
    if (auto* occur = castObject<XFAProtoableNodeImpl>(design.peekElement(XFATag::occur)))
        occur->instantiate(*this, XFAProtoMode::shared);
}

std::int32_t XFAFormInstanceManagerImpl::getMin()
{
    return getElement(XFATag::occur)->getInteger(XFATag::min);
}

// A negative value means no upper limit, so callers test for max >= 0 before they compare.
std::int32_t XFAFormInstanceManagerImpl::getMax()
{
    return getElement(XFATag::occur)->getInteger(XFATag::max);
}

bool XFAFormInstanceManagerImpl::areInstancesOpen()
{
    // Searching every row is costly, so a positive answer is kept with the closing count it was
    // found at. As long as that count stays the same, the rows aren't searched again. A negative
    // answer isn't kept.
    if (isAnyClosed() && foundOpenAt_ != GetXFAClosingCount()
        && !std::ranges::all_of(instances_, &XFANodeImpl::isSubtreeAccessible))
        return false;
    foundOpenAt_ = GetXFAClosingCount();
    return true;
}

void XFAFormInstanceManagerImpl::addExistingInstance(XFANodeImpl& node)
{
    XFAInstance* instance = XFAInstance::of(&node);
    // Nodes that can't be rows are ignored silently and don't appear in the count.
    if (!instance)
        return;
    instance->manager_ = this;
    // The size before the insertion is the place of the new row. Every row's place must equal its
    // position in the list, as leaving and moving rely on it.
    instance->place_ = instances_.size();
    instances_.push_back(&node);
}

void XFAFormInstanceManagerImpl::forgetInstance(std::size_t index)
{
    instances_.erase(instances_.begin() + static_cast<std::ptrdiff_t>(index));
    // The form is being closed. Numbering the others for each that goes would take minutes.
    if (!getParent())
        return forgetInstances();
    // Rows before the gap keep their places; those from it on have moved up by one.
    renumber(index, instances_.size());
}

void XFAFormInstanceManagerImpl::renumber(std::size_t from, std::size_t end)
{
    for (std::size_t place = from; place < end; ++place)
        XFAInstance::of(instances_[place])->place_ = place;
}

void XFAFormInstanceManagerImpl::requireChangeable()
{
    // One that a script has made, or kept across a merge, has nothing to make rows of.
    XFAFormModelImpl* form = XFAFormModelImpl::of(this);
    // Rows are also fixed when the merge doesn't consume data, and while a merge is still building
    // the form.
    if (!form || !template_ || !getParent() || !form->mergeConsumesData()
        || form->merge().isBuilding())
        ThrowEngineError(XFAError::instancesAreFixed);
}

// The limit itself is out of range. An insertion passes the count plus one, so that the place
// behind the last row is allowed.
std::size_t XFAFormInstanceManagerImpl::requireIndex(std::int32_t index, std::size_t limit) const
{
    if (index < 0 || static_cast<std::size_t>(index) >= limit)
        ThrowEngineError(EngineError::indexOutOfRange);
    return static_cast<std::size_t>(index);
}

// Returns zero if the count is allowed, otherwise the reason. With min 1 and max 3, a count of 4
// is too many, 0 is too few and 2 passes. The wide parameter lets any list size be compared
// without wrapping.
std::uint16_t XFAFormInstanceManagerImpl::findPassedLimit(std::int64_t count)
{
    if (const std::int32_t max = getMax(); max >= 0 && count > max)
        return XFAError::tooManyRows;
    return count < 0 || count < getMin() ? XFAError::tooFewRows : 0;
}

// What follows the first so many instances in the parent.
XFANodeImpl* XFAFormInstanceManagerImpl::findNodeAfter(std::size_t count)
{
    // With no rows the manager is the anchor, since its rows follow it in the parent. It also
    // steps in for a last row that has been put under another parent.
    XFANodeImpl* last = count > 0 ? instances_[count - 1] : this;
    return (last->getParent() == getParent() ? last : this)->getNextSibling();
}

void XFAFormInstanceManagerImpl::setInstances(std::int32_t count)
{
    requireChangeable();
    // All refusals come before resize, so a count that isn't allowed leaves every row in place.
    if (const std::uint16_t reason = findPassedLimit(count))
        refuseCount(*this, reason);
    requirePlaces(*this, static_cast<std::size_t>(count));
    // Matters when rows are taken away: going from five to three asks about places 3 and 4.
    requireMovable(*this, static_cast<std::size_t>(count), getCount());
    resize(static_cast<std::size_t>(count), Events::yes);
}

void XFAFormInstanceManagerImpl::restoreCount(std::size_t count)
{
    // Applies only to rows without data of their own. The number of the others follows from the
    // data and isn't forced here.
    if (count != getCount() && template_
        && bindsNothingOfItsOwn(XFAFormModelImpl::require(*this).merge(), *template_))
        setCountWithoutEvents(count);
}

// Unlike setInstances, this skips a count outside the limits without an error, and no scripts are
// told of the new rows.
void XFAFormInstanceManagerImpl::setCountWithoutEvents(std::size_t count)
{
    if (template_ && XFAFormModelImpl::require(*this).mergeConsumesData()
        && !findPassedLimit(static_cast<std::int64_t>(count)))
        resize(count, Events::no);
}

void XFAFormInstanceManagerImpl::trimInstances()
{
    // Outside a model the limit isn't read at all, and -1 stands for none.
    if (const std::int32_t max = getModel() ? getMax() : -1;
        max >= 0 && getCount() > static_cast<std::size_t>(max))
        resize(static_cast<std::size_t>(max), Events::no);
}

void XFAFormInstanceManagerImpl::keepEmpty()
{
    // With no rows left to be saved, the manager itself has to show that the emptiness was
    // intended.
    makeNonDefault();
    auto* data = castObject<XFADataGroupImpl>(FindXFADataAround(getParent()));
    XFANodeImpl* occur = template_ ? template_->peekElement(XFATag::occur) : nullptr;
    if (data && occur && occur->getInteger(XFATag::initial) > 0) // others stay empty anyway
        data->lacksNoRows = true;
}

void XFAFormInstanceManagerImpl::resize(std::size_t count, Events events)
{
    const XFAFormModel form = &XFAFormModelImpl::require(*this);
    // Scripts of the new rows may drop the last other reference to this manager while the loop is
    // running.
    const XFANode held(this);
    const XFAFormMerge::Operation operation(form->merge());
    const std::size_t former = getCount();
    // Each is tried once: new ones may remove themselves.
    for (std::size_t tried = former; tried < count && getCount() < count && getModel(); ++tried) {
        // The script that has asked for them is to end, and what there is by now may be too much to
        // be laid out.
        if (events == Events::yes && os::EvaluationTime::isUp()) {
            // Going back to the former count makes the loop below take out what was added so far.
            // If two rows were to become 1000 and time runs out at 400, two remain.
            count = former;
            break;
        }
        addInstanceAt(getCount(), true, events);
    }
    // Taking rows from the end spares renumbering. The places of those that stay don't change, so
    // no indexChange is fired for them here.
    while (getCount() > count && getModel())
        takeOut(getCount() - 1);
    noteChange();
}

XFANode XFAFormInstanceManagerImpl::insertInstance(std::int32_t index, bool merges)
{
    requireChangeable();
    // The index is checked before the upper limit, so a wrong index is reported as such even when
    // the manager is full.
    const std::size_t place = requireIndex(index, getCount() + 1);
    if (const std::int32_t max = getMax(); max >= 0 && getCount() >= static_cast<std::size_t>(max))
        refuseCount(*this, XFAError::tooManyRows);
    requirePlaces(*this, getCount() + 1);
    requireMovable(*this, place, getCount());
    const XFANode held(this);
    const XFANode instance = addInstanceAt(place, merges, Events::yes);
    noteChange();
    return instance;
}

XFANode XFAFormInstanceManagerImpl::addInstanceAt(std::size_t index, bool merges, Events events)
{
    requireChangeable();
    // The initialize script of a new row may not add another to the same manager, which could go
    // on without end.
    if (isInitializing_)
        ThrowXFAError(XFAError::instanceBeingAdded, {template_->getName().view()});
    const XFAFormModel form = &XFAFormModelImpl::require(*this);
    const XFAFormMerge::Operation operation(form->merge());
    XFANode instance;
    {
        if (listener_)
            listener_->willAddInstance();
        // Runs when the block is left, even by an exception. The listener then gets null, because
        // instance is set only once the row is complete.
        const AtEnd told([&] {
            if (listener_)
                listener_->didAddInstance(instance.get());
        });
        // A new row is always made behind the last one and moved to its index afterwards, so there
        // is one way to build it.
        const XFANode row = form->merge().addRow(*this, findNodeAfter(getCount()), merges);
        row->makeNonDefault();
        instance = row;
    }
    orderUsers(getCount() - 1);
    // A move takes the row's data along; a row that stays last needs its data placed separately.
    if (index + 1 < getCount())
        move(getCount() - 1, index);
    else
        placeLastRowData();
    if (events == Events::no)
        return instance;

    // Taken before any script runs, to tell afterwards whether rows were removed meanwhile.
    const std::size_t count = getCount();
    {
        const Scoped initializing(isInitializing_, true);
        form->events().initializeRow(*instance);
    }
    // A lower count may mean that the new row itself is gone, so the caller gets null rather than
    // a row that may have left the form.
    const bool hasLostAny = getCount() < count;
    // The new row and all behind it have a new index. An insertion at 1 among three rows tells
    // places 1, 2 and 3.
    fireIndexChange(index, getCount());
    return hasLostAny ? nullptr : instance;
}

void XFAFormInstanceManagerImpl::removeInstance(std::int32_t index)
{
    const std::size_t place = requireIndex(index, getCount());
    // With min 1, the last remaining row is refused. The limit is only asked for inside a model;
    // without one, requireChangeable has the say.
    if (getModel() && static_cast<std::int64_t>(getCount()) <= getMin())
        refuseCount(*this, XFAError::tooFewRows);
    requireChangeable();
    requireMovable(*this, place, getCount());
    const XFANode held(this);
    takeOut(place);
    // The row that moved up now stands at this place. After removing the last row the range is
    // empty and nothing fires.
    fireIndexChange(place, getCount());
    noteChange();
}

void XFAFormInstanceManagerImpl::takeOut(std::size_t index)
{
    const XFAFormModel form = &XFAFormModelImpl::require(*this);
    // The list holds plain pointers, so this reference keeps the row alive until the listener has
    // been told.
    const XFANode instance = instances_[index];
    {
        if (listener_)
            listener_->willRemoveInstance(*instance);
        const AtEnd told([&] {
            if (listener_)
                listener_->didRemoveInstance(*instance);
        });
        // Announced while the row is still in the form with its data and its place.
        if (XFAAppModelImpl* appModel = getAppModel())
            appModel->announceRemoval(*instance);
        unbindInstanceData(*instance, hasCompatibilityFlag(XFACompatibilityFlag::v27Scripting));
        // Leaving comes first, so the list no longer has the row when the tree changes, and a row
        // that has already lost its parent is dropped from it too.
        XFAInstance::of(instance.get())->leaveManager();
        if (instance->getParent())
            instance->remove();
    }
    form->detachNode(*instance);
    // Comes last, when the removed row's bindings are released and it is out of the form.
    form->merge().rebindLostGlobals();
}

void XFAFormInstanceManagerImpl::moveInstance(std::int32_t fromIndex, std::int32_t toIndex)
{
    requireChangeable();
    // Equal indexes return before the range check, so even moving 9 to 9 among two rows does
    // nothing.
    if (fromIndex == toIndex)
        return;
    const std::size_t from = requireIndex(fromIndex, getCount());
    const std::size_t to = requireIndex(toIndex, getCount());
    // A limit of 0 or 1 leaves no second row to change places with.
    if (const std::int32_t max = getMax(); max == 0 || max == 1)
        refuseCount(*this, XFAError::tooManyRows);
    requireMovable(*this, std::min(from, to), std::max(from, to) + 1);
    const XFANode held(this);
    move(from, to);
    // Moving from 0 to 3 tells just places 0 and 3 under this flag, and otherwise all four rows,
    // since those between have shifted as well.
    if (hasCompatibilityFlag(XFACompatibilityFlag::v27Scripting)) {
        fireIndexChange(from, from + 1);
        fireIndexChange(to, to + 1);
    } else
        fireIndexChange(std::min(from, to), std::max(from, to) + 1);
    noteChange();
}

void XFAFormInstanceManagerImpl::move(std::size_t from, std::size_t to)
{
    const XFANode instance = instances_[from];
    {
        if (listener_)
            listener_->willMoveInstance(*instance);
        const AtEnd told([&] {
            if (listener_)
                listener_->didMoveInstance(*instance);
        });
        const auto [low, high] = std::minmax(from, to);
        const auto moved = std::span(instances_).subspan(low, high - low + 1);
        // The row goes to its new place and those between close up. In A B C D, moving 1 to 3
        // gives A C D B, and moving 3 to 1 gives A D B C.
        std::rotate(moved.begin(), from < to ? moved.begin() + 1 : moved.end() - 1, moved.end());
        renumber(low, high + 1);
        // Relies on the list being in its new order: the row now before this one tells where it
        // belongs in the tree.
        placeBefore(*instance, *getParent(), findNodeAfter(to));
    }
    orderUsers(to);
    // Comes after the listener was told, and may throw when the rows have already been moved.
    moveInstanceData(from, to);
}

// New data come behind all others of their group, and who gets them expects the order of the form.
void XFAFormInstanceManagerImpl::placeLastRowData()
{
    XFANodeImpl& row = *instances_.back();
    if (getCount() > 1) {
        XFANodeImpl& before = *instances_[getCount() - 2];
        const std::vector<XFANode> neighbours = rowDataOf(before, row);
        // The last data of the row before is where the new data are to follow.
        XFANode last = neighbours.empty() ? nullptr : neighbours.back();
        for (const XFANode& data : rowDataOf(row, before))
            if (last && data->getParent() == last->getParent()) {
                // Each one placed becomes the next anchor, so several keep their order. Data under
                // another parent stay where they were put.
                placeBeside(*data, *last, true);
                last = data;
            }
        return;
    }
    XFADataNodeImpl* data = GetXFABoundData(&row);
    // For an only row, data are moved only if they stand last in their group and have no
    // description.
    if (!data || !data->getParent() || data->getNextSibling() || data->getDescription())
        return;
    // The first later sibling with data in the same group marks the place, and the row's data go
    // right before them.
    for (XFANodeImpl* next = row.getNextSibling(); next; next = next->getNextSibling())
        if (XFANodeImpl* other = GetXFABoundData(next);
            other && other != data && other->getParent() == data->getParent())
            return placeBeside(*data, *other, false);
}

void XFAFormInstanceManagerImpl::moveInstanceData(std::size_t from, std::size_t to)
{
    const XFANode instance = instances_[to];
    const bool isBehind = to > 0;
    // Called after the list has changed, so the row already stands at its new place. At the front
    // the neighbour is the row behind it, which takes at least two rows.
    XFANodeImpl& neighbour = *instances_[isBehind ? to - 1 : 1];
    const std::vector<XFANode> own = rowDataOf(*instance, neighbour);
    std::vector<XFANode> neighbours = rowDataOf(neighbour, *instance);
    // The row before must have at least as many data as this one, and the row behind at most as
    // many. Otherwise some would have no counterpart to be ordered by.
    bool isMatched = (!isBehind || neighbours.size() >= own.size())
        && (to + 1 == getCount() || rowDataOf(*instances_[to + 1], *instance).size() <= own.size());

    // With one each there is no doubt about the pair, so names and tags aren't compared.
    if (own.size() == 1 && neighbours.size() == 1)
        placeBeside(*own.front(), *neighbours.front(), isBehind);
    else {
        // Behind a neighbour, both lists are worked through from their ends. If p1 and p2 share
        // the name of a1 and a2, first a2 and then a1 goes right behind p2, which gives p1, p2,
        // a1, a2.
        if (isBehind)
            std::ranges::reverse(neighbours);
        for (std::size_t i = 0; i < own.size(); ++i) {
            XFANodeImpl& data = *own[isBehind ? own.size() - 1 - i : i];
            const auto partner = std::ranges::find_if(neighbours, [&](const XFANode& other) {
                return other->getName() == data.getName() && other->getTag() == data.getTag();
            });
            if (partner != neighbours.end())
                placeBeside(data, **partner, isBehind);
            else if (isBehind)
                isMatched = false;
        }
    }
    // Thrown only after everything that has a partner was placed, so rows and matched data keep
    // their new places when the caller gets the error.
    if (!isMatched)
        ThrowXFAError(XFAError::cannotMoveData,
            {instance->getClassName().view(), instance->getName().view(), std::to_string(from),
                std::to_string(to)});
}

// The template lists the nodes that were made of each of its own as they stand in the form.
void XFAFormInstanceManagerImpl::orderUsers(std::size_t index)
{
    if (getCount() < 2)
        return;
    const bool isBehind = index > 0;
    std::unordered_map<XFANodeImpl*, XFAProtoableNodeImpl*> neighbours;
    forEachContainer(*instances_[isBehind ? index - 1 : 1], [&](XFAProtoableNodeImpl& user) {
        // Behind the neighbour its last user of each prototype counts, in front of it the first.
        if (XFAProtoableNodeImpl*& neighbour = neighbours[user.getProto()]; isBehind || !neighbour)
            neighbour = &user;
    });
    forEachContainer(*instances_[index], [&](XFAProtoableNodeImpl& user) {
        const auto neighbour = neighbours.find(user.getProto());
        if (neighbour == neighbours.end())
            return;
        const std::size_t from = user.getPlaceAmongUsers();
        const std::size_t before = neighbour->second->getPlaceAmongUsers() + isBehind;
        // Taking a user out moves later ones up by one. From 1 to behind a neighbour at 4, the
        // target 5 becomes 4; from 5 to behind one at 1, it stays 2.
        user.getProto()->moveUser(from, before - (from < before));
        // The next user of the same prototype then goes behind this one. In front of a neighbour,
        // the order comes out right without it.
        if (isBehind)
            neighbour->second = &user;
    });
}

void XFAFormInstanceManagerImpl::fireIndexChange(std::size_t from, std::size_t end)
{
    const XFAFormModel form = XFAFormModelImpl::of(this);
    // Earlier scripts may have removed rows, so the range is cut to what is left.
    end = std::min(end, getCount());
    if (!form || from >= end || !form->events().isHeard(XFAActivityCode::indexChange))
        return;
    const auto changed = std::span(instances_).subspan(from, end - from);
    // Handlers can add, remove or move rows, so the loop runs over its own strong references and
    // skips rows that have left the model meanwhile.
    for (const XFANode& instance : std::vector<XFANode>(changed.begin(), changed.end()))
        if (instance->getModel())
            form->executeEvent("indexChange"_xq, instance.get());
}

// The saved form tells their number by nothing but themselves.
void XFAFormInstanceManagerImpl::noteChange()
{
    if (!getModel())
        return;
    // The first change marks all the rows there are, once. Later ones are marked by addInstanceAt
    // as they are made.
    if (!std::exchange(areAllSaved_, true))
        for (XFANodeImpl* instance : instances_)
            instance->makeNonDefault();
    if (instances_.empty())
        keepEmpty();
    makeNonDefault();
    notifyPeers(0, xqString::getEmpty(), nullptr);
}

const XFAScriptClass& XFAFormInstanceManagerImpl::scriptClass()
{
    using namespace XFAScript;
    constexpr XFASince since{21};
    // Built once, on the first call. The leading colons pick the helpers above, which supply the
    // default for merges, instead of members of the same name. Limits can only be read, while
    // every method that changes rows passes mayChange first.
    static const XFAScriptClass managerClass{"instanceManager", &XFANodeImpl::scriptClass(),
        {
            property<&Manager::getMin>("min", since),
            property<&Manager::getMax>("max", since),
            ofKind(XFAScriptValue::Kind::integer,
                property<&Manager::getCount, assignCount>("count", since,
                    [](XFAObjectImpl& object) {
                        // Assigning count is held to the same check as the methods are.
                        return mayChange(static_cast<Manager&>(object));
                    })),
        },
        {
            method<&Manager::setInstances, mayChange>("setInstances", since),
            method<::addInstance, mayChange>("addInstance", since),
            method<&Manager::removeInstance, mayChange>("removeInstance", since),
            method<&Manager::moveInstance, mayChange>("moveInstance", since),
            method<::insertInstance, mayChange>("insertInstance", since),
        }};
    return managerClass;
}
