#include "forms/document/xfa_form/saving/signed_content.h"

#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <unordered_set>

namespace {

std::vector<CosObj> findSignatures(PDDoc document)
{
    std::vector<CosObj> signatures;
    for (const CosObj field : FindSignedFields(document))
        signatures.push_back(GetSignature(field));
    return signatures;
}

// What stands in the entry itself may be changed there while the form is open.
CosObj lastingValue(CosDoc document, CosObj value)
{
    const bool isArray = IsArray(value);
    if (Cos.isIndirect(value) || (!isArray && !IsDict(value)))
        return value;
    const CosObj copy
        = isArray ? Cos.newArray(document, false, 0) : Cos.newDictionary(document, false, 0);
    Cos.enumerateEntries(value, hostCallback<[](CosObj key, CosObj entry, void* target) {
        const CosObj container = *static_cast<CosObj*>(target);
        const CosObj lasting = lastingValue(Cos.getObjectDoc(container), entry);
        if (IsArray(container))
            Cos.putArrayItem(container, Cos.getArrayLength(container), lasting);
        else
            Cos.putDictEntry(container, Cos.getNameAtom(key), lasting);
        return true;
    }>(),
        const_cast<CosObj*>(&copy));
    return copy;
}

SignedContent::Entries readEntries(CosObj dictionary, std::initializer_list<Atom> keys)
{
    SignedContent::Entries entries;
    for (const Atom key : keys) {
        const CosObj value
            = lastingValue(Cos.getObjectDoc(dictionary), Cos.getDictEntry(dictionary, key));
        Cos.acquireObject(value);
        entries.emplace_back(key, value);
    }
    return entries;
}

}

std::optional<SignedContent> SignedContent::read(PDDoc document)
{
    SignedContent content;
    content.signatures_ = findSignatures(document);
    if (content.signatures_.empty())
        return std::nullopt;
    const DocFlagsGuard flags(document);
    const CosDoc objects = PDModel.getCosDoc(document);
    content.ofCatalog_ = readEntries(Cos.getDocRoot(objects),
        {"Pages"_atom, "StructTreeRoot"_atom, "MarkInfo"_atom, "OCProperties"_atom});
    content.ofForm_ = readEntries(GetFormDict(objects), {"Fields"_atom, "CO"_atom, "DR"_atom});
    const CosObj pieces = Cos.getDictEntry(Cos.getDocRoot(objects), "PieceInfo"_atom);
    content.noteOfPages_ = IsDict(pieces)
        ? lastingValue(objects, Cos.getDictEntry(pieces, GetFormPagesKey()))
        : Cos.getNullObject();
    Cos.acquireObject(content.noteOfPages_);
    content.collect(document);
    return content;
}

bool SignedContent::isComplete(PDDoc document) const
{
    return findSignatures(document) == signatures_;
}

void SignedContent::collect(PDDoc document)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    std::unordered_set<CosObj> seen{Cos.getDocRoot(objects), GetFormDict(objects)};
    std::vector<CosObj> waiting;
    for (const Entries* entries : {&ofCatalog_, &ofForm_})
        for (const auto& [key, value] : *entries)
            waiting.push_back(value);
    while (!waiting.empty()) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        const CosKind kind = Cos.getObjectType(next);
        if ((kind != CosKind::dictionary && kind != CosKind::array && kind != CosKind::stream)
            || !seen.insert(next).second)
            continue;
        if (Cos.isIndirect(next))
            objects_.push_back(next);
        Cos.enumerateEntries(next, hostCallback<[](CosObj, CosObj value, void* found) {
            static_cast<std::vector<CosObj>*>(found)->push_back(value);
            return true;
        }>(),
            &waiting);
    }
}
