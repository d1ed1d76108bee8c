/*
 * Finds the toolbar or menu picture for a field type by joining a picture name with an ending for
 * the size.
 */
#include "forms/tools/authoring/field_type_icons.h"

#include "forms/host/resources/resource_images.h"
#include "pellumo/api/core.h"

#include <string>
#include <string_view>

HostImage GetFieldTypeIcon(Atom type, FieldIconSize size)
{
    constexpr std::pair<std::string_view, const char*> pictures[] = {
        {"Tx", "A_TextInput"},
        {"Button", "A_Button"},
        {"RadioButton", "A_RadioButton"},
        {"CheckBox", "A_CheckBox"},
        {"ComboBox", "A_ComboBox"},
        {"ListBox", "A_ListBox"},
        {"Sig", "A_DigitalSignature"},
        {"Barcode", "A_Barcode"},
    };
    // No type means no picture, whereas a type missing from the table gets the unknown one in its
    // single size.
    if (type == Atom::none)
        return nullptr;
    // A small "Tx" becomes "A_TextInput_Sm_N.png"; any other size gives the large ending.
    const std::string ending = size == smallFieldIcon ? "_Sm_N.png" : "_Lg_N.png";
    for (const auto& [name, picture] : pictures)
        if (name == Core.getAtomString(type))
            return GetResourceImage((picture + ending).c_str());
    return GetResourceImage("C_Unknown_Md_N.png");
}
