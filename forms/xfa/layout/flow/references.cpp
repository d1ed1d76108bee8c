/*
 * Finds which leaders or trailers a container names for overflow, in what order, and how often
 * each may be used. getEntries reads the names once per template node, so that instances of one
 * container share a list, and next() walks such a list with its own cursor. getSample hands out a
 * slot for each design and reference, and release() empties all of this.
 */
#include "forms/xfa/layout/flow/references.h"

#include "forms/engine/base/words.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/occur.h"
#include "forms/xfa/template/model/template_model.h"

namespace {

XFANode& templateNodeOf(XFANodeImpl& node, XFANode& held)
{
    XFANodeImpl* design = GetXFATemplateNode(node);
    held = design ? design : &node;
    return held;
}

// The references of "overflow", or where there is none, of the older "break"; nothing when neither
// names any.
std::optional<xqString> wordsOf(XFANodeImpl& container, XFATag leaderOrTrailer)
{
    XFANodeImpl* owner = container.peekElement(XFATag::overflow);
    XFATag attribute = leaderOrTrailer;
    if (!owner) {
        owner = container.peekElement(XFATag::break_);
        attribute
            = leaderOrTrailer == XFATag::leader ? XFATag::overflowLeader : XFATag::overflowTrailer;
    }
    // An overflow element without the attribute ends the search; break isn't asked then.
    if (!owner || !owner->isPropertySpecified(attribute))
        return std::nullopt;
    return owner->getText(attribute);
}

}

// With A for 2 uses and B for -1, calls give A, A, B, B and so on, as -1 is never used up. Past
// the last entry the result is an empty string. Peeking gives the same answer but leaves the
// cursor alone.
xqString XFALayoutReferenceList::next(bool peeks)
{
    std::size_t at = cursor_;
    std::int32_t used = usedAtCursor_;
    while (
        at < entries_->size() && (*entries_)[at].maxUses != -1 && (*entries_)[at].maxUses <= used) {
        ++at;
        used = 0;
    }
    if (!peeks) {
        cursor_ = at;
        usedAtCursor_ = at < entries_->size() ? used + 1 : 0;
    }
    return at < entries_->size() ? (*entries_)[at].reference : xqString();
}

auto XFALayoutReferences::getEntries(XFANodeImpl& container, XFATag leaderOrTrailer)
    -> std::shared_ptr<const XFALayoutReferenceList::Entries>
{
    XFANode design;
    templateNodeOf(container, design);
    auto& known = leaderOrTrailer == XFATag::leader ? leaders_ : trailers_;
    // Puts in a null first, so a container without references is remembered as such and not read
    // again.
    const auto [place, isNew] = known.try_emplace(design.get());
    if (!isNew)
        return place->second;
    const std::optional<xqString> text = wordsOf(container, leaderOrTrailer);
    if (!text)
        return nullptr;
    auto entries = std::make_shared<XFALayoutReferenceList::Entries>();
    bool statesUses = false;
    for (const xqString& word : SplitIntoWords(*text)) {
        XFANodeImpl* target
            = design->resolveNodeReference(XFATag::subform, XFATag::subformSet, *design, word);
        if (!target)
            continue;
        auto* const occur = castObject<XFAOccurImpl>(target->peekElement(XFATag::occur));
        // None at all keeps it out of the contents alone.
        const std::int32_t stated = occur ? occur->getMax() : 0;
        // Overwritten for each target found, so after the loop it speaks of the last entry. Two
        // targets, the first with a maximum of 2 and the second with none, get 2 and -1 uses.
        statesUses = stated != 0;
        const std::int32_t maxUses = statesUses ? stated : 1;
        entries->push_back(
            {xqString("#").append(word.view().starts_with('#') ? xqString(word.view().substr(1))
                                                               : target->getOrCreateID()),
                maxUses});
    }
    // The header of a table is meant for each of its pages, unless it says how often it may come.
    if (!entries->empty() && !statesUses)
        entries->back().maxUses = -1;
    known[design.get()] = entries;
    return entries;
}

XFANode& XFALayoutReferences::getSample(const xqString& reference, XFANodeImpl& context)
{
    XFANode design;
    templateNodeOf(context, design);
    Samples& samples = samples_[design.get()];
    // The key is a bare pointer, so the node itself is kept beside it.
    samples.design = design;
    return samples.byReference[reference];
}

void XFALayoutReferences::release()
{
    // Moved out first, so samples_ is already empty while the nodes are detached. The lists below
    // go too, as their keys are addresses, under which a later node could find old entries.
    const auto samples = std::exchange(samples_, {});
    for (const auto& [node, ofNode] : samples)
        for (const auto& [reference, sample] : ofNode.byReference)
            if (XFAModelImpl* model = sample ? sample->getModel() : nullptr)
                model->detachNode(*sample);
    leaders_.clear();
    trailers_.clear();
    sizes.clear();
}
