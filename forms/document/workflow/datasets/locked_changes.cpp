#include "forms/document/workflow/datasets/locked_changes.h"

#include "forms/document/formdata/signed_changes.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/accessibility.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"

#include <algorithm>

std::vector<XFAOwnValue> ListChangedLockedValues(PDDoc form)
{
    std::vector<XFAOwnValue> changed;
    std::vector<SignatureLock> locks;
    for (const CosObj field : FindSignedFields(form))
        for (SignatureLock& lock : ReadSignatureLocks(field))
            locks.push_back(std::move(lock));
    if (locks.empty())
        return changed;
    const SignedRevision revision{form};
    if (!revision.get() || revision.get() == form)
        return changed;
    GetAllFields(revision.get(), true)->forEachField(true, [&](CPDField* before) {
        const FormString name = before->getFullName();
        if (before->getType() == "Sig"_atom || before->getType() == "Button"_atom
            || std::ranges::none_of(
                locks, [&](const SignatureLock& lock) { return lock.covers(name); }))
            return true;
        CPDField* const now = FindFieldByName(GetAllFields(form, true), name);
        const CAS::Text was = before->getValueKey(FormString::utf16).toText();
        if (now
            && !IsSameFieldText(was.utf8(), now->getValueKey(FormString::utf16).toText().utf8()))
            changed.push_back({name.toText(), HidePassword(*before, was)});
        return true;
    });
    return changed;
}
