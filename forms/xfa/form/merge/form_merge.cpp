/*
 * Builds the form tree from the template and the data, and keeps the two bound as rows are added
 * or data nodes disappear. prepareMerge picks the root subform and the data record, and mergeForm
 * needs both to create the root node, bind it and descend through the children. finishMerge then
 * settles the bindings that were put off. addRow, addInstance and the rebinding methods later
 * reuse the record, globals and scopes which that merge left in the object, until reset drops
 * them. Work that creates or binds nodes runs inside a Building, which bars a second one and
 * clears the match tables at its end.
 */
#include "forms/xfa/form/merge/form_merge.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/locale/picture.h"
#include "forms/xfa/data/description/creation.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/merge/property_bindings.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"
#include "forms/xfa/template/model/template_model.h"

namespace {

// Only subform sets are descended. Subforms inside a set are marked along with it, while subforms
// nested in an ordinary subform keep their flag.
void markLayoutSubforms(XFANodeImpl& node)
{
    if (XFAInstance* instance = XFAInstance::of(&node))
        instance->isMadeByLayout = true;
    if (node.getTag() == XFATag::subformSet)
        for (XFANodeImpl* child : node.children())
            markLayoutSubforms(*child);
}

// Looks at direct children only and takes the first one made from this design, passing over copies
// that markLayoutSubforms has marked. Gives null if there is none.
XFANodeImpl* findRowOf(const XFANodeImpl& design, XFANodeImpl& parent)
{
    for (XFANodeImpl* child : parent.children())
        if (const XFAInstance* instance = XFAInstance::of(child);
            instance && !instance->isMadeByLayout && GetXFATemplateNode(*child) == &design)
            return child;
    return nullptr;
}

// Whether each of its alternatives is of a kind that shows values. Others are passed over.
bool isPicture(const xqString& text)
{
    // Text that cannot be split into alternatives counts as no picture. Each alternative is
    // unescaped before its kind is tested, and a single one of unknown kind makes the whole text
    // fail.
    const auto alternatives = xqPicture::splitAlternatives(text);
    return alternatives && std::ranges::all_of(*alternatives, [](const xqString& alternative) {
        const xqString picture = xqPicture::unescape(alternative);
        return xqPicture::isNum(picture) || xqPicture::isNull(picture) || xqPicture::isZero(picture)
            || xqPicture::isDateTime(picture) || xqPicture::isDate(picture)
            || xqPicture::isTime(picture) || xqPicture::isText(picture)
            || xqPicture::isCompound(picture);
    });
}

// Else the author sees a value without its format, or a break between what he keeps together, and
// not why.
void warnOfDesign(XFAFormModelImpl& form, XFANodeImpl& container, XFANodeImpl& node)
{
    // Walks the whole design below node. container stays the nearest enclosing container, because
    // a keep or picture element lies deep inside it and the warning should give the path of the
    // container. A picture itself is not descended into.
    for (XFANodeImpl* child : node.children()) {
        if (child->getTag() == XFATag::keep)
            for (const XFATag side : {XFATag::intact, XFATag::next, XFATag::previous})
                if (child->getText(side) == "pageArea"_xq)
                    form.addError(MakeXFAError(XFAError::unsupportedValue,
                        {container.getSOMExpression(container.getModel())
                                .append(".keep.")
                                .append(GetXFATagString(side)),
                            "pageArea"},
                        xfaWarning));
        if (child->getTag() != XFATag::picture)
            warnOfDesign(form, child->isContainer() ? *child : container, *child);
        else if (const xqString text = GetXFANodeText(*child); !isPicture(text))
            form.addError(MakeXFAError(XFAError::notApplicable,
                {text, container.getSOMExpression(container.getModel()),
                    "Words and signs in a picture stand in quotes."},
                xfaWarning));
    }
}

}

// Brackets one run of building. It needs record_ to be set, so prepareMerge must have run before,
// and it throws if another run is under way. Groups in unfilled_ count as ordinary data during the
// run and become default again in the destructor, also when an exception ends the run.
class XFAFormMerge::Building {
public:
    explicit Building(XFAFormMerge& merge)
        : merge_(merge)
        , operation_(merge)
    {
        // Only a script in a binding's predicate can bring this about.
        if (merge.isBuilding_ || !merge.record_)
            ThrowEngineError(EngineError::internal);
        merge.isBuilding_ = true;
        // What is unfilled must not be taken for data that has yet to be made.
        std::erase_if(merge.unfilled_, [](const auto& each) { return !each.second->isDefault(); });
        // Runs after the entries whose groups are no longer default have been dropped. Otherwise
        // the destructor would turn groups that have since been filled back into default ones.
        for (const auto& [key, group] : merge.unfilled_)
            group->makeNonDefault(XFADepth::deep);
    }
    ~Building()
    {
        merge_.isBuilding_ = false;
        merge_.forgetMatches();
        // This goes over unfilled_ as it stands at the end, so groups entered during the run are
        // made default too.
        for (const auto& [key, group] : merge_.unfilled_)
            group->makeDefault();
    }

private:
    XFAFormMerge& merge_;
    Operation operation_;
};

void XFAFormMerge::runAsBuilding(const std::function<void()>& work)
{
    // Sets only the flag. Unlike Building it neither refuses a run already under way nor touches
    // unfilled_ or the match tables.
    const Scoped building(isBuilding_, true);
    work();
}

XFAFormMerge::Operation::Operation(XFAFormMerge& merge)
    : merge_(merge)
{
    // Only the outermost operation resets the count. Nested ones go on adding to the same total,
    // so the limit in makeInstance holds for the whole operation and not for each part of it.
    if (merge.operations_++ == 0)
        merge.unaskedContainers_ = 0;
}

bool XFAFormMerge::makeInstance(bool isFirst, const std::function<void()>& make)
{
    // Both counters only have to differ from these copies to show that make took something. The
    // result tells whether any data was taken, while the limit below looks at newly taken data
    // alone.
    const std::uint64_t taken = taken_, newlyTaken = newlyTaken_;
    // The first belongs to the row around it: there are no more of those than the template has.
    if (isFirst)
        make();
    else {
        // The row's containers are counted from zero by createFormNode. If the row took no new
        // data, they are added to the total for the operation: with 40 counted so far, a row of 5
        // containers brings it to 45. A row that did take new data adds nothing, so long data may
        // make many rows, but rows that no data asks for come to an end.
        const Scoped own(rowContainers_, 0);
        make();
        if (newlyTaken_ == newlyTaken
            && (unaskedContainers_ += rowContainers_) > mostUnaskedContainers)
            ThrowXFAError(XFAError::limitReached, {"max"});
    }
    return taken_ != taken;
}

void XFAFormMerge::forgetMatches()
{
    // These tables serve a single run. Kept longer, they could name nodes that scripts or later
    // edits have since changed.
    connection_ = {};
    // Clearing would keep the buckets of the first merge, and wipe them for every new row.
    const auto renew = [](auto&... tables) { ((tables = std::decay_t<decltype(tables)>()), ...); };
    renew(records_, pending_, answered_, missingGlobals_, malformed_, comparedRecords_, matched_);
}

void XFAFormMerge::reset()
{
    // The list is emptied before the loop, and the temporary keeps the data nodes alive while
    // their bound marks are taken off. Without this a new merge would find them still marked as
    // bound.
    for (const XFANode& data : std::exchange(consumedAlone_, {}))
        data->setBound(false);
    globals_.clear();
    unfilled_.clear();
    filled_.clear();
    cursors_.clear();
    lent_.clear();
    attributes_.clear();
    scopes_.clear();
    leaders_.reset();
    households_.clear();
    hasFields_.clear();
    record_ = rootDesign_ = nullptr;
    data_ = nullptr;
    isMerged_ = isNumbered_ = false;
}

XFANode XFAFormMerge::findRecord(XFADataModelImpl& data)
{
    // With a data window the record is its first one. Without a window only an encrypted first
    // child of the data root counts as a record, and null makes prepareMerge create one.
    if (data.getDataWindow().isDefined())
        return data.getDataWindow().getRecord(0);
    XFANodeImpl* first = data.getDataRoot() ? data.getDataRoot()->getFirstChild() : nullptr;
    return XFAEncryptedDataImpl::isEncryptedDataNode(first) ? first : nullptr;
}

void XFAFormMerge::makeRecord(XFADataModelImpl& data)
{
    // Three sources are tried in order: the data description, an empty element of the right name
    // already in the data, and a new group. The new group is named after the root subform, or
    // "form" if that has no name.
    if (auto* description = XFADataNodeImpl::of(data.findDataDescription(rootDesign_->getName())))
        record_ = CreateRecordFromDescription(*description);
    XFANode root = data.getDataRoot();
    if (XFANode empty
        = root && !record_ ? takeEmptyElement(*root, rootDesign_->getName()) : nullptr) {
        // The element already stands in the data, so it must not go through placeRecord. The
        // window is still reset to take account of it.
        record_ = std::move(empty);
        return data.getDataWindow().reset();
    }
    const bool isSaved = record_ || createsData_;
    if (!record_)
        record_ = data.createNode(XFATag::dataGroup, nullptr,
            rootDesign_->getName().isEmpty() ? "form"_xa : rootDesign_->getName(), ""_xa, false);
    // A record made from a description, or made while createsData_ is set, is real data. Any other
    // is marked default, being there only to give the merge something to bind to.
    if (!isSaved)
        record_->makeDefault();
    placeRecord(data);
}

void XFAFormMerge::placeRecord(XFADataModelImpl& data)
{
    XFANode root = data.getDataRoot();
    if (!root) {
        root = data.createNode(
            XFATag::dataGroup, &data, "xfa:data"_xa, GetXFADataNamespace(), false);
        data.setAliasNode(root.get());
    }
    // The record goes in front of whatever the data root already holds. The window is reset only
    // afterwards, so that it sees the new order.
    if (XFANodeImpl* first = root->getFirstChild())
        root->insertChild(*record_, *first);
    else
        root->appendChild(*record_);
    data.getDataWindow().reset();
}

XFANodeImpl& XFAFormMerge::prepareMerge(const XFAMergeOptions& options, bool lacksData)
{
    XFATemplateModelImpl& design = *form_.getTemplateModel();
    data_ = form_.getDataModel();
    createsData_ = options.createsData;
    const XFANode record = findRecord(*data_);
    // The first subform is the fallback. If a record exists, the first subform of the same name
    // replaces it: for subforms "a" and "b" and a record "b", the merge starts from "b".
    rootDesign_ = design.getChildByTag(XFATag::subform, 0);
    if (!rootDesign_)
        ThrowEngineError(XFAError::nothingToMerge);
    for (XFANodeImpl* child : design.children()) {
        if (record && child->getTag() == XFATag::subform && child->getName() == record->getName()) {
            rootDesign_ = child;
            break;
        }
    }
    isInteractiveProfile_
        = design.getEnum<XFABaseProfile>(XFATag::baseProfile) == XFABaseProfile::interactiveForms;
    consumesData_
        = rootDesign_->getEnum<XFAMergeMode>(XFATag::mergeMode) == XFAMergeMode::consumeData;
    isScoped_ = hasDescription_ = data_->findDataDescription(rootDesign_->getName());
    // Taken from the record that was found, before makeRecord can fill record_. Afterwards a made
    // record could not be told from a real one.
    isEmptyMerge_ = lacksData || !record;
    record_ = record;
    // makeRecord reads rootDesign_ and createsData_, so both must be set by now.
    if (!record_)
        makeRecord(*data_);
    connection_ = options.connection;
    return *rootDesign_;
}

XFANodeImpl& XFAFormMerge::mergeForm()
{
    const Building building(*this);
    // Without a connection name, or without a matching child under connectionData, scope stays
    // null and the merge uses the record alone.
    XFANodeImpl* answers
        = connection_.isEmpty() ? nullptr : data_->getChildByName("connectionData"_xa);
    XFANodeImpl* scope = answers ? answers->getChildByName(InternAtom(connection_)) : nullptr;

    // What the merge makes itself has no number then, and so can't ask for rows without end.
    if (std::uint64_t number = 1; !consumesData_)
        for (XFANodeImpl* child : data_->children())
            if (XFADataNodeImpl* data = XFADataNodeImpl::of(child))
                number = data->assignDocumentOrder(number);

    warnOfDesign(form_, *rootDesign_, *rootDesign_);
    XFANodeImpl& root = *createFormNode(*rootDesign_, {&form_});
    bindFormNode(root, *record_, Takes::dataValue);
    // When there is no data to consume, the children are made straight from the template, without
    // a search for matches. In the other merge mode even an empty merge goes through matching.
    if (isEmptyMerge_ && consumesData_)
        instantiateChildren(*rootDesign_, root, scope);
    else
        mergeChildren(*rootDesign_, root, {record_.get(), scope});
    finishMerge(root, nullptr, true);
    // Set last, so a merge that throws does not leave the form marked as merged.
    isMerged_ = true;
    return root;
}

void XFAFormMerge::finishMerge(XFANodeImpl& node, XFANodeImpl* dataParent, bool includesNode)
{
    connection_ = {};
    // New data for once bindings is completed only if data is consumed, may be created and has no
    // description. Without includesNode only the children are handled, since the caller has left
    // the node itself unbound. The children are walked as a snapshot because binding can alter the
    // tree.
    if (consumesData_ && createsData_ && !hasDescription_ && includesNode)
        completeOnceBindings(node, dataParent);
    else if (consumesData_ && createsData_ && !hasDescription_)
        for (const XFANode& child : node.children().snapshot())
            completeOnceBindings(*child, dataParent);
    // Comes after the once bindings, so the data made for those is already in place when the
    // delayed nodes look for data around them.
    if (consumesData_)
        completePendingBindings();
}

void XFAFormMerge::completePendingBindings()
{
    const Scoped scoped(isScoped_, true);
    // The list is swapped out first, so anything queued while binding goes to a fresh list and
    // cannot disturb this loop. Nodes that gained a binding in the meantime, or whose parent is
    // bound as a whole, are left alone.
    for (const XFANode& node : std::exchange(pending_, {})) {
        XFANodeImpl* ancestor = node->getParent();
        if ((ancestor && IsBoundAsWhole(*ancestor)) || XFADataBinding::of(node.get())->hasBinding())
            continue;
        // New data goes below the data of the nearest bound ancestor, or below the record if no
        // ancestor has any.
        XFANodeImpl* scope = FindXFADataAround(ancestor);
        bindNewData(*node, scope ? scope : record_.get(), getBindMatch(*node));
    }
}

// A reference that names one element gives it to all rows, and only the first is there when the
// form is opened again.
void XFAFormMerge::warnOfSharedData(XFANodeImpl& row)
{
    XFADataNodeImpl* data = GetXFABoundData(&row);
    XFANodeImpl* first = data && !data->formNodes.empty() ? data->formNodes.front() : nullptr;
    const XFAInstance* instance = XFAInstance::of(first);
    // Warns only when an earlier row of the same instance manager is already bound to this data.
    // Sharing between different managers is not reported.
    if (first != &row && instance && instance->getManager() == XFAInstance::of(&row)->getManager())
        form_.addError(MakeXFAError(XFAError::notApplicable,
            {GetBindRef(row, {}).text, row.getSOMExpression(&form_),
                MakeXFAError(XFAError::alreadyExists, {data->getName().view()}).getMessageText()},
            xfaWarning));
}

std::vector<XFAFormMerge::Home> XFAFormMerge::homesAround(XFANodeImpl& container)
{
    std::vector<Home> homes;
    // Collected from the inside out and then reversed, so the outermost home comes first.
    // Containers without bound data are left out: if only the root and a row two levels down are
    // bound, the list has two entries.
    for (XFANodeImpl* node = &container; node; node = node->getParent())
        if (XFANodeImpl* data = GetXFABoundData(node))
            homes.push_back({GetXFATemplateNode(*node), data});
    std::ranges::reverse(homes);
    return homes;
}

std::vector<XFANode> XFAFormMerge::findByCondition(XFANodeImpl& row)
{
    const xqString reference = GetBindRef(row, {}).text;
    // The search starts from the data around the row's parent, not from the row's own data,
    // because the condition chooses among the row's siblings. Without a data reference that holds
    // a condition the result is empty.
    const XFANode around = FindXFADataAround(row.getParent());
    if (!around || getBindMatch(row) != XFAMatch::dataRef
        || FindCondition(reference.view()) == std::string_view::npos)
        return {};
    return ResolveBindingData(*around, reference);
}

XFANode XFAFormMerge::addRow(XFAFormInstanceManagerImpl& manager, XFANodeImpl* before, bool merges)
{
    XFANodeImpl& design = *manager.getTemplate();
    const Place place{manager.getParent(), &manager, before};
    const XFANode data = FindXFADataAround(place.parent);
    // Remembered so that the handler below can tell whether the failure came before or after a row
    // joined the manager.
    const std::size_t count = manager.getCount();
    try {
        const Building building(*this);
        const Scoped scoped(isScoped_, manager.isScoped());
        const Scoped homes(homes_, homesAround(*place.parent));
        // Passing false makes even the manager's first row count towards the limit on rows that
        // take no data.
        makeInstance(false, [&] {
            // Without merging, the empty noRecord_ stands in for the matches. Otherwise the next
            // candidate fills the row. If there is none, a global or data reference row is made
            // plain from the template, and the remaining kinds get their own group below.
            MatchRecord& record = merges ? getMatchRecord(design, {data.get()}) : noRecord_;
            if (XFANodeImpl* candidate = nextMatchCandidate(record, For::instance))
                mergeBoundRow(record, *candidate, place, {data.get()});
            else if (!merges || record.match == XFAMatch::global
                || record.match == XFAMatch::dataRef)
                instantiateTemplate(design, place, nullptr);
            else {
                // Its references start in a group of its own, and not among what stands around it.
                const XFANode row = createFormNode(design, place);
                if (record.match == XFAMatch::onceUnconsumed
                    || (record.match == XFAMatch::once && createsData_)) {
                    // bindNewData may raise newlyTaken_, but data made for the row is not data
                    // that asked for it. Putting the old number back lets makeInstance still count
                    // the row: 7 before stays 7 after.
                    const std::uint64_t taken = newlyTaken_;
                    bindNewData(*row, data.get(), record.match);
                    newlyTaken_ = taken; // it was made
                }
                XFANodeImpl* own = GetXFABoundData(row.get());
                mergeChildren(design, *row, {own ? own : data.get()});
            }
        });
        finishMerge(*manager.getInstances().back(), data.get(), true);
    } catch (...) {
        // What was typed into half a row would reach no data.
        if (const XFANode half
            = manager.getCount() > count ? manager.getInstances().back() : nullptr) {
            // The run has already ended here, as its guards belong to the try block. half holds a
            // reference, so the node outlives its removal from the tree until it has been detached
            // from the form.
            half->remove();
            form_.detachNode(*half);
        }
        throw;
    }
    // The manager's last instance is taken as the new row, also where before puts it ahead of
    // others in the tree. The steps from here on run after the Building has ended.
    const XFANode row = manager.getInstances().back();
    warnOfSharedData(*row);
    ApplyConnectionBindings(*row, {}, XFADepth::deep);
    return row;
}

XFANode XFAFormMerge::addInstance(
    XFANodeImpl& design, XFANodeImpl* parent, bool mergesChildren, Repeated repeated)
{
    XFANode node;
    {
        const Building building(*this);
        // Without a parent the instance stands outside the form, so no data is created on its
        // behalf.
        const Scoped creates(createsData_, createsData_ && parent);
        const Scoped adds(isAddingInstance_, true);
        // Not queued as pending, and finishMerge below is told to leave it out: this node stays
        // unbound while its children may be bound.
        node = createFormNode(design, {parent}, Pending::no);
        // Leaves before the children, the saved state and the connection bindings are dealt with.
        // The caller gets the bare node.
        if (!mergesChildren)
            return node;
        XFANodeImpl* around = FindXFADataAround(parent);
        const XFANode data = around ? around : data_.get();
        if (isEmptyMerge_ && consumesData_)
            instantiateChildren(design, *node, nullptr);
        else
            mergeChildren(design, *node, {data.get()});
        if (repeated == Repeated::yes) {
            // Marking must come first. findRowOf skips marked nodes, so it finds the row already
            // shown and not the copy just made, whose values would otherwise be repeated onto
            // itself.
            markLayoutSubforms(*node);
            if (XFANodeImpl* shown = parent ? findRowOf(design, *parent) : nullptr)
                repeatValues(*shown, *node);
        }
        finishMerge(*node, data.get(), false);
    }
    form_.state().restoreInstance(*node);
    ApplyConnectionBindings(*node, {}, XFADepth::deep);
    return node;
}

void XFAFormMerge::rebindLostGlobals()
{
    // Nodes are gathered before anything is bound, since binding changes the lists being walked
    // here. Only global data that no longer lies below the data model counts, and subforms are
    // left out.
    std::vector<XFANode> nodes;
    for (const auto& [name, global] : globals_)
        if (const XFADataNodeImpl* data = XFADataNodeImpl::of(global.data.get());
            data && !global.standsNowhere && !data_->isAncestorOf(*data))
            for (XFANodeImpl* node : data->formNodes)
                if (node->getTag() != XFATag::subform && getBindMatch(*node) == XFAMatch::global)
                    nodes.emplace_back(node);
    if (nodes.empty())
        return;
    // Begun only when there is something to bind, so a call that finds nothing leaves the match
    // tables as they are.
    const Building building(*this);
    for (const XFANode& node : nodes)
        if (const XFANode data = createGlobalData(*node))
            bindFormNode(*node, *data, Takes::formValue);
}

void XFAFormMerge::rebindLostValues()
{
    XFANodeImpl* const root = form_.getFormRoot();
    if (!root || !record_ || !data_ || !createsData_)
        return;
    const Building building(*this);
    // The record itself may be gone, with the group or the packet around it.
    data_ = GetXFADataModel(*form_.getAppModel(), XFADataModelCreation::inApplicationDocument);
    if (XFANodeImpl* const all = data_->getDataRoot(); !all || !all->isAncestorOf(*record_))
        placeRecord(*data_);
    // The children can be bound only now that the record lies below a data root again.
    for (const XFANode& child : root->children().snapshot())
        rebindLostValues(*child, record_.get());
}

XFANode XFAFormMerge::createFormNode(XFANodeImpl& design, Place place, Pending pending)
{
    const XFATag tag = design.getTag();
    // Checked before anything is created, so a refusal leaves no node behind.
    if (tag == XFATag::field && !form_.getTemplateModel()->checkGlobalBinding(design))
        ThrowXFAError(XFAError::globalBindingExpected, {design.getName().view()});
    // It is named before it is put between others, or the parent's index of names would be spoilt.
    XFANodeImpl* parent = place.before ? nullptr : place.parent;
    XFANode made;
    if (IsMultiSelectField(design)) {
        const xqNode xml = form_.createXMLNode(form_.getNS(), design.getClassName(), parent);
        made = makeRef<XFAFormChoiceListFieldImpl>(XFANodeInit{parent, &form_, xml.get(), tag});
        if (!design.getName().isEmpty())
            made->setNameQuiet(design.getName());
    } else
        made = form_.createNode(tag, parent, design.getName(), ""_xa, false);
    auto* node = castObject<XFAProtoableNodeImpl>(made.get());
    auto* proto = castObject<XFAProtoableNodeImpl>(&design);
    if (!node || !proto)
        ThrowEngineError(EngineError::internal);
    // The node was created without a parent and already has its name. The parent's peers are muted
    // during the insertion, which also skips validation.
    if (place.before) {
        const PeerNotificationMute mute(*place.parent);
        place.parent->insertChild(*node, *place.before, XFAValidate::no);
    }
    if (place.manager)
        place.manager->addExistingInstance(*node);

    // Containers other than fields are linked to their template node through setProtoLink. Fields
    // and everything that is no container go through setProto.
    if (design.isContainer() && tag != XFATag::field)
        node->setProtoLink(*proto);
    else
        node->setProto(*proto);
    if (&design == rootDesign_.get() && !form_.settings.rootLocale.isEmpty())
        node->setText(form_.settings.rootLocale, XFATag::locale);
    // Comes after the name, prototype and locale are set, so that these do not make the new node
    // look changed by a user.
    node->makeDefault();

    // Adds one for a container and nothing for other nodes. makeInstance reads this sum.
    rowContainers_ += design.isContainer();
    if (consumesData_ && pending == Pending::yes && getBindMatch(design) >= XFAMatch::global)
        pending_.push_back(made);
    form_.events().createDispatchers(*node);
    return made;
}

bool XFAFormMerge::repeats(XFANodeImpl& design) const
{
    // Under the interactive profile only subforms directly below the root subform repeat, and
    // subform sets never do.
    if (isInteractiveProfile_)
        return design.getTag() == XFATag::subform && design.getParent() == rootDesign_.get();
    return design.getTag() == XFATag::subform || design.getTag() == XFATag::subformSet;
}

XFAFormInstanceManagerImpl* XFAFormMerge::createInstanceManager(
    XFANodeImpl& design, XFANodeImpl& parent)
{
    // Null means that the design does not repeat or that the parent admits no instance manager.
    // Callers must expect it.
    if (!repeats(design) || !parent.getChildRelation(XFATag::instanceManager))
        return nullptr;
    auto& manager = static_cast<XFAFormInstanceManagerImpl&>(
        *form_.createNode(XFATag::instanceManager, &parent, ""_xa, ""_xa, false));
    // The present scoping is stored with the manager, and addRow takes it up again, so rows added
    // later resolve their bindings as the first ones did.
    manager.setTemplate(static_cast<XFAProtoableNodeImpl&>(design), isScoped_);
    manager.makeDefault();
    return &manager;
}

std::int32_t XFAFormMerge::getOccurValue(XFANodeImpl& design, XFATag attribute) const
{
    // A design that may not repeat yields 1 whatever its occur element says, and so does one
    // without such an element.
    XFANodeImpl* occur = repeats(design) ? design.peekElement(XFATag::occur) : nullptr;
    return occur ? occur->getInteger(attribute) : 1;
}

bool XFAFormMerge::isMergeableChild(XFANodeImpl& design, XFANodeImpl& parent) const
{
    const XFATag tag = design.getTag();
    const XFAChildReln* relation = parent.getChildRelation(tag);
    // The parent must admit any number of such children, which leaves out single properties. Page
    // sets, page areas and prototypes are left out by name, and subform sets under the interactive
    // profile.
    return relation && relation->max == XFAChildReln::unbounded && tag != XFATag::pageSet
        && tag != XFATag::pageArea && tag != XFATag::proto
        && (tag != XFATag::subformSet || !isInteractiveProfile_)
        && design.isKindOf(XFAProtoableNodeImpl::classId);
}

void XFAFormMerge::setScopeRecord(XFANodeImpl& container, XFANodeImpl* data)
{
    // Null removes the entry instead of storing it, so findScopeRecord goes on to the ancestors
    // and does not stop at an empty scope.
    if (data)
        scopes_[&container] = data;
    else
        scopes_.erase(&container);
}

XFANodeImpl* XFAFormMerge::findScopeRecord(XFANodeImpl& container) const
{
    // The nearest entry wins, starting with the container itself. If a table and its outer subform
    // both have one, a cell in the table gets the table's.
    for (const XFANodeImpl* node = &container; node; node = node->getParent())
        if (const auto found = scopes_.find(node); found != scopes_.end())
            return found->second.get();
    return nullptr;
}
