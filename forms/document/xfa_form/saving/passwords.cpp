#include "forms/document/xfa_form/saving/passwords.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "pellumo/api/cos.h"

namespace {

bool isPassword(XFANodeImpl& field)
{
    return GetXFATag(PeekXFAChoice(&field, XFATag::ui)) == XFATag::passwordEdit;
}

}

HiddenPasswords::HiddenPasswords(const piDocumentContext& form)
    : HiddenPasswords(form.getFormModel())
{
}

HiddenPasswords::HiddenPasswords(const XFANode& formModel)
{
    hide(formModel);
}

HiddenPasswords::HiddenPasswords(PDDoc document)
{
    if (const piDocumentContext* const form = FindDocumentContext(document, true))
        hide(form->getFormModel());
}

std::vector<CAS::Text> ListMadePasswords(const piDocumentContext& form)
{
    std::vector<CAS::Text> names;
    const XFANode model = form.getFormModel();
    if (model)
        VisitFormFields(model, [&](XFANodeImpl& field) {
            XFANodeImpl* const own = isPassword(field) ? GetXFATemplateNode(field) : nullptr;
            if (own && !isPassword(*own) && !GetXFARawValueText(field).isEmpty())
                names.push_back(CAS::Text::fromUTF8(field.getSOMExpression(model.get()).c_str()));
            return true;
        });
    return names;
}

void HiddenPasswords::hide(const XFANode& formModel)
{
    if (!formModel)
        return;
    VisitFormFields(formModel, [&](XFANodeImpl& field) {
        if (isPassword(field))
            if (XFANodeImpl* data = GetXFABoundData(&field); data && !data->isMarked()) {
                data->setMarked(true);
                hidden_.emplace_back(data);
            }
        return true;
    });
}

HiddenPasswords::~HiddenPasswords()
{
    for (const XFANode& data : hidden_)
        data->setMarked(false);
}

// Not by forEachField, which does nothing when the document is saved from within another walk.
void LeaveOutPasswordsOfFields(PDDoc document, bool areLeftOut)
{
    CPDFieldTree* const tree = GetAllFields(document, true);
    for (std::uint32_t i = 0; tree && i < tree->getTerminalFieldCount(); ++i) {
        CPDField& field = *tree->getTerminalField(i);
        const CosObj dictionary = field.getDict();
        if (field.getType() != "Tx"_atom || !(field.getFlags() & flagPassword)
            || Cos.getObjectType(dictionary) != CosKind::dictionary)
            continue;
        for (const Atom key : {"V"_atom, "RV"_atom, "AP"_atom})
            Cos.setDictKeyFlag(dictionary, key, areLeftOut);
    }
}
