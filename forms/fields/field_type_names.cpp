/*
 * Translates between what a field's dictionary says and the finer types that the program works
 * with. GetFieldTypeOfDict reads FT and Ff, and for text fields also the name and PMD.
 * FieldTypeToFT and FlagsForNewField go the other way and give FT and flags for a type; the name
 * and PMD, on which service types and barcodes depend, aren't written here.
 */
#include "forms/fields/field_type_names.h"

#include "forms/appearance/inherited_entries.h"
#include "forms/fields/field.h"
#include "forms/util/pdf_objects.h"

#include <string_view>

namespace {

// The service marks each of its fields for the signer or for the sender.
struct ServiceField {
    std::string_view role;
    CachedAtom type;
};
ServiceField serviceFields[] = {
    {"signatureblock", {"ZqSigBlock"}}, // before the one that it begins with
    {"signature", {"ZqSig"}},
    {"initial", {"ZqInitial"}},
    {"title", {"ZqTitle"}},
    {"company", {"ZqCompany"}},
    {"fullname", {"ZqName"}},
    {"email", {"ZqEmail"}},
    {"date", {"ZqDate"}},
};

// Service fields are known by a part of their name: "_sv_signer_email2" contains
// "_sv_signer_email" and gives ZqEmail. Only the dictionary's own T is read, and a service name
// wins over PMD.
Atom textFieldType(CosObj dictionary)
{
    CosObj name = Cos.getDictEntry(dictionary, "T"_atom);
    if (Cos.getObjectType(name) == CosKind::string) {
        // With one byte for each character, the search also finds names that the file has in
        // UTF-16.
        const FormString plain
            = CloneFormStringAs(NewFormStringFromCosObj(name), FormString::pdfDocEncoding);
        for (ServiceField& field : serviceFields)
            for (const std::string_view side : {"_sv_signer_", "_sv_sender_"})
                if (plain.bytes().find(std::string{side}.append(field.role)) != std::string::npos)
                    return field.type;
    }
    return Cos.dictHasKey(dictionary, "PMD"_atom) ? "Barcode"_atom : "Tx"_atom;
}

}

Atom GetFieldTypeOfDict(CosObj dictionary)
{
    CosObj entry = GetInheritedEntry(dictionary, "FT"_atom);
    if (Cos.getObjectType(entry) != CosKind::name)
        return Atom::none;
    const Atom type = Cos.getNameAtom(entry);
    if (type == "Tx"_atom)
        return textFieldType(dictionary);
    if (type != "Btn"_atom && type != "Ch"_atom)
        return type;

    // A missing Ff, or one that is no integer, counts as 0: Btn is then a CheckBox and Ch a
    // ListBox.
    entry = GetInheritedEntry(dictionary, "Ff"_atom);
    const auto flags = static_cast<std::uint32_t>(
        Cos.getObjectType(entry) == CosKind::integer ? Cos.getInteger(entry) : 0);
    if (type == "Ch"_atom)
        return flags & flagCombo ? "ComboBox"_atom : "ListBox"_atom;
    // With both bits set, the pushbutton wins.
    return flags & flagPushbutton ? "Button"_atom
        : flags & flagRadio       ? "RadioButton"_atom
                                  : "CheckBox"_atom;
}

Atom WithoutServiceTypes(Atom type)
{
    for (ServiceField& field : serviceFields)
        if (type == field.type)
            return "Tx"_atom;
    return type;
}

Atom FieldTypeToFT(Atom type)
{
    if (type == "ListBox"_atom || type == "ComboBox"_atom)
        return "Ch"_atom;
    if (type == "Button"_atom || type == "RadioButton"_atom || type == "CheckBox"_atom)
        return "Btn"_atom;
    return type == "Barcode"_atom ? "Tx"_atom : WithoutServiceTypes(type);
}

std::uint32_t FlagsForNewField(Atom type, std::uint32_t flags)
{
    // The bits that tell the kinds apart lie above these twelve and are set from the type alone:
    // for a CheckBox, 0x10002 becomes 0x2.
    flags &= 0xFFF;
    if (type == "Button"_atom)
        return flags | flagPushbutton;
    if (type == "RadioButton"_atom)
        return flags | flagRadio | flagNoToggleToOff;
    if (type == "ComboBox"_atom)
        return flags | flagCombo;
    if (type == "Barcode"_atom)
        return flags | flagReadOnly | flagNoExport | flagMultiline | flagDoNotSpellCheck;
    return flags;
}
