#include "forms/fields/barcode/xfa_barcode.h"

#include "forms/appearance/content/geometry.h"
#include "forms/appearance/fonts/script_support.h"
#include "forms/engine/base/base64.h"
#include "forms/fields/text/text_widget.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/client/node_lengths.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <charconv>
#include <initializer_list>

namespace {

bool isOneOf(const xqString& text, std::initializer_list<const char*> texts)
{
    return std::find(texts.begin(), texts.end(), text.view()) != texts.end();
}

// 0 unless all of the text is a number.
std::uint32_t parseUnsigned(const xqString& text)
{
    std::uint32_t number = 0;
    const char* end = text.c_str() + text.length();
    const auto [rest, error] = std::from_chars(text.c_str(), end, number);
    return error == std::errc{} && rest == end ? number : 0;
}

std::uint32_t specifiedNumber(const XFANode& node, XFATag attribute)
{
    return node->isPropertySpecified(attribute) ? parseUnsigned(node->getText(attribute)) : 0;
}

Fixed specifiedLength(const XFANode& node, XFATag attribute)
{
    return node->isPropertySpecified(attribute) ? GetXFALength(*node, attribute) : 0;
}

OwnedText ownedText(const xqString& text)
{
    return OwnedText{NewASTextFromXQString(text).release()};
}

XFANode findBarcode(const XFANode& field)
{
    const XFANode widget = PeekXFAChoice(field, XFATag::ui);
    return GetXFATag(widget) == XFATag::barcode ? widget : XFANode{};
}

void CollectXFABarcodeAttributes(const XFANode& barcode, PMPGenParamSet& options)
{
    for (const XFAAttributeInfo& attribute : barcode->getNodeSchema().attributes())
        if (barcode->isPropertySpecified(attribute.tag))
            options.set(
                GetXFATagString(attribute.tag).c_str(), barcode->getText(attribute.tag).c_str());
}

bool isContent(XFATag tag)
{
    using enum XFATag;
    constexpr XFATag contents[]
        = {boolean, date, dateTime, decimal, exData, float_, image, integer, text, XFATag::time};
    return std::find(std::begin(contents), std::end(contents), tag) != std::end(contents);
}

// Extras can't hold themselves: they come from an XML document.
void CollectXFAExtrasNodes(const XFANode& extras, PMPGenParamSet& options)
{
    for (XFANodeImpl* node : extras->children()) {
        if (node->getTag() == XFATag::extras)
            CollectXFAExtrasNodes(node, options);
        else if (isContent(node->getTag()))
            options.set(node->getName().c_str(), PeekXFAText(node).c_str());
    }
}

void requireLanguageSupport(const xqString& charEncoding)
{
    struct Language {
        const char* encoding;
        std::int32_t script;
        std::int32_t error;
    };
    for (const Language& language : std::initializer_list<Language>{
             {"Shift_JIS", 1, 0x40030053},
             {"Big-Five", 2, 0x40030050},
             {"GB-2312", 25, 0x40030051},
             {"KSC_5601", 3, 0x40030052},
         })
        if (charEncoding.compareNoCase(language.encoding) == 0
            && !IsScriptSupportInstalled(language.script))
            raiseHostError(language.error);
}

std::uint8_t textLocationCode(const xqString& location)
{
    constexpr std::string_view names[]
        = {"none", "belowEmbedded", "below", "aboveEmbedded", "above"};
    const auto name = std::find(std::begin(names), std::end(names), location.view());
    return name == std::end(names) ? 0 : static_cast<std::uint8_t>(name - names);
}

// The symbol has room for a caption in two kinds of forms, which were made for that.
xqString getCaption(const piDocumentContext& context, const XFANode& field)
{
    const XFANode value = PeekXFAPath(field, {XFATag::caption, XFATag::value});
    const bool showsCaption = value
        && (GetDocumentCreatorTool(context) == "Zorvik Formwright 7.0"
            || context.isInteractiveFormsProfile());
    return showsCaption ? PeekXFAText(value->peekOneOfChild()) : xqString{};
}

}

double ParseWideNarrowRatio(const xqString& text)
{
    const std::string_view ratio = text.view();
    const std::size_t colon = ratio.find(':');
    const double wide = ParseDouble(ratio.substr(0, colon));
    const double narrow
        = colon == std::string_view::npos ? 0 : ParseDouble(ratio.substr(colon + 1));
    if (wide <= 0)
        return 3;
    return narrow > 0 && wide > narrow ? wide / narrow : wide;
}

bool GetXFABarcodeParams(
    CTextWidget& widget, const XFANode& field, const FormString& value, XFABarcode& result)
{
    const XFANode barcode = findBarcode(field);
    const piDocumentContext* context = FindDocumentContext(widget.getDocument());
    const XFABarcodeResolver* resolver = context ? context->getBarcodeResolver() : nullptr;
    if (!barcode || !resolver)
        return false;

    XFABarcodeParams& params = result.params;
    const xqString type = barcode->getText(XFATag::type);
    params.type = ownedText(type);
    xqString data = resolver->encodeData(XQStringFromFormString(value), XFACharEncoding::UTF_8);
    if (data.isEmpty() && !IsEncoderSymbology(params.type.handle()))
        return false;
    CollectXFABarcodeAttributes(barcode, result.options);
    if (const XFANode extras = barcode->peekElement(XFATag::extras))
        CollectXFAExtrasNodes(extras, result.options);

    params.moduleWidth = specifiedLength(barcode, XFATag::moduleWidth);
    params.moduleHeight = specifiedLength(barcode, XFATag::moduleHeight);
    if (!params.moduleHeight
        && !isOneOf(
            type, {"pdf417", "codeQR", "maxicode", "pdf417macro", "qr", "qrcode", "datamatrix"}))
        params.moduleHeight = specifiedLength(field, XFATag::h);
    params.wideNarrowRatio
        = PeluSupport.floatToFixed(ParseWideNarrowRatio(barcode->getText(XFATag::wideNarrowRatio)));
    params.dataLength = parseUnsigned(barcode->getText(XFATag::dataLength));
    if (!params.dataLength)
        params.dataLength = static_cast<std::uint32_t>(data.length());

    params.checksum = !(barcode->getText(XFATag::checksum) == "none");
    params.usesRatio = 1;
    if (type == "codabar") {
        xqString framed;
        if (barcode->isPropertySpecified(XFATag::startChar))
            framed = barcode->getText(XFATag::startChar);
        framed.append(data);
        if (barcode->isPropertySpecified(XFATag::endChar))
            framed.append(barcode->getText(XFATag::endChar));
        data = framed;
        params.checksum = 0;
    } else if (isOneOf(type, {"code128SSCC", "code128A", "code128", "code128B", "code128C"})) {
        params.usesRatio = 0;
    } else if (isOneOf(type, {"ean8", "ean13", "upcA"})) {
        params.usesRatio = 0;
        params.checksum = 1;
    }
    params.data = ownedText(data);

    if (const xqString encoding = barcode->getText(XFATag::charEncoding); !encoding.isEmpty()) {
        requireLanguageSupport(encoding);
        result.encodedData = data.toEncodedArrayByName(encoding);
        params.encodedData = result.encodedData.data();
        params.encodedLength = result.encodedData.size();
    }

    const FixedRect rect = PDModel.getAnnotRect(widget.getAnnot());
    params.width = widthOf(rect);
    params.height = heightOf(rect);
    if (widget.getRotation() % 180 != 0)
        std::swap(params.width, params.height);
    params.textLocation = textLocationCode(barcode->getText(XFATag::textLocation));
    params.errorCorrectionLevel = specifiedNumber(barcode, XFATag::errorCorrectionLevel);
    params.dataColumnCount = specifiedNumber(barcode, XFATag::dataColumnCount);
    params.dataRowCount = specifiedNumber(barcode, XFATag::dataRowCount);
    params.dataPrep = ownedText(barcode->isPropertySpecified(XFATag::dataPrep)
            ? barcode->getText(XFATag::dataPrep)
            : "none");
    if (const xqString caption = getCaption(*context, field); !caption.isEmpty())
        params.caption = ownedText(caption);

    result.certificate = DecodeBase64(PeekXFAText(barcode, {XFATag::encrypt, XFATag::certificate}));
    if (!result.certificate.empty()) {
        params.certificate = result.certificate.data();
        params.certificateLength = static_cast<std::uint32_t>(result.certificate.size());
    }
    return true;
}
