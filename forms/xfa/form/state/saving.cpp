/*
 * Readies a merged form for writing and takes the temporary changes back afterwards. Control
 * starts in prepareSave, which clears an earlier preparation, stores a checksum of template and
 * data, adds nodes for remembered page values and then lets markForSave walk the tree. That walk
 * decides which nodes are left out, which are written as null and which default nodes must be
 * written after all. The lists addedForSave_, leftOut_ and writtenAsNull_ record what was added or
 * marked, and endSave works them off to restore the form.
 */
#include "forms/engine/base/base64.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/security/base/algorithms.h"
#include "forms/xfa/security/base/pki_base.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/model/template_model.h"

#include <set>

namespace {

// True for a content whose single child is an empty text while its prototype is not null. An
// element that already has a nil attribute is refused, so markProperty does not list it and
// endSave does not remove an attribute that was there before.
bool isEmptied(XFANodeImpl& node)
{
    auto* content = castObject<XFAContentImpl>(&node);
    const auto* text = castObject<XFATextNodeImpl>(node.getFirstChild());
    return content && text && node.getChildCount() == 1 && text->getValue().isEmpty()
        && content->getProto() && !content->getProto()->isNull()
        && !node.getXMLElement()->getNilAttribute()
        && (node.getTag() != XFATag::image || node.getText(XFATag::href).isEmpty());
}

// A saved list takes the place of the template's, also when only one of its items was changed.
void keepAllItems(XFANodeImpl& items)
{
    // With three items of which one was changed, the changed one is skipped here and the two
    // default ones become non-default, down to their content.
    for (const XFANode& child : items.children().snapshot())
        if (auto* item = castObject<XFAContentImpl>(child.get()); item && item->isDefault()) {
            item->setValue(item->getValue(), {.notifies = false});
            item->makeNonDefault(XFADepth::deep);
        }
}

// What the layout has made stands behind the rows of that kind, and would be counted as one of
// them.
bool repeatsRow(XFANodeImpl& node)
{
    const XFAInstance* instance = XFAInstance::of(&node);
    if (!instance || !instance->isMadeByLayout || instance->getManager())
        return false;
    // The first namesake decides. If it was not made by the layout, there are real rows and this
    // one would be counted behind them; if the layout made it too, the row is no repetition and
    // goes through markForSave like others.
    const XFAInstance* first = XFAInstance::of(node.getParent()->getChildByName(node.getName()));
    return first && !first->isMadeByLayout;
}

// Namesakes are told apart by their order alone, and rows are counted behind their manager: where
// one of either is saved, all must be.
void keepFellows(XFANodeImpl& parent)
{
    // Name and tag count together, so a field and a subform of the same name do not hold each
    // other.
    const auto keyOf
        = [](XFANodeImpl& node) { return std::pair(node.getName().view(), node.getTag()); };
    // Each round clears hasGrown and sets it again when a node has changed, so the rounds go on
    // until one changes nothing. Take a default manager with two rows of which the second is
    // saved: the first round keeps the first row as its namesake and the manager through its row,
    // the second round finds nothing more and ends the loop.
    for (bool hasGrown = true; std::exchange(hasGrown, false);) {
        std::set<std::pair<std::string_view, XFATag>> kept;
        for (XFANodeImpl* child : parent.children())
            if (!child->isDefault())
                kept.insert(keyOf(*child));
        const auto keep = [&](XFANodeImpl& node) {
            if (node.isDefault()) {
                node.makeNonDefault();
                // Counted as growth only if the node really changed; one that stays default would
                // otherwise keep the loop running forever.
                hasGrown |= !node.isDefault();
            }
        };
        for (XFANodeImpl* child : parent.children()) {
            const XFAInstance* instance = XFAInstance::of(child);
            XFANodeImpl* manager = instance ? instance->getManager() : nullptr;
            // A saved manager pulls in its rows even when none of them is saved yet; the test
            // below works the other way, from row to manager.
            if (kept.contains(keyOf(*child)) || (manager && !manager->isDefault()))
                keep(*child);
            if (manager && !child->isDefault())
                keep(*manager);
        }
    }
}

}

// The SHA-1 digest, in Base64, of the template and the data written one after the other. It is
// empty when the digest service or one of the two models is missing, and prepareSave then leaves
// the stored checksum as it is.
xqString XFAFormState::computeChecksum(const Variant& variant) const
{
    XFAModelImpl* design = form_.getTemplateModel();
    XFAModelImpl* data = form_.getDataModel();
    if (!form_.settings.digestService || !design || !data)
        return xqString::getEmpty();
    // The digest is taken over the written bytes, so each option is part of the result: the same
    // content in another format has another checksum.
    const xqXMLSaveOptions options{.format = xqXMLSaveOptions::Format::compact,
        .templateNamespace = variant.takesTemplateNamespace ? design->getNS() : xqAtom(),
        .hasDeclaration = false,
        .closesEmptyElements = true,
        .sortsNamespaces = variant.sortsNamespaces,
        .removesIdSuffixes = variant.removesIdSuffixes};
    xqMemoryStreamFile stream;
    for (XFAModelImpl* model : {design, data}) {
        model->prepareSave(false);
        model->writeXML(stream, options);
    }
    return EncodeBase64(form_.settings.digestService->digestWithAlgorithm(
        stream.getData(), GetDigestURI(DigestCode::sha1)));
}

// Writing the form changes nothing in it: its next change is told, and saved.
void XFAFormState::prepareSave()
{
    const PeerNotificationMute mute(form_);
    const DocumentChangeGuard unchanged(form_);
    // A save may have been prepared before. Its added nodes and marks must go first, or they would
    // be taken for the form's own.
    endSave();
    if (const xqString checksum = computeChecksum({}); !checksum.isEmpty())
        form_.setText(checksum, XFATag::checksum);
    if (XFANodeImpl* root = form_.getFormRoot()) {
        // Pages come first, so that the walk of markForSave also reaches the nodes added for them.
        addLostPages(*root);
        markForSave(*root);
        writeLaterUse();
    }
}

// With nothing but what was entered there: data and scripts don't hear of them.
void XFAFormState::addLostPages(XFANodeImpl& root)
{
    const XFAModelImpl::Loading quiet(form_);
    for (const auto& [path, kept] : pageValues_) {
        // Secret values are not put into the form from here, and of the others only those flagged
        // as overridden are.
        if (kept.isSecret || !kept.value->getFlag(XFATag::override))
            continue;
        XFANode node(&root);
        // If the list has not grown by the end of the path, each node on it was already there, and
        // the form's own value stands. If the path leads to a page that exists and a field that
        // does not, one node is added and the kept value is cloned into it.
        const std::size_t addedBefore = addedForSave_.size();
        for (const Place& place : path) {
            XFANode next;
            // Creates nodes until the place is found, as one new node need not be enough. Each
            // goes into the list at once, which puts parents before their children.
            while (!(next = findPlace(*node, place))) {
                const XFANode added = form_.getSchema()->createNode(place.tag, &form_, node.get());
                if (!place.name.isEmpty())
                    added->setNameQuiet(place.name);
                added->makeDefault();
                addedForSave_.push_back(added);
            }
            node = next;
        }
        if (addedForSave_.size() == addedBefore)
            continue;
        // The nodes added on the way are default. Making the value non-default at the end turns
        // those around it as well, so that they are written with it.
        const XFANode value = kept.value->clone(node.get(), XFADepth::deep);
        value->makeDefault();
        value->makeNonDefault(XFADepth::deep); // and all around it
    }
}

// Also the first step of prepareSave: with empty lists there is no node to remove and no mark to
// clear, so it may be called without a save before it.
void XFAFormState::endSave()
{
    const DocumentChangeGuard unchanged(form_);
    removeLaterUse();
    {
        const XFAModelImpl::Loading quiet(form_);
        // From the last to the first, because children were added after their parents and are to
        // go before them.
        for (; !addedForSave_.empty(); addedForSave_.pop_back())
            addedForSave_.back()->remove();
    }
    for (const XFANode& node : std::exchange(leftOut_, {}))
        node->getXMLNode()->setMarked(false, true);
    for (const XFANode& content : std::exchange(writtenAsNull_, {}))
        if (xqAttrImpl* nil = content->getXMLElement()->getNilAttribute())
            content->getXMLElement()->removeAttributeNode(nil);
}

// Accepts null, which markValue passes when an overridden value has no content of its own. Nodes
// already marked are not listed, so endSave clears only marks that were set here.
void XFAFormState::leaveOut(XFANodeImpl* node)
{
    if (!node || node->isDefault() || node->isMarked())
        return;
    node->setMarked(true);
    leftOut_.emplace_back(node);
}

void XFAFormState::markValue(XFANodeImpl& field)
{
    XFANodeImpl* value = field.getChildByTag(XFATag::value, 0);
    if (!value || value->isDefault())
        return;
    // Only a content that is the value's own child may be left out; one that belongs elsewhere is
    // treated as none.
    auto* content = castObject<XFAContentImpl>(value->peekOneOfChild());
    if (content && content->getParent() != value)
        content = nullptr;
    XFANodeImpl* data = GetXFABoundData(&field);
    // Tested before the data, so a password is left out even when no data is bound. Where bound
    // data makes the value needless, an overridden one loses just its content, and the element
    // with the flag is still written.
    if (GetXFATag(PeekXFAWidget(field)) == XFATag::passwordEdit)
        leaveOut(value);
    else if (data && data->getParent() && !data->isDefault()
        && !HasXFAShortData(field, GetXFARawValueText(field)))
        leaveOut(value->getFlag(XFATag::override) ? content : value);
}

void XFAFormState::markProperty(XFANodeImpl& node)
{
    if (node.isDefault() || node.isMarked())
        return;
    // Must precede the walk below, which turns back at default nodes and would miss the items that
    // are kept here.
    if (node.getTag() == XFATag::items)
        keepAllItems(node);
    if (isEmptied(node)) {
        // An empty element would be read as one that has the template's content.
        node.getXMLElement()->setNil("true"_xa);
        writtenAsNull_.emplace_back(&node);
    } else
        for (XFANodeImpl* child : node.children())
            markProperty(*child);
}

// A condition may no longer find the data of a row, whose place another one gets when the form is
// opened again.
void XFAFormState::leaveOutLostRows(XFANodeImpl& parent)
{
    // Compares the rows of one manager, in order, with the data its condition finds now. If it
    // finds A and B while the rows are bound to A, X and B, then A matches and place becomes 1, X
    // differs and is left out, and B matches at place 1.
    XFAFormInstanceManagerImpl* manager = nullptr;
    std::vector<XFANode> found;
    std::size_t place = 0;
    for (XFANodeImpl* child : parent.children()) {
        const XFAInstance* instance = XFAInstance::of(child);
        const XFADataNodeImpl* data = GetXFABoundData(child);
        if (!instance || !instance->getManager() || !data)
            continue;
        if (std::exchange(manager, instance->getManager()) != instance->getManager()) {
            found = form_.merge().findByCondition(*child);
            place = 0;
        }
        // With nothing found there is nothing to compare with, and the rows of this manager stay.
        if (found.empty())
            continue;
        if (place < found.size() && found[place] == data)
            ++place;
        else
            leaveOut(child);
    }
}

void XFAFormState::markForSave(XFANodeImpl& node)
{
    if (!node.isContainer())
        return markProperty(node);
    if (node.getTag() == XFATag::field)
        markValue(node);
    // The word is replaced by the locale in force, so the saved form names a definite one.
    if (const XFAAttribute locale = node.peekAttribute(XFATag::locale);
        locale && locale->toString() == "ambient") {
        const PeerNotificationMute mute(node);
        node.setText(form_.getAmbientLocale(), XFATag::locale);
    }
    for (XFANodeImpl* child : node.children())
        if (repeatsRow(*child))
            leaveOut(child);
        else
            markForSave(*child);
    // The order counts: leaveOut passes over default nodes, so rows that keepFellows has just made
    // non-default must be so before the lost ones among them are looked for. An only child has no
    // fellows.
    if (!node.isDefault() && node.getChildCount() > 1) {
        keepFellows(node);
        leaveOutLostRows(node);
    }
}
