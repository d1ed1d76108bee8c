#include "pellumo/security/forbidden_changes.h"

#include "pellumo/api/amount_marks.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/changes_since.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/entry_request.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/late_entries.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/placeholder_item.h"
#include "pellumo/api/same_entry.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/model/signed_saving.h"
#include "pellumo/script/console.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/document_signing.h"
#include "pellumo/security/drawn_words.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/form_actions.h"
#include "pellumo/security/lost_signatures.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/present_value.h"
#include "pellumo/security/revision_form.h"
#include "pellumo/security/security.h"
#include "pellumo/security/signature_check.h"
#include "pellumo/security/signed_file.h"
#include "pellumo/security/spoken_texts.h"
#include "pellumo/security/written_comments.h"
#include "pellumo/support/whole_file.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <iterator>
#include <map>
#include <optional>
#include <regex>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace pellumo::security {

using namespace model;

namespace {

Atom typeOf(CosObj field)
{
    return nameOf(inheritedEntry(field, "FT"_atom));
}

std::string valueOf(CosObj field)
{
    return textOf(field, presentValue(field));
}

std::string quoted(const std::string& name)
{
    return '"' + escapeDirectionMarks(name) + '"';
}

// Where a widget is seen: on the screen, on paper, or both.
std::int32_t visibilityOf(CosObj widget)
{
    const std::int32_t flags = integerOr(entryOf(widget, "F"_atom), 0);
    const bool onScreen = !(flags & (annotHidden | annotNoView)),
               onPaper = flags & annotPrint && !(flags & annotHidden);
    return onScreen + 2 * onPaper;
}

bool areInOnePlace(CosObj one, CosObj other)
{
    return isNear(rectOr(entryOf(one, "Rect"_atom), {}), rectOr(entryOf(other, "Rect"_atom), {}));
}

std::int32_t layerOf(CosObj annotation)
{
    return cos::getObjectNumber(entryOf(annotation, internAtom("OC")));
}

// Some programs take the place on the page from a signature that nobody shall see there.
bool isInvisibleSignature(CosObj field, CosObj widget)
{
    const FixedRect place = rectOr(entryOf(widget, "Rect"_atom), {});
    return isDictionary(signatureOf(field))
        && (place.left == place.right || place.bottom == place.top);
}

// A tick may be a sign without a letter, of the form's own font.
// Some programs write a state for texts, too, which have one drawing alone.
bool isTicked(CosObj widget)
{
    const Atom state = nameOf(entryOf(widget, "AS"_atom));
    return state != Atom::none && state != "Off"_atom
        && !model::isKind(entryOf(entryOf(widget, "AP"_atom), "N"_atom), CosKind::stream);
}

bool saysSomething(CosObj widget)
{
    return visibilityOf(widget) && (isTicked(widget) || !DrawnWords{widget}.isEmpty());
}

// One that isn't ticked is an answer, too. XFA forms write theirs anew.
bool isBox(CosObj field)
{
    return typeOf(field) == "Btn"_atom
        && !(integerOr(inheritedEntry(field, "Ff"_atom), 0) & flagPushbutton);
}

std::set<Atom> statesOf(CosObj box)
{
    std::set<Atom> states;
    if (const CosObj drawings = entryOf(entryOf(box, "AP"_atom), "N"_atom); isDictionary(drawings))
        visitEntries(drawings, [&](Atom state, CosObj) { states.insert(state); });
    states.erase("Off"_atom);
    return states;
}

// The page may show the same words, and the form has something else for them.
bool hasOtherChoices(RevisionForm& signedForm, RevisionForm& presentForm, const std::string& name)
{
    const CosObj before = signedForm.findField(name), now = presentForm.findField(name);
    if (signedForm.isXFA() || signedForm.may(Effect::givesChoices, name))
        return false;
    if (signedForm.describeItems(before) != presentForm.describeItems(now))
        return true;
    const std::vector<CosObj> were = widgetsOf(before), are = widgetsOf(now);
    for (std::size_t i = 0; i < std::min(were.size(), are.size()); ++i)
        if (const std::set<Atom> states = statesOf(were[i]);
            !states.empty() && states != statesOf(are[i]))
            return true;
    return false;
}

// What viewers draw where the file leaves that to them: the caption of a button, or the value.
std::string textForViewers(CosObj field, CosObj widget)
{
    if (typeOf(field) == "Btn"_atom
        && integerOr(inheritedEntry(field, "Ff"_atom), 0) & flagPushbutton)
        return toText(entryOf(entryOf(widget, "MK"_atom), "CA"_atom));
    return shownText(field, presentValue(field));
}

// Whether a program has only drawn what the signed file had left to it.
bool isDrawnAsAsked(
    const RevisionForm& signedForm, CosObj field, CosObj widget, const DrawnWords& says)
{
    // Some draw a field that stands on two pages on one of them alone.
    const bool isLeftEmpty = typeOf(field) != "Btn"_atom && DrawnWords{widget}.isEmpty();
    if (isDrawn(widget) && !isLeftEmpty && !signedForm.needsAppearances())
        return false;
    DrawnWords asked = says;
    asked.hasPicture = false;
    asked.text = textForViewers(field, widget);
    std::erase_if(asked.text, [](unsigned char letter) { return letter <= ' '; });
    return says.isSame(asked);
}

// Some programs draw their own sign in a box that somebody ticks: a cross in the place of a tick.
bool isTickedOtherwise(CosObj widget, const DrawnWords& said, const DrawnWords& says)
{
    const auto isSign = [](const std::string& text) {
        return script::fromUTF8(text.c_str()).size() == 1 && !isASCIILetterOrDigit(text.front());
    };
    return typeOf(widget) == "Btn"_atom && isTicked(widget) && !says.hasPicture && isSign(says.text)
        && (said.text.empty() || isSign(said.text));
}

// Some programs leave out the letters of a name that their fonts lack. Who draws the field anew, as
// the next one asks for it, brings them.
bool hasMissingLettersNow(CosObj field, const DrawnWords& said, const DrawnWords& says)
{
    const auto ordinaryLetters = [](std::string text) {
        std::erase_if(text, [](unsigned char byte) { return byte >= 0x80; });
        return text;
    };
    std::string value = textForViewers(field, field);
    std::erase_if(value, [](unsigned char letter) { return letter <= ' '; });
    return says.text == value && says.hasPicture == said.hasPicture
        && !ordinaryLetters(said.text).empty()
        && ordinaryLetters(said.text) == ordinaryLetters(value);
}

// Some programs draw the code of a choice in the place of its text.
bool isSameChoice(CosObj field, const DrawnWords& said, const DrawnWords& says)
{
    const CosObj value = presentValue(field);
    const std::string code = withoutBlanks(script::fromUTF8(textOf(field, value).c_str())),
                      text = withoutBlanks(script::fromUTF8(shownText(field, value).c_str()));
    return typeOf(field) == "Ch"_atom && said.hasPicture == says.hasPicture
        && ((said.text == text && says.text == code) || (said.text == code && says.text == text));
}

// Whether both texts are one amount, date, time or telephone number, as the field's own format
// reads them, or one name in capitals: its values, or what pages show.
bool isSameByFormat(const RevisionForm& form, const std::string& name, const std::string& one,
    const std::string& other, bool areShown)
{
    static const std::regex format{[] {
        const std::string literal
            = R"re( ?(?:-?[0-9.]{1,9}|true|false|"(?:[^"\\\n]|\\[^\n]){0,40}")re"
              R"re(|'(?:[^'\\\n]|\\[^\n]){0,40}') ?)re";
        return R"re((AF(?:Date|Time|Number|Percent|Special)_)(?:Format|Keystroke)(?:Ex)? ?\(()re"
            + literal + "(?:," + literal + R"re(){0,6})\))re";
    }()};
    const std::string formats = form.actionsOfField(name).others;
    if (formats.find("erCase()") != formats.npos && isSameText(one, other, Capitals::areShown))
        return true;
    std::smatch found;
    return std::regex_search(formats, found, format)
        && script::runInConsole(nullptr,
               found.str(1) + "IsSame(" + (areShown ? "true," : "false,") + script::literalOf(one)
                   + ',' + script::literalOf(other) + ',' + found.str(2) + ')')
               .text
        == "true";
}

// Some programs make a PDF of an XFA form and leave its buttons undrawn. Whoever saves that draws
// them, with the captions that the form has.
bool isButtonOfXFA(RevisionForm& signedForm, CosObj widget, const DrawnWords& says)
{
    if (!signedForm.isXFA() || isDrawn(widget) || says.hasPicture || typeOf(widget) != "Btn"_atom
        || !(integerOr(inheritedEntry(widget, "Ff"_atom), 0) & flagPushbutton))
        return false;
    return signedForm.xfaLetters().find('>' + says.text + '<') != std::string::npos;
}

// Who puts a photo into an empty field of an XFA form has filled that in.
bool isPhotoFilledIn(
    RevisionForm& signedForm, const std::string& name, const DrawnWords& said, DrawnWords says)
{
    const bool isNew = says.hasPicture && !said.hasPicture;
    says.hasPicture = false;
    return isNew && says.isSame(said) && signedForm.isImageField(name);
}

// Whoever draws a field anew that still says the same may use another font, or have its letters say
// something else to those who see them than to those who read the file.
struct RedrawnWidget {
    std::string field;
    std::size_t index;
    CosObj asSigned;
};

bool isRedrawn(RevisionForm& signedForm, RevisionForm& presentForm, const std::string& name,
    CosObj before, CosObj now, bool isSaidAlike)
{
    const bool isButton = typeOf(before) == "Btn"_atom;
    return isDrawn(before) && (isButton || isSaidAlike)
        && !(isButton && signedForm.may(Effect::givesCaption, name))
        && !(signedForm.may(Effect::colours, name)
            && signedForm.looks.ofDesign(before) != presentForm.looks.ofDesign(now));
}

// It may have covered a part of what the page says.
bool lacksItsGround(CosObj before, CosObj now)
{
    const auto groundOf
        = [](CosObj widget) { return lengthOf(entryOf(entryOf(widget, "MK"_atom), "BG"_atom)); };
    return groundOf(before) > 0 && groundOf(now) == 0;
}

// What has become of a field but for its value, if it had to stay so or has the same value.
std::string describeLook(RevisionForm& signedForm, RevisionForm& presentForm,
    const std::string& name, bool isLocked, bool hasSameValue, std::vector<RedrawnWidget>& redrawn)
{
    const CosObj before = signedForm.findField(name), now = presentForm.findField(name);
    const std::vector<CosObj> were = widgetsOf(before), are = widgetsOf(now);
    if (were.size() != are.size())
        return " looks different now";
    for (std::size_t i = 0; i < were.size(); ++i) {
        const std::int32_t was = visibilityOf(were[i]), is = visibilityOf(are[i]);
        if (was != is) {
            if (isLocked
                || ((isTicked(were[i]) || isTicked(are[i]) || !DrawnWords{were[i]}.isEmpty()
                        || !DrawnWords{are[i]}.isEmpty() || (isBox(before) && !signedForm.isXFA()))
                    && !signedForm.may(Effect::hides, name)))
                return is == 0 ? " is hidden now"
                    : was == 0 ? " is shown now"
                               : " looks different now";
            continue;
        }
        if (!is)
            continue;
        if (!areInOnePlace(were[i], are[i])) {
            if (isLocked
                || !(isInvisibleSignature(now, are[i]) || signedForm.may(Effect::moves, name)))
                return " is in another place now";
            continue;
        }
        if (layerOf(were[i]) != layerOf(are[i]))
            return " is on another layer now";
        if (lacksItsGround(were[i], are[i]) && !signedForm.may(Effect::colours, name))
            return " looks different now";
        if (!hasSameValue)
            continue;
        if (isTicked(were[i]) && !isTicked(are[i])) // whatever the field says
            return " looks different now";
        // Where nobody has drawn the field, its readers do, from its value, but not where it has a
        // look for a pressed mouse only, or one that isn't there.
        if (!isDrawn(are[i])) {
            if (!isNull(entryOf(are[i], "AP"_atom)) && isDrawn(were[i]) && saysSomething(were[i]))
                return " looks different now";
            if (!valueOf(now).empty()
                && signedForm.exactLooks.ofUndrawn(were[i])
                    != presentForm.exactLooks.ofUndrawn(are[i]))
                return " looks different now";
            continue;
        }
        if ((!isDrawn(were[i]) && !valueOf(now).empty())
            || signedForm.exactLooks.ofAnnotation(were[i])
                == presentForm.exactLooks.ofAnnotation(are[i]))
            continue;
        const DrawnWords said{were[i]}, says{are[i]};
        if ((isLocked && isDrawn(were[i])
                && signedForm.looks.ofAnnotation(were[i]) != presentForm.looks.ofAnnotation(are[i]))
            || (!says.isSame(said) && !isDrawnAsAsked(signedForm, before, were[i], says)
                && !signedForm.may(Effect::givesCaption, name)
                && !isPhotoFilledIn(signedForm, name, said, says)
                && !isButtonOfXFA(signedForm, were[i], says)
                && !hasMissingLettersNow(now, said, says) && !isTickedOtherwise(are[i], said, says)
                && (isLocked
                    || !(isSameChoice(now, said, says)
                        || (said.hasPicture == says.hasPicture
                            && isSameByFormat(signedForm, name, said.text, says.text, true)))))
            || (says.isPale && !said.isPale && isDrawn(were[i])
                && !signedForm.may(Effect::colours, name)))
            return " looks different now";
        if (isRedrawn(signedForm, presentForm, name, were[i], are[i], says.isSame(said)))
            redrawn.push_back({name, i, were[i]});
    }
    const std::string was = toText(inheritedEntry(before, "TU"_atom)),
                      is = toText(inheritedEntry(now, "TU"_atom));
    if (was != is // which an XFA form makes of its captions
        && (isLocked || (!signedForm.isXFA() && !signedForm.may(Effect::describes, name))))
        return " was called " + quoted(was) + " and is called " + quoted(is);
    return hasOtherChoices(signedForm, presentForm, name) ? " has other choices now" : "";
}

std::string answerBy(CosObj field, CosObj value)
{
    const bool isDropdown
        = typeOf(field) == "Ch"_atom && integerOr(inheritedEntry(field, "Ff"_atom), 0) & flagCombo;
    return isDropdown && isPlaceholderItem(shownText(field, value)) ? "" : textOf(field, value);
}

// What somebody has filled in, or chosen.
std::string answerIn(CosObj field)
{
    return answerBy(field, presentValue(field));
}

std::string describeOtherValue(const std::string& name, CosObj before, CosObj now)
{
    if (integerOr(inheritedEntry(before, "Ff"_atom), 0) & flagPassword)
        return quoted(name) + " has another password\n";
    std::string was = shownText(before, presentValue(before)),
                is = shownText(now, presentValue(now));
    if (was == is) { // some programs write the text in the place of its code
        if (typeOf(before) == "Btn"_atom) // whose buttons don't know that, and are all empty
            return quoted(name) + " looks different now\n";
        was = valueOf(before);
        is = valueOf(now);
    }
    return quoted(name) + " was \"" + was + "\" and is \"" + is + "\"\n";
}

// Some programs write the text of the chosen item or button in the place of its code.
bool hasSameItem(CosObj before, CosObj now)
{
    const std::string was = valueOf(before), is = valueOf(now),
                      shown = shownText(before, presentValue(before));
    const bool isChosen
        = typeOf(before) == "Ch"_atom || std::ranges::any_of(widgetsOf(now), isTicked);
    return was == is
        || (isChosen && shown == shownText(now, presentValue(now))
            && (was == shown || is == shown));
}

std::pair<Atom, std::int32_t> kindOf(CosObj field)
{
    const Atom type = typeOf(field);
    const std::int32_t ofKind = type == "Tx"_atom ? flagPassword
        : type == "Btn"_atom                      ? flagPushbutton | flagRadio
        : type == "Ch"_atom                       ? std::int32_t{flagCombo}
                                                  : 0;
    return {type, integerOr(inheritedEntry(field, "Ff"_atom), 0) & ofKind};
}

bool isAnswerInSight(CosObj field)
{
    return (isBox(field) || !valueOf(field).empty())
        && std::ranges::any_of(widgetsOf(field), visibilityOf);
}

std::string describeFieldChange(const std::string& name, RevisionForm& signedForm,
    RevisionForm& presentForm, bool isLocked, std::vector<RedrawnWidget>& redrawn)
{
    const CosObj before = signedForm.findField(name), now = presentForm.findField(name);
    if (isNull(now))
        return isLocked || std::ranges::any_of(widgetsOf(before), saysSomething)
                || (!signedForm.isXFA() && isAnswerInSight(before))
            ? quoted(name) + " is gone\n"
            : "";
    if (kindOf(before) != kindOf(now)) // which may hide what it says, and say something else
        return quoted(name) + " is another kind of field now\n";
    const std::string was = valueOf(before), is = valueOf(now);
    const bool isSame = hasSameItem(before, now);
    // A reset brings back what the form begins with.
    if (!isSame
        && (isLocked
            || (!was.empty() && is != toText(inheritedEntry(before, "DV"_atom))
                && signedForm.isFixed(name))))
        return describeOtherValue(name, before, now);
    const std::string change
        = describeLook(signedForm, presentForm, name, isLocked, isSame, redrawn);
    return change.empty() ? "" : quoted(name) + change + '\n';
}

// What its page says of a choice that is the signed one.
std::string describeOtherWords(const std::string& name, CosObj before, CosObj now)
{
    const std::vector<CosObj> were = widgetsOf(before), are = widgetsOf(now);
    if (typeOf(before) != "Ch"_atom || !hasSameItem(before, now))
        return "";
    for (std::size_t i = 0; i < std::min(were.size(), are.size()); ++i)
        if (const DrawnWords said{were[i]}, says{are[i]};
            said.text != says.text && isSameChoice(now, said, says)) {
            const std::string code = valueOf(now), text = shownText(now, presentValue(now));
            const bool isCode = says.text == withoutBlanks(script::fromUTF8(code.c_str()));
            return quoted(name) + " said " + quoted(isCode ? text : code) + " and says "
                + quoted(isCode ? code : text) + ", for the same choice\n";
        }
    return "";
}

// Where nobody may fill in a field, as the price of what is chosen, its value follows from others.
bool followsFromOthers(
    const std::string& name, RevisionForm& signedForm, const RevisionForm& presentForm)
{
    const std::optional<std::set<std::string>> filling = signedForm.fieldsFilling(name);
    return !filling || std::ranges::any_of(*filling, [&](const std::string& each) {
        const CosObj before = signedForm.findField(each), now = presentForm.findField(each);
        const bool isButton = typeOf(before) == "Btn"_atom
            && integerOr(inheritedEntry(before, "Ff"_atom), 0) & flagPushbutton;
        return isButton || signedForm.isCalculated(each)
            || !isSameValue(valueOf(before), valueOf(now));
    });
}

bool isOutOfSight(CosObj field)
{
    return std::ranges::all_of(widgetsOf(field),
        [](CosObj widget) { return !visibilityOf(widget) || DrawnWords{widget}.isPale; });
}

// Whether the page shows one amount for both values, "1.250,00" for 1250 and what somebody has
// typed just so.
bool isSameShownAmount(CosObj before, CosObj now)
{
    std::set<std::string> shown;
    bool wasShown = false; // or else only the present value is
    for (const CosObj field : {before, now})
        for (const CosObj widget : widgetsOf(field))
            if (visibilityOf(widget) && isDrawn(widget)) {
                shown.insert(DrawnWords{widget}.text);
                wasShown |= field == before;
            }
    if (shown.size() > 1) { // 1250 without the form's own format, and 1,250.00
        const std::string was = valueOf(before);
        shown.insert(valueOf(now));
        return std::ranges::all_of(shown, [&](const std::string& text) {
            return text == was || isAmountOf(text, was) || isAmountOf(was, text);
        });
    }
    if (shown.empty())
        return false;
    const std::string& amount = *shown.begin();
    const auto digitsOf = [](std::string text) {
        std::erase_if(text, [](char letter) { return letter == '.' || letter == ','; });
        return text;
    };
    const std::string digits = digitsOf(amount), was = digitsOf(valueOf(before));
    // Of "10,000" alone, nobody could tell whether it is 10.
    if (wasShown && valueOf(now) == amount && !was.empty() && digits.starts_with(was)
        && digits.find_first_not_of('0', was.size()) == digits.npos)
        return true;
    return std::ranges::all_of(std::array{valueOf(before), valueOf(now)}, [&](std::string value) {
        std::erase(value, ' ');
        return value == amount || (value == digits && !FindAmountMarks(amount).decimal)
            || isAmountOf(amount, value);
    });
}

// Whether both pages show one amount or date, and each shows its value. Programs that don't know
// the form's format leave it to their readers whether "1.250" is 1250.
bool isSameOnPage(const RevisionForm& form, const std::string& name, CosObj before, CosObj now)
{
    const std::vector<CosObj> were = widgetsOf(before), are = widgetsOf(now);
    if (were.empty() || are.empty())
        return false;
    const std::string said = DrawnWords{were.front()}.text, says = DrawnWords{are.front()}.text;
    return !said.empty() && said == valueOf(before) && isSameByFormat(form, name, said, says, true)
        && isSameByFormat(form, name, valueOf(now), says, false);
}

// A part of a name counts as one: many fields begin with it.
std::string lastNameIn(const std::string& name)
{
    return name.substr(name.rfind('.') + 1);
}

bool isPreparedByAuthor(RevisionForm& signedForm)
{
    return std::ranges::any_of(signedForm.names, [&](const std::string& name) {
        const CosObj field = signedForm.findField(name);
        return typeOf(field) == "Tx"_atom
            && !(integerOr(inheritedEntry(field, "Ff"_atom), 0) & (flagReadOnly | flagPassword))
            && isPreparedText(valueOf(field), lastNameIn(name)) && !signedForm.isCalculated(name)
            && std::ranges::any_of(widgetsOf(field), visibilityOf);
    });
}

// What the form calculates or hides is no entry. Nor is what only asks for one, where its author
// certifies it for others to fill that in: who approves it agrees to that, but for mere words. So
// is a choice that the form begins with, unless he has prepared it as a contract; the plug-in gives
// a default to those that somebody has picked.
std::string describeReplacedEntry(const std::string& name, RevisionForm& signedForm,
    const RevisionForm& presentForm, Certification certification)
{
    const CosObj before = signedForm.findField(name), now = presentForm.findField(name);
    const CosObj standard = inheritedEntry(before, "DV"_atom);
    const std::string was = answerIn(before);
    const bool isLocked = integerOr(inheritedEntry(before, "Ff"_atom), 0) & flagReadOnly,
               isText = typeOf(before) == "Tx"_atom,
               isDefault = isText
        ? !isNull(standard) && was == toText(standard) && isEntryRequest(was, lastNameIn(name))
        : isNull(standard) || was == toText(standard);
    if (isNull(now) || was.empty()
        || (isDefault && !isLocked
            && (certification != Certification::none
                || (isText && isRequestInWords(was, lastNameIn(name)))))
        || signedForm.isCalculated(name) || std::ranges::none_of(widgetsOf(before), visibilityOf))
        return "";
    const std::string is = valueOf(now);
    // An item with the code "01" is another one than "1".
    const bool isTyped = isText
        || (typeOf(before) == "Ch"_atom
            && integerOr(inheritedEntry(before, "Ff"_atom), 0) & flagEdit);
    const bool isPlainText
        = isText && !signedForm.isXFA() && signedForm.actionsOfField(name).others.empty();
    if (!hasMovedBlanks(was, is) && !(isPlainText && haveOtherDecimals(was, is))
        && (hasSameItem(before, now)
            || (isTyped && isSameEntry(was, is, signedForm.decimalSignOf(name)))
            || isSameText(was, is) || isSameShownAmount(before, now)
            || isSameByFormat(signedForm, name, was, is, false)
            || isSameOnPage(signedForm, name, before, now))) {
        // A form may hide its own words, but not what somebody has entered and approved.
        const bool isApprovedEntry
            = certification == Certification::none && !isLocked && !isDefault;
        return isApprovedEntry && isOutOfSight(now) && !isOutOfSight(before)
            ? quoted(name) + " can't be seen any more\n"
            : "";
    }
    return isLocked && followsFromOthers(name, signedForm, presentForm)
        ? ""
        : describeOtherValue(name, before, now);
}

// Others are meant to choose on a certified form. But who hears that one of its amounts is another
// now takes it that those of its dropdowns are as they were.
std::string describeOtherChoice(
    const std::string& name, RevisionForm& signedForm, const RevisionForm& presentForm)
{
    const CosObj before = signedForm.findField(name);
    return typeOf(before) == "Ch"_atom && saysWholeAmount(answerIn(before))
        ? describeReplacedEntry(name, signedForm, presentForm, Certification::none)
        : "";
}

// Whether it was empty, and no choice or calculation fills it in.
bool isNewEntry(const std::string& name, RevisionForm& signedForm, const RevisionForm& presentForm)
{
    const CosObj before = signedForm.findField(name), now = presentForm.findField(name);
    return answerIn(before).empty() && !isNull(now) && !answerIn(now).empty()
        && !signedForm.isCalculated(name) && std::ranges::any_of(widgetsOf(now), visibilityOf)
        && !(integerOr(inheritedEntry(before, "Ff"_atom), 0) & flagReadOnly
            && followsFromOthers(name, signedForm, presentForm));
}

bool isEverythingSigned(const RevisionForm& signedForm, const RevisionForm& presentForm)
{
    return std::ranges::all_of(signedForm.names, [&](const std::string& name) {
        const CosObj field = signedForm.findField(name);
        return typeOf(field) != "Sig"_atom
            || (isDictionary(signatureOf(field))
                && isDictionary(signatureOf(presentForm.findField(name))));
    });
}

// The entries that came once nobody was left to sign. Who certifies a form wants others to fill it
// in, and so does who locks some fields and leaves out these.
std::string describeLateEntriesSince(
    const RevisionForm& signedForm, const RevisionForm& presentForm, std::vector<std::string> names)
{
    for (const std::string& name : signedForm.names) {
        const CosObj field = signedForm.findField(name);
        if (typeOf(field) == "Sig"_atom)
            for (const CosObj lock : locksOf(field))
                std::erase_if(
                    names, [&](const std::string& each) { return leavesOpen(lock, each); });
    }
    std::vector<std::pair<std::string, std::string>> entries;
    for (const std::string& name : names) {
        const CosObj field = presentForm.findField(name);
        const bool isPassword = integerOr(inheritedEntry(field, "Ff"_atom), 0) & flagPassword;
        entries.emplace_back(
            name, isPassword ? "a password" : shownText(field, presentValue(field)));
    }
    return describeLateEntries(entries);
}

// The signature of a signed field stays, with what it says of itself.
std::string describeSignatureChange(const std::string& name, RevisionForm& signedForm,
    RevisionForm& presentForm, Certification certification)
{
    const CosObj before = signedForm.findField(name), now = presentForm.findField(name);
    const CosObj was = signatureOf(before), is = signatureOf(now);
    const bool wasSigned = isDictionary(was), isSigned = isDictionary(is);
    if (wasSigned && !isSigned)
        return quoted(name) + " is not signed any more\n";
    if (!wasSigned && isSigned && certification == Certification::forbidsChanges)
        return quoted(name) + " is signed now\n";
    if (isNull(now))
        return "";
    if (wasSigned) {
        if (model::bytesOf(entryOf(was, "Contents"_atom))
            != model::bytesOf(entryOf(is, "Contents"_atom))) {
            // Who takes his back and signs anew agrees to what has changed since.
            const std::optional<Certificate> signer = signerOf(was);
            return signer && signer == signerOf(is) ? ""
                                                    : quoted(name) + " has another signature now\n";
        }
        for (const char* const key : {"Name", "Reason", "Location", "ContactInfo", "M"})
            if (const std::string said = toText(entryOf(was, internAtom(key))),
                says = toText(entryOf(is, internAtom(key)));
                said != says)
                return quoted(name) + " said " + quoted(said) + " and says " + quoted(says) + '\n';
    }
    std::vector<RedrawnWidget> redrawn; // which doesn't matter where nobody has signed
    const std::string change
        = describeLook(signedForm, presentForm, name, wasSigned, wasSigned == isSigned, redrawn);
    return change.empty() ? "" : quoted(name) + change + '\n';
}

// Viewers draw a field that has no look yet from these.
bool willSaySomething(CosObj widget)
{
    return visibilityOf(widget) && !isDrawn(widget)
        && (!valueOf(widget).empty()
            || !toText(entryOf(entryOf(widget, "MK"_atom), internAtom("CA"))).empty());
}

// Who signs may bring his own field, but not another one for a signature that was there.
bool isNewForbidden(CosObj widget, Certification certification, std::int64_t signedEnd)
{
    if (typeOf(widget) == "Sig"_atom && endOfSigned(signatureOf(widget)) > signedEnd)
        return certification == Certification::forbidsChanges && saysSomething(widget);
    return (certification != Certification::none && typeOf(widget) != "Sig"_atom)
        || saysSomething(widget) || willSaySomething(widget);
}

std::string describeNewFields(CosObj before, CosObj now, const RevisionForm& signedForm,
    Certification certification, std::int64_t signedEnd)
{
    std::unordered_set<std::int32_t> known;
    const CosObj were = entryOf(before, "Annots"_atom), are = entryOf(now, "Annots"_atom);
    for (std::int32_t i = 0; i < lengthOf(were); ++i)
        known.insert(cos::getObjectNumber(itemOf(were, i)));
    std::string changes;
    for (std::int32_t i = 0; i < lengthOf(are); ++i) {
        const CosObj each = itemOf(are, i);
        if (nameOf(entryOf(each, "Subtype"_atom)) != "Widget"_atom)
            continue;
        const std::string name = fullNameOf(each);
        const bool hadName = signedForm.fields.contains(name);
        const std::int32_t number = cos::getObjectNumber(each); // 0 where it stands in the list
        if (!(known.contains(number) && (number || hadName))
            && isNewForbidden(each, certification, signedEnd))
            changes += quoted(name) + (hadName ? " is in another place now\n" : " is new\n");
    }
    return changes;
}

std::unordered_set<std::int32_t> annotationsOf(const std::vector<CosObj>& pages)
{
    std::unordered_set<std::int32_t> numbers;
    for (const CosObj page : pages) {
        const CosObj annotations = entryOf(page, "Annots"_atom);
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
            numbers.insert(cos::getObjectNumber(itemOf(annotations, i)));
    }
    return numbers;
}

// A form may still have fields that no page shows any more.
std::string describeFieldsOffPage(
    CosObj before, const RevisionForm& presentForm, const std::unordered_set<std::int32_t>& shown)
{
    std::string changes;
    const CosObj were = entryOf(before, "Annots"_atom);
    for (std::int32_t i = 0; i < lengthOf(were); ++i)
        if (const CosObj each = itemOf(were, i);
            nameOf(entryOf(each, "Subtype"_atom)) == "Widget"_atom
            && !shown.contains(cos::getObjectNumber(each))
            && (saysSomething(each) || (isBox(each) && visibilityOf(each) && !presentForm.isXFA())))
            if (const std::string name = fullNameOf(each); !isNull(presentForm.findField(name)))
                changes += quoted(name) + " is not on its page any more\n";
    return changes;
}

// Where a link of the page leads elsewhere, or is new.
bool hasOtherLinks(CosObj before, CosObj now)
{
    std::unordered_map<std::int32_t, std::string> known;
    std::unordered_set<std::string> all;
    const auto visit = [](CosObj page, const auto& take) {
        const CosObj annotations = entryOf(page, "Annots"_atom);
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
            if (const CosObj link = itemOf(annotations, i);
                nameOf(entryOf(link, "Subtype"_atom)) == "Link"_atom)
                take(cos::getObjectNumber(link),
                    toText(entryOf(link, "Contents"_atom)) + actionsOf(link).others);
    };
    visit(before, [&](std::int32_t number, const std::string& link) {
        known[number] = link;
        all.insert(link);
    });
    bool areOther = false;
    visit(now, [&](std::int32_t number, const std::string& link) {
        const auto found = number ? known.find(number) : known.end();
        areOther |= found == known.end() ? !all.contains(link) : found->second != link;
    });
    return areOther;
}

std::string describeOtherActions(const FormActions& before, const FormActions& now)
{
    if (before.calculation != now.calculation)
        return now.calculation.empty() ? " is not calculated any more\n"
                                       : " is calculated differently now\n";
    return before.others != now.others ? " works differently now\n" : "";
}

// Live pages, and the values in lists, follow from what an XFA form is. Some programs take it out
// as they fill in the pages that it has in the file, which then lack its scripts alone.
std::string describeDesignChanges(RevisionForm& signedForm, RevisionForm& presentForm)
{
    if (signedForm.isDrawnByXFA() && !presentForm.isXFA())
        return "the form that was signed is gone, and these pages have come in its place\n";
    const XFADesign &before = signedForm.xfaDesign(), &now = presentForm.xfaDesign();
    std::map<std::string, XFADesign::Part> present{now.parts.begin(), now.parts.end()};
    std::string changes;
    const auto compare
        = [&](const std::string& path, const XFADesign::Part& was, const XFADesign::Part& is) {
              if (const std::string change = describeOtherActions(was.actions, is.actions);
                  !change.empty())
                  changes += quoted(path) + change;
              else if (presentForm.isXFA() && (was.choices != is.choices || was.look != is.look))
                  changes += quoted(path)
                      + (was.choices != is.choices ? " has other choices now\n"
                                                   : " looks different now\n");
          };
    for (const auto& [path, part] : before.parts) {
        compare(path, part, present[path]);
        present.erase(path);
    }
    for (const auto& [path, part] : present)
        compare(path, {}, part);
    if (!presentForm.isXFA())
        return changes;
    const auto images = presentForm.xfaImages();
    for (const auto& [name, image] : signedForm.xfaImages())
        if (const auto found = images.find(name); found == images.end() || found->second != image)
            changes += "the picture " + quoted(name) + " is another one now\n";
    std::string last;
    for (const XFADesign::Kept& kept : now.kept) {
        const Effect effect = kept.isList ? Effect::givesChoices : Effect::formats;
        if (kept.path == last || before.kept.contains(kept)
            || signedForm.may(effect, kept.path + "[0]"))
            continue;
        last = kept.path;
        changes += quoted(kept.path)
            + (kept.isList ? " has other choices now\n" : " looks different now\n");
    }
    if (before.locales != now.locales)
        changes += "the form writes amounts and dates differently now\n";
    if (before.settings != now.settings)
        changes += "the form has other settings now\n";
    return changes;
}

// What the form will do from now on, whatever it says yet.
std::string describeActionChanges(RevisionForm& signedForm, RevisionForm& presentForm)
{
    std::string changes;
    for (const std::string& name : signedForm.names)
        if (!isNull(presentForm.findField(name)))
            if (const std::string change = describeOtherActions(
                    signedForm.actionsOfField(name), presentForm.actionsOfField(name));
                !change.empty() && !signedForm.may(Effect::givesActions, name))
                changes += quoted(name) + change;
    changes += describeDesignChanges(signedForm, presentForm);
    if (const std::string change
        = describeOtherActions(signedForm.actionsOfDocument(), presentForm.actionsOfDocument());
        !change.empty())
        changes += "the form" + change;
    return changes;
}

std::string newAttachment(const std::string& name)
{
    return "the attachment " + quoted(name) + " is new\n";
}

// Everybody may attach something to most signed files.
std::string describeAttachmentChanges(
    const RevisionForm& signedForm, const RevisionForm& presentForm, Certification certification)
{
    const std::map<std::string, std::size_t> were = signedForm.attachments(),
                                             are = presentForm.attachments();
    std::string changes;
    for (const auto& [name, content] : were)
        if (const auto found = are.find(name); found == are.end())
            changes += "the attachment " + quoted(name) + " is gone\n";
        else if (found->second != content)
            changes += "the attachment " + quoted(name) + " is another one now\n";
    if (certification == Certification::forbidsChanges
        || certification == Certification::permitsFillIn)
        for (const auto& [name, content] : are)
            if (!were.contains(name))
                changes += newAttachment(name);
    return changes;
}

std::string describePageChanges(RevisionForm& signedForm, RevisionForm& presentForm,
    Certification certification, std::int64_t signedEnd)
{
    std::unordered_map<std::int32_t, std::size_t> present;
    for (std::size_t i = 0; i < presentForm.pages.size(); ++i)
        present.emplace(cos::getObjectNumber(presentForm.pages[i]), i);
    std::unordered_set<std::int32_t> known;
    const std::unordered_set<std::int32_t> shown = annotationsOf(presentForm.pages);
    std::size_t last = 0;
    std::string changes;
    if (signedForm.hiddenLayers() != presentForm.hiddenLayers()
        || signedForm.layerRules() != presentForm.layerRules())
        changes += "other layers of the pages are shown now\n";
    for (std::size_t i = 0; i < signedForm.pages.size(); ++i) {
        const CosObj before = signedForm.pages[i];
        known.insert(cos::getObjectNumber(before));
        const std::string name = "page " + std::to_string(i + 1);
        const auto found = present.find(cos::getObjectNumber(before));
        if (found == present.end()) {
            changes += name + " is gone\n";
            continue;
        }
        const CosObj now = presentForm.pages[found->second];
        if (found->second < std::exchange(last, std::max(last, found->second)))
            changes += name + " is in another place now\n";
        if (hasOtherLinks(before, now))
            changes += name + " has links that lead elsewhere now\n";
        if (!haveSamePaper(before, now)
            || signedForm.exactLooks.ofContents(before) != presentForm.exactLooks.ofContents(now))
            changes += name + " looks different now\n";
        else if ((certification == Certification::forbidsChanges
                     || certification == Certification::permitsFillIn)
            && signedForm.looks.ofComments(before) != presentForm.looks.ofComments(now))
            changes += name + " has other comments\n";
        if (!(actionsOf(before) == actionsOf(now)))
            changes += name + " works differently now\n";
        changes += describeNewFields(before, now, signedForm, certification, signedEnd);
        changes += describeFieldsOffPage(before, presentForm, shown);
    }
    for (std::size_t i = 0; i < presentForm.pages.size(); ++i)
        if (const CosObj page = presentForm.pages[i]; !known.contains(cos::getObjectNumber(page))
            && (certification == Certification::forbidsChanges
                || !signedForm.isMadeFromTemplate(page, presentForm.looks)))
            changes += "page " + std::to_string(i + 1) + " is new\n";
    return changes;
}

ShownLooks::Fonts fontsOf(CosDoc document)
{
    const CosObj form = entryOf(cos::getDocRoot(document), internAtom("AcroForm"));
    return isNull(entryOf(form, internAtom("XFA"))) ? ShownLooks::Fonts::byContent
                                                    : ShownLooks::Fonts::byName;
}

struct Search {
    const std::string& file;
    const CosDoc saved; // all of the file
    RevisionForm present;
    ChangesSinceSigned found;
    CosObj firstSigned = nullptr; // a field, the one whose signature covers least of the file
    std::vector<std::string> lateAttachments; // once nobody was left to sign
    std::optional<SpokenTexts> spoken; // now

    // Whether somebody had chosen what is another one now. Other programs give boxes and lists no
    // default: they begin with what the file said at first.
    bool isChosen(PDDoc document, const std::string& name, const RevisionForm& signedForm)
    {
        const CosObj field = signedForm.findField(name);
        if (typeOf(field) == "Tx"_atom || !isNull(inheritedEntry(field, "DV"_atom))
            || valueOf(field) == valueOf(present.findField(name)))
            return false;
        const CosObj blank = findFirst(document, name);
        return !isNull(blank) && valueOf(blank) != valueOf(field);
    }

    // Whether somebody had taken away what stood in a field that is filled in now, and not just
    // left it empty: what others had written or signed there, or what the form begins with. Of a
    // name that was cleared for the next one to enter his, or on a certified form, that is sure
    // only where the same has come back, or of an amount.
    bool isStruckOut(PDDoc document, const std::string& name, const RevisionForm& signedForm,
        Certification certification, const std::unordered_set<std::string>& ofDraft)
    {
        const CosObj field = signedForm.findField(name),
                     standard = inheritedEntry(field, "DV"_atom);
        if (signedEntries.contains(name)
            || (ofDraft.contains(name)
                && (certification == Certification::none || typeOf(field) == "Btn"_atom
                    || saysWholeAmount(valueOf(present.findField(name))))))
            return true;
        const bool isStandard = !isNull(standard);
        const CosObj blank = isStandard ? field : findFirst(document, name);
        const std::string stood = isStandard ? answerBy(field, standard)
            : isNull(blank)                  ? ""
                                             : answerIn(blank);
        return !stood.empty()
            && (isSameEntry(stood, valueOf(present.findField(name)))
                || (isStandard
                    && (certification == Certification::none
                        || (typeOf(field) == "Tx"_atom && saysWholeAmount(stood)))));
    }

    std::unordered_set<std::string> signedEntries; // which a former signer has seen, or struck out
    const std::clock_t start = std::clock();

    CosObj findFirst(PDDoc document, const std::string& name)
    {
        if (!std::exchange(isFirstOpened, true) && (firstRevision = openFirst(document, file)))
            first.emplace(firstRevision.get(), fontsOf(saved));
        return first ? first->findField(name) : cos::getNullObject();
    }

    bool isFirstOpened = false;
    Revision firstRevision;
    std::optional<RevisionForm> first;
};

std::string listFirst(const std::vector<std::string>& lines)
{
    constexpr std::size_t most = 50;
    std::string list;
    for (std::size_t i = 0; i < std::min(lines.size(), most); ++i)
        list += lines[i];
    return lines.size() <= most ? list
                                : list + "and " + std::to_string(lines.size() - most) + " more\n";
}

// Copies that an author has made of a field are filled in together.
bool isToldOfNamesake(
    const std::string& name, const RevisionForm& signedForm, const RevisionForm& presentForm)
{
    const std::string first = signedForm.namesakeOf(name);
    const CosObj field = signedForm.findField(name);
    if (first.empty() || typeOf(field) == "Sig"_atom
        || valueOf(presentForm.findField(name)) != valueOf(presentForm.findField(first)))
        return false;
    const std::string before = valueOf(field);
    return before.empty() || before == valueOf(signedForm.findField(first));
}

// The document shows them as they were signed. A box that somebody has only made look ticked isn't.
void showAsSigned(
    PDDoc document, RevisionForm& signedForm, const std::vector<RedrawnWidget>& redrawn)
{
    if (redrawn.empty())
        return;
    const CosDoc objects = getCosDoc(document),
                 revision = cos::getObjectDoc(redrawn.front().asSigned);
    RevisionForm form{objects, fontsOf(objects)};
    form.nameAsIn(signedForm);
    // All at once, as they share their fonts.
    const CosObj looks = cos::newArray(revision, false, static_cast<std::int32_t>(redrawn.size()));
    for (std::size_t i = 0; i < redrawn.size(); ++i)
        cos::putArrayItem(looks, static_cast<std::int32_t>(i),
            cos::copyObject(entryOf(redrawn[i].asSigned, "AP"_atom), revision, false));
    const CosObj copies = cos::copyObject(looks, objects, true);
    for (std::size_t i = 0; i < redrawn.size(); ++i) {
        const auto& [name, index, asSigned] = redrawn[i];
        const std::vector<CosObj> widgets = widgetsOf(form.findField(name));
        if (index >= widgets.size())
            continue;
        cos::putDictEntry(widgets[index], "AP"_atom, itemOf(copies, static_cast<std::int32_t>(i)));
        const Atom state = nameOf(entryOf(widgets[index], "AS"_atom));
        if (isTicked(widgets[index]) && !isTicked(asSigned)
            && state != nameOf(inheritedEntry(widgets[index], "V"_atom)))
            cos::putDictEntry(widgets[index], "AS"_atom, cos::newName(objects, false, "Off"_atom));
    }
}

// The signature by which a document is certified, as its catalog has it: without that, nobody is
// kept from changing it.
std::int32_t certifyingSignature(CosDoc document)
{
    const CosObj signature
        = entryOf(entryOf(cos::getDocRoot(document), "Perms"_atom), "DocMDP"_atom);
    return isDictionary(signature) ? cos::getObjectNumber(signature) : 0;
}

std::string describeChangesSince(PDDoc document, CosObj signatureField, Search& search)
{
    const Revision revision = openSigned(document, signatureOf(signatureField), search.file);
    if (!revision)
        return "";
    RevisionForm signedForm{revision.get(), fontsOf(search.saved)};
    search.present.nameAsIn(signedForm);

    // What it forbids stands in what was signed: later it may say something else.
    const std::string name = fullNameOf(signatureField);
    const CosObj field = signedForm.findField(name);
    const std::vector<CosObj> locks = locksOf(isNull(field) ? signatureField : field);
    const Certification certification
        = certificationBy(signatureOf(isNull(field) ? signatureField : field));
    const std::int64_t signedEnd = endOfSigned(signatureOf(signatureField));
    std::unordered_set<std::string> struckOut; // of an unsigned draft
    const CosObj ofDraft = entryOf(signatureOf(field), internAtom("PelluStruckOut"));
    for (std::int32_t i = 0; i < lengthOf(ofDraft); ++i)
        struckOut.insert(toText(itemOf(ofDraft, i)));
    std::string changes, gone;
    std::vector<std::string> replaced, chosen, late;
    std::vector<RedrawnWidget> redrawn;
    const bool isPrepared = certification != Certification::none && isPreparedByAuthor(signedForm);
    const bool wasLast
        = certification == Certification::none && isLastSignature(document, signatureField);
    for (const std::string& each : signedForm.names) {
        if (isToldOfNamesake(each, signedForm, search.present))
            continue;
        const bool isLocked = certification == Certification::forbidsChanges
            || std::ranges::any_of(locks, [&](CosObj lock) { return covers(lock, each); });
        if (typeOf(signedForm.findField(each)) == "Sig"_atom) {
            const bool isGone = isDictionary(signatureOf(signedForm.findField(each)))
                && !isDictionary(signatureOf(search.present.findField(each)));
            (isGone && !isLocked ? gone : changes)
                += describeSignatureChange(each, signedForm, search.present, certification);
            continue;
        }
        const std::string change
            = describeFieldChange(each, signedForm, search.present, isLocked, redrawn);
        changes += change;
        if (!change.empty())
            continue;
        if (std::string words
            = describeOtherWords(each, signedForm.findField(each), search.present.findField(each));
            !words.empty())
            replaced.push_back(std::move(words));
        if (signedForm.isXFA())
            continue;
        const bool isChosen = certification != Certification::none
            && (isPrepared ? typeOf(signedForm.findField(each)) != "Tx"_atom
                           : search.isChosen(document, each, signedForm));
        if (std::string entry = describeReplacedEntry(
                each, signedForm, search.present, isChosen ? Certification::none : certification);
            !entry.empty()) {
            replaced.push_back(std::move(entry));
        } else if (isNewEntry(each, signedForm, search.present)) {
            if (search.isStruckOut(document, each, signedForm, certification, struckOut))
                replaced.push_back(describeOtherValue(
                    each, signedForm.findField(each), search.present.findField(each)));
            else if (wasLast)
                late.push_back(each);
        } else if (certification != Certification::none) {
            if (std::string choice = describeOtherChoice(each, signedForm, search.present);
                !choice.empty())
                chosen.push_back(std::move(choice));
        }
        if (!answerIn(signedForm.findField(each)).empty()
            || (certification == Certification::none && struckOut.contains(each)))
            search.signedEntries.insert(each);
    }
    showAsSigned(document, signedForm, redrawn);
    if (!replaced.empty())
        std::ranges::move(chosen, std::back_inserter(replaced));
    addChangesSince(search.found.takenBack, quoted(name), gone);
    if (wasLast && isEverythingSigned(signedForm, search.present)) {
        search.found.late = describeLateEntriesSince(signedForm, search.present, std::move(late));
        const auto were = signedForm.attachments();
        for (const auto& [attachment, content] : search.present.attachments())
            if (!were.contains(attachment))
                search.lateAttachments.push_back(attachment);
    }
    if (!replaced.empty() && !hasSignedAgain(document, signatureField))
        addChangesSince(search.found.replaced, quoted(name), listFirst(replaced));
    changes += describeActionChanges(signedForm, search.present);
    changes += describePageChanges(signedForm, search.present, certification, signedEnd);
    changes += describeAttachmentChanges(signedForm, search.present, certification);
    if (const std::int32_t own = cos::getObjectNumber(signatureOf(signatureField)); own
        && own == certifyingSignature(revision.get()) && own != certifyingSignature(search.saved))
        changes += "it is not certified any more\n";
    if (signedForm.bookmarks() != search.present.bookmarks())
        changes += "the bookmarks are others now\n";
    if (!search.spoken)
        search.spoken.emplace(search.saved);
    if (SpokenTexts{revision.get()}.areChangedIn(*search.spoken, signedForm.pages))
        changes += "screen readers tell something else of the pages now\n";
    if (!search.firstSigned || signedEnd < endOfSigned(signatureOf(search.firstSigned)))
        search.firstSigned = signatureField;
    return changes;
}

std::string describeCommentsSince(PDDoc document, CosObj signatureField, const Search& search)
{
    const Revision revision = openSigned(document, signatureOf(signatureField), search.file);
    const CosDoc objects = getCosDoc(document); // whose pages can be painted
    RevisionForm signedForm{revision.get(), fontsOf(objects)},
        presentForm{objects, fontsOf(objects)};
    presentForm.nameAsIn(signedForm);
    return describeOtherComments(document,
        std::string_view{search.file}.substr(
            0, static_cast<std::size_t>(endOfSigned(signatureOf(signatureField)))),
        signedForm, presentForm);
}

// People sign a form a few times. One that claims thousands of signatures would keep them waiting
// for hours.
bool hasTimeSince(std::clock_t start)
{
    constexpr std::clock_t seconds = 15;
    return std::clock() - start < seconds * CLOCKS_PER_SEC;
}

}

ChangesSinceSigned findChangesSinceSigned(PDDoc document)
{
    const HostFile file = getDocFile(document);
    if (!file || !mayHaveBeenSigned(document))
        return {};
    // Not the document itself: without a window, a live form has laid out its pages anew by now.
    const std::string bytes = readWholeFile(file);
    const std::vector<std::int64_t> lost = findLostSignatures(document, bytes);
    if (lost.empty() && !isSignedAnywhere(document))
        return {};
    const Revision whole{openRevision(document, bytes)};
    const CosDoc saved = whole ? whole.get() : getCosDoc(document);
    Search search{bytes, saved, RevisionForm{saved, fontsOf(saved)}};
    std::vector<CosObj> signatures;
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* data) {
            if (isSigFieldSigned(owner, field, nullptr))
                static_cast<std::vector<CosObj>*>(data)->push_back(field);
            return true;
        },
        &signatures);
    std::ranges::stable_sort(
        signatures, {}, [](CosObj field) { return endOfSigned(signatureOf(field)); });
    for (const CosObj field : signatures) {
        search.found.isComplete = hasTimeSince(search.start);
        if (!search.found.isComplete)
            break;
        addChangesSince(search.found.forbidden, quoted(fullNameOf(field)),
            describeChangesSince(document, field, search));
    }
    for (const std::int64_t end : lost)
        if (hasTimeSince(search.start)) {
            const auto [name, change, isUnreadable]
                = describeLostSignature(document, bytes, end, search.present);
            search.found.lacksSignature |= isUnreadable;
            const std::string line = quoted(name) + ' ' + change + '\n';
            if (!change.empty()
                && (search.found.forbidden + search.found.takenBack).find(line) == line.npos)
                addChangesSince(search.found.takenBack, quoted(name), line);
        }
    std::string attached;
    for (const std::string& name : search.lateAttachments)
        if (search.found.forbidden.find(newAttachment(name)) == std::string::npos)
            attached += (attached.empty() ? "" : ", ") + quoted(name);
    if (!attached.empty())
        search.found.attached = "Attached after everybody had signed: " + attached + ".";
    if (search.firstSigned)
        addChangesSince(search.found.comments, quoted(fullNameOf(search.firstSigned)),
            describeCommentsSince(document, search.firstSigned, search));
    for (std::string* const lines : {&search.found.forbidden, &search.found.takenBack,
             &search.found.replaced, &search.found.comments})
        if (!lines->empty())
            lines->pop_back(); // the end of the last line
    return std::move(search.found);
}

}
