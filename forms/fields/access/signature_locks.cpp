#include "forms/fields/access/signature_locks.h"

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/pd_model.h"

#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace {

std::string lockKeyOf(const FormString& name)
{
    return std::string{name.as(FormString::utf16).bytes()};
}

// Whoever is named speaks for all below it.
class SignatureLock {
public:
    explicit SignatureLock(CosObj lock) // or what the signature itself says of it
        : action_(Cos.getNameAtom(Cos.getDictEntry(lock, "Action"_atom)))
    {
        const CosObj names = Cos.getDictEntry(lock, "Fields"_atom);
        if (IsArray(names))
            for (const CosObj name : GetArrayItems(names))
                names_.insert(lockKeyOf(FormString::fromCosObj(name)));
    }

    bool covers(CPDField& field) const
    {
        if (action_ == "All"_atom)
            return true;
        bool isNamed = false;
        for (CPDField* each = &field; each && !isNamed && !names_.empty(); each = each->getParent())
            isNamed = names_.contains(lockKeyOf(each->getFullName()));
        return action_ == "Include"_atom ? isNamed : action_ == "Exclude"_atom && !isNamed;
    }

private:
    Atom action_;
    std::unordered_set<std::string> names_;
};

using SignatureLocks = std::vector<SignatureLock>;

bool addLocksOf(PDDoc document, CosObj field, void* locks)
{
    const auto add = [&](CosObj lock) {
        if (IsDict(lock)
            && Cos.getObjectType(Cos.getDictEntry(lock, "Action"_atom)) == CosKind::name)
            static_cast<SignatureLocks*>(locks)->emplace_back(lock);
    };
    if (!DigSigHFT.isSigFieldSigned(document, field, nullptr))
        return true;
    add(Cos.getDictEntry(field, "Lock"_atom));
    // Other programs may have locked what the field doesn't ask for.
    const CosObj references
        = Cos.getDictEntry(GetInheritedEntry(field, "V"_atom), "Reference"_atom);
    if (IsArray(references))
        for (const CosObj reference : GetArrayItems(references))
            if (IsDict(reference)
                && Cos.getNameAtom(Cos.getDictEntry(reference, "TransformMethod"_atom))
                    == "FieldMDP"_atom)
                add(Cos.getDictEntry(reference, "TransformParams"_atom));
    return true;
}

std::unordered_map<PDDoc, SignatureLocks>& allLocks()
{
    static std::unordered_map<PDDoc, SignatureLocks> all;
    return all;
}

// Each look at a field's flags asks for them.
const SignatureLocks& locksOf(PDDoc document)
{
    const auto [known, isNew] = allLocks().try_emplace(document);
    SignatureLocks& locks = known->second;
    if (!isNew || !DigSigHFT)
        return locks;
    const CosObj form = GetFormDict(PDModel.getCosDoc(document));
    if (IsDict(form) && !Cos.dictHasKey(form, "XFA"_atom))
        tryHost([&] { DigSigHFT.enumSigFields(document, hostCallback<addLocksOf>(), &locks); });
    return locks;
}

}

bool IsLockedBySignature(CPDField& field)
{
    if (locksOf(field.getDocument()).empty() || field.getType() == "Button"_atom)
        return false;
    for (const SignatureLock& lock : locksOf(field.getDocument()))
        if (lock.covers(field))
            return true;
    return false;
}

void ForgetSignatureLocks(PDDoc document)
{
    allLocks().erase(document);
}
