/*
 * Finds the fields that hold something else now than when a signature locked them. For a signed
 * field it takes the names that the XFA form locks by it, opens the revision that was signed, and
 * compares the fields of those names there with those of the form. A field is told once, with its
 * value from the first such revision in which it differs. A form without XFA, or one that can't be
 * merged, yields an empty list.
 */
#include "forms/document/workflow/datasets/locked_changes.h"

#include "forms/document/formdata/signed_changes.h"
#include "forms/document/xfa_form/entries.h"
#include "forms/document/xfa_form/locks/field_lock.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/engine/base/exceptions.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/model/template_model.h"

#include <algorithm>
#include <optional>
#include <unordered_set>

namespace {

// What the signature fields of an XFA form lock, which the PDF doesn't say.
class LocksOfXFAForm {
public:
    explicit LocksOfXFAForm(PDDoc document)
        : document_(document)
    {
        if (!HasXFAForm(document))
            return;
        try {
            stored_.emplace(document);
            // When merge throws, `stored_` is already filled but `model_` is still null, so
            // findNames tests `model_` alone.
            model_ = stored_->merge();
        } catch (const xqException&) { // nobody can read the form
        }
    }

    std::unordered_set<std::u16string> findNames(CosObj signatureField)
    {
        std::unordered_set<std::u16string> names;
        if (!model_)
            return names;
        const FormString name = GetAllFields(document_, true)->computeFullName(signatureField);
        // These SOM expressions are relative to the model and are compared with the full names of
        // PDF fields as they are, so both must be spelt alike.
        for (const XFANode& node :
            FindXFANodesLockedBy(XFAFormNodes{*model_}.find(name.toText().utf8()),
                *GetXFATemplateModel(stored_->getAppModel())))
            names.insert(NewFormStringFromXQString(node->getSOMExpression(model_)).units());
        return names;
    }

private:
    const PDDoc document_;
    std::optional<XFAStoredValues> stored_;
    XFAFormModelImpl* model_ = nullptr;
};

}

std::vector<XFAOwnValue> ListChangedLockedValues(PDDoc form)
{
    std::vector<XFAOwnValue> changed;
    const std::vector<CosObj> signedFields = FindSignedFields(form);
    if (signedFields.empty())
        return changed;
    LocksOfXFAForm ownLocks{form};
    std::unordered_set<std::u16string> known;
    for (const CosObj signedField : signedFields) {
        const std::unordered_set<std::u16string> locked = ownLocks.findNames(signedField);
        if (locked.empty())
            continue;
        const SignedRevision revision{form, signedField};
        // Without a revision, or when it is the form itself, there is nothing to compare.
        if (!revision.get() || revision.get() == form)
            continue;
        GetAllFields(revision.get(), true)->forEachField(true, [&](CPDField* before) {
            const FormString name = before->getFullName();
            if (before->getType() == "Sig"_atom || before->getType() == "Button"_atom
                || !locked.contains(name.units()))
                return true;
            CPDField* const now = FindFieldByName(GetAllFields(form, true), name);
            const CAS::Text was = GetWholeValue(*before).toText();
            // The name goes into `known` only once a difference is found. A field that was 5 at
            // the first signature, 7 at the second and is 5 now equals the first revision, and is
            // told with the 7 of the second. One that is gone from the form is passed over.
            if (now && !IsSameFieldText(was.utf8(), GetWholeValue(*now).toText().utf8())
                && known.insert(name.units()).second)
                changed.push_back({name.toText(), GetToldValue(*before)});
            return true;
        });
    }
    return changed;
}
