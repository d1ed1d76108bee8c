/*
 * Joins an open font to the encoding in which its text reaches the font engine. The constructor
 * reads names, then metrics, then settles the encoding and opens one engine instance for each
 * writing direction at an em of 1000. Later calls draw on that state: they hand out shared
 * instances at a size, find a Unicode fallback through the service, and record the glyphs used
 * when the font is embedded as a subset. Keys, tags, translator and fallback are made on first
 * demand.
 */
#include "forms/engine/fonts/font_item.h"

#include "forms/engine/fonts/font_errors.h"
#include "forms/engine/fonts/font_service.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

// The nudge takes the sign of the value and so points away from zero: -0.25 becomes -250.000001,
// which is cut to -250 and returned as -0.25.
double truncateToThousandths(double value)
{
    // 0.729 is a little less than that in binary, and must not become 0.728.
    return std::trunc(value * 1000 + std::copysign(1e-6, value)) / 1000;
}

bool hasSubtable(TpxFont font, int platform, int encoding)
{
    const TpxFontDictInterface& fontDict = Tpx().fontDict;
    // Fonts of another technology answer false, whatever tables they hold.
    if (fontDict.GetFontTechnology(font) != TpxTechnology::trueType)
        return false;
    for (std::size_t i = 0, count = fontDict.GetNumAvailablecmaps(font); i < count; ++i)
        if (const TpxcmapInfo cmap = fontDict.GetNthAvailablecmap(font, i);
            cmap.platform == platform && cmap.encoding == encoding)
            return true;
    return false;
}

TpxRef<TpxEncoding> newUTF16Encoding()
{
    return AdoptTpx(Tpx().encoding.NewFromPreDefEncoding(TpxPredefinedEncoding::utf16));
}

}

xqFontItem::xqFontItem(const xqFontInfo& request, xqFontService* service, TpxFont font,
    FontEncodingId encodingId, EmbedMode embedMode, bool checkGlyphWidths, bool keepRequestedNames)
    : xqFontInfo(font)
    , self_(std::make_shared<xqFontItem*>(this))
    , service_(service)
    , font_(TpxRef<TpxFont>::share(font))
    , engineFontName_(getFontName())
    , checkGlyphWidths_(checkGlyphWidths)
    , keepRequestedNames_(keepRequestedNames)
    , embedMode_(embedMode)
{
    // Without a font the construction ends here, before any call that needs an engine handle.
    if (!font)
        return;
    // The requested names replace those the base class has just read from the font. The engine
    // name follows only when the request has a font name; otherwise the font's own stays.
    if (keepRequestedNames) {
        setTypeface(request.getTypeface(), request.getTypefaceKey());
        setStyle(request.isBold(), request.isItalic());
        if (!request.getFontName().isEmpty())
            setFontName(engineFontName_ = request.getFontName());
    }
    // This is null for an encoding without a row, such as utf8. Metrics and permissions are read
    // all the same, but no engine instance is opened for either direction.
    encoding_ = FindFontEncodingById(encodingId);
    WithFontEngine([&] {
        notdefGlyph_ = Tpx().fontDict.GetNotdefGlyphID(font);
        readMetrics();
        if (encoding_) {
            const TpxRef encoding = setUpEncoding();
            horizontalPart_.open(font, encoding, TpxDirection::horizontal);
            verticalPart_.open(font, encoding, TpxDirection::vertical);
        }
        permissions_ = Tpx().fontDict.GetPermissions(font);
    });
    nativeEncodingId_ = GetFontNativeEncodingId(font);
}

// Font instances can outlive the item. Clearing the shared cell makes their getFontInfo() answer
// null instead of a dangling pointer.
xqFontItem::~xqFontItem()
{
    *self_ = nullptr;
}

void xqFontItem::readMetrics()
{
    const TpxHorizontalMetrics metrics = Tpx().fontDict.GetHorizontalMetrics(font_);
    setMetrics(-metrics.ascender, metrics.descender, metrics.lineGap);
    // Raises the ascent until it and the descent fill one em: 0.7 and 0.2 become 0.8 and 0.2,
    // while 0.9 and 0.25 stay. It must follow setMetrics, which sets both values; fontAscent_
    // keeps the font's own 0.7.
    ascent_ = std::max(ascent_, 1 - descent_);
    defaultLineGap_ = 0.2;
    lineHeight_ = 1.2;
}

// Only the font's own ascent and the line gap are cut to thousandths; ascent_ and descent_ keep
// their full precision.
void xqFontItem::setMetrics(double ascent, double descent, double lineGap)
{
    ascent_ = ascent;
    fontAscent_ = truncateToThousandths(ascent);
    descent_ = descent;
    lineGap_ = truncateToThousandths(lineGap);
}

// The encoding in which the font engine gets the item's text.
TpxRef<TpxEncoding> xqFontItem::setUpEncoding()
{
    TpxRef encoding = NewTpxEncodingForFontEncoding(*encoding_);
    if (!service_)
        return encoding;
    // This case returns first, so a CJK item of a service that writes PDF never reaches the choice
    // for editable text below.
    if (service_->hasFlag(xqFontService::writesPDF) && isCJK())
        return setUpCMap(std::move(encoding));
    // A symbol-like encoding is taken from the font's own subtable if it has one, (3, 0) before
    // (1, 0). With neither, the row's encoding stands.
    if (service_->hasFlag(xqFontService::editable) && encoding_->id == FontEncodingId::fontSpecific)
        for (const int platform : {3, 1})
            if (hasSubtable(font_, platform, 0))
                return AdoptTpx(Tpx().encoding.NewFromcmap(platform, 0, -1, -1));
    return encoding;
}

TpxRef<TpxEncoding> xqFontItem::setUpCMap(TpxRef<TpxEncoding> encoding)
{
    const TpxRef cmap = AdoptTpx(encoding_->collection.isEmpty()
            ? nullptr
            : Tpx().fontSet.FindCMap(service_->getFontEngine(), encoding_->cmapName.c_str()));
    // When the CMap is found, the engine gets UTF-16 text and the CMap's encoding and translator
    // are kept beside it. When the collection is empty or the CMap isn't found, the row's encoding
    // is returned unchanged.
    if (cmap) {
        cmapEncoding_ = AdoptTpx(Tpx().encoding.NewFromTpxCMap(cmap));
        cmapTranslator_ = AdoptTpx(Tpx().translator.NewTranslator(cmapEncoding_, nullptr));
        encoding = newUTF16Encoding();
    }
    const TpxFontDictInterface& fontDict = Tpx().fontDict;
    // The code page is asked of the encoding as it is now, after any switch to UTF-16, and not of
    // the table row.
    const std::int32_t codePage = encoding ? Tpx().encoding.GetCodePage(encoding) : 0;
    usesProportionalWidths_ = (codePage == 936 || codePage == 950)
        && fontDict.GetFontTechnology(font_) == TpxTechnology::cid && fontDict.IsCFF(font_)
        && fontDict.HasFeature(font_, "pwid"_tag, anyScriptOrLanguage, "dflt"_tag);
    return encoding;
}

// At an em of 1000 the engine's widths come in thousandths. The default width is the first one
// that isn't 0, in ems: glyph widths of 0, 0 and 500 give 0.5. It stays 0 when no instance is made
// or no glyph has a width.
void xqFontItem::DirectionPart::open(TpxFont font, TpxEncoding encoding, TpxDirection direction)
{
    constexpr TpxMatrix em{1000, 0, 0, 1000, 0, 0};
    instance = AdoptTpx(Tpx().instance.NewFontInstance(font, &em, direction, encoding));
    const std::uint32_t count = instance ? Tpx().fontDict.GetNumGlyphs(font) : 0;
    for (TpxGlyphID glyph = 0; glyph < count && defaultWidth == 0; ++glyph)
        defaultWidth = Tpx().instance.GetWidth(instance, glyph) / 1000.;
}

const xqString& xqFontItem::getUniqueKey()
{
    // The encoding's name at the end keeps apart two items that open the same typeface and style
    // in different encodings.
    if (uniqueKey_.isEmpty())
        uniqueKey_ = ConcatStrings(getStyleKey(), "_").append(getEncodingName());
    return uniqueKey_;
}

const xqString& xqFontItem::getResourceTag()
{
    // Tags are assigned for the font table as a whole and not for one item, so the field is read
    // again after the call.
    if (resourceTag_.isEmpty() && service_)
        service_->getFontTable().assignResourceTags();
    return resourceTag_;
}

bool xqFontItem::isOpenType() const
{
    if (!font_)
        return false;
    const TpxFontType type = WithFontEngine([&] { return Tpx().fontDict.GetFontType(font_); });
    // The range test relies on the OpenType values standing next to each other in TpxFontType.
    return type >= TpxFontType::openTypeTrueType && type <= TpxFontType::openTypeCID;
}

bool xqFontItem::hasWindowsUnicodeCmap() const
{
    return font_ && WithFontEngine([&] { return hasSubtable(font_, 3, 1); });
}

const xqCharConverter* xqFontItem::getConverter() const
{
    // With a CMap translator the engine is given UTF-16, so the converter has to be that of UTF-16
    // and not the one of the item's own row.
    const xqFontEncoding* row
        = cmapTranslator_ ? FindFontEncodingById(FontEncodingId::utf16) : encoding_;
    return row ? row->converter : nullptr;
}

// The result is lent, as the item keeps the reference. It is null for an item without a font.
TpxTranslator xqFontItem::getUnicodeTranslator()
{
    if (!unicodeTranslator_ && font_)
        unicodeTranslator_ = AdoptTpx(WithFontEngine(
            [&] { return Tpx().translator.NewTranslator(newUTF16Encoding(), font_); }));
    return unicodeTranslator_;
}

// An item already in UTF-16 is its own fallback. A null result isn't remembered, so the search
// runs again at the next call.
xqFontItem* xqFontItem::getFallbackItem()
{
    if (fallbackItem_)
        return fallbackItem_;
    if (getEncodingId() == FontEncodingId::utf16)
        return this;
    const xqFontEncoding* utf16 = FindFontEncodingById(FontEncodingId::utf16);
    if (!service_ || !service_->findScriptEntry(utf16) || checkGlyphWidths_)
        return nullptr;
    // A program that came with the document may be a subset. Open in Unicode, it would take the
    // place of the installed font of its name, which has the letters of all texts.
    if (Tpx().fontDict.WasEmbedded(font_))
        if (const TpxRef installed = service_->findHostFontByName(*this, false))
            fallbackItem_
                = service_->itemFromHostFont(*this, installed, utf16, keepRequestedNames_);
    // This also serves when an installed font was found but no item came of it.
    if (!fallbackItem_)
        fallbackItem_ = service_->itemFromHostFont(*this, font_, utf16, keepRequestedNames_);
    return fallbackItem_;
}

xqFontInstance xqFontItem::getFontInstance(const xqMeasurement& size, bool horizontal)
{
    return getScaledFontInstance(size, horizontal, 1, 1);
}

xqFontInstance xqFontItem::getScaledFontInstance(
    const xqMeasurement& size, bool horizontal, double horizontalScale, double verticalScale)
{
    // Narrowing to float lets scales that differ only beyond float precision share one instance.
    // The bit patterns then serve as exact keys.
    const auto bits
        = [](double scale) { return std::bit_cast<std::uint32_t>(static_cast<float>(scale)); };
    // The reference is to the map's own slot, so the assignment below stores the new instance.
    // Sizes are keyed in points, so 1 inch and 72 points meet in one entry, and direction is left
    // out of the key because each direction has its own map.
    xqFontInstance& instance = getPart(horizontal)
                                   .instances[{size.getValueIn(MeasureUnit::point),
                                       bits(horizontalScale), bits(verticalScale)}];
    if (!instance)
        instance = new xqFontInstanceImpl(*this, size, horizontal, horizontalScale, verticalScale);
    return instance;
}

void xqFontItem::recomputeEmbedMode()
{
    // When the service comes to no decision, the present mode stays.
    if (service_ && font_)
        embedMode_ = service_->decideEmbedding(font_, *this).value_or(embedMode_);
}

bool xqFontItem::markGlyphUsed(TpxGlyphID glyph, char32_t character, bool lookUp)
{
    // Control characters from 1 to 31 are turned away before anything is marked. A character of 0
    // passes, and stands for a glyph that is given without its character.
    if (character >= 1 && character < U' ')
        return false;
    isUsed_ = true;
    bool hasGlyph = true;
    if (lookUp && character != 0) {
        const std::optional<TpxGlyphID> found = getGlyphID(character);
        hasGlyph = found.has_value();
        // The looked-up glyph replaces the one passed in. For a missing character the notdef glyph
        // is recorded as used, although the result is false.
        glyph = found.value_or(notdefGlyph_);
    }
    if (embedMode_ != EmbedMode::subset)
        return hasGlyph;
    // The entries are ordered by glyph and then character, so this finds the glyph's first entry
    // under any character. After (36, 'A'), a call with (36, 0) adds nothing, while (36, 'B') adds
    // a second entry. The service hears of new entries only.
    const auto first = usedGlyphs_.lower_bound({glyph, 0});
    const bool isKnown = character == 0 && first != usedGlyphs_.end() && first->first == glyph;
    if (!isKnown && usedGlyphs_.emplace(glyph, character).second && service_)
        service_->noteGlyphUsed(*this, glyph, character);
    return hasGlyph;
}

// The embed mode stays as it is. Pairs marked after this count as new and are reported to the
// service again.
void xqFontItem::resetUsage()
{
    isUsed_ = false;
    usedGlyphs_.clear();
}
