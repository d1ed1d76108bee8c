/*
 * Renames a field by moving its widgets to the field of the new name, which may exist already.
 * `rename` settles what kind of case it is and looks after the answer, the place in the
 * calculation order and the undo records. `moveWidgets` takes the widgets out and attaches them
 * again, while `copyKeysTo` and `removeKeys` see to it that the field's entries end up in the
 * right dictionary. The old field can vanish with its last widget, so callers must go on with the
 * returned pointer.
 */
#include "forms/fields/above/scripts.h"
#include "forms/fields/actions/renamed_fields.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/tree/copied_answers.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/own_entries.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pelu_view.h"

// A field and its only widget share one dictionary; several widgets have one each, below the
// field's. What belongs to the field therefore moves between dictionaries when widgets come and go.

namespace {

// While its dictionary has this mark, the widget belongs to no field, and yet isn't deleted.
class RenamingMark {
public:
    explicit RenamingMark(CosObj dictionary)
        : dictionary_(dictionary)
    {
        Cos.putDictEntry(dictionary_, "renaming"_atom,
            Cos.newBoolean(Cos.getObjectDoc(dictionary_), false, true));
    }
    // The mark ends with its scope, which `moveWidgets` closes before it attaches the widget
    // again.
    ~RenamingMark() { Cos.removeDictEntry(dictionary_, "renaming"_atom); }
    RenamingMark(const RenamingMark&) = delete;
    RenamingMark& operator=(const RenamingMark&) = delete;

private:
    CosObj dictionary_;
};

// Others know the widget by these, which its next object gets too.
struct MovingWidget {
    PDAnnot annotation;
    std::uint32_t widgetId;
    std::uint32_t layoutId;
};

CPDField* attach(CPDFieldTree& tree, const FormString& fullName, Atom type, MovingWidget moving)
{
    CPDField* field = tree.addWidgetToField(fullName, type, moving.annotation);
    // The tree makes a new widget object for the same annotation, so the ids have to be set again.
    if (CWidget* widget = field ? field->findWidget(moving.annotation) : nullptr) {
        widget->setWidgetId(moving.widgetId);
        widget->setLayoutId(moving.layoutId);
    }
    return field;
}

}

void CPDField::copyKeysTo(CosObj destination, bool move, bool withName)
{
    if (withName)
        CopyDictEntry(dictionary_, "T"_atom, destination, move);
    for (const Atom key : {"FT"_atom, "Ff"_atom, "DV"_atom, "V"_atom, "TU"_atom, "TM"_atom})
        CopyDictEntry(dictionary_, key, destination, move);
    // A move takes only from the dictionary's own actions. Triggers go over one by one, so that
    // others in either dictionary stay where they are.
    if (CosObj actions = move ? GetOwnDictEntry(dictionary_, "AA"_atom) : readEntry("AA"_atom);
        IsDict(actions))
        for (int i = firstFieldTrigger; i <= lastFieldTrigger; ++i)
            if (const Atom trigger = TriggerAtom(i); Cos.dictHasKey(actions, trigger))
                CopyDictEntry(
                    actions, trigger, GetOrCreateOwnDictEntry(destination, "AA"_atom), move);
    // A default appearance that the destination has already wins over the field's.
    if (!Cos.dictHasKey(destination, "DA"_atom))
        CopyDictEntry(dictionary_, "DA"_atom, destination, move);
}

void CPDField::removeKeys(bool withName)
{
    // Without the name only the values go, and the field keeps its type, flags and actions.
    for (const Atom key : {"DV"_atom, "V"_atom})
        Cos.removeDictEntry(dictionary_, key);
    if (!withName)
        return;
    for (const Atom key : {"T"_atom, "FT"_atom, "Ff"_atom, "TU"_atom, "TM"_atom})
        Cos.removeDictEntry(dictionary_, key);
    if (CosObj actions = GetOwnDictEntry(dictionary_, "AA"_atom); IsDict(actions)) {
        // The order knows the field by its full name, and its entry goes before the action that
        // gave it a place there.
        if (Cos.dictHasKey(actions, "C"_atom))
            RemoveFieldFromCalcOrder(this);
        for (int i = firstFieldTrigger; i <= lastFieldTrigger; ++i)
            Cos.removeDictEntry(actions, TriggerAtom(i));
    }
}

CPDField* CPDField::rename(const FormString& newName, PDAnnot widget, bool undoable)
{
    if (newName == fullName_)
        return this;
    CPDFieldTree& tree = tree_;
    // The layout of an XFA form gives names that last for a moment, which nothing follows.
    FieldRenaming renaming{undoable || IsRestoringField() ? getDocument() : nullptr};
    // Copied now, because this object may be gone when they are needed for `renaming`.
    const FormString oldName = fullName_;
    const CosObj formerDict = dictionary_;
    const CPDField* present = FindFieldByName(&tree, newName);
    // A field with widgets doesn't join a mere group of that name: it takes the name over.
    const bool joins = present && (present->hasWidgets() || !hasWidgets());
    if (!hasWidgets()) {
        // The rest of each name keeps its period: when "a.b" becomes "x", three characters go from
        // "a.b.c", and ".c" makes "x.c".
        const int prefix = fullName_.charCount();
        forEachTerminal([&](CPDField& field) {
            const FormString name = field.getFullName().substring(prefix);
            field.rename(FormString{newName}.append(name), nullptr, undoable);
        });
        renaming.add(oldName, newName, joins, formerDict);
        return FindFieldByName(&tree, newName);
    }

    // A refused name leaves all as it was, and the caller gets this same field back.
    if (CheckFieldName(&tree, newName, getType(), this, !widget) != FieldNameCheck::usable)
        return this;
    CPDField* target = FindFieldByName(&tree, newName);
    std::int32_t calcPlace = -1;
    // Must be looked up before the move, while the order still has the old name. A field at place
    // 2 is put in at 2 again under its new name. One that joins another leaves that one's place
    // alone.
    if (!target && HasCalculation(dictionary_))
        calcPlace = GetCalcOrderList(getDocument()).indexOfName(fullName_);

    // An answer goes along into a field that has none, which gets its own state back by undo.
    const bool bringsAnswer = undoable && joins && !IsBlankValue(readEntry("V"_atom))
        && IsBlankValue(target->readEntry("V"_atom));
    // With two different answers the target's stays, and this one is noted as lost further down.
    const bool losesAnswer = undoable && joins && !bringsAnswer
        && !IsBlankValue(readEntry("V"_atom))
        && !CosObjectsEquivalent(readEntry("V"_atom), target->readEntry("V"_atom));
    // Lives to the end of the function, so that the target's record and those of the moved widgets
    // fall into one group.
    const UndoGroup oneStep{bringsAnswer ? PeluView.findViewDoc(getDocument()) : nullptr};
    CosObj answer = nullptr;
    if (bringsAnswer) {
        // This field has widgets, so `joins` means that the target has some too, and there is a
        // first one to record.
        RecordFieldEdit(FieldEdit::propertyChange, target->getWidget(0), {}, nullptr);
        // A copy, since the entry itself may go when the widgets move.
        answer = Cos.copyObject(readEntry("V"_atom), Cos.getObjectDoc(dictionary_), false);
    }

    // One of several widgets that gets a name of its own becomes a new field, which is not to keep
    // the answer copied along with it.
    const bool isCopy = undoable && !joins && widget && getWidgetCount() > 1
        && !dynamic_cast<CChkBxBasedField*>(this); // those know which button was chosen
    // Listed beforehand, because each move changes the field's own list of widgets.
    std::vector<PDAnnot> annotations;
    if (widget)
        annotations.push_back(widget);
    else
        forEachWidget([&](CWidget& each) { annotations.push_back(each.getAnnot()); });
    // From here on this object may no longer exist: what follows uses local values and looks the
    // old name up afresh.
    CPDField* result = moveWidgets(newName, annotations, target, undoable);
    if (result && calcPlace >= 0)
        GetCalcOrderList(result->getDocument()).insertField(calcPlace, result);
    if (!result)
        return nullptr;
    renaming.add(oldName, newName, joins, formerDict);
    // While widgets remain under the old name, they still hold the answer and nothing is lost.
    if (losesAnswer && !FindFieldByName(&tree, oldName))
        renaming.addLostAnswer(oldName);
    if (isCopy) {
        const FieldGuard guard{*result};
        DropCopiedAnswer(*result);
        return guard ? result : nullptr;
    }
    // The states of buttons may get other names, and widgets that stay keep the answer.
    if (!answer || dynamic_cast<CChkBxBasedField*>(result) || FindFieldByName(&tree, oldName))
        return result;
    // Setting the value may cost the field its life, and then the caller gets null instead of a
    // dangling pointer.
    const FieldGuard guard{*result};
    if (result->setValue(answer, "V"_atom) && guard)
        result->regenerateAppearances({}, false);
    return guard ? result : nullptr;
}

CPDField* CPDField::moveWidgets(const FormString& newName, const std::vector<PDAnnot>& annotations,
    const CPDField* target, bool undoable)
{
    // The name of a group is free once the group has lost its last field, which is this one.
    const bool attachAtEnd = target && !target->hasWidgets();
    const bool joins = target && !attachAtEnd;
    const bool movesAll = annotations.size() == getWidgetCount();
    const Atom type = getType();
    CPDFieldTree& tree = tree_;
    CPDField* result = nullptr;
    std::vector<MovingWidget> moving;
    const PDDoc document = getDocument();
    const FormString oldName = fullName_;
    const FieldGuard guard{*this};
    tree.joinNamesakes(this);
    // What its group has told it so far goes along.
    for (const Atom key : {"V"_atom, "DV"_atom})
        if (IsNull(Cos.getDictEntry(dictionary_, key)) && !IsNull(GetGroupValue(dictionary_, key)))
            CopyDictEntry(dictionary_, key, dictionary_, false, true);
    for (PDAnnot annotation : annotations) {
        // The field may have gone with the widget before, and then there is nothing left to move.
        CWidget* widget = guard ? findWidget(annotation) : nullptr;
        if (!widget)
            break;
        if (undoable)
            RecordFieldEdit(FieldEdit::propertyChange, widget, newName, nullptr);
        moving.push_back({annotation, widget->getWidgetId(), widget->getLayoutId()});

        CosObj dictionary = widget->getAnnotDict();
        // Only the first widget brings the field's entries, and only to a name that no field with
        // widgets has. A sole widget takes the field's dictionary over, and one of several gets
        // copies without the name. A widget that brings nothing but shares the field's dictionary
        // must lose those entries, or they would compete with the target's.
        const bool bringsField = !joins && annotation == annotations.front();
        if (bringsField && getWidgetCount() == 1)
            tree.mergeFieldIntoWidget(this);
        else if (bringsField)
            copyKeysTo(dictionary, false, false);
        else if (dictionary == dictionary_)
            removeKeys(true);
        {
            const RenamingMark mark{dictionary};
            tree.removeWidget(this, annotation, !movesAll);
        }
        // Attached at once, the first widget makes the field that the next ones join. For the name
        // of a group they all wait until the loop has emptied the old field.
        if (!attachAtEnd) {
            result = attach(tree, newName, type, moving.back());
            moving.clear();
        }
    }
    for (const MovingWidget& last : moving)
        result = attach(tree, newName, type, last);
    // The script is found by the old name, so it stays while a field still has that. Both
    // arguments are copies from before the move.
    if (result && type == "Barcode"_atom && !FindFieldByName(&tree, oldName))
        RemovePMDFieldScript(document, oldName.toText());
    return result;
}
