#include "forms/document/xfa_form/loading/sent_answers.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/engine/base/exceptions.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "pellumo/api/numeric_text.h"

#include <algorithm>
#include <set>

namespace {

// Amounts, dates and texts alike, since what depends on the day isn't calculated in an answer. What
// somebody has written stays where the form adds up to 0, and so does a word in place of an amount.
bool isResultOfForm(XFANodeImpl& field, const xqString& sent)
{
    if (!field.peekElement(XFATag::calculate))
        return false;
    const xqString result = GetXFARawValueText(field);
    const auto now = readNumericText(result.view());
    const auto before = readNumericText(sent.view());
    if (GetXFAEffectiveAccess(field) == XFAAccess::readOnly && before != 0.0)
        return true;
    return now ? before && (*now != 0 || *before == 0) : !result.isEmpty();
}

bool isOfForm(XFANodeImpl& field)
{
    return !field.peekElement(XFATag::calculate)
        && (GetXFAEffectivePresence(field) != XFAPresence::visible
            || GetXFAEffectiveAccess(field) == XFAAccess::readOnly);
}

}

// Data may have come in the place of the form's own, and needn't have all that it calculates with.
void XFASentAnswers::addOwnValues(XFAFormModelImpl& form, const XFAFormNodes& nodes)
{
    for (const auto& [name, value] : std::exchange(ownValues_, {}))
        if (const XFANode field = nodes.find(name)) {
            const XFANodeImpl* const data = GetXFABoundData(field.get());
            if (data && form.merge().hasFilled(*data) && GetXFARawValueText(*field) != value)
                SetXFARawValue(*field, value);
        }
    for (const XFANode& field : nodes.getFields())
        if (isOfForm(*field))
            if (xqString value = GetXFARawValueText(*field); !value.isEmpty())
                ownValues_.emplace_back(field->getSOMExpression(&form).view(), std::move(value));
}

void XFASentAnswers::remember(XFAFormModelImpl& form)
{
    values_.clear();
    rows_.clear();
    answered_.clear();
    const XFAFormNodes nodes{form};
    addOwnValues(form, nodes);
    for (const XFANode& node : nodes.getFields())
        if (GetXFABoundData(node.get())) {
            values_.emplace_back(node, GetXFARawValueText(*node));
            if (!values_.back().second.isEmpty())
                answered_.insert(node.get());
        }
    for (const XFANode& node : nodes.getRows())
        if (const auto* manager = castObject<XFAFormInstanceManagerImpl>(node.get())) {
            const auto instances = manager->getInstances();
            rows_.push_back({node, {instances.begin(), instances.end()}});
        }
}

void XFASentAnswers::restore(bool fillsGaps)
{
    for (const auto& [node, sent] : rows_) {
        auto& manager = static_cast<XFAFormInstanceManagerImpl&>(*node);
        if (std::ranges::equal(manager.getInstances(), sent,
                [](const XFANodeImpl* now, const XFANode& before) { return now == before.get(); }))
            continue;
        std::set<const XFANodeImpl*> known;
        for (const XFANode& instance : sent)
            known.insert(instance.get());
        try {
            for (std::size_t i = manager.getCount(); i-- > 0 && manager.getModel();)
                if (!known.contains(manager.getInstances()[i]))
                    manager.removeInstance(static_cast<std::int32_t>(i));
        } catch (const xqException&) {
            // The form wants at least so many.
        }
    }
    for (const auto& [node, value] : values_) {
        if (!node->getModel() || (fillsGaps && value.isEmpty()))
            continue;
        if (fillsGaps && areTotalsOld && isResultOfForm(*node, value))
            answered_.erase(node.get()); // what is restored below may count in it
        else if (GetXFARawValueText(*node).view() != value.view())
            SetXFARawValue(*node, value);
    }
}

XFASentAnswers::Values XFASentAnswers::listReplacedTotals() const
{
    Values replaced;
    for (const auto& [node, sent] : values_)
        if (!sent.isEmpty() && !has(*node) && node->getModel())
            replaced.emplace_back(node, sent);
    return replaced;
}
