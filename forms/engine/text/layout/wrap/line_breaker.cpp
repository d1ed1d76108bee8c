/*
 * Cuts one measured block into lines and hands each to the wrap state. The constructor reads
 * indents, alignment and hyphenation, then sets the geometry of the first line. From there
 * breakIntoLines() emits a single line for an empty block, counts cells where the frame has a
 * fixed number of characters, or walks the clusters. In that walk pending_ collects what follows
 * the last opportunity, committed_ takes it over at the next one, and an overflow emits committed_
 * and goes on behind it. After each line that leaves text over, the candidates and tabs start
 * afresh, and the old lines may take over; a false result then travels up and stops the loops.
 */
#include "forms/engine/text/layout/wrap/line_breaker.h"

#include "forms/engine/fonts/font_service.h"
#include "forms/engine/shaping/glue/line_levels.h"
#include "forms/engine/text/display/line/substitute_attr.h"
#include "forms/engine/text/display/line/tab.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/sparse_stream.h"
#include "forms/engine/text/layout/wrap/legacy_bits.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/engine/text/switches.h"
#include "forms/engine/text/unicode/break_finder_interface.h"

namespace {

constexpr char32_t softHyphen = 0xAD;

// Leaves out the ambiguous and the neutral widths: a Latin 'a' is narrow and counts as known,
// while a Greek alpha is ambiguous and doesn't.
bool hasKnownWidth(char32_t character)
{
    const xqEastAsianWidth width = EastAsianWidthOf(GetCharProperties(character));
    return width != xqEastAsianWidth::A && width != xqEastAsianWidth::N;
}

}

xqTextBreakState::xqTextBreakState(xqTextWrapLine& line, xqTextWrapPoint point, bool isInList)
    : line_(line)
    , state_(line.getWrapState())
    , legacy_(line.getLegacy())
    , isInList_(isInList)
    , isBounded_(line.isBounded())
    , point_(std::move(point))
    , blockAttr_(point_.blockAttr)
    , tabs_(line, isBounded_)
{
    // An empty block has no first character to ask, so its attribute comes from the end of the
    // stream.
    if (point_.startsBlock) {
        blockAttr_ = line.getCharCount() > 0
            ? line.getAttrAt(0)
            : xqTextPosnBase(&state_.getStream(), textEnd).getAttrAt();
    }
    // Without an attribute the indents stay zero and no word breaker is made.
    if (blockAttr_)
        readParagraph(*blockAttr_);
    // Comes after readParagraph(), whose indents it subtracts from the frame's width.
    computeGeometry();
}

void xqTextBreakState::readParagraph(const xqTextAttr& attr)
{
    const auto measure = [&](xqTextAttr::MeasureId id) {
        return attr.hasMeasure(id) ? MeasurementToPoints(attr.resolveMeasure(attr.getMeasure(id)))
                                   : 0;
    };
    if (attr.hasHorizontalAlign())
        params_.alignment = attr.getHorizontalAlign();
    params_.startIndent = measure(xqTextAttr::MarginLeft);
    params_.endIndent = measure(xqTextAttr::MarginRight);
    const float indent = measure(xqTextAttr::TextIndent);
    // One signed measure feeds two indents that are never both set: 12 indents the first line by
    // 12, and -18 leaves it at 0 but moves the other lines in by 18.
    firstLineIndent_ = std::max(indent, 0.0F);
    otherLinesIndent_ = std::max(-indent, 0.0F);
    if (attr.getEnum(xqTextAttr::HyphenationLevel) == 0 || legacy_.has(WrapLegacy::noPagination))
        return;
    // Remembered beyond this method, because whether words are hyphenated then depends on the
    // length of the whole block, and findResumablePosition() must refuse to start in the middle of
    // it.
    isTooLongToHyphenate_ = line_.getCharCount() > xqTextWordBreaker::longestBlock;
    if (!isTooLongToHyphenate_)
        wordBreaker_.emplace(line_, attr);
}

void xqTextBreakState::computeGeometry()
{
    // A block that doesn't start its paragraph gets the hanging indent on its first line too. In a
    // frame of 300 with margins of 20 and 30 and a hanging indent of 18, 250 are available and 232
    // are left for text.
    const float indent = params_.firstLineIndent
        = isFirstLine_ && line_.flags.startsParagraph ? firstLineIndent_ : otherLinesIndent_;
    // Both stay zero in a frame without a largest line size.
    availableWidth_ = textWidth_ = 0;
    if (const float size = MeasurementToPoints(state_.getFrame().getMaxLineSize()); size > 0) {
        availableWidth_ = size - params_.startIndent - params_.endIndent;
        textWidth_ = availableWidth_ - indent;
    }
    // Tabs are counted from the edge where reading begins, which in a right-to-left line is the
    // side of the end indent.
    const float margin = line_.flags.isRightToLeft ? params_.endIndent : params_.startIndent;
    tabs_.resetLine(legacy_.has(WrapLegacy::tabsFromTextStart) ? 0 : margin + indent, textWidth_);
}

bool xqTextBreakState::breakIntoLines()
{
    if (line_.getCharCount() == 0)
        return emitLine(xqTextBreakKind::normal);
    if (state_.getFrame().getLineCharCount() > 0)
        return cutIntoCells();
    // When the line isn't bounded, flags_ stays empty, so isOpportunity() is false everywhere and
    // no cluster overflows.
    if (isBounded_) {
        const xqTextDispLineData& content = line_.getContent();
        flags_ = line_.getContext().reserveScratchBytes(line_.getCharCount());
        state_.getDisplay().getBreakFinder().findBreaks(line_.getCharCount(),
            content.characters.data(), content.classWords.data(), flags_.data(),
            legacy_.has(WrapLegacy::strictLineEnd));
    }
    return wrapClusters();
}

// Simple text has its advances, which unlike the glyphs' places don't get coarser along the block.
xqTextWrapCluster xqTextBreakState::getCluster(std::size_t start) const
{
    const xqTextDispLineData& content = line_.getContent();
    const std::size_t count = line_.getCharCount();
    xqTextWrapCluster cluster{
        .start = start, .end = start + 1, .character = content.characters[start]};
    // A direction control passes for a space, so overflows() never breaks a line because of it.
    cluster.breakClass = IsDirectionControl(cluster.character)
        ? xqLineBreakClass::SP
        : LineBreakClassOf(content.classWords[start]);
    const bool isWhite
        = cluster.breakClass == xqLineBreakClass::SP || cluster.breakClass == xqLineBreakClass::GL;

    const auto add = [&](std::size_t glyph) {
        cluster.width += content.glyphs[glyph].getAdvance();
        cluster.extraSpacing = content.glyphs[glyph].extraSpacing;
    };
    // The end moves while the loop runs: a glyph cluster or a combining character extends it, and
    // the characters taken in that way are measured in the same pass.
    for (std::size_t index = start; index < cluster.end; ++index) {
        if (!content.clusters.empty()) {
            const xqGfxCluster& glyphs = content.clusters[line_.getClusterOfChar(index)];
            // Glyphs are added at their first character alone, so a ligature of characters 5 to 7
            // gives its width once, at 5, and moves the end to 8.
            if (glyphs.chars[0] == index) {
                glyphs.glyphs.forEach(add);
                cluster.end = std::max(cluster.end, glyphs.chars.last() + 1);
            }
        } else if (content.advances.size() == count) {
            cluster.width += content.advances[index];
            cluster.extraSpacing = content.extraSpacings[index];
        } else if (index < content.glyphs.size()) {
            add(index);
        }
        // Takes in a combining character that no glyph cluster has covered, but not behind white
        // space or where the line may break.
        if (const std::size_t next = index + 1; next == cluster.end && next < count
            && line_.isCombining(next) && !isWhite && !isOpportunity(next)
            && !IsDirectionControl(content.characters[next]))
            ++cluster.end;
    }
    // White space that shares its glyphs with other characters is treated as text, so it can
    // overflow instead of hanging over the edge.
    if (isWhite && cluster.end > start + 1)
        cluster.breakClass = xqLineBreakClass::AL;
    return cluster;
}

bool xqTextBreakState::cutIntoCells()
{
    const std::size_t count = line_.getCharCount();
    for (std::size_t start = 0; start < count;) {
        std::size_t end = isBounded_ ? start : count;
        for (std::size_t cells = state_.getFrame().getLineCharCount(); cells > 0 && end < count;
             --cells)
            end = getCluster(end).end;
        committed_ = {.start = start, .end = end};
        if (!emitLine(xqTextBreakKind::normal))
            return false;
        start = end;
    }
    return true;
}

bool xqTextBreakState::overflows(const xqTextWrapCluster& cluster) const
{
    // The tabs already hold this cluster when this is asked, so the reach includes it.
    float reach = tabs_.getReach();
    if (legacy_.has(WrapLegacy::lastSpacingHangs))
        reach -= cluster.extraSpacing;
    if (!isBounded_ || reach <= textWidth_ || cluster.breakClass == xqLineBreakClass::SP)
        return false;
    // The first piece of a hyphenated word was found to fit.
    if (wordBreaker_ && wordBreaker_->isBeforeSplit())
        return false;
    // The tolerance helps just the last visible cluster. With a width of 200, a reach of 200.3 is
    // accepted there but breaks the line when visible text follows; under strictLineEnd it breaks
    // in both cases.
    const float tolerance = legacy_.has(WrapLegacy::strictLineEnd) ? 0.001F : 0.5F;
    return cluster.end < line_.getVisibleEnd() || reach - textWidth_ > tolerance;
}

bool xqTextBreakState::wrapClusters()
{
    using Step = xqTextTabTracker::Step;
    // An item's marker never stands alone on its line.
    bool keepsMarker = isInList_;
    // In a list the first opportunity lies behind the marker, so a line may end at one only from
    // the second on. The count runs on through the block and isn't reset for each line.
    std::size_t opportunities = 0;
    bool breaksAfter = false;
    float hyphenWidth = 0; // of a soft one, which has its room only at the line's end
    // A break sets `next` back to where the new line starts, so the cluster that didn't fit is
    // measured again there. That is why the branches that break end in `continue` and don't
    // advance.
    for (std::size_t next = 0; next < line_.getCharCount();) {
        // Another cluster follows, so the soft hyphen before it isn't at the line's end, and its
        // width is taken back from both the candidate and the pen.
        pending_.width -= hyphenWidth;
        tabs_.x -= std::exchange(hyphenWidth, 0);
        const xqTextWrapCluster cluster = getCluster(next);
        // The exchange stands first so that breaksAfter is used up even where the flags allow a
        // break as well.
        if (isBounded_ && (std::exchange(breaksAfter, false) || isOpportunity(next))) {
            if (keepsMarker)
                committed_.carriedWidth += tabs_.alignmentX;
            committed_.merge(pending_);
            ++opportunities;
        }
        // Asked before the cluster is stepped over, as the line must end in front of it even if it
        // would fit.
        if (wordBreaker_ && wordBreaker_->checkSplit(next)) {
            if (!breakAt(Break::insideWord, next))
                return false;
            continue;
        }

        // The paragraph before a list may have lost its mark.
        if (cluster.character == '\t' && (committed_.isValid() || pending_.isValid())
            && tabs_.isMarkerBehindPen(cluster)) {
            if (!endLineHere(xqTextParagraphEnd::none))
                return false;
            continue;
        }

        const float before = tabs_.x;
        const Step step = tabs_.step(cluster);
        // Only a plain step is tested for overflow; for the other kinds the tracker's answer
        // decides what happens.
        if (step == Step::plain && overflows(cluster)) {
            const bool hasOpportunity
                = committed_.isValid() && (!keepsMarker || opportunities >= 2);
            if (hasOpportunity || pending_.isValid()) {
                // The tabs before the word use up room as well. breakAt() takes the room for
                // hyphenation from committed_.width, so their widths must be in it by then.
                if (!WrapLegacy::hyphenatesCarelessly(legacy_))
                    committed_.width += std::exchange(tabs_.fixedTabWidths, 0);
                // After a cut inside a word the marker no longer needs keeping, and later lines
                // may end at their first opportunity. If the line ended at an opportunity, the
                // count is already two or more and allows the same.
                keepsMarker &= hasOpportunity;
                if (!breakAt(hasOpportunity ? Break::atOpportunity : Break::insideWord, next))
                    return false;
                continue;
            }
            breaksAfter = true; // a line takes its first cluster, however wide
        }

        pending_.extend(cluster);
        next = cluster.end;
        // The hyphen's width is the way the pen moved, and the next round subtracts exactly that.
        if (cluster.character == softHyphen)
            hyphenWidth = tabs_.x - before;
        // Taken by exchange, so that the carried width enters the candidate once.
        if (step == Step::positioned && !legacy_.has(WrapLegacy::noTabCarry) && TabCarrySwitch())
            pending_.width += std::exchange(tabs_.carriedWidth, 0);
        breaksAfter |= step == Step::mayBreak;
        // At the end of the block the call behind the loop emits the line; doing it here as well
        // would give one line too many.
        if (step == Step::endsLine && next < line_.getCharCount()
            && !endLineHere(xqTextParagraphEnd::forcedByTab))
            return false;
    }
    return endLineHere(xqTextParagraphEnd::none);
}

// Ends the line behind all that has been read, not at the last opportunity, and without trying to
// hyphenate.
bool xqTextBreakState::endLineHere(xqTextParagraphEnd end)
{
    tabs_.settle();
    committed_.merge(pending_);
    return emitLine(xqTextBreakKind::normal, end);
}

// `next` is the character that doesn't fit, and becomes the one to go on with.
bool xqTextBreakState::breakAt(Break where, std::size_t& next)
{
    const bool isInsideWord = where == Break::insideWord;
    xqTextBreakKind kind = xqTextBreakKind::normal;
    // Hyphenation comes first. With a width of 200 and 150 committed, the word has 50 for its
    // first piece.
    if (wordBreaker_ && (pending_.isValid() || wordBreaker_->isBeforeSplit())) {
        const float used = committed_.isValid() ? committed_.width : 0;
        if (wordBreaker_->hyphenate(
                {pending_.start, textWidth_ - used, availableWidth_, isInsideWord}, flags_, tabs_,
                kind)) {
            // No line is emitted yet: the word has been rewritten, so pending_ is dropped and the
            // clusters are read again from its start, with the pen at the committed width.
            // checkSplit() ends the line later.
            next = std::exchange(pending_, {}).start;
            tabs_.x = used;
            return true;
        }
    }
    if (isInsideWord) {
        committed_.merge(pending_);
        // A reason that hyphenate() gave is kept; otherwise a cut inside a word is marked as
        // forced.
        if (kind == xqTextBreakKind::normal)
            kind = xqTextBreakKind::forced;
    }
    // If character 42 overflows and the last opportunity was at 37, wrapping goes on at 37. This
    // must be read before emitLine(), which clears committed_ for the next line.
    next = committed_.end;
    tabs_.rewindTo(next);
    return emitLine(kind);
}

void xqTextBreakState::turnTrailingTabsIntoSpaces()
{
    if (line_.getContent().objects.empty())
        return;
    // Looks at the trailing characters alone, and changes the scratch line itself, from which the
    // new line is filled.
    for (std::size_t i = committed_.end - committed_.getTrailingCount(); i < committed_.end; ++i) {
        xqTextDispFiller* filler = line_.getFillerAt(i);
        if (filler && filler->isKindOf(xqTextDispTab::classId)) {
            line_.setCharacter(i, ' ', layoutSpaceProperties);
            filler->setAtLineEnd(true);
        }
    }
}

// What starts at a tab stop stays there in a justified line. Nothing for one without tabs.
std::optional<std::size_t> xqTextBreakState::countSpacesBehindTabs() const
{
    // The trailing spaces are left out, since they don't take part in justifying.
    const std::size_t end = committed_.end - committed_.getTrailingCount();
    std::optional<std::size_t> count;
    for (std::size_t i = committed_.start; i < end && !line_.getContent().objects.empty(); ++i) {
        // Each filler starts the count again: "a b", a tab and "c d e" give 2, not 3. Spaces
        // before the first one aren't counted, and without a filler the caller falls back on
        // innerSpaces.
        if (line_.getFillerAt(i))
            count = 0;
        else if (count
            && (line_.isSpace(i)
                || LineBreakClassOf(line_.getClassWord(i)) == xqLineBreakClass::GL))
            ++*count;
    }
    return count;
}

// Makes a line of what is committed. False when wrapping doesn't go on in this block.
bool xqTextBreakState::emitLine(xqTextBreakKind kind, xqTextParagraphEnd end)
{
    // Must come before the counts and before fillFromScratch(), which would otherwise still see
    // the tabs.
    turnTrailingTabsIntoSpaces();
    const bool isPiece = line_.flags.isPiece;
    // Behind a piece in the middle the text goes on, so its last spaces aren't at the end of the
    // line.
    params_.trailingSpaceCount
        = isPiece && !line_.flags.endsText ? 0 : committed_.getTrailingCount();
    params_.spaceCount = countSpacesBehindTabs().value_or(committed_.innerSpaces);
    std::unique_ptr<xqTextDispLine> line = state_.getFrame().newLine(params_);
    line->setSimple(line_.isSimple());
    line->requestComplexRuns(line_.hasComplexRuns());
    line->displayOptions = line_.displayOptions;
    line->setWrapperValue(isPiece ? 0 : availableWidth_); // the frame knows how wide all are

    // What the block says about its end holds for its last line only; an earlier line gets the
    // `end` that was passed in. In the same way the start flags go to the first line alone.
    const bool endsBlock = committed_.end == line_.getCharCount();
    xqTextLineFlags& flags = line->flags;
    flags.isPiece = isPiece;
    flags.isRightToLeft = line_.flags.isRightToLeft;
    flags.startsParagraph = isFirstLine_ && line_.flags.startsParagraph;
    flags.startsText = isFirstLine_ && line_.flags.startsText;
    flags.paragraphEnd = endsBlock ? line_.flags.paragraphEnd : end;
    flags.endsText = endsBlock && line_.flags.endsText;
    flags.breakBefore = point_.breakBefore;
    flags.breakAfter = kind;
    line->fillFromScratch(line_, committed_.start, committed_.end - committed_.start);

    if (!state_.commitLine({std::move(line), point_}))
        return false;
    // The state may have gone on to another frame with this commit, and the next line is measured
    // against that one.
    line_.setFrame(state_.getFrame());
    // prepareNextLine() reads the character and attribute at the new start, so it isn't called
    // when nothing is left.
    return endsBlock || prepareNextLine(kind);
}

// False when the old lines go on from here.
bool xqTextBreakState::prepareNextLine(xqTextBreakKind kind)
{
    const std::size_t start = committed_.end;
    committed_ = pending_ = {};
    // Has to be cleared before computeGeometry(), or the second line would get the first one's
    // indent.
    isFirstLine_ = false;
    computeGeometry();

    // readContext() still builds on the old point here. The new point must be in place before
    // findResumablePosition(), which judges by its context.
    point_ = {point_.paragraphAttr, blockAttr_, line_.getOwnAttrAt(start), kind, false,
        readContext(start)};
    const xqTextPosnBase position = findResumablePosition(start);
    // Behind a hyphen the line starts within a word that was rewritten in the scratch line, so no
    // later wrapping may start from it.
    point_.isResumable = position && kind != xqTextBreakKind::hyphenated;
    return !state_.converge(position, point_);
}

xqTextWrapPoint::Context xqTextBreakState::readContext(std::size_t end)
{
    if (line_.isSimple())
        return {};
    xqTextWrapPoint::Context context = point_.context;
    context.isComplex |= line_.isComplexBefore(end);
    // Counts the whole stretch first, and an opening bracket in it then resets the distance. Going
    // from 40 to 60 with a bracket at 45 leaves 15; a next line that ends at 90 makes it 45.
    context.sinceBracket += end - contextEnd_;
    // contextEnd_ stays where it is between lines, so a long block is read once and not again for
    // each line.
    for (; contextEnd_ < end; ++contextEnd_) {
        const char32_t character = line_.getCharacter(contextEnd_);
        context.hasOtherDirection
            |= IsLetterAgainst(line_.flags.isRightToLeft, line_.getClassWord(contextEnd_));
        context.hasDirectionControls |= IsDirectionControl(character);
        if (character == '(' || character == '[' || character == '{') {
            ++context.openBrackets;
            context.sinceBracket = end - contextEnd_;
        } else if (character == ')' || character == ']' || character == '}') {
            // A closing bracket without a partner leaves the count at zero, and the kinds of
            // brackets aren't told apart.
            context.openBrackets -= context.openBrackets > 0;
        }
    }
    // A bracket opened too far back can't form a pair any more, so it stops counting.
    if (context.openBrackets == 0 || context.sinceBracket > shaping::longestBracketPair)
        context.openBrackets = context.sinceBracket = 0;
    return context;
}

// Whether it is a letter like the Chinese ones, which need no space before them, in the font that
// it gets without the text before it.
bool xqTextBreakState::isWideInOwnFont(std::size_t index) const
{
    const char32_t character = line_.getCharacter(index);
    if (character < 0x1100 || !hasKnownWidth(character) || line_.isCombining(index)
        || (index + 1 < line_.getCharCount() && line_.isCombining(index + 1)))
        return false;
    // Without a substitute the character is in its own font already. With one, the font service is
    // asked for this character alone, and must name the font that it got in its context.
    const auto* substitute = dynamic_cast<const xqTextSubstituteAttr*>(line_.getAttrAt(index));
    if (!substitute)
        return true;
    const xqTextAttr& own = *substitute->getOwn();
    return own.getFontService()
        && own.getFontService()->fontInstanceForCharacter(
               own.getFontInstance(), character, own.getLocale(), own.getTypeface())
        == substitute->getFontInstance();
}

// Whether it lies between two letters that look the same apart: of Latin, Greek or Cyrillic words
// without ligatures and kerning.
bool xqTextBreakState::partsUnjoinedLetters(std::size_t index) const
{
    const auto isUnjoinedLetter = [&](std::size_t at) {
        const char32_t character = line_.getCharacter(at);
        const xqTextDispRun& run = line_.getRunAt(at);
        return character >= 'A' && character < 0x530 && !run.allowsLigatures && !run.isKerned
            && WordClassOf(line_.getClassWord(at)) == xqWordClass::ALetter;
    };
    // Reads the character before, so the index must be above zero.
    return isUnjoinedLetter(index - 1) && isUnjoinedLetter(index);
}

// Whether complex text from there on has the fonts, classes and directions that it has behind the
// text before it, and the other way round. A strong letter behind a space parts the two.
bool xqTextBreakState::isShapedAlone(std::size_t index)
{
    const xqTextWrapPoint::Context& context = point_.context;
    // An open bracket matters only together with letters of the other direction, since its
    // partner's direction may then depend on what lies before the line.
    if (!context.isComplex || context.hasDirectionControls
        || (context.openBrackets > 0 && context.hasOtherDirection))
        return false;
    const auto isThai = [&](std::size_t at) {
        const char32_t character = line_.getCharacter(at);
        return character >= 0xE00 && character <= 0xE7F;
    };
    // One of four borders must lie here: a space, two Thai letters, a wide letter in its own font,
    // or two letters that don't join.
    if (line_.getCharacter(index - 1) != ' ' && !(isThai(index - 1) && isThai(index))
        && !isWideInOwnFont(index) && !partsUnjoinedLetters(index))
        return false;
    const xqTextAttr* attr = line_.getAttrAt(index);
    // A digit or a sign takes its direction from the text around it, so the line must begin with a
    // strong letter, and without a direction set by its attribute.
    const xqBidiClass first = BidiClassOf(line_.getClassWord(index));
    if ((first != xqBidiClass::L && first != xqBidiClass::R && first != xqBidiClass::AL)
        || (attr && attr->getEnum(xqTextAttr::RunDirection) != xqTextAttr::neutral))
        return false;
    // What is ambiguous looks back to the last letter of a known width.
    std::size_t& next = widthSearchEnd_;
    // Goes on from where an earlier line stopped: if the search from 30 ended at 200, a line that
    // starts at 60 begins looking at 200. On an ambiguous character it stays put, so lines before
    // that are refused too.
    for (next = std::max(next, index); next < line_.getCharCount(); ++next) {
        const char32_t character = line_.getCharacter(next);
        if (hasKnownWidth(character))
            break;
        if (LineBreakClassOf(GetCharProperties(character)) == xqLineBreakClass::AI)
            return false;
    }
    return true;
}

// Where that character is in the text; unattached unless a block could just as well begin there.
xqTextPosnBase xqTextBreakState::findResumablePosition(std::size_t index)
{
    // These look at the whole block, or count from its start.
    if (isInList_ || isTooLongToHyphenate_
        || params_.alignment == xqTextAttr::HorizontalAlign::radix
        || (wordBreaker_ && WrapLegacy::hyphenatesCarelessly(legacy_)))
        return {};
    // The class and the font of a letter outside ASCII may depend on its neighbours.
    if (const char32_t first = line_.getCharacter(index); line_.isSimple()
            ? (first <= ' ' || first >= 0x7F) && !isWideInOwnFont(index)
            : !isShapedAlone(index))
        return {};
    // Nor does one begin in a field, or in a list that the block runs into.
    const auto& map = line_.getContent().mapItems;
    // The block's text can come from several streams. The position is given only if the item is
    // plain text whose nearest list, or lack of one, leads to the stream being wrapped.
    const std::size_t item = map.findHolding(index);
    if (item == map.size() || GetMapKind(map[item]) != xqTextMapKind::plain
        || map[item].getStream()->findAncestor(xqStyleListBase::classId) != &state_.getStream())
        return {};
    return xqTextPosnBase(
        map[item].getStream(), xqTextDispLineBase::getStreamIndex(map[item], index));
}
