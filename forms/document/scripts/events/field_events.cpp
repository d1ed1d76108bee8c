/*
 * Runs a field's Keystroke, Validate and Format scripts when someone types, when a value is about
 * to be stored, when it is to be shown, and when a signature changes. Each run has its own
 * ScriptEvent, to which strings of the notification record are lent, so that what the script
 * writes lands in the record. Afterwards `result` tells that a Keystroke or Validate script
 * refused, and `changed` that a script wrote something. A commit runs Keystroke before Validate,
 * and the first refusal ends it. Dialogs try scripts through `tryScript`, without a record.
 */
#include "forms/document/scripts/events/field_events.h"

#include "forms/document/formdata/signed_changes.h"
#include "forms/document/pageview/annot_focus.h"
#include "forms/document/scripts/events/calculations.h"
#include "forms/document/scripts/events/entry_trial.h"
#include "forms/document/scripts/events/script_event.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/signing_and_mail.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/access/active_tools.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/written_numbers.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/edit_keys.h"
#include "forms/fields/support/replaced_entries.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/notifications.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pelu_view.h"

namespace {

constexpr std::int32_t chosenFromList = 0x30000000; // in the place of a selection's start

// Codes 3, line feed and carriage return give 2, a tab gives 3, and any other last key gives 1.
std::int32_t getCommitKey()
{
    enum : std::int32_t { byPointer = 1, byEnter = 2, byTab = 3 };
    const std::uint16_t key = GetLastEditKey();
    return key == 3 || key == '\n' || key == '\r' ? byEnter : key == '\t' ? byTab : byPointer;
}

// The listeners rely on this for a field that is not null. `ESHFT` is tested before its method is
// called, as the table may be absent.
bool canRunScripts(const FormsNotificationRecord& record)
{
    return record.field && ESHFT && ESHFT.isEngineEnabled();
}

void lendValue(ScriptEvent& event, FormsNotificationRecord& record)
{
    event.lend("esValue", record.value);
    if (IsRichTextField(*record.field))
        event.lend("richValue", record.richValue);
}

void readSelection(const ScriptEvent& event, FormsNotificationRecord& record)
{
    record.selectionStart = event.getInt("nSelStart", -1);
    record.selectionEnd = event.getInt("nSelEnd", -1);
}

void runKeystroke(FormsNotificationRecord& record)
{
    CPDField& field = *record.field;
    const FieldScript script{field, "K"_atom};
    if (!script)
        return;
    // Declared before the event, which borrows it, so that it is destroyed after the event.
    FormString exportValue;
    const KeystrokeStep step{field};
    ScriptEvent event{record.document, "Field"_atom, "Keystroke"_atom};
    event.putBool("bModified", false);
    lendValue(event, record);
    event.lend("esChange", record.change);
    if (IsRichTextField(field)) {
        event.lend("richChange", record.richChange);
        event.lend("richChangeEx", record.fullRichChange);
    }
    const std::int32_t keys = PeluView.getModifierKeys();
    auto* choice = dynamic_cast<CChoiceBasedField*>(&field);
    // Either bit marks a pick from the list: 0x10000000 is enough. The number is then no position
    // but goes into `flags` with the modifier keys. No selection is put in, so `readSelection`
    // gives -1 unless the script sets one.
    if (choice && record.selectionStart & chosenFromList) {
        event.putInt("flags", record.selectionStart | keys);
        exportValue = choice->exportValueForDisplay(record.change, FormString::utf16);
        if (exportValue)
            event.lend("esChangeEx", exportValue);
    } else {
        event.putInt("nSelStart", record.selectionStart);
        event.putInt("nSelEnd", record.selectionEnd);
        event.putInt("flags", keys);
        if (record.fieldIsFull) {
            event.putBool("bFieldIsFull", true);
            event.lend("esChangeEx", record.fullChange);
        }
    }
    event.setTarget(field, script.action);
    event.run(script.text);

    // Turned round: a false rc makes `result` true, which means refused.
    record.result = !event.isAccepted();
    readSelection(event, record);
    record.changed = event.isModified();
    if (!record.result)
        record.change.convertTo(FormString::utf16);
}

// To whoever typed it. What a script has written is refused while he is on his way to another
// field, and what he types there is not for this one.
void sendFocusBack(CPDField& field)
{
    // In a calculation or inside another script nobody has just typed this value, so the focus
    // stays where it is.
    if (IsCalculating() || ESHFT.getCurrentContext())
        return;
    const CWidget* widget = field.getWidget(0);
    const ViewDoc view = PeluView.findViewDoc(field.getDocument());
    if (widget && view && IsSelectOrHandToolActive())
        ScheduleShowAnnot(view, widget->getAnnot());
}

// The Keystroke or the Validate script of a commit. False when the commit has come to its end.
bool runCommitScript(FormsNotificationRecord& record, Atom trigger)
{
    CPDField& field = *record.field;
    const FieldScript script{field, trigger};
    if (!script)
        return true;
    const bool isKeystroke = trigger == "K"_atom;
    // Turns false when the script deletes the field. After the run `field` may be used only if the
    // guard still holds, and a deleted field counts as a refusal.
    const FieldGuard guard{field};
    ScriptEvent event{
        record.document, "Field"_atom, isKeystroke ? "Keystroke"_atom : "Validate"_atom};
    // Validate sees the value in the form made for scripts. Unless the script writes to it, this
    // copy goes back into the record, so that the converted form does not replace what was
    // entered.
    const FormString stored = record.value;
    if (!isKeystroke) // which makes the number of what was typed itself
        record.value = ValueForScripts(field, stored);
    lendValue(event, record);
    if (isKeystroke) {
        event.putBool("bWillCommit", true);
        event.putBool("bSilenceErrors", IsCompletingAnswer());
        event.putInt("nCommitKey", getCommitKey());
    }
    event.setTarget(field, script.action);
    event.run(script.text);

    record.result = !event.isAccepted() || !guard;
    if (isKeystroke)
        readSelection(event, record);
    // What the Keystroke script wrote counts, also when the Validate script leaves it alone.
    record.changed |= event.isModified();
    if (!event.isModified())
        record.value = stored;
    if (!record.result)
        record.value.convertTo(FormString::utf16);
    else if (guard)
        sendFocusBack(field);
    return !record.result;
}

// What a person or a script gives with three decimals has no groups of thousands. A default stays
// as it was written.
void markDecimals(FormsNotificationRecord& record)
{
    CPDField& field = *record.field;
    if (field.getType() != "Tx"_atom || record.value == field.getDVText(FormString::utf16))
        return;
    // Done after each of the two scripts, because either can write a number anew. `changed` is set
    // only when marking has altered the text.
    FormString marked = MarkDecimals(field, record.value);
    if (marked == record.value)
        return;
    record.value = std::move(marked);
    record.changed = true;
}

// What is about to be the field's value was typed where everybody could read it.
void noteIfMadePassword(const FormsNotificationRecord& record)
{
    const ViewDoc view = PeluView.findViewDoc(record.document);
    if (view && record.field->getType() == "Tx"_atom && record.field->getFlags() & flagPassword)
        GetViewDocState(view).madePasswords[record.field->getFullName().toText().utf8()]
            = record.value.toText().utf8();
}

// For dialogs, which try scripts that no field need have yet.
template <class Prepare>
bool tryScript(const FieldScripts& scripts, Atom trigger, CPDField* field, Prepare&& prepare)
{
    const bool isKeystroke = trigger == "K"_atom;
    const CAS::Text& script = isKeystroke ? scripts.keystroke : scripts.validate;
    // Without a script there is nothing that could refuse, so the trial succeeds.
    if (script.isEmpty())
        return true;
    ScriptEvent event{
        scripts.document, "Field"_atom, isKeystroke ? "Keystroke"_atom : "Validate"_atom};
    event.setTarget(field);
    event.putBool("bSilenceErrors", true);
    // Comes last before the run, so it can add to the entries above. What it lends must outlive
    // the event.
    prepare(event);
    event.run(FormString::fromText(script.handle()));
    return event.isAccepted();
}

// The field of the signature, unless an interactive XFA form has taken the event.
CPDField* offerToXFAForm(const SignatureEvent& event)
{
    // Stands before the search for the field, so the pages are kept even when the annotation has
    // none.
    if (piDocumentContext* signedForm
        = event.number == SignatureEvent::didSign ? FindDocumentContext(event.document) : nullptr)
        KeepSignedXFAPages(*signedForm);
    CPDField* field = GetFieldFromAnnot(event.annotation, event.document);
    piDocumentContext* context = field ? FindDocumentContext(event.document, true) : nullptr;
    if (!context || !context->isInteractiveForm())
        return field;
    FireXFASignatureChange(*context, *field);
    return nullptr;
}

void OnSignatureEvent(const SignatureEvent* event, void*)
{
    ForgetSignatureLocks(event->document);
    // Two separate tries, so that an error while noting the struck-out entries does not keep the
    // Format script from running.
    if (CPDField* const field = GetFieldFromAnnot(event->annotation, event->document))
        tryHost([&] { NoteStruckOutEntries(event->document, field->getDict()); });
    tryHost([&] {
        FormsNotificationRecord record;
        record.document = event->document;
        record.field = offerToXFAForm(*event);
        if (!record.field)
            return;
        record.value = record.field->getValueKey(FormString::utf16);
        RunFieldFormatEvent(record, true);
    });
}

void OnSignatureEventXFA(const SignatureEvent* event, void*)
{
    // What is remembered of locks and of the signer goes before the XFA form hears of the event.
    // No Format script runs here, even when a field comes back.
    ForgetSignatureLocks(event->document);
    ForgetEntriesOfSigner(event->document);
    tryHost([&] { offerToXFAForm(*event); });
}

}

void OnFieldValidateChange(FormsNotificationRecord* record, void*)
{
    if (canRunScripts(*record))
        tryHost([&] { runKeystroke(*record); });
}

void OnFieldValueWillChange(FormsNotificationRecord* record, void*)
{
    const auto runBoth = [&] {
        // Read before the scripts run: only a field that becomes a password field during this
        // commit is noted, not one that already was.
        const bool wasPassword = record->field->getFlags() & flagPassword;
        FormString entered = record->value;
        // `result` is tested as well, because without a Keystroke script the call returns true and
        // leaves a refusal that the record came with.
        if (!runCommitScript(*record, "K"_atom) || record->result)
            return;
        markDecimals(*record);
        // In such a field only what happens from Validate on counts as rewriting. In others, ` one
        // ` trimmed to `one` by Keystroke is noted with ` one ` as the entry.
        if (HasBuiltInFormat(*record->field)) // which writes the same day or amount in its own way
            entered = record->value;
        if (!runCommitScript(*record, "V"_atom))
            return;
        markDecimals(*record);
        if (record->value != entered)
            NoteRewrittenEntry(*record->field, entered);
        if (!wasPassword)
            noteIfMadePassword(*record);
    };
    const bool isKept = KeptAnswers::areBeingSet() && !EntryTrial::getCurrent();
    // A nonzero return of tryHost refuses the commit, whatever the scripts had left in the record.
    if (canRunScripts(*record) && !IsRestoringField() && !isKept && tryHost(runBoth))
        record->result = 1;
}

void OnFieldWillGenerateDisplay(FormsNotificationRecord* record, void*)
{
    RunFieldFormatEvent(*record, false);
}

void RunFieldFormatEvent(FormsNotificationRecord& record, bool force)
{
    if (!canRunScripts(record) || (!force && record.field->getType() == "Sig"_atom))
        return;
    tryHost([&] {
        const FieldScript script{*record.field, "F"_atom};
        if (!script)
            return;
        ScriptEvent event{record.document, "Field"_atom, "Format"_atom};
        // The script sees the number in the form that ReadStoredNumber gives. If it writes nothing
        // the stored text returns, so that the converted number does not show up in its place.
        const FormString stored = record.value;
        record.value = ReadStoredNumber(*record.field, stored);
        lendValue(event, record);
        event.putInt("nCommitKey", getCommitKey());
        event.setTarget(*record.field, script.action);
        event.run(script.text);
        // `event.rc` is not asked for: a Format script cannot refuse.
        record.changed = event.isModified();
        if (!record.changed)
            record.value = stored;
        record.value.convertTo(FormString::pdfText);
    });
}

// `value` is a copy, so what the script writes to it is lost and only the verdict reaches the
// caller.
bool RunFieldCommitValidate(
    FormString value, const FieldScripts& scripts, Atom trigger, CPDField* field)
{
    return tryScript(scripts, trigger, field, [&](ScriptEvent& event) {
        event.putBool("bWillCommit", trigger == "K"_atom);
        event.lend("esValue", value);
    });
}

// `text` is the caller's own string, so he finds in it what the script makes of the change.
bool RunFieldKeystrokeValidate(FormString& text, const FieldScripts& scripts, Atom trigger,
    CPDField* field, std::uint32_t selectionStart, std::uint32_t selectionEnd)
{
    FormString value(nullptr, FormString::utf16);
    return tryScript(scripts, trigger, field, [&](ScriptEvent& event) {
        event.putInt("nSelStart", static_cast<std::int32_t>(selectionStart));
        event.putInt("nSelEnd", static_cast<std::int32_t>(selectionEnd));
        event.putBool("bWillCommit", false);
        event.lend("esValue", value);
        event.lend("esChange", text);
    });
}

void OnDigSigLoaded(void*, void*)
{
    // Takes itself off the list first, so that a later notification does not register the
    // callbacks below again.
    PeluView.unregisterNamedNotification("DigSig", hostCallback<OnDigSigLoaded>(), nullptr);
    if (!DigSigHFT)
        return;
    DigSigHFT.registerEventCallback(
        SignatureEvent::didSign, hostCallback<OnSignatureEvent>(), nullptr, 0);
    DigSigHFT.registerEventCallback(
        SignatureEvent::didClear, hostCallback<OnSignatureEventXFA>(), nullptr, 0);
    // The script above may fill in what the signature locks.
    DigSigHFT.registerEventCallback(SignatureEvent::signingEnded,
        hostCallback<[](const SignatureEvent* event, void*) {
            // Forgotten once more, as scripts may have asked for the locks since the signing
            // event.
            ForgetSignatureLocks(event->document);
            tryHost([&] { NoteEntriesOfSigner(event->document); });
        }>(),
        nullptr, 0);
}
