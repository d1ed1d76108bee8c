/*
 * Describes, in lines for a person to read, where a document says something else on paper than on
 * the screen. describeOtherPaper compares, page by page, the words with digits that each medium
 * has, gathered from annotations for one medium, from pages that a plug-in draws and, where layers
 * may switch by themselves, from reading every page twice. describeCoveredOnPaper compares what
 * can be read at each field in both media, first at the widgets and then in a live XFA form. Both
 * return an empty text when they find no difference.
 */
#include "pellumo/security/other_paper.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/objects.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/graphics/ink_text.h"
#include "pellumo/graphics/page_reader.h"
#include "pellumo/model/model.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/drawn_words.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/form_texts.h"
#include "pellumo/security/legible_fields.h"
#include "pellumo/security/present_value.h"
#include "pellumo/security/shown_look.h"
#include "pellumo/security/xfa_design.h"
#include "pellumo/view/page_content.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <set>
#include <sstream>
#include <unicode/unorm2.h>
#include <vector>

namespace pellumo::security {
namespace {

using namespace model;

using Numbers = std::multiset<std::string>;

// Fonts have one glyph for some characters that look the same, as the radical and the word for the
// moon in a Japanese date, and a page may say either.
std::u16string withoutLookalikes(const std::u16string& text)
{
    // The most UTF-16 units that NFKC makes of one, so three units get room for 54 and the call
    // can't run out of it. The text is cut to its true length afterwards.
    constexpr std::size_t longest = 18; // that one character may become
    UErrorCode status = U_ZERO_ERROR;
    std::u16string plain(text.size() * longest, u'\0');
    const std::int32_t length = unorm2_normalize(unorm2_getNFKCInstance(&status), text.data(),
        static_cast<std::int32_t>(text.size()), plain.data(),
        static_cast<std::int32_t>(plain.size()), &status);
    // A text that can't be normalized is compared as it stands.
    if (U_FAILURE(status))
        return text;
    plain.resize(static_cast<std::size_t>(length));
    return plain;
}

// Splits at white space and keeps whole words that have a digit: "Total 1,250.00 EUR" adds
// "1,250.00", and "A4" counts as well. Normalizing comes first, as it turns fullwidth digits into
// ASCII ones and no-break spaces into plain ones, at which the stream can split.
void addNumbersIn(Numbers& numbers, const std::u16string& text)
{
    std::istringstream words{script::toUTF8(withoutLookalikes(text))};
    std::copy_if(std::istream_iterator<std::string>{words}, {},
        std::inserter(numbers, numbers.end()),
        [](const std::string& word) { return std::ranges::any_of(word, isASCIIDigit); });
}

void addNumbersOn(Numbers& numbers, const std::u32string& page)
{
    std::u16string text;
    // A character beyond U+FFFF doesn't fit one UTF-16 unit and becomes a space, so it also parts
    // the words on either side of it.
    for (const char32_t character : page)
        text += character <= 0xFFFF ? static_cast<char16_t>(character) : u' ';
    addNumbersIn(numbers, text);
}

// What a page says that a plug-in draws.
Numbers readDrawnPage(
    const PageContentProvider& provider, PDPage page, PageContentProvider::Flags flags)
{
    std::u32string text;
    view::drawPageContent(
        provider, page, getCropBox(page), {}, flags, [&](const graphics::Kept<graphics::Ink>& ink) {
            if (ink->what != graphics::Ink::text)
                return;
            for (const std::u32string& glyph : graphics::readGlyphs(*ink))
                text += glyph;
            // Keeps separate pieces of text apart; "12" and "50" would otherwise be read as
            // "1250".
            text += U' ';
        });
    Numbers numbers;
    addNumbersOn(numbers, text);
    return numbers;
}

// What a page has for one of both alone.
struct OtherPage {
    // Those that either the screen or paper has, but not both. The numbers start with theirs, and
    // describeOtherPaper adds those of the page.
    std::vector<CosObj> annotations;
    Numbers screen, paper;
};

OtherPage findAnnotationsForOne(CosObj page)
{
    OtherPage found;
    const CosObj annotations = entryOf(page, "Annots"_atom);
    for (std::int32_t i = 0; i < lengthOf(annotations); ++i) {
        const CosObj each = itemOf(annotations, i);
        const std::int32_t flags = integerOr(entryOf(each, "F"_atom), 0);
        // With neither flag an annotation is on the screen alone, with both on paper alone. Print
        // without NoView gives both and NoView without Print gives neither, and such annotations
        // are passed over below as equal.
        const bool isOnScreen = !(flags & annotNoView), isOnPaper = flags & annotPrint;
        const bool isButton
            = integerOr(inheritedEntry(each, "Ff"_atom), 0) & flagPushbutton; // which nobody prints
        if (!isDictionary(each) || flags & annotHidden || isOnScreen == isOnPaper || isButton)
            continue;
        found.annotations.push_back(each);
        Numbers& numbers = isOnScreen ? found.screen : found.paper;
        for (const fonts::ShownText& text : fonts::textsShownBy(drawingOf(each)))
            addNumbersIn(numbers, text.text);
        if (!isDrawn(each)) // a field is, once somebody prints it
            addNumbersIn(
                numbers, script::fromUTF8(shownText(each, inheritedEntry(each, "V"_atom)).c_str()));
    }
    return found;
}

// What numbers has beyond others, by count: {"100", "100", "250"} against {"100"} gives "100",
// "250". The difference needs sorted ranges, which multisets are. After ten words the list ends
// without a sign that there were more.
std::string listMissingIn(const Numbers& others, const Numbers& numbers)
{
    constexpr std::size_t most = 10;
    std::vector<std::string> missing;
    std::ranges::set_difference(numbers, others, std::back_inserter(missing));
    std::string list;
    for (std::size_t i = 0; i < std::min(missing.size(), most); ++i)
        list += (i ? ", \"" : "\"") + escapeDirectionMarks(missing[i]) + '"';
    return list.empty() ? "nothing" : list;
}

}

// Which may be for the screen or for paper alone.
static bool hasLayers(PDDoc document)
{
    // An AS array in the default configuration lets a viewer switch layers by event, such as
    // viewing or printing. Without entries there, the document isn't read twice for its layers.
    const CosObj layers = entryOf(cos::getDocRoot(getCosDoc(document)), internAtom("OCProperties"));
    return lengthOf(entryOf(entryOf(layers, "D"_atom), internAtom("AS"))) > 0;
}

std::string describeOtherPaper(PDDoc document)
{
    std::vector<OtherPage> pages;
    std::vector<CosObj> annotations;
    for (std::int32_t i = 0; i < getPageCount(document); ++i) {
        const PDPage page = acquirePage(document, i);
        pages.push_back(findAnnotationsForOne(getPageCosObj(page)));
        // Merging multisets adds up the counts, so a number that an annotation repeats from the
        // page is there twice.
        if (const auto* const provider = view::findPageContentProvider(page)) {
            pages.back().screen.merge(
                readDrawnPage(*provider, page, PageContentProvider::onScreen));
            pages.back().paper.merge(readDrawnPage(*provider, page, PageContentProvider::onPaper));
        }
        releasePage(page);
        std::ranges::copy(pages.back().annotations, std::back_inserter(annotations));
    }
    if (hasLayers(document)) // few documents have reason to be read twice, which takes a while
        static_cast<void>(catchError([&] { // by a library that may be missing
            std::vector<std::int32_t> indices(pages.size());
            std::iota(indices.begin(), indices.end(), 0);
            const auto read = [&](graphics::Medium medium) {
                // A page that was read but has no text gets an empty set, which differs from a
                // page that wasn't read.
                std::vector<std::optional<Numbers>> numbers(pages.size()); // on those that are read
                graphics::readPages(
                    getCosDoc(document), indices, annotations,
                    [&](std::size_t i, const graphics::PageText& page) {
                        if (!page.isUnread)
                            addNumbersOn(numbers[i].emplace(), page.characters);
                    },
                    medium);
                return numbers;
            };
            // Both readings have to succeed before anything is merged. If either throws, the pages
            // keep the numbers found above and are still compared.
            auto screen = read(graphics::Medium::reader), paper = read(graphics::Medium::paper);
            // With one reading alone, all the numbers of a page would seem to be missing in the
            // other medium.
            for (std::size_t i = 0; i < pages.size(); ++i)
                if (screen[i] && paper[i]) {
                    pages[i].screen.merge(*screen[i]);
                    pages[i].paper.merge(*paper[i]);
                }
        }));
    std::string lines;
    // A page is told of only if paper has a number that the screen lacks, by count. {"100", "250"}
    // on the screen and {"100"} on paper give no line; {"100"} and {"900"} give one that names
    // both.
    for (std::size_t i = 0; i < pages.size(); ++i)
        if (const auto& [own, screen, paper] = pages[i]; !std::ranges::includes(screen, paper))
            lines += "page " + std::to_string(i + 1) + " has " + listMissingIn(screen, paper)
                + " on paper alone, and " + listMissingIn(paper, screen) + " on the screen alone\n";
    return lines;
}

// Of what the screen shows, too, but for what is on paper alone.
std::string describeCoveredOnPaper(PDDoc document)
{
    // Printed and not hidden, and either kept off the screen or bound to a layer, which may be off
    // there.
    const auto isForPaper = [](CosObj annotation) {
        const std::int32_t flags = integerOr(entryOf(annotation, "F"_atom), 0);
        return flags & annotPrint && !(flags & annotHidden)
            && (flags & annotNoView || !isNull(entryOf(annotation, "OC"_atom)));
    };
    const auto reads
        = [](const LegibleWords& words) { return words.front + words.text + words.behind; };
    const LegibleFields legible{document};
    std::string lines;
    const auto add = [&](const std::string& name, const LegibleWords& screen,
                         const LegibleWords& paper) {
        // If paper still has the field's own text, the line quotes all that is read there, with
        // the words in front and behind. An empty text would be found in any other, so it is ruled
        // out first and the field is called covered.
        const bool saysMore
            = !screen.text.empty() && paper.text.find(screen.text) != paper.text.npos;
        lines += '"' + escapeDirectionMarks(name) + '"'
            + (saysMore ? " reads \"" + escapeDirectionMarks(script::toUTF8(reads(paper))) + "\"\n"
                        : " is covered\n");
    };
    for (std::int32_t i = 0; i < getPageCount(document); ++i) {
        const PDPage acquired = acquirePage(document, i);
        const CosObj page = getPageCosObj(acquired), annotations = entryOf(page, "Annots"_atom);
        releasePage(acquired);
        // Reading the places takes two passes over a page, so pages without such an annotation are
        // left out.
        bool isAny = false;
        for (std::int32_t k = 0; k < lengthOf(annotations) && !isAny; ++k)
            isAny = isForPaper(itemOf(annotations, k));
        if (!isAny)
            continue;
        const auto paper = legible.readPlaces(page, LegibleFields::Medium::paper);
        // Compares widgets that are found in both media and have a value to show. Words around the
        // text count too, so a digit put in front of an unchanged amount makes a difference.
        for (const auto& [widget, words] : legible.readPlaces(page, LegibleFields::Medium::screen))
            if (const auto printed = paper.find(widget); printed != paper.end()
                && !shownText(widget, inheritedEntry(widget, "V"_atom)).empty()
                && reads(printed->second) != reads(words))
                add(fullNameOf(widget), words, printed->second);
    }
    // To read the texts of a live form takes a while, and few have any for paper alone.
    if (runningXFAFormOf(cos::getDocRoot(getCosDoc(document))).find("+print") == std::string::npos)
        return lines;
    // By name, for the lookups by path below. Where several texts share a name, the first one
    // stays.
    std::map<std::string, FormText, std::less<>> entries;
    for (FormText& text : readFormTexts(document))
        if (text.isShown && !text.isFixed && !text.isForScreen && !text.text.empty())
            entries.emplace(text.name, std::move(text));
    const auto isEntry = [&](const std::string& path) { return entries.contains(path); };
    auto screen = legible.readLive(isEntry, LegibleFields::Medium::screen);
    // Places of one path are matched by position, and those that one medium has in excess are not
    // compared. A path that the screen lacks gets an empty list from the subscript and so no turn.
    for (const auto& [path, places] : legible.readLive(isEntry, LegibleFields::Medium::paper))
        for (std::size_t i = 0; i < std::min(places.size(), screen[path].size()); ++i) {
            DrawnWords before, now;
            before.take(screen[path][i]);
            now.take(places[i]);
            // The screen may have a hint there, or the ground of another field.
            const FormText& entry = entries.find(path)->second;
            // Zeros that only paper has in front, as "0100" for "100", must not pass as the typed
            // entry, so they keep the two texts different.
            const bool hasZerosInFront = now.text.starts_with('0') && !before.text.starts_with('0');
            // Where paper shows just what was typed, the screen's text is taken as equal, and only
            // the comparison of places below can still tell them apart.
            if (entry.isTyped && now.isTyped(entry.text) && !hasZerosInFront)
                before.text = now.text;
            // Equal texts are not enough; what the screen shows must also stay in what paper
            // shows. The line is made from the words as they were read, not from the adjusted
            // copy.
            if (now.text != before.text || !before.staysIn(now, entry.text))
                add(path, screen[path][i], places[i]);
        }
    return lines;
}

}
