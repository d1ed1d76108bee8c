/*
 * Translates between the names that a form field's type goes by, with the table `fieldTypes` as
 * the common source. GetFieldTypeOfDict leads from a dictionary to a type: it reads `FT`, then the
 * flags of buttons and choices, or the name and `PMD` of text fields. The other functions start
 * from a type or a script name and look up its row. A type without a row is allowed: it comes back
 * unchanged, or yields false, a zero size or no flags of its own.
 */
#include "forms/fields/tree/field_type_names.h"

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/type_defaults.h"
#include "forms/host/preferences/preferences.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <string>

namespace {

// A row has either a script name or a service role, never both. A non-empty serviceRole is what
// marks a type as one of the e-signature service's, so a new row must leave it empty unless it is
// meant as such.
struct FieldType {
    CachedAtom type;
    CachedAtom fileType;
    std::int32_t title;
    int width, height; // of a new widget, in points
    std::uint32_t newFlags;
    std::string_view scriptName;
    std::string_view serviceRole; // what the e-signature service calls its field
};
FieldType fieldTypes[] = {
    {{"Button"}, {"Btn"}, IDS_WIDGET_BUTTON, 72, 20, flagPushbutton, "button", {}},
    {{"CheckBox"}, {"Btn"}, IDS_WIDGET_CHECKBOX, 18, 18, 0, "checkbox", {}},
    {{"RadioButton"}, {"Btn"}, IDS_WIDGET_RADIO, 18, 18, flagRadio | flagNoToggleToOff,
        "radiobutton", {}},
    {{"ComboBox"}, {"Ch"}, IDS_WIDGET_COMBO, 72, 20, flagCombo, "combobox", {}},
    {{"ListBox"}, {"Ch"}, IDS_WIDGET_LIST_BOX, 100, 72, 0, "listbox", {}},
    {{"Tx"}, {"Tx"}, IDS_WIDGET_TEXT, 150, 22, 0, "text", {}},
    {{"Barcode"}, {"Tx"}, IDS_WIDGET_BARCODE, 150, 22,
        flagReadOnly | flagNoExport | flagMultiline | flagDoNotSpellCheck, "barcode", {}},
    {{"Sig"}, {"Sig"}, IDS_WIDGET_SIGNATURE, 150, 32, 0, "signature", {}},
    // The first of these comes before the one that it begins with.
    {{"ZqSigBlock"}, {"Tx"}, IDS_WIDGET_ZQSIGBLOCK, 150, 44, 0, {}, "signatureblock"},
    {{"ZqSig"}, {"Tx"}, IDS_WIDGET_ZQSIG, 150, 22, 0, {}, "signature"},
    {{"ZqInitial"}, {"Tx"}, IDS_WIDGET_ZQINITIAL, 150, 22, 0, {}, "initial"},
    {{"ZqTitle"}, {"Tx"}, IDS_WIDGET_ZQTITLE, 150, 22, 0, {}, "title"},
    {{"ZqCompany"}, {"Tx"}, IDS_WIDGET_ZQCOMPANY, 150, 22, 0, {}, "company"},
    {{"ZqName"}, {"Tx"}, IDS_WIDGET_ZQNAME, 150, 22, 0, {}, "fullname"},
    {{"ZqEmail"}, {"Tx"}, IDS_WIDGET_ZQEMAIL, 150, 22, 0, {}, "email"},
    {{"ZqDate"}, {"Tx"}, IDS_WIDGET_ZQDATE, 150, 22, 0, {}, "date"},
};

// Null for a type that there is not.
FieldType* find(Atom type)
{
    // The table is searched from the top, which is cheap enough for its few rows.
    const auto found
        = std::ranges::find_if(fieldTypes, [type](FieldType& known) { return known.type == type; });
    return found == std::end(fieldTypes) ? nullptr : found;
}

// Expects a dictionary whose `FT` is `Tx`. `T` and `PMD` are read from the dictionary itself, not
// from its parents. The name is tried first, so a service field that also has `PMD` keeps its
// service type.
Atom textFieldType(CosObj dictionary)
{
    CosObj name = Cos.getDictEntry(dictionary, "T"_atom);
    if (Cos.getObjectType(name) == CosKind::string) {
        // A name may be stored as UTF-16. In PDFDocEncoding each of these ASCII characters is one
        // byte, so that the searches below work on either form.
        const FormString plain = FormString::fromCosObj(name).as(FormString::pdfDocEncoding);
        // The service marks each of its fields for the signer or for the sender.
        if (plain.bytes().find("_sv_s") != std::string::npos)
            for (FieldType& field : fieldTypes)
                for (const std::string_view side : {"_sv_signer_", "_sv_sender_"})
                    if (!field.serviceRole.empty()
                        && plain.bytes().find(std::string{side}.append(field.serviceRole))
                            != std::string::npos)
                        return field.type;
    }
    return Cos.dictHasKey(dictionary, "PMD"_atom) ? "Barcode"_atom : "Tx"_atom;
}

}

bool IsFieldType(Atom type)
{
    return find(type) != nullptr;
}

Atom GetFieldTypeOfDict(CosObj dictionary)
{
    // A widget below its field often has no `FT` of its own, hence the search through the parents.
    CosObj entry = GetInheritedEntry(dictionary, "FT"_atom);
    if (Cos.getObjectType(entry) != CosKind::name)
        return Atom::none;
    const Atom type = Cos.getNameAtom(entry);
    if (type == "Tx"_atom)
        return textFieldType(dictionary);
    // Signatures leave here, and so does a name that the table doesn't know: `/FT /Other` gives
    // "Other", for which IsFieldType is false.
    if (type != "Btn"_atom && type != "Ch"_atom)
        return type;

    // Flags may be inherited too. Missing ones, or an entry that is no integer, count as 0, which
    // makes a list box or a check box.
    entry = GetInheritedEntry(dictionary, "Ff"_atom);
    const auto flags = static_cast<std::uint32_t>(
        Cos.getObjectType(entry) == CosKind::integer ? Cos.getInteger(entry) : 0);
    if (type == "Ch"_atom)
        return flags & flagCombo ? "ComboBox"_atom : "ListBox"_atom;
    // The pushbutton flag is tested first and wins where the radio flag is set as well.
    return flags & flagPushbutton ? "Button"_atom
        : flags & flagRadio       ? "RadioButton"_atom
                                  : "CheckBox"_atom;
}

Atom WithoutServiceTypes(Atom type)
{
    const FieldType* known = find(type);
    return known && !known->serviceRole.empty() ? "Tx"_atom : type;
}

Atom FieldTypeToFT(Atom type)
{
    FieldType* known = find(type);
    return known ? Atom{known->fileType} : type;
}

Atom FieldTypeFromScriptName(std::string_view name)
{
    // Service types have an empty script name. Without the test for an empty `name`, that would
    // match the first of them, "ZqSigBlock".
    for (FieldType& known : fieldTypes)
        if (!name.empty() && known.scriptName == name)
            return known.type;
    return Atom::none;
}

bool GetFieldTypeDisplayName(Atom type, HostText text)
{
    const FieldType* known = find(type);
    if (known)
        LoadUIString(known->title, text);
    return known != nullptr;
}

void GetDefaultWidgetSize(Atom type, Fixed& width, Fixed& height)
{
    const FieldType* known = find(type);
    // Both results are set before the preference is read, so they stand when it doesn't have
    // exactly two numbers.
    width = fixedFromInt(known ? known->width : 0);
    height = fixedFromInt(known ? known->height : 0);
    // The height is kept with the sign that it has from top to bottom.
    const std::vector<PrefValue> size
        = ReadPref(TypeDefaultsSection(type).c_str(), "WidgetSize", "xx");
    if (size.size() == 2) {
        width = PeluSupport.floatToFixed(std::get<double>(size[0]));
        height = -PeluSupport.floatToFixed(std::get<double>(size[1]));
    }
}

std::uint32_t FlagsForNewField(Atom type, std::uint32_t flags)
{
    const FieldType* known = find(type);
    // Keeps the low twelve bits of `flags` and adds those of the row; higher bits that the caller
    // passes are dropped.
    return (flags & 0xFFF) | (known ? known->newFlags : 0);
}
