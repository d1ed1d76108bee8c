/*
 * Receives the host's notifications about the document's fields and brings them into the XFA form.
 * A keystroke fires the change and full events, whose scripts may alter it; a value about to
 * change can be stopped; one that has changed goes through piFieldValueBridge and is followed by
 * recalculation and validation. The handlers get their form from listeningForm, which gives none
 * while the form itself writes fields, so its own writes don't come back as entries. They stop a
 * change by setting the record's result to 1, and they run only once RegisterXFAFieldListeners was
 * called.
 */
#include "forms/document/xfa_form/accessibility/event_reports.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/events/validation_messages.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/missing_rows.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/above/passed_keys.h"
#include "forms/fields/base/field.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/pelu_view.h"

namespace {

enum ModifierKey : std::int16_t { shiftKey = 1, controlKey = 2 };
// In the place of a selection: an item of a list takes the place of the whole text.
constexpr std::int32_t replacesAll = 0x10000000 | 0x20000000;

// Null while the plug-in itself writes the fields, too.
piDocumentContext* listeningForm(const FormsNotificationRecord& record)
{
    piDocumentContext* form = record.field ? FindDocumentContext(record.document, true) : nullptr;
    return form && !form->fields().isChangingItems() ? form : nullptr;
}

xqString textOf(const FormString& text)
{
    return text ? XQStringFromFormString(text) : xqString::getEmpty();
}

void OnZazoFormValueDidChange(FormsNotificationRecord* record, void*)
{
    // Held for the whole call, since applying the value runs scripts. These may close the
    // document, which is why getDocument() is asked again before the action is recorded.
    const xqRef<piDocumentContext> form = listeningForm(*record);
    if (!form)
        return;
    CPDField& field = *record->field;
    const XFANode node = field.getXFANode(true);
    if (!node) {
        // With no form model yet, there is no node to take the value, so the field's name is noted
        // instead.
        if (!form->getFormModel())
            form->fields().typedNames.insert(XQStringFromFormString(field.getFullName()));
        return;
    }
    const bool isRich = field.getType() == "Tx"_atom && field.getFlags() & flagRichText;
    // The record has only the words of a rich text; its formatting is read from the field's RV
    // entry.
    const xqString value = isRich
        ? textOf(FormString::fromCosObj(Cos.getDictEntry(field.getDict(), "RV"_atom)))
        : textOf(record->value);
    ReportingEngineErrors([&] { form->fields().applyValue(field, node, value); });
    if (form->getDocument() && form->needsDynamicRender(true) && form->rendering().getLayout())
        RecordXFAFieldAction(record->document,
            form->rendering().getLayout()->getFirstLayoutNode(*node), XFAActivityCode::change);
}

// What is written into the field of a row that the form has lost would be in no data.
// False where the form allows no such row.
bool hasRowFor(
    piDocumentContext& form, const FormsNotificationRecord& record, const FormString& text)
{
    // A row is made only for a text that isn't empty, in a static interactive form whose field has
    // no node. Emptying such a field loses nothing and needs no row.
    const bool mayLackRow = !form.needsDynamicRender(true) && form.isInteractiveForm()
        && !textOf(text).isEmpty() && !record.field->getXFANode(true);
    return !mayLackRow || ReportingEngineErrors([&] { MakeMissingRows(form, *record.field); });
}

void OnZazoFormValueWillChange(FormsNotificationRecord* record, void*)
{
    const xqRef<piDocumentContext> form = listeningForm(*record);
    if (form && !hasRowFor(*form, *record, record->value)) {
        record->result = 1;
        return;
    }
    // applyValue turns asksForOverride off while it recalculates, so results of calculations don't
    // ask the person. Without a view there is nobody to ask.
    if (!form || !form->fields().asksForOverride || !PeluView.findViewDoc(record->document))
        return;
    const XFANode node = record->field->getXFANode(true);
    if (node && !form->fields().confirmCalculateOverride(node))
        record->result = 1;
}

XFAEventInfo eventOf(const FormsNotificationRecord& record, const XFANode& node)
{
    XFAEventInfo event;
    event.prevText = textOf(record.value);
    event.prevContentType = event.newContentType
        = record.field->getFlags() & flagRichText ? "allowRichText"_xq : "plainTextOnly"_xq;
    const xqString change = textOf(record.change);
    if (record.selectionStart & replacesAll) {
        event.newText = event.fullText = change;
    } else {
        // Negative positions count as 0, and a selection that ends at or before its start replaces
        // nothing and only inserts. With "1234", a selection from 1 to 3 and the change "x", the
        // new text is "1x4".
        const auto start = static_cast<std::size_t>(std::max(record.selectionStart, 0));
        const auto end = static_cast<std::size_t>(std::max(record.selectionEnd, 0));
        const std::size_t count = end > start ? end - start : 0;
        const auto with = [&](const xqString& part) {
            xqString text = event.prevText;
            return text.replaceCodePoints(part.view(), start, count);
        };
        event.newText = with(change);
        // Both texts are built from the previous one and not from each other. They differ only
        // where the record has a fullChange besides its change.
        event.fullText = record.fullChange ? with(textOf(record.fullChange)) : event.newText;
    }
    event.target = node;
    return event;
}

// What scripts have made of the change.
void takeBack(
    const XFAEventInfo& event, const XFAEventInfo& before, FormsNotificationRecord& record)
{
    // An event that came back as it was sent, or empty, leaves the record alone. Otherwise the
    // host is given the scripts' selection and text, and changed tells it to use them.
    if (event == before || event == XFAEventInfo())
        return;
    record.result = 0;
    record.selectionStart = event.selStart;
    record.selectionEnd = event.selEnd;
    record.changed = 1;
    record.change = NewFormStringFromXQString(event.change).as(FormString::utf16);
}

// Whoever picks the item or day again that is there already has changed nothing. Of a list box, the
// field has what was picked last once it is left.
bool isPickedAgain(
    piDocumentContext& form, const FormsNotificationRecord& record, const XFANode& node)
{
    XFAFieldImpl* const field = AsXFAField(node);
    const XFAEventInfo change = eventOf(record, node);
    if (!field || change.newText.isEmpty())
        return false;
    // A change that replaces the whole text is compared with the text before it. Without that mark
    // only dates and times are checked, as a typed character may well leave other texts alike.
    if (record.field->getType() != "ListBox"_atom)
        return record.selectionStart & replacesAll
            ? change.newText == change.prevText
            : HoldsXFADateOrTime(*field) && SaysXFAText(*node, change.newText);
    // A list box that holds A and has B and then A picked must report both, though its stored
    // value is still A. So the last pick of this list is compared, and the stored value only for
    // the first pick. The old text has to be copied before it is overwritten.
    auto& [list, text] = form.fields().pickedLast;
    const xqString before = list == node ? text : ShowXFAValue(*field, GetXFARawValueText(*node));
    list = node;
    text = change.newText;
    return change.newText == before;
}

void OnZazoFormKeystroke(FormsNotificationRecord* record, void*)
{
    const xqRef<piDocumentContext> form = listeningForm(*record);
    if (form && !hasRowFor(*form, *record, record->change)) {
        record->result = 1;
        return;
    }
    const XFANode node = form ? record->field->getXFANode(true) : nullptr;
    // Without a form the node is null and fails the first test, so *form is not reached.
    if (!IsXFAKindOf(node, classFormField) || isPickedAgain(*form, *record, node))
        return;
    // Has to come before the events, whose scripts may change the node.
    if (form->needsDynamicRender(true))
        form->fields().droppedEdit.keepBefore(*node);
    const KeystrokeStep step{*record->field};
    ReportingEngineErrors([&] {
        XFAEventInfo change = eventOf(*record, node);
        change.change = textOf(record->change);
        change.name = XFAActivityCode::change;
        change.keyDown = form->isArrowDown;
        const std::int16_t keys = PeluView.getModifierKeys();
        change.modifier = keys & controlKey;
        change.shift = keys & shiftKey;
        change.selStart = record->selectionStart;
        change.selEnd = record->selectionEnd;
        // The event as it was sent is passed along, so only what scripts have altered gets into
        // the record.
        takeBack(form->events().fireEvent(XFAActivity::change, node, change), change, *record);
        if (!record->fieldIsFull || !form->getDocument())
            return;
        // Built anew from the record, so it starts from what the change event's scripts have left
        // there.
        XFAEventInfo full = eventOf(*record, node);
        full.name = XFAActivityCode::full;
        takeBack(form->events().fireEvent(XFAActivity::full, node, full), full, *record);
        // A part of a longer text that was pasted stays out of other fields.
        if (const std::u16string key = record->fullChange.units();
            key.size() == 1 && record->change.isEmpty())
            PassKeyOn(PeluView.findViewDoc(record->document), key.front());
    });
}

}

bool XFAFieldMirror::applyValue(CPDField& field, const XFANode& node, const xqString& value)
{
    const xqRef<piDocumentContext> held(&form_);
    // Read before the push, because the change event below reports it as the previous text.
    const xqString former = GetXFARawValueText(*node);
    // The field is getting its value now, so picks made before this no longer count for
    // isPickedAgain.
    pickedLast = {};
    if (!piFieldValueBridge(form_, field, node).pushToXFA(value, true))
        return false;
    // Only the message goes; the refusal stays marked, and whoever imports can still ask
    // TakeXFARefusal.
    if (form_.loading().isImporting)
        DropXFARefusalError(node);
    form_.loading().keepsStoredData = false;
    {
        // The exchange happens as the lambda is made, so the question is off during recalculation.
        // AtEnd restores the former setting even when an exception leaves the block, and only
        // after the validation, made later, is gone.
        const AtEnd end(
            [this, asked = std::exchange(asksForOverride, false)] { asksForOverride = asked; });
        const auto validation = NewXFAValidation(form_);
        form_.events().recalculate(validation.get());
    }
    XFANode target = node;
    // A group has no button of its own, so the event goes to its selected member. When none is
    // selected, no event is fired.
    if (auto* group = castObject<XFAExclGroupImpl>(node.get()))
        target = group->getSelectedMember();
    if (XFAFieldImpl* button = AsXFAField(target);
        button && GetXFATag(PeekXFAWidget(*button)) == XFATag::checkButton) {
        // For check buttons the change event comes here, after the value is stored and the form
        // recalculated. Its new text is that of the node, which for a member of a group is the
        // group's value.
        XFAEventInfo event;
        event.name = XFAActivityCode::change;
        event.target = target;
        event.prevText = former;
        event.change = event.newText = event.fullText = GetXFARawValueText(*node);
        form_.events().fireEvent(XFAActivity::change, target, event);
    }
    return true;
}

void RegisterXFAFieldListeners()
{
    using enum FormsNotification;
    AddFormsNotificationListener(FieldValueDidChange, hostCallback<OnZazoFormValueDidChange>());
    AddFormsNotificationListener(FieldValueWillChange, hostCallback<OnZazoFormValueWillChange>());
    AddFormsNotificationListener(FieldValidateChange, hostCallback<OnZazoFormKeystroke>());
}
