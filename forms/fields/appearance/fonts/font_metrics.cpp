/*
 * Works out the height and descent of a line of text, either from the host's built-in metrics by
 * font name or from a font dictionary in the default resources. Both ways lead through
 * metricsAtOne, which gives values for size 1; GetLineMetrics scales them, while
 * GetDAFontLineMetrics stores them unscaled.
 */
#include "forms/fields/appearance/fonts/font_metrics.h"

#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <cstdlib>

namespace {

Fixed perUnit(Fixed inThousandths)
{
    return PeluSupport.fixedDivide(inThousandths, fixedFromInt(1000));
}

// At size 1, with a box in 16.16 numbers.
LineMetrics metricsAtOne(const HostFontMetrics& metrics, const FixedRect& box)
{
    // The cast reads the low 16 bits as a signed number. A descent of 0 falls back on the bottom
    // of the box: with top 900 and bottom -200 the height is 1.1 and the descent -0.2.
    const auto descent = static_cast<std::int16_t>(metrics.descent);
    return {perUnit(std::abs(box.top - box.bottom)),
        perUnit(descent != 0 ? fixedFromInt(descent) : box.bottom)};
}

LineMetrics builtInMetrics(const char* fontName)
{
    HostFontMetrics metrics;
    CoreTool.getBuiltInFontMetrics(fontName, &metrics, nullptr);
    // This box comes in whole numbers, so the two edges that metricsAtOne reads are made 16.16
    // first.
    FixedRect box = metrics.boundingBox;
    box.top = fixedFromInt(box.top);
    box.bottom = fixedFromInt(box.bottom);
    return metricsAtOne(metrics, box);
}

LineMetrics dictionaryMetrics(CosObj fontDictionary)
{
    const PDFont font = PDModel.fontFromCosObj(fontDictionary);
    // A font of many scripts has some signs that are far higher than its lines.
    if (PDModel.getFontType(font) == "Type0"_atom)
        return builtInMetrics("Helvetica");
    const HostFontMetrics metrics = PDModel.getFontMetrics(font);
    return metricsAtOne(metrics, metrics.boundingBox);
}

}

LineMetrics GetLineMetrics(CosDoc document, Atom fontName, Fixed size)
{
    LineMetrics metrics;
    const bool isCJK = IsCJKFont(fontName);
    // A full name such as "Helvetica" has an alias and takes the built-in metrics. "Helv" maps to
    // itself and is measured from its dictionary.
    if (MapFontNameAlias(fontName) != fontName)
        metrics = builtInMetrics(isCJK ? "Helvetica" : Core.getAtomString(fontName));
    else
        metrics
            = dictionaryMetrics(GetOrAddDRFont(GetZazoFormDefaultResources(document), fontName));
    return {PeluSupport.fixedMultiply(metrics.height, size),
        PeluSupport.fixedMultiply(metrics.descent, size), isCJK};
}

bool GetDAFontLineMetrics(CosDoc document, Atom fontName, TextEditAttrs& attrs)
{
    LineMetrics metrics;
    const std::int32_t error = tryHost([&] {
        const Atom alias = MapFontNameAlias(fontName);
        const CosObj dictionary = GetOrAddDRFont(GetZazoFormDefaultResources(document), alias);
        const PDFont font = PDModel.fontFromCosObj(dictionary);
        if (!font || PDModel.getFontType(font) == "Type0"_atom)
            return;
        metrics = alias == fontName ? dictionaryMetrics(dictionary)
                                    : builtInMetrics(Core.getAtomString(fontName));
    });
    // An early return above leaves the height at 0, so it fails here like a host error, and attrs
    // keeps its old values.
    if (error || metrics.height == 0)
        return false;
    attrs.fontHeight = metrics.height;
    attrs.fontDescent = metrics.descent;
    return true;
}
