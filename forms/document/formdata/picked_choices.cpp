/*
 * Marks the choices without a default that differ from those in the first revision of the file.
 * `findDoubtfulChoices` gathers them, and `NotePickedChoices` looks each up by its full name in
 * the blank form. A choice that has a value gets a blank `DV`; one that was emptied gets a
 * `PelluStruckOut` entry, which `NoteStruckOutEntries` looks for when the form is signed.
 */
#include "forms/document/formdata/picked_choices.h"

#include "forms/document/xfa_form/mirror/former_revision.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <vector>

namespace {

// Of a form that is still to be signed.
std::vector<CPDField*> findDoubtfulChoices(CPDFieldTree& fields)
{
    bool isToBeSigned = false, isSigned = false;
    std::vector<CPDField*> choices;
    // The walk ends at the first signed signature field, so `isSigned` can't be reset by a later
    // one. Choices are returned only if there is a signature field and none is signed.
    fields.forEachField(true, [&](CPDField* field) {
        if (field->getType() == "Sig"_atom) {
            isToBeSigned = true;
            isSigned = IsFieldSigned(*field);
        } else if (IsChoiceWithoutDefault(*field)) {
            choices.push_back(field);
        }
        return !isSigned;
    });
    if (isSigned || !isToBeSigned)
        choices.clear();
    return choices;
}

}

void NotePickedChoices(PDDoc document)
{
    // An XFA form is left alone, as is a document without a file, which has no earlier revision to
    // compare with.
    CPDFieldTree* const fields = HasXFAForm(document) || !PDModel.getDocFile(document)
        ? nullptr
        : GetAllFields(document, true);
    if (!fields)
        return;
    const DamageHeldBack damage{*fields};
    const std::vector<CPDField*> choices = findDoubtfulChoices(*fields);
    if (choices.empty())
        return;
    // Who clears the whole form for somebody else has taken away nothing of it.
    const bool wasCleared = GetDocScriptState(document, true)->wasCleared;
    for (CPDField* const field : choices)
        if (wasCleared && Cos.dictHasKey(field->getDict(), "PelluStruckOut"_atom))
            Cos.removeDictEntry(field->getDict(), "PelluStruckOut"_atom);
    const FormerRevision blank{document, FormerRevision::findFirstEnd(document)};
    CPDFieldTree* const before = blank.get() ? GetAllFields(blank.get(), true) : nullptr;
    if (!before)
        return;
    const DamageHeldBack formerDamage{*before};
    for (CPDField* const field : choices) {
        CPDField* const former = FindFieldByName(before, field->getFullName());
        if (!former)
            continue;
        // The value may stand in a parent of the field, so the inherited entry is compared on both
        // sides.
        const CosObj was = GetInheritedEntry(former->getDict(), "V"_atom),
                     is = GetInheritedEntry(field->getDict(), "V"_atom);
        if (CosObjectsEquivalent(was, is) || (IsBlankValue(was) && IsBlankValue(is)))
            continue;
        // What he has taken away must not come back without a word, nor as the form's default: the
        // blank form may be one in which somebody had ticked it.
        const CosObj dictionary = field->getDict();
        // Only the presence of `PelluStruckOut` counts: it is looked up with `dictHasKey`, and its
        // boolean isn't read.
        if (!IsBlankValue(is))
            Cos.putDictEntry(dictionary, "DV"_atom, NewBlankValue(dictionary));
        else if (!wasCleared)
            Cos.putDictEntry(dictionary, "PelluStruckOut"_atom,
                Cos.newBoolean(PDModel.getCosDoc(document), false, true));
    }
}
