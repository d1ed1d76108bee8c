/*
 * Answers which data a container of the template gets next. getMatchRecord keeps one record per
 * template node with its candidates for the current parent and scope, nextMatchCandidate looks at
 * the next one, and consumeDataNode takes it away once it is bound. A consuming merge marks data
 * as bound and searches for free children as it goes, with cursors_ and attributes_ to remember
 * how far it came; any other merge lists the candidates beforehand and pops them. Lists are stored
 * in reverse, so the next candidate is at the back. hasDataFor and hasDataBelow ask ahead without
 * binding.
 */
#include "forms/engine/base/at_end.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/dom/som/steps.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/merge/groups_on_the_way.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"
#include "forms/xfa/template/properties/bindings.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

// A search that has passed fewer isn't worth remembering.
constexpr std::size_t fewNamesakes = 8;
// Above this many children, findAttributeDataValue keeps its progress in attributes_ instead of
// starting over in each call.
constexpr std::size_t fewSiblings = 32;

bool isData(XFANodeImpl* node)
{
    return XFADataNodeImpl::of(node) || XFAEncryptedDataImpl::isEncryptedDataNode(node);
}

// Namesakes in the template take those in the data one each; but a field and a subform never want
// the same. Nothing for one that has no rival.
std::optional<std::size_t> indexAmongRivals(XFANodeImpl& design)
{
    if (!design.getSibling(1, XFABy::name))
        return std::nullopt;
    // Only namesakes of the same sort are counted. For a field, a subform and a field of one name,
    // the second field gets index 1 and the subform nothing, as it is the only one of its sort.
    std::size_t index = 0, count = 0;
    for (const XFATree& namesake : design.getAll(XFABy::name)->snapshot()) {
        if (namesake.get() == &design)
            index = count;
        count += (namesake->getTag() == XFATag::subform) == (design.getTag() == XFATag::subform);
    }
    return count > 1 ? std::optional(index) : std::nullopt;
}

// Where there may be several, an element without content stands for one, whatever those beside it
// hold: once the form is saved, it is a group as they are.
bool isEmptyRow(XFANodeImpl& design, XFANodeImpl& data)
{
    if (!CanBecomeSelection(data))
        return false;
    XFANodeImpl* occur = design.peekElement(XFATag::occur);
    // The index is tested for being there, not for its value, so the first of several rivals, with
    // index 0, counts as well.
    return (occur && occur->getInteger(XFATag::max) != 1) || indexAmongRivals(design);
}

// As a page number, which is another one on each page.
bool isFilledByScripts(XFANodeImpl& design)
{
    return std::ranges::any_of(design.children(), [](XFANodeImpl* child) {
        return child->getTag() == XFATag::calculate || child->getTag() == XFATag::event;
    });
}

bool isShownBy(XFANodeImpl& design, XFANodeImpl& data)
{
    const XFADataNodeImpl* const plain = XFADataNodeImpl::of(&data);
    return plain && std::ranges::any_of(plain->formNodes, [&](XFANodeImpl* node) {
        return GetXFATemplateNode(*node) == &design;
    });
}

// One place in the data has one name, whichever way the author has written it.
xqString withShortcut(const xqString& reference)
{
    // createBindingData tests for "$data." and "$record", so references have to come in this form.
    // "xfa.datasets.data.order.id" becomes "$data.order.id"; the dot at the end of a path keeps
    // names that merely begin alike from matching.
    constexpr std::pair<std::string_view, const char*> roots[] = {{"xfa.datasets.data.", "$data."},
        {"xfa.data.", "$data."}, {"xfa.record.", "$record."}, {"!data.", "$data."}};
    for (const auto& [path, shortcut] : roots)
        if (reference.view().starts_with(path))
            return xqString(shortcut).append(reference.view().substr(path.size()));
    return reference;
}

bool isOtherRecord(XFANodeImpl& data)
{
    auto* group = castObject<XFADataGroupImpl>(&data);
    return group && group->isOtherRecord();
}

// The element for which an attribute of the same name stands back: whoever sends both means the
// element. Null for all other data.
XFANodeImpl* findElementInstead(XFANodeImpl& data)
{
    const auto* attribute = castObject<XFADataValueImpl>(&data);
    XFANodeImpl* parent = attribute && attribute->isMetadata() ? data.getParent() : nullptr;
    if (!parent || parent->getTag() != XFATag::dataGroup)
        return nullptr;
    XFANodeImpl* child;
    for (std::size_t i = 0; (child = parent->getChildByName(data.getName(), i)); ++i)
        if (const auto* value = castObject<XFADataValueImpl>(child); value && !value->isMetadata())
            return child;
    return nullptr;
}

std::vector<XFANode> resolveData(XFANodeImpl& base, const xqString& reference, bool* isAssociation)
{
    std::vector<XFANode> found;
    if (reference.isEmpty())
        return found;
    // Data may well be called "name" or "index", as the properties of nodes are.
    for (const XFATree& tree :
        base.resolveNodes(reference, {.nodesOnly = true, .passedDataLookup = isAssociation})
            ->snapshot())
        if (auto* node = castObject<XFANodeImpl>(tree.get()); isData(node))
            found.emplace_back(node);
    return found;
}

// A record in which the condition fails, since it lacks what that reads, doesn't match.
std::vector<XFANode> resolveInEachRecord(XFANodeImpl& base, const xqString& reference)
{
    const std::size_t condition = FindCondition(reference.view());
    const auto end = FindNextSOMStep(reference.view(), condition + 1);
    // The condition is parsed as a step of its own: from "item.[kind == 1].price" it becomes
    // "record.[kind == 1]", whose predicate then runs on one record at a time.
    const auto step = ParseSOMStep(
        xqString("record")
            .append(reference.substring(condition, end.value_or(reference.length()) - condition))
            .view());
    const XFAAppModel appModel = base.getAppModel();
    if (!step || !step->predicateLanguage || !appModel)
        return {};
    // Only a flag that was unset is set and restored, so a caller that has already denied access
    // keeps it denied. The guard stands before the change, which covers exceptions too.
    const bool closes = !appModel->isAccessDenied();
    const AtEnd open([&] {
        if (closes)
            appModel->setAccessDenied(false);
    });
    if (closes)
        appModel->setAccessDenied(true); // a condition changes nothing

    std::vector<XFANode> found;
    for (const XFANode& record :
        resolveData(base, reference.substring(0, condition).append("[*]"), nullptr)) {
        const XFAScriptValue verdict = record->evaluateScript(step->predicate,
            xqString(step->predicateLanguage), XFAActivityCode::predicate, XFAReport::no);
        if (verdict.isError() || !verdict.isTrue())
            continue;
        if (!end) {
            found.push_back(record);
            continue;
        }
        // With ".price" left over, "$.price" is resolved in the record, through ResolveBindingData
        // so that a further condition gets the same treatment.
        const std::vector<XFANode> matches
            = ResolveBindingData(*record, xqString("$").append(reference.view().substr(*end)));
        found.insert(found.end(), matches.begin(), matches.end());
    }
    return found;
}

// Whether it is bound by a reference that starts in the data of the container around it.
bool startsInside(const XFAFormMerge& merge, XFANodeImpl& design)
{
    return merge.getBindMatch(design) == XFAMatch::dataRef
        && !IsAbsoluteDataReference(GetBindRef(design, {}).text);
}

bool hasReferencesInside(const XFAFormMerge& merge, XFANodeImpl& design)
{
    // A container with a reference of its own isn't looked into, since what lies below it starts
    // in its data.
    return std::ranges::any_of(design.children(), [&](XFANodeImpl* child) {
        return startsInside(merge, *child)
            || (HasMergedChildren(*child) && merge.getBindMatch(*child) != XFAMatch::dataRef
                && hasReferencesInside(merge, *child));
    });
}

bool endsWithStep(std::string_view path, const xqString& name)
{
    // The dot before the step makes "order.item" end with item, but not "order.lineitem".
    const xqString step = EscapeSOMDots(name);
    return path == step.view() || path.ends_with(xqString(".").append(step).view());
}

// Counts down `skipped` namesakes first.
XFANodeImpl* searchGlobalData(
    XFANodeImpl& node, XFANodeImpl& parent, std::uint64_t& skipped, bool skipsOtherRecords)
{
    for (XFANodeImpl* child : parent.children()) {
        // The count comes last in the condition, so only real matches lower it, and being a
        // reference it runs on through all levels. With 2 to skip, the third match in depth-first
        // order is the result.
        if (child->getName() == node.getName() && IsDataMatch(node, *child)
            && !findElementInstead(*child) && skipped-- == 0)
            return child;
        if (child->getTag() == XFATag::dataGroup && !(skipsOtherRecords && isOtherRecord(*child)))
            if (XFANodeImpl* found = searchGlobalData(node, *child, skipped, skipsOtherRecords))
                return found;
    }
    return nullptr;
}

}

// Encrypted data fit any container. Otherwise a value fits all but a subform, and a group all but
// a field with a single value.
bool IsDataMatch(XFANodeImpl& container, XFANodeImpl& data)
{
    if (XFAEncryptedDataImpl::isEncryptedDataNode(&data))
        return true;
    if (data.getTag() == XFATag::dataValue)
        return container.getTag() != XFATag::subform;
    return data.getTag() == XFATag::dataGroup
        && (container.getTag() != XFATag::field || IsMultiSelectField(container));
}

// A list of several selections passes over what it can't open as one: it would stay unbound, and
// never find the group that is made for it.
bool IsMatchByName(XFANodeImpl& design, XFANodeImpl& data)
{
    // A subform takes a value here, which IsDataMatch denies, when the element is empty and can be
    // opened as a group.
    if (design.getTag() == XFATag::subform
        && (HasAttributesAlone(data) || isEmptyRow(design, data)))
        return true;
    return IsDataMatch(design, data)
        && (design.getTag() != XFATag::field || data.getTag() != XFATag::dataValue
            || CanBecomeSelection(data) || IsSelectedItem(data) || !IsMultiSelectField(design));
}

// One text node and nothing else, not yet used by the form: bindFormNode can open it as a group
// with that text as its one selection.
bool IsSelectedItem(XFANodeImpl& node)
{
    const auto* data = castObject<XFADataValueImpl>(&node);
    const xqNodeImpl* text
        = data && data->getXMLElement() ? data->getXMLElement()->getFirstChild() : nullptr;
    return text && text->isText() && !text->getNextSibling() && !data->isBound()
        && data->formNodes.empty() && !data->getDescription();
}

// Converting is ruled out once something relies on the node being a value: a binding, a form node
// or a description.
bool CanBecomeSelection(XFANodeImpl& node)
{
    const auto* data = castObject<XFADataValueImpl>(&node);
    return data && data->getXMLElement() && !data->getXMLElement()->hasChildNodes()
        && !data->isBound() && data->formNodes.empty() && !data->getDescription();
}

bool HasAttributesAlone(XFANodeImpl& node)
{
    if (!CanBecomeSelection(node)
        || FindDataAttribute(static_cast<XFADataNodeImpl&>(node).getXMLElement(), "dataNode"_xa))
        return false;
    return std::ranges::any_of(node.children(), [](XFANodeImpl* child) {
        const auto* value = castObject<XFADataValueImpl>(child);
        return value && value->isMetadata();
    });
}

bool IsGlobalBindable(XFANodeImpl& container)
{
    return container.getTag() == XFATag::exclGroup
        || (container.getTag() == XFATag::field && !IsMultiSelectField(container));
}

bool HasMultiNodeStep(std::string_view reference)
{
    // A bracket counts only after a dot, where a condition stands: "item[2]" names one node,
    // "item[*]" and "item.[kind == 1]" may name several.
    return std::ranges::any_of(std::array{"*", ".[", ".("},
        [&](const char* step) { return reference.find(step) != reference.npos; });
}

std::size_t FindCondition(std::string_view reference)
{
    // npos is the largest value, so the smaller result is the first condition of either form, and
    // npos comes back only when there is none.
    return std::min(reference.find(".["), reference.find(".("));
}

std::vector<XFANode> ResolveBindingData(XFANodeImpl& base, const xqString& reference)
{
    const XFAModel model(&base.requireModel());
    const std::size_t errorsBefore = model->getErrorCount();
    try {
        return resolveData(base, reference, nullptr);
    } catch (const xqExFull&) {
        // Only a reference with a complete condition gets the second try, record by record; other
        // failures go on to the caller.
        const std::size_t condition = FindCondition(reference.view());
        if (condition == std::string_view::npos
            || reference.view().find_first_of("])", condition) == std::string_view::npos)
            throw;
        // Errors noted by the first try go, and those that stood before stay, since the second try
        // may well succeed.
        while (model->getErrorCount() > errorsBefore)
            model->removeLastError();
    }
    return resolveInEachRecord(base, reference);
}

XFABindReference GetBindRef(XFANodeImpl& node, const xqString& connection)
{
    auto* container = castObject<XFAContainerImpl>(&node);
    // The connect of this connection wins over the bind element, and the flag tells getMatchRecord
    // to start it in the scope instead of the parent data.
    if (XFANodeImpl* connect
        = container ? container->getConnect(connection, XFAUsage::importOnly) : nullptr)
        return {withShortcut(connect->getText(XFATag::ref)), true};
    XFANodeImpl* bind = node.peekElement(XFATag::bind);
    return {bind ? withShortcut(bind->getText(XFATag::ref)) : xqString::getEmpty()};
}

XFAMatch XFAFormMerge::getBindMatch(XFANodeImpl& node, const xqString& connection) const
{
    const XFATag tag = node.getTag();
    if (tag == XFATag::subform ? node.getEnum<XFAScope>(XFATag::scope) == XFAScope::none
                               : tag != XFATag::field && tag != XFATag::exclGroup)
        return XFAMatch::none;
    XFANodeImpl* bind = node.peekElement(XFATag::bind);
    const bool isStated = bind && bind->peekAttribute(XFATag::match);
    const XFAMatch match = isStated ? bind->getEnum<XFAMatch>(XFATag::match) : XFAMatch::once;
    // A stated match overrules the reference in the bind element, unless it is dataRef or a
    // connection is being served.
    const bool readsReference = !connection.isEmpty() || (bind && !isStated);
    if (match == XFAMatch::dataRef
        || (readsReference && !GetBindRef(node, connection).text.isEmpty()))
        return XFAMatch::dataRef;
    if (node.getName().isEmpty())
        return XFAMatch::none;
    // The two kinds differ in nextMatchCandidate: only once climbs to the groups around when the
    // parent has nothing.
    return match == XFAMatch::once && (isScoped_ || !consumesData_) ? XFAMatch::onceUnconsumed
                                                                    : match;
}

XFAFormMerge::Candidates XFAFormMerge::findByName(MatchRecord& record, XFANodeImpl* parent)
{
    XFANodeImpl& design = *record.design;
    const xqAtom name = design.getName();
    if (!parent || name.isEmpty())
        return {};
    // No list is made: findFreeChild looks when a candidate is wanted, so rows bound in between
    // are skipped.
    if (consumesData_)
        return {{}, parent, name};

    std::vector<XFANode> found;
    if (const XFADataNodeImpl* data = XFADataNodeImpl::of(parent);
        data && data->getDescription() && !parent->getChildByName(name)) {
        found = resolveData(*parent, xqString("$.").append(EscapeSOMDots(name)).append("[*]"),
            &record.isFoundByAssociation);
    } else {
        for (XFATreeImpl* child : parent->findChildren(name, XFABy::name))
            if (auto& node = static_cast<XFANodeImpl&>(*child); IsMatchByName(design, node))
                found.emplace_back(&node);
        // The second of two fields called price gets the second price or nothing at all. Without
        // rivals, an attribute gives way to an element of its name.
        if (const auto index = indexAmongRivals(design))
            found = *index < found.size() ? std::vector{found[*index]} : std::vector<XFANode>();
        else
            std::erase_if(found, [](const XFANode& node) { return findElementInstead(*node); });
        if (isAddingInstance_ && isFilledByScripts(design))
            std::erase_if(found, [&](const XFANode& node) { return isShownBy(design, *node); });
    }
    return {{found.rbegin(), found.rend()}};
}

XFAFormMerge::Candidates XFAFormMerge::findByReference(XFANodeImpl& base, const xqString& reference)
{
    // The rows of one table aren't listed, or each new one would cost a look at all.
    if (const std::string_view whole = reference.view(); consumesData_ && whole.ends_with("[*]")) {
        // For "order.item[*]" the first item is looked up as "order.item[0]". If its parent and
        // name describe the whole table, these two are returned, and findFreeChild picks the rows
        // one by one.
        const std::string_view path = whole.substr(0, whole.size() - 3);
        bool isAssociation = false;
        const auto first = HasMultiNodeStep(path)
            ? std::vector<XFANode>()
            : resolveData(base, xqString(path).append("[0]"), &isAssociation);
        if (first.size() == 1 && !isAssociation && first[0]->getParent()
            && endsWithStep(path, first[0]->getName()))
            return {{}, first[0]->getParent(), first[0]->getName()};
    }
    std::vector<XFANode> found = resolveReference(base, reference);
    if (found.size() == 1 && !reference.view().ends_with(']'))
        if (XFANodeImpl* element = findElementInstead(*found[0]))
            found[0] = element;
    return {{found.rbegin(), found.rend()}};
}

std::vector<XFANode> XFAFormMerge::resolveReference(XFANodeImpl& base, const xqString& reference)
{
    // comparedRecords_ may answer the front part of the reference up to end; the rest is resolved
    // from each record it gives, and may again start with such a part.
    const auto compared = comparedRecords_.find(base, reference);
    if (!compared)
        return ResolveBindingData(base, reference);
    if (compared->end == reference.length())
        return compared->records;
    std::vector<XFANode> found;
    for (const XFANode& record : compared->records) {
        const std::vector<XFANode> inside = resolveReference(
            *record, xqString("$").append(reference.view().substr(compared->end)));
        found.insert(found.end(), inside.begin(), inside.end());
    }
    return found;
}

XFAFormMerge::MatchRecord& XFAFormMerge::getMatchRecord(XFANodeImpl& design, Context context)
{
    if (!design.isContainer() || (context.data && context.data->getModel() != data_.get()))
        return noRecord_;
    const auto known = records_.find(&design);
    MatchRecord* old = known != records_.end() ? &known->second : nullptr;
    // Progress through the candidates lives in the record, so it is kept while parent and scope
    // stay the same and starts over in another row.
    if (old && old->dataParent == context.data && old->scope == context.scope)
        return *old;
    MatchRecord record{&design, context.data, context.scope, getBindMatch(design, connection_)};
    switch (record.match) {
    case XFAMatch::none:
        return noRecord_;
    case XFAMatch::global:
        // Global data don't depend on the parent, so the record outlives a change of it.
        if (old)
            return *old;
        if (XFANodeImpl* global = findGlobalData(design))
            record.first.list.emplace_back(global);
        break;
    case XFAMatch::dataRef: {
        const XFABindReference reference = GetBindRef(design, connection_);
        const bool isAbsolute = IsAbsoluteDataReference(reference.text);
        // An absolute reference starts at the same place in each row; going on with the old record
        // lets the next row have the next result.
        if (old && isAbsolute && reference.text != "$") // which is another group in each row
            return *old;
        XFANodeImpl* base = reference.isOfConnection ? context.scope : context.data;
        if (!base && (isAbsolute || !consumesData_))
            base = record_.get();
        try {
            if (base)
                record.first = findByReference(*base, reference.text);
            for (XFANode& each : record.first.list)
                each = TakeFromTheWay(design, *each);
        } catch (const xqExFull&) {
            // What is malformed is told when the container gets no data by it.
        }
        record.isMultiple = HasMultiNodeStep(reference.text);
        // For a reference of the connection, what the name would find is kept as well;
        // consumeDataNode takes data off that list when they aren't next in the first one.
        if ((record.isConnectionScoped = reference.isOfConnection))
            record.ordinary = findByName(record, context.data);
        break;
    }
    default:
        record.first = findByName(record, context.data);
        record.isMultiple = true;
    }
    return old ? *old = std::move(record) : records_[&design] = std::move(record);
}

XFANodeImpl* XFAFormMerge::nextMatchCandidate(MatchRecord& record, For purpose)
{
    // Global data are shared, so they are no reason for another instance.
    if (record.match == XFAMatch::none
        || (record.match == XFAMatch::global && purpose == For::instance))
        return nullptr;
    // candidates refers to the record itself, so a climb to the group around is remembered. It
    // goes on only for once, and ends with the first find or where the group around is no plain
    // data node.
    for (Candidates& candidates = record.first;;
         candidates.parent = candidates.parent->getParent()) {
        XFANodeImpl* found = nextOf(candidates, record);
        if (found || record.match != XFAMatch::once || !candidates.parent
            || !XFADataNodeImpl::of(candidates.parent->getParent()))
            return found;
    }
}

XFANodeImpl* XFAFormMerge::nextOf(Candidates& candidates, MatchRecord& record)
{
    // A consuming merge drops results that are bound, if the reference allows several, or of a
    // wrong kind. A bound result of a reference to one node stays and can be shared. Without
    // consuming, the back of the list is given as it is.
    for (auto& list = candidates.list; !list.empty(); list.pop_back())
        if (!consumesData_
            || (!(record.isMultiple && list.back()->isBound())
                && (IsDataMatch(*record.design, *list.back())
                    || (record.design->getTag() == XFATag::subform
                        && IsMatchByName(*record.design, *list.back())))))
            return list.back().get();
    return candidates.parent ? findFreeChild(*record.design, *candidates.parent, candidates.name)
                             : nullptr;
}

void XFAFormMerge::forgetStaleSearches()
{
    const std::uint64_t releases = XFAFormDataListener::getReleaseCount();
    // The cursors have passed over bound data. A release may have made some of these free again,
    // so one change of the count throws all progress away.
    if (std::exchange(releasesSeen_, releases) != releases) {
        cursors_ = decltype(cursors_)();
        lent_ = decltype(lent_)();
        attributes_ = decltype(attributes_)();
    }
}

XFANodeImpl* XFAFormMerge::findFreeChild(XFANodeImpl& design, XFANodeImpl& parent, xqAtom name)
{
    forgetStaleSearches();
    Cursor cursor;
    // A cursor holds only while the child it passed last is still at its place; if rows were put
    // in or removed before it, the search starts at 0.
    if (const auto known = cursors_.find({&parent, &design}); known != cursors_.end()
        && parent.getChildByName(name, known->second.occurrence - 1) == known->second.passed.get())
        cursor = known->second;
    const bool isByName = name == design.getName() && IsByName(getBindMatch(design));
    // A search by name that widens this far must not reach into other records.
    const bool isAboveRecord = &parent == record_->getParent() && isByName;
    XFANodeImpl* child;
    // Passed over are bound children, those that don't fit, other records when the search has
    // climbed above the record, and attributes with an element of the same name, unless rivals
    // share them out by index.
    while ((child = parent.getChildByName(name, cursor.occurrence))
        && (child->isBound() || !IsMatchByName(design, *child)
            || (isAboveRecord && isOtherRecord(*child))
            || (findElementInstead(*child) && !indexAmongRivals(design))))
        cursor = {cursor.occurrence + 1, child};
    if (cursor.occurrence > fewNamesakes)
        cursors_[{&parent, &design}] = cursor;
    if (!isByName)
        return child;
    // Among the few children passed there may be one that was bound by reference and can be shown
    // once more; it is the answer when no free child is left.
    XFANodeImpl* repeated = cursor.occurrence <= fewNamesakes
        ? findRepeatedValue(design, parent, cursor.occurrence)
        : nullptr;
    return child ? passOverClaimed(design, parent, cursor.occurrence, repeated) : repeated;
}

// A reference only repeats what belongs to the container of that name, which may come after it, but
// is no row, nor in one.
XFANodeImpl* XFAFormMerge::findRepeatedValue(
    XFANodeImpl& design, XFANodeImpl& parent, std::size_t count)
{
    const auto isRepeating
        = [&](XFANodeImpl* node) { return getBindMatch(*node) == XFAMatch::dataRef; };
    const auto isBoundTo = [](XFANodeImpl& data, const XFANodeImpl* node) {
        const XFADataNodeImpl* plain = XFADataNodeImpl::of(&data);
        return plain && std::ranges::any_of(plain->formNodes, [&](XFANodeImpl* bound) {
            return GetXFATemplateNode(*bound) == node;
        });
    };
    for (std::size_t i = 0; i < count; ++i) {
        XFANodeImpl& child = *parent.getChildByName(design.getName(), i);
        const XFADataNodeImpl* data = XFADataNodeImpl::of(&child);
        if (!data || data->formNodes.empty() || !IsDataMatch(design, child)
            || !std::ranges::all_of(data->formNodes, isRepeating))
            continue;
        // Climbs from the container to the one bound to the parent data; an occur max other than 1
        // on the way means a row, where nothing is repeated.
        for (XFANodeImpl* node = &design; node && !isBoundTo(parent, node);
             node = node->getParent())
            if (getOccurValue(*node, XFATag::max) != 1)
                return nullptr;
        const Claims claims = findClaims(design, parent);
        return claims.isAtHome || claims.toCome.empty() ? &child : nullptr;
    }
    return nullptr;
}

// On each page, a heading says what it says where it stands itself, but for what scripts fill in:
// that may tell of the page.
void XFAFormMerge::repeatValues(XFANodeImpl& row, XFANodeImpl& copy)
{
    if (isFilledByScripts(*GetXFATemplateNode(row)))
        return;
    // The pairing relies on both lists having the same order, as shown only moves forward; a child
    // of the copy without a counterpart ends it.
    XFANodeImpl* shown = row.getFirstChild();
    for (XFANodeImpl* child : copy.children()) {
        while (shown && GetXFATemplateNode(*shown) != GetXFATemplateNode(*child))
            shown = shown->getNextSibling();
        if (!shown)
            return;
        auto* field = castObject<XFAFormFieldImpl>(shown);
        XFANodeImpl* data = field && !field->isValueNull() ? GetXFABoundData(shown) : nullptr;
        // With Takes::dataValue the copy shows the data and doesn't write into them, unless they
        // are a placeholder. A child that has data already keeps them.
        if (data && !GetXFABoundData(child) && !isFilledByScripts(*GetXFATemplateNode(*child)))
            bindFormNode(*child, *data, Takes::dataValue);
        if (HasMergedChildren(*child))
            repeatValues(*shown, *child);
        shown = shown->getNextSibling();
    }
}

XFANodeImpl* XFAFormMerge::findAttributeDataValue(XFANodeImpl& design, XFANodeImpl& parent)
{
    forgetStaleSearches();
    Attributes few;
    Attributes& seen = parent.getChildCount() > fewSiblings ? attributes_[&parent] : few;
    // The last child seen is the bookmark; if it has left the parent, the place to go on from is
    // lost and all is gathered anew.
    if (seen.passed && seen.passed->getParent() != &parent)
        seen = {};
    for (XFANodeImpl* value = seen.passed ? seen.passed->getNextSibling() : parent.getFirstChild();
         value; value = value->getNextSibling())
        if (value->getTag() == XFATag::dataValue)
            for (XFANodeImpl* child : value->children())
                if (auto* inner = castObject<XFADataValueImpl>(child); inner && inner->isMetadata())
                    seen.byName[inner->getName()].emplace_back(inner);
    seen.passed = parent.getLastChild();

    const auto found = seen.byName.find(design.getName());
    if (found == seen.byName.end())
        return nullptr;
    // Values bound since, or moved out of the parent, are dropped on the way; the one returned
    // stays at the front until it is bound.
    for (auto& list = found->second; !list.empty(); list.pop_front())
        if (!list.front()->isBound() && parent.isAncestorOf(*list.front()))
            return list.front().get();
    return nullptr;
}

void XFAFormMerge::consumeDataNode(XFANodeImpl& data, MatchRecord* record)
{
    // Marked as bound, a node is counted once, no matter how many containers show it.
    // consumedAlone_ collects those that no form node stands for.
    if (consumesData_) {
        if (data.isBound())
            return;
        data.setBound(true);
        ++taken_;
        ++newlyTaken_;
        if (const XFADataNodeImpl* plain = XFADataNodeImpl::of(&data);
            !plain || plain->formNodes.empty())
            consumedAlone_.emplace_back(&data);
        return;
    }
    if (!record || record->match == XFAMatch::global)
        return;
    // The node may be next in both lists, but only the first list that ends with it loses it.
    for (auto* list : {&record->first.list, &record->ordinary.list}) {
        if (!list->empty() && list->back() == &data) {
            ++taken_;
            const XFADataNodeImpl* plain = XFADataNodeImpl::of(&data);
            // A pair of template node and data counts as new once, even if the record is rebuilt
            // and finds it again; plain data with document order 0 don't raise newlyTaken_.
            if (!plain || plain->getDocumentOrder() != 0)
                newlyTaken_ += matched_.insert({record->design, &data}).second;
            return list->pop_back();
        }
    }
}

void XFAFormMerge::dropChildMatchRecords(XFANodeImpl& design)
{
    // A consuming merge keeps its records, as its searches pass over bound data by themselves.
    if (consumesData_ || !HasMergedChildren(design))
        return;
    for (XFANodeImpl* child : design.children()) {
        records_.erase(child);
        dropChildMatchRecords(*child);
    }
}

XFANodeImpl* XFAFormMerge::findGlobalData(XFANodeImpl& node)
{
    for (auto [entry, end] = globals_.equal_range(node.getName()); entry != end;) {
        const Global& global = entry->second;
        // It may have gone with the last row that showed it.
        if (!global.standsNowhere && !data_->isAncestorOf(*global.data))
            entry = globals_.erase(entry);
        else if (IsDataMatch(node, *global.data))
            return global.data.get();
        else
            ++entry;
    }
    const XFANodeImpl* design = GetXFATemplateNode(node);
    // A search that failed is remembered by template node and not repeated here.
    if (missingGlobals_.contains(design))
        return nullptr;
    XFADataWindowImpl& window = data_->getDataWindow();
    XFANodeImpl* record = window.isDefined() ? window.getRecord(0) : nullptr;
    std::uint64_t skipped = 0;
    XFANodeImpl* found = record ? searchGlobalData(node, *record, skipped, false) : nullptr;
    // The current record comes first. After it, as many matches as the record's number are skipped
    // in the whole data: with number 2 the third match is taken, so records in turn get values in
    // turn.
    skipped = record ? window.getCurrentRecordNumber() : 0;
    if (!found && data_->getDataRoot())
        found = searchGlobalData(node, *data_->getDataRoot(), skipped, true);
    if (found)
        globals_.emplace(node.getName(), Global{found, false});
    else
        missingGlobals_.insert(design);
    return found;
}

// Whether fields stand right in it, and not in a group further in.
bool XFAFormMerge::hasFields(XFANodeImpl& design)
{
    if (const auto known = hasFields_.find(&design); known != hasFields_.end())
        return known->second;
    // Containers without a match of their own are looked through, page sets aside. Subforms with a
    // match, global fields and buttons don't count.
    const auto isField = [&](XFANodeImpl* child) {
        const XFAMatch match = getBindMatch(*child);
        if (match == XFAMatch::none)
            return child->getTag() != XFATag::pageSet && HasMergedChildren(*child)
                && hasFields(*child);
        return match != XFAMatch::global && child->getTag() != XFATag::subform
            && !IsButtonField(child);
    };
    return hasFields_[&design] = std::ranges::any_of(design.children(), isField);
}

// References such as "$.city" start in the group of their subform. Where the data lack that group,
// they must not take hold of a namesake that belongs to the fields around it. Only where there are
// no such fields, the subform may be a mere page of a form whose data know no pages.
bool XFAFormMerge::isGroupOfItsOwn(const MatchRecord& record, Context context)
{
    if (!consumesData_ || !IsByName(record.match) || !context.data
        || !(createsData_ || record.match == XFAMatch::onceUnconsumed)
        || !hasReferencesInside(*this, *record.design))
        return false;
    XFANodeImpl& design = *record.design;
    XFANodeImpl* namesake = context.data->getChildByName(design.getName());
    if (namesake && CanBecomeSelection(*namesake))
        return true;
    const auto home = std::find_if(homes_.rbegin(), homes_.rend(),
        [&](const Home& each) { return each.data == context.data; });
    if (home == homes_.rend())
        return false;
    XFANodeImpl* around = design.getParent();
    // Climbs to the nearest container with fields, but not beyond the home; the last check tells
    // whether the climb ended on one.
    while (around && around != home->design && !hasFields(*around))
        around = around->getParent();
    return around && hasFields(*around);
}

bool XFAFormMerge::hasDataBelow(XFANodeImpl& design, Context context, XFAMatch match, Search search)
{
    if (!HasMergedChildren(design) || design.getTag() == XFATag::pageSet
        || (design.getTag() == XFATag::exclGroup && match != XFAMatch::none))
        return false;
    // Below data bound by global or reference, only references of a connection can still bring
    // something, and only while one is served; the parent data are cleared so that no name matches
    // there.
    search.isBound |= match == XFAMatch::global || match == XFAMatch::dataRef;
    if (search.isBound && connection_.isEmpty())
        return false;
    if (search.isBound)
        context.data = nullptr;
    bool hasData = false;
    // Without lowestOrder the first hit is enough; with it the rest has to be visited to find the
    // smallest.
    for (XFANodeImpl* child : design.children())
        if ((hasData |= hasDataFor(*child, context, search)) && !search.lowestOrder)
            break;
    return hasData;
}

bool XFAFormMerge::hasDataFor(XFANodeImpl& design, Context context, Search search)
{
    MatchRecord& record = getMatchRecord(design, context);
    if (search.ignoresRepeats && record.match == XFAMatch::dataRef && !record.isMultiple)
        return false;
    if (search.ignoresReferences && startsInside(*this, design))
        return false;
    XFANodeImpl* data = nextMatchCandidate(record, For::instance);
    // With nothing for the container itself, what lies below may count: in a consuming merge, or
    // for a container that takes no data.
    if (!data)
        return (record.match == XFAMatch::none || consumesData_)
            && hasDataBelow(design, context, record.match, search);
    if ((search.isBound && !record.isConnectionScoped) || (search.onlyFree && data->isBound()))
        return false;
    if (const XFADataNodeImpl* plain = XFADataNodeImpl::of(data); plain && search.lowestOrder) {
        // 0 means no order, in the data as in lowestOrder. Starting from 0, the orders 12, 0 and 5
        // leave 12, 12 and then 5.
        const std::uint64_t order = plain->getDocumentOrder();
        if (order != 0 && (*search.lowestOrder == 0 || order < *search.lowestOrder))
            *search.lowestOrder = order;
    }
    return true;
}
