/*
 * Collects what fields held before scripts changed them, so that undo can put it back. Step
 * objects place a set of former values in the one slot behind ValueStep::current() and give the
 * slot back when they end, so they must nest like a stack. The Keep functions run before a change
 * and write into the set in the slot, or keep nothing when it is null. As a step ends, its set
 * goes to the undo list, waits with an open edit, or is forgotten.
 */
#include "forms/fields/undo/value_steps.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/above/xfa_rows.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/kinds/check_box/shown_value.h"
#include "forms/fields/kinds/push_button/button_field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <utility>

namespace {

struct TypedValues {
    CosObj field = nullptr;
    std::shared_ptr<FormerValues> values;
};
TypedValues typedValues; // changed by the keystrokes of the edit that goes on
TypedValues enteredValues; // changed by the clicks into it
ValueCounts valueCounts;

void forget(const std::shared_ptr<FormerValues>& values)
{
    if (values && values->hasCalculated)
        ++valueCounts.unkeptCalculations;
}

// The field that is edited in place; the null object for none.
CosObj findOpenEdit(ViewDoc view)
{
    const PageView pageView = PeluView.getPageView(view);
    const PDAnnot focus = pageView ? PeluView.getFocusAnnot(pageView) : nullptr;
    const CPDField* const field
        = focus && FindInPlaceEdit(pageView, focus) ? GetFieldFromAnnot(focus) : nullptr;
    return field ? field->getDict() : Cos.getNullObject();
}

// Builds a new set, as the undo list may share the changed one by now. What an earlier click in
// the same edit kept is merged last and so wins.
void keepEntry(CosObj field, const FormerValues& changed)
{
    if (changed.count() == 0)
        return;
    const auto values = std::make_shared<FormerValues>();
    values->keepOlder(changed);
    if (enteredValues.field == field)
        values->keepOlder(*enteredValues.values);
    enteredValues = {field, values};
}

// An absent entry becomes an empty shadow, which newCopy() turns back into the null object. In PDF
// an entry with that value counts as absent.
CosObjShadow copyOfEntry(CosObj dictionary, Atom key)
{
    const CosObj value = Cos.getDictEntry(dictionary, key);
    return IsNull(value)
        ? CosObjShadow{}
        : CosObjShadow{CopyCosObject(Cos.getObjectDoc(dictionary), value, true, false)};
}

CosObjShadow copyOfIcon(CPDField& field) // which may be a photo
{
    const CosObj look = field.getType() == "Button"_atom
        ? Cos.getDictEntry(field.getWidget(0)->getAnnotDict(), "MK"_atom)
        : Cos.getNullObject();
    return IsDict(look) ? copyOfEntry(look, "I"_atom) : CosObjShadow{};
}

CosObj newCopy(const CosObjShadow& value, CosDoc document)
{
    return IsNull(value.getObject()) ? Cos.getNullObject()
                                     : CopyCosObject(document, value.getObject(), true, false);
}

// Where the pages are written anew for an entry, there is nothing to undo.
bool isKept(CPDField& field)
{
    if (!HasXFAForm(field.getDocument()))
        return true;
    const XFAFormOfFields* const form = FindXFAFormOfFields(field.getDocument(), true);
    const XFANode node = form && !form->needsDynamicRender(true) ? field.getXFANode(true) : nullptr;
    return node && !IsXFACalculated(*node);
}

}

FormerValues::Value FormerValues::read(CPDField& field)
{
    const CosObj dictionary = field.getDict();
    // The initialisers go by position and must follow the members of Value; the empty braces are
    // widgetFlags, filled below.
    Value value{dictionary, field.getWidget(0)->getWidgetId(), copyOfEntry(dictionary, "V"_atom),
        copyOfEntry(dictionary, "RV"_atom), copyOfEntry(dictionary, "I"_atom),
        copyOfEntry(dictionary, "Opt"_atom), copyOfIcon(field), field.getFlags(), {},
        FindLastXFARowMove(field)};
    field.forEachWidget([&](CWidget& widget) {
        value.widgetFlags.emplace_back(widget.getWidgetId(), widget.getAnnotFlags());
    });
    return value;
}

// The widget is looked up by number at each call, since it may be gone by the time of an undo. A
// row move since the reading also gives null, so that a value doesn't land in another row.
CWidget* FormerValues::Value::findWidget() const
{
    CWidget* const found = FindWidgetById(widget);
    return found && FindLastXFARowMove(*found->getField()) == rowMove ? found : nullptr;
}

// The insertion into known_ comes last, so a field that is turned down isn't marked as known. If a
// step turns 1 into 2 and then 3, only 1 is kept.
void FormerValues::keep(CPDField& field)
{
    // A file that a person has chosen is his choice alone.
    if (!isGivenUp_ && field.getWidget(0) // which a damaged file may lack
        && !(field.getType() == "Tx"_atom && field.getFlags() & flagFileSelect)
        && known_.insert(field.getDict()).second)
        values_.push_back(read(field));
}

void FormerValues::keep(XFANodeImpl& part, XFATag attribute)
{
    if (!isGivenUp_)
        xfaParts_.push_back({XFANode(&part), attribute, part.peekAttribute(attribute)});
}

void FormerValues::keepOlder(const FormerValues& older)
{
    if (isGivenUp_)
        return;
    xfaParts_.insert(xfaParts_.begin(), older.xfaParts_.begin(), older.xfaParts_.end());
    for (const Value& value : older.values_) {
        // The older value wins: if this set holds 2 and the older one 1, 1 remains. A field in
        // known_ but not in values_ was left out before and stays out.
        if (known_.insert(value.field).second)
            values_.push_back(value);
        else if (const auto newer = std::ranges::find(values_, value.field, &Value::field);
                 newer != values_.end())
            *newer = value;
    }
}

void FormerValues::leaveOut(CosObj field)
{
    known_.insert(field);
    std::erase_if(values_, [&](const Value& value) { return value.field == field; });
}

void FormerValues::leaveOutAllBut(CosObj field)
{
    std::erase_if(values_, [&](const Value& value) { return value.field != field; });
}

void FormerValues::giveUp()
{
    isGivenUp_ = true;
    values_.clear();
    xfaParts_.clear();
}

void FormerValues::dropUnchanged()
{
    // Other flags or options alone don't save the list. If a visit only unhides a field, its entry
    // survives the first pass, but hasOtherValue stays false and everything is cleared.
    bool hasOtherValue = false;
    std::erase_if(values_, [&](const Value& value) {
        const CWidget* widget = value.findWidget();
        if (!widget)
            return true;
        const Value present = read(*widget->getField());
        const bool isSame = CosObjectsEquivalent(present.value.getObject(), value.value.getObject())
            && CosObjectsEquivalent(present.icon.getObject(), value.icon.getObject());
        hasOtherValue |= !isSame;
        return isSame && present.flags == value.flags && present.widgetFlags == value.widgetFlags
            && CosObjectsEquivalent(present.options.getObject(), value.options.getObject());
    });
    if (!hasOtherValue)
        values_.clear();
}

CPDField* FormerValues::firstField() const
{
    const CWidget* widget = values_.empty() ? nullptr : values_.front().findWidget();
    return widget ? widget->getField() : nullptr;
}

bool FormerValues::hasLostEntry() const
{
    // A change from 12 to blank or to 13 counts; one from blank to 12 doesn't, since no entry is
    // lost.
    return std::ranges::any_of(values_, [](const Value& former) {
        const CWidget* const widget = former.findWidget();
        return widget && !(former.flags & flagReadOnly) && !IsBlankValue(former.value.getObject())
            && !CosObjectsEquivalent(former.value.getObject(),
                Cos.getDictEntry(widget->getField()->getDict(), "V"_atom));
    });
}

bool FormerValues::canRestore() const
{
    return std::ranges::any_of(values_, [](const Value& value) {
        const CWidget* widget = value.findWidget();
        return widget && !IsLockedBySignature(*widget->getField());
    });
}

// Writes only what differs. It runs before the value is set, so a list has its former options when
// its former value arrives.
void FormerValues::Value::restoreState(CPDField& field, const Value& present) const
{
    if (!CosObjectsEquivalent(present.options.getObject(), options.getObject()))
        Cos.putDictEntry(
            field.getDict(), "Opt"_atom, newCopy(options, Cos.getObjectDoc(field.getDict())));
    if (auto* const button = dynamic_cast<CButtonField*>(&field);
        button && !CosObjectsEquivalent(present.icon.getObject(), icon.getObject()))
        button->setIcon(newCopy(icon, Cos.getObjectDoc(field.getDict())), "I"_atom);
    if (present.flags != flags)
        field.setFlags(CPDField::replaceFlags, flags);
    for (const auto& [id, shown] : widgetFlags)
        if (CWidget* const each = FindWidgetById(id); each && each->getAnnotFlags() != shown)
            each->setAnnotFlags(shown, CWidget::replaceAnnotFlags);
}

// The items of a list that depends on another one. The document's field follows.
static void restoreXFAItems(CPDField& field, CosObj options)
{
    XFAFieldImpl* const list = AsXFAField(field.getXFANode(true));
    if (!list || GetXFATag(PeekXFAWidget(*list)) != XFATag::choiceList)
        return;
    const auto textOf
        = [](CosObj text) { return XQStringFromFormString(FormString::fromCosObj(text)); };
    list->clearItems();
    for (const CosObj option : IsArray(options) ? GetArrayItems(options) : std::vector<CosObj>{}) {
        const std::vector<CosObj> pair
            = IsArray(option) ? GetArrayItems(option) : std::vector{option};
        // An option is a pair of export value and shown text, or one text for both: the pair 1,
        // One calls addItem with One and 1, a plain One with One twice.
        if (!pair.empty())
            list->addItem(textOf(pair.back()), textOf(pair.front()));
    }
}

// Swaps instead of just writing, so the same set serves undo and then redo. Entries whose field is
// gone or locked are skipped and stay as they are.
void FormerValues::restore(ViewDoc view)
{
    for (Value& value : values_) {
        CWidget* widget = value.findWidget();
        CPDField* field = widget ? widget->getField() : nullptr;
        if (!field || IsLockedBySignature(*field))
            continue;
        const FieldGuard guard{*field};
        Value present = read(*field);
        const CosDoc document = Cos.getObjectDoc(field->getDict());
        if (!HasXFAForm(field->getDocument())) // which shows, offers and locks by itself
            value.restoreState(*field, present);
        else if (!CosObjectsEquivalent(present.options.getObject(), value.options.getObject()))
            restoreXFAItems(*field, value.options.getObject());
        // A plain value goes to the CPDField version by its qualified name, past any override in
        // the field's own class.
        if (!IsNull(value.richValue.getObject()))
            field->setValue(newCopy(value.richValue, document), "V"_atom);
        else
            field->CPDField::setValue(newCopy(value.value, document), "V"_atom);
        // Setting the value may end the field, so the guard is asked before the field is touched
        // again.
        if (!guard)
            continue;
        // Of several items that export the same, one was chosen.
        Cos.putDictEntry(field->getDict(), "I"_atom, newCopy(value.indices, document));
        ShowFieldValue(*field);
        if (guard)
            field->forEachWidget(
                [&](CWidget& each) { InvalidateAnnotInAllViews(view, each.getAnnot()); });
        value = std::move(present);
    }
    std::ranges::reverse(xfaParts_); // the last change goes back first, and comes back last
    // If an attribute went from a to b to c, the parts hold a and b. Backwards, b is set and c
    // stored, then a is set and b stored. The next call reverses that list and sets b, then c.
    for (XFAPart& part : xfaParts_)
        if (part.node->getModel() && part.node->checkAncestorPerms()) {
            const XFAAttribute present = part.node->peekAttribute(part.attribute);
            part.node->setAttribute(std::exchange(part.value, present), part.attribute);
        }
}

std::shared_ptr<FormerValues>& ValueStep::current()
{
    static std::shared_ptr<FormerValues> values;
    return values;
}

// A gesture or leaving step starts its own set. A command or commit joins a set that is in the
// slot, and so does entering unless that set is of keystrokes. A step that joins leaves the slot
// alone and does nothing at its end.
ValueStep::ValueStep(ViewDoc view, Kind kind)
    : view_{view}
    , kind_{kind}
    , isPart_{current()
          && (kind == command || kind == commit
              || (kind == entering && !current()->isOfKeystrokes))}
{
    if (!isPart_)
        outer_ = std::exchange(current(), std::make_shared<FormerValues>());
}

ValueStep::ValueStep(ViewDoc view, Kind kind, CPDField& field)
    : ValueStep{view, kind}
{
    field_ = field.getDict();
    const auto hasChanged = [&](const TypedValues& pending) {
        return pending.field == field_ && pending.values->count() > 0;
    };
    // With nothing waiting for the field, its edit may be recorded already. That edit's set then
    // replaces the fresh one, so changes by the leaving scripts join its undo step.
    if (kind == leaving && !hasChanged(typedValues) && !hasChanged(enteredValues))
        if (auto values = FindLatestEditValues(field))
            current() = std::move(values);
}

ValueStep::~ValueStep()
{
    if (isPart_)
        return;
    // The outer set must be back before the finishing starts, or changes made meanwhile would go
    // into the set being finished.
    const auto changed = std::exchange(current(), std::move(outer_));
    // Leaving is handled first because finishLeaving() has to empty the waiting sets even when the
    // view is gone. A commit that gets past isRecorded has a set that nobody recorded.
    if (kind_ == leaving)
        finishLeaving(changed);
    else if (changed->isRecorded)
        return;
    else if (kind_ == commit || !IsViewDocAlive(view_))
        forget(changed);
    else
        tryHost([&] { kind_ == entering ? finishEntering(changed) : finishAction(changed); });
}

void ValueStep::finishAction(const std::shared_ptr<FormerValues>& changed)
{
    RecordValueChanges(changed, view_);
    // The host drops the steps that an open edit has in its list when that ends.
    const CosObj edited = kind_ == gesture ? findOpenEdit(view_) : Cos.getNullObject();
    if (!IsNull(edited))
        keepEntry(edited, *changed);
}

void ValueStep::finishLeaving(const std::shared_ptr<FormerValues>& changed)
{
    // Both are emptied before the first return, so nothing of this edit reaches the next one.
    const TypedValues typed = std::exchange(typedValues, {});
    const TypedValues entered = std::exchange(enteredValues, {});
    if (changed->isRecorded)
        return forget(typed.values);
    // The set merged last wins. If a click made 1 into 2, a key 3 and the leaving script 4,
    // changed holds 3, typed 2 and entered 1; this order leaves 1.
    for (const TypedValues& before : {typed, entered})
        if (before.field == field_) {
            changed->keepOlder(*before.values);
            // keepOlder() doesn't carry this flag over.
            changed->hasCalculated |= before.values->hasCalculated;
        }
    if (!IsViewDocAlive(view_) || !changed->hasLostEntry())
        return forget(changed);
    tryHost([&] {
        if (!TakeBackForUndo(*changed, field_, view_))
            RecordValueChanges(changed, view_);
    });
}

// Fields with a hint in them lose that at each visit, and most get it back as they are left.
void ValueStep::finishEntering(const std::shared_ptr<FormerValues>& changed)
{
    changed->dropUnchanged();
    if (TakeBackForUndo(*changed, field_, view_))
        return;
    // Copied while changed is still complete. If another field has lost an entry, that becomes a
    // step of its own and only the entered field's value waits for the edit; otherwise all of them
    // wait.
    const auto own = std::make_shared<FormerValues>();
    own->keepOlder(*changed);
    changed->leaveOut(field_);
    if (changed->hasLostEntry()) {
        own->leaveOutAllBut(field_);
        RecordValueChanges(changed, view_);
    } else {
        forget(changed);
    }
    keepEntry(field_, *own);
}

std::shared_ptr<FormerValues> ValueStep::takeEntry(CPDField& field)
{
    return enteredValues.field == field.getDict() ? std::exchange(enteredValues, {}).values
                                                  : nullptr;
}

KeystrokeStep::KeystrokeStep(CPDField& field)
{
    // Further keystrokes in the same field use the same set, so the state before the first one
    // counts: a total that goes from 0 to 1 to 12 is kept as 0.
    if (typedValues.field != field.getDict()) {
        typedValues = {field.getDict(), std::make_shared<FormerValues>()};
        typedValues.values->isOfKeystrokes = true;
    }
    outer_ = std::exchange(ValueStep::current(), typedValues.values);
}

KeystrokeStep::~KeystrokeStep()
{
    ValueStep::current() = std::move(outer_);
}

std::shared_ptr<FormerValues> KeystrokeStep::take(CPDField& field)
{
    return typedValues.field == field.getDict() ? std::exchange(typedValues, {}).values : nullptr;
}

// With null in the slot the Keep functions store nothing, while NoteCalculation() counts a
// calculation as unkept at once.
UnkeptValues::UnkeptValues()
    : outer_{std::exchange(ValueStep::current(), nullptr)}
{
}

UnkeptValues::~UnkeptValues()
{
    ValueStep::current() = std::move(outer_);
}

void KeepFormerValue(CPDField& field)
{
    ++valueCounts.changes;
    KeepFormerState(field);
}

void KeepFormerState(CPDField& field)
{
    if (const auto& values = ValueStep::current(); values && isKept(field))
        values->keep(field);
}

void KeepFormerXFAState(XFAObjectImpl& object, std::string_view property)
{
    const auto& values = ValueStep::current();
    auto* const node = values ? castObject<XFANodeImpl>(&object) : nullptr;
    if (!node || !node->isContainer())
        return;
    for (const XFATag attribute : {XFATag::presence, XFATag::access})
        if (property == GetXFATagAtom(attribute).view() && node->isValidAttribute(attribute))
            values->keep(*node, attribute);
}

void DropFormerValues()
{
    // A new set replaces the old one, which typedValues or the undo list may still share. Unlike
    // after giveUp(), later changes are kept.
    if (auto& values = ValueStep::current())
        values = std::make_shared<FormerValues>();
}

void DropValuesOfRows()
{
    if (const auto& values = ValueStep::current())
        values->giveUp();
}

void NoteCalculation()
{
    // With a set the count waits: forget() adds it if the set is let go unrecorded.
    if (const auto& values = ValueStep::current())
        values->hasCalculated = true;
    else
        ++valueCounts.unkeptCalculations;
}

const ValueCounts& GetValueCounts()
{
    return valueCounts;
}
