/*
 * Compares the annotations of a signed revision with the present ones and returns a line for each
 * finding, or an empty text. describeOtherComments collects the looks of both sides, which are
 * hashes with 0 for hidden, and hands them to steps that search for lost, new and reworded
 * comments, drawings, covers, uncovered content and another stacking order. Looks tell whether a
 * comment is unchanged, while object numbers find the same page or annotation in the other
 * revision. Limits in the steps bound the output and the costly reading and painting.
 */
#include "pellumo/security/written_comments.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/objects.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/graphics/covered_pages.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/drawn_words.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/signature_check.h"
#include "pellumo/security/signed_file.h"
#include "pellumo/view/text_finder.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <memory>
#include <optional>
#include <sstream>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace pellumo::security {

using namespace model;

namespace {

// 0 for one that is hidden.
std::size_t lookOf(RevisionForm& form, CosObj comment)
{
    // Without a drawing, the words in Contents are mixed into the hash, so that a change of them
    // changes the look. The 0 of a hidden comment is kept as it is.
    const std::size_t look = form.looks.ofAnnotation(comment);
    return look && !isDrawn(comment)
        ? look ^ std::hash<std::string_view>{}(model::bytesOf(entryOf(comment, "Contents"_atom)))
        : look;
}

// Who signs may bring a field of his own, and have it say what he likes. It names him, or it is a
// comment.
bool isNamelessSignature(CosObj widget, const RevisionForm& before)
{
    // A widget without a signature, or one whose field the earlier form has by its full name, is
    // out at once.
    const CosObj signature = signatureOf(widget);
    if (!isDictionary(signature) || before.fields.contains(fullNameOf(widget)))
        return false;
    const std::string text = DrawnWords{widget}.text;
    const std::optional<Certificate> signer = signerOf(signature);
    // Without a signer there are no words to find, so that whatever text the widget shows, but for
    // dots, makes it nameless.
    std::istringstream name{signer ? signer->holder() : ""};
    const std::vector<std::string> words{std::istream_iterator<std::string>{name}, {}};
    std::string initials, letters = text; // "B.M."
    // The first letter is cut after conversion from UTF-8, where a letter such as É takes more
    // than one byte.
    for (const std::string& word : words)
        initials += script::toUTF8(script::fromUTF8(word.c_str()).substr(0, 1));
    std::erase(letters, '.');
    // Initials must be the whole text, dots aside, while a single word of the holder's name is
    // enough anywhere in it.
    return letters != initials && std::ranges::none_of(words, [&](const std::string& word) {
        return text.find(word) != text.npos;
    });
}

// The comments that say something on their pages, and not only in their windows.
class WrittenComments {
public:
    explicit WrittenComments(RevisionForm& form, const RevisionForm* before = nullptr)
    {
        for (std::size_t i = 0; i < form.pages.size(); ++i) {
            const CosObj annotations = entryOf(form.pages[i], "Annots"_atom);
            // Widgets and popups stay out, except for a nameless signature when an earlier form is
            // given to compare with. A look of 0 keeps hidden comments out of both collections.
            for (std::int32_t j = 0; j < lengthOf(annotations); ++j)
                if (const CosObj each = itemOf(annotations, j);
                    (nameOf(entryOf(each, "Subtype"_atom)) != "Widget"_atom
                        && nameOf(entryOf(each, "Subtype"_atom)) != "Popup"_atom)
                    || (before && isNamelessSignature(each, *before)))
                    if (const std::size_t look = lookOf(form, each)) {
                        looks_.insert(look);
                        comments_.push_back({each, i, look});
                    }
        }
    }

    // A line for each that the others lack.
    std::string describeMissingIn(const WrittenComments& others, const char* change) const
    {
        constexpr std::size_t mostTold = 10;
        std::unordered_map<CosObj, std::string> known; // many may share one drawing
        std::string lines;
        std::size_t count = 0;
        for (const auto& [comment, page, look] : comments_) {
            if (others.looks_.contains(look))
                continue;
            // Words are read once for a drawing, even if a hundred comments share it. A comment
            // without a drawing is its own key.
            const auto [found, isNew]
                = known.try_emplace(isDrawn(comment) ? drawingOf(comment) : comment);
            if (isNew)
                found->second = wordsOn(comment);
            // A comment without words takes no place among those told. describeDrawings and
            // describeCovers deal with what it may do to the page.
            if (found->second.empty())
                continue;
            // The eleventh comment with words ends the list, after ten full lines.
            if (++count > mostTold)
                return lines + "and more\n";
            // Pages count from 0 in the code and from 1 in the lines. Direction marks in a comment
            // could reorder the line that quotes it, so they are escaped.
            lines += "page " + std::to_string(page + 1) + ": \""
                + escapeDirectionMarks(found->second) + '"' + change + '\n';
        }
        return lines;
    }

    bool contains(std::size_t look) const { return looks_.contains(look); }

    static std::string wordsOn(CosObj comment)
    {
        constexpr std::size_t longest = 100;
        std::u16string words;
        // A drawing is what the page shows, so it goes before Contents. Without one, Contents are
        // words on the page for a FreeText alone, and belong to the window for other types.
        if (isDrawn(comment))
            for (const fonts::ShownText& each : fonts::textsShownBy(drawingOf(comment)))
                words += each.text;
        else if (nameOf(entryOf(comment, "Subtype"_atom)) == internAtom("FreeText"))
            words = script::fromTextString(model::bytesOf(entryOf(comment, "Contents"_atom)));
        words.resize(std::min(words.size(), longest));
        // Line breaks and other control characters become blanks, so that a comment can't start a
        // line of its own in the report. If nothing but blanks is left, it has no words.
        std::ranges::replace_if(
            words, [](char16_t each) { return each < u' '; }, u' ');
        return words.find_first_not_of(u' ') == words.npos ? "" : script::toUTF8(words);
    }

private:
    struct Comment {
        CosObj object;
        std::size_t page, look;
    };
    // Filled together: the list keeps the order of the pages for the report, the set answers
    // whether a look is there. Comments with the same look share one entry in the set, but have
    // their own in the list.
    std::vector<Comment> comments_;
    std::unordered_set<std::size_t> looks_;
};

// What a comment says in its window, in whose name.
struct Note {
    explicit Note(CosObj comment)
        : text{toText(entryOf(comment, "Contents"_atom))}
        , author{toText(entryOf(comment, "T"_atom))}
        , styled{toText(entryOf(comment, "RC"_atom))}
    {
    }
    // All three texts must agree, so that the same words in another author's name make another
    // note.
    bool operator==(const Note&) const = default;

    std::string text, author, styled;
};

// A line for each comment that the signer has read, and that says something else now or is gone.
// What has left its page with it is told already.
std::string describeOtherNotes(
    RevisionForm& signedForm, const RevisionForm& presentForm, const WrittenComments& are)
{
    constexpr std::size_t mostTold = 10;
    const auto visit = [](const std::vector<CosObj>& pages, const auto& take) {
        for (std::size_t i = 0; i < pages.size(); ++i) {
            const CosObj annotations = entryOf(pages[i], "Annots"_atom);
            for (std::int32_t j = 0; j < lengthOf(annotations); ++j) {
                const CosObj each = itemOf(annotations, j);
                const Atom type = nameOf(entryOf(each, "Subtype"_atom));
                if (type != "Widget"_atom && type != "Popup"_atom && type != "Link"_atom)
                    take(each, i);
            }
        }
    };
    // Annotations without an object of their own all have the number 0, so one key may hold
    // several notes.
    std::unordered_multimap<std::int32_t, Note> present;
    visit(presentForm.pages, [&](CosObj comment, std::size_t) {
        present.emplace(cos::getObjectNumber(comment), Note{comment});
    });
    std::string lines;
    std::size_t count = 0;
    visit(signedForm.pages, [&](CosObj comment, std::size_t page) {
        const Note note{comment};
        // Passes over notes without text and hidden ones. A comment that has words on its page and
        // whose look is gone is passed over too, since describeMissingIn has a line for it.
        const std::size_t look = lookOf(signedForm, comment);
        if (note.text.empty() || !look
            || (!are.contains(look) && !WrittenComments::wordsOn(comment).empty()))
            return;
        const std::int32_t number = cos::getObjectNumber(comment); // 0 where it stands in the list
        // A comment whose number is still there is compared with that one. Otherwise it counts as
        // left if some present note has the same three texts, so that a mere change of numbers
        // isn't reported.
        const auto now = number ? present.find(number) : present.end();
        const bool isLeft = now == present.end()
            ? std::ranges::any_of(present, [&](const auto& each) { return each.second == note; })
            : now->second == note;
        // Counts just the comments that differ. Those beyond the tenth add no line, but make the
        // text end with "and more".
        if (isLeft || ++count > mostTold)
            return;
        lines += "page " + std::to_string(page + 1) + ": the comment \""
            + escapeDirectionMarks(note.text) + '"';
        // If the number is still there and the text is the same, the author or the styled text
        // must differ, which gives the second wording.
        if (now == present.end())
            lines += " is gone\n";
        else if (now->second.text == note.text)
            lines += " is another one now\n";
        else
            lines += " says \"" + escapeDirectionMarks(now->second.text) + "\" now\n";
    });
    return lines + (count > mostTold ? "and more\n" : "");
}

// Where a comment goes through words: the marked ones, or what stands in the middle of a flat line.
std::vector<FixedRect> strokesOf(CosObj comment)
{
    // Both are in units of the page: how high a line may be and still count as flat, and how far
    // the stroke reaches above and below its middle.
    constexpr Fixed flat = 8 * fixedOne, aside = 2 * fixedOne;
    const Atom type = nameOf(entryOf(comment, "Subtype"_atom));
    const bool isMark = type == internAtom("StrikeOut");
    std::vector<FixedRect> strokes;
    const auto add = [&](CosObj numbers, std::int32_t first, std::int32_t count) {
        FixedRect box{};
        // Takes the numbers in pairs of x and y and widens the box around them. An odd number at
        // the end is left out.
        for (std::int32_t i = first; i + 1 < first + count; i += 2) {
            const Fixed x = fixedOr(itemOf(numbers, i), 0), y = fixedOr(itemOf(numbers, i + 1), 0);
            box = i == first ? FixedRect{x, y, x, y}
                             : FixedRect{std::min(box.left, x), std::max(box.top, y),
                                 std::max(box.right, x), std::min(box.bottom, y)};
        }
        if (isMark) {
            // The box of a marked text is taken whole, whatever its shape. A line must be flat and
            // more than twice as wide as high. From (10, 20) to (90, 28) it is 8 high and 80 wide,
            // its middle is at 24, and the stroke covers 22 to 26.
            strokes.push_back(box);
        } else if (box.top - box.bottom <= flat
            && box.right - box.left > 2 * (box.top - box.bottom)) {
            const Fixed middle = box.bottom + (box.top - box.bottom) / 2;
            strokes.push_back({box.left, middle + aside, box.right, middle - aside});
        }
    };
    if (isMark) {
        const CosObj marked = entryOf(comment, "QuadPoints"_atom);
        // Eight numbers are the four corners of one marked piece of text. An incomplete rest is
        // ignored.
        for (std::int32_t i = 0; i + 7 < lengthOf(marked); i += 8)
            add(marked, i, 8);
    } else if (type == internAtom("Line")) {
        add(entryOf(comment, "L"_atom), 0, 4);
    } else if (type == internAtom("Ink")) {
        const CosObj lines = entryOf(comment, "InkList"_atom);
        for (std::int32_t i = 0; i < lengthOf(lines); ++i)
            add(itemOf(lines, i), 0, lengthOf(itemOf(lines, i)));
    }
    return strokes;
}

// People mark, underline and frame what they read, and put icons beside it. But a pen, or a small
// picture of any kind, can write a digit.
bool drawsByHand(CosObj comment)
{
    constexpr Fixed widestDigit = 12 * fixedOne, smallestFrame = 16 * fixedOne;
    static const Atom marks[] = {internAtom("Highlight"), internAtom("Underline"),
        internAtom("Squiggly"), internAtom("StrikeOut"), internAtom("Text"), internAtom("FreeText"),
        internAtom("FileAttachment"), internAtom("Sound"), internAtom("Redact")};
    const Atom type = nameOf(entryOf(comment, "Subtype"_atom));
    const FixedRect box = rectOr(entryOf(comment, "Rect"_atom), {});
    const Fixed width = box.right - box.left;
    if (type == "Widget"_atom || type == "Popup"_atom || type == "Link"_atom)
        return false;
    // A frame counts when neither side is longer than 16 units, since a larger one surrounds text
    // rather than looking like a character.
    if (type == internAtom("Square") || type == internAtom("Circle"))
        return width <= smallestFrame && box.top - box.bottom <= smallestFrame;
    if (type == internAtom("Line")) {
        const CosObj ends = entryOf(comment, "L"_atom);
        // Compares the heights of both ends: a line that leans or stands upright is a drawing,
        // while a level one is left to strokesOf.
        return std::abs(fixedOr(itemOf(ends, 1), 0) - fixedOr(itemOf(ends, 3), 0)) > 2 * fixedOne;
    }
    // The usual marks are harmless at their usual size. One with a drawing narrower than 12 units
    // goes on to the last test, where it counts if the drawing has no words.
    if (std::ranges::count(marks, type) > 0
        && !(isDrawn(comment) && width > 0 && width < widestDigit))
        return false;
    return type == internAtom("Ink") || type == internAtom("PolyLine")
        || type == internAtom("Polygon")
        || (isDrawn(comment) && WrittenComments::wordsOn(comment).empty());
}

// A line for each text that somebody has struck out since, and for each page on which he has drawn.
std::string describeDrawings(PDDoc document, RevisionForm& signedForm, RevisionForm& presentForm,
    const WrittenComments& were)
{
    constexpr std::size_t mostTold = 10, mostStrokes = 1000;
    std::unordered_set<std::int32_t> signedPages;
    for (const CosObj page : signedForm.pages)
        signedPages.insert(cos::getObjectNumber(page));
    // For each page a list for each comment with strokes, and in it the boxes of that comment.
    // readTextsAt answers in the same shape with one text for each comment, so an index into
    // strokes[i] is good for struck[i] too.
    std::vector<std::vector<std::vector<FixedRect>>> strokes(presentForm.pages.size());
    constexpr std::size_t none = static_cast<std::size_t>(-1);
    std::vector<std::vector<std::size_t>> drawings(presentForm.pages.size()); // with their strokes
    std::size_t count = 0;
    for (std::size_t i = 0; i < presentForm.pages.size(); ++i) {
        const CosObj annotations = entryOf(presentForm.pages[i], "Annots"_atom);
        for (std::int32_t j = 0; j < lengthOf(annotations); ++j) {
            const CosObj each = itemOf(annotations, j);
            // Pages that the signed form lacks give 0 here, so that comments on them are passed
            // over.
            const std::size_t look = isDictionary(each)
                    && signedPages.contains(cos::getObjectNumber(presentForm.pages[i]))
                ? lookOf(presentForm, each)
                : 0;
            if (!look || were.contains(look))
                continue;
            std::vector<FixedRect> own = strokesOf(each);
            // Strokes beyond the limit are not read. A drawing with such strokes gets no index and
            // is reported as a drawing, not dropped.
            const bool isStroke = !own.empty() && ++count <= mostStrokes;
            // This must come before the strokes are added below: the present size is the index
            // that they will get.
            if (drawsByHand(each))
                drawings[i].push_back(isStroke ? strokes[i].size() : none);
            if (isStroke)
                strokes[i].push_back(std::move(own));
        }
    }
    // Sized beforehand, so that struck[i] exists for each page even if the reading fails. Drawings
    // are then still reported, since no text is found for their strokes.
    std::vector<std::vector<std::string>> struck(strokes.size());
    static_cast<void>(catchError([&] { struck = view::readTextsAt(document, strokes); }));
    std::string lines;
    std::size_t told = 0;
    for (std::size_t i = 0; i < strokes.size(); ++i) {
        const std::string page = "page " + std::to_string(i + 1) + ": ";
        for (const std::string& words : struck[i])
            if (!words.empty() && ++told <= mostTold)
                lines += page + '"' + escapeDirectionMarks(words) + "\" is struck out\n";
        // A drawing that runs through words counts as striking them out. One without strokes, or
        // with strokes that meet no words, gives the page one line, however many there are. The
        // value none is beyond any size, so the first test catches it before the index is used.
        if (std::ranges::any_of(drawings[i], [&](std::size_t stroke) {
                return stroke >= struck[i].size() || struck[i][stroke].empty();
            }))
            lines += page + "something was drawn there\n";
    }
    return lines + (told > mostTold ? "and more\n" : "");
}

// In PDF, Text is the type of a sticky note. Words set on the page are a FreeText.
bool isNote(CosObj annotation)
{
    return nameOf(entryOf(annotation, "Subtype"_atom)) == internAtom("Text");
}

// People see the icon of a note, and put it beside what they read. On a digit it makes another
// amount. These are the ones that lie on none.
std::unordered_set<CosObj> findNotesBesideDigits(
    PDDoc document, const std::vector<std::vector<CosObj>>& annotations)
{
    constexpr Fixed size = 24 * fixedOne; // as viewers draw them, whatever place they are given
    constexpr std::size_t mostRead = 1000;
    std::vector<std::vector<CosObj>> notes(annotations.size());
    std::vector<std::vector<std::vector<FixedRect>>> places(annotations.size());
    // Notes beyond the limit are not read and don't get into the result, so that describeCovers
    // treats them like other things that may hide something.
    std::size_t count = 0;
    for (std::size_t i = 0; i < annotations.size(); ++i)
        for (const CosObj each : annotations[i])
            if (isNote(each) && ++count <= mostRead) {
                FixedRect icon = rectOr(entryOf(each, "Rect"_atom), {});
                // The upper left corner stays, and the box grows to the right and downwards to at
                // least 24 units. A place from 100 to 110 becomes 100 to 124, while a larger one
                // is kept.
                icon.right = std::max(icon.right, icon.left + size);
                icon.bottom = std::min(icon.bottom, icon.top - size);
                // Both lists grow together, so that text j of a page belongs to note j.
                notes[i].push_back(each);
                places[i].push_back({icon});
            }
    std::vector<std::vector<std::string>> texts(notes.size());
    static_cast<void>(catchError([&] { texts = view::readTextsAt(document, places); }));
    std::unordered_set<CosObj> beside;
    for (std::size_t i = 0; i < notes.size(); ++i)
        for (std::size_t j = 0; j < notes[i].size(); ++j)
            if (j >= texts[i].size() || std::ranges::none_of(texts[i][j], isASCIIDigit))
                beside.insert(notes[i][j]);
    return beside;
}

// Viewers draw fields themselves that have no look yet, which no painting of the file shows. These
// are the pages on whose texts they put a ground.
std::vector<std::int32_t> findPagesBelowUndrawnFields(
    PDDoc document, const std::vector<std::vector<CosObj>>& annotations)
{
    std::vector<std::vector<std::vector<FixedRect>>> places(annotations.size());
    for (std::size_t i = 0; i < annotations.size(); ++i)
        for (const CosObj each : annotations[i])
            if (nameOf(entryOf(each, "Subtype"_atom)) == "Widget"_atom && !isDrawn(each)
                && !(integerOr(entryOf(each, "F"_atom), 0) & (annotHidden | annotNoView))
                && lengthOf(entryOf(entryOf(each, internAtom("MK")), internAtom("BG"))) > 0) {
                // All such fields of a page share one list of boxes, made with the first of them,
                // so that the page gets one text for them together.
                if (places[i].empty())
                    places[i].emplace_back();
                places[i].front().push_back(rectOr(entryOf(each, "Rect"_atom), {}));
            }
    std::vector<std::vector<std::string>> texts(places.size());
    static_cast<void>(catchError([&] { texts = view::readTextsAt(document, places); }));
    std::vector<std::int32_t> pages;
    for (std::size_t i = 0; i < texts.size(); ++i)
        if (std::ranges::any_of(texts[i], [](const std::string& text) { return !text.empty(); }))
            pages.push_back(static_cast<std::int32_t>(i));
    return pages;
}

// A line for each page of the signed form where something new lies on what the page shows.
std::string describeCovers(RevisionForm& signedForm, RevisionForm& presentForm,
    const WrittenComments& were, PDDoc document)
{
    constexpr std::size_t mostPages = 50; // each is painted twice
    std::unordered_set<std::int32_t> signedPages, signedWidgets;
    for (const CosObj page : signedForm.pages) {
        signedPages.insert(cos::getObjectNumber(page));
        const CosObj annotations = entryOf(page, "Annots"_atom);
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
            signedWidgets.insert(cos::getObjectNumber(itemOf(annotations, i)));
    }
    // A widget is new if its field is new, or if its object was on no signed page. In an XFA form
    // no widget counts as new. Other annotations go by their look, so that an old comment with a
    // changed drawing is new as well.
    const auto isNew = [&](CosObj annotation) {
        const Atom type = nameOf(entryOf(annotation, "Subtype"_atom));
        if (type == "Widget"_atom) // also another one of a field that is there
            return !signedForm.isXFA()
                && (!signedForm.fields.contains(fullNameOf(annotation))
                    || !signedWidgets.contains(cos::getObjectNumber(annotation)));
        const std::size_t look = lookOf(presentForm, annotation);
        return look && !were.contains(look);
    };
    // Indexed like the present pages, with an empty list for a page that the signed form lacks, so
    // that the indices below remain page numbers.
    std::vector<std::vector<CosObj>> added(presentForm.pages.size());
    for (std::size_t i = 0; i < added.size(); ++i) {
        const CosObj annotations = entryOf(presentForm.pages[i], "Annots"_atom);
        if (signedPages.contains(cos::getObjectNumber(presentForm.pages[i])))
            for (std::int32_t j = 0; j < lengthOf(annotations); ++j)
                if (const CosObj each = itemOf(annotations, j); isDictionary(each) && isNew(each))
                    added[i].push_back(each);
    }
    const std::unordered_set<CosObj> beside = findNotesBesideDigits(document, added);
    std::vector<std::int32_t> pages;
    std::vector<CosObj> found, icons;
    for (std::size_t i = 0; i < added.size() && pages.size() < mostPages; ++i) {
        const std::size_t before = found.size();
        // Whatever is not a note beside digits is examined. A note beside digits is examined when
        // it brings its own drawing, and is then also listed among the icons, which
        // findCoveredPages gets separately.
        for (const CosObj each : added[i])
            if (!beside.contains(each))
                found.push_back(each);
            else if (isDrawn(each)) { // and not by the viewer
                found.push_back(each);
                icons.push_back(each);
            }
        // A page is painted if it has added something to found, and the loop ends once fifty such
        // pages are gathered.
        if (found.size() > before)
            pages.push_back(static_cast<std::int32_t>(i));
    }
    std::string lines;
    for (const std::int32_t page : findPagesBelowUndrawnFields(document, added))
        lines += "page " + std::to_string(page + 1) + ": a new field hides what stood there\n";
    // Lines are added in place, so that those about undrawn fields are kept if the painting fails.
    if (!found.empty())
        static_cast<void>(catchError([&] { // pages are painted by a library that may be missing
            const auto [covered, onPaper, unknown]
                = graphics::findCoveredPages(getCosDoc(document), pages, found, icons);
            for (const std::int32_t page : covered)
                lines
                    += "page " + std::to_string(page + 1) + ": something hides what stood there\n";
            for (const std::int32_t page : onPaper)
                lines += "page " + std::to_string(page + 1)
                    + ": on paper, something hides what stood there\n";
            // Other viewers may show it.
            for (const std::int32_t page : unknown)
                lines += "page " + std::to_string(page + 1)
                    + ": something new lies there, and may hide what stood there: that takes too "
                      "long to be found out\n";
        }));
    return lines;
}

// The same for what the signer couldn't see below a comment that is gone, or another one now.
std::string describeUncovered(
    RevisionForm& signedForm, const WrittenComments& are, std::string_view signedFile)
{
    constexpr std::size_t mostPages = 50;
    std::vector<std::int32_t> pages;
    std::vector<std::pair<std::size_t, std::int32_t>> gone; // on which page, and which one there
    for (std::size_t i = 0; i < signedForm.pages.size() && pages.size() < mostPages; ++i) {
        const CosObj annotations = entryOf(signedForm.pages[i], "Annots"_atom);
        const std::size_t before = gone.size();
        for (std::int32_t j = 0; j < lengthOf(annotations); ++j) {
            const CosObj each = itemOf(annotations, j);
            const Atom type = nameOf(entryOf(each, "Subtype"_atom));
            // Widgets and popups get 0 and are passed over like hidden comments.
            const std::size_t look
                = type == "Widget"_atom || type == "Popup"_atom ? 0 : lookOf(signedForm, each);
            // Kept as page and index, since the comment must be found again in the document that
            // is opened from the signed file below.
            if (look && !are.contains(look))
                gone.emplace_back(i, j);
        }
        if (gone.size() > before)
            pages.push_back(static_cast<std::int32_t>(i));
    }
    std::string lines;
    if (gone.empty())
        return lines;
    useOpened(signedFile, [&](PDDoc opened) { // only an open document can be painted
        std::vector<CosObj> comments;
        for (const auto& [page, index] : gone) {
            // The page is held just long enough to fetch the comment, and released whether or not
            // there is one.
            const PDPage shown = model::acquirePage(opened, static_cast<std::int32_t>(page));
            const CosObj comment
                = itemOf(entryOf(model::getPageCosObj(shown), "Annots"_atom), index);
            if (isDictionary(comment)) // a damaged file may open otherwise
                comments.push_back(comment);
            model::releasePage(shown);
        }
        const CosDoc objects = model::getCosDoc(opened);
        // The search of describeCovers turned round: where a lost comment covers something in the
        // signed file, that is now in view.
        for (const std::int32_t page :
            graphics::findCoveredPages(objects, pages, comments, {}).covered)
            lines += "page " + std::to_string(page + 1)
                + ": something is shown that a comment has hidden\n";
    });
    return lines;
}

// A line for each page where one of two things that lie over each other was above the other.
std::string describeOtherOrder(const RevisionForm& signedForm, const RevisionForm& presentForm)
{
    constexpr std::size_t mostCompared = 1000;
    const auto annotationsOn = [](CosObj page) {
        std::vector<CosObj> all;
        const CosObj annotations = entryOf(page, "Annots"_atom);
        // Needs an object number to find the annotation in the other revision, and a drawing to
        // have something that can lie above or below.
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
            if (const CosObj each = itemOf(annotations, i); cos::getObjectNumber(each) > 0
                && nameOf(entryOf(each, "Subtype"_atom)) != "Popup"_atom && isDrawn(each))
                all.push_back(each);
        return all;
    };
    std::unordered_map<std::int32_t, CosObj> present;
    for (const CosObj page : presentForm.pages)
        present.emplace(cos::getObjectNumber(page), page);
    std::string lines;
    for (std::size_t i = 0; i < signedForm.pages.size(); ++i) {
        const auto now = present.find(cos::getObjectNumber(signedForm.pages[i]));
        if (now == present.end())
            continue;
        // The place of each annotation in the present order. emplace keeps the first entry, so one
        // that is listed twice has its first place and doesn't move the next ones.
        std::unordered_map<std::int32_t, std::size_t> places;
        for (const CosObj each : annotationsOn(now->second))
            places.emplace(cos::getObjectNumber(each), places.size());
        // In the signed order, without what is gone. If A, B, C were signed and B, A, C are there
        // now, the places are 1, 0, 2.
        std::vector<std::pair<std::size_t, FixedRect>> were; // with their present places
        for (const CosObj each : annotationsOn(signedForm.pages[i]))
            if (const auto place = places.find(cos::getObjectNumber(each)); place != places.end())
                were.emplace_back(place->second, rectOr(entryOf(each, "Rect"_atom), {}));
        // Rising places mean that the order is the same, whatever was added between. The limit
        // bounds the comparison of all pairs below, which is about half a million for 1000
        // annotations.
        if (std::ranges::is_sorted(were, {}, [](const auto& each) { return each.first; })
            || were.size() > mostCompared)
            continue;
        // Strict comparisons, so that two boxes that merely share an edge don't lie over each
        // other.
        const auto lieOverEachOther = [](const FixedRect& one, const FixedRect& other) {
            return one.left < other.right && other.left < one.right && one.bottom < other.top
                && other.bottom < one.top;
        };
        bool isOther = false;
        // Later annotations are painted above earlier ones. With the places 1, 0, 2 just the first
        // pair has changed sides, and it counts if their signed boxes overlap.
        for (std::size_t k = 0; k < were.size(); ++k)
            for (std::size_t above = k + 1; above < were.size(); ++above)
                isOther |= were[above].first < were[k].first
                    && lieOverEachOther(were[k].second, were[above].second);
        if (isOther)
            lines += "page " + std::to_string(i + 1)
                + ": something lies above what it lay below when it was signed\n";
    }
    return lines;
}

}

std::string describeOtherComments(PDDoc document, std::string_view signedFile,
    RevisionForm& signedForm, RevisionForm& presentForm)
{
    // Nameless signatures are sought among the present annotations alone, as the signed form is
    // what they are compared with. Steps that look for something new get the signed looks, those
    // that look for something lost get the present ones. No step uses the result of another, and
    // their order here is that of the lines.
    const WrittenComments were{signedForm}, are{presentForm, &signedForm};
    return were.describeMissingIn(are, " is gone") + are.describeMissingIn(were, " is new")
        + describeOtherNotes(signedForm, presentForm, are)
        + describeDrawings(document, signedForm, presentForm, were)
        + describeCovers(signedForm, presentForm, were, document)
        + describeUncovered(signedForm, are, signedFile)
        + describeOtherOrder(signedForm, presentForm);
}

}
