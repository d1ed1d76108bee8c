/*
 * Fills the parameters with which the barcode of an XFA field is drawn, from the field's template
 * node, its value and the widget's rectangle. The value runs through the resolver's encodeData,
 * then through ReadXFABarcode, whose request supplies the final data, the module sizes and the
 * flags. The rest is read from attributes of the barcode node. The result owns the bytes that its
 * parameters point to, so it must outlive their use.
 */
#include "forms/fields/kinds/barcode/xfa_barcode.h"

#include "forms/engine/base/base64.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/script_support.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/xfa/dom/queries/node_lengths.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/barcodes/barcode_attributes.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <initializer_list>

namespace {

// The comparison is exact, so letter case counts.
bool isOneOf(const xqString& text, std::initializer_list<const char*> texts)
{
    return std::find(texts.begin(), texts.end(), text.view()) != texts.end();
}

// An attribute that isn't specified counts as 0, whatever GetXFALength would give for it.
Fixed specifiedLength(const XFANode& node, XFATag attribute)
{
    return node->isPropertySpecified(attribute) ? GetXFALength(*node, attribute) : 0;
}

Fixed fixedOf(const xqMeasurement& length)
{
    return XFANumberToFixed(length.toUnits(MeasureUnit::point));
}

// The release hands the text over, so that OwnedText is its one owner.
OwnedText ownedText(const xqString& text)
{
    return OwnedText{NewASTextFromXQString(text).release()};
}

XFANode findBarcode(const XFANode& field)
{
    const XFANode widget = PeekXFAChoice(field, XFATag::ui);
    return GetXFATag(widget) == XFATag::barcode ? widget : XFANode{};
}

// Looks at these four encodings alone, in any letter case; any other name passes without a check.
void requireLanguageSupport(const xqString& charEncoding)
{
    struct Language {
        const char* encoding;
        std::int32_t script;
        std::int32_t error;
    };
    for (const Language& language : std::initializer_list<Language>{
             {"Shift_JIS", 1, errNoJapanese},
             {"Big-Five", 2, errNoTraditionalChinese},
             {"GB-2312", 25, errNoSimplifiedChinese},
             {"KSC_5601", 3, errNoKorean},
         })
        if (charEncoding.compareNoCase(language.encoding) == 0
            && !IsScriptSupportInstalled(language.script))
            raiseHostError(language.error);
}

// The code is the position in the list, so the order of the list matters: belowEmbedded gives 1
// and above gives 4. A value that isn't in the list gives 5.
std::uint8_t textLocationCode(xqBcTextFlags place)
{
    using enum xqBcTextFlags;
    constexpr xqBcTextFlags places[] = {none, belowEmbedded, below, aboveEmbedded, above};
    return static_cast<std::uint8_t>(std::ranges::find(places, place) - places);
}

// The symbol has room for a caption in two kinds of forms, which were made for that.
xqString getCaption(const XFAFormOfFields& context, const XFANode& field)
{
    const XFANode value = PeekXFAPath(field, {XFATag::caption, XFATag::value});
    const bool showsCaption = value
        && (context.getCreatorTool() == "Zorvik Formwright 7.0"
            || context.isInteractiveFormsProfile());
    return showsCaption ? PeekXFAText(value->peekOneOfChild()) : xqString{};
}

}

// The result is filled step by step, and the type is already in it when empty data ends the work.
// Its contents count only after true.
bool GetXFABarcodeParams(
    CTextWidget& widget, const XFANode& field, const FormString& value, XFABarcode& result)
{
    const XFANode barcode = findBarcode(field);
    const XFAFormOfFields* context = FindXFAFormOfFields(widget.getDocument());
    const XFABarcodeResolver* resolver = context ? context->getBarcodeResolver() : nullptr;
    if (!barcode || !resolver)
        return false;

    XFABarcodeParams& params = result.params;
    const xqString type = barcode->getText(XFATag::type);
    params.type = ownedText(GetXFASymbology(*barcode));
    xqString data = resolver->encodeData(XQStringFromFormString(value), XFACharEncoding::UTF_8);
    // Empty data leaves nothing to draw, except for the encoder symbologies, which go on with it.
    if (data.isEmpty() && !IsEncoderSymbology(params.type.handle()))
        return false;
    result.options = CollectXFABarcodeParameters(*barcode);

    // The rectangle is measured on the page, while the parameters follow the symbol's own axes.
    // One of 200 by 50 on a widget turned by 90 degrees gives a width of 50 and a height of 200.
    const FixedRect rect = PDModel.getAnnotRect(widget.getAnnot());
    params.width = widthOf(rect);
    params.height = heightOf(rect);
    if (widget.getRotation() % 180 != 0)
        std::swap(params.width, params.height);

    // From here on the request's data replaces what the resolver gave, and both the text and the
    // encoded bytes below are made from it.
    const xqBarcodeRequest request = ReadXFABarcode(*barcode, data);
    data = request.data;
    params.moduleWidth = fixedOf(request.moduleWidth);
    params.moduleHeight = fixedOf(request.barHeight);
    // Without a bar height, types outside this list take the field's specified height, but no more
    // than the widget has. If the field specifies none, the height stays 0.
    if (!params.moduleHeight
        && !isOneOf(
            type, {"pdf417", "codeQR", "maxicode", "pdf417macro", "qr", "qrcode", "datamatrix"}))
        params.moduleHeight = std::min(specifiedLength(field, XFATag::h), params.height);
    params.usesRatio = request.wideNarrowRatio.has_value();
    params.wideNarrowRatio = PeluSupport.floatToFixed(request.wideNarrowRatio.value_or(3));
    params.dataLength = request.dataLength;
    params.checksum = request.hasCheck;
    params.data = ownedText(data);

    if (const xqString encoding = barcode->getText(XFATag::charEncoding); !encoding.isEmpty()) {
        requireLanguageSupport(encoding);
        // The parameters get a bare pointer into this string, so it must not change or move
        // afterwards.
        result.encodedData = data.toEncodedArrayByName(encoding);
        params.encodedData = result.encodedData.data();
        params.encodedLength = result.encodedData.size();
    }

    params.textLocation = textLocationCode(request.textFlags);
    params.errorCorrectionLevel = GetXFABarcodeCount(*barcode, XFATag::errorCorrectionLevel);
    params.dataColumnCount = GetXFABarcodeCount(*barcode, XFATag::dataColumnCount);
    params.dataRowCount = GetXFABarcodeCount(*barcode, XFATag::dataRowCount);
    params.dataPrep = ownedText(barcode->isPropertySpecified(XFATag::dataPrep)
            ? barcode->getText(XFATag::dataPrep)
            : "none");
    if (const xqString caption = getCaption(*context, field); !caption.isEmpty())
        params.caption = ownedText(caption);

    result.certificate = DecodeBase64(PeekXFAText(barcode, {XFATag::encrypt, XFATag::certificate}));
    // Without a certificate the pointer and the length stay as they were initialized.
    if (!result.certificate.empty()) {
        params.certificate = result.certificate.data();
        params.certificateLength = static_cast<std::uint32_t>(result.certificate.size());
    }
    return true;
}
