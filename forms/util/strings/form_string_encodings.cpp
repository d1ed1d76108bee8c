#include "forms/util/strings/form_string.h"

#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_memory.h"
#include "forms/host/values/stream_data.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_script_interface.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/shown_text.h"
#include "pellumo/api/text_string.h"

#include <algorithm>
#include <string>

namespace {

constexpr std::int32_t pdfDocHostEncoding = -10;

// The Mac OS text encodings of the script kinds.
constexpr struct {
    FormString::Kind kind;
    std::int32_t encoding;
} scriptEncodings[] = {
    {FormString::japanese, 1},
    {FormString::roman, 0},
    {FormString::cyrillic, 7},
    {FormString::arabic, 4},
    {FormString::hebrew, 5},
    {FormString::centralEuropean, 29},
    {FormString::greek, 6},
    {FormString::turkish, 35},
    {FormString::traditionalChinese, 2},
    {FormString::simplifiedChinese, 25},
    {FormString::korean, 3},
    {FormString::croatian, 36},
    {FormString::icelandic, 37},
    {FormString::romanian, 38},
    {FormString::ukrainian, 152},
};

// Strings are converted before the host's tables are imported, and one of them never is.
template <class Table> bool obtainTable(const Table&, std::uint32_t version)
{
    if (!Table::routines)
        Table::routines = Core.getTable(Core.atomFromString(Table::name), version);
    return Table::routines != nullptr;
}

bool haveCoreTool()
{
    return obtainTable(CoreTool, 0x50010);
}

bool haveScriptInterface()
{
    return obtainTable(PeluScriptInterface, 0x70000) && haveCoreTool();
}

template <class Entry>
std::string convert(const Entry& entry, std::int32_t encoding, std::string_view text, bool& lossy)
{
    // No encoding takes more than four bytes for a unit, and none makes more than two of a byte.
    std::string result(text.size() * 2 + 4, 0);
    std::int32_t status = conversionOk;
    result.resize(entry(encoding, text.data(), static_cast<std::int32_t>(text.size()),
        result.data(), static_cast<std::int32_t>(result.size()), &status));
    lossy = status == conversionLossy;
    return result;
}

// Both work on UTF-16BE without the mark.
std::string EncodeToUTF16(std::string_view bytes, std::int32_t encoding)
{
    bool lossy;
    return convert(CoreTool.convertToUnicode, encoding, bytes, lossy);
}

std::string DecodeFromUTF16(std::string_view units, std::int32_t encoding, bool& lossy)
{
    return convert(CoreTool.convertFromUnicode, encoding, units, lossy);
}

// Puts a bullet in the place of each character that the encoding can't hold. Halves the text until
// what is left converts without loss or is one character.
std::string ReplaceUnencodableChars(std::string_view units, std::int32_t encoding)
{
    bool lossy;
    DecodeFromUTF16(units, encoding, lossy);
    if (!lossy)
        return std::string(units);
    const auto startsPair = [&](std::size_t offset) {
        return offset + 4 <= units.size() && isHighSurrogate(unitAt(&units[offset]))
            && isLowSurrogate(unitAt(&units[offset + 2]));
    };
    if (units.size() <= 2 || (units.size() == 4 && startsPair(0)))
        return toBigEndian(u"\u2022");
    std::size_t middle = units.size() / 4 * 2;
    if (startsPair(middle - 2))
        middle += 2;
    return ReplaceUnencodableChars(units.substr(0, middle), encoding)
        + ReplaceUnencodableChars(units.substr(middle), encoding);
}

bool ConvertThroughUTF16(FormString& s, FormString::Kind kind)
{
    const std::int32_t encoding = KindToHostEncoding(kind);
    std::u16string units = s.units();
    // Older hosts read the Euro sign of some scripts as U+FF9B.
    if (encoding == pdfDocHostEncoding)
        std::replace(units.begin(), units.end(), u'\uFF9B', u'\u20AC');
    const std::string text = toBigEndian(units);
    const std::string encodable = ReplaceUnencodableChars(text, encoding);
    bool lossy;
    s.setBytes(DecodeFromUTF16(encodable, encoding, lossy), kind);
    return encodable == text;
}

// The text stays UTF-16 when PDFDocEncoding lacks one of its characters, or its first two would
// pass for the mark.
void ConvertToPDFText(FormString& s)
{
    if (s.kind() == FormString::pdfDocEncoding)
        return;
    s.convertTo(FormString::utf16);
    bool lossy;
    const std::string bytes = DecodeFromUTF16(s.bytes().substr(2), pdfDocHostEncoding, lossy);
    if (!lossy && !bytes.starts_with("\xFE\xFF"))
        s.setBytes(bytes, FormString::pdfDocEncoding);
}

}

bool FormString::convertTo(Kind kind)
{
    if (!*this || this->kind() == kind)
        return true;
    if (kind == bestFit)
        return convertTo(guessKind());
    if (isEmpty()) {
        setBytes(kind == utf16 ? "\xFE\xFF" : "", kind == pdfText ? pdfDocEncoding : kind);
        return true;
    }
    if (!haveCoreTool())
        return false;
    if (kind == utf16)
        setBytes("\xFE\xFF" + EncodeToUTF16(bytes(), KindToHostEncoding(this->kind())), kind);
    else if (kind == pdfText)
        ConvertToPDFText(*this);
    else
        return ConvertThroughUTF16(*this, kind);
    return true;
}

FormString FormString::as(Kind kind) const
{
    FormString copy = *this;
    copy.convertTo(kind);
    return copy;
}

std::int32_t KindToHostEncoding(FormString::Kind kind)
{
    if (kind == FormString::uiEncoding || kind == FormString::hostEncoding
        || kind == FormString::platformEncoding)
        return PDModel.getHostEncoding();
    for (const auto& script : scriptEncodings)
        if (script.kind == kind)
            return script.encoding;
    return pdfDocHostEncoding;
}

FormString::Kind HostEncodingToKind(std::int32_t encoding)
{
    for (const auto& script : scriptEncodings)
        if (script.encoding == encoding)
            return script.kind;
    return encoding == pdfDocHostEncoding ? FormString::pdfDocEncoding : FormString::uiEncoding;
}

FormString::Kind FormString::guessKind() const
{
    if (kind() == pdfDocEncoding)
        return as(utf16).guessKind();
    if (kind() != utf16)
        return kind();
    if (!haveScriptInterface())
        return uiEncoding;
    const std::string_view units = bytes().substr(2);
    return HostEncodingToKind(
        CoreTool.guessUnicodeEncoding(units.data(), static_cast<std::int32_t>(units.size())));
}

FormString::Kind FormString::bestKind(Kind wanted) const
{
    if (wanted == bestFit)
        return guessKind();
    const FormString text = as(utf16);
    if (text.kind() != utf16 || !haveScriptInterface())
        return uiEncoding;
    const std::string_view units = text.bytes().substr(2);
    return HostEncodingToKind(PeluScriptInterface.bestEncoding(
        units.data(), static_cast<std::int32_t>(units.size()), KindToHostEncoding(wanted)));
}

CAS::Text FormString::toText() const
{
    CAS::Text text;
    if (isEmpty())
        return text;
    switch (kind()) {
    case uiEncoding:
        text.setFromBytesEx(bytes(), CAS::TextFormat::userInterface);
        break;
    case hostEncoding:
        text.setFromBytesEx(bytes(), CAS::TextFormat::platform);
        break;
    case pdfDocEncoding:
    case utf16:
        text.setFromBytesEx(bytes(), CAS::TextFormat::pdf);
        break;
    default:
        text.setFromBytesEx(as(utf16).bytes(), CAS::TextFormat::pdf);
    }
    ASExtra.setTextLanguage(text.handle(), language());
    ASExtra.setTextCountry(text.handle(), country());
    return text;
}

FormString FormString::fromText(HostText text)
{
    if (!text)
        return FormString("", pdfDocEncoding);
    std::int32_t length = 0;
    const HostMemory<char> bytes(ASExtra.copyTextPlainString(text, &length));
    return FormString(std::string_view(bytes.get(), length), detect);
}

namespace {

FormString readTextString(std::string_view bytes)
{
    const auto units = decodeUnicodeTextString(bytes,
        [](std::string_view utf8) { return std::u16string{CAS::Text::fromUTF8(utf8).units()}; });
    if (units)
        return {"\xFE\xFF" + toBigEndian(*units), FormString::utf16};
    std::string plain{bytes};
    std::erase(plain, '\0'); // which would end it wherever it is handled as a C string
    return {plain, FormString::pdfDocEncoding};
}

}

FormString FormString::fromCosObj(CosObj object)
{
    FormString s("", pdfDocEncoding);
    switch (Cos.getObjectType(object)) {
    case CosKind::null:
        break;
    case CosKind::integer:
        s.appendBytes(std::to_string(Cos.getInteger(object)));
        break;
    case CosKind::fixed:
        s.appendBytes(CAS::Text::own(readWrittenNumber(object)).utf8());
        break;
    case CosKind::boolean:
        s.appendBytes(Cos.getBoolean(object) ? "true" : "false");
        break;
    case CosKind::name:
        s.appendBytes(Core.getAtomString(Cos.getNameAtom(object)));
        break;
    case CosKind::string: {
        std::int32_t length = 0;
        const char* bytes = Cos.getStringBytes(object, &length);
        return readTextString(std::string_view(bytes, length));
    }
    case CosKind::dictionary:
        s.appendBytes("<<dict>>");
        break;
    case CosKind::array:
        s.appendBytes("[array]");
        break;
    case CosKind::stream:
        return readTextString(ReadStreamData(object));
    }
    return s;
}
