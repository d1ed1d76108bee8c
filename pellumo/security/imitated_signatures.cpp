/*
 * Tells which signature fields hold no signature and yet look signed. The last function gathers
 * the unsigned fields and maps their visible widgets to them, then asks two things: whether ink or
 * stamps on the page lie across a widget, and what the widget itself draws, be it a date, a
 * signer's name, a picture, or something left around an emptied signature. Fields found in either
 * way meet in one set, and their names come out in the order in which the fields were listed.
 */
#include "pellumo/security/imitated_signatures.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/model/model.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/drawn_words.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/security.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <string>
#include <string_view>
#include <unicode/uchar.h>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace pellumo::security {

using namespace model;

namespace {

bool isSeen(CosObj annotation)
{
    return !(integerOr(entryOf(annotation, "F"_atom), 0) & annotHidden);
}

// Many forms, and stamps, say there what to do, but no date.
bool saysDate(const DrawnWords& words)
{
    constexpr std::ptrdiff_t digitsOfDate = 6;
    // Digits count wherever they stand: "01.02.24" has six and passes, "Form 1040" has four and
    // doesn't.
    return std::ranges::count_if(words.text, [](char letter) {
        return letter >= '0' && letter <= '9';
    }) >= digitsOfDate;
}

// Captions ask for a signature, in whichever language the form is. `folded` are small letters
// without blanks.
bool asksToSign(const std::u16string& folded)
{
    static constexpr std::u16string_view words[]
        = {u"sign", u"unterschr", u"unterz", u"firm", u"assin", u"podpis", u"tekening", u"tekenen",
            u"underskr", u"underteckn", u"allekirj", u"imza", u"al\u00E1\u00EDr", u"semn\u0103t",
            u"\u043F\u043E\u0434\u043F\u0438\u0441", u"\u03C5\u03C0\u03BF\u03B3\u03C1",
            u"\u062A\u0648\u0642\u064A\u0639", u"\u7F72\u540D", u"\u7B7E", u"\uC11C\uBA85"};
    // Stems are looked for inside the text, so "signature" and "signhere" both match "sign".
    return std::ranges::any_of(
        words, [&](std::u16string_view word) { return folded.find(word) != folded.npos; });
}

// Viewers write who has signed behind such words. A caption has a line there.
bool saysWhoHasSigned(const std::u16string& folded)
{
    static constexpr std::u16string_view phrases[] = {u"signedby", u"signed:", u"signiertvon",
        u"unterschriebenvon", u"unterzeichnetvon", u"sign\u00E9par", u"num\u00E9riquede",
        u"firmadopor", u"digitalmentepor", u"firmatoda", u"digitalmenteda", u"assinadopor",
        u"formadigitalpor", u"ondertekenddoor", u"podpisanyprzez", u"cyfrowoprzez"};
    return std::ranges::any_of(phrases, [&](std::u16string_view phrase) {
        // A letter must follow the phrase: "signedbyanna" passes, "signedby:____" doesn't.
        const std::size_t found = folded.find(phrase);
        return found != folded.npos
            && std::any_of(folded.begin() + static_cast<std::ptrdiff_t>(found + phrase.size()),
                folded.end(), [](char16_t letter) { return u_isalpha(letter); });
    });
}

// Of a caption that tells who is to sign, and where: "Project Manager". `word` has small letters.
bool saysRole(const std::u16string& word)
{
    static constexpr std::u16string_view roles[] = {u"project", u"projekt", u"manage", u"direct",
        u"direkt", u"officer", u"executive", u"chief", u"president", u"represent", u"supervis",
        u"secretar", u"treasur", u"department", u"company", u"contract", u"employ", u"applica",
        u"customer", u"client", u"tenant", u"landlord", u"buyer", u"seller", u"owner", u"witness",
        u"guardian", u"notary", u"approv", u"authori", u"engineer", u"architect", u"inspector",
        u"stamp", u"initials", u"name", u"date", u"datum", u"leiter", u"leitung", u"gesch\u00E4ft",
        u"auftrag", u"vertret", u"k\u00E4ufer", u"mieter", u"vorstand", u"arbeit", u"antrag",
        u"bauherr", u"zeuge", u"responsa", u"g\u00E9rant", u"locataire", u"vendeur", u"acheteur",
        u"gerente", u"cliente", u"testigo", u"testimon", u"dyrektor", u"kierownik"};
    return std::ranges::any_of(
        roles, [&](std::u16string_view role) { return word.find(role) != word.npos; });
}

// Some programs draw its words without a blank between them.
bool isName(const std::u16string& text)
{
    // The text must keep its capitals, since they alone split words that run together. "JohnSmith"
    // gives two words and is a name; "ProjectManager" gives two roles, so neither counts.
    int words = 0;
    std::u16string word; // that a capital begins
    char16_t before = u' ';
    const auto endWord = [&] { words += !word.empty() && !saysRole(std::exchange(word, {})); };
    for (const char16_t letter : text) {
        // A capital after another capital begins no word, so "JOHN" stays one. Letters of scripts
        // without small ones pass as capitals here.
        const bool isFirst
            = u_isalpha(letter) && !u_islower(letter) && (!u_isalpha(before) || u_islower(before));
        if (isFirst || !u_isalpha(letter))
            endWord();
        // Small letters are dropped until a capital has come: "Jan van Dyk" counts two words.
        if (isFirst || !word.empty())
            word += static_cast<char16_t>(u_tolower(letter));
        before = letter;
    }
    endWord();
    return words > 1;
}

// The field's own look. Blank forms have a frame there, a caption, or an arrow.
bool looksSigned(CosObj widget)
{
    constexpr int mostLinesOfArrow = 40;
    const DrawnWords words{widget, mostLinesOfArrow};
    // Nothing drawn gives false, a date gives true.
    if (words.isEmpty() || saysDate(words))
        return !words.isEmpty();
    // isName needs capitals and blanks between the pieces, which the folded text below no longer
    // has.
    std::u16string text;
    for (const fonts::ShownText& each : fonts::textsShownBy(drawingOf(widget)))
        text.append(each.text).append(1, u' ');
    std::u16string folded = script::fromUTF8(words.text.c_str());
    std::ranges::transform(folded, folded.begin(),
        [](char16_t letter) { return static_cast<char16_t>(u_tolower(letter)); });
    // "Signed by" with a name must win over the caption test, as the phrase itself holds "sign".
    // Otherwise a caption rules out both picture and name.
    return saysWhoHasSigned(folded) || (!asksToSign(folded) && (words.hasPicture || isName(text)));
}

// Somebody has taken out what proves it, or a program has never finished it.
bool hasEmptySignature(CosObj field)
{
    return isDictionary(signatureOf(field));
}

// Ink counts as it is. A stamp counts with a picture and no text, or with text that holds a date,
// so "APPROVED" alone doesn't.
bool isDrawnByHand(CosObj annotation)
{
    const Atom type = nameOf(entryOf(annotation, "Subtype"_atom));
    if (type != internAtom("Stamp"))
        return type == internAtom("Ink");
    const DrawnWords words{annotation};
    return words.text.empty() ? words.hasPicture : saysDate(words);
}

FixedRect placeOf(CosObj annotation)
{
    return rectOr(entryOf(annotation, "Rect"_atom), {});
}

// Some viewers make a comment of each stroke of the pen. A line that only crosses the field belongs
// to something else, and so does a dot in it.
bool isSignedByHand(const FixedRect& field, const std::vector<FixedRect>& drawings)
{
    constexpr std::int64_t leastPart = 4;
    // Begun the wrong way round, so that without a drawing inside the result is false. Strokes
    // widen the span together: in a field from 100 to 300, strokes at 110 to 130 and 150 to 170
    // span 60, and 60 * 4 is more than 200.
    std::int64_t left = field.right, right = field.left;
    for (const FixedRect& each : drawings) {
        const Fixed x = std::midpoint(each.left, each.right),
                    y = std::midpoint(each.bottom, each.top);
        // The middle of a drawing decides, so a signature that juts over the edge still counts.
        if (x < field.left || x > field.right || y < field.bottom || y > field.top)
            continue;
        left = std::min<std::int64_t>(left, each.left);
        right = std::max<std::int64_t>(right, each.right);
    }
    return (right - left) * leastPart > std::int64_t{field.right} - field.left;
}

// `fields` are known by their widgets.
std::unordered_set<CosObj> findSignedByHand(
    PDDoc document, const std::unordered_map<CosObj, CosObj>& fields)
{
    constexpr std::size_t mostDrawings = 1000; // on a page; each field there is compared with all
    std::unordered_set<CosObj> found;
    PageTree tree;
    if (fields.empty())
        return found;
    for (const CosObj page : tree.pages(getCosDoc(document))) {
        if (!isDictionary(page))
            continue;
        const CosObj annotations = entryOf(page, "Annots"_atom);
        std::vector<CosObj> widgets;
        // Widgets come first, as a page without them needs no look at its drawings.
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
            if (fields.contains(itemOf(annotations, i)))
                widgets.push_back(itemOf(annotations, i));
        std::vector<FixedRect> drawings;
        for (std::int32_t i = 0;
             !widgets.empty() && i < lengthOf(annotations) && drawings.size() < mostDrawings; ++i)
            if (const CosObj each = itemOf(annotations, i);
                isDictionary(each) && isSeen(each) && isDrawnByHand(each))
                drawings.push_back(placeOf(each));
        // One signed widget is enough for a field that has several.
        for (const CosObj widget : widgets)
            if (isSignedByHand(placeOf(widget), drawings))
                found.insert(fields.at(widget));
    }
    return found;
}

}

std::vector<std::string> findImitatedSignatures(PDDoc document)
{
    std::vector<CosObj> unsignedFields;
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* found) {
            if (!isSigFieldSigned(owner, field, nullptr))
                static_cast<std::vector<CosObj>*>(found)->push_back(field);
            return true;
        },
        &unsignedFields);
    std::unordered_map<CosObj, CosObj> fields;
    // A field without a visible widget gets no entry here and so isn't reported, whatever its
    // signature holds.
    for (const CosObj field : unsignedFields)
        for (const CosObj widget : widgetsOf(field))
            if (isSeen(widget))
                fields.emplace(widget, field);
    // Drawings go first: a field that they settle is spared the look at its widgets.
    std::unordered_set<CosObj> imitated = findSignedByHand(document, fields);
    // With an emptied signature, whatever the widget draws will do, even a caption that
    // looksSigned turns down.
    for (const auto& [widget, field] : fields)
        if (!imitated.contains(field)
            && (looksSigned(widget) || (hasEmptySignature(field) && !DrawnWords{widget}.isEmpty())))
            imitated.insert(field);
    std::vector<std::string> names;
    // The set has no order of its own, so the names follow the list.
    for (const CosObj field : unsignedFields)
        if (imitated.contains(field))
            names.push_back(fullNameOf(field));
    return names;
}

}
