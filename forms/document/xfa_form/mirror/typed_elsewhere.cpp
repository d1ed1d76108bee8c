/*
 * Compares the data stored in the document with those of the revision before a browser wrote to
 * it, and judges by the difference how each field's value came about. The constructor does this
 * once: it fills a map from data nodes of the merged form to their text before and after, and sets
 * flags for what the comparison can't tell. The queries look in the map first and turn to the
 * flags, the form's saved state or a check of the single field where it gives no answer. The map
 * is keyed by node addresses, so it holds only for the form model that was passed in.
 */
#include "forms/document/xfa_form/mirror/typed_elsewhere.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/former_revision.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/engine/base/exceptions.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_group.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/numeric_text.h"

#include <map>
#include <optional>
#include <string_view>
#include <utility>

namespace {

// The children by their names, and their numbers among those of the same one.
using DataChildren = std::map<std::pair<std::string, std::size_t>, XFANodeImpl*>;

// The key pairs a name with its number among equal names: children a, b, a become (a, 0), (b, 0)
// and (a, 1). Thus rows are matched by their place among their like, even where other nodes stand
// between them. A null parent gives an empty map.
DataChildren listDataChildren(XFANodeImpl* parent)
{
    DataChildren children;
    std::map<std::string, std::size_t> counts;
    if (parent)
        for (XFANodeImpl* const child : parent->children()) {
            const std::string name(child->getName().view());
            children.emplace(std::pair{name, counts[name]++}, child);
        }
    return children;
}

// A node that holds no value, such as a group, has the empty text. A value that wasn't there
// before therefore differs from the present one only if that has some text.
xqString dataTextOf(XFANodeImpl* node)
{
    auto* const value = castObject<XFADataValueImpl>(node);
    return value ? value->getValue() : xqString();
}

bool isDate(XFANodeImpl& node)
{
    auto* const field = castObject<XFAFieldImpl>(&node);
    return field && HoldsXFADateOrTime(*field);
}

// The merge has given the form's own data what the template begins with, so the file's are asked.
void findChangedData(
    XFAChangedData& found, XFANodeImpl* data, XFANodeImpl* stored, XFANodeImpl* before)
{
    // Walks three trees side by side: the merged data, whose nodes become the keys, and the two
    // stored versions, whose texts are compared.
    const DataChildren storedChildren = listDataChildren(stored),
                       childrenBefore = listDataChildren(before);
    for (const auto& [name, child] : listDataChildren(data)) {
        const auto now = storedChildren.find(name), then = childrenBefore.find(name);
        // The merge alone has made this node, so nobody has typed it, and nothing below it can be
        // in the file either.
        if (now == storedChildren.end())
            continue;
        // For a node that is new in the file, the whole branch is compared with nothing: each text
        // in it that isn't empty is noted, with an empty former one.
        XFANodeImpl* const former = then == childrenBefore.end() ? nullptr : then->second;
        const xqString text = dataTextOf(now->second), textBefore = dataTextOf(former);
        if (text != textBefore)
            found.emplace(child, std::pair{textBefore, text});
        findChangedData(found, child, now->second, former);
    }
}

}

XFATypedElsewhere::XFATypedElsewhere(PDDoc document, XFAFormModelImpl& form)
    : document_(document)
    , form_(form)
{
    // The members keep their defaults then: no changes, and none suspected.
    if (!form.getDataModel())
        return;
    // The saved state has three values. An empty one equals neither false nor true, so it never
    // makes the data foreign, while the test against true further down lets it pass.
    isForeign_ = form.state().isAsSaved() == false && FormerRevision::hasDataOfUnknown(document);
    const std::uint32_t end = FormerRevision::findEndBeforeBrowser(document);
    // An end of 0 means that there is no earlier revision to compare with.
    const std::optional<FormerRevision> former
        = end ? std::optional<FormerRevision>(std::in_place, document, end) : std::nullopt;
    if (!former || !former->get()) {
        mayHaveAny_
            = form.state().isAsSaved() != true && FormerRevision::hasDataOfBrowser(document);
        return;
    }
    // Somebody may have written the file anew between two that filled it in.
    mayHaveAny_ = FormerRevision::hasDataOfBrowser(former->get());
    // Replaces the answer found for the whole document: what the browser wrote after the former
    // revision is covered by the comparison and mustn't count as foreign.
    isForeign_
        = form.state().isAsSaved() == false && FormerRevision::hasDataOfUnknown(former->get());
    try {
        const XFAStoredValues stored(document), before(former->get());
        if (stored.getData() && before.getData())
            findChangedData(data_, form.getDataModel()->getDataRoot(),
                stored.getData()->getDataRoot(), before.getData()->getDataRoot());
        // Comes last, so that an exception while reading either revision leaves the changes
        // unknown.
        isChangeKnown_ = true;
    } catch (const xqException&) { // they were no form then
    }
}

XFANotation XFATypedElsewhere::notationOf(XFANodeImpl& field) const
{
    // Unless it was another field's, and the former text is back.
    XFANodeImpl* const data = GetXFABoundData(&field);
    // The text must still be the one that was found in the file; if the data have got another
    // since, the entry no longer speaks for what the field holds.
    if (const auto changed = data_.find(data);
        changed != data_.end() && changed->second.second == dataTextOf(data))
        return XFANotation::typed;
    if (isChangeKnown_ && !mayHaveAny_ && !isForeign_) // they fill all fields by the data
        return XFANotation::stored;
    // Empty where the field itself gives no answer. It then counts as typed only if a browser may
    // have changed something; otherwise it is foreign or stored.
    const std::optional<bool> isTyped = IsXFADataTypedElsewhere(document_, form_, field);
    if (!isTyped.value_or(mayHaveAny_))
        return isForeign_ && !isTyped ? XFANotation::foreign : XFANotation::stored;
    // In a form that nobody has saved, a browser gives all fields what the data say.
    const bool isCertain = !mayHaveAny_ || (isTyped && form_.state().isAsSaved());
    // Both optionals are asked whether they have a value, not whether it is true. With mayHaveAny_
    // set, an empty isTyped or an empty saved state gives unknown.
    return isCertain ? XFANotation::typed : XFANotation::unknown;
}

bool XFATypedElsewhere::mayHaveCorrected() const
{
    return mayHaveAny_ && !form_.state().isAsSaved().has_value();
}

// A known change counts only while the field has some text, so emptying a result isn't taken for a
// correction on this way.
bool XFATypedElsewhere::hasCorrected(XFANodeImpl& field) const
{
    return (data_.contains(GetXFABoundData(&field)) && MayCorrectXFAResult(field)
               && !GetXFARawValueText(field).isEmpty())
        || IsXFAResultCorrectedElsewhere(document_, form_, field);
}

xqString XFATypedElsewhere::findForbiddenCorrection(XFANodeImpl& field) const
{
    if (!IsXFACalculated(field) || MayCorrectXFAResult(field)
        || GetXFAEffectiveAccess(field) != XFAAccess::open)
        return {};
    // This is what the field holds at the moment of the call, so ask before a calculation has
    // replaced it.
    const xqString value = GetXFARawValueText(field);
    if (data_.contains(GetXFABoundData(&field)))
        return value;
    // In a form that nobody has saved, an amount is rather typed than an old result.
    if (mayHaveCorrected() && GetXFABoundData(&field) && saysAmount(value.view()))
        return value;
    return FindXFAResultTypedElsewhere(document_, form_, field);
}

bool XFATypedElsewhere::mayHaveOtherChoices() const
{
    if (form_.state().isAsSaved() != false)
        return false;
    const XFAFormNodes nodes(form_);
    return std::ranges::any_of(nodes.getFields(), [&](const XFANode& field) {
        const XFATag kind = field->getTag() == XFATag::exclGroup ? XFATag::exclGroup
                                                                 : GetXFATag(PeekXFAWidget(*field));
        // A check button within an exclusion group is left out, as the group is asked in its
        // place.
        const bool isChoice = kind == XFATag::exclGroup || kind == XFATag::choiceList
            || (kind == XFATag::checkButton && !castObject<XFAExclGroupImpl>(field->getParent()));
        return isChoice && hasOtherData(*field);
    });
}

bool XFATypedElsewhere::hasOtherData(XFANodeImpl& field) const
{
    const XFADataNodeImpl* const data = GetXFABoundData(&field);
    // With all changes known, the map has the last word. A field without data isn't in it, since
    // its keys are real nodes.
    if (!data || (isChangeKnown_ && !mayHaveAny_))
        return data_.contains(data);
    return form_.state().isAsSaved() == false && !isDate(field)
        && !IsXFADataAsSaved(document_, form_, field);
}

bool XFATypedElsewhere::hasDataOfBrowser(XFANodeImpl& field) const
{
    // Where two fields share one data node, a change can't be assigned to either, so the answer is
    // no.
    auto* const data = castObject<XFADataValueImpl>(GetXFABoundData(&field));
    return data && data_.contains(data)
        && data->formNodes.size() == 1; // or it was typed in another
}

bool XFATypedElsewhere::hasDataOfOthers(XFANodeImpl& field) const
{
    return isChangeKnown_ && !mayHaveAny_ && !data_.contains(GetXFABoundData(&field));
}

xqString XFATypedElsewhere::getDataBefore(XFANodeImpl& field) const
{
    const auto changed = data_.find(GetXFABoundData(&field));
    return changed == data_.end() ? xqString() : changed->second.first;
}

bool XFATypedElsewhere::hasDataAsSaved(XFANodeImpl& field) const
{
    return hasDataOfOthers(field) && !isForeign_;
}

// The counterpart of hasOtherData, which passes over dates when it compares with the saved form.
bool XFATypedElsewhere::hasOtherDate(XFANodeImpl& field) const
{
    return form_.state().isAsSaved() == false && isDate(field) && GetXFABoundData(&field)
        && !IsXFADataAsSaved(document_, form_, field);
}
