/*
 * Holds the host's starting menus as constant tables. A menu spans an array of items, and an item
 * may point to a further menu, so the whole tree is reached from formsMenu and formTasksMenu.
 * Everything has static storage, hence the references and the span handed out stay valid for the
 * whole run.
 */
#include "pellumo/ui/host_menus.h"

namespace pellumo::ui {
namespace {

// Serves both as the items of the "Form Tools" submenu and as the answer of fieldTools, so a type
// added here turns up in both.
constexpr MenuItemDescription fieldToolItems[] = {
    {"Tx", "Text Field"},
    {"CheckBox", "Check Box"},
    {"RadioButton", "Radio Button"},
    {"ListBox", "List Box"},
    {"ComboBox", "Dropdown"},
    {"Button", "Button"},
    {"Sig", "Digital Signature"},
    {"Barcode", "Barcode"},
    {"ZqSig", "E-Signature"},
    {"ZqSigBlock", "E-Signature Block"},
    {"ZqInitial", "Initials"},
    {"ZqTitle", "Signer's Title"},
    {"ZqCompany", "Signer's Company"},
    {"ZqName", "Signer's Name"},
    {"ZqEmail", "Signer's Email"},
    {"ZqDate", "Date of Signing"},
};
// Has no title of its own: the item in formsItems that points here carries the words "Form Tools".
constexpr MenuDescription fieldToolsMenu{"PeluForm:FormToolsMenu", fieldToolItems};

constexpr MenuItemDescription editFieldsItems[] = {
    {"PeluForm:Forms_EditFieldProperties", "Field Properties..."},
    {"PeluForm:Forms_DuplicateField", "Duplicate Across Pages..."},
    {"PeluForm:Forms_PlaceMultipleFields", "Place Multiple Fields..."},
    {"PeluForm:Forms_SetTabOrder", "Show Tab Numbers"},
    {"PeluForm:Forms_CalcOrder", "Set Field Calculation Order..."},
};
constexpr MenuDescription editFieldsMenu{"PeluForm:EditFieldsMenu", editFieldsItems};

// Has to follow the two submenus, whose addresses it takes. An item without a third value keeps a
// null submenu and is a plain command, as "Clear Form" is.
constexpr MenuItemDescription formsItems[] = {
    {"PeluForm:Forms_CreateNewForm", "Create New Form..."},
    {"PeluForm:Forms_CreateFormFromFile", "Create Form from File..."},
    {"PeluForm:Forms_EditFormInPellumo", "Add or Edit Fields..."},
    {"Zorvik:FindsFormFields", "Detect Form Fields"},
    {"PeluForm:Forms_FormToolsSubmenu", "Form Tools", &fieldToolsMenu},
    {"PeluForm:Forms_EditFields", "Edit Fields", &editFieldsMenu},
    {"PeluForm:Forms_PageTemplate", "Page Templates..."},
    {"PeluForm:Forms_DistributeForm", "Distribute Form..."},
    {"PeluForm:Forms_CompileFormData", "Compile Returned Forms..."},
    {"PeluForm:Forms_ImportData", "Import Data..."},
    {"PeluForm:FormData_ExportData", "Export Data..."},
    {"PeluForm:Advanced_CreateSpreadsheet", "Merge Data Files into Spreadsheet..."},
    {"PeluForm:Forms_TrackReturnedForms", "Track Forms..."},
    {"PeluForm:Forms_Hightlight", "Highlight Fields"},
    {"PeluForm:Forms_ClearForm", "Clear Form"},
};
constexpr MenuDescription formsMenu{"PeluForm:TopLevelFormsMenu", formsItems, "Forms"};

// These names have no prefix, unlike "PeluForm:Forms_ClearForm" above, and a lookup has to use
// them just so.
constexpr MenuItemDescription formTasksItems[] = {
    {"Task_CreateForm", "Create a Form"},
    {"Task_EditForm", "Add or Edit Fields"},
    {"Task_DistributeForm", "Distribute a Form"},
    {"Task_TrackReturnedForm", "Track Returned Forms"},
};
constexpr MenuDescription formTasksMenu{"FormTasksMenu", formTasksItems, "Form Tasks"};

}

const MenuDescription& formsMenuDescription()
{
    return formsMenu;
}

const MenuDescription& formTasksMenuDescription()
{
    return formTasksMenu;
}

std::span<const MenuItemDescription> fieldTools()
{
    return fieldToolItems;
}

}
