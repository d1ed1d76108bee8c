/*
 * Turns characters, tabs and objects, handed over in stream order, into a line with a map back to
 * the stream and runs of equal attributes. A letter and its marks wait in cluster_ until something
 * else arrives; flushCluster then chooses their font, changes the run if needed and appends them.
 * position_ and run_ describe the characters appended since their last sync, so each must be
 * synced before its value changes. finish has to come last, since it flushes what still waits and
 * settles what depends on the whole line.
 */
#include "forms/engine/text/display/line/line_builder.h"

#include "forms/engine/fonts/font_item.h"
#include "forms/engine/fonts/font_service.h"
#include "forms/engine/text/display/line/substitute_attr.h"
#include "forms/engine/text/display/line/tab.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/wrap/wrap_state.h"
#include "forms/engine/text/unicode/composition.h"

namespace {

constexpr xqCharProps tabProperties = static_cast<xqCharProps>(xqLineBreakClass::SP);
constexpr xqCharProps objectProperties = 0x301266;

// Zero width space, non-joiner and joiner, U+FEFF and the object character show nothing
// themselves, so no font is sought for them.
bool needsNoFont(char32_t character)
{
    return (character >= 0x200B && character <= 0x200D) || character == 0xFEFF
        || character == objectCharacter;
}

// Arabic, Syriac and Thaana.
bool isJoining(char32_t c)
{
    return (c >= 0x600 && c <= 0x74F) || (c >= 0x780 && c <= 0x7BF) || (c >= 0xFB50 && c <= 0xFDFF)
        || (c >= 0xFE70 && c <= 0xFEFF);
}

bool isThai(char32_t c)
{
    return c >= 0xE00 && c <= 0xE7F;
}

// 0 for text that is shown as it is.
char32_t getMask(const xqTextAttr* attr)
{
    return attr && attr->getFlag(xqTextAttr::MaskChars) && attr->hasEnum(xqTextAttr::MaskChar)
        ? attr->getEnum(xqTextAttr::MaskChar)
        : 0;
}

// Ambiguous and neutral widths say nothing about the text around them.
bool isDecisive(xqEastAsianWidth width)
{
    return width != xqEastAsianWidth::A && width != xqEastAsianWidth::N;
}

}

// The line and the wrap state are held by reference and must outlive the builder. currentAttr_
// stays null, so the first set that is not null gets applied even if it equals attr.
xqTextDispLineBuilder::xqTextDispLineBuilder(xqTextDispLineBase& line, xqTextWrapState& wrapState,
    const xqTextPosnBase& start, const xqTextAttr* attr, std::size_t mostCharacters)
    : line_(line)
    , wrapState_(wrapState)
    , mostCharacters_(mostCharacters)
    , position_(line, xqTextDispPosn(start))
    , run_(line, xqTextDispRun(line.getFrame(), attr))
{
}

bool xqTextDispLineBuilder::isRightToLeft() const
{
    return wrapState_.isRightToLeft;
}

void xqTextDispLineBuilder::setAttr(const xqTextAttr* attr)
{
    const xqTextAttr* overriding = wrapState_.overrideAttr.get();
    // Equal attributes start no new run, unless an override is on that differs from them; then
    // they are merged again.
    if (AttrsEqual(attr, currentAttr_.get())
        && !(attr && overriding && attr->differsFrom(*overriding)))
        return;
    currentAttr_ = attr;
    applyAttr();
}

xqTextAttrRef xqTextDispLineBuilder::setOverrideAttr(const xqTextAttr* attr)
{
    // The former override is handed back so that the caller can restore it later.
    xqTextAttrRef before = std::exchange(wrapState_.overrideAttr, attr);
    applyAttr();
    return before;
}

void xqTextDispLineBuilder::applyAttr()
{
    // The waiting cluster still belongs to the old run, so it goes out before the run changes.
    flushCluster();
    // If merging gives nothing, the character attributes in the wrap state stay as they were.
    if (xqTextAttrRef effective = wrapState_.getMergedAttr(currentAttr_.get()))
        wrapState_.characterAttr = std::move(effective);
    startRun(wrapState_.characterAttr.get());
    fallbackAttr_ = nullptr;
}

void xqTextDispLineBuilder::startRun(const xqTextAttr* attr)
{
    run_.sync();
    run_.set(run_.withAttr(attr));
}

void xqTextDispLineBuilder::addChar(char32_t character, const xqTextPosnBase* position)
{
    hasEndedParagraph_ = false;
    xqCharProps properties = GetCharProperties(character);
    // A character that forces a break is stored as a space of class SP, so it does not break the
    // line a second time.
    if (LineBreakClassOf(properties) == xqLineBreakClass::BK) {
        character = U' ';
        properties = WidthWithLineBreakClass(properties, xqLineBreakClass::SP);
    }
    if (line_.flags.isRotated)
        followOrientation(character);
    if (character == U'\t')
        return addTab(*makeRef<xqTextDispTab>(), position);
    // Direction controls go straight to the line: they need no font, and they do not move the
    // visible end.
    if (IsDirectionControl(character)) {
        moveTo(position);
        return line_.appendCharacter(character, properties);
    }
    // For e, U+0301, x the mark joins the e, and x sends both out. A mark with nothing before it
    // starts a cluster of its own. The position handed over with a joining mark is not looked at.
    if (cluster_.empty() || !IsCombining(properties)) {
        moveTo(position);
        clusterWord_ = properties;
    }
    cluster_.push_back(character);
}

void xqTextDispLineBuilder::followOrientation(char32_t character)
{
    constexpr std::uint32_t byCharacter = 2;
    const xqTextAttr* attr = run_.getAttr();
    // The low two bits choose: 2, also the value without attributes, goes by the character, 1 is
    // horizontal, 0 and 3 are vertical.
    const std::uint32_t mode = attr ? attr->getEnum(xqTextAttr::SpacingClassMode) & 3 : byCharacter;
    const bool horizontal = mode == byCharacter ? IsCharSpacingCandidate(character) : mode == 1;
    const auto orientation
        = horizontal ? xqTextOrientation::horizontal : xqTextOrientation::vertical;
    if (orientation == run_.getOrientation())
        return;
    flushCluster();
    run_.sync();
    run_.set(run_.withCode(orientation));
}

void xqTextDispLineBuilder::addTab(xqTextDispFiller& tab, const xqTextPosnBase* position)
{
    moveTo(position);
    if (run_.getAttr() && run_.getAttr()->hasSize())
        tab.setHeight(run_.getAttr()->getSize());
    // A space is put into the cluster just to have a font chosen for the tab, which may switch the
    // run. It is removed before it could be appended; moveTo has already sent out what waited
    // there.
    cluster_.assign(1, U' ');
    selectClusterFont(false);
    cluster_.clear();
    addObject(tab, U'\t', tabProperties);
}

void xqTextDispLineBuilder::addEmbed(xqTextEmbed& object, const xqTextPosnBase* position)
{
    hasEndedParagraph_ = false;
    moveTo(position);
    addObject(object, objectCharacter, objectProperties);
    // An object counts as visible even at the line's end, whereas a trailing tab or space does
    // not.
    visibleEnd_ = line_.getCharCount();
}

void xqTextDispLineBuilder::addReserve(const xqMeasurement& width, const xqTextPosnBase* position)
{
    addEmbed(*makeRef<xqTextDispReserve>(width), position);
}

// Callers use moveTo first, so that no cluster still waits when the object goes in.
void xqTextDispLineBuilder::addObject(
    xqTextEmbed& object, char32_t character, xqCharProps classWord)
{
    run_.sync();
    const xqRef wrapper = makeRef<xqTextDispObjWrapper>(run_.getWrapper(), object, run_.getAttr());
    // The object is entered before its character, while the count is still the index that the
    // character will get.
    line_.appendObject(*wrapper, line_.getCharCount());
    line_.appendCharacter(character, classWord);
    // The wrapper holds for this one character: the sync above ended the text before it, and the
    // one below ends the object's own run.
    run_.setWrapper(wrapper.get());
    run_.sync();
    run_.setWrapper(nullptr);
}

// Appends a space that stays outside the visible end, and leaves a note in the wrap state that a
// paragraph start is due.
void xqTextDispLineBuilder::addParagraphEnd(const xqTextPosnBase* position)
{
    moveTo(position);
    line_.appendCharacter(U' ', layoutSpaceProperties);
    fallbackAttr_ = nullptr;
    wrapState_.isParagraphStartPending = true;
    hasEndedParagraph_ = true;
}

void xqTextDispLineBuilder::addNestedBoundary(const xqTextPosnBase& position)
{
    flushCluster();
    // Unlike moveTo, this starts a new map item even when the position is the one expected next.
    position_.sync(true);
    pointAt(position);

    xqTextAttrRef attr = position.getAttrAt(TextLookup::following);
    // During a substitution the model is the set from before it, so that the substitute font is
    // not handed on.
    const xqTextAttr* model = fallbackAttr_ ? fallbackAttr_.get() : run_.getAttr();
    if (model && (!attr || !attr->getFontInstance())) {
        // Attributes without a font are completed: a copy of the model supplies what is missing,
        // and their own changes are laid over it.
        const xqRef completed
            = makeRef<xqTextAttr>(model->getResolvedFrom() ? *model->getResolvedFrom() : *model);
        if (attr)
            completed->applyChanges(*attr);
        attr = completed;
    }
    wrapState_.characterAttr = attr;
    startRun(attr.get());
    fallbackAttr_ = nullptr;
    currentAttr_ = nullptr; // so that the next item's are applied, whatever they are
}

void xqTextDispLineBuilder::setObjectMark(bool on)
{
    if (position_.objectMark == on)
        return;
    flushCluster();
    // The item is closed while the old mark still holds, because getNextStreamIndex counts by it.
    closeMapItem();
    position_.objectMark = on;
}

void xqTextDispLineBuilder::finish(bool hardParagraphEnd, bool endOfText)
{
    // Comes first, since the last cluster can still move visibleEnd_ and set hasAmbiguousClass_.
    flushCluster();
    position_.sync();
    run_.sync();
    line_.flags.paragraphEnd
        = hardParagraphEnd ? xqTextParagraphEnd::paragraph : xqTextParagraphEnd::lineFeed;
    line_.flags.endsText = endOfText;
    line_.setVisibleEnd(visibleEnd_);
    if (hasAmbiguousClass_)
        resolveAmbiguousClasses();
}

void xqTextDispLineBuilder::moveTo(const xqTextPosnBase* position)
{
    // Flushed before the comparison, as waiting characters are not yet counted in the expected
    // index. If the item starts at 10 and covers 3 characters, position 13 continues it and 20
    // starts another.
    flushCluster();
    if (!position
        || (position->getStream() == position_.getStream()
            && position->getIndex() == getNextStreamIndex()))
        return;
    position_.sync();
    pointAt(*position);
}

void xqTextDispLineBuilder::pointAt(const xqTextPosnBase& position)
{
    position_.attachAtIndex(position.getStream(), position.getIndex());
}

std::size_t xqTextDispLineBuilder::getNextStreamIndex() const
{
    // Marked characters stand for nothing in the stream, so the index stays where it is.
    if (position_.objectMark)
        return position_.getIndex();
    // A set streamLength wins over the count: two stream characters shown as one, from index 5,
    // lead to 7 and not 6.
    return position_.getIndex()
        + (position_.streamLength ? position_.streamLength : position_.countUnsynced());
}

void xqTextDispLineBuilder::closeMapItem()
{
    // Taken before the sync, as it depends on the characters not yet synced.
    const std::size_t next = getNextStreamIndex();
    position_.sync();
    position_.streamLength = 0;
    position_.setIndex(next);
}

void xqTextDispLineBuilder::flushCluster()
{
    if (cluster_.empty())
        return;
    // Kept now, because choosing a font can put a composed character in place of several.
    const std::size_t streamLength = cluster_.size();
    // The first try takes the cluster as written; 0 asks for a second one that takes it apart. The
    // second never gives 0.
    std::size_t composed = selectClusterFont(false);
    if (composed == 0)
        composed = selectClusterFont(true);
    followScript(cluster_[0]);

    // One that shows as one glyph, or in another spelling than the stream's, is mapped as a whole.
    const bool isUnit = (composed >= 2 || cluster_.size() != streamLength) && !position_.objectMark;
    // For e and U+0301 under one glyph, the item before is closed, both characters share an item
    // of length 2, and that is closed too, so that neither maps to the stream alone.
    if (isUnit) {
        closeMapItem();
        position_.streamLength = streamLength;
    }
    line_.appendCharacter(cluster_[0], clusterWord_);
    for (std::size_t i = 1; i < cluster_.size(); ++i)
        line_.appendCharacter(cluster_[i], GetCharProperties(cluster_[i]));
    // Plain spaces do not move the visible end: after "ab" and two spaces it is 2 while the count
    // is 4. A space that carries marks does move it.
    if (!IsSpaceClass(clusterWord_) || cluster_.size() > 1)
        visibleEnd_ = line_.getCharCount();
    if (LineBreakClassOf(clusterWord_) == xqLineBreakClass::AI)
        hasAmbiguousClass_ = true;
    if (isUnit)
        closeMapItem();
    cluster_.clear();
}

void xqTextDispLineBuilder::followScript(char32_t base)
{
    // In a comb, joining letters get a run that stands alone, and ligatures and kerning are left
    // as they are.
    if (line_.getFrame()->getCombCount() > 0) {
        if (isJoining(base)) {
            run_.sync();
            run_.standsAlone = true;
        }
        return;
    }
    const xqTextAttr* attr = run_.getAttr();
    // Joining scripts get ligatures and Thai gets kerning whatever the attributes say; other text
    // has to ask for them.
    const bool ligatures = isJoining(base) || (attr && attr->getEnum(xqTextAttr::Ligatures) == 1);
    const bool kerned = isThai(base) || (attr && attr->getFlag(xqTextAttr::Kerning));
    if (ligatures == run_.allowsLigatures && kerned == run_.isKerned)
        return;
    run_.sync();
    run_.allowsLigatures = ligatures;
    run_.isKerned = kerned;
}

// Gives the number of characters at the cluster's start that one glyph stands for; 0 when it should
// be taken apart and tried again.
std::size_t xqTextDispLineBuilder::selectClusterFont(bool decompose)
{
    const char32_t written = cluster_[0];
    const char32_t mask = getMask(run_.getAttr());
    // Marks are masked as well, so the number of characters stays the same and each still maps to
    // its own place in the stream.
    if (mask)
        cluster_.assign(cluster_.size(), mask);

    std::size_t count = 1;
    xqFontInstance font;
    if (needsNoFont(cluster_[0])) {
    } else if (mask || cluster_.size() == 1) {
        // The usual case needs no search. While a substitution is pending it is not taken, so that
        // findFont can return to the original font.
        if (!mask && !fallbackAttr_ && hasGlyph(run_.getFontInstance(), written))
            return 1;
        font = findFont(cluster_[0] == U'\t' ? U' ' : cluster_[0]);
    } else if (IsVariationSelectorSupplement(cluster_[1])) {
        font = findFont(cluster_[0]);
        // With a count of 2 the selector is passed over below. This holds when the font has a
        // glyph for the pair, and also when it lacks the selector, which then does not cause a
        // search for another font.
        if (font
            && (font.getGlyphIDForPair({cluster_.data(), 2}, run_.hasHorizontalGlyphs())
                || !hasGlyph(font, cluster_[1])))
            count = 2;
    } else {
        count = composeCluster(decompose, font);
    }
    // Masking or composing has changed the first character, so the properties taken from the
    // stream no longer fit.
    if (cluster_[0] != written)
        clusterWord_ = GetCharProperties(cluster_[0]);
    if (!font)
        return 1;

    // So many marks show nothing that a font could be chosen for.
    constexpr std::size_t mostChecked = 32;
    for (std::size_t i = count; i < std::min(cluster_.size(), mostChecked); ++i) {
        if (hasGlyph(font, cluster_[i]) || needsNoFont(cluster_[i]))
            continue;
        const xqFontInstance other = findFallbackFont(cluster_[i]);
        if (!other && !decompose)
            return 0;
        // Another font is taken only if it also has all characters before this mark, as the
        // cluster has to stay in one font.
        if (other && std::all_of(cluster_.begin(), cluster_.begin() + i, [&](char32_t before) {
                return hasGlyph(other, before);
            }))
            font = other;
    }
    if (font != run_.getFontInstance())
        substituteFont(font);
    return count;
}

std::size_t xqTextDispLineBuilder::composeCluster(bool decompose, xqFontInstance& font)
{
    xqTextComposition composition = InitComposition(cluster_);
    if (decompose)
        DecomposeAndReorder(composition);
    // Each round drops one character from the end until a font has the composed form. With a
    // letter and two marks that compose, all three are tried first, then two, then the letter
    // alone.
    for (;; --composition.length) {
        ComposeLongestPrefix(composition);
        font = findFont(composition.composite);
        if (font)
            break;
        if (composition.length <= 1)
            return 1;
    }
    if (!composition.isKana)
        return composition.length;
    // Here the composed character takes the place of its parts, so one character remains. The
    // changed size tells flushCluster to map it as a unit.
    cluster_.replace(0, composition.length, 1, composition.composite);
    return 1;
}

bool xqTextDispLineBuilder::hasGlyph(const xqFontInstance& font, char32_t character) const
{
    return font && font.getGlyphID(character, run_.hasHorizontalGlyphs());
}

bool xqTextDispLineBuilder::isBehindRightToLeft() const
{
    std::size_t end = line_.getCharCount();
    // Spaces are passed over, so a space after a Hebrew letter and another space still counts as
    // behind it. An empty line counts as left to right.
    while (end > 0 && BidiClassOf(line_.getClassWord(end - 1)) == xqBidiClass::WS)
        --end;
    const xqBidiClass last = end > 0 ? BidiClassOf(line_.getClassWord(end - 1)) : xqBidiClass::L;
    return last == xqBidiClass::R || last == xqBidiClass::AL || last == xqBidiClass::NSM;
}

// Null when none has it.
xqFontInstance xqTextDispLineBuilder::findFont(char32_t character)
{
    // Readers turn a line round in which each stretch of one font runs from right to left, and not
    // the order of the stretches.
    if (character == U' ' && fallbackAttr_ && isBehindRightToLeft()
        && hasGlyph(run_.getFontInstance(), character))
        return run_.getFontInstance();
    // The original font is tried before the substitute, so text goes back to it as soon as it has
    // the character. This can start a run, even though the caller only asks for a font.
    if (fallbackAttr_ && hasGlyph(fallbackAttr_->getFontInstance(), character)) {
        startRun(fallbackAttr_.get());
        fallbackAttr_ = nullptr;
    }
    return hasGlyph(run_.getFontInstance(), character) ? run_.getFontInstance()
                                                       : findFallbackFont(character);
}

xqFontInstance xqTextDispLineBuilder::findFallbackFont(char32_t character)
{
    // The search starts from the original attributes, not from those of a substitute.
    const xqTextAttr* attr = fallbackAttr_ ? fallbackAttr_.get() : run_.getAttr();
    if (!attr || !attr->getFontService() || !attr->getFontInstance())
        return nullptr;
    // The results hold for one attribute set. Retaining it keeps its address from being reused, so
    // comparing pointers is enough.
    if (soughtForAttr_.get() != attr) {
        soughtForAttr_ = attr;
        foundFonts_.clear();
    }
    // A failed search is kept as null, so a character that no font has is sought once per set.
    const auto [found, isNew] = foundFonts_.try_emplace(character);
    if (isNew) {
        found->second = attr->getFontService()->fontInstanceForCharacter(
            attr->getFontInstance(), character, attr->getLocale(), attr->getTypeface());
    }
    return found->second;
}

void xqTextDispLineBuilder::substituteFont(const xqFontInstance& font)
{
    // Set at the first substitution only, so that a second one in a row still leads back to the
    // original. It is not null here: a font other than the run's comes from findFallbackFont,
    // which needs attributes.
    if (!fallbackAttr_)
        fallbackAttr_ = run_.getAttr();
    if (font.getTypeface() != fallbackAttr_->getFontInstance().getTypeface())
        line_.getDisplay().isFontSubstituted = true;
    // Text in another script returns to its own font at every space.
    if (substitutedAttr_ != fallbackAttr_ || substituteAttr_->getFontInstance() != font) {
        substituteAttr_ = makeRef<xqTextSubstituteAttr>(*fallbackAttr_, font);
        substitutedAttr_ = fallbackAttr_;
    }
    startRun(substituteAttr_.get());
}

void xqTextDispLineBuilder::resolveAmbiguousClasses()
{
    using enum xqLineBreakClass;
    const xqLineBreakClass otherwise = line_.getDisplay().isCJK() ? ID : AL;
    const std::size_t count = line_.getCharCount();
    const auto widthAt = [&](std::size_t index) {
        return index < count ? EastAsianWidthOf(line_.getClassWord(index)) : xqEastAsianWidth::N;
    };
    xqEastAsianWidth before = xqEastAsianWidth::N;
    std::size_t next = 0; // with a width that decides
    for (std::size_t index = 0; index < count; ++index) {
        const xqCharProps word = line_.getClassWord(index);
        if (isDecisive(widthAt(index))) {
            before = widthAt(index);
        } else if (LineBreakClassOf(word) == AI) {
            // next never moves back, so the whole pass takes time in proportion to the line. At
            // the line's end the width counts as neutral.
            while (next < count && (next <= index || !isDecisive(widthAt(next))))
                ++next;
            const auto resolved = ResolveAmbiguousLineBreakClass(before, widthAt(next), otherwise);
            line_.setClassWord(index, WidthWithLineBreakClass(word, resolved));
            // The outcome serves as the left neighbour of what follows, so in a row of ambiguous
            // characters each builds on the one before.
            before = resolved == ID ? xqEastAsianWidth::W : xqEastAsianWidth::N;
        }
    }
}
