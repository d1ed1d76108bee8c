/*
 * Keeps the list of the groups that are records, each with its ordinal, and a current position in
 * it. The depth at which records stand is computed from the XML, by a level or by the first
 * element with a given name. The list is filled lazily by ensureRecords after clearRecords has
 * emptied it, or group by group through addRecord. In forward-only data loadUntil reads on and
 * empties old entries but leaves them in place, so that an index stays valid. initialise has to
 * come first, since without a model nothing is collected.
 */
#include "forms/xfa/data/records/data_window.h"

#include "forms/engine/xml/io/xml_loader.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

// Script gives a signed number. Widened with its sign, -1 becomes 2^64 - 1, which is past the end
// of the list, so that no record is current afterwards.
void gotoRecord(XFADataWindowImpl& window, std::int32_t index)
{
    window.gotoRecord(static_cast<std::uint64_t>(std::int64_t{index}));
}

// Nothing behind it is data, but for attributes and texts that are no records.
bool endsData(XFANodeImpl& node, const XFANodeImpl& root)
{
    // What follows an ancestor also follows the node in document order, so each level is searched.
    // The node must be the root or stand beneath it, or the climb would run past the top.
    for (const XFANodeImpl* above = &node; above != &root; above = above->getParent())
        for (const XFANodeImpl* next = above; (next = next->getNextSibling());)
            if (next->getTag() == XFATag::dataGroup)
                return false;
    return true;
}

}

XFADataWindowImpl::XFADataWindowImpl()
    : XFAObjectImpl("dataWindow"_xa)
{
}

XFADataWindowImpl::~XFADataWindowImpl() = default;

bool XFADataWindowImpl::isDataElement(const xqNodeImpl& xml) const
{
    return xml.isElement() && !IsDataNamespace(xml.getNamespaceURI())
        && !model_->isExcludedNamespace(xml.getNamespaceURI());
}

// Of a packet's children only its data counts, not its descriptions.
const xqNodeImpl* XFADataWindowImpl::findDataElement() const
{
    const xqNodeImpl* root = state_.dataElement.get();
    const bool isPacket = root && IsDataElement(*root, "datasets"_xa);
    for (const xqNodeImpl* xml = root; xml;) {
        const bool counts = !isPacket || xml->getParentNode() != root
            || IsDataElement(*xml, "data"_xa) || IsDataElement(*xml, "Data"_xa);
        // The packet's data element isn't data itself, but the walk goes on inside it. A child
        // that doesn't count is passed over with all that it contains.
        if (counts && isDataElement(*xml))
            return xml;
        xml = xml->getNextInTree(root, counts);
    }
    return nullptr;
}

bool XFADataWindowImpl::hasRecordName(const xqNodeImpl& xml) const
{
    if (!isDataElement(xml))
        return false;
    const xqAtom renamed = model_->getRenamedName(xml.getLocalName());
    return (renamed.isEmpty() ? xml.getLocalName() : renamed) == state_.recordName;
}

// False while the element that would tell isn't there.
bool XFADataWindowImpl::computeRecordDepth()
{
    const xqNodeImpl* data = findDataElement();
    // Level 1 is the outermost data element: if that stands at depth 3, level 2 gives 3 - 1 + 2 =
    // 4. The first element with the record name overrides this; if there is none, the depth by
    // level stays although the result is false.
    state_.recordDepth = data ? GetXMLDepth(*data) - 1 + state_.recordLevel : 0;
    for (const xqNodeImpl* xml = state_.recordName ? data : nullptr; xml;
         xml = xml->getNextInTree(data))
        if (hasRecordName(*xml)) {
            state_.recordDepth = GetXMLDepth(*xml);
            return true;
        }
    return data && !state_.recordName;
}

void XFADataWindowImpl::initialise(XFADataModelImpl& model, xqElementImpl& element,
    std::size_t recordLevel, xqAtom recordName, Extent extent)
{
    clearRecords();
    model_ = &model;
    state_.dataElement = &element;
    state_.recordLevel = recordLevel;
    state_.recordName = recordName;
    state_.extent = extent;
    XMLProgressiveLoader* parser = model.findParser(element);
    state_.isIncremental = parser;

    // Data that is read forward may not have come far enough to tell. The tries read 1, 2, 4 and
    // more elements, so that searching from the start each time stays cheap. When the parser runs
    // out, one last search follows.
    bool isKnown = computeRecordDepth();
    // Each try looks at all that was read: there is more to read before each.
    for (std::size_t count = 1; !isKnown && parser; count *= 2) {
        for (std::size_t i = 0; i < count && parser; ++i)
            if (!parser->nextLoadedElement())
                parser = nullptr;
        isKnown = computeRecordDepth();
    }
    if (!isKnown && state_.recordName)
        model.addError(xqExFull(XFAError::noRecords, xfaWarning));
}

void XFADataWindowImpl::detach()
{
    // This is a plain pointer, so it has to be cleared before the model goes. From then on
    // ensureRecords does nothing.
    model_ = nullptr;
    state_.dataElement = nullptr;
    state_.recordDepth = 0;
}

void XFADataWindowImpl::setDataElement(xqElementImpl& element)
{
    state_.dataElement = &element;
    // The newest record is asked for the depth, as the group of an older one may have been
    // dropped.
    if (const XFADataGroupImpl* last
        = state_.records.empty() ? nullptr : state_.records.back().group.get();
        last && last->getXMLNode())
        state_.recordDepth = GetXMLDepth(*last->getXMLNode());
    else if (model_)
        computeRecordDepth();
}

bool XFADataWindowImpl::isRecordDepth(const xqNodeImpl& element) const
{
    return GetXMLDepth(element) == state_.recordDepth;
}

bool XFADataWindowImpl::isRecordGroup(XFADataGroupImpl& group) const
{
    // A group directly beneath the model is no record, whatever its depth, but one that has no
    // parent yet may be.
    return (!state_.recordName || group.getName() == state_.recordName) && group.getXMLNode()
        && (!group.getParent() || group.getParent()->getTag() != XFATag::dataModel)
        && isRecordDepth(*group.getXMLNode());
}

void XFADataWindowImpl::addRecord(XFADataGroupImpl& group)
{
    // A refused group uses up a number too: with the range "2-3" the third group becomes the first
    // entry, and its ordinal is 2.
    const std::uint64_t ordinal = state_.nextOrdinal++;
    if (filter_.accept(ordinal))
        state_.records.push_back({&group, ordinal});
}

bool XFADataWindowImpl::removeRecord(XFADataGroupImpl& group)
{
    // It is mostly the one that was just loaded.
    const auto found = isRecordGroup(group)
        ? std::ranges::find(state_.records.rbegin(), state_.records.rend(), &group,
            [](const Record& record) { return record.group.get(); })
        : state_.records.rend();
    if (found == state_.records.rend())
        return false;
    // For the last of three records this is 3 - 0 - 1 = 2. If that one was current, position 2 now
    // equals the size and steps back to 1. A current record behind the removed one moves down with
    // the list and so stays the same record.
    const auto index = static_cast<std::uint64_t>(state_.records.rend() - found - 1);
    state_.records.erase(std::next(found).base());
    --state_.nextOrdinal;
    if (state_.current > index || (state_.current > 0 && state_.current == state_.records.size()))
        --state_.current;
    state_.hasCurrent = state_.hasCurrent && !state_.records.empty();
    return true;
}

void XFADataWindowImpl::clearRecords()
{
    // The depth and the filter are kept for the next collection. The peers hear of it last, when
    // the list is already empty.
    state_.isCollected = state_.hasCurrent = false;
    state_.records.clear();
    state_.nextOrdinal = state_.current = 0;
    notifyPeers(0, xqString::getEmpty(), nullptr);
}

void XFADataWindowImpl::collectRecords(XFANodeImpl& node)
{
    // A record isn't searched, since nothing inside it can stand at its own depth.
    for (XFANodeImpl* child : node.children()) {
        auto* group = castObject<XFADataGroupImpl>(child);
        if (group && isRecordGroup(*group))
            addRecord(*group);
        else if (group)
            collectRecords(*group);
    }
}

void XFADataWindowImpl::ensureRecords()
{
    if (state_.isCollected || !model_)
        return;
    // Groups that were added before would otherwise be counted twice.
    state_.records.clear();
    state_.nextOrdinal = 0;
    if (state_.recordDepth == 0)
        computeRecordDepth();
    collectRecords(*model_->getAliasNode());
    state_.isCollected = true;
    setPosition(0);
}

void XFADataWindowImpl::setPosition(std::uint64_t index)
{
    // An index past the end leaves the old number: with three records and the last one current,
    // going to 5 makes none current, and moving by -1 from there leads to 1.
    state_.hasCurrent = index < state_.records.size();
    if (state_.hasCurrent || index == 0)
        state_.current = index;
}

void XFADataWindowImpl::resetAfterLoad()
{
    state_.isCollected = true;
    state_.current = 0;
    if (state_.isIncremental)
        loadUntil(state_.extent.after + 1);
    else if (state_.dataElement && !state_.records.empty())
        setDataElement(*state_.dataElement); // transformations may have moved them
    setPosition(0);
}

void XFADataWindowImpl::reset()
{
    // What was dropped can't be collected again.
    if (state_.isIncremental)
        return;
    state_.recordDepth = 0;
    clearRecords();
}

void XFADataWindowImpl::forget()
{
    // This comes first, because reset does nothing for data that is read forward only.
    state_.isIncremental = false;
    reset();
}

void XFADataWindowImpl::noteLoadedInto(XFANodeImpl& node)
{
    XFADataGroupImpl* root = model_ ? model_->getDataRoot() : nullptr;
    // Reading forward goes on unless the group that it reads into was replaced.
    const XFADataGroupImpl* last
        = state_.records.empty() ? nullptr : state_.records.back().group.get();
    if (state_.isIncremental && root && (!last || !last->getParent() || root->isAncestorOf(*last)))
        return;
    if (&node == root || &node == model_) {
        // The element at which loading began may be gone.
        state_.dataElement = root ? root->getXMLElement() : nullptr;
        // With records at depth 3, loading into a group at depth 2 throws the list away, while
        // loading into a record or below it only makes the first one current again.
        forget();
    } else if (state_.isIncremental || state_.recordDepth == 0)
        forget();
    else if (!node.getXMLNode() || GetXMLDepth(*node.getXMLNode()) < state_.recordDepth)
        clearRecords();
    else
        setPosition(0);
}

// A group above the records may have some inside it.
bool XFADataWindowImpl::affectsRecords(XFADataGroupImpl& group)
{
    // Without a collected list there is nothing to undo. This is more than a question: while no
    // record has been found, it may set the depth back to 0 so that it is computed anew.
    if (!state_.isCollected || state_.isIncremental || !model_ || !group.getXMLNode())
        return false;
    const XFANodeImpl* root = model_->getAliasNode();
    if (&group == root)
        return true;
    if (!root->isAncestorOf(group))
        return false;
    if (state_.records.empty() && (state_.recordName || state_.recordDepth == 0)) {
        // The first of them may tell where they stand.
        const bool mayBeFirst
            = !state_.recordName || group.getName() == state_.recordName || group.hasChildren();
        if (mayBeFirst)
            state_.recordDepth = 0;
        return mayBeFirst;
    }
    return isRecordGroup(group)
        || (group.hasChildren() && GetXMLDepth(*group.getXMLNode()) < state_.recordDepth);
}

void XFADataWindowImpl::nodeLeaves(XFADataGroupImpl& group)
{
    // The group must still be in its place, since its ancestors and its depth decide.
    if (affectsRecords(group))
        clearRecords();
}

void XFADataWindowImpl::nodeChanged(XFADataGroupImpl& group)
{
    if (!affectsRecords(group))
        return;
    // Only a record behind all other groups can be appended under the next ordinal. Anywhere else
    // it would shift the numbers of those after it, so all are collected anew.
    if (!isRecordGroup(group) || !endsData(group, *model_->getAliasNode()))
        return clearRecords();
    addRecord(group);
    setPosition(0);
    notifyPeers(0, xqString::getEmpty(), nullptr);
}

void XFADataWindowImpl::loadUntil(std::uint64_t count)
{
    const xqRef model(model_);
    const std::uint64_t kept = state_.extent.before + state_.extent.after + 1;
    // With one record kept on each side, three stay: of 12 entries, 0 to 8 lose their group. The
    // inner loop goes down from the newest of these and stops at one that is already empty, as
    // those before it were dropped earlier. Each group is moved out first, so that its entry is
    // empty before remove() runs.
    while (model && state_.records.size() < count && model->continueIncrementalLoad())
        for (std::size_t i = state_.records.size() > kept ? state_.records.size() - kept : 0;
             i-- > 0 && i < state_.records.size() && state_.records[i].group;)
            if (const XFADataGroup dropped = std::move(state_.records[i].group);
                dropped->getParent()) {
                const DocumentChangeGuard guard(*dropped);
                dropped->remove();
            }
}

void XFADataWindowImpl::gotoRecord(std::uint64_t index)
{
    const XFADataWindow held(this);
    ensureRecords();
    if (state_.hasCurrent && state_.current == index)
        return;
    // Going to 10 with one record after it asks for 10 + 1 + 1 = 12. The cap keeps the sum from
    // overflowing for a huge index. Loading comes before the checks below, as it makes the list
    // longer.
    if (state_.isIncremental)
        loadUntil(std::min(index, unlimited) + state_.extent.after + 1);
    if (index < state_.records.size() && !state_.records[index].group) {
        state_.hasCurrent = false;
        ThrowEngineError(XFAError::recordGone);
    }
    setPosition(index);
    if (state_.hasCurrent)
        notifyPeers(0, "record"_xq, nullptr);
}

void XFADataWindowImpl::moveCurrentRecord(std::int32_t offset)
{
    gotoRecord(getCurrentRecordNumber() + static_cast<std::uint64_t>(std::int64_t{offset}));
}

bool XFADataWindowImpl::isDefined()
{
    ensureRecords();
    return state_.hasCurrent;
}

std::uint64_t XFADataWindowImpl::getCurrentRecordNumber()
{
    ensureRecords();
    return state_.current;
}

bool XFADataWindowImpl::hasRecord(std::int32_t offset)
{
    // A negative offset works by wrapping around: 2 plus -1 is 1, but 0 plus -1 is a huge index
    // and gives false. Nothing is loaded here, and an entry whose group was dropped still counts.
    const std::uint64_t index
        = getCurrentRecordNumber() + static_cast<std::uint64_t>(std::int64_t{offset});
    return index < state_.records.size();
}

std::uint64_t XFADataWindowImpl::getRecordsBefore()
{
    if (!isDefined())
        ThrowEngineError(XFAError::noCurrentRecord);
    return std::min(state_.current, state_.extent.before);
}

std::uint64_t XFADataWindowImpl::getRecordsAfter()
{
    if (!isDefined())
        ThrowEngineError(XFAError::noCurrentRecord);
    // There is a current record here, so the size is at least one more than its index and the
    // subtraction can't wrap.
    return std::min<std::uint64_t>(state_.records.size() - state_.current - 1, state_.extent.after);
}

const XFADataWindowImpl::Record& XFADataWindowImpl::recordAt(std::int32_t offset)
{
    // The offset is widened first, because the smallest 32-bit number has no positive counterpart
    // in 32 bits. The comparison below also makes sure that there is a current record, even for
    // offset 0.
    const auto distance = static_cast<std::uint64_t>(std::abs(std::int64_t{offset}));
    if (distance > (offset < 0 ? getRecordsBefore() : getRecordsAfter()))
        ThrowEngineError(XFAError::noRecordHere);
    return state_.records[offset < 0 ? state_.current - distance : state_.current + distance];
}

XFADataGroupImpl* XFADataWindowImpl::getRecord(std::int32_t offset)
{
    return recordAt(offset).group.get();
}

std::uint64_t XFADataWindowImpl::getRecordOrdinal(std::int32_t offset)
{
    return recordAt(offset).ordinal;
}

const XFAScriptClass& XFADataWindowImpl::scriptClass()
{
    using namespace XFAScript;
    using Window = XFADataWindowImpl;
    constexpr XFASince always{10, 9};
    static const XFAScriptClass windowClass{"dataWindow", &XFAObjectImpl::scriptClass(),
        {
            property<&Window::getRecordsBefore>("recordsBefore", always),
            property<&Window::getRecordsAfter>("recordsAfter", always),
            property<&Window::getCurrentRecordNumber>("currentRecordNumber", always),
            property<&Window::isDefined>("isDefined", always),
        },
        {
            method<&Window::getRecord>("record", always),
            method<&Window::moveCurrentRecord>("moveCurrentRecord", always),
            method<::gotoRecord>("gotoRecord", always),
            method<&Window::isRecordGroup>("isRecordGroup", always),
        }};
    return windowClass;
}

XFADataWindowPseudoModelImpl::XFADataWindowPseudoModelImpl(XFADataWindowImpl& window)
    : XFAPseudoModelImpl("dataWindow"_xa)
    , window_(&window)
{
}

XFARecordPseudoModelImpl::XFARecordPseudoModelImpl(XFADataWindowImpl& window)
    : XFAPseudoModelImpl("recordPseudoModel"_xa)
    , window_(&window)
{
}

XFAObjectImpl& XFARecordPseudoModelImpl::getScriptThis()
{
    // isDefined is asked first, since getRecord(0) raises an error when no record is current.
    XFAObjectImpl* record = window_->isDefined() ? window_->getRecord(0) : nullptr;
    return record ? *record : *this;
}
