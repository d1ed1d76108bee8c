/*
 * Holds the chain of actions behind one trigger as a flat list that can be edited, then links it
 * up again through the Next entries. The order is collect, then insert or remove, then write;
 * without a change write does nothing.
 */
#include "forms/fields/actions/trigger_actions.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

ActionList ActionList::collect(CosObj dictionary, Atom trigger, bool isWidget)
{
    ActionList list{trigger};
    const std::int32_t error = tryHost([&] {
        WalkActionChain(GetTriggerAction(dictionary, trigger, isWidget), [&](PDAction action) {
            list.actions_.push_back(action);
            return true;
        });
    });
    // A chain that broke off halfway is emptied, and failed_ keeps write from replacing the real
    // one with it.
    if (error) {
        list.actions_.clear();
        list.failed_ = true;
    }
    return list;
}

PDAction ActionList::at(std::size_t index) const
{
    return index < actions_.size() ? actions_[index]
                                   : PDModel.actionFromCosObj(Cos.getNullObject());
}

int ActionList::find(PDAction action) const
{
    CosObj object = PDModel.getActionCosObj(action);
    const auto found = std::find_if(actions_.begin(), actions_.end(),
        [&](PDAction other) { return Cos.objectsEqual(PDModel.getActionCosObj(other), object); });
    return found == actions_.end() ? -1 : static_cast<int>(found - actions_.begin());
}

bool ActionList::insert(std::size_t position, PDAction action)
{
    // An action has one Next entry, so the same object twice would tie the chain into a loop.
    if (find(action) >= 0)
        return false;
    // A position past the end appends: 9 in a list of 2 becomes 2.
    actions_.insert(actions_.begin() + std::min(position, actions_.size()), action);
    return dirty_ = true;
}

void ActionList::remove(std::size_t index)
{
    if (index >= actions_.size())
        return;
    actions_.erase(actions_.begin() + index);
    dirty_ = true;
}

void ActionList::write(CosObj dictionary, bool isWidget)
{
    if (!dirty_ || failed_)
        return;
    tryHost([&] {
        CosObj last = Cos.getNullObject();
        for (PDAction action : actions_) {
            CosObj object = PDModel.getActionCosObj(action);
            if (IsNull(object))
                continue;
            if (IsNull(last))
                SetTriggerAction(dictionary, trigger_, action, isWidget);
            else
                Cos.putDictEntry(last, "Next"_atom, object);
            last = object;
        }
        // An empty list sets the null action that at gives past the end. Otherwise the last action
        // loses its Next, which could still lead to one that was removed.
        if (IsNull(last))
            SetTriggerAction(dictionary, trigger_, at(actions_.size()), isWidget);
        else if (IsDict(last))
            Cos.removeDictEntry(last, "Next"_atom);
    });
}
