/*
 * Releases an object and the parts that can be reached from it. visitEntry puts the parts of a
 * container on a waiting list, and releaseAll works through that list instead of calling itself,
 * so deep nesting doesn't use up the stack. Indirect objects are noted when first met, which ends
 * cycles.
 */
#include "forms/util/pdf/release.h"

#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"

#include <unordered_set>
#include <vector>

namespace {

struct Release {
    bool isDrawn; // fonts and pictures may be in use elsewhere
    bool isOwner = false; // a page, an annotation or a form is being visited
    std::vector<CosObj> waiting{};
    std::unordered_set<CosObj> seen{};
};

bool hasParts(CosObj object)
{
    const CosKind kind = Cos.getObjectType(object);
    return kind == CosKind::array || kind == CosKind::dictionary || kind == CosKind::stream;
}

bool isPicture(CosObj object)
{
    const auto subtype = GetDictValueOfType(object, "Subtype"_atom, CosKind::name);
    return subtype && Cos.getNameAtom(*subtype) == "Image"_atom;
}

bool visitEntry(CosObj key, CosObj value, void* data)
{
    auto& release = *static_cast<Release*>(data);
    if (!hasParts(value))
        return true;
    // From a page, "Parent" would lead to the page tree and so to the other pages, and "Annots" to
    // its annotations.
    if (release.isDrawn) {
        const Atom name = IsNull(key) ? Atom::none : Cos.getNameAtom(key);
        // Other entries lead to what stands around it.
        if (release.isOwner && name != "AP"_atom && name != "MK"_atom && name != "Resources"_atom
            && name != "Contents"_atom)
            return true;
        if (name == "Font"_atom || name == "Properties"_atom
            || (Cos.getObjectType(value) == CosKind::stream && isPicture(value)))
            return true;
    }
    if (!Cos.isIndirect(value) || release.seen.insert(value).second)
        release.waiting.push_back(value);
    return true;
}

void releaseAll(CosObj object, Release release)
{
    if (!hasParts(object))
        return Cos.releaseObject(object);
    release.waiting.push_back(object);
    release.seen.insert(object);
    while (!release.waiting.empty()) {
        const CosObj next = release.waiting.back();
        release.waiting.pop_back();
        // A form XObject within the drawing is a stream, so the same choice of entries holds for
        // it as for the object given.
        release.isOwner = next == object || Cos.getObjectType(next) == CosKind::stream;
        // Parts must be collected before the release, while the object can still be read.
        Cos.enumerateEntries(next, hostCallback<visitEntry>(), &release);
        if (next == object || Cos.isIndirect(next))
            Cos.releaseObject(next);
    }
}

}

void ReleaseWithParts(CosObj object)
{
    releaseAll(object, {.isDrawn = false});
}

void ReleaseDrawn(CosObj object)
{
    releaseAll(object, {.isDrawn = true});
}
