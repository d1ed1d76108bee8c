/*
 * Converts names and values between the encoding that form data name and the text that PDF uses. A
 * DataEncoding pairs a script code with a name: an unknown name leaves both unset, PDFDocEncoding
 * is known but converts nothing, and the others convert. DecodeFields takes the encoding from the
 * FDF dictionary, then walks the fields and their children and replaces names and values in place.
 */
#include "forms/document/formdata/data_encoding.h"

#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/stream_data.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pelu_view.h"

#include <unordered_set>
#include <utility>

namespace {

struct Encoding {
    const char* name; // in PDF
    ScriptCode script;
    const char* charset = "";
};
// The last three share unconvertedScript, so the script alone can't tell them apart; encode and
// decode look at the name for the UTF encodings.
constexpr Encoding encodings[] = {{"Shift-JIS", japaneseScript, "shift_jis"},
    {"BigFive", traditionalChineseScript, "big5"}, {"UHC", koreanScript, "euc-kr"},
    {"GBK", simplifiedChineseScript, "gbk"}, {"PDFDocEncoding", unconvertedScript},
    {"utf-8", unconvertedScript, "utf-8"}, {"utf-16", unconvertedScript, "utf-16be"}};

// Newer FDF have the names of these with an underscore.
Atom ownNameOf(Atom name)
{
    for (const auto& [newer, own] : {std::pair{"utf_8", "utf-8"}, {"utf_16", "utf-16"}})
        if (name == Core.atomFromString(newer))
            return Core.atomFromString(own);
    return name;
}

}

ScriptCode GetScriptForEncodingName(Atom name)
{
    for (const Encoding& known : encodings)
        if (name == Core.atomFromString(known.name))
            return known.script;
    return noScript;
}

// The script has to be set first, as the name depends on it; the class declares them in that
// order. "utf_8" becomes "utf-8" and converts, while PDFDocEncoding keeps a script but gets no
// name, so that it is named and yet does not convert.
DataEncoding::DataEncoding(Atom name)
    : script_{GetScriptForEncodingName(ownNameOf(name))}
    , name_{script_ == noScript || name == "PDFDocEncoding"_atom ? Atom::none : ownNameOf(name)}
{
}

DataEncoding DataEncoding::forText(const FormString& sample, const std::u16string& whole)
{
    const std::int32_t wanted = ASExtra.getTextScript(
        sample.toText().handle(), ASExtra.getEncodingScript(PeluView.getAppEncoding()));
    CAS::Text text, readBack;
    text.setFromUnicode(whole);
    for (const auto& [name, script, charset] : encodings) {
        if (script != wanted || script == unconvertedScript)
            continue;
        // The whole text goes into the script's bytes and back. A character that the encoding
        // lacks does not return as it was, the comparison fails, and the result is an encoding
        // that converts nothing.
        readBack.setFromBytesEx(
            text.getBytesCopy(CAS::TextFormat::script, script), CAS::TextFormat::script, script);
        if (readBack.units() == whole)
            return DataEncoding{Core.atomFromString(name)};
    }
    return DataEncoding{Atom::none};
}

std::string DataEncoding::charset() const
{
    for (const Encoding& known : encodings)
        if (converts() && name_ == Core.atomFromString(known.name))
            return known.charset;
    return {};
}

std::string DataEncoding::encode(const FormString& text) const
{
    if (!converts())
        return std::string{text.bytes()};
    if (name_ == "utf-8"_atom)
        return text.toText().utf8();
    if (name_ != "utf-16"_atom)
        return text.toText().getBytesCopy(CAS::TextFormat::script, script_);
    // Each unit is written with its high byte first and no mark in front: U+0416 gives the bytes
    // 04 and 16. A surrogate pair is simply two units.
    std::string bytes;
    for (const char16_t unit : text.units())
        bytes += {static_cast<char>(unit >> 8), static_cast<char>(unit)};
    return bytes;
}

FormString DataEncoding::decode(CosObj stored) const
{
    // Text that is recognised as UTF-16 by itself overrides the encoding that the data name.
    const FormString marked = FormString::fromCosObj(stored);
    if (!converts() || marked.kind() == FormString::utf16)
        return marked;
    // Without a mark, each byte counts: UTF-16 has zeros.
    std::string bytes;
    if (Cos.getObjectType(stored) == CosKind::stream) {
        bytes = ReadStreamData(stored);
    } else {
        std::int32_t length = 0;
        const char* const first = Cos.getStringBytes(stored, &length);
        bytes.assign(first, static_cast<std::size_t>(length));
    }
    CAS::Text text;
    if (script_ != unconvertedScript)
        text.setFromBytesEx(bytes, CAS::TextFormat::script, script_);
    else
        text.setFromBytesEx(bytes, CAS::TextFormat::unicode,
            name_ == "utf-8"_atom ? CAS::unicodeUTF8 : CAS::unicodeBigEndian);
    return FormString::fromText(text.handle());
}

// Each is decoded once, however many others name it as their child.
static void decodeFields(const std::vector<CosObj>& fields, const DataEncoding& encoding,
    std::unordered_set<CosObj>& seen, int depth)
{
    // Fields at depths 0 to 250 are decoded and deeper ones left alone, which bounds the
    // recursion.
    constexpr int deepest = 250;
    // Gives back the same object where there is nothing to convert, and the caller then skips the
    // write. Numbers become strings even without a named encoding, so 12 turns into the text "12";
    // names, as those of check box states, stay names.
    const auto decode = [&](CosObj value) {
        const CosDoc document = Cos.getObjectDoc(value);
        switch (Cos.getObjectType(value)) {
        case CosKind::string:
            return encoding.converts()
                ? NewStringObject(document, encoding.decode(value).as(FormString::pdfText).bytes())
                : value;
        case CosKind::integer:
        case CosKind::fixed:
            return NewStringObject(
                document, FormString::fromCosObj(value).as(FormString::pdfText).bytes());
        default:
            return value;
        }
    };
    for (const CosObj field : fields) {
        // The insertion comes last, so a field that was too deep on one path is not marked as seen
        // and can still be decoded on a shorter one.
        if (!IsDict(field) || depth > deepest || !seen.insert(field).second)
            continue;
        for (const Atom key : {"T"_atom, "V"_atom}) {
            const CosObj entry = Cos.getDictEntry(field, key);
            if (const CosObj text = decode(entry); text != entry)
                Cos.putDictEntry(field, key, text);
            // An array passes through decode unchanged, so its items are converted here, each put
            // back in its own place.
            for (std::int32_t place = 0; const CosObj each : GetArrayItems(entry))
                Cos.putArrayItem(entry, place++, decode(each));
        }
        decodeFields(
            GetArrayItems(Cos.getDictEntry(field, "Kids"_atom)), encoding, seen, depth + 1);
    }
}

void DecodeFields(CosDoc fdf)
{
    const CosObj data = Cos.getDictEntry(Cos.getDocRoot(fdf), "FDF"_atom);
    const CosObj name
        = IsDict(data) ? Cos.getDictEntry(data, "Encoding"_atom) : Cos.getNullObject();
    // An entry that is absent or not a name counts as no encoding. The walk below still takes
    // place, for the sake of the numbers.
    const DataEncoding encoding{
        Cos.getObjectType(name) == CosKind::name ? Cos.getNameAtom(name) : Atom::none};
    std::unordered_set<CosObj> seen;
    if (IsDict(data))
        decodeFields(GetArrayItems(Cos.getDictEntry(data, "Fields"_atom)), encoding, seen, 0);
}
