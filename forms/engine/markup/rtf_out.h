#pragma once

#include "forms/engine/markup/engine_out.h"

#include <memory>

class xqCharConverter;

// Writes RTF: `range.writeMarkup(writer)`, then `getResult`.
class xqMarkupRtfOut : public xqMarkupEngineOut {
public:
    // Without a table the shared one. With a list of the caller's, colours or fonts go by their
    // indexes in it, those that it lacks counting on, and get no table. With his fonts the result
    // is a fragment, no document.
    explicit xqMarkupRtfOut(const xqMarkupAttr* table = nullptr,
        const std::vector<xqGfxColour>* colours = nullptr,
        const std::vector<xqString>* fonts = nullptr);
    ~xqMarkupRtfOut() override;

    const xqString& getResult() override;

protected:
    xqString fontName(const xqTextAttr& changes) override;
    xqString colourRef(const xqGfxColour& colour) override;
    bool needsEscape(char32_t c) const override { return c < 31 || c > 126; }
    xqString charToMarkup(char32_t c) override;

private:
    void chooseCodePage();
    xqString formatColourTable() const;
    xqString formatFontTable();

    std::vector<xqString> fonts_;
    std::vector<xqGfxColour> colours_;
    const bool writesFontTable_;
    const bool writesColourTable_;
    std::string_view codePage_; // empty until a character needs one
    xqString locale_; // which it was chosen for
    std::unique_ptr<xqCharConverter> converter_;
    xqString result_;
};
