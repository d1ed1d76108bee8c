#include "forms/document/pageview/documents/password_fields.h"

#include "forms/document/pageview/documents/damage_held_back.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/template/queries/field_visiting.h"

#include <vector>

namespace {

// These two tell whether there was a password.

bool clearPasswordsOfXFAForm(const piDocumentContext& context)
{
    bool found = false;
    // Unguarded, so that no password is saved from within another walk either.
    VisitFormFields(context.getFormModel(), [&](XFANodeImpl& field) {
        if (GetXFATag(PeekXFAChoice(&field, XFATag::ui)) == XFATag::passwordEdit
            && field.isPropertySpecified(XFATag::value)) {
            if (auto* const own = castObject<XFAFormFieldImpl>(&field))
                own->resetToDefault(); // in the form's data, too
            found = true;
        }
        return true;
    });
    return found;
}

void resetPassword(CPDField& field)
{
    const FieldGuard guard{field};
    tryHost([&] { field.resetToDefault(false); });
    // A validation script may refuse the default value, but it doesn't keep a secret in the file.
    if (!guard
        || CosObjectsEquivalent(Cos.getDictEntry(field.getDict(), "V"_atom), field.getDVKey()))
        return;
    for (const Atom key : {"V"_atom, "RV"_atom})
        Cos.removeDictEntry(field.getDict(), key);
    field.regenerateAppearances({}, false);
}

// Whether the field says something else than an emptied one would. Saving a signed form must not
// change fields for nothing.
bool hasPassword(CPDField& field)
{
    const CosObj value = Cos.getDictEntry(field.getDict(), "V"_atom), standard = field.getDVKey();
    return !IsNull(Cos.getDictEntry(field.getDict(), "RV"_atom))
        || !(CosObjectsEquivalent(value, standard)
            || (IsBlankValue(value) && IsBlankValue(standard)));
}

// Not by forEachField, which does nothing when the document is saved from within another walk.
bool clearPasswordsOfFields(CPDFieldTree& tree)
{
    const DamageHeldBack damage{tree};
    std::vector<FormString> names;
    for (std::uint32_t i = 0; i < tree.getTerminalFieldCount(); ++i)
        if (CPDField* field = tree.getTerminalField(i); field->getType() == "Tx"_atom
            && (field->getFlags() & flagPassword) && hasPassword(*field))
            names.push_back(field->getFullName());
    for (const FormString& name : names)
        if (CPDField* field = FindFieldByName(&tree, name))
            tryHost([&] { resetPassword(*field); });
    return !names.empty();
}

}

void ClearPasswordFields(PDDoc document)
{
    piDocumentContext* context = FindDocumentContext(document, true);
    // Its passwords are in its data alone, and are left out when those are written.
    if (context && context->usesZazoFormLayout())
        return;
    // The form's own, too, where other fields only show them: scripts may keep those from
    // following.
    bool found = context && clearPasswordsOfXFAForm(*context);
    CPDFieldTree* tree = GetAllFields(document, true);
    found |= tree && clearPasswordsOfFields(*tree);
    if (context && found)
        context->hasClearedPasswords = true;
}
