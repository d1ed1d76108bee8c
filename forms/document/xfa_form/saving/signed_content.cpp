/*
 * Records what a signed file holds, so that later saves can write the same objects again although
 * live pages have replaced them in the open document. The read function takes the entries of the
 * catalog, the form, the notice's page and the fields, and collects the indirect objects that can
 * be reached from the first two. Before a save, findChangedFields compares the signatures of now
 * with the recorded ones. After changed fields have been put into the file's objects, update reads
 * those again, so the record matches the file for the next save.
 */
#include "forms/document/xfa_form/saving/signed_content.h"

#include "forms/document/xfa_form/saving/notice_page.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <unordered_set>

namespace {

// What stands in the entry itself may be changed there while the form is open.
CosObj lastingValue(CosDoc document, CosObj value)
{
    // A reference is kept as it is, and so are plain values; only arrays and dictionaries that
    // stand directly in the entry are copied, at any depth. For [5 0 R [1 2]] the result is a new
    // array with the same reference and a new inner array.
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

SignedContent::Entries readEntries(CosObj dictionary, const std::vector<Atom>& keys)
{
    SignedContent::Entries entries;
    for (const Atom key : keys) {
        // A key that the dictionary lacks is recorded with the null object. Putting that back
        // later removes the key, so additions are undone as well.
        const CosObj value
            = lastingValue(Cos.getObjectDoc(dictionary), Cos.getDictEntry(dictionary, key));
        Cos.acquireObject(value);
        entries.emplace_back(key, value);
    }
    return entries;
}

}

std::vector<Atom> ListKeys(CosObj dictionary)
{
    // The keys are collected first, so callers can change the dictionary while they go through the
    // list.
    std::vector<Atom> keys;
    Cos.enumerateEntries(dictionary, hostCallback<[](CosObj key, CosObj, void* found) {
        static_cast<std::vector<Atom>*>(found)->push_back(Cos.getNameAtom(key));
        return true;
    }>(),
        &keys);
    return keys;
}

std::optional<SignedContent> SignedContent::read(PDDoc document)
{
    if (!HasSignedField(document))
        return std::nullopt;
    SignedContent content;
    // Copying entries creates objects in the document, which must not leave it marked as modified.
    const DocFlagsGuard flags(document);
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj catalog = Cos.getDocRoot(objects);
    content.ofCatalog_ = readEntries(
        catalog, {"Pages"_atom, "StructTreeRoot"_atom, "MarkInfo"_atom, "OCProperties"_atom});
    const CosObj pieces = Cos.getDictEntry(catalog, "PieceInfo"_atom);
    content.noteOfPages_ = IsDict(pieces)
        ? lastingValue(objects, Cos.getDictEntry(pieces, GetFormPagesKey()))
        : Cos.getNullObject();
    Cos.acquireObject(content.noteOfPages_);
    content.page_ = FindNoticePage(Cos.getDictEntry(catalog, "Pages"_atom));
    // The page is recorded with all its keys, so that a key which turns up later can be recognised
    // as not being in the file.
    if (!IsNull(content.page_))
        content.ofObjects_[content.page_] = readEntries(content.page_, ListKeys(content.page_));
    content.readForm(document);
    return content;
}

void SignedContent::readForm(PDDoc document)
{
    signatures_.clear();
    for (const CosObj field : FindSignedFields(document))
        signatures_.emplace_back(field, GetSignature(field));
    const CosObj form = GetFormDict(PDModel.getCosDoc(document));
    ofForm_ = readEntries(form, {"Fields"_atom, "CO"_atom, "DR"_atom});
    std::vector<CosObj> lists{Cos.getDictEntry(form, "Fields"_atom)};
    while (!lists.empty()) {
        const CosObj list = lists.back();
        lists.pop_back();
        // A field that is already known keeps its recorded entries and its kids are not visited,
        // which also ends a circle in the tree.
        for (std::int32_t i = 0; IsArray(list) && i < Cos.getArrayLength(list); ++i)
            if (const CosObj field = Cos.getArrayItem(list, i);
                IsDict(field) && !ofObjects_.contains(field)) {
                ofObjects_[field] = readEntries(field, ListKeys(field));
                lists.push_back(Cos.getDictEntry(field, "Kids"_atom));
            }
    }

    // Starting with the catalog and the form as seen keeps both out of objects_. Their entries are
    // exchanged in a save, so they cannot be held back from the file.
    std::unordered_set<CosObj> seen{Cos.getDocRoot(PDModel.getCosDoc(document)), form};
    std::vector<CosObj> waiting;
    for (const Entries* entries : {&ofCatalog_, &ofForm_})
        for (const auto& [key, value] : *entries)
            waiting.push_back(value);
    // The list of waiting objects takes the place of recursion, so long chains of references do
    // not use up the stack. Direct containers are searched but not recorded, since they are
    // written with the object around them.
    while (!waiting.empty()) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        const CosKind kind = Cos.getObjectType(next);
        if ((kind != CosKind::dictionary && kind != CosKind::array && kind != CosKind::stream)
            || !seen.insert(next).second)
            continue;
        if (Cos.isIndirect(next))
            objects_.insert(next);
        Cos.enumerateEntries(next, hostCallback<[](CosObj, CosObj value, void* found) {
            static_cast<std::vector<CosObj>*>(found)->push_back(value);
            return true;
        }>(),
            &waiting);
    }
}

std::vector<CosObj> SignedContent::findChangedFields(PDDoc document) const
{
    std::vector<CosObj> changed;
    // The first loop finds signatures that were cleared. The second finds fields whose signature
    // is not among the recorded ones, be they newly signed or signed again with another object.
    for (const auto& [field, signature] : signatures_)
        if (IsNull(GetSignature(field)))
            changed.push_back(field);
    for (const CosObj field : FindSignedFields(document))
        if (std::ranges::find(signatures_, GetSignature(field), &std::pair<CosObj, CosObj>::second)
            == signatures_.end())
            changed.push_back(field);
    return changed;
}

void SignedContent::update(PDDoc document, const std::unordered_set<CosObj>& changed)
{
    const DocFlagsGuard flags(document);
    // Erased first, because readForm leaves alone what is still recorded. The page is read here,
    // as readForm visits only fields.
    for (const CosObj object : changed)
        ofObjects_.erase(object);
    if (changed.contains(page_))
        ofObjects_[page_] = readEntries(page_, ListKeys(page_));
    readForm(document);
}

const SignedContent::Entries* SignedContent::entriesOf(CosObj object) const
{
    // The pointer stays good while other objects are added to the map, but not after update has
    // erased this one.
    const auto found = ofObjects_.find(object);
    return found == ofObjects_.end() ? nullptr : &found->second;
}
