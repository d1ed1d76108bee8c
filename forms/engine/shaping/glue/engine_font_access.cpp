/*
 * Answers font questions by turning opaque handles back into the objects behind them: fonts and
 * font instances are display wrappers, while lists, list items, cmaps and encodings are objects of
 * the host's font engine. Measurements, names and features are read from the wrapper, and a null
 * font falls back to the default one. Characters reach glyphs through one shared helper that fills
 * a temporary run and copies out what fits. The two standard cmaps and the layout context are made
 * on first use and kept for the life of the object.
 */
#include "forms/engine/shaping/glue/engine_font_access.h"

#include "forms/engine/fonts/font_service.h"
#include "forms/engine/shaping/fonts/containers/hybrid_vector.h"
#include "forms/engine/shaping/glue/control.h"
#include "forms/engine/shaping/unicode/translators.h"
#include "pellumo/api/framework_error.h"
#include "pellumo/api/glyph_paths.h"

namespace shaping {

namespace {

using Status = xqTextDispWrapper::Status;
using GlyphRun = WRHybridVector<TpxRunGlyph, 16>;

constexpr int utf16CodePage = 1200, ansiCodePage = 1252;

// What stands behind one of our handles.
template <class Pointer> Pointer behind(const void* handle)
{
    return static_cast<Pointer>(const_cast<void*>(handle));
}

// A run may have no font.
xqTextDispWrapper& wrapperOf(const void* fontOrInstance)
{
    return fontOrInstance ? *behind<xqTextDispWrapper*>(fontOrInstance) : GetDefaultDispWrapper();
}

// Accepts null, so the release methods can hand on whatever handle they get.
void release(TpxObject object)
{
    if (object)
        Tpx().base.Release(object);
}

// Running out of room becomes notDone here, while convertText below reports its own lack of room
// as outputTooSmall. Only unsupported becomes noSuchData, and mapChars32 relies on that to know
// when to try another way.
Result resultOf(Status status)
{
    switch (status) {
    case Status::done:
        return Result::success;
    case Status::outputTooSmall:
        return Result::notDone;
    case Status::noFont:
        return Result::noFont;
    case Status::noGlyph:
        return Result::noGlyph;
    case Status::unsupported:
        return Result::noSuchData;
    }
    return Result::failure;
}

// The getter is passed as a member pointer, so the four name methods share one buffer and one
// rule: a getter that returns false yields an empty string.
std::string readName(FontID font, bool (xqTextDispWrapper::*getName)(std::span<char>) const)
{
    char buffer[256] = "";
    return (wrapperOf(font).*getName)(std::span(buffer)) ? buffer : "";
}

// `map` fills a run, and leaves the number of its glyphs.
template <class Map> Result mapInto(std::span<GlyphID> glyphs, int& count, Map map)
{
    GlyphRun run(std::ssize(glyphs));
    std::size_t mapped = 0;
    const Status status = map(run, mapped);
    // The number mapped can exceed the room, so only the part that fits is copied. The full number
    // still goes out in `count`: two glyphs for a span of one give a count of 2 along with
    // notDone, and a caller must look at the result before it reads that many glyphs.
    std::ranges::transform(
        run.first(std::min(mapped, run.size())), glyphs.begin(), &TpxRunGlyph::glyph);
    count = static_cast<int>(mapped);
    return resultOf(status);
}

// Maps bytes in the encoding's own form through a temporary instance of the font. The try block
// spans the whole body, so an error thrown by the host at any step ends as noGlyph and doesn't
// reach the shaping code.
Status mapFontCodes(
    TpxFont font, TpxEncoding encoding, std::string_view bytes, GlyphRun& run, std::size_t& count)
try {
    const TpxMatrix matrix;
    if (!font || !encoding)
        return Status::noFont;
    // Adopting the new instance releases it on each way out, also when one of the next calls
    // throws.
    const auto instance = AdoptTpx(
        Tpx().instance.NewFontInstance(font, &matrix, TpxDirection::horizontal, encoding));
    // The number is asked for first, because GetGlyphIDs gets no size for the run and must not be
    // called when the run is too short. `count` is set even then, so the caller learns the size
    // needed.
    count = Tpx().instance.GetNumGlyphIDs(instance, bytes.data(), bytes.size());
    if (count > run.size())
        return Status::outputTooSmall;
    Tpx().instance.GetGlyphIDs(instance, bytes.data(), bytes.size(), run.data());
    return Status::done;
} catch (const NEF_T_NMT::CNEFError&) {
    return Status::noGlyph;
}

}

FontInstance OMRAFontAccess::createFontInstance(FontID font, PointSize size, CMap)
{
    // The size becomes the scale of the matrix, x across and y down, with the other members left
    // at their defaults. The instance is itself a wrapper, which is why the instance methods below
    // can use wrapperOf on it. Each one is to be given back through releaseFontInstance.
    return reinterpret_cast<FontInstance>(
        wrapperOf(font).createInstance({.a = size.x, .d = size.y}));
}

void OMRAFontAccess::releaseFontInstance(FontInstance instance)
{
    wrapperOf(instance).releaseInstance();
}

float OMRAFontAccess::getGlyphAdvance(FontInstance instance, GlyphID glyph)
{
    return wrapperOf(instance).getGlyphAdvance(glyph);
}

GlyphBox OMRAFontAccess::getGlyphBounds(FontInstance instance, GlyphID glyph)
{
    const TpxBox box = wrapperOf(instance).getGlyphBounds(glyph);
    return {box.x0, box.y0, box.x1, box.y1};
}

FontMetrics OMRAFontAccess::getFontMetrics(FontID font)
{
    const auto [ascender, descender, lineGap] = wrapperOf(font).getHorizontalMetrics();
    return {
        static_cast<float>(ascender), static_cast<float>(descender), static_cast<float>(lineGap)};
}

GlyphID OMRAFontAccess::getFontMissingGlyph(FontID font)
{
    return wrapperOf(font).getNotdefGlyph();
}

std::string OMRAFontAccess::getFontName(FontID font)
{
    return readName(font, &xqTextDispWrapper::getFamilyName);
}

std::string OMRAFontAccess::getFontKeyName(FontID font)
{
    return readName(font, &xqTextDispWrapper::getFontName);
}

std::string OMRAFontAccess::getFontFullName(FontID font)
{
    return readName(font, &xqTextDispWrapper::getFullName);
}

std::string OMRAFontAccess::getFontStyleName(FontID font)
{
    return readName(font, &xqTextDispWrapper::getStyleName);
}

std::string OMRAFontAccess::getFontNameAnsi(FontID font)
{
    constexpr int utf8CodePage = 65001;
    // The name comes as UTF-8 and goes through UTF-16 to code page 1252, as the two translators
    // meet only in UTF-16.
    const std::u16string name
        = WRGetToUnicodeTranslator().toUTF16(getFontName(font), 0, utf8CodePage);
    return WRGetFromUnicodeTranslator().fromUTF16(name, 0, ansiCodePage);
}

std::optional<ScriptCode> OMRAFontAccess::getFontNameCode(FontID font)
{
    // A null font is caught here, since wrapperOf would answer with the script of the default
    // wrapper.
    const std::int32_t script = font ? wrapperOf(font).getWritingScript() : tpxNone;
    return script == tpxNone ? std::nullopt : std::optional(ScriptCode(script));
}

// Here and below, the font engine's "none" becomes 0.
ScriptCode OMRAFontAccess::getFontScriptCode(FontID font)
{
    return ScriptCode(static_cast<std::int16_t>(wrapperOf(font).getWritingScript()));
}

int OMRAFontAccess::getFontTechnology(FontID font)
{
    return static_cast<std::int16_t>(wrapperOf(font).getFontTechnology());
}

int OMRAFontAccess::getFontCodePageCount(FontID font)
{
    return static_cast<int>(wrapperOf(font).getCodePageCount());
}

int OMRAFontAccess::getFontCodePage(FontID font, int index)
{
    return wrapperOf(font).getCodePage(index);
}

std::uint32_t OMRAFontAccess::getFontGlyphCount(FontID font)
{
    return wrapperOf(font).getGlyphCount();
}

// Hands the outline to the callback step by step in fractions of the em. False means there is no
// engine font behind the wrapper; a glyph without any steps still gives true, with no calls.
bool OMRAFontAccess::getGlyphOutline(FontID font, GlyphID glyph, const OutlineCallback& callback)
{
    constexpr float em = 2048;
    const auto* paths
        = static_cast<const TpxGlyphPathInterface*>(FindHostInterface(TpxGlyphPathInterface::name));
    if (!paths)
        throw ZUDException("couldn't construct shared bezier path interface");
    const TpxFont engineFont = wrapperOf(font).getEngineFont();
    if (!engineFont)
        return false;
    const TpxMatrix matrix{.a = em, .d = em};
    // The first call has no buffer and only gives the number of steps; the second fills a vector
    // of just that size. Both must use the same font, glyph and matrix, or the number wouldn't
    // fit.
    std::vector<TpxPathStep> steps(paths->GetGlyphPath(engineFont, glyph, &matrix, nullptr, 0));
    paths->GetGlyphPath(engineFont, glyph, &matrix, steps.data(), steps.size());
    for (const TpxPathStep& step : steps) {
        Offset points[3];
        // The matrix has enlarged the outline to 2048 units an em, and the division takes that
        // back: an x of 1024 arrives as 0.5.
        std::ranges::transform(step.points, points, [](TpxLayoutPoint point) {
            return Offset{point.x / em, point.y / em};
        });
        // A curve passes all three points, a move or a line only the first. Steps of other kinds
        // are passed over, so a callback can't count on being told that a contour closes.
        if (step.what == TpxPathStep::curveTo)
            callback(OutlineStep::curveTo, points);
        else if (step.what == TpxPathStep::moveTo || step.what == TpxPathStep::lineTo)
            callback(step.what == TpxPathStep::moveTo ? OutlineStep::moveTo : OutlineStep::lineTo,
                {points, 1});
    }
    return true;
}

// Compares addresses: the question is whether this object works on the control's very own table,
// not on one with equal contents.
bool OMRAFontAccess::isOfControl() const
{
    return &fontTable_ == &control_.getFontTable();
}

// The list is the host's font set, and its items are the host's fonts. Both are only lent.
FontList OMRAFontAccess::getFontList()
{
    return HasFontEngine() ? reinterpret_cast<FontList>(Tpx().fontSet.GetDefaultFontSet())
                           : nullptr;
}

void OMRAFontAccess::releaseFontList(FontList) { }

int OMRAFontAccess::getItemCount(FontList list)
{
    return static_cast<int>(Tpx().fontSet.GetNumFonts(behind<TpxFontSet>(list)));
}

FontListItem OMRAFontAccess::getItem(FontList list, int index)
{
    return reinterpret_cast<FontListItem>(
        Tpx().fontSet.GetNthFont(behind<TpxFontSet>(list), index));
}

void OMRAFontAccess::releaseItem(FontListItem) { }

// Gives 0 or 1, as an item stands for at most one font. An access with a table of its own answers
// 1 without knowing whether the control has a service, so getFontForItem may still return null
// afterwards.
int OMRAFontAccess::countItemFonts(FontListItem item)
{
    return item && (!isOfControl() || fontTable_.getFontService());
}

FontID OMRAFontAccess::getFontForItem(FontListItem item, int index)
{
    xqFontItem* font = nullptr;
    if (!isOfControl()) {
        // The control's access finds the font, but its id is a wrapper in the control's table. The
        // font item is taken out of that wrapper and wrapped again at the end in this object's
        // table, so one font has a different id in each table.
        if (const FontID shared = control_.getFontAccess()->getFontForItem(item, index))
            font = static_cast<xqTextDispFontWrapper&>(wrapperOf(shared)).getFont();
    } else if (xqFontService* service = fontTable_.getFontService()) {
        // The service is asked by family name, weight and slant, not by the host's font itself. A
        // weight of 700 or more counts as bold, so 600 is requested as regular.
        const TpxFont listed = behind<TpxFont>(item);
        const xqFontInfo request(GetEngineFamilyName(listed),
            Tpx().fontDict.GetWeight(listed) >= 700, Tpx().fontDict.GetStyle(listed) & tpxItalic);
        font = service->resolveFont(request, nullptr, xqString::getEmpty());
        // Shaping asks for any character, whatever encoding the service prefers.
        if (xqFontItem* inUnicode = font ? font->getFallbackItem() : nullptr)
            font = inUnicode;
    }
    return font ? FontIDOf(&fontTable_.getWrapper(font)) : nullptr;
}

Result OMRAFontAccess::mapChars16(
    FontID font, std::string_view bytes, CMap cmap, std::span<GlyphID> glyphs, int& count)
{
    return mapInto(glyphs, count, [&](GlyphRun& run, std::size_t& mapped) {
        // Any cmap but the Unicode one is used as the encoding of a font instance, and a null cmap
        // then ends as noFont. Without a font engine getCMap gives null as well, so a null cmap is
        // taken as Unicode there.
        if (cmap != getCMap(unicodeCMapID))
            return mapFontCodes(
                wrapperOf(font).getEngineFont(), behind<TpxEncoding>(cmap), bytes, run, mapped);
        const std::u16string text = Decode<char16_t>(0, utf16CodePage, bytes).output;
        return wrapperOf(font).mapTextUnscaled(text, run, mapped);
    });
}

Result OMRAFontAccess::mapChars32(
    FontID font, std::u32string_view text, CMap, std::span<GlyphID> glyphs, int& count)
{
    const Result result = mapInto(glyphs, count, [&](GlyphRun& run, std::size_t& mapped) {
        return wrapperOf(font).mapChars(text, run, mapped);
    });
    // Only a wrapper that doesn't support mapping whole characters gets the second try, in which
    // the text is written as UTF-16 bytes and goes through mapChars16. Other failures, such as a
    // missing glyph, are final. The second call sets `count` anew.
    if (result != Result::noSuchData)
        return result;
    return mapChars16(
        font, Encode(0, utf16CodePage, text).output, getCMap(unicodeCMapID), glyphs, count);
}

Result OMRAFontAccess::applyLayout(FontInstance instance, StrikeBuffer& strikes, int first,
    int& count, const LayoutRequest& request)
{
    // The cast tells a sized instance from the wrapper of a plain font, whose handle looks the
    // same. A plain font or a null handle gives null and so ends as failure.
    const auto* sized
        = dynamic_cast<const xqTextDispInstWrapper*>(behind<xqTextDispWrapper*>(instance));
    const TpxFont font = sized ? sized->getEngineFont() : nullptr;
    if (!font)
        return Result::failure;
    // Made at the first layout and reused by the later ones.
    if (!layoutContext_)
        layoutContext_.emplace(Tpx().layout);
    return layoutContext_->applyLayout(font, strikes, first, count, request);
}

Result OMRAFontAccess::getGlyphClasses(
    FontID font, std::span<const GlyphID> glyphs, std::span<TpxGlyphClassValue> classes)
{
    // An object's two glyphs are none of the font around it, which would answer for them.
    if (wrapperOf(font).isObjectWrapper())
        return Result::noSuchData;
    return resultOf(wrapperOf(font).getGlyphClasses(glyphs, classes));
}

bool OMRAFontAccess::hasFeature(FontID font, Tag feature, Tag script, Tag language)
{
    return wrapperOf(font).hasFeature(feature, script, language);
}

std::vector<Tag> OMRAFontAccess::getFeatureTags(FontID font, Tag script, Tag language)
{
    std::size_t count = 0;
    // Asked with no room, this call serves only to learn the number, so its status is ignored. The
    // second call must report done, or the half-filled list is dropped and the caller gets none.
    wrapperOf(font).getFeatures(0, {}, count, script, language);
    std::vector<Tag> tags(count);
    if (wrapperOf(font).getFeatures(0, tags, count, script, language) != Status::done)
        tags.clear();
    return tags;
}

// Cmaps and encodings are both encodings of the host.
CMap OMRAFontAccess::getCMap(int id)
{
    if (id != unicodeCMapID && id != singleByteCMapID)
        return nullptr;
    // A reference to the member, so the cmap made below stays there for the next call. If there
    // was no font engine yet, the member remains empty and a later call tries again.
    TpxRef<TpxEncoding>& cmap = id == unicodeCMapID ? unicodeCMap_ : singleByteCMap_;
    if (!cmap && HasFontEngine())
        cmap = AdoptTpx(Tpx().encoding.NewFromCMapNumber(id));
    return reinterpret_cast<CMap>(cmap.get());
}

CMap OMRAFontAccess::getCMapForEncoding(FontID font, Encoding encoding)
{
    // The translator is made only to see whether the font can be used with this encoding.
    if (!encoding || !wrapperOf(font).createTranslator(behind<TpxEncoding>(encoding)))
        return nullptr;
    // The cmap is the same object as the encoding, so it needs a reference of its own: the caller
    // releases the two separately, in either order.
    Tpx().base.AddRef(behind<TpxEncoding>(encoding));
    return reinterpret_cast<CMap>(encoding);
}

void OMRAFontAccess::releaseCMap(CMap cmap)
{
    // The two standard cmaps belong to this object, and getCMap lends them without adding a
    // reference. Releasing one here would take away the reference that the member still holds.
    if (const auto encoding = behind<TpxEncoding>(cmap);
        encoding != unicodeCMap_ && encoding != singleByteCMap_)
        release(encoding);
}

Encoding OMRAFontAccess::getDefaultEncoding()
{
    return getEncoding(ansiCodePage);
}

Encoding OMRAFontAccess::getEncoding(int codePage)
{
    return HasFontEngine() ? reinterpret_cast<Encoding>(Tpx().encoding.NewFromCodePage(codePage))
                           : nullptr;
}

void OMRAFontAccess::releaseEncoding(Encoding encoding)
{
    release(behind<TpxEncoding>(encoding));
}

std::uint32_t OMRAFontAccess::mapCodes(CMap cmap, std::uint32_t code)
{
    // The code is written with its high byte first, and a code up to 0xFF drops that byte: 0xE4 is
    // passed as the single byte E4, but 0x93FA as 93 FA.
    const char bytes[] = {static_cast<char>(code >> 8), static_cast<char>(code)};
    // Room for one UTF-16 unit only. Whatever doesn't convert with success, like a code above
    // 0xFFFF, gives 0.
    char unit[2];
    std::size_t read = 0, written = 0;
    if (code > 0xFFFF
        || convertText(cmap, std::string_view(bytes, 2).substr(code <= 0xFF), read,
               getCMap(unicodeCMapID), unit, written)
            != Result::success)
        return 0;
    // The unit has its low byte first. The casts to unsigned keep a byte such as E4 from being
    // extended with its sign.
    return static_cast<std::uint8_t>(unit[0]) | static_cast<std::uint8_t>(unit[1]) << 8;
}

Result OMRAFontAccess::convertText(CMap from, std::string_view text, std::size_t& read, CMap to,
    std::span<char> output, std::size_t& written)
{
    read = written = 0;
    if (!from || !to)
        return Result::notDone;
    // Both numbers go in as the sizes of the buffers and come back as what was really used, so
    // they must be set before the call.
    read = text.size();
    written = output.size();
    const TpxConversion outcome = Tpx().translator.ConvertText(behind<TpxEncoding>(from),
        text.data(), &read, behind<TpxEncoding>(to), output.data(), &written);
    return outcome == TpxConversion::done  ? Result::success
        : outcome == TpxConversion::noRoom ? Result::outputTooSmall
                                           : Result::notDone;
}

}
