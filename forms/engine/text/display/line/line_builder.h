#pragma once

#include "forms/engine/text/display/line/spans.h"

#include <unordered_map>

class xqTextWrapState;

// Fills a scratch line with what the items of a stream hand it: it finds a font for each letter and
// its marks, and starts a run wherever something changes.
//
// A position tells where a character or object comes from; null stands for the place after the one
// before.
class xqTextDispLineBuilder {
public:
    xqTextDispLineBuilder(xqTextDispLineBase& line, xqTextWrapState& wrapState,
        const xqTextPosnBase& start, const xqTextAttr* attr, std::size_t mostCharacters = textEnd);
    xqTextDispLineBuilder(const xqTextDispLineBuilder&) = delete;

    xqTextWrapState& getWrapState() const { return wrapState_; }
    bool isRightToLeft() const; // the paragraph
    bool hasEndedParagraph() const { return hasEndedParagraph_; } // with what came last
    bool isFull() const { return line_.getCharCount() + cluster_.size() >= mostCharacters_; }

    // Attribute sets are retained, so they are counted ones. They may be null.
    void setAttr(const xqTextAttr* attr);
    // One that holds over all others. Gives the one before.
    xqTextAttrRef setOverrideAttr(const xqTextAttr* attr);

    void addChar(char32_t character, const xqTextPosnBase* position = nullptr);
    void addTab(xqTextDispFiller& tab, const xqTextPosnBase* position = nullptr);
    void addEmbed(xqTextEmbed& object, const xqTextPosnBase* position = nullptr);
    void addReserve(const xqMeasurement& width, const xqTextPosnBase* position = nullptr);
    void addParagraphEnd(const xqTextPosnBase* position = nullptr);
    // At the start of a nested stream or field, and after it.
    void addNestedBoundary(const xqTextPosnBase& position);
    // While it is on, what is added stands for no characters of the stream.
    void setObjectMark(bool on);
    void finish(bool hardParagraphEnd, bool endOfText);

private:
    void moveTo(const xqTextPosnBase* position);
    void pointAt(const xqTextPosnBase& position);
    std::size_t getNextStreamIndex() const;
    void closeMapItem();
    void applyAttr();
    void startRun(const xqTextAttr* attr);
    void followOrientation(char32_t character);
    void flushCluster();
    void followScript(char32_t base);
    std::size_t selectClusterFont(bool decompose);
    std::size_t composeCluster(bool decompose, xqFontInstance& font);
    bool hasGlyph(const xqFontInstance& font, char32_t character) const;
    bool isBehindRightToLeft() const;
    xqFontInstance findFont(char32_t character);
    xqFontInstance findFallbackFont(char32_t character);
    void substituteFont(const xqFontInstance& font);
    void addObject(xqTextEmbed& object, char32_t character, xqCharProps classWord);
    void resolveAmbiguousClasses();

    xqTextDispLineBase& line_;
    xqTextWrapState& wrapState_;
    const std::size_t mostCharacters_;
    xqTextDispLineSpan<xqTextDispPosn> position_;
    xqTextDispLineSpan<xqTextDispRun> run_;
    xqTextAttrRef fallbackAttr_; // to return to after a font that was substituted
    xqTextAttrRef substitutedAttr_; // the last time,
    xqTextAttrRef substituteAttr_; // and what was made of it
    xqTextAttrRef soughtForAttr_; // the last time that a font was sought,
    std::unordered_map<char32_t, xqFontInstance> foundFonts_; // and what was found
    xqTextAttrRef currentAttr_;
    std::u32string cluster_; // a letter and its marks, which wait for their font
    xqCharProps clusterWord_ = 0;
    std::size_t visibleEnd_ = 0;
    bool hasAmbiguousClass_ = false;
    bool hasEndedParagraph_ = false;
};
