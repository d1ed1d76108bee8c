#include "forms/document/xfa_form/editors/button_editors.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/host_editors.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"

void SetXFAEditCursor()
{
    constexpr std::int32_t hand = 1100;
    PeluView.setCursor(PeluView.getStandardCursor(hand));
}

bool ConfirmXFACalculateOverride(const XFAClientEditor& editor)
{
    const XFANode field = editor.getManager().getFocusFormNode();
    piDocumentContext& form = editor.getManager().getDisplay().getForm();
    return field && form.fields().confirmCalculateOverride(field);
}

void piXFAButtonEditor::setCursor()
{
    SetXFAEditCursor();
}

void piXFACheckEditor::setCursor()
{
    SetXFAEditCursor();
}

bool piXFACheckEditor::mayOverrideCalculation()
{
    return ConfirmXFACalculateOverride(*this);
}

void piXFARadioEditor::setCursor()
{
    SetXFAEditCursor();
}

bool piXFARadioEditor::mayOverrideCalculation()
{
    const XFANode node = GetRadioGroup(getField());
    auto* const group = castObject<XFAExclGroupImpl>(node.get());
    XFAFieldMirror& fields = getManager().getDisplay().getForm().fields();
    return !group
        || (fields.confirmCalculateOverride(node)
            && std::ranges::all_of(group->getMembers(),
                [&](const XFAField& field) { return fields.confirmCalculateOverride(field); }));
}
