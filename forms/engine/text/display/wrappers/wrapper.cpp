/*
 * Passes questions about a font down a chain of delegates and gives a neutral answer, such as 0,
 * an empty box or noFont, where the chain ends. As the calls are virtual, the first wrapper down
 * the chain with an override of its own decides. mapChars() differs: it loops here over mapChar()
 * and mapPair(), so overrides of those two shape its result. The chain is made of plain pointers,
 * so a delegate has to outlive the wrappers that use it.
 */
#include "forms/engine/text/display/wrappers/wrapper.h"

#include <algorithm>
#include <cstdio>

using Status = xqTextDispWrapper::Status;

bool xqTextDispWrapper::isObjectWrapper() const
{
    return delegate_ && delegate_->isObjectWrapper();
}

TpxFont xqTextDispWrapper::getEngineFont() const
{
    return delegate_ ? delegate_->getEngineFont() : nullptr;
}

// Without a delegate the caller gets the shared default wrapper, whose releaseInstance() does
// nothing, so both kinds of instance can be released in the same way.
xqTextDispWrapper* xqTextDispWrapper::createInstance(const TpxMatrix& size)
{
    return delegate_ ? delegate_->createInstance(size) : &GetDefaultDispWrapper();
}

float xqTextDispWrapper::getGlyphAdvance(TpxGlyphID glyph) const
{
    return delegate_ ? delegate_->getGlyphAdvance(glyph) : 0;
}

TpxBox xqTextDispWrapper::getGlyphBounds(TpxGlyphID glyph) const
{
    return delegate_ ? delegate_->getGlyphBounds(glyph) : TpxBox{};
}

// Without a delegate there are no lookups to run: the glyphs stay as they are, and the caller has
// no failure to handle.
Status xqTextDispWrapper::positionGlyphs(
    std::span<TpxRunGlyph> glyphs, const TpxLayoutRequest& request, TpxLayoutCallbacks& run)
{
    return delegate_ ? delegate_->positionGlyphs(glyphs, request, run) : Status::done;
}

Status xqTextDispWrapper::mapChar(char32_t character, TpxGlyphID& glyph) const
{
    return delegate_ ? delegate_->mapChar(character, glyph) : Status::unsupported;
}

// Goes on after a character that fails, and after the slots run out, so that one call looks at the
// whole text. An empty text is unsupported and leaves count as it was.
Status xqTextDispWrapper::mapChars(
    std::u32string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count) const
{
    if (text.empty())
        return Status::unsupported;
    Status status = Status::done;
    std::size_t mapped = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        TpxGlyphID glyph = 0;
        if (const Status own = mapChar(text[i], glyph); own != Status::done) {
            // At the first character this means that there is no mapping by character here at all,
            // so the caller hears it at once, with count unchanged. Further on it is noted like
            // other failures.
            if (i == 0 && own == Status::unsupported)
                return own;
            status = own;
            // A character without a glyph takes no slot: if the second of three fails, the third
            // goes to glyphs[1] and count becomes 2.
            continue;
        }
        // A pair that has a glyph of its own replaces the one just found and uses up the second
        // character. When mapPair() answers false, the glyph from mapChar() is written, so an
        // override must leave it alone then.
        if (i + 1 < text.size() && mapPair(text.substr(i, 2), glyph))
            ++i;
        if (mapped < glyphs.size())
            glyphs[mapped] = {glyph};
        else
            status = Status::outputTooSmall;
        // Counted even without room: five mapped characters and two slots give a count of 5, the
        // size needed.
        ++mapped;
    }
    count = mapped;
    return status;
}

Status xqTextDispWrapper::mapText(
    std::u16string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count) const
{
    return delegate_ ? delegate_->mapText(text, glyphs, count) : Status::noFont;
}

Status xqTextDispWrapper::mapTextUnscaled(
    std::u16string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count)
{
    return delegate_ ? delegate_->mapTextUnscaled(text, glyphs, count) : Status::noFont;
}

Status xqTextDispWrapper::getGlyphClasses(
    std::span<const TpxGlyphID> glyphs, std::span<TpxGlyphClassValue> classes) const
{
    return delegate_ ? delegate_->getGlyphClasses(glyphs, classes) : Status::noFont;
}

bool xqTextDispWrapper::getFamilyName(std::span<char> buffer) const
{
    return delegate_ ? delegate_->getFamilyName(buffer) : writeAddress(buffer);
}

bool xqTextDispWrapper::getFontName(std::span<char> buffer) const
{
    return delegate_ ? delegate_->getFontName(buffer) : writeAddress(buffer);
}

bool xqTextDispWrapper::getFullName(std::span<char> buffer) const
{
    return delegate_ ? delegate_->getFullName(buffer) : writeAddress(buffer);
}

bool xqTextDispWrapper::getStyleName(std::span<char> buffer) const
{
    return delegate_ ? delegate_->getStyleName(buffer) : writeAddress(buffer);
}

std::int32_t xqTextDispWrapper::getWritingScript() const
{
    return delegate_ ? delegate_->getWritingScript() : tpxNone;
}

std::int32_t xqTextDispWrapper::getFontTechnology() const
{
    return delegate_ ? delegate_->getFontTechnology() : tpxNone;
}

std::size_t xqTextDispWrapper::getCodePageCount() const
{
    return delegate_ ? delegate_->getCodePageCount() : 0;
}

std::int32_t xqTextDispWrapper::getCodePage(std::size_t index) const
{
    return delegate_ ? delegate_->getCodePage(index) : tpxNone;
}

TpxGlyphID xqTextDispWrapper::getNotdefGlyph() const
{
    return delegate_ ? delegate_->getNotdefGlyph() : 0;
}

bool xqTextDispWrapper::hasFeature(
    OpenTypeTag feature, OpenTypeTag script, OpenTypeTag language) const
{
    return delegate_ && delegate_->hasFeature(feature, script, language);
}

Status xqTextDispWrapper::getFeatures(OpenTypeTag feature, std::span<OpenTypeTag> list,
    std::size_t& count, OpenTypeTag script, OpenTypeTag language) const
{
    return delegate_ ? delegate_->getFeatures(feature, list, count, script, language)
                     : Status::noFont;
}

TpxHorizontalMetrics xqTextDispWrapper::getHorizontalMetrics() const
{
    return delegate_ ? delegate_->getHorizontalMetrics() : TpxHorizontalMetrics{};
}

TpxRef<TpxTranslator> xqTextDispWrapper::createTranslator(TpxEncoding encoding) const
{
    return delegate_ ? delegate_->createTranslator(encoding) : TpxRef<TpxTranslator>();
}

std::uint32_t xqTextDispWrapper::getGlyphCount() const
{
    return delegate_ ? delegate_->getGlyphCount() : 0;
}

// The buffer needs one place more than the name has characters, for the NUL: three characters fit
// 4 bytes but not 3. A buffer of no bytes is refused even for an empty name.
bool xqTextDispWrapper::writeName(std::string_view name, std::span<char> buffer)
{
    if (name.size() >= buffer.size())
        return false;
    *std::ranges::copy(name, buffer.begin()).out = 0;
    return true;
}

// No font has such a name, and no two wrappers the same.
bool xqTextDispWrapper::writeAddress(std::span<char> buffer) const
{
    // Three characters in front, at most 16 digits for a 64-bit number and two characters behind
    // make 21, so there is room for the NUL as well.
    char name[32];
    std::snprintf(name, sizeof name, " \\\\%lx//", reinterpret_cast<unsigned long>(this));
    return writeName(name, buffer);
}

// Each UTF-16 unit becomes the glyph of the same number, so a character made of two surrogates
// gives two glyphs. count is set before the check, so a caller with too few slots learns how many
// it needs; no glyph is written then.
Status xqTextDispDefaultWrapper::mapText(
    std::u16string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count) const
{
    count = text.size();
    if (count > glyphs.size())
        return Status::outputTooSmall;
    std::ranges::transform(text, glyphs.begin(), [](char16_t unit) { return TpxRunGlyph{unit}; });
    return Status::done;
}

Status xqTextDispDefaultWrapper::mapTextUnscaled(
    std::u16string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count)
{
    return mapText(text, glyphs, count);
}

Status xqTextDispDefaultWrapper::getGlyphClasses(
    std::span<const TpxGlyphID>, std::span<TpxGlyphClassValue> classes) const
{
    std::ranges::fill(classes, TpxGlyphClassValue::none);
    return Status::done;
}

bool xqTextDispDefaultWrapper::getFamilyName(std::span<char> buffer) const
{
    writeName("\\\\ Unknown //", buffer);
    return true;
}

Status xqTextDispDefaultWrapper::getFeatures(
    OpenTypeTag, std::span<OpenTypeTag>, std::size_t& count, OpenTypeTag, OpenTypeTag) const
{
    count = 0;
    return Status::done;
}

// Built at the first call and kept until the program ends. All callers get the same object, so its
// address can be compared to find out whether a font is missing.
xqTextDispDefaultWrapper& GetDefaultDispWrapper()
{
    static xqTextDispDefaultWrapper wrapper;
    return wrapper;
}
