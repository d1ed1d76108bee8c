/*
 * Finds, creates, changes and clears a widget's MK and AP entries. Readers and writers of MK go
 * through getMK, which moves a misplaced one into the annotation, so they end up working on one
 * dictionary. AP is addressed by key and state, and setAppearance brackets a change with host
 * notifications; setNormalAppearance adds the handling of AS. The drawing cached in highlight_ is
 * separate from AP and is given up by forgetHighlight.
 */
#include "forms/fields/base/widget.h"

#include "forms/fields/base/field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/own_entries.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/release.h"
#include "forms/util/pdf/replace_entry.h"
#include "pellumo/api/pd_model.h"

// The annotation's MK, which says how to draw a widget, and its AP, which holds what was drawn.

CosObj CWidget::getMK()
{
    CosObj dictionary = getAnnotDict();
    if (CosObj characteristics = Cos.getDictEntry(dictionary, "MK"_atom); IsDict(characteristics))
        return characteristics;

    // Some programs put it into the appearance of the state "Off".
    CosObj appearance = getAppearanceEntry("N"_atom, "Off"_atom);
    // With a plain stream under N, getAppearanceEntry returns that stream for "Off" too, so its MK
    // is found as well.
    if (Cos.getObjectType(appearance) != CosKind::stream)
        return Cos.getNullObject();
    CosObj characteristics = Cos.getDictEntry(appearance, "MK"_atom);
    if (!IsDict(characteristics))
        return Cos.getNullObject();
    // This getter writes to the file; the guard keeps the move from marking the document as
    // modified.
    const DocFlagsGuard repairDoesNotCount{getDocument()};
    Cos.removeDictEntry(appearance, "MK"_atom);
    Cos.putDictEntry(dictionary, "MK"_atom, characteristics);
    return characteristics;
}

CosObj CWidget::getOrCreateMK()
{
    // Calling getMK first matters: only then is an MK from the appearance in the annotation, where
    // it is fetched next.
    return IsDict(getMK()) ? GetOwnDictEntry(getAnnotDict(), "MK"_atom) : createMK();
}

CosObj CWidget::createMK()
{
    CosObj dictionary = getAnnotDict();
    CosDoc document = Cos.getObjectDoc(dictionary);
    // Stays detached until the rotation is read. An empty MK already in place would make
    // getRotation answer 0 instead of reading the appearance's matrix.
    CosObj characteristics = Cos.newDictionary(document, false, 4);
    // From now on the appearance isn't asked.
    if (const int rotation = getRotation())
        Cos.putDictEntry(characteristics, "R"_atom, Cos.newInteger(document, false, rotation));
    Cos.putDictEntry(dictionary, "MK"_atom, characteristics);
    return characteristics;
}

CosObj CWidget::getAppearanceEntry(Atom key, Atom state)
{
    CosObj appearances = Cos.getDictEntry(getAnnotDict(), "AP"_atom);
    CosObj entry = IsDict(appearances) ? Cos.getDictEntry(appearances, key) : Cos.getNullObject();
    // A stream directly under the key serves whatever state is asked for; hasAppearance is
    // stricter and says no to a named state here.
    if (Cos.getObjectType(entry) == CosKind::stream)
        return entry;
    if (!IsDict(entry))
        return Cos.getNullObject();
    return state == Atom::none ? entry : Cos.getDictEntry(entry, state);
}

bool CWidget::hasAppearance(Atom key, Atom state)
{
    CosObj dictionary = getAnnotDict();
    if (key == Atom::none || !Cos.dictHasKey(dictionary, "AP"_atom))
        return Cos.dictHasKey(dictionary, "AP"_atom);
    CosObj appearances = Cos.getDictEntry(dictionary, "AP"_atom);
    if (!IsDict(appearances) || !Cos.dictHasKey(appearances, key))
        return false;
    if (state == Atom::none)
        return true;
    // Some producers name a state with an empty dictionary, which shows nothing.
    CosObj states = Cos.getDictEntry(appearances, key);
    return IsDict(states) && Cos.getObjectType(Cos.getDictEntry(states, state)) == CosKind::stream;
}

void CWidget::setAppearance(Atom key, Atom state, CosObj appearance)
{
    CosObj dictionary = getAnnotDict();
    // Without a change there is no notification. With no key the whole AP goes, and the appearance
    // passed in isn't looked at.
    if (key == Atom::none ? !Cos.dictHasKey(dictionary, "AP"_atom)
                          : Cos.objectsEqual(appearance, getAppearanceEntry(key, state)))
        return;

    PDModel.notifyAnnotWillChange(annotation_, "AP"_atom);
    const std::int32_t error = tryHost([&] {
        if (key == Atom::none)
            return RemoveAppearances(dictionary);
        // What is to be removed from a dictionary that isn't there is gone already.
        const auto getDict = [&](CosObj parent, Atom child) {
            return IsNull(appearance) ? GetOwnDictEntry(parent, child)
                                      : GetOrCreateOwnDictEntry(parent, child);
        };
        CosObj target = getDict(dictionary, "AP"_atom);
        // With key N and state On the entry replaced is AP/N/On; without a state it is AP/N
        // itself.
        if (IsDict(target) && state != Atom::none)
            target = getDict(target, key);
        if (IsDict(target))
            ReplaceDictEntry(target, state == Atom::none ? key : state, appearance);
    });
    // Errors are held back until here, so that the announced change is also reported as ended,
    // with its error code.
    PDModel.notifyAnnotDidChange(annotation_, "AP"_atom, error);
    if (error)
        raiseHostError(error);
}

void CWidget::setNormalAppearance(Atom state, CosObj appearance)
{
    Atom key = "N"_atom;
    if (state == Atom::none) {
        Cos.removeDictEntry(getAnnotDict(), "AS"_atom);
        // If neither D nor R is left, removing N takes AP along rather than leaving an empty
        // dictionary.
        if (IsNull(appearance) && IsNull(getAppearanceEntry("D"_atom, Atom::none))
            && IsNull(getAppearanceEntry("R"_atom, Atom::none)))
            key = Atom::none;
    }
    setAppearance(key, state, appearance);
}

CosObj CWidget::getCurrentAppearance()
{
    CosObj appearance = Cos.getNullObject();
    const std::int32_t error = tryHost([&] {
        appearance = getAppearanceEntry("N"_atom, Atom::none);
        if (IsDict(appearance))
            appearance = Cos.getDictEntry(
                appearance, Cos.getNameAtom(Cos.getDictEntry(getAnnotDict(), "AS"_atom)));
    });
    // A host error on the way counts as nothing drawn.
    const bool isDrawn = !error && Cos.getObjectType(appearance) == CosKind::stream;
    return isDrawn ? appearance : Cos.getNullObject();
}

void CWidget::releaseAppearance(CosObj appearance)
{
    Cos.destroyObject(appearance);
}

void CWidget::forgetHighlight()
{
    // An appearance handed out by getTextHighlight must not be used after this.
    if (highlight_.appearance && !IsNull(highlight_.appearance))
        ReleaseWithParts(highlight_.appearance); // it may have fonts of its own
    highlight_ = {};
}
