/*
 * Hyphenates the word that runs over the end of a line, by changing the scratch line itself. The
 * first call finds the word, asks the dictionary for its cuts, and replaces the word by the best
 * piece that fits, a hyphen and the rest. The next call then reports the break between the two. If
 * the rest is too long for its line as well, it is cut again from the same tree of choices,
 * without asking the dictionary. The state tells these calls apart, and reset forgets the word.
 */
#include "forms/engine/text/layout/wrap/hyphenation.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/unicode.h"
#include "forms/engine/shaping/glue/language.h"
#include "forms/engine/text/display/line/line_builder.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/wrap/legacy_bits.h"
#include "forms/engine/text/layout/wrap/tab_tracker.h"
#include "forms/engine/text/layout/wrap/wrap_line.h"
#include "forms/engine/text/switches.h"
#include "forms/engine/text/unicode/break_iterators.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

namespace {

struct HyphenationServices {
    xqString locale;
    std::optional<OMRALangLILOService> hyphenator;
};

// Never destroyed: at the process's exit the host is gone.
HyphenationServices* cachedServices = nullptr;

// Null without a dictionary.
const OMRALangLILOService* hyphenatorFor(const xqString& locale)
{
    // One locale is kept at a time. Asking for another deletes the service, so a pointer from an
    // earlier call is good only until then.
    if (!cachedServices || cachedServices->locale != locale) {
        ReleaseHyphenationServices();
        cachedServices = new HyphenationServices{locale, std::nullopt};
    }
    std::optional<OMRALangLILOService>& hyphenator = cachedServices->hyphenator;
    // A failed creation leaves this empty, so the next call tries again.
    if (!hyphenator)
        hyphenator = OMRALangLILOService::create(locale);
    return hyphenator ? &*hyphenator : nullptr;
}

// The word must not be empty. With initial capitals excluded "Haus" is suppressed but "HAUS" is
// not, as it has no small letter; that takes the flag for all capitals.
bool isSuppressed(std::u32string_view word, const xqTextHyphenParams& params)
{
    const auto caseOf = [](char32_t c) { return CaseOf(GetCharProperties(c)); };
    const auto count = [&](xqCharCase letterCase) {
        return static_cast<std::size_t>(std::ranges::count(word, letterCase, caseOf));
    };
    return (params.excludesInitialCapital && caseOf(word.front()) >= xqCharCase::title
               && count(xqCharCase::lower) > 0)
        || (params.excludesAllCapitals && count(xqCharCase::upper) == word.size())
        || !HasAtLeastClusters(params.minimumWord, xqString(word));
}

}

void ReleaseHyphenationServices()
{
    // The pointer is null afterwards, so that a second call does nothing and the next use creates
    // the services anew.
    delete std::exchange(cachedServices, nullptr);
}

bool HasAtLeastClusters(std::size_t count, const xqString& text)
{
    // Counts what a reader takes for one character, so a letter with a combining accent is one.
    // The loop ends as soon as enough are found, and a count of 0 holds even for an empty text.
    xqCharPropStringIterator characters(text);
    xqTextGraphemeBreakIterator clusters(characters);
    while (count > 0 && clusters.nextCluster())
        --count;
    return count == 0;
}

xqTextHyphenParams::xqTextHyphenParams(const xqTextAttr& attr)
    : level(attr.getEnum(xqTextAttr::HyphenationLevel))
    , excludesInitialCapital(attr.getFlag(xqTextAttr::HyphenExcludeInitialCap))
    , excludesAllCapitals(attr.getFlag(xqTextAttr::HyphenExcludeAllCaps))
{
    // An attribute that isn't set leaves the member's default in place.
    const auto read = [&](xqTextAttr::EnumId id, std::size_t& value) {
        if (attr.hasEnum(id))
            value = attr.getEnum(id);
    };
    read(xqTextAttr::HyphenMinWord, minimumWord);
    read(xqTextAttr::HyphenMinPrefix, minimumPrefix);
    read(xqTextAttr::HyphenMinSuffix, minimumSuffix);
}

xqTextWordBreaker::xqTextWordBreaker(xqTextWrapLine& line, const xqTextAttr& paragraph)
    : line_(line)
    , params_(paragraph)
    , locale_(paragraph.getLocale())
{
}

void xqTextWordBreaker::reset()
{
    current_ = nullptr;
    state_ = State::idle;
}

bool xqTextWordBreaker::checkSplit(std::size_t index)
{
    // Behind the end of the rest the word is done with, and the next overflow starts with a new
    // search.
    if (state_ == State::inRest && index >= rest_.end())
        reset();
    return state_ == State::beforeSplit && index >= rest_.start;
}

bool xqTextWordBreaker::hyphenate(const Overflow& overflow, std::span<std::uint8_t>& flags,
    xqTextTabTracker& tabs, xqTextBreakKind& kind)
{
    if (state_ == State::beforeSplit) {
        // Moves on to the best way to take the rest. chooseAlternative has made sure that there is
        // one, so this isn't null.
        current_ = current_->makeChild(0, false);
        state_ = State::inRest;
        kind = xqTextBreakKind::hyphenated;
        return false;
    }
    // While in the rest of a word that was cut before, that rest is the word to cut, and current_
    // says which ways come next.
    std::optional<Span> word = rest_;
    if (state_ == State::idle) {
        if (isLastWordThatFits(overflow, flags)) {
            kind = xqTextBreakKind::beforeLastWord;
            return false;
        }
        word = findWord(overflow.start, flags);
        if (!word || !collectPoints(*word))
            return false;
    }
    const std::optional<std::u32string> rest = chooseAlternative(*word, overflow);
    // With the state left as it was, a later overflow would go on with a word that can't be cut
    // any further.
    if (!rest) {
        reset();
        return false;
    }
    tabs.rewindTo(overflow.start);
    rewrite(*word, *rest, flags);
    state_ = State::beforeSplit;
    return true;
}

bool xqTextWordBreaker::isLastWordThatFits(
    const Overflow& overflow, std::span<const std::uint8_t> flags) const
{
    const std::size_t glyph = line_.getFirstGlyphOfChar(overflow.start);
    if (glyph >= line_.getGlyphCount())
        return false;
    // From the word's first glyph to the end of the line, without trailing space. If that fits a
    // line and no opportunity to break follows, the word can move down whole.
    const float width = line_.getWidth() - line_.getTrailingWidth() - line_.getGlyph(glyph).x0;
    const auto later = flags.first(line_.getCharCount()).subspan(overflow.start + 1);
    return width < overflow.availableWidth
        && std::ranges::none_of(later, [](std::uint8_t flag) { return flag & 1; });
}

// The first word of letters from there on, if no opportunity to break comes before it.
auto xqTextWordBreaker::findWord(std::size_t start, std::span<const std::uint8_t> flags) const
    -> std::optional<Span>
{
    std::span<const xqCharProps> properties = line_.getContent().classWords;
    // Twice the longest word, so that a word which begins within the first half also has its end
    // in view.
    properties = properties.subspan(start, std::min(properties.size() - start, 2 * longestWord));
    xqCharPropDataIterator characters(properties);
    xqTextWordBreakIterator words(characters);
    // What layout made of tabs and line feeds may have no word class.
    const auto isLetter = [&](std::size_t i) {
        return WordClassOf(properties[i]) == xqWordClass::ALetter && !IsSpaceClass(properties[i]);
    };
    std::size_t boundary = 0;
    // Goes from word boundary to word boundary. An opportunity to break on the way ends the
    // search, as the line can be broken there without a hyphen.
    while (!isLetter(boundary)) {
        boundary = words.next();
        if (boundary >= std::min(properties.size(), longestWord) || flags[start + boundary] & 1)
            return std::nullopt;
    }
    Span word{start + boundary, words.next() - boundary};
    const auto letters = properties.subspan(boundary, word.length);
    // Cuts the word off before the first space that the iterator has taken into it.
    word.length = std::ranges::find_if(letters, IsSpaceClass) - letters.begin();
    if (word.length < 2 || word.length > longestWord)
        return std::nullopt;

    const auto& map = line_.getContent().mapItems;
    const std::size_t first = map.findHolding(word.start);
    const std::size_t last = map.findHolding(word.end() - 1);
    if (last == map.size())
        return std::nullopt;
    // The trial lines are built from a single position in one stream, so a word that holds an
    // object or goes on in another stream can't be rewritten.
    for (std::size_t item = first; item <= last; ++item) {
        if (map[item].objectMark || map[item].getStream() != map[first].getStream())
            return std::nullopt;
    }
    return word;
}

bool xqTextWordBreaker::collectPoints(Span span)
{
    const OMRALangLILOService* hyphenator = hyphenatorFor(locale_);
    if (!hyphenator)
        return false;
    // A copy, as the dictionary works on the plain characters and the scratch line is changed
    // later.
    const std::u32string word = line_.getContent().characters.substr(span.start, span.length);
    const bool isWordSuppressed = isSuppressed(word, params_);
    std::vector<xqTextHyphenSpelling> spellings;
    const auto add = [&](const OMRAHyphenAlternative& way) {
        const std::u32string prefix = UTF8ToUCS4(way.first);
        // The two parts together may be spelled differently from the word: "Zuk" and "ker" for
        // "Zucker" make "Zukker". Ways with the same whole become points of one spelling.
        const std::u32string whole = prefix + UTF8ToUCS4(way.second);
        auto spelling = std::ranges::find(spellings, whole, &xqTextHyphenSpelling::getWord);
        if (spelling == spellings.end())
            spelling = spellings.emplace(spelling, whole);
        // The kind serves twice: above the level it suppresses the point, and it is the value that
        // ranks it. A suppressed point is kept, for a word that is alone on its line.
        spelling->addPoint({isWordSuppressed || std::cmp_greater(way.kind, params_.level)
                || !HasAtLeastClusters(params_.minimumPrefix, way.first)
                || !HasAtLeastClusters(params_.minimumSuffix, way.second),
            way.kind, prefix.size()});
    };
    // Some dictionaries lack this point, and forms rely on it.
    if (word == U"Wertstellung" && HyphenationExceptionSwitch())
        add({"Wert"_xq, "stellung"_xq, 2});
    OMRALangHyphenation ways = hyphenator->createHyphenation(xqString(word), params_.level);
    while (const std::optional<OMRAHyphenAlternative> way = ways.nextAlternative())
        add(*way);
    if (spellings.empty())
        return false;

    // A new root without a parent, which makes chooseAlternative begin with the first way.
    current_ = makeRef<xqTextHyphenNode>();
    for (const xqTextHyphenSpelling& spelling : spellings)
        current_->addSpelling(spelling);
    return true;
}

// Makes the best first piece that fits the current one, and answers what is left of the word.
std::optional<std::u32string> xqTextWordBreaker::chooseAlternative(
    Span word, const Overflow& overflow)
{
    const bool force = overflow.isAloneOnLine;
    // For a root this is its first way, and for a piece that was used before the one after it, so
    // no way is tried twice.
    const auto nextAfter = [&](xqTextHyphenNode& node) {
        return node.getParent() ? node.getParent()->makeNextSibling(node, force)
                                : node.makeChild(0, force);
    };
    // An opening quotation mark, say. Tabs have their widths already.
    const std::size_t start = std::min(overflow.start, word.start);
    const std::u32string lead = line_.getContent().characters.substr(start, word.start - start);
    for (auto piece = nextAfter(*current_); piece; piece = nextAfter(*piece)) {
        const xqRef<xqTextHyphenNode> rest = piece->makeChild(0, false);
        // The whole rest as a piece has nothing behind it and is passed over. The rest must also
        // be shorter than the word, because rewrite subtracts the lengths and needs at least one
        // character for the head.
        if (!rest || rest->getText().empty() || rest->getText().size() >= word.length)
            continue;
        xqTextWrapLine trial(line_.getWrapState());
        // For "Wertstellung" behind a quotation mark, with "stellung" as the rest, 1 + 12 - 8 = 5
        // characters of the line are the source of the 6 in the trial.
        makeTrialLine(trial, {start, lead.size() + word.length - rest->getText().size()},
            lead + piece->getText() + U'-');
        // The pieces come from best to worst, so the first that fits is taken.
        if (trial.getWidth() <= overflow.room) {
            current_ = piece;
            return rest->getText();
        }
    }
    return std::nullopt;
}

// The text in place of those characters of the scratch line, each in the attributes of its own.
void xqTextWordBreaker::makeTrialLine(
    xqTextWrapLine& trial, Span source, std::u32string_view text) const
{
    xqTextWrapState& state = line_.getWrapState();
    // The builder reads the attributes from the shared state, which must be as before when the
    // line goes on.
    const AtEnd restore([&, attr = state.characterAttr] { state.characterAttr = attr; });
    trial.setSimple(line_.isSimple());
    trial.flags.hasClusters = line_.flags.hasClusters;
    trial.reserveCharacters(text.size(), false);

    const xqTextDispPosnItem& item = *line_.getMapItemAt(source.start);
    state.characterAttr = line_.getAttrAt(source.start);
    xqTextDispLineBuilder builder(trial, state,
        xqTextPosnBase(item.getStream(), xqTextDispLineBase::getStreamIndex(item, source.start)),
        state.characterAttr.get());
    for (std::size_t i = 0; i < text.size(); ++i) {
        // Characters beyond the source, such as the hyphen, take the attributes of its last one.
        // The source must not be empty.
        state.characterAttr = line_.getAttrAt(source.start + std::min(i, source.length - 1));
        if (i > 0)
            builder.setAttr(state.characterAttr.get());
        builder.addChar(text[i]);
    }
    builder.finish(false, false);
    trial.measureAndShape();
}

// Character for character, and the last of the shorter side for all that the other has left.
void xqTextWordBreaker::mapTrialLine(xqTextWrapLine& trial, Span source) const
{
    auto& map = trial.getContent().mapItems;
    // The builder's own positions run on from the first character, and wouldn't allow for a hyphen
    // or a changed spelling.
    map.clear();
    const std::size_t shown = trial.getCharCount();
    const std::size_t last = std::min(shown, source.length) - 1;
    for (std::size_t i = 0; i <= last; ++i) {
        const std::size_t index = source.start + i;
        // "Wert" shown as "Wert-" has 5 characters for 4: the first three map one to one, and the
        // last item has 5 - 3 = 2 characters for the one position of "t".
        const std::size_t count = i < last ? 1 : shown - last;
        std::size_t length = 0;
        for (std::size_t other = index; other < (i < last ? index + 1 : source.end()); ++other)
            length += line_.getStreamRange(other).subPositions;
        xqTextDispPosn position(
            line_.getMapItemAt(index)->getStream(), line_.getStreamRange(index).streamIndex);
        // Zero stands for one position per character. Such items are joined with the one before if
        // their positions follow on.
        position.streamLength = length == count ? 0 : length;
        if (position.streamLength == 0 && !map.empty() && map.back().streamLength == 0
            && map.back().getIndex() + map.back().count == position.getIndex())
            map.back().count += count;
        else
            trial.appendMapItem(position, i, count);
    }
}

void xqTextWordBreaker::rewrite(
    Span word, const std::u32string& rest, std::span<std::uint8_t>& flags)
{
    // For "Wertstellung" at 10 with 8 characters left, the head is 10 to 14 and the tail 14 to 22.
    // With the hyphen the rest then lies from 15 to 23.
    const Span head{word.start, word.length - rest.size()};
    const Span tail{head.end(), rest.size()};
    // Both lines are made before anything is changed, as they read attributes and positions from
    // the word that is still in place.
    xqTextWrapLine first(line_.getWrapState());
    makeTrialLine(first, head, current_->getText() + U'-');
    mapTrialLine(first, head);
    xqTextWrapLine second(line_.getWrapState());
    makeTrialLine(second, tail, rest);
    mapTrialLine(second, tail);
    rest_ = {word.start + first.getCharCount(), second.getCharCount()};

    const std::size_t later = line_.getCharCount() - word.end();
    // The new text may be longer or shorter than the word, so there must be room for whichever
    // ends later. The move relies on the flags still being there after the call, and its two
    // ranges may overlap.
    flags = line_.getContext().reserveScratchBytes(std::max(word.end(), rest_.end()) + later);
    std::memmove(flags.data() + rest_.end(), flags.data() + word.end(), later);
    // Old opportunities inside the word go, and the start of the rest is the one place left to
    // break at.
    std::fill(flags.data() + word.start, flags.data() + rest_.end(), 0);
    flags[rest_.start] = 1;

    // In this order, so that the end of a link that ends with the word stays behind it.
    line_.insertContent(first, word.start);
    line_.insertContent(second, rest_.start);
    // The old word has been pushed behind both insertions, so it starts where the rest ends and
    // still has its old length.
    line_.deleteRange(rest_.end(), word.length);
    if (WrapLegacy::hyphenatesCarelessly(line_.getLegacy()) && rest_.end() > word.end())
        line_.shiftObjectsFrom(rest_.end(), -1);
}
