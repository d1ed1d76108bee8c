/*
 * Keeps what layout would otherwise build again and again: the style sheet, the shaper, answers
 * about locales, and scratch lines and bytes. The first three are made on demand and then kept.
 * Scratch lines and their contents go round in a loop: they are handed out together with their
 * ownership and emptied on their way back.
 */
#include "forms/engine/text/display/text_context.h"

#include "forms/engine/shaping/glue/control.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/styles/styles.h"

xqTextContext::xqTextContext() = default;
xqTextContext::~xqTextContext() = default;

xqStyleSheet& xqTextContext::getStyleSheet()
{
    if (!styleSheet_)
        styleSheet_ = new xqStyleSheet;
    return *styleSheet_;
}

void xqTextContext::setStyleSheet(xqStyleSheet* sheet)
{
    styleSheet_ = sheet;
}

OMRAWRS& xqTextContext::getWritingSystemResource()
{
    // The shaper is given the font cache, a member declared before it and so destroyed after it.
    if (!shaper_)
        shaper_ = EnsureShapingControl().createShaper(fontCache_);
    return *shaper_;
}

bool xqTextContext::LessNoCase::operator()(const xqString& a, const xqString& b) const
{
    return a.compareNoCase(b) < 0;
}

xqTextLocaleInfo xqTextContext::getLocaleInfo(const xqString& localeName)
{
    if (const auto known = locales_.find(localeName); known != locales_.end())
        return known->second;
    // A region that the engine doesn't know still writes its language.
    std::string_view name = localeName;
    xqLocaleId id(name);
    // Cuts the name at its last separator until a part is known: "sr_Latn_RS" is tried whole, then
    // as "sr_Latn", then as "sr".
    while (!id && name.find_last_of("_-") != name.npos) {
        name = name.substr(0, name.find_last_of("_-"));
        id = xqLocaleId(name);
    }
    // Stored under the full name asked for, even when no part of it was known, so the search runs
    // once per name, whatever its case.
    return locales_[localeName] = {id, IsRightToLeftLocale(id), IsCJKLocale(id), IsThaiLocale(id)};
}

xqTextDispLineData* xqTextContext::acquireLineContent()
{
    // The caller owns it until releaseLineContent(). A second request in the meantime gets a new
    // one.
    return lineContent_ ? lineContent_.release() : new xqTextDispLineData;
}

void xqTextContext::releaseLineContent(xqTextDispLineData* content)
{
    if (!content)
        return;
    content->clear();
    lineContent_.reset(content); // the paragraph's comes back after those of its trial lines
}

std::unique_ptr<xqTextDispLine> xqTextContext::allocateLine(
    xqTextFrame& frame, const xqTextLineParams& params)
{
    if (linePool_.empty())
        linePool_.push_back(std::make_unique<xqTextDispLine>());
    std::unique_ptr<xqTextDispLine> line = std::move(linePool_.back());
    linePool_.pop_back();
    line->initForFrame(frame, params);
    return line;
}

void xqTextContext::recycleLine(std::unique_ptr<xqTextDispLine> line)
{
    if (!line)
        return;
    line->reset();
    linePool_.push_back(std::move(line));
}

std::span<std::uint8_t> xqTextContext::reserveScratchBytes(std::size_t size)
{
    if (scratchBytes_.size() < size)
        scratchBytes_.resize(size);
    return {scratchBytes_.data(), size};
}
