/*
 * Sorts barcode types by who can draw them and by whether they are linear, and turns a field's
 * text into the data for a symbol. Types are compared without regard to case, against fixed lists
 * for the engine and against member lists for the device. Encoding goes through bytes, because an
 * escape names a byte and not a character, and ends in characters again.
 */
#include "forms/xfa/template/barcodes/barcode_resolver.h"

#include "forms/engine/base/char_sets.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr std::string_view engineDrawnTypes[]
    = {"code3Of9", "codabar", "code2Of5Industrial", "code2Of5Interleaved", "code2Of5Matrix",
        "code128", "code128A", "code128B", "code128C", "code128SSCC", "ean8", "ean13", "upcA",
        "postUS5ZIP", "postUSStandard", "postUSDPBC", "postUKRM4SCC", "postAUSStandard",
        "postAUSCust2", "postAUSCust3", "postAUSReplyPaid", "postJapan", "postUSImb"};

// A type that isn't listed counts as non-linear, even an unknown one, so a new linear type has to
// be added here. The types that the engine draws are all among these.
constexpr std::string_view linearTypes[] = {"codabar", "code11", "code128", "code128A", "code128B",
    "code128C", "code128SSCC", "code2Of5Industrial", "code2Of5Interleaved", "code2Of5Matrix",
    "code2Of5Standard", "code3Of9", "code3Of9extended", "code49", "code93", "ean13", "ean13add2",
    "ean13add5", "ean13pwcd", "ean8", "ean8add2", "ean8add5", "fim", "logmars", "msi", "plessey",
    "postAUSCust2", "postAUSCust3", "postAUSReplyPaid", "postAUSStandard", "postJapan",
    "postUKRM4SCC", "postUS5Zip", "postUS5ZIP", "postUSDPBC", "postUSImb", "postUSStandard",
    "postUSZip", "rfid", "telepen", "ucc128", "ucc128random", "ucc128sscc", "upcA", "upcAadd2",
    "upcAadd5", "upcApwcd", "upcE", "upcEadd2", "upcEadd5", "upcean2", "upcean5"};

template <class Types> bool isAmong(const xqString& type, const Types& types)
{
    return std::ranges::any_of(
        types, [&](std::string_view known) { return type.compareNoCase(known) == 0; });
}

// The number of the escape that the bytes start with; 0 without one.
unsigned readEscape(std::string_view bytes)
{
    // An escape is six bytes with exactly three digits: "[#009]" gives 9. In "[#1a2]" reading
    // stops before the bracket, so it is ordinary text.
    unsigned number = 0;
    const bool isEscape = bytes.size() >= 6 && bytes.starts_with("[#") && bytes[5] == ']'
        && std::from_chars(&bytes[2], &bytes[5], number).ptr == &bytes[5];
    return isEscape ? number : 0;
}

// A 0 would end the text, so "[#000]" is none.
std::string expandEscapes(std::string_view bytes, unsigned highest)
{
    std::string expanded;
    while (!bytes.empty()) {
        // A number above the limit isn't expanded; its bytes are copied one by one. Expanded bytes
        // go straight to the output and are never read as part of another escape.
        const unsigned number = readEscape(bytes);
        const bool expands = number > 0 && number <= highest;
        expanded += expands ? static_cast<char>(number) : bytes.front();
        bytes.remove_prefix(expands ? 6 : 1);
    }
    return expanded;
}

}

bool XFABarcodeResolver::isEngineDrawnType(const xqString& type) const
{
    return isAmong(type, engineDrawnTypes);
}

bool XFABarcodeResolver::isDeviceNativeType(const xqString& type) const
{
    return isAmong(type, nativeTypes_);
}

bool XFABarcodeResolver::isDeviceUnsupportedType(const xqString& type) const
{
    return isAmong(type, unsupportedTypes_);
}

bool XFABarcodeResolver::isNonLinearType(const xqString& type) const
{
    return !isAmong(type, linearTypes);
}

xqString XFABarcodeResolver::encodeData(const xqString& text, XFACharEncoding charEncoding)
{
    // UTF-8 steps in both when no encoding is asked for and when no converter can be made for the
    // one that is.
    const auto named = charEncoding == XFACharEncoding::none
        ? nullptr
        : xqCharConverter::createConverter(XFAEnumImpl::getValueName(valueOf(charEncoding)));
    const xqCharConverter& converter = named ? *named : GetUTF8Converter();
    const std::string bytes = text.toEncodedArray(&converter);
    std::string expanded = expandEscapes(bytes, 255);
    // Bytes above 127 may not form characters in the encoding. In UTF-8, "[#195][#169]" is a valid
    // pair and stays expanded, but a lone "[#200]" doesn't survive the way there and back. Then
    // only escapes up to 127 are expanded, and the others remain as text.
    if (converter.fromUCS4(converter.toUCS4(expanded)) != expanded)
        expanded = expandEscapes(bytes, 127);
    return xqString(converter.toUCS4(expanded));
}
