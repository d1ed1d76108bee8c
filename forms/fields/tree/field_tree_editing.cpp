/*
 * Keeps the form's dictionaries and the tree's field objects in step while widgets join and leave
 * fields. A field with one widget may share its dictionary; before a second widget comes, the two
 * are split or namesakes are joined, so that the field has a dictionary of its own with kids.
 * Removal goes the other way: the widget is unlinked, parents left empty go with it, and a last
 * remaining widget may be merged with its field. Notifications and scripts can delete fields, so
 * code that goes on after them looks the field up again, mostly by its dictionary.
 */
#include "forms/fields/tree/field_tree.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/widget_registry.h"
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/pdf/own_entries.h"
#include "forms/util/pdf/replace_entry.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <utility>

namespace {

void broadcast(FormsNotification notification, CPDField* field, PDAnnot widget = nullptr)
{
    FormsNotificationRecord record;
    record.document = field->getDocument();
    record.field = field;
    if (widget) {
        record.widget = field->findWidget(widget);
        record.annotation = PDModel.getAnnotCosObj(widget);
    }
    BroadcastFormsNotification(notification, record);
}

// Takes away what belongs to a field.
void makeMereWidget(CosObj dictionary)
{
    // DA, Q and MaxLen are not among these: joinNamesakes copies them to the widget just before,
    // so that it keeps its look.
    for (const Atom key : {"T"_atom, "FT"_atom, "Ff"_atom, "V"_atom, "RV"_atom, "I"_atom, "DV"_atom,
             "DS"_atom, "Opt"_atom, "TI"_atom, "TU"_atom, "TM"_atom})
        Cos.removeDictEntry(dictionary, key);
    // Only the triggers of fields go; other actions in AA stay with the widget.
    if (CosObj actions = GetOwnDictEntry(dictionary, "AA"_atom); IsDict(actions))
        for (int i = firstFieldTrigger; i <= lastFieldTrigger; ++i)
            Cos.removeDictEntry(actions, TriggerAtom(i));
}

// Some programs list the fields of a group and don't tell them so, which does no harm until one of
// them gets another place.
void tellParents(CPDField* field)
{
    // Climbs until a dictionary has its Parent or no listed group is found. For "a.b.c" without
    // any, c is told of b and then b of a. A group that doesn't list the field among its kids is
    // not made its parent.
    while (!Cos.dictHasKey(field->getDict(), "Parent"_atom)) {
        CPDField* group = FindNearestExistingAncestor(&field->getTree(), field->getFullName());
        if (!group || FindArrayItemIndex(group->getKids(), field->getDict()) < 0)
            return;
        Cos.putDictEntry(field->getDict(), "Parent"_atom, group->getDict());
        field = group;
    }
}

// Some programs list the buttons of a field among the form's fields, too. There they would become
// fields of their own once they have lost their parent.
void unlistButton(CosObj form, CosObj widget)
{
    // Only a widget with a parent is taken out, since a top-level field belongs in this array. It
    // must therefore run before Parent is removed.
    if (CosObj fields = Cos.getDictEntry(form, "Fields"_atom);
        IsArray(fields) && IsDict(GetParentFieldDict(widget)))
        Cos.removeArrayObject(fields, widget);
}

// Programs that delete or flatten fields leave groups with nothing in them, which nobody sees.
// Their names are free. A value that no page shows is still one.
bool isEmptyGroup(CPDField& field)
{
    return !field.hasWidgets() && field.getChildCount() == 0 && field.getNamesakes().empty()
        && IsNull(Cos.getDictEntry(field.getDict(), "V"_atom));
}

// Whether the group would be empty without the field: nothing branches off on the way down to it.
bool holdsOnly(CPDField* group, CPDField* field)
{
    // For group "a" and field "a.b.c" this is true when b is the only child of a, and c the only
    // one of b. The level limit ends a loop of parents.
    CPDField* parent = field->getParent();
    for (int level = 0; parent && parent != group; ++level) {
        if (parent->getChildCount() > 1 || level == maxFieldLevels)
            return false;
        parent = parent->getParent();
    }
    return parent && group->getChildCount() == 1;
}

}

bool OwnsWidget(const CPDField& field, CosObj widgetDict)
{
    const auto isOfField = [&](CosObj dictionary) {
        return dictionary == field.getDict()
            || std::ranges::find(field.getNamesakes(), dictionary) != field.getNamesakes().end();
    };
    // A widget with a name of its own is a field itself, so its parent counts only when it has
    // none.
    return isOfField(widgetDict)
        || (!Cos.dictHasKey(widgetDict, "T"_atom) && isOfField(GetParentFieldDict(widgetDict)));
}

std::vector<FormString> SplitFieldName(const FormString& fullName)
{
    // Converted part by part: a piece of a UTF-16 name may need only single bytes, and has to
    // compare equal to such a name.
    const auto part = [&](int start, int count) {
        return fullName.substring(start, count).as(FormString::pdfText);
    };
    std::vector<FormString> parts;
    int start = 0;
    // "a.b" gives "a" and "b", and "a..b" has an empty part in the middle. The rest after the last
    // period is added below, so there is always at least one part.
    for (int end; (end = fullName.findChar('.', start)) >= 0; start = end + 1)
        parts.push_back(part(start, end - start));
    parts.push_back(part(start, -1));
    return parts;
}

CPDField* FindNearestExistingAncestor(CPDFieldTree* tree, const FormString& fullName)
{
    FormString name = fullName;
    // For "a.b.c" it tries "a.b", then "a", but not the full name. A period at the very start ends
    // the search.
    for (int end; (end = name.findLastChar('.')) > 0;) {
        name.keepChars(end);
        if (CPDField* field = FindFieldByName(tree, name))
            return field;
    }
    return nullptr;
}

FieldNameCheck CheckFieldName(
    CPDFieldTree* tree, const FormString& fullName, Atom type, CPDField* renamed, bool allowSeveral)
{
    // With a limit of 250, a name of 249 parts passes and one of 250 doesn't. addWidgetToField
    // refuses the same names.
    if (SplitFieldName(fullName).size() >= maxFieldLevels)
        return FieldNameCheck::belowTerminalField;
    CPDField* field = FindFieldByName(tree, fullName);
    if (!field || isEmptyGroup(*field)) {
        // The name is free here; a signature that locks it keeps out all types but buttons.
        if (type != "Button"_atom && IsNameLockedBySignature(tree->getDocument(), fullName))
            return FieldNameCheck::refusesWidget;
        CPDField* ancestor = FindNearestExistingAncestor(tree, fullName);
        // A field with widgets can't have fields below it. The exception is the renamed field
        // itself with fewer than two widgets, since it gives up its old name: "a" may become
        // "a.b".
        const bool isFree = !ancestor || !ancestor->hasWidgets()
            || (ancestor == renamed && renamed->getWidgetCount() < 2);
        return isFree ? FieldNameCheck::usable : FieldNameCheck::belowTerminalField;
    }
    if (!field->hasWidgets()) {
        // A group's name can be had when the renamed field is all that it holds, as when "a.b"
        // becomes "a" and nothing else is below "a". A field with several widgets needs
        // allowSeveral for that.
        const bool takesAllAway = renamed && (allowSeveral || renamed->getWidgetCount() == 1)
            && field != renamed && field->isSelfOrAncestorOf(*renamed);
        return takesAllAway && holdsOnly(field, renamed) ? FieldNameCheck::usable
                                                         : FieldNameCheck::isGroup;
    }
    // A different type is accepted only for the renamed field itself, and only if it has no other
    // widgets that would keep the old type.
    if (field->getType() != WithoutServiceTypes(type)
        && (field != renamed || field->getWidgetCount() > 1))
        return FieldNameCheck::otherType;
    // Another widget shows what is locked in its own way, and may take a button's choice away.
    if (IsLockedBySignature(*field))
        return FieldNameCheck::refusesWidget;
    const CWidget* first = field->getWidget(0);
    // A single widget that is on no page doesn't count as shown.
    const bool isShown = field->getWidgetCount() > 1 || (first && first->getPageIndex() >= 0);
    return field->canChangeValue(isShown) ? FieldNameCheck::usable : FieldNameCheck::refusesWidget;
}

// The array that holds the dictionary: the kids of its parent, or the form's fields.
CosObj CPDFieldTree::getSiblings(CosObj dictionary) const
{
    // The answer depends on the dictionary's present Parent, so callers that change Parent have to
    // ask at the right moment. A missing array is created, and the result can be appended to.
    CosObj parent = GetParentFieldDict(dictionary);
    return IsDict(parent) ? GetOrCreateArrayEntry(parent, "Kids"_atom)
                          : GetOrCreateArrayEntry(getFormDict(), "Fields"_atom);
}

// Gives the leaf its name among the kids, below a new group for each part in front of it. The
// topmost dictionary that was linked in.
CosObj CPDFieldTree::buildNamePath(CosObj kids, std::span<const FormString> names, CosObj leaf)
{
    CosDoc document = Cos.getObjectDoc(leaf);
    CosObj top = nullptr;
    for (const FormString& name : names) {
        // Compared by address, because parts may be equal, as in "a.a".
        const bool isLeaf = &name == &names.back();
        CosObj level = isLeaf ? leaf : Cos.newDictionary(document, true, 2);
        AppendArrayItem(kids, level);
        ReplaceDictEntry(level, "T"_atom, NewStringObject(document, name.bytes()));
        if (!isLeaf) {
            // The leaf's Parent always names the level reached so far. For the parts "b" and "c"
            // below "a", the new group b takes over a as its parent, the leaf then points to b,
            // and in the next round it is listed in b's kids as "c". The result is b; with a
            // single part it is the leaf.
            if (CosObj parent = GetParentFieldDict(leaf); IsDict(parent))
                Cos.putDictEntry(level, "Parent"_atom, parent);
            Cos.putDictEntry(leaf, "Parent"_atom, level);
            kids = GetOrCreateArrayEntry(level, "Kids"_atom);
        }
        if (!top)
            top = level;
    }
    return top;
}

CPDField* CPDFieldTree::addWidgetToField(const FormString& fullName, Atom type, PDAnnot widget)
{
    CosObj dictionary = PDModel.getAnnotCosObj(widget);
    type = WithoutServiceTypes(type);
    CPDField* field = FindFieldByName(this, fullName);
    if (field && isEmptyGroup(*field)) {
        // The group must know its parent before it is unlinked, or it would be sought among the
        // form's top-level fields and stay in its parent's kids.
        tellParents(field);
        // Kept at hand, as forgetFieldDict deletes the field object.
        const CosObj group = field->getDict();
        forgetFieldDict(group, true);
        unlinkDict(group, false);
        field = nullptr;
    }
    if (field) {
        if (field->getType() != type || !field->hasWidgets())
            return nullptr;
        // Nothing is changed or announced when the widget is already there.
        if (OwnsWidget(*field, dictionary))
            return field;
        // joinNamesakes has done the split itself when it returns true. Otherwise a field that is
        // one dictionary with its widget needs its own before it can list a second one.
        if (!joinNamesakes(field) && field->getWidgetAnnotDict(nullptr, 0) == field->getDict())
            splitFieldFromWidget(field);
        AppendArrayItem(GetOrCreateArrayEntry(field->getDict(), "Kids"_atom), dictionary);
        Cos.putDictEntry(dictionary, "Parent"_atom, field->getDict());
        field->addWidgetSlot();
    } else {
        const std::vector<FormString> names = SplitFieldName(fullName);
        if (names.size() >= maxFieldLevels)
            return nullptr; // no document with such a name can be loaded
        CPDField* ancestor = FindNearestExistingAncestor(this, fullName);
        if (ancestor && ancestor->hasWidgets())
            return nullptr;
        std::size_t known = 0; // parts of the name that are there
        // getSiblings below goes by Parent: an old one would put the widget into the wrong array.
        // Without an ancestor the entry stays away, and the form's own fields are used.
        Cos.removeDictEntry(dictionary, "Parent"_atom);
        if (ancestor) {
            known = SplitFieldName(ancestor->getFullName()).size();
            Cos.putDictEntry(dictionary, "Parent"_atom, ancestor->getDict());
        }
        Cos.putDictEntry(dictionary, "FT"_atom,
            Cos.newName(Cos.getObjectDoc(dictionary), false, FieldTypeToFT(type)));
        const std::uint32_t flags = FlagsForNewField(type);
        if (flags && Cos.getObjectType(Cos.getDictEntry(dictionary, "Ff"_atom)) != CosKind::integer)
            Cos.putDictEntry(dictionary, "Ff"_atom,
                Cos.newInteger(
                    Cos.getObjectDoc(dictionary), false, static_cast<std::int32_t>(flags)));
        if (type == "Barcode"_atom)
            InitBarcodeWidgetPMD(dictionary);
        // Only the missing parts are built. For "a.b.c.d" with "a.b" present, known is 2 and the
        // path is "c", "d".
        CosObj top
            = buildNamePath(getSiblings(dictionary), std::span{names}.subspan(known), dictionary);
        // Look-ups by name don't load a second time, so a loaded tree has to get the objects of
        // the new groups now. In one that isn't loaded yet, load() finds them later.
        if (loaded_ && top != dictionary)
            if (CPDField* group = GetOrCreateFieldForDict(this, top, true))
                loadBelow(group);
        field = GetOrCreateFieldForDict(this, dictionary, true);
    }
    if (!field)
        return nullptr;
    if (type == "Barcode"_atom) {
        // The scripts may delete the field, so it must not be touched afterwards without this
        // check.
        const FieldGuard guard{*field};
        InstallPMDVersionScripts(document_, field->getFullName().toText(), "6.02");
        if (!guard)
            return nullptr;
    }
    field->widgetAdded();
    broadcast(FormsNotification::FieldWasAdded, field, widget);
    return GetOrCreateFieldForDict(this, dictionary, true); // a listener may have deleted it
}

void CPDFieldTree::splitFieldFromWidget(CPDField* field)
{
    // The field object stays the same and only its dictionary changes, so pointers to it remain
    // valid.
    CosObj merged = field->getDict();
    CosObj own = Cos.newDictionary(Cos.getObjectDoc(merged), true, 4);
    field->copyKeysTo(own, true, true);
    // Must be asked before merged gets its new Parent, or the answer would be the kids of own.
    CosObj siblings = getSiblings(merged);
    if (CosObj parent = GetParentFieldDict(merged); IsDict(parent))
        Cos.putDictEntry(own, "Parent"_atom, parent);
    Cos.removeArrayObject(siblings, merged);
    AppendArrayItem(siblings, own);
    Cos.putDictEntry(merged, "Parent"_atom, own);
    AppendArrayItem(GetOrCreateArrayEntry(own, "Kids"_atom), merged);
    changeDict(field, own);
}

bool CPDFieldTree::joinNamesakes(CPDField* field)
{
    // Done even when there is nothing to join, since the callers go on to move the field's
    // dictionaries.
    tellParents(field);
    if (!field->hasWidgets() || field->getNamesakes().empty())
        return false;
    const std::vector<CosObj> widgets = field->listWidgetDicts();
    if (widgets.front() == field->getDict())
        splitFieldFromWidget(field);
    // Read only now, because the split gives the field another dictionary.
    const CosObj own = field->getDict();
    const std::vector<CosObj> namesakes = std::exchange(field->namesakes_, {});
    for (const CosObj namesake : namesakes) {
        // Nothing may lead from this dictionary to the field any more, since unlinkDict below may
        // release it.
        byDict_.erase(namesake);
        // An inherited value counts as present, too. The first namesake that has the key fills a
        // blank one: with "x" in the second dictionary and "y" in the third, the field gets "x".
        for (const Atom key : {"V"_atom, "RV"_atom, "I"_atom, "DV"_atom})
            if (const CosObj present = GetInheritedEntry(own, key);
                IsBlankValue(present) && Cos.dictHasKey(namesake, key))
                CopyDictEntry(namesake, key, own);
    }
    for (const CosObj widget : widgets) {
        // A widget without a name was part of its parent's field. Those that already hang below
        // the field's own dictionary are left alone.
        const CosObj former
            = Cos.dictHasKey(widget, "T"_atom) ? widget : GetParentFieldDict(widget);
        if (former == own)
            continue;
        // The widget is about to lose the dictionary that it took these from. What it says itself
        // has precedence.
        for (const Atom key : {"DA"_atom, "Q"_atom, "MaxLen"_atom})
            if (!Cos.dictHasKey(widget, key))
                CopyDictEntry(former, key, widget);
        unlinkDict(widget, false);
        makeMereWidget(widget);
        AppendArrayItem(GetOrCreateArrayEntry(own, "Kids"_atom), widget);
        Cos.putDictEntry(widget, "Parent"_atom, own);
    }
    field->widgetAdded();
    return true;
}

void CPDFieldTree::mergeFieldIntoWidget(CPDField* field)
{
    if (!field || !field->hasWidgets())
        return;
    CosObj own = field->getDict();
    CosObj widget = field->getWidgetAnnotDict(nullptr, 0);
    if (widget == own || !IsDict(widget))
        return;
    // Has to come before the widget takes the field's place, which may be in the same array, where
    // its entry is then a rightful one.
    unlistButton(getFormDict(), widget);
    field->copyKeysTo(widget, true, true);
    CosObj siblings = getSiblings(own);
    if (CosObj parent = GetParentFieldDict(own); IsDict(parent))
        Cos.putDictEntry(widget, "Parent"_atom, parent);
    else
        Cos.removeDictEntry(widget, "Parent"_atom);
    // Put where the old dictionary was, so the order of the siblings is kept. If the array didn't
    // list the field, the widget goes to the end.
    if (const std::int32_t place = findItem(siblings, own); place >= 0)
        Cos.putArrayItem(siblings, place, widget);
    else
        AppendArrayItem(siblings, widget);
    // Before the release, so that neither the field nor byDict_ still refers to the old
    // dictionary.
    changeDict(field, widget);
    Cos.releaseObject(own);
}

// Fields mostly change in their order: the search begins where the last one ended.
std::int32_t CPDFieldTree::findItem(CosObj array, CosObj item)
{
    const std::int32_t length = Cos.getArrayLength(array);
    // With five items and lastPlace_ at 3 the order is 3, 4, 0, 1, 2. The remainder also brings a
    // place from another, longer array into range, and an empty array never gets to the division.
    for (std::int32_t i = 0; i < length; ++i)
        if (const std::int32_t place = (lastPlace_ + i) % length;
            Cos.getArrayItem(array, place) == item)
            return lastPlace_ = place;
    return -1;
}

void CPDFieldTree::changeDict(CPDField* field, CosObj dictionary)
{
    // The old key is read from the field, so it must be erased before the field gets the new
    // dictionary.
    byDict_.erase(field->dictionary_);
    field->dictionary_ = dictionary;
    byDict_[dictionary] = field;
}

CPDField* CPDFieldTree::lookUpDict(CosObj dictionary) const
{
    const auto entry = byDict_.find(dictionary);
    return entry == byDict_.end() ? nullptr : entry->second;
}

void CPDFieldTree::unlinkDict(CosObj dictionary, bool keepParents)
{
    unlistButton(getFormDict(), dictionary);
    // Climbs as long as the removal leaves a parent without kids. When "a.b.c" goes and was alone
    // in b, b leaves a as well, and a stays if it has others. With keepParents the emptied parents
    // are unlinked all the same, but their field objects and dictionaries are kept.
    for (CosObj parent; IsDict(parent = GetParentFieldDict(dictionary)); dictionary = parent) {
        Cos.removeDictEntry(dictionary, "Parent"_atom);
        // A parent whose Kids is no array is treated like one that has become empty.
        if (CosObj kids = Cos.getDictEntry(parent, "Kids"_atom); IsArray(kids)) {
            Cos.removeArrayObject(kids, dictionary);
            if (Cos.getArrayLength(kids) > 0)
                return;
        }
        if (!keepParents) {
            forgetFieldDict(parent, true);
            Cos.releaseObject(parent);
        }
    }
    // Reached only by a dictionary without a parent: one that was at the top from the start, or
    // the topmost of those left empty.
    Cos.removeArrayObject(getSiblings(dictionary), dictionary);
}

void CPDFieldTree::forgetFieldDict(CosObj dictionary, bool notify)
{
    CPDField* field = lookUpDict(dictionary);
    // A namesake's dictionary leads to the same object, but only the field's own may take the
    // object with it.
    if (!field || field->getDict() != dictionary)
        return;
    // Set before the broadcast, so that listeners can no longer find the field by name.
    field->removed_ = true;
    if (notify)
        broadcast(FormsNotification::FieldWillBeRemoved, field);
    deleteField(dictionary);
}

// By its dictionary, since those who heard of the removal may have deleted the object already.
void CPDFieldTree::deleteField(CosObj dictionary)
{
    CPDField* field = lookUpDict(dictionary);
    if (!field)
        return;
    // The search compares names, so it has to be done while the field and its entry in byName_
    // still exist.
    if (const auto place = placeInTerminalList(field);
        place != terminalFields_.end() && *place == field)
        terminalFields_.erase(place);
    byDict_.erase(dictionary);
    for (CosObj namesake : field->getNamesakes())
        byDict_.erase(namesake);
    ++deletions_;
    // The object goes when nothing leads to it any more: it may ask the tree.
    const auto object = byName_.extract(field->fullName_);
}

void CPDFieldTree::removeWidget(CPDField* field, PDAnnot widget, bool merge)
{
    CosObj widgetDict = PDModel.getAnnotCosObj(widget);
    // The widget isn't part of this field, so only its dictionary is unlinked, without notice.
    if (!OwnsWidget(*field, widgetDict))
        return unlinkDict(widgetDict, false);

    joinNamesakes(field);
    // Dictionary and count are taken after the join, which may change both. The dictionary also
    // serves to find the field again after the broadcast.
    CosObj fieldDict = field->getDict();
    const std::uint32_t count = field->getWidgetCount();
    // An earlier mark stays, even when more widgets are left.
    field->removed_ |= count < 2;
    // With this mark GetOrCreateFieldForDict, when it checks marks, no longer finds a field for
    // the widget. A widget that is being renamed is already hidden in that way.
    if (!Cos.dictHasKey(widgetDict, "renaming"_atom))
        Cos.putDictEntry(
            widgetDict, "removed"_atom, Cos.newBoolean(Cos.getObjectDoc(widgetDict), false, true));
    broadcast(FormsNotification::FieldWillBeRemoved, field, widget);
    field = lookUpDict(fieldDict); // a listener may have deleted it
    if (field && count < 2) {
        // Needs the field object, so it comes before deleteField.
        if (HasCalculation(fieldDict))
            RemoveFieldFromCalcOrder(field);
        deleteField(fieldDict);
    } else if (field) {
        // A listener may have taken the widget out already; then there is no slot left to remove.
        if (const CWidget* object = field->findWidget(widget))
            field->removeWidget(object->getIndex());
    }
    unlinkDict(widgetDict, false);
    // Some programs put the field of radio buttons on the page beside them, where it would be found
    // again.
    if (count < 2 && fieldDict != widgetDict && IsWidgetDict(fieldDict))
        for (const Atom key : {"T"_atom, "FT"_atom, "V"_atom, "DV"_atom, "Kids"_atom})
            Cos.removeDictEntry(fieldDict, key);
    // Of two widgets one is left now. The field is looked up again, and when it is gone
    // mergeFieldIntoWidget gets null and does nothing.
    if (count == 2 && merge)
        mergeFieldIntoWidget(lookUpDict(fieldDict));
}

void CPDFieldTree::removeWidgetAnnot(PDAnnot widget, bool merge)
{
    // Marks are checked, so a widget that is already being removed or renamed is left alone.
    if (CPDField* field = GetOrCreateFieldForDict(this, PDModel.getAnnotCosObj(widget), true))
        removeWidget(field, widget, merge);
}
