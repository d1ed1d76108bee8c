/*
 * Implements the field side of a radio button group: its type names, its reset and the naming of
 * new buttons. When a widget is created without an on state, it asks the field for a name, and the
 * field looks for one among the export values of the widgets that exist by then. A reset goes
 * through the nodes of the XFA form where there is one, and otherwise through the check box base
 * class.
 */
#include "forms/fields/kinds/radio_button/radio_field.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/tree/field_types.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

std::unique_ptr<CPDField> NewRadioField(
    CPDFieldTree& tree, CosObj dictionary, const FormString& fullName)
{
    return std::make_unique<CRadioField>(tree, dictionary, fullName);
}

Atom CRadioField::getType() const
{
    return "RadioButton"_atom;
}

FormString CRadioField::getScriptTypeName() const
{
    return FormString::plain("radiobutton");
}

bool CRadioField::resetToDefault(bool checkPermissions)
{
    PDDoc document = getDocument();
    if (checkPermissions
        && PDModel.checkDocPermission(document, permissionForm, fillInOperation, nullptr) != 0)
        raiseHostError(errNotPermitted);
    XFAFormOfFields* context = FindXFAFormOfFields(document, true);
    // Permission was settled above, so the base class need not check it again.
    if (!context)
        return CChkBxBasedField::resetToDefault(false);
    forEachWidget([&](CWidget& widget) {
        if (const XFANode node = context->findNode(widget.getAnnot()))
            XFAFormModelImpl::require(*node).resetFields(node.get());
    });
    return true;
}

void CRadioField::removeWidget(std::uint32_t index)
{
    CChkBxBasedField::removeWidget(index);
    // The removed button may have freed a low number. If Choice2 goes from Choice1 to Choice3, the
    // next new button is Choice2 again.
    firstFreeNumber_ = 1;
}

void CRadioField::createWidget(PDAnnot annotation, std::uint32_t index)
{
    auto made = std::make_unique<CRadioWidget>(*this, annotation, index);
    // The reference outlives the move below, since the pointer changes hands and the object stays
    // where it is.
    CRadioWidget& widget = *made;
    widgets_[index] = std::move(made);
    if (widget.getOnState() == Atom::none)
        widget.takeNewName(); // which may be announced to listeners that look at the widget
}

std::uint32_t CRadioField::countWidgetsWithExportValue(const FormString& value)
{
    // With an Opt entry the export values are texts apart from the state names, so the texts are
    // compared; without it the state name itself is the export value.
    const bool hasOptions = Cos.dictHasKey(getDict(), "Opt"_atom);
    const Atom state = value ? StateFromText(value) : Atom::none;
    const auto exportsValue = [&](const std::unique_ptr<CWidget>& widget) {
        auto* button = static_cast<CChkBxBasedWidget*>(widget.get());
        if (!button)
            return false;
        return hasOptions ? button->getExportValue() == value : button->getOnState() == state;
    };
    return static_cast<std::uint32_t>(std::ranges::count_if(widgets_, exportsValue));
}

FormString CRadioField::nameNewButton()
{
    const FormString base = FormString::fromResource(IDS_RADIO_ON).as(HostNameStringKind());
    // The counter stays on the number it returns. The next call tests that number again and passes
    // it only if a button has really taken it.
    for (;; ++firstFreeNumber_) {
        FormString name = base;
        name.appendCString(std::to_string(firstFreeNumber_).c_str());
        if (countWidgetsWithExportValue(name) == 0)
            return name;
    }
}
