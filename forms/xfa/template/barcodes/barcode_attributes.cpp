/*
 * Turns what a barcode element states into input for an encoder. For linear symbols it fills a
 * request from the attributes and then corrects it by type. For two-dimensional ones it collects
 * named values in a fixed order: stated attributes, the type under its encoder name, then the
 * extras, where a later value replaces an earlier one of the same name. Values keep their kind as
 * number or text on the way.
 */
#include "forms/xfa/template/barcodes/barcode_attributes.h"

#include "forms/engine/base/exceptions.h"
#include "forms/util/strings/numbers.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/properties/rotate.h"

#include <algorithm>
#include <charconv>

namespace {

// Without the check, a value that the form never stated could pass for one that it asked for.
xqMeasurement statedLength(XFANodeImpl& barcode, XFATag tag)
{
    return barcode.isPropertySpecified(tag) ? barcode.getMeasurement(tag) : xqMeasurement();
}

xqBcTextFlags placeOf(XFATextLocation location)
{
    switch (location) {
    case XFATextLocation::above:
        return xqBcTextFlags::above;
    case XFATextLocation::below:
        return xqBcTextFlags::below;
    case XFATextLocation::aboveEmbedded:
        return xqBcTextFlags::aboveEmbedded;
    case XFATextLocation::belowEmbedded:
        return xqBcTextFlags::belowEmbedded;
    default:
        return xqBcTextFlags::none;
    }
}

bool isOneOf(const xqString& text, std::initializer_list<std::string_view> texts)
{
    return std::ranges::find(texts, text.view()) != texts.end();
}

// Tries the number types first, as the last line would turn any content into text. A boolean
// becomes the integer 0 or 1. Reading may throw, which MakeContentParameter handles.
PMPGenParamSet::Value readContent(XFAContentImpl& content)
{
    if (auto* flag = castObject<XFABooleanImpl>(&content))
        return std::int32_t{flag->getBoolean()};
    if (auto* number = castObject<XFAIntegerImpl>(&content))
        return number->getInteger();
    if (auto* number = castObject<XFAFloatImpl>(&content))
        return number->getNumber();
    if (auto* number = castObject<XFADecimalImpl>(&content))
        return number->getNumber();
    if (auto* text = castObject<XFAExDataImpl>(&content))
        return std::string(text->getValueText().view());
    return std::string(content.getValue().view());
}

// Extras can't hold themselves: they come from an XML document.
void collectExtras(XFANodeImpl& extras, PMPGenParamSet& parameters)
{
    // Nested extras are flattened: a value inside them lands beside the outer ones under its own
    // name, and the name of the group is lost. Children that give no value are skipped.
    for (XFANodeImpl* node : extras.children()) {
        if (node->getTag() == XFATag::extras)
            collectExtras(*node, parameters);
        else if (auto value = MakeContentParameter(*node))
            parameters.set(node->getName().c_str(), std::move(*value));
    }
}

}

// "5:2" gives 5 / 2 = 2.5. "2.5" has no colon, so narrow is 0 and the number itself is the ratio.
// "1:2" isn't wider than narrow, so its first number, 1, is taken. "300:1" is cut to 100.
double ParseWideNarrowRatio(const xqString& text)
{
    const std::string_view ratio = text.view();
    const std::size_t colon = ratio.find(':');
    const double wide = ParseDouble(ratio.substr(0, colon));
    const double narrow
        = colon == std::string_view::npos ? 0 : ParseDouble(ratio.substr(colon + 1));
    constexpr double widest = 100; // far beyond what can be read
    // Written as a negation so that NaN would end here too, not only zero and negative numbers.
    if (!(wide > 0))
        return 3;
    return std::min(narrow > 0 && wide > narrow ? wide / narrow : wide, widest);
}

std::uint32_t GetXFABarcodeCount(XFANodeImpl& barcode, XFATag tag)
{
    const xqString text = barcode.getText(tag);
    const char* end = text.c_str() + text.length();
    std::uint32_t number = 0;
    const auto [rest, error] = std::from_chars(text.c_str(), end, number);
    // The number must fill the whole text and fit 32 bits: "12" is 12, while "12a", "-1" and
    // "4294967296" give 0. A stated 0 can't be told from none.
    return error == std::errc{} && rest == end ? number : 0;
}

xqBarcodeRequest ReadXFABarcode(XFANodeImpl& barcode, const xqString& data)
{
    xqBarcodeRequest request{.type = barcode.getText(XFATag::type),
        .data = data,
        .hasCheck = barcode.getEnum<XFAChecksum>(XFATag::checksum) != XFAChecksum::none,
        .textFlags = placeOf(barcode.getEnum<XFATextLocation>(XFATag::textLocation)),
        .barHeight = statedLength(barcode, XFATag::moduleHeight),
        .moduleWidth = statedLength(barcode, XFATag::moduleWidth),
        .dataLength = GetXFABarcodeCount(barcode, XFATag::dataLength),
        .wideNarrowRatio = ParseWideNarrowRatio(barcode.getText(XFATag::wideNarrowRatio))};
    // More than the form expects makes the bars thinner, and doesn't cut off the last ones.
    request.dataLength = std::max(request.dataLength, static_cast<std::uint32_t>(data.length()));
    // The start and stop characters become part of the data: "12" with A and B is sent as "A12B".
    // The dataLength was settled before and still counts 2.
    if (request.type == "codabar") {
        request.data = barcode.getText(XFATag::startChar);
        request.data.append(data);
        request.data.append(barcode.getText(XFATag::endChar));
        request.hasCheck = false;
    } else if (isOneOf(
                   request.type, {"code128SSCC", "code128A", "code128", "code128B", "code128C"})) {
        // Bars in these codes are one to four modules wide, so a single ratio of wide to narrow
        // has no meaning. The same goes for the EAN and UPC types below.
        request.wideNarrowRatio.reset();
    } else if (isOneOf(request.type, {"ean8", "ean13", "upcA"})) {
        request.wideNarrowRatio.reset();
        // The last digit of these codes is a check digit by definition, so a checksum of none
        // doesn't count.
        request.hasCheck = true;
    }
    return request;
}

bool CanXFABarcodeHold(XFANodeImpl& barcode, const xqString& value)
{
    // The encoded text is tested, not the value, because escapes and characters may change in
    // encoding. With empty data or no symbol from CreateBarcode the answer is true.
    const xqString data = XFABarcodeResolver::encodeData(value, XFACharEncoding::none);
    const auto symbol = data.isEmpty() ? nullptr : CreateBarcode(ReadXFABarcode(barcode, data));
    return !symbol || symbol->canHoldData();
}

std::optional<PMPGenParamSet::Value> MakeContentParameter(XFANodeImpl& node)
{
    try {
        if (auto* content = castObject<XFAContentImpl>(&node))
            return readContent(*content);
    } catch (const xqExFull&) {
    }
    // Reached both by nodes that aren't content and by content whose reading threw xqExFull; other
    // exceptions pass through.
    return std::nullopt;
}

PMPGenParamSet::Value MakeAttributeParameter(XFAAttributeImpl& value)
{
    if (auto* choice = castObject<XFAEnumImpl>(&value)) {
        // Only enums of the on and off type become 0 or 1. Others leave the chain and return their
        // text, such as "flateCompress".
        if (choice->getType() == enumTypeOf(valueOf(XFAFlag::off)))
            return std::int32_t{choice->isTrue()};
    } else if (auto* angle = castObject<XFARotateImpl>(&value)) {
        return angle->getDegrees();
    } else if (auto* number = castObject<XFAIntImpl>(&value)) {
        return number->getValue();
    } else if (auto* number = castObject<XFADoubleImpl>(&value)) {
        return number->getValue();
    } else if (auto* length = castObject<XFAMeasurementImpl>(&value)) {
        // A point is 1/72 inch, so 0.5in is 36 points and comes out as 0.5.
        return length->getMeasurement().toUnits(MeasureUnit::point) / 72;
    }
    return std::string(value.toString().view());
}

xqString GetXFASymbology(XFANodeImpl& barcode)
{
    const xqString type = barcode.getText(XFATag::type);
    return type == "codeQR" ? "QRCode"_xq : type;
}

PMPGenParamSet CollectXFABarcodeParameters(XFANodeImpl& barcode)
{
    PMPGenParamSet parameters;
    // Attributes that aren't stated are left out, so the encoder's own defaults apply to them.
    for (const XFAAttributeInfo& attribute : barcode.getNodeSchema().attributes())
        if (barcode.isPropertySpecified(attribute.tag))
            parameters.set(GetXFATagString(attribute.tag).c_str(),
                MakeAttributeParameter(*barcode.getAttribute(attribute.tag)));
    // Has to follow the loop, which may have stored the unconverted type, and to precede the
    // extras, which may replace it.
    parameters.set("type", std::string(GetXFASymbology(barcode).view()));
    if (XFANodeImpl* extras = barcode.peekElement(XFATag::extras))
        collectExtras(*extras, parameters);
    return parameters;
}
