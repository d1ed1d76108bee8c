/*
 * Translates between the names of button states and the text of export values. `StateText` and
 * `StateFromText` are the two directions: on Japanese hosts both use the host's encoding,
 * elsewhere names are written in UTF-8 and read so if their bytes allow it. The other functions
 * build on these to tell whether a text can be a name, or deal with names that are numbers,
 * escaped or misspelled.
 */
#include "forms/fields/kinds/check_box/state_names.h"

#include "forms/host/resources/ui_language.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core.h"
#include "pellumo/api/escaped_name.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <string>
#include <string_view>

static bool hasOtherThanASCII(std::string_view bytes)
{
    // Bytes from 0x80 up are negative as signed char, whether or not plain char is signed.
    return std::ranges::any_of(bytes, [](char byte) { return static_cast<signed char>(byte) < 0; });
}

bool IsHostScriptJapanese()
{
    constexpr std::int32_t japaneseScript = 1;
    return IsUILanguageJapanese()
        || ASExtra.getEncodingScript(PDModel.getHostEncoding()) == japaneseScript;
}

FormString::Kind HostNameStringKind()
{
    if (IsUILanguageJapanese())
        return FormString::uiEncoding;
    return IsHostScriptJapanese() ? FormString::hostEncoding : FormString::pdfText;
}

FormString StateText(Atom state)
{
    if (state != Atom::none && IsHostScriptJapanese())
        return FormString(Core.getAtomString(state), HostNameStringKind());
    const FormString text = TextFromAtom(state);
    if (!hasOtherThanASCII(text.bytes()))
        return text;
    const std::string_view name = Core.getAtomString(state);
    const CAS::Text decoded = CAS::Text::fromUTF8(std::string{name});
    // Only valid UTF-8 comes back unchanged from decoding and encoding. The bytes C3 A9 do and
    // read as "é"; a lone E9 doesn't, and the text of `TextFromAtom` stands.
    return decoded.utf8() == name ? FormString::fromText(decoded.handle()) : text;
}

bool IsOffState(CosObj value)
{
    return Cos.getObjectType(value) == CosKind::name && Cos.getNameAtom(value) == "Off"_atom;
}

FormString ReadableState(const FormString& state)
{
    const auto text = readEscapedName(state.toText().utf8());
    return text ? FormString{std::string_view{*text}, FormString::utf16} : state;
}

std::string MisspelledState(Atom state)
{
    constexpr char16_t lastOfOneByte = 0xFF, unknown = 0xFFFD;
    std::string misspelled;
    for (const char byte : std::string_view{Core.getAtomString(state)}) {
        const std::u16string letter{
            FormString{std::string_view{&byte, 1}, FormString::pdfDocEncoding}.toText().units()};
        // Codes up to 0xFF have no more than two hex digits, so there is nothing to misread and
        // the byte stays.
        if (letter.size() != 1 || letter[0] <= lastOfOneByte || letter[0] == unknown) {
            misspelled += byte;
            continue;
        }
        // The byte 0x9C is U+0153 in PDFDocEncoding, so the code is "153": its first two digits
        // make the byte 0x15, and "3" follows as a letter.
        const std::string code = FormatString("%x", letter[0]);
        misspelled += static_cast<char>(std::stoi(code.substr(0, 2), nullptr, 16));
        misspelled += code.substr(2);
    }
    return misspelled;
}

Atom StateFromText(const FormString& text)
{
    if (IsHostScriptJapanese())
        return Core.atomFromString(text.as(HostNameStringKind()).bytes().data());
    return Core.atomFromString(text.toText().utf8().c_str());
}

bool CanNameState(const FormString& exportValue)
{
    // "Off" is the name of the state that isn't chosen, so a widget with that name could never be
    // told to be on.
    if (exportValue.isEmpty() || StateFromText(exportValue) == "Off"_atom)
        return false;
    return IsHostScriptJapanese()
        || !hasOtherThanASCII(exportValue.as(FormString::pdfText).bytes());
}

Atom StateAtomForIndex(std::uint32_t index)
{
    return Core.atomFromString(std::to_string(index).c_str());
}

std::optional<std::uint32_t> IndexOfState(Atom state)
{
    const std::string_view name = state == Atom::none ? "" : Core.getAtomString(state);
    // Takes digits alone: "2" gives 2, while "-1", "2a" and an empty name give nothing.
    if (name.empty() || name.find_first_not_of("0123456789") != name.npos)
        return std::nullopt;
    return ParseInt(name);
}

FormString MakeValueString(CosObj value, FormString::Kind kind)
{
    const FormString text = Cos.getObjectType(value) == CosKind::name
        ? StateText(Cos.getNameAtom(value))
        : FormString::fromCosObj(value);
    return text.storedAs(kind);
}
