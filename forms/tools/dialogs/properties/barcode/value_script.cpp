/*
 * Builds the generated barcode scripts from fixed pieces and recognises them by the same pieces. A
 * script is a head, the list of field names, an address for XFDF only, and a tail. Detection
 * compares just head and tail, so names and address may vary in between. Both directions use
 * headOf and tailOf, which keeps them in agreement. Any change to the fixed texts would make
 * scripts already stored in documents count as custom.
 */
#include "forms/tools/dialogs/properties/barcode/value_script.h"

#include "forms/fields/formats/script_literals.h"

namespace {

using namespace std::literals;

// A null aFields takes in every field, an empty list none, and buttons are left out in either
// case. With fields a = 1 and b = 2 and names wanted, the result is a, tab, b, line feed, 1, tab,
// 2.
constexpr auto tabFunctions = uR"(function bMemberOf(strName, aStrNames)
{
    for (var nMembIdx in aStrNames)
    {
        if (strName == aStrNames[nMembIdx])
            return true;
    }
    return false;
}

function strTabDelimited(oParam)
{
    var bNeedTab = false;
    var strNames = "";
    var strValues = "";
    for (var i = 0; i < oParam.oDoc.numFields; ++i)
    {
        var strFieldName = oParam.oDoc.getNthFieldName(i);
        if ((null == oParam.aFields || bMemberOf(strFieldName, oParam.aFields))
            && (null == oParam.strXclField || strFieldName != oParam.strXclField)
            && (oParam.oDoc.getField(strFieldName).type != "button"))
        {
            if (bNeedTab)
            {
                if (oParam.bFieldNames)
                    strNames += "\t";
                strValues += "\t";
            }
            if (oParam.bFieldNames)
                strNames += strFieldName;
            strValues += oParam.oDoc.getField(strFieldName).value;
            bNeedTab = true;
        }
    }
    if (oParam.bFieldNames)
        return strNames + "\n" + strValues;
    else
        return strValues;
}

)"sv;

// The value becomes a single space when the viewer is too old or the expression throws, so no
// stale data stays in the barcode.
constexpr auto beforeValue = uR"(try
{
    if ( app.viewerVersion >= ZRVK.PMD_Need_Version )
        event.value = )"sv;

constexpr auto afterValue = uR"(;
    else event.value = " ";
}
catch (e)
{
    event.value = " ";
})"sv;

constexpr auto listOpener = u"aFields: ["sv;

// The line ends of the raw strings become CR LF: "try" with its line end grows from 4 units to 5.
// The \n and \t inside the scripts' own string literals are a backslash and a letter here and stay
// untouched.
std::u16string withCRLF(std::initializer_list<std::u16string_view> pieces)
{
    std::u16string text;
    for (const std::u16string_view piece : pieces)
        for (const char16_t unit : piece)
            text.append(unit == u'\n' ? u"\r" : u"").push_back(unit);
    return text;
}

std::u16string headOf(BarcodeEncoding encoding)
{
    return encoding == BarcodeEncoding::xfdf
        ? withCRLF({beforeValue, u"this.exportAsXFDFStr({"})
        : withCRLF({tabFunctions, beforeValue, u"strTabDelimited({oDoc: this, "});
}

std::u16string tailOf(BarcodeEncoding encoding)
{
    return withCRLF({encoding == BarcodeEncoding::xfdf ? u""
            : encoding == BarcodeEncoding::values      ? u", bFieldNames: false"
                                                       : u", bFieldNames: true",
        u"})", afterValue});
}

}

std::u16string BuildBarcodeValueScript(BarcodeEncoding encoding, std::span<const FormString> fields,
    std::u16string_view href, std::u16string_view present)
{
    if (encoding != BarcodeEncoding::custom) {
        // The list is written even without fields, as "aFields: []", so ReadBarcodeScriptFields
        // finds its opener in each generated script.
        std::u16string script
            = headOf(encoding).append(listOpener) + QuoteFieldNames(fields) + u"]";
        if (encoding == BarcodeEncoding::xfdf)
            script += u", cHRef: " + QuoteForScript(href);
        return script + tailOf(encoding);
    }
    if (present.empty())
        return withCRLF({beforeValue, u"\"Barcode Value\"", afterValue});
    // The comment goes only before a generated script. A script that has it is already custom, so
    // a second pass adds nothing. The rest, with its field list, is kept.
    const bool isGenerated = DetectBarcodeValueMode(present) != BarcodeEncoding::custom;
    return std::u16string{isGenerated ? u"/* Customize: */\r\n" : u""}.append(present);
}

BarcodeEncoding DetectBarcodeValueMode(std::u16string_view script)
{
    using enum BarcodeEncoding;
    // Both ends are needed. The two tab forms have the same head and differ only in the tail,
    // while the XFDF tail is also the end of both tab tails and is told apart by the head.
    for (const BarcodeEncoding encoding : {xfdf, values, namesAndValues})
        if (script.starts_with(headOf(encoding)) && script.ends_with(tailOf(encoding)))
            return encoding;
    return custom;
}

std::vector<FormString> ReadBarcodeScriptFields(std::u16string_view script)
{
    // The search for the list starts at the assignment, which skips the functions before it. If
    // there is no assignment, the start is npos and the search finds nothing.
    const std::size_t list = script.find(listOpener, script.find(u"event.value = "));
    if (list == script.npos)
        return {};
    return ReadScriptStrings(script.substr(list + listOpener.size()));
}
