/*
 * Turns the actions of a trigger into a flat list and such a list back into a chain linked by
 * Next. Reading and writing both look up which key of the annotation holds the trigger, and
 * writing builds new dictionaries instead of changing the ones it finds. ActionEntries holds the
 * values of the three keys that writing may touch and exchanges them with those of the annotation,
 * so that each further exchange undoes the one before.
 */
#include "pellumo/model/action_lists.h"

#include "pellumo/model/reading.h"

#include <set>

namespace pellumo::model {
namespace {

std::array<Atom, 3> actionKeys()
{
    return {"A"_atom, "Dest"_atom, "AA"_atom};
}

// The key of the annotation that holds the trigger's first action.
Atom placeOf(CosObj annotation, Atom trigger)
{
    // A comes before Dest if both are there. With neither, even this trigger is looked up in AA.
    if (trigger == "U"_atom)
        for (const Atom key : {"A"_atom, "Dest"_atom})
            if (!isNull(entryOf(annotation, key)))
                return key;
    return "AA"_atom;
}

CosObj sharedOrCopied(CosDoc document, CosObj value)
{
    // An indirect value can be referred to from a second place; a direct one gets a copy of its
    // own.
    return cos::isIndirect(value) ? value : cos::copyObject(value, document, false);
}

CosObj copyWithout(CosDoc document, CosObj dictionary, Atom omitted, bool indirect)
{
    const CosObj copy = cos::newDictionary(document, indirect, 4);
    visitEntries(dictionary, [&](Atom key, CosObj value) {
        if (key != omitted)
            cos::putDictEntry(copy, key, sharedOrCopied(document, value));
    });
    return copy;
}

FixedRect rectOf(CosObj annotation)
{
    return rectOr(entryOf(annotation, "Rect"_atom), {});
}

// An annotation that was deleted and brought back is another dictionary in the same place.
CosObj findAgain(CosObj annotation, const FixedRect& place)
{
    const CosObj all = entryOf(entryOf(annotation, "P"_atom), "Annots"_atom);
    CosObj found = annotation;
    for (std::int32_t i = 0; i < lengthOf(all); ++i) {
        const CosObj each = itemOf(all, i);
        // The annotation itself wins over others with the same rectangle. Among those the last is
        // taken, and without one the old handle stays.
        if (each == annotation)
            return each;
        if (isDictionary(each) && rectOf(each) == place)
            found = each;
    }
    return found;
}

}

// Walks the tree of Next entries depth first with a stack. If A is followed by [B C] and B by D,
// the list is A, B, D, C.
ActionList readActionList(CosObj annotation, Atom trigger)
{
    const Atom place = placeOf(annotation, trigger);
    const CosObj entry = entryOf(annotation, place);
    if (place == "Dest"_atom)
        return {entry};
    ActionList actions;
    std::set<CosObj> seen;
    std::vector ahead{place == "AA"_atom ? entryOf(entry, trigger) : entry};
    while (!ahead.empty()) {
        const CosObj next = ahead.back();
        ahead.pop_back();
        // Stops chains that lead back to themselves, and keeps an action that is reached twice
        // from being listed twice.
        if (!seen.insert(next).second)
            continue;
        // Pushed from the end, so that the first item is taken off first.
        for (std::int32_t i = lengthOf(next); i-- > 0;)
            ahead.push_back(itemOf(next, i));
        if (isDictionary(next)) {
            actions.push_back(next);
            ahead.push_back(entryOf(next, "Next"_atom));
        }
    }
    return actions;
}

void writeActionList(CosObj annotation, Atom trigger, const ActionList& actions)
{
    const CosDoc document = cos::getObjectDoc(annotation);
    CosObj chain = cos::getNullObject();
    // Built from the last action to the first, because each link needs the one that follows it. An
    // empty list leaves the chain null.
    for (auto action = actions.rbegin(); action != actions.rend(); ++action) {
        const CosObj link
            = copyWithout(document, draftOfAction(document, *action), "Next"_atom, true);
        cos::putDictEntry(link, "Next"_atom, chain);
        chain = link;
    }

    // The place has to be looked up before A is written below, or a trigger read from AA would no
    // longer be found there.
    if (const Atom place = placeOf(annotation, trigger); place != "AA"_atom) {
        cos::removeDictEntry(annotation, place);
    } else {
        // Other triggers keep their entries in a new AA. An action for "U" found here is left out
        // and moves to A.
        const CosObj others = copyWithout(document, entryOf(annotation, place), trigger, false);
        if (trigger != "U"_atom)
            cos::putDictEntry(others, trigger, chain);
        bool isEmpty = true;
        visitEntries(others, [&](Atom, CosObj) { isEmpty = false; });
        cos::putDictEntry(annotation, place, isEmpty ? cos::getNullObject() : others);
    }
    if (trigger == "U"_atom)
        cos::putDictEntry(annotation, "A"_atom, chain);
}

CosObj newDraftAction(CosDoc document, Atom type)
{
    const CosObj action = cos::newDictionary(document, false, 4);
    cos::putDictEntry(action, "S"_atom, cos::newName(document, false, type));
    return action;
}

CosObj draftOfAction(CosDoc document, CosObj action)
{
    if (isDictionary(action))
        return copyWithout(document, action, "Next"_atom, false);
    const CosObj way = newDraftAction(document, "GoTo"_atom);
    cos::putDictEntry(way, "D"_atom, sharedOrCopied(document, action));
    return way;
}

ActionEntries::ActionEntries(CosObj annotation)
    : annotation_(annotation)
    , place_(rectOf(annotation))
{
    for (std::size_t i = 0; i < values_.size(); ++i)
        values_[i] = entryOf(annotation, actionKeys()[i]);
}

// The present values are read before they are overwritten and are then held in their place, so a
// second call brings them back. The annotation is searched for first, as it may have been replaced
// since the last call.
void ActionEntries::swapWithAnnotation()
{
    annotation_ = findAgain(annotation_, place_);
    const ActionEntries present{annotation_};
    for (std::size_t i = 0; i < values_.size(); ++i)
        cos::putDictEntry(annotation_, actionKeys()[i], values_[i]);
    *this = present;
}

}
