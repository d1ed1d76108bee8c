/*
 * Walks the template, makes the form's nodes and binds them to data on the way. The merge methods
 * look for data, while the instantiate methods make nodes without looking for any but global data.
 * Subforms and sets count their instances with Rows: those that data ask for come first, and
 * fillUp then adds what the occurrence still wants. With consumesData_ those additions are
 * instantiated; without it they are merged and may get new data. The walk keeps isScoped_ and
 * homes_ in step with its depth, so both must be restored when a level is left.
 */
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/words.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/model/template_references.h"

// Counts the instances of one subform or set. Where there may be any number, only data that is
// still free calls for a second, and one that has taken none is the last.
class XFAFormMerge::Rows {
public:
    // Asks for the instance manager at once, before it is known whether any instance follows.
    Rows(XFAFormMerge& merge, XFANodeImpl& design, XFANodeImpl& parent)
        : place{&parent, merge.createInstanceManager(design, parent)}
        , merge_(merge)
        , design_(design)
        , max_(merge.getOccurValue(design, XFATag::max))
    {
    }

    // With a maximum of 3 this holds for counts 0 to 2. A negative maximum sets no limit, and only
    // an instance for which makeInstance returned false ends the rows.
    bool takesMore() const { return max_ < 0 ? !hasEnded_ : count_ < max_; }
    bool needsFreeData() const { return max_ < 0 && count_ > 0; }
    bool isEmpty() const { return count_ == 0; }
    bool hasInitialCount() const
    {
        return count_ >= merge_.getOccurValue(design_, XFATag::initial);
    }
    // As somebody has left them.
    bool stayEmpty() const
    {
        return isEmpty() && place.manager && merge_.form_.state().wasEmptied(*place.manager);
    }
    void add(const std::function<void()>& make)
    {
        // The count goes up before the instance is made, and makeInstance is told whether it is
        // the first.
        hasEnded_ = !merge_.makeInstance(count_++ == 0, make);
    }
    // Up to "min", or to "initial" when no data has asked for any.
    void fillUp(const std::function<void()>& make)
    {
        // With "initial" 3 and "min" 1, no rows from data lead to three, but one row from data is
        // enough and nothing is added.
        const std::int32_t wanted
            = max_ == 0 ? 0 : merge_.getOccurValue(design_, count_ ? XFATag::min : XFATag::initial);
        if (isEmpty() && wanted > 0 && place.manager
            && merge_.form_.state().leaveEmpty(*place.manager))
            return;
        // Goes by the count alone, as an instance that takes no data must not end the rows short
        // of the number wanted.
        while (count_ < wanted)
            add(make);
    }

    const Place place;

private:
    XFAFormMerge& merge_;
    XFANodeImpl& design_;
    const std::int32_t max_;
    std::int64_t count_ = 0;
    bool hasEnded_ = false;
};

namespace {

std::vector<XFANodeImpl*> membersOf(XFANodeImpl& set)
{
    std::vector<XFANodeImpl*> members;
    for (XFANodeImpl* child : set.children())
        if (child->getTag() == XFATag::subform || child->getTag() == XFATag::subformSet)
            members.push_back(child);
    return members;
}

XFASubformSetRelation relationOf(XFANodeImpl& design)
{
    // Anything but a set counts as ordered, so that instantiateChildren can ask this of every
    // design.
    return design.getTag() == XFATag::subformSet
        ? design.getEnum<XFASubformSetRelation>(XFATag::relation)
        : XFASubformSetRelation::ordered;
}

void addLeader(XFANodeImpl& design, std::unordered_set<const XFANodeImpl*>& leaders)
{
    // A set brings in its members, down through nested sets. One that is already known is not
    // walked again, however many properties name it.
    if (leaders.insert(&design).second && design.getTag() == XFATag::subformSet)
        for (XFANodeImpl* member : membersOf(design))
            addLeader(*member, leaders);
}

// What the containers name for their page breaks and ends.
void collectLeaders(XFANodeImpl& design, std::unordered_set<const XFANodeImpl*>& leaders)
{
    const auto collect = [&](XFANodeImpl& property) {
        // An attribute may hold several names. Those that lead to no subform are passed over.
        for (const XFATag attribute : {XFATag::leader, XFATag::trailer, XFATag::overflowLeader,
                 XFATag::overflowTrailer, XFATag::bookendLeader, XFATag::bookendTrailer})
            if (property.isValidAttribute(attribute))
                for (const xqString& word : SplitIntoWords(property.getText(attribute)))
                    if (XFANodeImpl* named = ResolveSubformReference(design, word, design))
                        addLeader(*named, leaders);
    };
    for (XFANodeImpl* child : design.children()) {
        if (HasMergedChildren(*child))
            collectLeaders(*child, leaders);
        else if (!child->isContainer())
            try {
                // An error ends the search in this property only, and the loop goes on with the
                // next child.
                collect(*child);
            } catch (const xqExFull&) {
                // The layout tells what is wrong with it.
            }
    }
}

}

bool XFAFormMerge::opensScope(XFANodeImpl& design) const
{
    // Relies on the order of the values of XFAMatch. Once a level is scoped, all those below it
    // are, too.
    return isScoped_ || getBindMatch(design, connection_) >= XFAMatch::global;
}

bool XFAFormMerge::isInsertedByLayout(XFANodeImpl& design)
{
    // The whole template is searched at the first question, and later ones only look into the
    // result.
    if (!leaders_)
        collectLeaders(*rootDesign_, leaders_.emplace());
    return leaders_->contains(&design);
}

void XFAFormMerge::mergeTemplateNode(XFANodeImpl& design, XFANodeImpl& parent, Context context)
{
    switch (design.getTag()) {
    case XFATag::field:
        return mergeField(design, parent, context);
    case XFATag::exclGroup:
        return mergeExclGroup(design, parent, context);
    case XFATag::subform:
        return mergeSubform(design, parent, context);
    case XFATag::subformSet:
        return mergeSubformSet(design, parent, context);
    default:
        // Other kinds have no matching of their own. They get one node, and the context goes on to
        // their children unchanged.
        mergeChildren(design, *createFormNode(design, {&parent}), context);
    }
}

void XFAFormMerge::mergeChildren(XFANodeImpl& design, XFANodeImpl& node, Context context)
{
    // Stands before the check for children, so that a container without any gets its record, too.
    if (node.isContainer() && context.scope)
        setScopeRecord(node, context.scope);
    if (!HasMergedChildren(node))
        return;
    // Both restore the state however this method is left, an exception included. Otherwise the
    // siblings that follow would be merged as if they stood in this node.
    const Scoped scoped(isScoped_, opensScope(design));
    const std::size_t homes = homes_.size();
    const AtEnd leave([&] { homes_.resize(homes); });
    // A node that neither changes the data nor is bound to them adds no home, so nested subforms
    // without data share the one around them.
    if (homes_.empty() || homes_.back().data != context.data
        || GetXFABoundData(&node) == context.data)
        homes_.push_back({&design, context.data});
    for (XFANodeImpl* child : design.children())
        if (isMergeableChild(*child, node))
            mergeTemplateNode(*child, node, context);
}

void XFAFormMerge::mergeField(XFANodeImpl& design, XFANodeImpl& parent, Context context)
{
    const XFANode node = createFormNode(design, {&parent});
    MatchRecord& record = getMatchRecord(design, context);
    if (record.isConnectionScoped)
        return mergeAnswer(*node, record);
    // A match goes first, then an attribute of the surrounding data if the field binds by name.
    // When both are missing, the field gets new data, or stays unbound with consumesData_.
    XFANode data = nextMatchCandidate(record, For::field);
    if (!data && context.data && IsByName(record.match))
        data = findAttributeDataValue(design, *context.data);
    if (data)
        bindFormNode(*node, *data, Takes::dataValue, &record);
    else if (!consumesData_)
        bindNewData(*node, context.data, record.match);
}

// The node stays with the data that it had, whose value holds unless the answer has another.
void XFAFormMerge::mergeAnswer(XFANodeImpl& node, MatchRecord& record)
{
    const XFANode answer = nextMatchCandidate(record, For::field);
    if (answer) {
        XFADataBinding::of(&node)->bindData(answer.get(), {.attaches = false});
        answered_.insert(&node);
        consumeDataNode(*answer, &record);
        setScopeRecord(node, answer.get());
    }
    const XFAMatch match = getBindMatch(node);
    // With an answer, the form's value goes with the node's own data; without one, the value of
    // those data is taken.
    if (const XFANode own = IsByName(match) ? nextOf(record.ordinary, record) : nullptr)
        bindFormNode(node, *own, answer ? Takes::formValue : Takes::dataValue, &record);
    else if (!consumesData_)
        bindNewData(node, record.dataParent.get(), match);
}

void XFAFormMerge::mergeExclGroup(XFANodeImpl& design, XFANodeImpl& parent, Context context)
{
    MatchRecord& record = getMatchRecord(design, context);
    if (record.match == XFAMatch::none)
        return mergeChildren(design, *createFormNode(design, {&parent}), context);
    const XFANode data = nextMatchCandidate(record, For::field);
    // With a group the members find their own data inside it, so the node is bound before they are
    // merged.
    if (data && data->getTag() == XFATag::dataGroup) {
        const XFANode node = createFormNode(design, {&parent});
        bindFormNode(*node, *data, Takes::dataValue, &record);
        dropChildMatchRecords(design);
        return mergeChildren(design, *node, {data.get(), context.scope});
    }
    // Here the data are a single value or missing. The members are made first, so that they are in
    // place when the value is bound to the group.
    XFANodeImpl& node = instantiateTemplate(design, {&parent}, context.scope);
    if (record.isConnectionScoped)
        mergeAnswer(node, record);
    else if (data)
        bindFormNode(node, *data, Takes::dataValue, &record);
    else if (!consumesData_)
        bindNewData(node, context.data, record.match);
}

void XFAFormMerge::mergeBoundRow(
    MatchRecord& record, XFANodeImpl& candidate, Place place, Context context)
{
    const XFANode data = OpenEmptyElement(candidate);
    // Opening an empty element can give another node. The record must then hold that one instead
    // of the candidate.
    if (data != &candidate && !record.first.list.empty() && record.first.list.back() == &candidate)
        record.first.list.back() = data;
    XFANodeImpl& design = *record.design;
    // All at once, as each change among many makes their parent look through them anew.
    if (consumesData_ && data != &candidate && getOccurValue(design, XFATag::max) < 0)
        for (XFANode next = data->getNextSibling(); next; next = next->getNextSibling())
            if (next->getName() == data->getName())
                next = OpenEmptyElement(*next);
    const XFANode node = createFormNode(design, place);
    // The children of this row must search its own data and not go on with what was matched for
    // the row before.
    dropChildMatchRecords(design);
    if (!record.isConnectionScoped) {
        bindFormNode(*node, *data, Takes::dataValue, &record);
        return mergeChildren(design, *node, {data.get(), context.scope});
    }
    // The row takes the answer as the scope for its children and the next of its ordinary data as
    // their context. It is bound to the latter only after the children are merged, with the form's
    // value.
    consumeDataNode(*data, &record);
    const XFANode own = nextOf(record.ordinary, record);
    mergeChildren(design, *node, {own ? own.get() : context.data, data.get()});
    if (own)
        bindFormNode(*node, *own, Takes::formValue, &record);
}

void XFAFormMerge::mergeSubform(XFANodeImpl& design, XFANodeImpl& parent, Context context)
{
    Rows rows(*this, design, parent);
    // A maximum of 0 ends here, with the instance manager as the only trace.
    if (!rows.takesMore())
        return;
    MatchRecord& record = getMatchRecord(design, context);
    while (rows.takesMore()) {
        XFANodeImpl* data = nextMatchCandidate(record, For::instance);
        // Without a maximum, the first row may share data that are bound already, but any later
        // one needs free data. Data from outside the context don't refill rows that somebody has
        // emptied.
        if (!data || (rows.needsFreeData() && data->isBound())
            || (IsByName(record.match) && data->getParent() != context.data && rows.stayEmpty()))
            break;
        rows.add([&] { mergeBoundRow(record, *data, rows.place, context); });
    }
    // A service gives all rows, and those before must not come back when the form is opened again.
    if (record.isConnectionScoped && IsByName(getBindMatch(design))
        && !design.getSibling(1, XFABy::name))
        while (const XFANode left = nextOf(record.ordinary, record)) {
            // The record's list must not keep a node that is about to leave the data.
            if (!record.ordinary.list.empty())
                record.ordinary.list.pop_back();
            left->remove();
        }
    // Beside rows with groups of their own, such data belong to what follows them. Where the layout
    // repeats a row, they are what its repetitions have left.
    const bool isTable = IsByName(record.match) && getOccurValue(design, XFATag::max) != 1;
    const bool isGroup = !isTable && isGroupOfItsOwn(record, context);
    // Nothing has matched the subform itself, but data for something inside it can still call for
    // an instance. A named subform gets this only with consumesData_ and while it has no rows.
    if (record.match == XFAMatch::none || (consumesData_ && rows.isEmpty()))
        while (rows.takesMore()
            && hasDataBelow(design, context, record.match,
                {.onlyFree = isTable || rows.needsFreeData(),
                    .ignoresRepeats = isTable,
                    .ignoresReferences = isGroup})
            && !rows.stayEmpty() && !(rows.hasInitialCount() && isInsertedByLayout(design)))
            rows.add([&] {
                const XFANode node = createFormNode(design, rows.place);
                if (isGroup)
                    bindNewData(*node, context.data, record.match);
                // The children look into the new data if there are any, and otherwise into those
                // around the subform.
                XFANodeImpl* own = isGroup ? GetXFABoundData(node.get()) : nullptr;
                mergeChildren(design, *node, {own ? own : context.data, context.scope});
            });

    rows.fillUp([&] {
        if (consumesData_) {
            instantiateTemplate(design, rows.place, context.scope);
            return;
        }
        const XFANode node = createFormNode(design, rows.place);
        if (record.match == XFAMatch::none)
            return mergeChildren(design, *node, context);
        // Data that are found by association are not made anew under the subform's name.
        if (!record.isFoundByAssociation)
            bindNewData(*node, context.data, record.match);
        const XFADataBinding& binding = *XFADataBinding::of(node.get());
        // Where the binding is encrypted, that node goes down in place of the data, and the
        // children don't fall back on the surrounding ones.
        XFANodeImpl* data = binding.getBoundData();
        mergeChildren(design, *node, {data ? data : binding.getEncryptedBinding(), context.scope});
    });
}

void XFAFormMerge::mergeSubformSet(XFANodeImpl& design, XFANodeImpl& parent, Context context)
{
    // Without consumesData_ a set opens a scope for everything in it.
    const Scoped scoped(isScoped_, isScoped_ || !consumesData_);
    Rows rows(*this, design, parent);
    const XFASubformSetRelation relation = relationOf(design);
    const bool isOrdered = relation == XFASubformSetRelation::ordered;
    const std::vector<XFANodeImpl*> members = membersOf(design);
    const auto mergeWhole
        = [&] { mergeChildren(design, *createFormNode(design, rows.place), context); };

    // A set that the layout inserts by itself, as a leader or trailer, takes no more instances
    // from data once it has its initial count.
    const auto takesData = [&] {
        return rows.takesMore() && !(rows.hasInitialCount() && isInsertedByLayout(design));
    };
    // An ordered set comes as a whole: data for any part of it bring all its members in the
    // template's order.
    while (isOrdered && takesData()
        && hasDataBelow(design, context, XFAMatch::none, {rows.needsFreeData()})
        && !rows.stayEmpty())
        rows.add(mergeWhole);
    while (!isOrdered && takesData()) {
        // Otherwise the data that come first decide. For a choice the member picked is the only
        // one in the instance; for other relations the rest follow it.
        XFANodeImpl* first = pickNextSetMember(members, context, rows.needsFreeData());
        if (!first || rows.stayEmpty())
            break;
        rows.add([&] {
            mergeSetMembers(
                relation == XFASubformSetRelation::choice ? std::vector{first} : members, first,
                *createFormNode(design, rows.place), context);
        });
    }
    // When no data decide, an unordered set or a choice is merged with its first member alone.
    rows.fillUp([&] {
        if (consumesData_)
            instantiateTemplate(design, rows.place, context.scope);
        else if (isOrdered || members.empty())
            mergeWhole();
        else
            mergeTemplateNode(*members.front(), *createFormNode(design, rows.place), context);
    });
}

// In the order of their data, and then those that have none.
void XFAFormMerge::mergeSetMembers(
    std::vector<XFANodeImpl*> members, XFANodeImpl* next, XFANodeImpl& set, Context context)
{
    // Each member leaves the list once it is merged, which ends the loop. If C has data at 4, A at
    // 7 and B none, the order becomes C, A, B.
    for (; next; next = pickNextSetMember(members, context, false)) {
        mergeTemplateNode(*next, set, context);
        std::erase(members, next);
    }
    for (XFANodeImpl* member : members) {
        // With consumesData_ a member without data gets only its minimum, which may be no rows at
        // all.
        if (consumesData_)
            instantiateRows(*member, {&set, createInstanceManager(*member, set)},
                getOccurValue(*member, XFATag::min), context.scope);
        else
            mergeTemplateNode(*member, set, context);
    }
}

XFANodeImpl* XFAFormMerge::pickNextSetMember(
    std::span<XFANodeImpl* const> members, Context context, bool onlyFree)
{
    // The numbering is done once for each merge object, when a record is there. It starts at 1,
    // since an order of 0 means that a member has no data.
    if (XFADataNodeImpl* record = XFADataNodeImpl::of(record_.get());
        record && !std::exchange(isNumbered_, true))
        record->assignDocumentOrder(1);
    XFANodeImpl* picked = nullptr;
    std::uint64_t lowest = 0;
    for (XFANodeImpl* member : members) {
        std::uint64_t order = 0;
        hasDataFor(*member, context, {onlyFree, &order});
        // Equal orders leave the earlier member in place.
        if (order != 0 && (!picked || order < lowest)) {
            picked = member;
            lowest = order;
        }
    }
    return picked;
}

XFANodeImpl& XFAFormMerge::instantiateTemplate(XFANodeImpl& design, Place place, XFANodeImpl* scope)
{
    // Looked up before the node is made, and only with consumesData_, as global data can be shared
    // by many nodes.
    const XFANode global = consumesData_ && getBindMatch(design) == XFAMatch::global
        ? findGlobalData(design)
        : nullptr;
    const XFANode node = createFormNode(design, place);
    // With global data the children are merged and look for data in turn. A choice group whose
    // data are a single value is left out here, since its members have nothing to find in that.
    if (global && (design.getTag() != XFATag::exclGroup || global->getTag() != XFATag::dataValue)) {
        bindFormNode(*node, *global, Takes::dataValue);
        mergeChildren(design, *node, {global.get(), scope});
        return *node;
    }
    instantiateChildren(design, *node, scope);
    // Only such a choice group gets here with data, and its members already exist when the value
    // is bound.
    if (global)
        bindFormNode(*node, *global, Takes::dataValue);
    return *node;
}

void XFAFormMerge::instantiateChildren(XFANodeImpl& design, XFANodeImpl& node, XFANodeImpl* scope)
{
    if (!HasMergedChildren(node))
        return;
    // Of a choice only the first container is made; children of other kinds before it are made as
    // well.
    const bool isChoice = relationOf(design) == XFASubformSetRelation::choice;
    const Scoped scoped(isScoped_, opensScope(design));
    for (XFANodeImpl* child : design.children()) {
        if (!isMergeableChild(*child, node))
            continue;
        // Each child starts with its "initial" count, as no data are there to ask for more or
        // fewer.
        instantiateRows(*child, {&node, createInstanceManager(*child, node)},
            getOccurValue(*child, XFATag::initial), scope);
        if (isChoice && child->isContainer())
            break;
    }
}

void XFAFormMerge::instantiateRows(
    XFANodeImpl& design, Place place, std::int32_t count, XFANodeImpl* scope)
{
    // The form's state can keep rows away that somebody has removed, but only where a manager
    // stands for them.
    if (count > 0 && place.manager && form_.state().leaveEmpty(*place.manager))
        return;
    // Every instance up to the count is made. Unlike in Rows, the result of makeInstance doesn't
    // end the loop.
    for (std::int32_t i = 0; i < count; ++i)
        makeInstance(i == 0, [&] { instantiateTemplate(design, place, scope); });
}
