/*
 * Takes a snapshot of a form's field values and rows, and later puts the form back to it after
 * scripts have run. The snapshot holds nodes, not names, so rows that scripts have removed must be
 * made again first: putRowsBack() turns the snapshot to the new nodes, and restore() then writes
 * into them, passing over nodes that have left the form. The set of answered fields shrinks as
 * totals are replaced, and what is in the snapshot but no longer in that set is what
 * listReplacedTotals() reports.
 */
#include "forms/document/xfa_form/loading/sent_answers.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/engine/base/exceptions.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/results.h"
#include "pellumo/api/numeric_text.h"

#include <algorithm>
#include <iterator>
#include <set>

namespace {

// Amounts, dates and texts alike, since what depends on the day isn't calculated in an answer. What
// somebody has written stays where the form adds up to 0, and so does a word in place of an amount.
bool isResultOfForm(XFANodeImpl& field, const xqString& sent)
{
    // Only a field with a calculation can hold a result; for the others the sent value is what
    // counts.
    if (!field.peekElement(XFATag::calculate))
        return false;
    const xqString result = GetXFARawValueText(field);
    const auto now = readNumericText(result.view());
    const auto before = readNumericText(sent.view());
    // A text that is no number is also unequal to 0.0 here, so in a read-only field whatever was
    // sent, except a zero, counts as the form's result.
    if (GetXFAEffectiveAccess(field) == XFAAccess::readOnly && before != 0.0)
        return true;
    // With 50 sent and 0 calculated this is false and the 50 stays; with 50 sent and 70 calculated
    // it is true, and so it is with 0 for both. If the result is no number, it counts unless it is
    // empty.
    return now ? before && (*now != 0 || *before == 0) : !result.isEmpty();
}

bool isOfForm(XFANodeImpl& field)
{
    return !field.peekElement(XFATag::calculate)
        && (GetXFAEffectivePresence(field) != XFAPresence::visible
            || GetXFAEffectiveAccess(field) == XFAAccess::readOnly);
}

// From that child on.
XFANode findPart(XFANodeImpl* child)
{
    // The child itself may be the part; null comes back when no part is left.
    while (child && !child->isContainer() && child->getTag() != XFATag::instanceManager)
        child = child->getNextSibling();
    return child;
}

// A new row has the parts of the one that is gone, in the same order, once it has as many rows.
void pairParts(XFANodeImpl& gone, XFANodeImpl& made, XFASentAnswers::Partners& partners)
{
    partners.emplace(&gone, &made);
    XFANode now = findPart(made.getFirstChild());
    for (XFANode before = findPart(gone.getFirstChild()); before && now;
         before = findPart(before->getNextSibling()), now = findPart(now->getNextSibling())) {
        // The count is set before the walk moves on, so that rows made here are there to be paired
        // as later siblings.
        if (const auto* const rows = castObject<XFAFormInstanceManagerImpl>(before.get()))
            if (auto* const newRows = castObject<XFAFormInstanceManagerImpl>(now.get()))
                newRows->setCountWithoutEvents(rows->getCount());
        pairParts(*before, *now, partners);
    }
}

}

// Data may have come in the place of the form's own, and needn't have all that it calculates with.
void XFASentAnswers::addOwnValues(XFAFormModelImpl& form, const XFAFormNodes& nodes)
{
    // The list is emptied as it is read and then filled from the present form, so the first call
    // only collects. Names are kept because the nodes may be others by the next call.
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
    // The form's own values are not cleared with the rest: addOwnValues() still needs those of the
    // call before.
    values_.clear();
    rows_.clear();
    answered_.clear();
    replaced_.clear();
    const XFAFormNodes nodes{form};
    addOwnValues(form, nodes);
    // Nobody has sent a total that the form begins with and the data lack.
    const auto isOfBlankForm = [&](const XFAEnteredValue& total, const XFANodeImpl& data) {
        return total.field->peekElement(XFATag::calculate) && form.merge().hasFilled(data)
            && total.design && total.value == GetXFARawValueText(*total.design);
    };
    for (const XFANode& node : nodes.getFields())
        if (const XFANodeImpl* const data = GetXFABoundData(node.get())) {
            const auto& field = static_cast<const XFAProtoableNodeImpl&>(*node);
            XFAEnteredValue sent{node, GetXFARawValueText(*node), true, field.getProto()};
            // An empty field is remembered too, though not as answered, so that restore() can
            // empty it again when gaps aren't to be filled. A total passed over below is in
            // neither list, and so is never written back.
            if (!sent.value.isEmpty()) {
                if (isOfBlankForm(sent, *data))
                    continue;
                answered_.insert(node.get());
            }
            values_.push_back(std::move(sent));
        }
    for (const XFANode& node : nodes.getRows())
        if (const auto* manager = castObject<XFAFormInstanceManagerImpl>(node.get())) {
            const auto instances = manager->getInstances();
            rows_.push_back({node, {instances.begin(), instances.end()}});
        }
}

void XFASentAnswers::replace(const XFANodeImpl& field)
{
    // Without the first step has() would still report the old answer; without the second restore()
    // would write it back over the new value.
    answered_.erase(&field);
    replaced_.insert(&field);
}

bool XFASentAnswers::isAnswered(const XFANodeImpl& part) const
{
    // A row or group counts as answered as soon as one field at any depth in it does.
    return answered_.contains(&part)
        || std::ranges::any_of(
            part.children(), [this](const XFANodeImpl* child) { return isAnswered(*child); });
}

void XFASentAnswers::leaveRows(const XFANodeImpl& manager)
{
    // Both putRowsBack() and restore() go by this list, so a manager that isn't in it keeps the
    // rows it has.
    std::erase_if(rows_, [&](const Rows& rows) { return rows.manager.get() == &manager; });
}

XFASentAnswers::Partners XFASentAnswers::putRowsBack()
{
    Partners partners;
    for (const auto& [node, sent] : rows_) {
        auto& manager = static_cast<XFAFormInstanceManagerImpl&>(*node);
        try {
            for (std::size_t i = 0; i < sent.size() && manager.getModel(); ++i)
                if (!sent[i]->getModel() && isAnswered(*sent[i]))
                    if (const XFANode made = manager.insertInstance(
                            static_cast<std::int32_t>(std::min(i, manager.getCount()))))
                        pairParts(*sent[i], *made, partners);
        } catch (const xqException&) {
            // The form has no room for so many.
        }
    }
    // The swap waits until all rows are made, since the loop above still tells by the old nodes
    // which rows are gone and which were answered. The mark in the answered set moves along with
    // the node.
    const auto follow = [&](XFANode& node) {
        if (const auto found = partners.find(node.get()); found != partners.end()) {
            if (answered_.erase(node.get()) > 0)
                answered_.insert(found->second.get());
            node = found->second;
        }
    };
    for (XFAEnteredValue& answer : values_)
        follow(answer.field);
    for (auto& [manager, instances] : rows_) {
        follow(manager);
        std::ranges::for_each(instances, follow);
    }
    return partners;
}

void XFASentAnswers::restore(bool fillsGaps)
{
    for (const auto& [node, sent] : rows_) {
        auto& manager = static_cast<XFAFormInstanceManagerImpl&>(*node);
        // Order counts as well: the same rows in another order are no match, though below only
        // rows that weren't sent are removed.
        if (std::ranges::equal(manager.getInstances(), sent,
                [](const XFANodeImpl* now, const XFANode& before) { return now == before.get(); }))
            continue;
        std::set<const XFANodeImpl*> known;
        for (const XFANode& instance : sent)
            known.insert(instance.get());
        try {
            // Counting down keeps the remaining indices valid after a removal. The model is looked
            // at each time, since a manager can itself leave the form.
            for (std::size_t i = manager.getCount(); i-- > 0 && manager.getModel();)
                if (!known.contains(manager.getInstances()[i]))
                    manager.removeInstance(static_cast<std::int32_t>(i));
        } catch (const xqException&) {
            // The form wants at least so many.
        }
    }
    // Fields that were replaced are left alone, and so are those whose row is gone for good.
    for (const auto& [node, value, isShown, design] : values_) {
        if (!node->getModel() || (fillsGaps && value.isEmpty()) || replaced_.contains(node.get()))
            continue;
        // The calculated value stays and the sent one loses its mark, which makes it a replaced
        // total for has() and listReplacedTotals().
        if (fillsGaps && areTotalsOld && isResultOfForm(*node, value))
            answered_.erase(node.get()); // what is restored below may count in it
        else if (GetXFARawValueText(*node).view() != value.view())
            SetXFARawValue(*node, value);
    }
}

XFASentAnswers::Values XFASentAnswers::listReplacedTotals() const
{
    Values replaced;
    // remember() marks each value that isn't empty, so a missing mark means that replace() or
    // restore() has dropped it.
    for (const auto& [node, sent, isShown, design] : values_)
        if (!sent.isEmpty() && !has(*node) && node->getModel())
            replaced.emplace_back(node, sent);
    return replaced;
}

std::vector<XFAOwnValue> XFASentAnswers::listRemoved() const
{
    std::vector<XFAEnteredValue> answers;
    // Calculated fields are left out, judged by their template node, since that outlives the row.
    std::ranges::copy_if(values_, std::back_inserter(answers), [](const XFAEnteredValue& answer) {
        return !answer.value.isEmpty() && answer.design && !IsXFACalculated(*answer.design);
    });
    return FindRemovedXFAValues(answers);
}
