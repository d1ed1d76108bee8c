#pragma once

#include "forms/engine/markup/markup_attr.h"
#include "forms/engine/markup/markup_out.h"
#include "forms/engine/text/attr/text_attr.h"

// Writes text and attributes with the keywords of a table. What that has no keyword for is left
// out.
class xqMarkupEngineOut : public xqMarkupOut {
public:
    explicit xqMarkupEngineOut(const xqMarkupAttr& table)
        : table_(table)
    {
    }

    // Only the outermost walk starts anew.
    void begin() override;
    void finish() override { walkDepth_ -= walkDepth_ > 0; }
    virtual const xqString& getResult(); // with all groups closed

    void insertText(const xqString& text) override;
    void applyAttr(const xqTextAttr& attr) override;
    void insertParagraph(char32_t mark = 0) override;
    void beginSpan() override;
    void endSpan() override;

protected:
    // Each is given what differs from the attributes in force.
    virtual xqString charFormat(const xqTextAttr& changes);
    virtual xqString fontFormat(const xqTextAttr& changes);
    virtual xqString fontName(const xqTextAttr& changes);
    virtual xqString colourRef(const xqGfxColour&) { return {}; }
    virtual xqString indentFormat(const xqTextAttr& changes);
    virtual xqString alignFormat(const xqTextAttr& changes);
    virtual xqString tabFormat(const xqTextAttr& changes);
    virtual xqString underlineFormat(const xqTextAttr& changes);
    virtual xqString extraParagraphFormat(const xqTextAttr&) { return {}; }

    virtual bool needsEscape(char32_t) const { return false; }
    // Also what readers that know no Unicode show instead: "\'" and two digits for each byte.
    virtual xqString charToMarkup(char32_t c) { return xqString().appendCodePoint(c); }
    virtual xqString preMarkup() { return {}; }
    virtual xqString postMarkup() { return {}; }
    virtual xqString midMarkup() { return {}; }
    virtual bool groupsTextRuns() const { return true; }

    // The keyword with the length in `scale` parts of a point.
    xqString formatMeasure(MarkupToken id, const xqMeasurement& length, std::int32_t scale) const;
    xqString escapeText(const xqString& text);
    bool isInOutermostWalk() const { return walkDepth_ <= 1; }

    const xqMarkupAttr& table_;
    xqString output_;
    xqTextAttr current_; // what the output so far says

private:
    xqMeasurement resolve(const xqTextAttr& changes, xqTextAttr::MeasureId id) const;
    const xqMeasurement& getFontSize(const xqTextAttr& changes) const;

    std::size_t groupDepth_ = 0;
    std::size_t walkDepth_ = 0;
};
