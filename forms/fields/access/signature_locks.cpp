#include "forms/fields/access/signature_locks.h"

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/names/nameless_subforms.h"
#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>

SignatureLock::SignatureLock(CosObj lock)
    : action_(Cos.getNameAtom(Cos.getDictEntry(lock, "Action"_atom)))
{
    const CosObj names = Cos.getDictEntry(lock, "Fields"_atom);
    if (IsArray(names))
        for (const CosObj each : GetArrayItems(names)) {
            const std::u16string name = FormString::fromCosObj(each).units();
            names_.insert(name);
            names_.insert(WithoutNamelessSubforms(name));
        }
}

bool SignatureLock::covers(const FormString& fullName) const
{
    if (action_ == "All"_atom)
        return true;
    const auto hasName = [&](std::u16string name) {
        while (!name.empty() && !names_.contains(name)) {
            const std::size_t dot = name.rfind(u'.');
            name.resize(dot == name.npos ? 0 : dot);
        }
        return !name.empty();
    };
    const bool isNamed = !names_.empty()
        && (hasName(fullName.units()) || hasName(WithoutNamelessSubforms(fullName.units())));
    return action_ == "Include"_atom ? isNamed : action_ == "Exclude"_atom && !isNamed;
}

CosObj GetSignature(CosObj signatureField)
{
    const CosObj value = GetInheritedEntry(signatureField, "V"_atom);
    const CosObj kids = Cos.getDictEntry(signatureField, "Kids"_atom);
    if (IsNull(value) && IsArray(kids))
        for (const CosObj kid : GetArrayItems(kids))
            if (IsDict(kid) && !Cos.dictHasKey(kid, "T"_atom) && Cos.dictHasKey(kid, "V"_atom))
                return Cos.getDictEntry(kid, "V"_atom);
    return value;
}

std::vector<SignatureLock> ReadSignatureLocks(CosObj signatureField)
{
    std::vector<SignatureLock> locks;
    const auto add = [&](CosObj lock) {
        if (IsDict(lock)
            && Cos.getObjectType(Cos.getDictEntry(lock, "Action"_atom)) == CosKind::name)
            locks.emplace_back(lock);
    };
    add(Cos.getDictEntry(signatureField, "Lock"_atom));
    const CosObj signature = GetSignature(signatureField);
    const CosObj references
        = IsDict(signature) ? Cos.getDictEntry(signature, "Reference"_atom) : Cos.getNullObject();
    if (IsArray(references))
        for (const CosObj reference : GetArrayItems(references))
            if (IsDict(reference)
                && Cos.getNameAtom(Cos.getDictEntry(reference, "TransformMethod"_atom))
                    == "FieldMDP"_atom)
                add(Cos.getDictEntry(reference, "TransformParams"_atom));
    return locks;
}

namespace {

struct Signatures {
    bool isAny = false, areLocksLifted = false;
    std::vector<SignatureLock> locks;
};

bool addSignatureOf(PDDoc document, CosObj field, void* found)
{
    if (DigSigHFT.isSigFieldSigned(document, field, nullptr)) {
        auto& signatures = *static_cast<Signatures*>(found);
        signatures.isAny = true;
        std::ranges::move(ReadSignatureLocks(field), std::back_inserter(signatures.locks));
    }
    return true;
}

std::unordered_map<PDDoc, Signatures>& allSignatures()
{
    static std::unordered_map<PDDoc, Signatures> all;
    return all;
}

// Each look at a field's flags asks for them.
Signatures& signaturesOf(PDDoc document)
{
    const auto [known, isNew] = allSignatures().try_emplace(document);
    Signatures& signatures = known->second;
    if (!isNew || !DigSigHFT)
        return signatures;
    const CosObj form = GetFormDict(PDModel.getCosDoc(document));
    if (IsDict(form) && !Cos.dictHasKey(form, "XFA"_atom))
        tryHost([&] {
            DigSigHFT.enumSigFields(document, hostCallback<addSignatureOf>(), &signatures);
        });
    return signatures;
}

}

bool IsLockedBySignature(CPDField& field)
{
    return IsLookLockedBySignature(field) && field.getType() != "Button"_atom;
}

bool IsLookLockedBySignature(CPDField& field)
{
    return !signaturesOf(field.getDocument()).locks.empty()
        && IsNameLockedBySignature(field.getDocument(), field.getFullName());
}

bool IsNameLockedBySignature(PDDoc document, const FormString& fullName)
{
    return std::ranges::any_of(signaturesOf(document).locks,
        [&](const SignatureLock& lock) { return lock.covers(fullName); });
}

bool IsSignedPlainForm(PDDoc document)
{
    return signaturesOf(document).isAny;
}

bool IsLockedInXFAForm(CPDField& field)
{
    if (!XFATreeImpl::isAnyClosed())
        return false;
    const XFANode node = field.getXFANode(true);
    return node && node->isAccessDenied();
}

void LiftSignatureLocks(PDDoc document)
{
    Signatures& signatures = signaturesOf(document);
    signatures.areLocksLifted = true;
    signatures.locks.clear();
}

bool AreSignatureLocksLifted(PDDoc document)
{
    return signaturesOf(document).areLocksLifted;
}

void ForgetSignatureLocks(PDDoc document)
{
    allSignatures().erase(document);
}
