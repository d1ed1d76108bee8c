/*
 * Keeps measured fonts by document and font dictionary, and answers from them which characters a
 * font can encode and how wide these are. MeasuredFont::get finds or builds the entry. The first
 * document to come in registers a docGoesAway callback, which drops the fonts of a closing
 * document and unregisters itself once none is left. Widths are measured on first request and then
 * cached in the object.
 */
#include "forms/fields/appearance/fonts/measured_font.h"

#include "forms/fields/appearance/fonts/form_fonts.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

// By the hashes of their dictionaries: the handle of a font that is gone may be that of another.
using FontsOfDocument = std::unordered_map<std::uint32_t, std::unique_ptr<MeasuredFont>>;
std::unordered_map<PDDoc, FontsOfDocument>& knownFonts()
{
    static std::unordered_map<PDDoc, FontsOfDocument> fonts;
    return fonts;
}

void forgetFontsOf(PDDoc document, void*)
{
    auto& fonts = knownFonts();
    if (fonts.erase(document) != 0 && fonts.empty())
        PeluView.unregisterNotification(
            HostNotification::docGoesAway, extensionID, hostCallback<forgetFontsOf>(), nullptr);
}

FontsOfDocument& fontsOf(PDDoc document)
{
    auto& fonts = knownFonts();
    // An empty map means that no callback is registered. The insertion that follows makes it
    // non-empty, so later documents don't register a second time.
    if (fonts.empty())
        PeluView.registerNotification(
            HostNotification::docGoesAway, extensionID, hostCallback<forgetFontsOf>(), nullptr);
    return fonts[document];
}

}

const MeasuredFont& MeasuredFont::get(PDFont font)
{
    const CosObj dictionary = font ? PDModel.getFontCosObj(font) : nullptr;
    const PDDoc document
        = dictionary ? PDModel.docFromCosDoc(Cos.getObjectDoc(dictionary)) : nullptr;
    // Nobody tells when other documents close.
    static std::unique_ptr<MeasuredFont> passing;
    std::unique_ptr<MeasuredFont>& known
        = document ? fontsOf(document)[Cos.getObjectHash(dictionary)] : passing;
    if (!known || !document)
        known = std::make_unique<MeasuredFont>(font);
    return *known;
}

MeasuredFont::MeasuredFont(PDFont font)
{
    encoding_.kind = FontTextEncoding::unicode;
    if (!font)
        return;
    encoding_ = InitFontTextEncoding(font);
    isSubset_ = PDModel.getFontType(font) != "Type0"_atom
        && !GetSubsetTagPrefix(PDModel.getFontName(font)).empty();
    // A host error leaves measurer_ null, and measure then answers fixedOne for each character.
    tryHost([&] { measurer_ = CoreTool.newFontMeasurer(font); });
}

MeasuredFont::~MeasuredFont()
{
    if (measurer_ && measurer_->release)
        measurer_->release(measurer_);
}

Fixed MeasuredFont::widthOf(char16_t unit) const
{
    const auto [width, isNew] = widths_.try_emplace(unit, fixedOne);
    // measure doesn't touch widths_, so the iterator is still valid when the result is stored.
    if (isNew)
        width->second = measure(unit);
    return width->second;
}

bool MeasuredFont::hasCodeFor(char16_t unit) const
{
    constexpr char16_t bullet = 0x2022; // takes the place of all others
    constexpr char16_t firstMark = 0x0300; // marks are 0 wide in every font
    // Below the marks, a width of 0 is taken to mean that the subset lacks the glyph. This comes
    // first because the encoding alone would still claim the character.
    if (isSubset_ && unit >= u' ' && unit < firstMark && widthOf(unit) == 0)
        return false;
    if (!encoding_.glyphCodes.empty()) // of which a subset has few
        return encoding_.glyphCodes.contains(unit);
    // A character that the encoding lacks comes out as the bullet's bytes, so different bytes mean
    // that it is there. The bullet equals itself and has to be let through before the comparison.
    return unit < 0x80 || unit == bullet
        || EncodeCharForFont(encoding_, unit) != EncodeCharForFont(encoding_, bullet);
}

Fixed MeasuredFont::measure(char16_t unit) const
{
    const std::string codes = EncodeCharForFont(encoding_, AdjustCJKChar(encoding_, unit));
    if (!measurer_ || codes.empty())
        return fixedOne;
    const char* bytes = codes.data();
    const auto count = static_cast<std::int32_t>(codes.size());
    return measurer_->measure(measurer_, &bytes, &count);
}
