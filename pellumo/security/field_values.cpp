/*
 * Takes a snapshot of what the fields, form texts and pages of a document say and look like, and
 * compares it with a later one. The constructor reads the fields through the forms plug-in, merges
 * the texts of an XFA form into them by name, and adds the words that can be read on the pages
 * last. The describe methods read the same document again, let changesUntil list the differences,
 * and drop those their callers don't care about. putBack writes old values over new ones. The
 * document must therefore stay open as long as its snapshot is used.
 */
#include "pellumo/security/field_values.h"

#include "pellumo/api/direction_marks.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/xfa.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/console.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/form_texts.h"
#include "pellumo/security/legible_fields.h"
#include "pellumo/security/present_value.h"
#include "pellumo/security/shown_look.h"
#include "pellumo/security/todays_date.h"
#include "pellumo/view/call_out.h"
#include "system/work_limit.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

namespace pellumo::security {
namespace {

// A widget without F has no flags and counts as on screen, though isPrinted says no for it.
bool isOnScreen(CosObj widget)
{
    return !(model::integerOr(model::entryOf(widget, "F"_atom), 0) & (annotHidden | annotNoView));
}

// Being kept from view on screen doesn't matter here: a widget with both the print and the no-view
// flag is printed all the same.
bool isPrinted(CosObj widget)
{
    const std::int32_t flags = model::integerOr(model::entryOf(widget, "F"_atom), 0);
    return flags & annotPrint && !(flags & annotHidden);
}

CosObj calculationOf(CosObj field)
{
    return model::entryOf(model::entryOf(field, "AA"_atom), "C"_atom);
}

// Each program draws a tick of its own, and an empty box with a border or without one.
DrawnWords signIn(CosObj box)
{
    // A box without a state is off, like one whose state is Off. Only such a box is allowed the
    // lines of a border; whatever is drawn beyond that makes it an "x", whatever its state says.
    const Atom state = model::nameOf(model::entryOf(box, "AS"_atom));
    const bool isOff = state == Atom::none || state == "Off"_atom;
    DrawnWords sign{box, isOff ? DrawnWords::mostLinesOfBorder : 0};
    sign.text = sign.isEmpty() ? "" : "x";
    sign.hasPicture = false;
    return sign;
}

// Hashes the rectangle in whole units, since the division drops the fraction: a left edge that
// goes from 72.3 to 72.9 stays at 72, one that goes on to 73.1 has moved.
std::size_t placementOf(CosObj widget)
{
    const FixedRect place = model::rectOr(model::entryOf(widget, "Rect"_atom), {});
    const std::int32_t parts[] = {place.left / fixedOne, place.top / fixedOne,
        place.right / fixedOne, place.bottom / fixedOne};
    std::size_t all = 1;
    for (const std::int32_t part : parts)
        all = all * 31 + std::hash<std::int32_t>{}(part);
    return all;
}

// Takes the upper left corner alone, so that a text that merely grows to the right or downwards
// hasn't moved.
std::size_t placementOf(const FormText& text)
{
    return std::hash<long>{}(std::lround(text.left)) * 31
        + std::hash<long>{}(std::lround(text.top));
}

// Without other fields that stand below it.
std::vector<CosObj> ownWidgetsOf(CosObj field)
{
    std::vector<CosObj> widgets = widgetsOf(field);
    std::erase_if(widgets, [&](CosObj widget) {
        // A kid with a name of its own is a field and is read as such. The field itself has a name
        // too, but must stay when it is its own widget.
        return widget != field && !model::isNull(model::entryOf(widget, "T"_atom));
    });
    return widgets;
}

}

// Calls the plug-in directly, so the caller has to wrap it in view::callOut. The hashes and words
// are gathered widget by widget in the order of ownWidgetsOf, on which readLegibleWords relies
// later.
FieldValues::Field FieldValues::read(CPDField* field, ShownLooks& looks, bool isXFA)
{
    constexpr std::int32_t ownFlags = 1;
    const CosObj dictionary = Forms.getFieldCosObj(field);
    const std::vector<CosObj> widgets = widgetsOf(dictionary);
    Field read{.dictionary = dictionary,
        .value = Forms.getFieldValue(field),
        .isShown = std::ranges::any_of(widgets, isOnScreen),
        .isPrinted = std::ranges::any_of(widgets, isPrinted),
        .secret = Forms.getFieldFlags(field, ownFlags) & flagPassword ? "password" : nullptr,
        .isResult = model::isDictionary(calculationOf(dictionary)),
        .isReadOnly = (Forms.getFieldFlags(field, ownFlags) & flagReadOnly) != 0,
        .isBarcode = std::ranges::any_of(widgets, [](CosObj widget) {
            return !model::isNull(model::entryOf(widget, internAtom("PMD")));
        })};
    read.text = model::toText(read.value);
    // In a list the value may be a code, while people see the item that belongs to it. Both are
    // kept, since the item can change while the code stays.
    if (model::nameOf(model::inheritedEntry(dictionary, "FT"_atom)) == "Ch"_atom)
        read.item = shownText(dictionary, read.value);
    const bool isButton = model::nameOf(model::inheritedEntry(dictionary, "FT"_atom)) == "Btn"_atom;
    // The other buttons are boxes to tick, whose words are reduced to a sign below.
    read.isPushButton = isButton && Forms.getFieldFlags(field, ownFlags) & flagPushbutton;
    for (const CosObj widget : ownWidgetsOf(dictionary)) {
        // The fields of an XFA form move as the texts before them grow.
        const CosObj drawing = drawingOf(widget);
        // Multiplying by 31 before each addition makes the order of the widgets count. In an XFA
        // form only the drawing itself is hashed, and one that is no single stream adds 0.
        read.look = read.look * 31
            + (!isXFA                                         ? looks.ofAnnotation(widget)
                    : model::isKind(drawing, CosKind::stream) ? looks.ofDrawing(drawing)
                                                              : 0);
        read.design = read.design * 31 + looks.ofDesign(widget);
        if (!isXFA)
            read.place = read.place * 31 + placementOf(widget);
        read.words.push_back(isButton && !read.isPushButton ? signIn(widget) : DrawnWords{widget});
        // One widget without a drawing is enough to make the whole field count as not drawn.
        read.isDrawn &= isDrawn(widget);
    }
    return read;
}

// The fields come first, then the form texts that add to them, and the legible words last, because
// these need to know which fields have text. The plug-in's fields are only collected in the first
// call out and read in calls of their own.
FieldValues::Fields FieldValues::read(PDDoc document)
{
    std::vector<CPDField*> all;
    Fields fields;
    ShownLooks looks{ShownLooks::Fonts::byName};
    const bool isXFA = XFA && XFA.isXFADocument(document);
    const bool isLive = isXFA && XFA.usesZazoFormLayout(document);
    if (Forms)
        view::callOut([&] {
            // Fields that stand on no page are wanted too, as they also hold values.
            constexpr bool withWidgetsOnly = false;
            Forms.enumFields(
                document, withWidgetsOnly, false,
                [](CPDField* field, void* list) {
                    static_cast<std::vector<CPDField*>*>(list)->push_back(field);
                    return true;
                },
                &all);
        });
    for (CPDField* const field : all) {
        if (os::WorkLimit::isPresentTimeUp()) // any number may share one long text or look
            break;
        view::callOut([&] { // a damaged one hides no other
            Field read = FieldValues::read(field, looks, isXFA);
            // The name is taken before the field is moved, because a braced list is evaluated from
            // left to right. Of two fields with the same full name the first one stays.
            fields.insert({fullNameOf(read.dictionary), std::move(read)});
        });
    }
    view::callOut([&] {
        for (FormText& text : readFormTexts(document)) {
            text.look = text.look * 31 + text.words;
            if (text.isBorder
                || (text.isFixed && text.text.empty() && text.name.ends_with(".caption")))
                continue; // a form writes it down once somebody has asked for it
            // A text that is quoted elsewhere is seen there, even if its own place is hidden.
            const bool isShown = text.isShown || text.isQuoted;
            // Fixed texts, quoted ones and those of a live form get an entry of their own, unless
            // the name is taken. Any other text only adds to a field that the plug-in has listed.
            if (text.isFixed || isLive || text.isQuoted)
                fields.insert({text.name,
                    {.text = std::move(text.text),
                        .look = text.look,
                        .place = text.isFixed ? 0 : placementOf(text),
                        .isShown = isShown,
                        .isPrinted = isShown,
                        .secret = text.secret,
                        .isFixed = text.isFixed,
                        .isTyped = text.isTyped}});
            if (const auto own = fields.find(text.name); own != fields.end()) {
                own->second.isShown |= text.isQuoted;
                // The design in the form replaces the one hashed from the widgets, as the latter
                // are drawn anew from it.
                own->second.design = text.look;
                own->second.isResult = text.isResult;
                own->second.hasNoData = text.hasNoData;
                if (own->second.dictionary) {
                    own->second.data = std::move(text.text);
                    // The place was left at 0 when this field was read, since an XFA form decides
                    // where it stands.
                    own->second.place = placementOf(text);
                }
            }
        }
    });
    // Stays false when the time is up before or after the reading, or when the reading is cut
    // short. The words are then dropped from every field, and the hashes alone have to show a
    // change.
    bool isRead = false;
    if (!os::WorkLimit::isPresentTimeUp())
        view::callOut([&] {
            readLegibleWords(document, fields, isLive);
            isRead = !os::WorkLimit::isPresentTimeUp();
        });
    if (!isRead) // a part of them would seem to have changed
        for (auto& [name, field] : fields)
            field.words.clear();
    return fields;
}

// A live form has no widgets, so its words are appended by the path of each entry. Otherwise each
// widget has its DrawnWords already, and what its page shows is put into that.
void FieldValues::readLegibleWords(PDDoc document, Fields& fields, bool isLive)
{
    const LegibleFields legible{document};
    if (isLive) {
        // Hidden and empty fields are passed over, since nobody can read an entry there.
        const auto isEntry = [&](const std::string& path) {
            const auto field = fields.find(path);
            return field != fields.end() && field->second.isShown && !field->second.text.empty();
        };
        for (auto& [path, places] : legible.readLive(isEntry, LegibleFields::Medium::paper))
            for (LegibleWords& words : places)
                fields[path].words.emplace_back().take(std::move(words));
        return;
    }
    // Points into the fields, which holds because neither the map nor their lists of words grow
    // until the end.
    std::unordered_map<CosObj, DrawnWords*> all;
    for (auto& [name, field] : fields)
        if (field.dictionary && !field.words.empty() && !field.text.empty())
            for (std::size_t i = 0; const CosObj widget : ownWidgetsOf(field.dictionary))
                all.emplace(widget, &field.words[i++]);
    for (std::int32_t i = 0; i < model::getPageCount(document); ++i) {
        const PDPage page = model::acquirePage(document, i);
        for (auto& [widget, words] :
            legible.readWidgets(model::getPageCosObj(page), LegibleFields::Medium::any))
            if (const auto found = all.find(widget); found != all.end())
                found->second->take(std::move(words));
        model::releasePage(page);
    }
}

// Those of an XFA form are written anew when it is saved, from the texts that are compared.
std::vector<std::size_t> FieldValues::readPages(PDDoc document)
{
    // The index is that of the page. An empty list on both sides makes changesUntil pass over the
    // pages.
    std::vector<std::size_t> pages;
    if (XFA && XFA.isXFADocument(document))
        return pages;
    ShownLooks looks;
    for (std::int32_t i = 0; i < model::getPageCount(document); ++i) {
        const PDPage page = model::acquirePage(document, i);
        pages.push_back(looks.ofPage(model::getPageCosObj(page)));
        model::releasePage(page);
    }
    return pages;
}

FieldValues::FieldValues(PDDoc document)
    : document_{document}
    , fields_{read(document)}
    , pages_{readPages(document)}
{
}

// A different text still passes when the data beneath is unchanged and both texts show that data,
// as with an amount whose format alone is another.
bool FieldValues::Field::holdsTheSame(const Field& later) const
{
    return text == later.text || (data == later.data && showSameValue(data, text, later.text));
}

// Compares the words place by place, the first before with the first later. With
// Gaps::mayBeFilled, a place that was empty passes whatever it says later.
bool FieldValues::Field::staysLegible(const Field& later, Gaps gaps) const
{
    // Where the form keeps its data apart from the shown text, the data is what the words are held
    // against.
    const std::string& value = data.empty() ? text : data;
    const auto staysIn = [&](const DrawnWords& one, const DrawnWords& other) {
        return (gaps == Gaps::mayBeFilled && one.isEmpty()) || one.staysIn(other, value);
    };
    // Nobody draws a live form that isn't open. Its scripts may have changed its design since.
    if (isTyped && words.empty() && design != later.design)
        return std::ranges::all_of(
            later.words, [&](const DrawnWords& drawn) { return drawn.isTyped(text); });
    // Some programs leave the drawing to those who show the form.
    return !isDrawn || words.size() != later.words.size()
        || std::ranges::equal(words, later.words, staysIn);
}

// Of a field that looks as before itself.
static std::string describeSurroundings(
    const std::vector<DrawnWords>& before, const std::vector<DrawnWords>& now)
{
    // Joins each entry with what stands directly before and behind it, the way a reader sees it.
    // No text at all means that something covers the entry; the same text as before leaves only
    // its look to mention.
    const auto read = [](const std::vector<DrawnWords>& all) {
        std::string text;
        for (const DrawnWords& words : all)
            text += (text.empty() ? "" : " ") + words.front + words.text + words.behind;
        return text;
    };
    const std::string text = read(now);
    return text.empty()        ? " is covered now"
        : text == read(before) ? " looks different now"
                               : " reads \"" + escapeDirectionMarks(text) + "\" now";
}

// Nobody has drawn a live form before it was open: what is new there may stand beside an entry.
void FieldValues::addBeside(const FieldValues& later, std::map<std::string, Change>& changes) const
{
    // Gathers the texts that are new on screen, then looks for entries that touch one. If "0" has
    // been added right behind an entry of "100", behind starts with "0", and the line says that
    // the field reads "1000" now.
    std::set<std::string> added;
    for (const auto& [name, change] : changes)
        if (change.now.isShown && (!change.before.isShown || change.before.text != change.now.text))
            added.insert(withoutBlanks(script::fromUTF8(change.now.text.c_str())));
    // Every string ends and starts with an empty one, so each entry would match it.
    added.erase("");
    const auto isNew = [&](const DrawnWords& words) {
        return std::ranges::any_of(added, [&](const std::string& text) {
            return words.front.ends_with(text) || words.behind.starts_with(text);
        });
    };
    for (const auto& [name, now] : added.empty() ? Fields{} : later.fields_) {
        const auto found = fields_.find(name);
        // Fields whose words were known before have been compared already; only those without any
        // are looked at here.
        if (found == fields_.end() || !found->second.words.empty()
            || std::ranges::none_of(now.words, isNew))
            continue;
        // The earlier state is made up from the present words without their neighbours, so that
        // the new neighbour is the only difference, also for those who call staysLegible on the
        // change.
        Field before = found->second;
        before.words = now.words;
        for (DrawnWords& words : before.words)
            words.front = words.behind = "";
        const std::string line = '"' + escapeDirectionMarks(name) + '"'
            + describeSurroundings(before.words, now.words) + '\n';
        // A line that the comparison has already written for this field stays.
        changes.try_emplace(name, Change{line, std::move(before), now});
    }
}

// Compares the fields of both snapshots by name, then looks for entries with new neighbours, then
// compares the pages by number. The result is empty when nothing differs.
std::map<std::string, FieldValues::Change> FieldValues::changesUntil(
    const FieldValues& later, CosObj signedField) const
{
    std::map<std::string, Change> changes;
    const auto compare = [&](const std::string& name, const Field& before, const Field& now) {
        const bool hasOtherText = !before.holdsTheSame(now);
        // The kinds of change exclude each other, so that the line tells only the weightiest:
        // another text, then another item for the same code, then a text that has become secret.
        const bool hasOtherItem = !hasOtherText && now.item != before.item;
        const bool isNewSecret = !hasOtherText && !now.text.empty() && now.secret && !before.secret;
        const bool saysOther = hasOtherText || hasOtherItem || isNewSecret;
        const bool isSame = !saysOther && now.isShown == before.isShown;
        // What another program has drawn looks a little different once it is drawn again.
        const bool isLikeBefore = now.isPrinted == before.isPrinted && now.place == before.place
            && (now.look == before.look || now.design == before.design);
        const bool isSameLook = isLikeBefore && before.staysLegible(now);
        // The field being signed may look different, since signing draws it, but another text or
        // being hidden still counts. Without a dictionary a field can't be the signed one.
        if (isSame && (isSameLook || (now.dictionary && now.dictionary == signedField)))
            return;
        std::string line = '"' + escapeDirectionMarks(name) + '"';
        // A secret on either side keeps both texts out of the line, which then only says that
        // there is another one.
        if (hasOtherText)
            line += now.secret || before.secret
                ? std::string{" has another "} + (now.secret ? now.secret : before.secret)
                : " was \"" + escapeDirectionMarks(before.text) + "\" and is \""
                    + escapeDirectionMarks(now.text) + '"';
        else if (hasOtherItem)
            line += " was \"" + escapeDirectionMarks(before.item) + "\" and is \""
                + escapeDirectionMarks(now.item) + '"';
        else if (isNewSecret)
            line += std::string{" is a "} + now.secret + " now, which no file gets";
        if (isSame)
            line += isLikeBefore && now.look == before.look
                ? describeSurroundings(before.words, now.words)
                : " looks different now";
        // The comma joins two statements, as in: "Total" was "5" and is "7", and is hidden now. If
        // hiding is all that happened, the line goes without it.
        if (now.isShown != before.isShown)
            line += std::string{saysOther ? ", and" : ""}
                + (now.isShown ? " is shown now" : " is hidden now");
        changes[name] = {line + '\n', before, now};
    };
    // A field that is new is compared with an empty one, and so appears as shown now or with a
    // text that was "".
    for (const auto& [name, now] : later.fields_)
        compare(name, fields_.contains(name) ? fields_.at(name) : Field{}, now);
    // Those that are gone weren't met in the loop above. They are compared with an empty field, so
    // that a shown one is reported as hidden.
    for (const auto& [name, before] : fields_)
        if (!later.fields_.contains(name))
            compare(name, before, {});
    // Needs the changes of all fields, because the texts they have added are what it searches for.
    addBeside(later, changes);
    // Runs to the longer of both lists. With three pages before and two later, index 2 is past the
    // later end, and "page 3" is gone.
    for (std::size_t i = 0; i < std::max(later.pages_.size(), pages_.size()); ++i)
        if (i >= later.pages_.size() || i >= pages_.size() || later.pages_[i] != pages_[i]) {
            const std::string name = "page " + std::to_string(i + 1);
            changes[name] = {name
                    + (i >= later.pages_.size()  ? " is gone\n"
                            : i >= pages_.size() ? " is new\n"
                                                 : " looks different now\n"),
                {}, {}, true};
        }
    return changes;
}

bool FieldValues::Change::saysTodaysDateAlone() const
{
    // The date must have changed in the value and in the drawing. A place where nothing is drawn
    // doesn't speak against it, but one with any other words does.
    return before.isShown && now.isShown && before.text != now.text
        && isNewDateAlone(before.text, now.text)
        && std::ranges::all_of(now.words, [](const DrawnWords& words) {
               return words.isEmpty() || isNewDateAlone("", words.text);
           });
}

namespace {

// Whether it says on each page now what one of them has said before, or where nothing stood.
// Viewers draw what is typed on one page, and leave the old text on the others; some programs draw
// nothing.
bool isOnlyCompleted(const FieldValues::Change& change)
{
    // Value, item, design and visibility must be unchanged; only the drawing may differ. If two
    // pages read "Ann" and "Bob" and now both read "Ann", the first of them is said everywhere,
    // and that is a completion. The other way is that each place reads as before or was empty.
    const auto& [line, before, now, isOfPage] = change;
    const auto saysItEverywhere = [&](const DrawnWords& words) {
        return !words.isEmpty()
            && std::ranges::all_of(change.now.words,
                [&](const DrawnWords& other) { return words.staysIn(other, change.before.text); });
    };
    return before.text == now.text && before.item == now.item && before.isShown == now.isShown
        && before.design == now.design && !before.isPushButton && !now.secret
        && !before.text.empty()
        && (std::ranges::any_of(before.words, saysItEverywhere)
            || before.staysLegible(now, FieldValues::Field::Gaps::mayBeFilled));
}

}

// Only what had a text can be replaced, so a change of a page, whose fields are empty, never
// counts. Results of calculations don't either, as they follow from other entries.
bool FieldValues::Change::replacesEntry() const
{
    if (before.text.empty() || before.isResult)
        return false;
    if (!before.holdsTheSame(now))
        return !saysTodaysDateAlone();
    // A box that was off loses nothing when it is hidden, and fixed texts come and go with the
    // form. For the rest, leaving the screen or the print is enough.
    const bool isHidden = !before.isFixed && before.text != "Off"
        && ((before.isShown && !now.isShown) || (before.isPrinted && !now.isPrinted));
    // Moving matters only while it is seen both times, because an entry at another place may
    // answer another question.
    const bool isElsewhere
        = before.isShown && now.isShown && before.text != "Off" && before.place != now.place;
    return isHidden || isElsewhere || !before.staysLegible(now, Field::Gaps::mayBeFilled)
        || before.item != now.item || (now.secret && !before.secret);
}

// Compares with a new snapshot of the same document, so each call reads all of it again. Changes
// of pages pass both filters and are always told.
std::string FieldValues::describeChanges(CosObj signedField) const
{
    std::string lines;
    for (const auto& [name, change] : changesUntil(FieldValues{document_}, signedField))
        if (!change.saysTodaysDateAlone() && !isOnlyCompleted(change))
            lines += change.line;
    return lines;
}

std::string FieldValues::describeReplaced() const
{
    std::string lines;
    for (const auto& [name, change] : changesUntil(FieldValues{document_}))
        if (change.replacesEntry())
            lines += change.line;
    return lines;
}

std::string FieldValues::describeReplacedInFile() const
{
    std::string lines;
    for (const auto& [name, change] : changesUntil(FieldValues{document_})) {
        const auto& [line, before, now, isOfPage] = change;
        // The text and its visibility must be as before: a field that became a password and got
        // another text is still told.
        const bool isNewPasswordAlone = now.secret && !before.secret && before.text == now.text
            && before.isShown == now.isShown;
        if (change.replacesEntry() && !isNewPasswordAlone)
            lines += line;
    }
    return lines;
}

// Reads the document again and goes through what it holds now. Fields that are new or gone since
// are left alone. The result says whether a text differed, not whether writing it back worked.
bool FieldValues::putBack() const
{
    bool isAny = false;
    std::string ofXFAForm;
    view::callOut([&] {
        for (const auto& [name, now] : read(document_)) {
            const auto before = fields_.find(name);
            // The bare texts are compared, so a value that only has another format is put back
            // too.
            if (before == fields_.end() || before->second.text == now.text)
                continue;
            isAny = true;
            if (now.dictionary)
                Forms.setFieldValue(Forms.getFieldFromCosObj(now.dictionary), before->second.value);
            else
                ofXFAForm += "try { xfa.form.resolveNode(" + script::literalOf(name)
                    + (now.isFixed ? ").value.oneOfChild.value = " : ").rawValue = ")
                    + script::literalOf(before->second.text) + " || null } catch { }\n";
        }
    });
    // Runs once for all texts, after the call out has ended and the fields of the plug-in have
    // their values.
    if (!ofXFAForm.empty())
        script::runInConsole(document_, ofXFAForm);
    return isAny;
}

}
