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
#include "pellumo/security/field_locks.h"
#include "pellumo/security/form_texts.h"
#include "pellumo/security/present_value.h"
#include "pellumo/security/readable_look.h"
#include "pellumo/security/shown_look.h"
#include "pellumo/security/todays_date.h"
#include "pellumo/view/call_out.h"
#include "system/work_limit.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <functional>
#include <vector>

namespace pellumo::security {
namespace {

bool isSeen(CosObj widget)
{
    return !(model::integerOr(model::entryOf(widget, "F"_atom), 0) & (annotHidden | annotNoView));
}

CosObj calculationOf(CosObj field)
{
    return model::entryOf(model::entryOf(field, "AA"_atom), "C"_atom);
}

// Each program draws a tick of its own, and an empty box with a border or without one.
DrawnWords signIn(CosObj box)
{
    const Atom state = model::nameOf(model::entryOf(box, "AS"_atom));
    const bool isOff = state == Atom::none || state == "Off"_atom;
    DrawnWords sign{box, isOff ? DrawnWords::mostLinesOfBorder : 0};
    sign.text = sign.isEmpty() ? "" : "x";
    sign.hasPicture = false;
    return sign;
}

// Beside its colours, which a form may change at any time.
std::size_t arrangementOf(CosObj widget)
{
    const auto numberIn = [&](const char* key, CosObj in) {
        return model::integerOr(model::entryOf(in, internAtom(key)), 0);
    };
    const FixedRect place = model::rectOr(model::entryOf(widget, "Rect"_atom), {});
    const std::string_view style = model::bytesOf(model::inheritedEntry(widget, "DA"_atom));
    const bool hasSymbols = style.find("/Za") != style.npos || style.find("/Sy") != style.npos;
    const std::int32_t parts[] = {place.left / fixedOne, place.top / fixedOne,
        place.right / fixedOne, place.bottom / fixedOne, hasSymbols,
        (model::integerOr(model::inheritedEntry(widget, "Ff"_atom), 0) & flagComb) != 0,
        model::integerOr(model::inheritedEntry(widget, "MaxLen"_atom), 0),
        numberIn("R", model::entryOf(widget, "MK"_atom)),
        numberIn("W", model::entryOf(widget, "BS"_atom))};
    std::size_t arrangement = 1;
    for (const std::int32_t part : parts)
        arrangement = arrangement * 31 + std::hash<std::int32_t>{}(part);
    return arrangement;
}

std::size_t arrangementOf(const FormText& text)
{
    return (text.words * 31 + std::hash<long>{}(std::lround(text.place.left))) * 31
        + std::hash<long>{}(std::lround(text.place.top));
}

}

FieldValues::Field FieldValues::read(CPDField* field, ShownLooks& looks, bool isXFA)
{
    constexpr std::int32_t ownFlags = 1;
    const CosObj dictionary = Forms.getFieldCosObj(field);
    const std::vector<CosObj> widgets = widgetsOf(dictionary);
    Field read{.dictionary = dictionary,
        .value = Forms.getFieldValue(field),
        .isShown = std::ranges::any_of(widgets, isSeen),
        .isReadable = std::ranges::any_of(widgets, isReadableOnPaper),
        .secret = Forms.getFieldFlags(field, ownFlags) & flagPassword ? "password" : nullptr,
        .isResult = model::isDictionary(calculationOf(dictionary)),
        .isReadOnly = (Forms.getFieldFlags(field, ownFlags) & flagReadOnly) != 0,
        .isBarcode = std::ranges::any_of(widgets, [](CosObj widget) {
            return !model::isNull(model::entryOf(widget, internAtom("PMD")));
        })};
    read.text = model::toText(read.value);
    if (model::nameOf(model::inheritedEntry(dictionary, "FT"_atom)) == "Ch"_atom)
        read.item = shownText(dictionary, read.value);
    const bool isButton = model::nameOf(model::inheritedEntry(dictionary, "FT"_atom)) == "Btn"_atom;
    read.isPushButton = isButton && Forms.getFieldFlags(field, ownFlags) & flagPushbutton;
    for (const CosObj widget : widgets) {
        if (widget != dictionary && !model::isNull(model::entryOf(widget, "T"_atom)))
            continue;
        // The fields of an XFA form move as the texts before them grow.
        const CosObj drawing = drawingOf(widget);
        read.look = read.look * 31
            + (!isXFA                                         ? looks.ofAnnotation(widget)
                    : model::isKind(drawing, CosKind::stream) ? looks.ofDrawing(drawing)
                                                              : 0);
        read.design = read.design * 31 + looks.ofDesign(widget);
        if (!isXFA)
            read.arrangement = read.arrangement * 31 + arrangementOf(widget);
        read.words.push_back(isButton && !read.isPushButton ? signIn(widget) : DrawnWords{widget});
        read.isDrawn &= isDrawn(widget);
    }
    return read;
}

FieldValues::Fields FieldValues::read(PDDoc document)
{
    // Any number of fields may share one long text or look.
    const os::TimeLimit time{std::chrono::seconds{20}};
    std::vector<CPDField*> all;
    Fields fields;
    ShownLooks looks{ShownLooks::Fonts::byName};
    const bool isXFA = XFA && XFA.isXFADocument(document);
    const bool isLive = isXFA && XFA.usesZazoFormLayout(document);
    if (Forms)
        view::callOut([&] {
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
        if (time.isUp())
            break;
        view::callOut([&] { // a damaged one hides no other
            Field read = FieldValues::read(field, looks, isXFA);
            fields.insert({fullNameOf(read.dictionary), std::move(read)});
        });
    }
    view::callOut([&] {
        for (FormText& text : readFormTexts(document)) {
            text.look = text.look * 31 + text.words;
            if (text.isBorder
                || (text.isFixed && text.text.empty() && text.name.ends_with(".caption")))
                continue; // a form writes it down once somebody has asked for it
            const bool isShown = text.isShown || text.isQuoted;
            if (text.isFixed || isLive || text.isQuoted)
                fields.insert({text.name,
                    {.text = std::move(text.text),
                        .look = text.look,
                        .arrangement = text.isFixed ? 0 : arrangementOf(text),
                        .isShown = isShown,
                        .isReadable = isShown && !text.isFaint,
                        .secret = text.secret,
                        .isFixed = text.isFixed,
                        .place = text.place}});
            if (const auto own = fields.find(text.name); own != fields.end()) {
                own->second.isShown |= text.isQuoted;
                own->second.design = text.look;
                own->second.isResult = text.isResult;
                own->second.hasNoData = text.hasNoData;
            }
        }
    });
    return fields;
}

// Those of an XFA form are written anew when it is saved, from the texts that are compared.
std::vector<std::size_t> FieldValues::readPages(PDDoc document)
{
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

// A field that was made, shown, moved or coloured meanwhile may lie on what another one says.
void FieldValues::addCovered(const FieldValues& later, std::map<std::string, Change>& changes) const
{
    std::map<CosObj, std::vector<CosObj>> coversOnPage;
    std::map<std::size_t, std::vector<FormPlace>> coversInContainer; // of a live form
    for (const auto& [name, now] : later.fields_) {
        const auto before = fields_.find(name);
        if (!now.isShown
            || (before != fields_.end() && before->second.isShown
                && before->second.design == now.design))
            continue;
        if (!now.dictionary)
            coversInContainer[now.place.container].push_back(now.place);
        else
            for (const CosObj widget : widgetsOf(now.dictionary))
                coversOnPage[model::entryOf(widget, "P"_atom)].push_back(widget);
    }
    const auto isCovered = [&](const Field& field) {
        if (!field.dictionary)
            return std::ranges::any_of(coversInContainer[field.place.container],
                [&](const FormPlace& cover) { return field.place.isBelow(cover); });
        const std::vector<CosObj> widgets = widgetsOf(field.dictionary);
        return std::ranges::any_of(widgets, [&](CosObj widget) {
            return std::ranges::any_of(
                coversOnPage[model::entryOf(widget, "P"_atom)], [&](CosObj cover) {
                    return std::ranges::find(widgets, cover) == widgets.end()
                        && isBelow(widget, cover);
                });
        });
    };
    for (const auto& [name, before] : fields_) {
        const auto now = later.fields_.find(name);
        if (before.text.empty() || now == later.fields_.end() || !isCovered(now->second))
            continue;
        Field covered = now->second;
        covered.isReadable = false;
        changes.try_emplace(name,
            Change{'"' + escapeDirectionMarks(name) + "\" is covered now\n", before, covered});
    }
}

std::map<std::string, FieldValues::Change> FieldValues::changesUntil(
    const FieldValues& later, CosObj signedField) const
{
    std::map<std::string, Change> changes;
    const auto compare = [&](const std::string& name, const Field& before, const Field& now) {
        const bool hasOtherText = now.text != before.text;
        const bool hasOtherItem = !hasOtherText && now.item != before.item;
        const bool isNewSecret = !hasOtherText && !now.text.empty() && now.secret && !before.secret;
        const bool saysOther = hasOtherText || hasOtherItem || isNewSecret;
        const bool isSame = !saysOther && now.isShown == before.isShown;
        // What another program has drawn looks a little different once it is drawn again.
        const auto saysTheSame = [&] {
            return !now.words.empty()
                && std::ranges::equal(
                    now.words, before.words, [](const DrawnWords& one, const DrawnWords& other) {
                        return one.isSame(other);
                    });
        };
        const bool isSameLook = now.look == before.look
            || (now.design == before.design && now.arrangement == before.arrangement
                && (!before.isDrawn || saysTheSame()));
        if (isSame && (isSameLook || (now.dictionary && now.dictionary == signedField)))
            return;
        std::string line = '"' + escapeDirectionMarks(name) + '"';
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
            line += " looks different now";
        if (now.isShown != before.isShown)
            line += std::string{saysOther ? ", and" : ""}
                + (now.isShown ? " is shown now" : " is hidden now");
        changes[name] = {line + '\n', before, now};
    };
    for (const auto& [name, now] : later.fields_)
        compare(name, fields_.contains(name) ? fields_.at(name) : Field{}, now);
    for (const auto& [name, before] : fields_)
        if (!later.fields_.contains(name))
            compare(name, before, {});
    addCovered(later, changes);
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
    return before.isShown && now.isShown && before.text != now.text
        && isNewDateAlone(before.text, now.text)
        && std::ranges::all_of(now.words, [](const DrawnWords& words) {
               return words.isEmpty() || isNewDateAlone("", words.text);
           });
}

namespace {

// The form's format may make anything of a value.
bool saysOtherWords(const FieldValues::Field& before, const FieldValues::Field& now)
{
    const auto isOther = [](const DrawnWords& one, const DrawnWords& other) {
        return !one.isEmpty() && !one.isSame(other);
    };
    return before.isDrawn && before.words.size() == now.words.size()
        && !std::ranges::equal(before.words, now.words, std::not_fn(isOther));
}

// Whether it says on each page now what one of them has said before, or where nothing stood.
// Viewers draw what is typed on one page, and leave the old text on the others; some programs draw
// nothing.
bool isOnlyCompleted(const FieldValues::Change& change)
{
    const auto& [line, before, now, isOfPage] = change;
    const auto saysItEverywhere = [&](const DrawnWords& words) {
        return !words.isEmpty()
            && std::ranges::all_of(
                change.now.words, [&](const DrawnWords& other) { return other.isSame(words); });
    };
    const auto isSameOrNew = [](const DrawnWords& one, const DrawnWords& other) {
        return one.isEmpty() || one.isSame(other);
    };
    return before.text == now.text && before.item == now.item && before.isShown == now.isShown
        && before.design == now.design && !before.isPushButton && !now.secret
        && !before.text.empty()
        && (std::ranges::any_of(before.words, saysItEverywhere)
            || std::ranges::equal(before.words, now.words, isSameOrNew));
}

}

bool FieldValues::Change::replacesEntry() const
{
    if (before.text.empty() || before.isResult)
        return false;
    if (before.text != now.text)
        return !saysTodaysDateAlone();
    const bool isHidden = !before.isFixed && before.text != "Off"
        && ((before.isShown && !now.isShown) || (before.isReadable && !now.isReadable));
    const bool isArrangedAnew = before.isShown && now.isShown && before.text != "Off"
        && before.arrangement != now.arrangement;
    return isHidden || isArrangedAnew || saysOtherWords(before, now) || before.item != now.item
        || (now.secret && !before.secret)
        || (std::ranges::any_of(now.words, &DrawnWords::isPale)
            && std::ranges::none_of(before.words, &DrawnWords::isPale));
}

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
        const bool isNewPasswordAlone = now.secret && !before.secret && before.text == now.text
            && before.isShown == now.isShown;
        if (change.replacesEntry() && !isNewPasswordAlone)
            lines += line;
    }
    return lines;
}

bool FieldValues::putBack() const
{
    bool isAny = false;
    std::string ofXFAForm;
    view::callOut([&] {
        for (const auto& [name, now] : read(document_)) {
            const auto before = fields_.find(name);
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
    if (!ofXFAForm.empty())
        script::runInConsole(document_, ofXFAForm);
    return isAny;
}

}
