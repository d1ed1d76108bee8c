/*
 * Reads, writes and walks the actions that fields and widgets keep for their triggers.
 * GetTriggerAction and SetTriggerAction know where an action is stored: in AA, or for a widget's
 * mouse-up in Dest or A. WalkActionChain follows Next from there and leaves loops, repeats and
 * depth to ActionWalk, which remembers each action it has met during one walk.
 */
#include "forms/fields/actions/trigger_actions.h"

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/own_entries.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <unordered_map>

namespace {

// In the order of TriggerIndex, which is the index into it. IsFieldTrigger relies on the field's
// own triggers standing last.
CachedAtom triggers[triggerCount]
    = {{"U"}, {"D"}, {"E"}, {"X"}, {"Fo"}, {"Bl"}, {"K"}, {"V"}, {"C"}, {"F"}};

PDAction nullAction()
{
    return PDModel.actionFromCosObj(Cos.getNullObject());
}

// The key under which a widget keeps what happens at the end of a click.
Atom mouseUpKey(CosObj dictionary)
{
    return Cos.dictHasKey(dictionary, "Dest"_atom) ? "Dest"_atom : "A"_atom;
}

// Lives for one walk and keeps only a reference to the routine, which must outlast it.
class ActionWalk {
public:
    explicit ActionWalk(const ActionRoutine& routine)
        : routine_(routine)
    {
    }

    // An array here is a destination: what happens is that it is shown.
    bool walk(CosObj action, int level = 0)
    {
        // Only arrays in Next add a level; a plain chain is followed in the loop below, however
        // long it is.
        if (level == maxFieldLevels)
            raiseHostError(errBadForm);
        std::vector<CosObj> chain;
        while (!IsNull(action)) {
            // True while the action's successors are being walked, false once they are done.
            // Meeting a true one again is a loop, as in a, b, a; meeting a false one means that it
            // and all behind it have had their turn.
            const auto [known, isNew] = isUnderWay_.try_emplace(action, true);
            if (!isNew && known->second)
                raiseHostError(errParentLoop);
            if (!isNew)
                break;
            chain.push_back(action);
            if (!routine_(PDModel.actionFromCosObj(action)))
                return false;
            CosObj next
                = IsDict(action) ? Cos.getDictEntry(action, "Next"_atom) : Cos.getNullObject();
            if (IsArray(next)) {
                for (std::int32_t i = 0; i < Cos.getArrayLength(next); ++i)
                    if (!walk(Cos.getArrayItem(next, i), level + 1))
                        return false;
                break;
            }
            action = next;
        }
        // Only now, since the successors had to find these still under way to notice a loop.
        for (CosObj done : chain)
            isUnderWay_[done] = false;
        return true;
    }

private:
    const ActionRoutine& routine_;
    std::unordered_map<CosObj, bool> isUnderWay_;
};

}

Atom TriggerAtom(int index)
{
    return triggers[index];
}

bool IsFieldTrigger(Atom trigger)
{
    return std::find(triggers + firstFieldTrigger, std::end(triggers), trigger)
        != std::end(triggers);
}

PDAction GetTriggerAction(CosObj dictionary, Atom trigger, bool isWidget)
{
    // Remains the answer when reading raises an error.
    PDAction action = nullAction();
    tryHost([&] {
        CosObj entry = Cos.getNullObject();
        if (isWidget && trigger == "U"_atom)
            entry = Cos.getDictEntry(dictionary, mouseUpKey(dictionary));
        // For a widget's U this is the second choice, taken when neither Dest nor A gives
        // anything; for other triggers it is the only place.
        if (CosObj more = Cos.getDictEntry(dictionary, "AA"_atom); IsNull(entry) && IsDict(more))
            entry = Cos.getDictEntry(more, trigger);
        action = PDModel.actionFromCosObj(entry);
    });
    return action;
}

bool HasCalculation(CosObj field)
{
    return PDModel.isActionValid(GetTriggerAction(field, "C"_atom, false));
}

PDAction GetAnnotTriggerAction(PDAnnot annotation, Atom trigger)
{
    return GetTriggerAction(PDModel.getAnnotCosObj(annotation), trigger, true);
}

void SetTriggerAction(CosObj dictionary, Atom trigger, PDAction action, bool isWidget)
{
    CosObj object = PDModel.getActionCosObj(action);
    if (isWidget && trigger == "U"_atom) {
        // A dictionary is an action and goes into A, anything else is a destination. To clear the
        // trigger both keys are emptied, as either could hold it; an entry U in AA stays.
        if (!IsNull(object))
            return ReplaceDictEntry(dictionary, IsDict(object) ? "A"_atom : "Dest"_atom, object);
        ReplaceDictEntry(dictionary, "Dest"_atom, Cos.getNullObject());
        ReplaceDictEntry(dictionary, "A"_atom, Cos.getNullObject());
    } else if (!IsNull(object)) {
        // AA is made when it is missing, but only for an action to store. Clearing a trigger that
        // isn't there writes nothing.
        ReplaceDictEntry(GetOrCreateOwnDictEntry(dictionary, "AA"_atom), trigger, object);
    } else if (CosObj more = Cos.getDictEntry(dictionary, "AA"_atom);
               IsDict(more) && Cos.dictHasKey(more, trigger)) {
        ReplaceDictEntry(GetOwnDictEntry(dictionary, "AA"_atom), trigger, Cos.getNullObject());
    }
}

bool WalkActionChain(PDAction action, const ActionRoutine& routine)
{
    // True also for a null action, for which the routine isn't called at all.
    return ActionWalk{routine}.walk(PDModel.getActionCosObj(action));
}
