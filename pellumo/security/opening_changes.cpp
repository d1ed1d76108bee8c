/*
 * Finds out what a form's scripts change by themselves as it is opened or printed, and tells the
 * person or asks before signing. watchOpening must run before the scripts do, as it records the
 * values of a plain form. onOpened records them again afterwards, in an idle moment or when
 * endOpening forces it, and agreesToOpeningChanges compares both with the present. For an XFA
 * form, the file itself serves as the state before. The records are kept by document until they
 * are of no more use. PrintedForm does the like around printing, with one record for the whole
 * program.
 */
#include "pellumo/security/opening_changes.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/xfa.h"
#include "pellumo/core/errors.h"
#include "pellumo/core/notifications.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/field_values.h"
#include "pellumo/security/form_texts.h"
#include "pellumo/security/legible_fields.h"
#include "pellumo/security/other_paper.h"
#include "pellumo/security/script_effects.h"
#include "pellumo/security/security.h"
#include "pellumo/security/still_copy.h"
#include "pellumo/security/xfa_design.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace pellumo::security {
namespace {

using Change = FieldValues::Change;

struct OpenedForm {
    std::unique_ptr<FieldValues> before; // null for an XFA form
    // Null until onOpened has done its work, which is also how a second call knows that there is
    // nothing left to do.
    std::unique_ptr<FieldValues> after;
    // Also set where scripts at opening might still make a signature field. For an XFA form it
    // decides whether the record is kept for signing.
    bool mayBeSigned = false;
};

std::map<PDDoc, OpenedForm>& openedForms()
{
    static std::map<PDDoc, OpenedForm> forms;
    return forms;
}

struct FormBeforePrint {
    FieldValues values;
    std::string changesOnPaper; // a line for each
};

// There is room for one printing at a time: whichever PrintedForm finds this empty fills it, and
// the same one clears it.
std::optional<FormBeforePrint>& printedForm()
{
    static std::optional<FormBeforePrint> form;
    return form;
}

std::string storedForm(PDDoc document)
{
    return xfaFormOf(cos::getDocRoot(model::getCosDoc(document)));
}

bool mayBeSigned(PDDoc document)
{
    // An XFA form is judged by its text alone: it must mention both a signature and a script.
    if (XFA && XFA.isXFADocument(document)) { // it may get its signature field later
        const std::string form = storedForm(document);
        return form.find("signature") != form.npos && form.find("script") != form.npos;
    }
    bool isAnyOpen = false;
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* any) {
            // The assignment is intended: it notes an unsigned field, and the result false ends
            // the search there.
            return !(*static_cast<bool*>(any) = !isSigFieldSigned(owner, field, nullptr));
        },
        &isAnyOpen);
    return isAnyOpen;
}

// Which could make the field that is to be signed.
bool hasOpeningScripts(PDDoc document)
{
    const CosObj catalog = cos::getDocRoot(model::getCosDoc(document));
    const CosObj form = model::entryOf(catalog, internAtom("AcroForm"));
    return !model::isNull(model::entryOf(model::entryOf(catalog, "Names"_atom), "JavaScript"_atom))
        || !model::isNull(model::entryOf(catalog, internAtom("OpenAction")))
        || model::lengthOf(model::entryOf(form, internAtom("CO"))) > 0;
}

bool hasPrintScripts(PDDoc document)
{
    const CosObj catalog = cos::getDocRoot(model::getCosDoc(document));
    const CosObj actions = model::entryOf(catalog, "AA"_atom);
    if (!model::isNull(model::entryOf(actions, "WP"_atom))
        || !model::isNull(model::entryOf(actions, "DP"_atom)))
        return true;
    // In an XFA form, the names of the two events are looked for in its text, wherever they stand.
    const std::string form = runningXFAFormOf(catalog);
    return form.find("prePrint") != form.npos || form.find("postPrint") != form.npos;
}

// Without what tells pages and days.
std::vector<std::string_view> amountsIn(std::string_view text, std::int32_t pageCount)
{
    // The results point into the text, which has to outlive them. With 3 pages, "Page 2 of 3:
    // 1500" gives just 1500, and "12.50" gives 12 and 50. A number that can't be read counts as an
    // amount.
    std::vector<std::string_view> amounts;
    for (std::size_t i = 0, end = 0; i < text.size(); i = end + 1) {
        for (end = i; end < text.size() && isASCIIDigit(text[end]);)
            ++end;
        const std::string_view digits = text.substr(i, end - i);
        const auto number = readNumericText(digits); // nothing for one of 400 digits
        if (!digits.empty() && !(number && *number <= pageCount))
            amounts.push_back(digits);
    }
    return amounts;
}

bool isSameText(std::string_view one, std::string_view other)
{
    // A blank field that becomes 0 has not changed for a reader.
    const auto withNothing = [](std::string_view text) { return text.empty() ? "0" : text; };
    return isSameValue(withNothing(one), withNothing(other));
}

// What a signer expects of any form, or doesn't see.
bool isExpected(const Change& change)
{
    const auto& [line, before, now, isOfPage] = change;
    // What is hidden both before and after concerns nobody, unless it belongs to the page.
    if (!before.isShown && !now.isShown)
        return !isOfPage;
    // A field that appears or vanishes is unexpected, and so is a change that leaves the text as
    // it was, because then something else about the field differs.
    if (before.isShown != now.isShown || now.text == before.text)
        return false;
    // Another viewer may have left out what follows from the entries.
    const bool isFirstResult = now.isResult && (before.text.empty() || now.isBarcode);
    return isFirstResult || isSameText(before.text, now.text) || change.saysTodaysDateAlone();
}

// Nobody has seen an XFA form before its scripts have run for the first time, but in viewers that
// run none. They write its headings then, and show what it begins with.
bool isOfFirstOpening(const Change& change, std::int32_t pageCount)
{
    const auto& [line, before, now, isOfPage] = change;
    if (before.isShown != now.isShown)
        return true;
    // Fixed words may be written anew at the first opening, but the amounts in them must stay.
    if (now.isFixed)
        return !hasOtherAmounts(before.text, now.text, pageCount);
    // Another text passes only where there was none before and no data stands behind it.
    if (now.text != before.text)
        return before.text.empty() && now.hasNoData;
    return before.staysLegible(now);
}

std::map<std::string, Change> unexpectedChanges(const FieldValues& before, const FieldValues& after)
{
    std::map<std::string, Change> changes = before.changesUntil(after);
    std::erase_if(changes, [](const auto& each) { return isExpected(each.second); });
    return changes;
}

// Who has signed a plain form has not seen what its scripts make it say from some day on. Of other
// values the forms plug-in tells. Any form may hide what has served, and show its buttons, but
// not in another place or with other words.
bool saysMore(const Change& change)
{
    const auto& [line, before, now, isOfPage] = change;
    // This holds too where nothing is drawn at all.
    const bool saysNothing = std::ranges::all_of(now.words, &DrawnWords::isEmpty);
    // A field that didn't exist before says more if it shows a text, or if it is a button with
    // words on it.
    if (!before.dictionary && now.dictionary)
        return now.isShown && (!now.text.empty() || (now.isPushButton && !saysNothing));
    if (now.text != before.text)
        return false;
    if (!now.isShown)
        return false;
    // From here on the value is the same and the field is shown, so what counts is how and where
    // it is drawn.
    if (!before.isReadOnly && !before.isPushButton && change.replacesEntry())
        return true;
    // A box that isn't ticked has the value "Off" and says nothing in its new place either.
    if (before.isShown && !now.text.empty() && now.text != "Off" && now.place != before.place)
        return true;
    if (before.isShown && before.isPushButton && now.design != before.design)
        return true;
    if (!before.isShown)
        return !now.isPushButton && !saysNothing;
    return !before.staysLegible(now);
}

void tellOfMoreWords(const FieldValues& before, const FieldValues& after)
{
    std::string lines;
    for (const auto& [name, change] : before.changesUntil(after))
        if (saysMore(change))
            lines += change.line;
    if (lines.empty())
        return;
    // Each line brings its own line break, and the last one is taken off. The check above makes
    // sure that there is one.
    lines.pop_back();
    ui::showNote("The form's scripts have changed what it says since it was signed:\n" + lines);
}

// The forms plug-in tells of entries that have other values by then, or are hidden.
void tellOfOtherLooks(const std::map<std::string, Change>& changes)
{
    std::string lines;
    for (const auto& [name, change] : changes) {
        const auto& [line, before, now, isOfPage] = change;
        // The same data with another text still counts as the same value, since only the way it is
        // written has changed.
        const bool hasSameValue
            = before.text == now.text || (!before.data.empty() && before.data == now.data);
        if (before.isShown && now.isShown && hasSameValue && !before.isReadOnly
            && change.replacesEntry())
            lines += line;
    }
    if (lines.empty())
        return;
    lines.pop_back();
    ui::showNote("The form's scripts have changed how entries are read, by themselves, as it "
                 "was opened:\n"
        + lines);
}

// Whether anything that people have typed into an XFA form is drawn as nobody would write it, or
// has something else right beside it.
bool mayReadOtherwise(PDDoc document)
{
    // By the path of the field, with what was typed there. If several places share a path, the
    // first one counts.
    std::map<std::string, std::string, std::less<>> typed;
    for (FieldPlace& place : readFieldPlaces(document))
        if (!place.typed.empty())
            typed.emplace(std::move(place.path), std::move(place.typed));
    const auto isTyped = [&](const std::string& path) { return typed.contains(path); };
    const auto isOther = [&](const std::string& path, const LegibleWords& legible) {
        DrawnWords words;
        words.take(legible);
        return !words.isTyped(typed.at(path)) || !words.front.empty() || !words.behind.empty();
    };
    const LegibleFields fields{document};
    // The live form is read first, as it is on paper. The widgets of the pages follow, and the
    // first odd place ends the search.
    for (const auto& [path, places] : fields.readLive(isTyped, LegibleFields::Medium::paper))
        for (const LegibleWords& words : places)
            if (isOther(path, words))
                return true;
    for (std::int32_t i = 0; !typed.empty() && i < model::getPageCount(document); ++i) {
        const PDPage page = model::acquirePage(document, i);
        // The words are complete before the page is released, so the return in the loop below
        // leaves no page behind.
        const auto widgets
            = fields.readWidgets(model::getPageCosObj(page), LegibleFields::Medium::any);
        model::releasePage(page);
        for (const auto& [widget, words] : widgets)
            if (const std::string path = fullNameOf(widget); isTyped(path) && isOther(path, words))
                return true;
    }
    return false;
}

// No script of an XFA form waits until somebody has looked at it. To open the file once more takes
// as long as the first time.
void tellOfOtherLooksThanInFile(PDDoc document)
{
    // The second opening is spared unless the cheaper look at the drawn words has found something
    // odd.
    const StillCopy copy = mayReadOtherwise(document) ? openStillCopy(document) : nullptr;
    if (copy)
        tellOfOtherLooks(FieldValues{copy.get()}.changesUntil(FieldValues{document}));
}

void onOpened(void* opened)
{
    // This runs from the idle loop or directly from endOpening. Taking it off the list first keeps
    // the idle loop from calling it again.
    view::unregisterIdleProc(onOpened, opened);
    const auto found = openedForms().find(static_cast<PDDoc>(opened));
    if (found == openedForms().end() || found->second.after)
        return;
    const PDDoc document = found->first;
    auto& form = found->second;
    // If something below fails, this stays true and the record is kept. Without the second set of
    // values, a later call tries once more.
    bool isAny = true;
    catchError([&] {
        if (!form.before)
            tellOfOtherLooksThanInFile(document);
        // An XFA form has no first set of values to compare here, so its record stays just for a
        // later signature.
        isAny = form.before || form.mayBeSigned;
        if (isAny)
            form.after = std::make_unique<FieldValues>(document);
        if (!form.before)
            return;
        const auto changes = unexpectedChanges(*form.before, *form.after);
        isAny = !changes.empty();
        // A signed form is judged by what it says beyond that, and an unsigned one by how its
        // entries are drawn now.
        if (isSignedAnywhere(document))
            tellOfMoreWords(*form.before, *form.after);
        else
            tellOfOtherLooks(changes);
    });
    // Without a record, agreesToOpeningChanges agrees at once, and both sets of values are freed.
    if (!isAny)
        openedForms().erase(found);
}

void forget(PDDoc document, void*)
{
    // The idle loop holds the bare document, so it must let go of it before the document is gone.
    if (openedForms().erase(document) > 0)
        view::unregisterIdleProc(onOpened, document);
}

// A line for each change that is still there, and that no signer has made himself.
std::string describeChanges(PDDoc document, const OpenedForm& form, CosObj signedField)
{
    // The copy is declared before the values that are read from it, so it is closed after they are
    // gone.
    const StillCopy copy = form.before ? nullptr : openStillCopy(document);
    const std::unique_ptr<FieldValues> ofFile
        = copy ? std::make_unique<FieldValues>(copy.get()) : nullptr;
    const FieldValues* const before = form.before ? form.before.get() : ofFile.get();
    std::string lines;
    if (!before || !form.after)
        return lines;
    auto changes = unexpectedChanges(*before, *form.after);
    // A stored form without this schema has kept no state of an earlier run, so what the first run
    // brings is forgiven.
    if (copy && storedForm(copy.get()).find("schema/xfa-form/") == std::string::npos)
        std::erase_if(changes, [&](const auto& each) {
            return isOfFirstOpening(each.second, model::getPageCount(document));
        });
    if (changes.empty())
        return lines;
    const FieldValues present{document};
    // What has changed since the opening is the signer's own doing. If a script made 100 into 200
    // and he typed 300, there is no line. Fixed words and those of the page are listed all the
    // same, as he can't type there.
    const auto since = form.after->changesUntil(present, signedField);
    for (const auto& [name, change] : before->changesUntil(present, signedField))
        if (changes.contains(name)
            && (!since.contains(name) || change.now.isFixed || change.isOfPage))
            lines += change.line;
    return lines;
}

}

bool hasOtherAmounts(std::string_view before, std::string_view now, std::int32_t pageCount)
{
    const std::vector<std::string_view> were = amountsIn(before, pageCount);
    // The order counts, too. With 3 pages, "12 pieces" and "15 pieces" differ, while a text that
    // had no amounts before never does.
    return !were.empty() && were != amountsIn(now, pageCount);
}

void watchOpening(PDDoc document)
{
    // A second call must not replace the first values, as scripts may have run since.
    if (!document || openedForms().contains(document))
        return;
    const bool isXFA = XFA && XFA.isXFADocument(document),
               isToBeCompared = mayBeSigned(document) || hasOpeningScripts(document);
    // An XFA form that won't be signed is still watched if it is signed already or may change its
    // looks, so that onOpened can tell of that.
    if (!isToBeCompared
        && !(isXFA && (isSignedAnywhere(document) || mayChangeLooks(storedForm(document)))))
        return;
    // The listener is added once for all documents, when the first of them is watched.
    static const bool listens = [] {
        hostNotifications().add(HostNotification::docGoesAway, nullptr,
            reinterpret_cast<TableRoutine>(forget), nullptr);
        return true;
    }();
    static_cast<void>(listens);
    openedForms().emplace(document,
        OpenedForm{
            isXFA ? nullptr : std::make_unique<FieldValues>(document), nullptr, isToBeCompared});
    // The layout of an XFA form, which has scripts of its own, comes in the first idle moments.
    constexpr std::int32_t onceAllIsShown = 90;
    view::registerIdleProc(onOpened, document, onceAllIsShown);
}

// Harmless for a document that isn't watched or is done already, because onOpened looks for the
// record first.
void endOpening(PDDoc document)
{
    onOpened(document);
}

bool agreesToOpeningChanges(PDDoc document, CosObj signedField)
{
    endOpening(document); // if it hasn't been idle yet
    // Looked up after endOpening, which may have dropped the record.
    const auto opened = openedForms().find(document);
    if (opened == openedForms().end())
        return true;
    const std::string lines = describeChanges(document, opened->second, signedField);
    const bool agrees = lines.empty()
        || agreesToSign("The form's scripts have changed what you are about to sign, by "
                        "themselves, as the form was opened:\n"
            + lines);
    // Who agrees isn't asked again about the same opening. After a refusal the record stays, and
    // the next attempt asks anew.
    if (agrees)
        openedForms().erase(document);
    return agrees;
}

PrintedForm::PrintedForm(ViewDoc view)
    : view_{view}
{
    const PDDoc document = view::getPDFDocument(view);
    // A printing inside another one isn't watched, so it neither replaces nor clears the record of
    // the outer one.
    isWatched_ = document && !printedForm().has_value() && hasPrintScripts(document);
    if (isWatched_)
        catchError([&] { printedForm() = FormBeforePrint{FieldValues{document}, ""}; });
}

PrintedForm::~PrintedForm()
{
    if (!isWatched_)
        return;
    // Nothing may be thrown out of a destructor, so a failure just costs the message.
    catchError([&] {
        if (!printedForm())
            return;
        std::string onPaper = printedForm()->changesOnPaper;
        // The document may have been closed meanwhile, and then there is nothing left to compare.
        std::string forGood
            = view::getPDFDocument(view_) ? printedForm()->values.describeReplaced() : "";
        // If the changes on paper are the same as those that have stayed, the note below tells of
        // them once.
        if (!onPaper.empty() && onPaper != forGood) {
            onPaper.pop_back();
            ui::showRemark("On paper, the form's scripts change what it says:\n" + onPaper);
        }
        if (!forGood.empty()) {
            forGood.pop_back();
            ui::showNote("The form's scripts have changed entries as it was printed:\n" + forGood);
        }
    });
    // Outside of the guarded part, so that the next printing can be watched even if a message has
    // failed.
    printedForm().reset();
}

void PrintedForm::noteChangesOnPaper(PDDoc document)
{
    catchError([&] {
        // This part needs no record and also serves forms without scripts for printing.
        const bool isSigned = isSignedAnywhere(document);
        if (std::string paper
            = isSigned ? describeOtherPaper(document) : describeCoveredOnPaper(document);
            !paper.empty()) {
            paper.pop_back();
            ui::showRemark(
                (isSigned ? "On paper, this signed form says something else than on the "
                            "screen:\n"
                          : "On paper, something else lies over what was entered, or right "
                            "beside it:\n")
                + paper);
        }
        if (!printedForm())
            return;
        // Before a signature, each shown field that said something counts. Otherwise it is just
        // what replaces an entry that people could type themselves.
        const bool isSignedLater = mayBeSigned(document);
        for (const auto& [name, change] :
            unexpectedChanges(printedForm()->values, FieldValues{document})) {
            const auto& [line, before, now, isOfPage] = change;
            // Lines of several calls add up until the destructor shows them.
            if (isSignedLater ? before.isShown && (!before.text.empty() || before.isFixed)
                              : change.replacesEntry() && !before.isReadOnly)
                printedForm()->changesOnPaper += line;
        }
    });
}

bool agreesToSign(const std::string& changes)
{
    // The question follows the changes directly, so these must end with a line break.
    const ui::Alert question{"", changes + "Do you want to sign that?", 2, {"Sign", "Cancel"}, {},
        false, ui::Alert::other};
    // Buttons are counted from 1, so any answer but "Sign" is a refusal.
    return ui::person().answerAlert(question).button == 1;
}

}
