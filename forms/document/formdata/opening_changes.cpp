/*
 * Finds out what a form's scripts change while it opens, and asks whoever signs it whether he
 * accepts that. A watch function stores the text and visibility of the fields in `openingForms`,
 * keyed by document, and registers an idle procedure. When that runs, `noteWhatHasChanged` reads
 * the fields again and keeps only those that differ. At signing, `OnSigning` lists the ones that
 * are still as the scripts left them. The snapshot has to be taken before the scripts run, or
 * their changes would pass for the original state.
 */
#include "forms/document/formdata/opening_changes.h"

#include "forms/document/formdata/signed_changes.h"
#include "forms/document/xfa_form/above/opening_changes.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/alerts.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

namespace {

struct ShownValue {
    std::string text;
    bool isShown = true;

    bool operator==(const ShownValue&) const = default;
};

struct WatchedField {
    // `node` comes first in `adaptorOf`; without one, `field` is the dictionary by which the field
    // is found again. `after` stays empty until `noteWhatHasChanged` has compared the field, and
    // `describeChanges` passes over it until then.
    CosObj field = nullptr; // or a node of an XFA form
    XFANode node;
    ShownValue before;
    std::optional<ShownValue> after;
};

struct OpeningForm {
    std::vector<WatchedField> fields;

    void add(PDDoc document, const FieldAdaptor& field);
};

std::map<PDDoc, OpeningForm>& openingForms()
{
    static std::map<PDDoc, OpeningForm> forms;
    return forms;
}

bool holdsText(CPDField& field)
{
    return field.getType() != "Sig"_atom && field.getType() != "Button"_atom;
}

// None once it has gone.
FieldAdaptor adaptorOf(PDDoc document, const WatchedField& watched)
{
    if (watched.node)
        return watched.node->getModel() ? FieldAdaptor{watched.node} : FieldAdaptor{};
    CPDField* const field
        = GetOrCreateFieldForDict(GetAllFields(document, true), watched.field, false);
    return field ? FieldAdaptor{*field} : FieldAdaptor{};
}

// What the scripts of an XFA form show and hide stands in no file, and is done each time.
ShownValue valueOf(PDDoc document, const FieldAdaptor& field)
{
    if (const XFANode& node = field.getXFANode())
        return {std::string{GetXFARawValueText(*node).view()}, true};
    return {field.getPDField()->getValueKey(FormString::utf16).toText().utf8(),
        field.isVisible(document)};
}

bool isSeen(PDDoc document, const FieldAdaptor& field)
{
    return field.getXFANode() ? GetXFAEffectivePresence(*field.getXFANode()) == XFAPresence::visible
                              : field.isVisible(document);
}

void OpeningForm::add(PDDoc document, const FieldAdaptor& field)
{
    CPDField* const own = field.getPDField();
    fields.push_back(
        {own ? own->getDict() : nullptr, field.getXFANode(), valueOf(document, field), {}});
}

// With or without the time, whatever the order of its parts.
bool isToday(std::string_view text)
{
    // Each run of digits becomes a number and each run of letters a word. Bytes above ASCII count
    // as letters, so the name of a month with an accent stays one word.
    std::vector<std::string> numbers;
    int words = 0;
    char before = ' ';
    for (const char c : text) {
        const bool isWord = !isASCIIDigit(c) && (isASCIILetter(c) || (c & 0x80));
        const bool wasWord = !isASCIIDigit(before) && (isASCIILetter(before) || (before & 0x80));
        words += isWord && !wasWord;
        if (isASCIIDigit(c) && !isASCIIDigit(before))
            numbers.emplace_back();
        if (isASCIIDigit(c))
            numbers.back() += c;
        before = c;
    }
    // A number that matches is used up, with or without a leading zero, so it can't serve as both
    // day and month. On 5 May 2026, "05/05/2026" passes, but "5/2026" doesn't: the day takes the
    // 5, and neither a number nor a word is left for the month.
    const auto take = [&](std::int32_t number) {
        const std::string digits = std::to_string(number);
        const auto found = std::ranges::find_if(numbers,
            [&](const std::string& each) { return each == digits || each == '0' + digits; });
        const bool isThere = found != numbers.end();
        if (isThere)
            numbers.erase(found);
        return isThere;
    };
    constexpr int mostWords = 4; // "Wednesday, 30 December 2026, 8:41 PM"
    const LcDate today = LcDate::today();
    // On 30 December 2026, the example above gives three words and the numbers 30, 2026, 8 and 41.
    // Day and year are taken, the words make up for the missing 12, and 8 and 41 may remain as a
    // time. A remaining number of three or more digits can't be part of one, so such a text isn't
    // taken for today's date.
    return words <= mostWords && take(today.getDay())
        && (take(today.getYear()) || take(today.getYear() % 100))
        && (take(today.getMonth()) || words > 0)
        && std::ranges::all_of(numbers, [](const std::string& each) { return each.size() < 3; });
}

// A script may also put one over another.
void addNewFields(PDDoc document, std::vector<WatchedField>& fields)
{
    // Fields that have appeared since the snapshot are added as if they had been empty and hidden.
    // Those that are visible are then told as shown now, and the others drop out of the
    // comparison.
    std::unordered_set<CosObj> known;
    for (const WatchedField& each : fields) {
        if (each.node) // an XFA form writes those of its pages itself
            return;
        known.insert(each.field);
    }
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        if (holdsText(*field) && !known.contains(field->getDict()))
            fields.push_back({field->getDict(), {}, {"", false}, {}});
        return true;
    });
}

void noteWhatHasChanged(PDDoc document)
{
    std::vector<WatchedField>& fields = openingForms()[document].fields;
    addNewFields(document, fields);
    // A field is dropped if it has gone, or if its visibility is unchanged and its text is either
    // the same or not to be seen. One that a script has hidden stays in the list, because its
    // visibility differs.
    std::erase_if(fields, [&](WatchedField& watched) {
        const FieldAdaptor field = adaptorOf(document, watched);
        if (!field)
            return true;
        watched.after = valueOf(document, field);
        const auto& [text, isShown] = *watched.after;
        // Another viewer may have left out what follows from the entries.
        const bool isFirstResult = watched.before.text.empty() && field.isCalculated();
        const bool isSame
            = isFirstResult || IsSameFieldText(watched.before.text, text) || isToday(text);
        return watched.before.isShown == isShown && (isSame || !isSeen(document, field));
    });
}

void onOpened(void* opened)
{
    // This runs once, so it takes itself off the idle list first. The document may have been
    // forgotten in the meantime, and `noteWhatHasChanged` would make a new entry for it, so the
    // map is asked before.
    PeluView.unregisterIdleProc(hostCallback<onOpened>(), opened);
    if (const PDDoc document = static_cast<PDDoc>(opened); openingForms().contains(document))
        tryHost([&] { noteWhatHasChanged(document); });
}

// Asks no field, since reading them tells of damage once.
bool canBeSigned(PDDoc document)
{
    // The callback returns false at the first signature field that is still unsigned, which ends
    // the enumeration with `isAnyOpen` set.
    bool isAnyOpen = false;
    if (DigSigHFT)
        DigSigHFT.enumSigFields(document, hostCallback<[](PDDoc owner, CosObj field, void* any) {
            return !(*static_cast<bool*>(any) = !DigSigHFT.isSigFieldSigned(owner, field, nullptr));
        }>(),
            &isAnyOpen);
    return isAnyOpen;
}

void watch(PDDoc document, OpeningForm form)
{
    // The layout, which has scripts of its own, comes in the first idle moments.
    constexpr std::int32_t onceAllIsShown = 90;
    // Watching a document again replaces its snapshot, but doesn't register a second idle
    // procedure.
    if (openingForms().insert_or_assign(document, std::move(form)).second)
        PeluView.registerIdleProc(hostCallback<onOpened>(), document, onceAllIsShown);
}

std::string nameOf(const FieldAdaptor& field)
{
    // "xfa[0].form[0].Page1[0].Name[0]" becomes "Page1[0].Name[0]"; the names of plain fields stay
    // whole.
    constexpr std::string_view form = "xfa[0].form[0].";
    const std::string name = field.getName().toText().utf8();
    return escapeDirectionMarks(name.starts_with(form) ? name.substr(form.size()) : name);
}

// A line for each that is still as the scripts have left it: what somebody has entered since, he
// knows.
std::string describeChanges(PDDoc document)
{
    std::string lines;
    const auto watched = openingForms().find(document);
    if (watched == openingForms().end())
        return lines;
    for (const WatchedField& each : watched->second.fields) {
        const FieldAdaptor field = adaptorOf(document, each);
        if (!field || !each.after || valueOf(document, field) != *each.after)
            continue;
        const auto& [before, wasShown] = each.before;
        const auto& [now, isShown] = *each.after;
        const FieldAdaptor::Kind kind = field.getKind();
        // A full line reads: "Total" was "10" and is "12", and is hidden now. Passwords and
        // pictures are mentioned without their content.
        lines += '"' + nameOf(field) + '"';
        if (now != before)
            lines += kind == FieldAdaptor::Kind::password ? " has another password"
                : kind == FieldAdaptor::Kind::image       ? " has another picture"
                                                          : " was \"" + escapeDirectionMarks(before)
                    + "\" and is \"" + escapeDirectionMarks(now) + '"';
        if (isShown != wasShown)
            lines += std::string{now != before ? ", and" : ""}
                + (isShown ? " is shown now" : " is hidden now");
        lines += '\n';
    }
    return lines;
}

void OnSigning(const SignatureEvent* event, void*)
{
    const PDDoc document = event->document;
    std::string changes;
    tryHost([&] { changes = describeChanges(document); });
    // Once he has agreed, the same changes aren't brought up again. After a refusal they are kept
    // for the next attempt.
    if (!changes.empty() && AgreesToSign(document, "$$$/Forms/Signing/ChangedByOpening", changes))
        ForgetOpeningChanges(document);
}

}

bool AgreesToSign(PDDoc document, const char* messageKey, const std::string& lines)
{
    CAS::Text message = MakeUIStringTextByKey(messageKey);
    message.append(CAS::Text::fromUTF8("\n" + lines));
    message.append(MakeUIStringTextByKey("$$$/Forms/Signing/Agree"));
    const CAS::Text sign = MakeUIStringTextByKey("$$$/Forms/Signing/Sign"),
                    cancel = MakeUIStringText(IDS_CANCEL_BUTTON);
    // The record holds only handles, so `message`, `sign` and `cancel` must live until the alert
    // has closed. The first button answers 1; any other answer cancels the signing.
    AlertRecord question;
    question.owner = PeluView.findViewDoc(document);
    question.icon = questionIcon;
    question.message = message.handle();
    question.buttons[0] = {1, sign.handle()};
    question.buttons[1] = {1, cancel.handle()};
    if (PeluView.showAlert(&question) == 1)
        return true;
    DigSigPrivHFT.cancelSigning(document);
    ShowNoteText(
        PeluView.findViewDoc(document), MakeUIStringTextByKey("$$$/Forms/Signing/NotSigned"));
    return false;
}

void WatchOpeningForm(PDDoc document)
{
    // A document that is already watched keeps its first snapshot, since a later one could contain
    // what the scripts have done by then.
    if (openingForms().contains(document) || !canBeSigned(document))
        return;
    OpeningForm watched;
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        if (holdsText(*field))
            watched.add(document, FieldAdaptor{*field});
        return true;
    });
    watch(document, std::move(watched));
}

void WatchOpeningXFAForm(PDDoc document, XFAFormModelImpl& form)
{
    // Whether the form has a signature field is known only after the walk, so the fields are
    // gathered first and thrown away if there is none.
    OpeningForm watched;
    bool hasSignature = false;
    const XFAFormNodes nodes{form};
    for (const XFANode& node : nodes.getFields()) {
        const FieldAdaptor field{node};
        hasSignature |= field.getKind() == FieldAdaptor::Kind::signature;
        // Without data, an empty one begins anew each time.
        if (GetXFABoundData(node.get()) || !GetXFARawValueText(*node).isEmpty())
            watched.add(document, field);
    }
    if (hasSignature)
        watch(document, std::move(watched));
}

void ForgetOpeningChanges(PDDoc document)
{
    if (openingForms().erase(document) > 0)
        PeluView.unregisterIdleProc(hostCallback<onOpened>(), document);
}

void ListenToSignersOfChanges()
{
    if (DigSigHFT)
        DigSigHFT.registerEventCallback(
            SignatureEvent::willSign, hostCallback<OnSigning>(), nullptr, 0);
}
