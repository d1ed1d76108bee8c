/*
 * Runs the calculation scripts of fields in the document's order and commits their results. The
 * ways in check whether calculations are possible, then mostly pass through RunFieldCalcOrderLoop
 * and RunFieldCalculateEvent to calculate, which handles one field. CalculationGuard is set
 * meanwhile, so that commits start no second run. AnswerPass and FirstCalculation can be reached
 * through static pointers while they live: NoteAskedField tells them what a script reads, and from
 * that they decide which results count or which changed totals the person hears of. Scripts may
 * remove fields or close the document, so both are looked up anew or guarded.
 */
#include "forms/document/scripts/events/calculations.h"

#include "forms/document/formdata/signed_changes.h"
#include "forms/document/scripts/events/entry_trial.h"
#include "forms/document/scripts/events/field_guards.h"
#include "forms/document/scripts/events/script_event.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/scripts/objects/field/field_object.h"
#include "forms/document/scripts/objects/script_aggregates.h"
#include "forms/document/scripts/objects/script_members.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/locale/dated_texts.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/actions/scripts_naming_fields.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/text/rich_text.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/form_writing.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/asked_lists.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/clock_reads.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>

namespace {

// The commits of a calculation start no further one.
class CalculationGuard {
public:
    // Guards must not be nested, since the inner one would clear the flag of the outer.
    // mayCalculate says no while one is set, and those who make a guard ask it first.
    CalculationGuard() { isSet = true; }
    ~CalculationGuard() { isSet = false; }
    CalculationGuard(const CalculationGuard&) = delete;
    CalculationGuard& operator=(const CalculationGuard&) = delete;

    // One flag for all documents: while one calculates, mayCalculate refuses the others too.
    static inline bool isSet = false;
    static inline bool isForBarcode = false;
};

// Nothing counts as 0, as in the calculations. Texts and dates have no number.
std::optional<double> numberIn(const FormString& value)
{
    const std::string text = value.toText().utf8();
    return text.empty() ? std::optional(0.0) : readNumericText(text);
}

std::u16string nameOf(const CPDField& field)
{
    // A name stays usable as a key after a script has removed the field, which a pointer would
    // not.
    return std::u16string{field.getFullName().units()};
}

// "6/25/2026" is none where a point stands between day and month. Scripts take times apart at the
// marks that the field writes: "18.00" is none beside "18:00".
bool isDateOrTimeOf(CPDField& field, const CAS::Text& text)
{
    HostTimeRec time;
    if (GetFieldDatePicture(field))
        return ParseFieldDateTime(field, text, time);
    const FieldScripts scripts = LoadFieldScripts(&field);
    // Fields with neither a date picture nor a time format have nothing to be checked, so any text
    // passes.
    if (scripts.category != "Time"_atom)
        return true;
    const std::string digits = "0123456789", written = text.utf8();
    // The characters of the picture serve as the allowed marks. Where it has a "t", the letters of
    // AM and PM are allowed too.
    std::string marks = GetTimePictureOrDefault(scripts).utf8();
    if (marks.find('t') != marks.npos)
        marks += "aApPmM";
    // At least one character must be no digit, and each must be a digit or a mark. With ":" in the
    // picture "18:00" passes, while "1800" lacks a mark and "18.00" has a wrong one.
    return written.find_first_not_of(digits) != written.npos
        && written.find_first_not_of(digits + marks) == written.npos;
}

// In an answer that was sent, only those calculations count that ask for a field that has changed:
// others would put 0 there for a total that somebody has written by hand. None counts that asks for
// the date, which would be today's. What has run tells that; the text of a script doesn't where it
// adds up in a loop, or calls a function of the document.
class AnswerPass {
public:
    // Where nobody knows what has changed, all count that ask for other fields.
    AnswerPass(
        PDDoc answer, const std::optional<FieldNames>& changed, const ResultTest& replaces = {})
        : context_{answer}
        , replaces_{replaces}
        , isForAll_{!changed}
    {
        // Stamped with time 1, which is later than the 0 of a field that hasn't run yet. So the
        // first script that asks for one of these names is due.
        for (const std::u16string& name : changed.value_or(FieldNames{}))
            changes_[name] = time_;
        current = this;
    }
    // Sets the pointer to null and not back to a former pass, so passes must not overlap.
    ~AnswerPass() { current = nullptr; }
    AnswerPass(const AnswerPass&) = delete;
    AnswerPass& operator=(const AnswerPass&) = delete;

    // A total may stand before its parts in the order: then it has asked for what has changed
    // since, and counts in the next round. False when nothing does.
    bool beginRound()
    {
        constexpr int mostRounds = 20;
        asked_.clear();
        // The first round always takes place. A later one needs a field that changed after it was
        // asked for, and the flag is reset by the question. The limit ends totals that ask for
        // each other and would never settle.
        return ++round_ == 1 || (std::exchange(isUnsettled_, false) && round_ <= mostRounds);
    }

    std::u16string corrected; // the field that the person has corrected himself

    bool begin(const CPDField& field) // false for that one
    {
        calculated_ = nameOf(field);
        // Keeps the time of this field's previous run, or 0, for the comparison in noteAsked, and
        // notes the new one.
        lastRun_ = std::exchange(runs_[calculated_], ++time_);
        // A barcode is due whatever it asks for.
        isDue_ = field.getType() == "Barcode"_atom;
        askedNow_.clear();
        clockReads_ = CountClockReads(context_.get());
        // Skipping the field leaves the person's own correction in place. A pass in which all
        // count skips none.
        return isForAll_ || calculated_ != corrected;
    }
    void noteAsked(CPDField& field)
    {
        const std::u16string name = nameOf(field);
        // That a script reads its own field says nothing about what it depends on.
        if (name == calculated_)
            return;
        asked_.insert(name);
        askedNow_.insert(name);
        if (replaces_)
            noteWords(field);
        const auto changed = changes_.find(name);
        // A field is due when something it asks for changed at or after its last run. If a total
        // ran at time 2 and a part changed at time 3, then 3 > 2 makes the total due in the next
        // round. Where all count, any question is enough in the first round; later ones need a
        // change.
        isDue_ = isDue_ || (isForAll_ && round_ == 1)
            || (changed != changes_.end() && changed->second > lastRun_);
    }
    void noteChanged(const CPDField& field)
    {
        const std::u16string name = nameOf(field);
        changes_[name] = time_;
        // Somebody read the old value earlier in this round, so another round is needed.
        isUnsettled_ = isUnsettled_ || asked_.contains(name);
    }
    void noteLostFunction() { left.withoutFunctions.insert(calculated_); }
    bool isDue() const { return isDue_ && !isOfToday(); }
    bool isCompleting() const { return static_cast<bool>(replaces_); }
    // A text with the date in it follows what was entered, too, and is one of the answer's own day.
    bool takes(CPDField& field, const FormString& result,
        const std::function<std::string()>& calculateAgain)
    {
        if (replaces_)
            askedBy_[calculated_].insert(askedNow_.begin(), askedNow_.end());
        // The test that was handed in has the last word when there is one; isDue_ is only one of
        // the things it is told.
        const bool isWanted = replaces_ ? replaces_(field, result, isDue_, askedNow_) : isDue_;
        if (!isWanted || !isOfToday())
            return isWanted;
        const std::string text = result.toText().utf8();
        // What follows from here concerns scripts that read the clock. A text is taken all the
        // same if running the script again shows that it follows other entries. A number never
        // gets this far and is kept as it came.
        if (replaces_ && !readNumericText(text)
            && IsOfOtherEntries(
                field.getValueKey(FormString::utf16).toText().utf8(), text, calculateAgain))
            return true;
        noteKept(field, result);
        return false;
    }

    // Reading one runs scripts, which may remove the field.
    void noteUnreadDates(PDDoc answer)
    {
        for (const auto& [key, name] : dates_) {
            CPDField* const field
                = FindFieldByName(GetAllFields(answer, true), FormString::fromText(name.handle()));
            if (!field)
                continue;
            const FieldGuard isThere{*field};
            const FormString stored = field->getValueKey(FormString::utf16);
            // isThere is tested last, because the reading before it may have removed the field.
            if (!stored.isEmpty() && !isDateOrTimeOf(*field, stored.toText()) && isThere)
                addOnce(left.words, *field, stored);
        }
    }

    // Totals of what has no result have none either, wherever they stand in the order.
    void followLostFunctions()
    {
        FieldNames& lost = left.withoutFunctions;
        // Repeats until a turn adds nothing, since the map goes by name and not by dependence. If
        // A asks for B and B for the lost C, the first turn adds only B, the second adds A, and
        // the third finds the size unchanged at 3.
        for (std::size_t before = 0; before != lost.size();) {
            before = lost.size();
            for (const auto& [total, asked] : askedBy_)
                if (std::ranges::any_of(
                        asked, [&](const std::u16string& name) { return lost.contains(name); }))
                    lost.insert(total);
        }
    }

    UncalculatedValues left;

    static inline AnswerPass* current = nullptr;

private:
    // The count was taken before the script ran, so any difference means that it has asked for the
    // date or time.
    bool isOfToday() const { return CountClockReads(context_.get()) != clockReads_; }
    // An amount that came with the answer is that of its own day.
    void noteKept(CPDField& field, const FormString& result)
    {
        const FormString present = field.getValueKey(FormString::utf16);
        // An empty field counts as 0, so "" beside a result of "120" is missing. A result without
        // a number also differs from 0.0 here, so a text counts as well.
        const bool isMissing = numberIn(present) == 0.0 && numberIn(result) != 0.0;
        if (isForAll_ ? isMissing : result != present)
            addOnce(left.ofItsDay, field, present);
    }

    // Of viewers without scripts: "3 pcs" in a field for numbers, which counts as nothing.
    void noteWords(CPDField& field)
    {
        const FormString stored = field.getValueKey(FormString::utf16);
        // Only collected here and read by noteUnreadDates after the rounds, because reading a date
        // can run scripts in the middle of this one.
        if (GetTypedFormat(field) == TypedFormat::dateOrTime)
            dates_.emplace(nameOf(field), field.getFullName().toText());
        if (round_ == 1 && field.getType() == "Tx"_atom
            && (AmountsForTotal::areWanted() || GetTypedFormat(field) == TypedFormat::number)
            && IsNoNumber(field, stored))
            addOnce(left.words, field, stored);
    }
    static void addOnce(std::vector<XFAOwnValue>& list, CPDField& field, const FormString& value)
    {
        const CAS::Text name = field.getFullName().toText();
        // The first value noted for a field stays, however many scripts ask for it.
        if (std::ranges::none_of(
                list, [&](const XFAOwnValue& known) { return known.field.compare(name) == 0; }))
            list.push_back({name, value.toText()});
    }

    // Held for the whole pass. Entering it loads the engine, so hasCalculations is asked before a
    // pass is made.
    const StScriptContext context_;
    const ResultTest replaces_;
    const bool isForAll_;
    int round_ = 0, lastRun_ = 0;
    int time_ = 1; // goes on with each calculation
    std::map<std::u16string, int> changes_, runs_; // when each was last
    FieldNames asked_; // in this round
    FieldNames askedNow_; // by the script that runs
    std::map<std::u16string, FieldNames> askedBy_; // those with a result
    std::map<std::u16string, CAS::Text> dates_; // that any has asked for
    std::u16string calculated_;
    bool isDue_ = false, isUnsettled_ = false;
    std::int32_t clockReads_ = 0; // before the script
};

// Who signs a form in a viewer without scripts leaves totals as they were. They give way to others
// with the first entry of somebody else, who hears of those that it has nothing to do with.
class FirstCalculation {
public:
    FirstCalculation(PDDoc document, const CPDField& entry)
        : document_{document}
        , changed_{nameOf(entry)}
        , changes_{document}
    {
        current = this;
    }
    ~FirstCalculation() { current = nullptr; }
    FirstCalculation(const FirstCalculation&) = delete;
    FirstCalculation& operator=(const FirstCalculation&) = delete;

    void begin(CPDField& field)
    {
        before_ = GetWholeValue(field);
        followsEntry_ = false;
    }
    // changed_ grows as the run goes on. If the entry is Price, a Net that asks for it and changes
    // joins the set, and so a Tax that asks for Net follows the entry too.
    void noteAsked(const CPDField& field) { followsEntry_ |= changed_.contains(nameOf(field)); }
    void end(CPDField& field)
    {
        if (GetWholeValue(field) == before_)
            return;
        // What changes without following the entry is an old total that gave way. It is noted with
        // its former value for tell.
        if (followsEntry_)
            changed_.insert(nameOf(field));
        else
            changes_.note(field, before_);
    }

    void tell() const
    {
        // A script may have closed the document during the run.
        if (PeluView.findViewDoc(document_))
            changes_.tell();
    }

    static inline FirstCalculation* current = nullptr;

private:
    const PDDoc document_;
    FieldNames changed_; // the entry, and what follows it
    SignedFormChanges changes_;
    FormString before_;
    bool followsEntry_ = false;
};

// Since the document was opened. Later ones find nothing old.
bool isFirstCalculation(PDDoc document)
{
    const StScriptContext context{document};
    const ScriptObject doc = ESHFT.getGlobalObject(context.get());
    // Asking sets the mark, so only the first call for a document gives true.
    if (ESHFT.getPrivateData(doc, "HasCalculated"))
        return false;
    ESHFT.setPrivateData(doc, "HasCalculated", doc);
    return true;
}

bool isAnswer(PDDoc document)
{
    const FormInWorkflow* form = GetFormInWorkflow(document);
    return form && form->getWorkflowState() == WorkflowState::keptResponse;
}

bool mayCalculate(PDDoc document)
{
    return document && !CalculationGuard::isSet && GetDocCalculateFlag(document)
        && GetAppCalculate() && ESHFT && ESHFT.isEngineEnabled()
        && !(CoreTool.isDocCertified(document) && RunsByItself()); // its totals are certified, too
}

// Asked before the document's context is: that loads the engine.
bool hasCalculations(PDDoc document)
{
    return mayCalculate(document) && GetCalcOrderList(document).count() > 0;
}

// A barcode may say the same in another way, or name its file.
bool lacksEntry(const CPDField& barcode, const FormString& text, const FormString& result)
{
    const std::u16string before{text.units()}, now{result.units()};
    return !GetAllFields(barcode.getDocument(), true)->forEachField(true, [&](CPDField* field) {
        const std::u16string entry{field->getValueKey(FormString::utf16).units()};
        // True goes on to the next field. The walk stops at an entry that the new text has and the
        // old one lacks: with "Ann" entered, "Name=" before and "Name=Ann" now, the barcode lacks
        // it. Entries found in neither text say nothing.
        return entry.empty() || before.find(entry) != before.npos || now.find(entry) == now.npos;
    });
}

bool isOtherTotal(const CPDField& field, const FormString& before, const FormString& result)
{
    if (field.getType() == "Barcode"_atom)
        return lacksEntry(field, before, result);
    const std::optional<double> kept = numberIn(before), wanted = numberIn(result);
    // The margin grows with the amount and lets rounding pass: for 100 it is 0.0000001. For 0 it
    // is 0, so any other number differs. Texts without a number are never reported.
    return kept && wanted && std::abs(*kept - *wanted) > 1e-9 * std::abs(*kept);
}

// Once for each open document.
void tellOfLockedTotal(CPDField& field, const FormString& before, const FormString& result)
{
    const ViewDoc view = PeluView.findViewDoc(field.getDocument());
    if (!view || !IsLockedBySignature(field) || !isOtherTotal(field, before, result))
        return;
    const StScriptContext context{field.getDocument()};
    const ScriptObject doc = ESHFT.getGlobalObject(context.get());
    if (ESHFT.getPrivateData(doc, "LockedTotal"))
        return;
    ESHFT.setPrivateData(doc, "LockedTotal", doc);
    CAS::Text message = MakeUIStringTextByKey("$$$/Forms/Locked/Calculation");
    message.replaceCString("%1", field.getFullName().toText());
    ShowNoteText(view, message);
}

void calculate(PDDoc document, CPDField& field, const CalculationCause& cause)
{
    const FieldScript script{field, "C"_atom};
    // Fields without a script leave before begin, so a pass keeps no times for them.
    if (!script || (AnswerPass::current && !AnswerPass::current->begin(field)))
        return;
    if (AskedLists::areWanted())
        AskedLists::begin(nameOf(field));
    const FieldGuard guard{field};
    auto* rich = IsRichTextField(field) ? static_cast<CTextField*>(&field) : nullptr;
    CAgg spans;
    if (rich)
        rich->getRichValueSpans(spans);
    if (!guard)
        return;
    FormString value = rich ? PlainTextFromSpans(spans)
                            : ValueForScripts(field, field.getValueKey(FormString::utf16));
    // A copy, because the script changes value itself through the event.
    const FormString before = value;

    // Takes the value and spans as parameters because it runs twice at times: once for the result
    // and once on copies, to see whether a result follows other entries.
    const auto run = [&](ScriptEvent& event, FormString& itsValue, CAgg& itsSpans) {
        CalculationGuard::isForBarcode = field.getType() == "Barcode"_atom;
        // Clears the flag even if the script throws.
        const AtEnd end{[] { CalculationGuard::isForBarcode = false; }};
        event.lend("esValue", itsValue);
        if (rich)
            event.lend("richValue", &itsSpans);
        event.setSource(cause.source);
        event.setTarget(field, script.action);
        const AmountsForTotal amounts{field};
        const StScriptContext context{document};
        const CalculationClock clock{context.get()};
        if (!IsCompletingAnswer()) {
            event.run(script.text);
            return;
        }
        // Lost functions are noted only while an answer is completed. There is a current pass
        // then, so the pointer below isn't null.
        ESHFT.beginLostFunctions();
        const AtEnd noted{[] {
            if (ESHFT.endLostFunctions())
                AnswerPass::current->noteLostFunction();
        }};
        event.run(script.text);
    };
    ScriptEvent event{document, cause.type, cause.name};
    run(event, value, spans);
    // The field stays as it is if it was removed, if the script refused the event, or if it left
    // the value alone.
    if (!guard || !event.isAccepted() || !event.isModified())
        return;

    // The scripts of the commit can still reach this event.
    const FormString result = value.as(FormString::utf16);
    // Starts again from the value before the script and writes nothing to the field; only the text
    // that comes out is compared.
    const auto calculateAgain = [&] {
        FormString other = before;
        CAgg otherSpans = spans;
        ScriptEvent again{document, cause.type, cause.name};
        run(again, other, otherSpans);
        return other.toText().utf8();
    };
    // Can be asked only after the run, since the run itself shows what the script has read.
    if (AnswerPass::current && !AnswerPass::current->takes(field, result, calculateAgain))
        return;
    if (rich) {
        CAgg resultSpans = spans;
        // A new plain value gets new spans. If the plain text is the same, the script may still
        // have changed the formatting, so the spans from the event are stored.
        if (result != before) {
            resultSpans.clear();
            rich->getRichValueSpans(resultSpans, result);
        }
        if (guard)
            rich->setRichValueFromSpans(resultSpans);
    } else if (result != before) {
        tellOfLockedTotal(field, before, result);
        if (guard)
            field.setValueText(result);
    }
    // Done even where the value came out the same, as long as the script has set it.
    if (guard)
        field.regenerateAppearances({}, false);
}

// Keeps an object until the context is left, whatever becomes of its field.
ScriptObject keptInContext(ScriptContext context, ScriptObject object)
{
    return ESHFT.toObject(ESHFT.newObjectValue(context, true, object), true);
}

CalculationCause ReadCalcEventCab(HostCab cabinet)
{
    CalculationCause cause{nullptr, "Field"_atom, "Calculate"_atom};
    if (!cabinet)
        return cause;
    cause.source
        = static_cast<ScriptObject>(ASExtra.getCabPointer(cabinet, "esoSource", "ESObject"));
    cause.type = ASExtra.getCabAtom(cabinet, "asType", cause.type);
    cause.name = ASExtra.getCabAtom(cabinet, "asName", cause.name);
    // Takes out the keys already read, so that only the caller's further entries are left to
    // become properties of the source.
    for (const char* key : {"esoSource", "asType", "asName"})
        ASExtra.removeCabKey(cabinet, key);
    return cause;
}

// The object lives until the context is left.
ScriptObject MakeCalcEventSource(HostCab cabinet, ScriptContext context, ScriptObject source)
{
    CAgg entries{CAgg::StringDict{}};
    if (cabinet)
        entries.setFromCab(cabinet);
    const ScriptValue holder = ESHFT.newUndefinedValue(context, true);
    CAggToScriptValue(holder, entries);
    const ScriptObject object = ESHFT.toObject(holder, true);
    // Set after the entries, so the real source wins over an entry of the same name.
    if (source)
        ESHFT.setProperty(object, ESHFT.newStringValue(context, true, "source"),
            ESHFT.newObjectValue(context, true, source));
    return object;
}

CalculationCause causeFromCab(HostCab cabinet, ScriptContext context)
{
    // The reading must come first: it removes its keys, which would otherwise appear on the object
    // made from the cabinet.
    CalculationCause cause = ReadCalcEventCab(cabinet);
    cause.source = MakeCalcEventSource(cabinet, context, cause.source);
    return cause;
}

void runAll(PDDoc document, CPDField* changed)
{
    const StScriptContext context{document};
    const ScriptObject source
        = keptInContext(context.get(), GetFieldObject(context.get(), changed));
    RunFieldCalcOrderLoop(document, {source, "Field"_atom, "Calculate"_atom}, true);
}

void runInAnswer(PDDoc answer, AnswerPass& pass, CPDField* changed)
{
    while (pass.beginRound())
        runAll(answer, changed);
    TellXFAValues(answer, pass.left.ofItsDay, "$$$/Dialogs/ResponseCell/OfItsDay");
}

// With the groups that it belongs to, by which scripts may ask for all of their fields.
void addNames(const FormString& fullName, std::set<std::u16string>& names)
{
    std::u16string name{fullName.units()};
    // For "a.b.c" the turns add "a.b.c", "a.b" and "a"; then no point is left and rfind ends the
    // loop.
    for (std::size_t end = name.size(); end != name.npos; end = name.rfind(u'.')) {
        name.resize(end);
        names.insert(name);
    }
}

void refreshBarcodes(void* opened)
{
    // Taken off the list first, so it runs once for each registration. The pointer may be of a
    // closed document and is only looked up among the views until one is found.
    PeluView.unregisterIdleProc(hostCallback<refreshBarcodes>(), opened);
    const PDDoc document = static_cast<PDDoc>(opened);
    if (!PeluView.findViewDoc(document) || !hasCalculations(document) // or it was closed
        || !CanFillInForm(document, nullptr))
        return;
    const CalculationGuard guard;
    AnswerPass pass{document, FieldNames{}}; // in which only barcodes count
    const CalcOrderList order = GetCalcOrderList(document);
    // Runs its own loop, since RunFieldCalcOrderLoop would run the other fields too and refuses
    // while the guard is set.
    for (std::int32_t i = 0; i < order.count() && PeluView.findViewDoc(document); ++i)
        if (CPDField* const field = order.fieldAt(GetAllFields(document, true), i);
            field && field->getType() == "Barcode"_atom)
            RunFieldCalculateEvent(document, *field, {nullptr, "Doc"_atom, "Calculate"_atom});
}

bool RecalculateViewDoc(ViewDoc view, void*)
{
    if (PeluView.isViewDocExternal(view))
        RunCalculations(PeluView.getPDFDocument(view), nullptr);
    return true;
}

}

void WatchBarcodes(PDDoc document)
{
    if (!HasXFAForm(document))
        PeluView.registerIdleProc(hostCallback<refreshBarcodes>(), document, 0);
}

bool IsCompletingAnswer()
{
    return AnswerPass::current && AnswerPass::current->isCompleting();
}

bool IsCalculating()
{
    return CalculationGuard::isSet;
}

bool IsCalculatingBarcode()
{
    return CalculationGuard::isForBarcode;
}

void NoteAskedField(CPDField& field)
{
    // A field whose value the trial supplies itself isn't counted as asked for.
    if (EntryTrial* const trial = EntryTrial::getCurrent();
        trial && !trial->values.contains(&field))
        trial->asked.insert(&field);
    if (AnswerPass::current)
        AnswerPass::current->noteAsked(field);
    if (FirstCalculation::current)
        FirstCalculation::current->noteAsked(field);
    if (AskedLists::areWanted() && IsCalculating() && field.getType() != "Tx"_atom)
        AskedLists::note();
}

bool DoesCalculationCount()
{
    return !AnswerPass::current || AnswerPass::current->isDue();
}

void FollowFormerEntries(PDDoc document)
{
    DocScriptState* const state = GetDocScriptState(document, false);
    // The function is taken out before it runs, so a commit within it that leads back here finds
    // nothing to run again.
    if (const auto follow
        = state ? std::exchange(state->followFormerEntries, nullptr) : std::function<void()>{})
        tryHost(follow);
}

void RunCalculations(PDDoc document, CPDField* changed)
{
    if (changed && ESHFT && !ESHFT.getCurrentContext()) // a script may still be about the entry
        FollowFormerEntries(document);
    // Stands above the check for calculations, which fails while a guard is set: this is how
    // commits made during a pass reach it.
    if (AnswerPass::current && changed)
        AnswerPass::current->noteChanged(*changed);
    // With calculation switched off for the document, names are gathered here for
    // RunCalculationsAfterPause.
    if (changed && !GetDocCalculateFlag(document))
        GetDocScriptState(document, true)->changedMeanwhile.insert(nameOf(*changed));
    if (!hasCalculations(document) || FormWriting::isUnderWay(document))
        return;
    if (!isAnswer(document)) {
        std::optional<FirstCalculation> first;
        // Asking isFirstCalculation sets its mark, so a run without a changed field uses up the
        // first time as well.
        if (IsSignedPlainForm(document) && isFirstCalculation(document) && changed
            && !RunsByItself()
            && (GetDocScriptState(document, true)->wasFilledInWhenSigned
                || IsSignedByOthers(document)))
            first.emplace(document, *changed);
        runAll(document, changed);
        if (first)
            first->tell();
        return;
    }
    // Without a changed field nobody knows what is new, and the missing set makes all count.
    AnswerPass pass{document, changed ? std::optional{FieldNames{nameOf(*changed)}} : std::nullopt};
    if (changed)
        pass.corrected = nameOf(*changed);
    runInAnswer(document, pass, changed);
}

void RunCalculationsAfterPause(PDDoc document)
{
    if (!isAnswer(document) || !hasCalculations(document) || FormWriting::isUnderWay(document))
        return RunCalculations(document, nullptr);
    AnswerPass pass{document, GetDocScriptState(document, true)->changedMeanwhile};
    runInAnswer(document, pass, nullptr);
}

UncalculatedValues RunCalculationsOfAnswer(
    PDDoc answer, const ResultTest& replaces, FieldNames withoutFunctions)
{
    if (!hasCalculations(answer) || FormWriting::isUnderWay(answer))
        return {};
    AnswerPass pass{answer, std::nullopt, replaces};
    // Names that the caller knows already take part in followLostFunctions, so totals that asked
    // for them are found too.
    pass.left.withoutFunctions = std::move(withoutFunctions);
    while (pass.beginRound())
        runAll(answer, nullptr);
    pass.followLostFunctions();
    pass.noteUnreadDates(answer);
    return std::move(pass.left);
}

void RunOwnCalculation(CPDField& asked)
{
    const PDDoc document = asked.getDocument();
    if (!hasCalculations(document))
        return;
    const CalculationGuard guard;
    NoteCalculation();
    // Copied, since the script may remove the field that asked refers to.
    const FormString first = asked.getFullName();
    std::set<std::u16string> changed;
    const CalcOrderList order = GetCalcOrderList(document);
    const StScriptContext context{document};
    const ScriptObject doc = ESHFT.getGlobalObject(context.get());
    for (std::int32_t i = 0; i < order.count() && ESHFT.getObjectDoc(doc); ++i) {
        CPDField* field = order.fieldAt(GetAllFields(document, true), i);
        if (!field)
            continue;
        // The asked field is due by name. Fields after it are due once something has changed and
        // their script names it: with the order Net, Tax, Total, asking for Net runs Tax if Net
        // changed and Tax's script names Net. Fields that stand earlier aren't run for it.
        const bool isDue = field->getFullName() == first
            || (!changed.empty()
                && (field->getType() == "Barcode"_atom
                    || NamesAnyField(FieldScript{*field, "C"_atom}.text.units(), changed)));
        if (!isDue)
            continue;
        const FieldGuard isThere{*field};
        const FormString before = field->getValueKey(FormString::utf16);
        RunFieldCalculateEvent(document, *field, {nullptr, "Field"_atom, "Calculate"_atom});
        if (isThere && field->getValueKey(FormString::utf16) != before)
            addNames(field->getFullName(), changed);
    }
}

void RunFieldCalcOrderLoop(PDDoc document, const CalculationCause& cause, bool showWaitCursor)
{
    if (!hasCalculations(document))
        return;
    const CalculationGuard guard;
    NoteCalculation();
    std::optional<WaitCursor> cursor;
    if (showWaitCursor)
        cursor.emplace();
    // Scripts may change the order, and close the document.
    const CalcOrderList order = GetCalcOrderList(document);
    const StScriptContext context{document};
    const ScriptObject doc = ESHFT.getGlobalObject(context.get());
    // The Doc object is held by the context and can be asked whether its document is still open,
    // which the document itself couldn't after a close.
    for (std::int32_t i = 0; i < order.count() && ESHFT.getObjectDoc(doc); ++i)
        if (CPDField* field = order.fieldAt(GetAllFields(document, true), i))
            RunFieldCalculateEvent(document, *field, cause);
}

void RunFieldCalculateEvent(PDDoc document, CPDField& field, const CalculationCause& cause)
{
    FirstCalculation* const first = FirstCalculation::current;
    const FieldGuard guard{field};
    if (first)
        first->begin(field);
    // An error ends the calculation of this field alone; the loops go on with the next.
    tryHost([&] { calculate(document, field, cause); });
    if (first && guard)
        first->end(field);
}

bool RunCalculationsWithCab(PDDoc document, HostCab cabinet)
{
    if (!hasCalculations(document)) {
        // Takes the keys out of the cabinet here as well, so the caller gets it back alike whether
        // or not anything ran.
        ReadCalcEventCab(cabinet);
        return true;
    }
    const StScriptContext context{document};
    RunFieldCalcOrderLoop(document, causeFromCab(cabinet, context.get()), false);
    return true;
}

void RunWidgetCalculateEvent(PDAnnot widget, HostCab cabinet)
{
    const PDDoc document = PDModel.docFromCosDoc(Cos.getObjectDoc(PDModel.getAnnotCosObj(widget)));
    // Asks mayCalculate and not hasCalculations, so a single widget is calculated even if the
    // order is empty.
    CPDField* field = mayCalculate(document) ? GetFieldFromAnnot(widget, document) : nullptr;
    if (!field)
        return;
    const CalculationGuard guard;
    const FieldGuard isThere{*field};
    const StScriptContext context{document};
    const CalculationCause cause = causeFromCab(cabinet, context.get());
    if (isThere)
        RunFieldCalculateEvent(document, *field, cause);
}

void ToggleAppCalculation()
{
    const ViewDoc active = PeluView.getActiveViewDoc();
    // Set before anything runs, because mayCalculate reads this setting.
    SetAppCalculate(!GetAppCalculate());
    if (!GetAppCalculate())
        return;
    if (active)
        RunCalculations(PeluView.getPDFDocument(active), nullptr);
    PeluView.enumViewDocs(hostCallback<RecalculateViewDoc>(), nullptr);
}

void SaveCalcOrderBeforeSave(PDDoc document)
{
    // Without an order held in memory nothing is written, and the document keeps the one it has.
    if (const DocScriptState* state = GetDocScriptState(document, false); state && state->calcOrder)
        WriteCalcOrder(document, *state->calcOrder);
}

bool CalcOrderEnabled(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    return view && !PeluView.isViewDocExternal(view) && CanEditFormFields(nullptr, view)
        && GetCalcOrderList(PeluView.getPDFDocument(view)).count() > 0;
}

void CalcOrderCommand(void*)
{
    const PDDoc document = PeluView.getPDFDocument(PeluView.getActiveViewDoc());
    if (!document)
        return;
    CPDFieldTree* tree = GetAllFields(document, true);
    const CalcOrderList order = GetCalcOrderList(document);
    // Names are kept instead of pointers, and the fields are looked up again after the dialog.
    std::vector<FormString> names;
    for (std::int32_t i = 0; i < order.count(); ++i)
        if (const CPDField* field = order.fieldAt(tree, i))
            names.push_back(field->getFullName());
    if (names.empty() || !RunCalcOrderDialog(names))
        return;
    CalcOrderList chosen;
    for (const FormString& name : names)
        chosen.insertField(
            CalcOrderList::atEnd, FindFieldByName(GetAllFields(document, true), name));
    GetCalcOrderList(document) = std::move(chosen);
    PDModel.setDocFlags(document, docModified);
}
