/*
 * Lists what people have entered into a form and later compares the list with the form as it has
 * become. ListXFAEnteredValues has to come first, since the three Find functions work on its
 * result and tell what was replaced, removed or hidden since. A removed field is known by its
 * node, which has no model any more; its name and shown text then come from the design in the
 * template.
 */
#include "forms/document/xfa_form/mirror/entered_values.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/typed_elsewhere.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/known_name.h"

#include <algorithm>
#include <string>
#include <unordered_set>

namespace {

// Whatever a person types is marked as something that takes the place of a result.
bool isMarked(XFANodeImpl& node)
{
    // A group is marked as soon as one of the fields directly in it is.
    if (node.getTag() == XFATag::exclGroup)
        return std::ranges::any_of(node.children(), [](XFANodeImpl* child) {
            return child->getTag() == XFATag::field && isMarked(*child);
        });
    XFANodeImpl* const value
        = node.getTag() == XFATag::field ? node.getChildByTag(XFATag::value, 0) : nullptr;
    return value && value->getFlag(XFATag::override);
}

bool isShown(XFANodeImpl& node)
{
    return GetXFAEffectivePresence(node) == XFAPresence::visible;
}

// Null for a node of a kind that has no prototype.
XFANode designOf(XFANodeImpl& node)
{
    const auto* const user = castObject<XFAProtoableNodeImpl>(&node);
    return user ? user->getProto() : nullptr;
}

// The layout makes pages anew, and puts there what was entered on them.
bool isOnPage(XFANodeImpl& design)
{
    XFANodeImpl* around = &design;
    while (around && around->getTag() != XFATag::pageArea)
        around = around->getParent();
    return around != nullptr;
}

std::string shownText(XFANodeImpl& node, const xqString& value)
{
    auto* const field = castObject<XFAFieldImpl>(&node);
    const xqString text = field ? ShowXFAValue(*field, value) : value;
    // Where formatting leaves nothing, the stored value is shown instead.
    return std::string((text.isEmpty() ? value : text).view());
}

}

std::vector<XFAEnteredValue> ListXFAEnteredValues(
    XFAFormModelImpl& form, const XFATypedElsewhere* typed)
{
    // The marks of the former form sit on its own nodes, so they are carried over here to the
    // matching nodes of the merged form.
    std::unordered_set<const XFANodeImpl*> marked;
    const XFANode former = typed ? form.state().getFormerForm() : nullptr;
    if (XFANodeImpl* const root = former ? form.getFormRoot() : nullptr)
        ForEachFormerXFAPart(*root, *former, [&](XFANodeImpl& node, XFANodeImpl& saved) {
            if (isMarked(saved))
                marked.insert(&node);
        });
    const auto isEntered = [&](XFANodeImpl& node) {
        // One of three signs is enough: a mark in the former form, a mark in this one, or data
        // that `typed` knows to be different.
        if (typed)
            return marked.contains(&node) || isMarked(node) || typed->hasOtherData(node);
        // Without `typed` there are no marks to go by. A field needs bound data that the merge has
        // not filled itself, and has to be open and visible.
        const XFADataNodeImpl* const data = GetXFABoundData(&node);
        return data && !form.merge().hasFilled(*data)
            && GetXFAEffectiveAccess(node) == XFAAccess::open && isShown(node);
    };

    std::vector<XFAEnteredValue> entered;
    const XFAFormNodes nodes(form);
    for (const XFANode& node : nodes.getFields()) {
        xqString value = GetXFARawValueText(*node);
        const bool isInGroup = GetXFATag(node->getParent()) == XFATag::exclGroup;
        // A field within a group is left to the group. Passwords stay out because the Find
        // functions put the values into readable texts.
        if (!value.isEmpty() && !isInGroup && !IsXFACalculated(*node)
            && GetXFATag(PeekXFAWidget(*node)) != XFATag::passwordEdit && isEntered(*node))
            entered.push_back({node, std::move(value), isShown(*node), designOf(*node)});
    }
    return entered;
}

std::vector<XFAOwnValue> FindReplacedXFAValues(const std::vector<XFAEnteredValue>& entered)
{
    std::vector<XFAOwnValue> replaced;
    for (const auto& [node, value, wasShown, design] : entered) {
        // A removed field is compared with its own value and so counts as unchanged;
        // FindRemovedXFAValues tells of it.
        const xqString now = node->getModel() ? GetXFARawValueText(*node) : value;
        if (IsSameXFAValue(*node, value, now))
            continue;
        // An entry "Bigtown" that was cleared since gives "Bigtown, now empty".
        const std::string present = now.isEmpty() ? "empty" : shownText(*node, now);
        replaced.push_back({NewASTextFromXQString(GetXFAKnownName(node)),
            CAS::Text::fromUTF8(shownText(*node, value) + ", now " + present)});
    }
    return replaced;
}

std::vector<XFAOwnValue> FindRemovedXFAValues(const std::vector<XFAEnteredValue>& entered)
{
    std::vector<XFAOwnValue> removed;
    // Fields of page areas are left out, as a new layout replaces their nodes without losing the
    // entry.
    for (const auto& [node, value, wasShown, design] : entered)
        if (!node->getModel() && design && !isOnPage(*design))
            removed.push_back({NewASTextFromXQString(GetXFAKnownName(design)),
                CAS::Text::fromUTF8(shownText(*design, value))});
    return removed;
}

std::vector<XFAOwnValue> FindHiddenXFAValues(const std::vector<XFAEnteredValue>& entered)
{
    std::vector<XFAOwnValue> hidden;
    // A field that was hidden when the list was made is not told of, nor one that is unfilled now.
    // The text is the listed value, not the present one.
    for (const auto& [node, value, wasShown, design] : entered)
        if (wasShown && node->getModel() && !isShown(*node) && !IsXFAFieldUnfilled(*node))
            hidden.push_back({NewASTextFromXQString(GetXFAKnownName(node)),
                CAS::Text::fromUTF8(shownText(*node, value))});
    return hidden;
}
