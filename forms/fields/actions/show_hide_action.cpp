/*
 * Performs and edits actions of the type Hide, whose targets may be field names as well as
 * dictionaries. InitFieldActions registers the two callbacks on top of a copy of the host's
 * handler for that type, if there is one. Performing goes from the action's T entry through
 * showOrHide to the flags of the field's annotations and then to a redraw. Editing reads the first
 * action, runs the dialog and writes a changed choice to all the actions it was given.
 */
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <cstring>

// The action "Hide", which also shows. Its targets may be fields, given by their names; the host
// itself knows annotations alone.

namespace {

// Hiding is the default: a missing H, or one that is no boolean, counts as true.
bool hides(CosObj action)
{
    CosObj hide = Cos.getDictEntry(action, "H"_atom);
    return Cos.getObjectType(hide) != CosKind::boolean || Cos.getBoolean(hide);
}

void showOrHide(CosObj target, bool hide, PDDoc document)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    CPDField* field = nullptr;
    if (IsDict(target))
        field = GetOrCreateFieldForDict(tree, target, true);
    else if (Cos.getObjectType(target) == CosKind::string)
        field = FindFieldByName(tree, FormString::fromCosObj(target));
    // A target that leads to no field, such as an unknown name or a number, is passed over without
    // an error, so the other targets of an array still get their turn.
    if (!field || !CanFormChangeField(*field))
        return;

    // Hiding also sets the print flag, and showing leaves it set. Flags of 32 become 32 + 2 + 4 =
    // 38 when hidden, and 4 when shown again, since showing clears both 2 and 32.
    if (hide)
        field->setFlags(CPDField::addAnnotFlags, annotHidden | annotPrint);
    else
        field->setFlags(CPDField::clearAnnotFlags, annotHidden | annotNoView);
    // The flags are changed even when the document has no view; only the redraw needs one.
    if (ViewDoc view = PeluView.findViewDoc(document))
        field->forEachWidget(
            [&](CWidget& widget) { InvalidateAnnotInAllViews(view, widget.getAnnot()); });
}

void PerformShowHideAction(void*, PDAction action, ViewDoc view)
{
    // Stands outside tryHost, so that it lasts until all targets are done, even when one of them
    // raises an error.
    const DocFlagsGuard showingIsNoChange{view};
    tryHost([&] {
        PDDoc document = PeluView.getPDFDocument(view);
        CosObj dictionary = PDModel.getActionCosObj(action);
        const bool hide = hides(dictionary);
        CosObj target = Cos.getDictEntry(dictionary, "T"_atom);
        if (!IsArray(target))
            return showOrHide(target, hide, document);
        for (std::int32_t i = 0; i < Cos.getArrayLength(target); ++i)
            showOrHide(Cos.getArrayItem(target, i), hide, document);
    });
}

// False when the target is nothing that the dialog can show.
bool nameOfTarget(CosObj target, PDDoc document, FormString& name)
{
    // A missing target passes as the empty name, so the dialog can still be opened to choose one.
    // An array of targets gives false, and such an action isn't edited.
    name = FormString::plain("");
    if (IsDict(target)) {
        CPDField* field = GetOrCreateFieldForDict(GetAllFields(document, true), target, true);
        if (field)
            name = field->getFullName();
        return field != nullptr;
    }
    if (Cos.getObjectType(target) == CosKind::string)
        name = FormString::fromCosObj(target);
    else if (!IsNull(target))
        return false;
    return true;
}

void changeAction(CosObj action, const FormString& field, bool hide)
{
    const CosDoc document = Cos.getObjectDoc(action);
    const FormString name = field.as(FormString::pdfText);
    Cos.putDictEntry(action, "T"_atom,
        Cos.newString(
            document, false, name.bytes().data(), static_cast<std::int32_t>(name.bytes().size())));
    // A null entry counts as a missing one, which hides() reads as true; only showing has to be
    // written out.
    Cos.putDictEntry(
        action, "H"_atom, hide ? Cos.getNullObject() : Cos.newBoolean(document, false, false));
}

bool EditShowHideActions(void*, ViewDoc view, PDAction* actions, std::int32_t count)
{
    bool confirmed = false;
    tryHost([&] {
        // The first action is read without a further check, so there has to be one.
        if (count < 1)
            return;
        CosObj first = PDModel.getActionCosObj(actions[0]);
        const bool hide = hides(first);
        FormString name;
        if (!nameOfTarget(Cos.getDictEntry(first, "T"_atom), PeluView.getPDFDocument(view), name))
            return;
        FormString chosenName = name;
        bool chosenHide = hide;
        confirmed
            = RunShowHideDialog(PeluView.getPageView(view), name, chosenName, hide, chosenHide);
        // The dialog shows the first action's values only. Confirming them unchanged writes
        // nothing, so that the other actions keep their own; a change gives all of them the same
        // target and the same H.
        if (confirmed && (chosenName != name || chosenHide != hide))
            std::for_each_n(actions, count, [&](PDAction action) {
                changeAction(PDModel.getActionCosObj(action), chosenName, chosenHide);
            });
    });
    return confirmed;
}

}

void InitFieldActions()
{
    ViewActionProcs procs;
    // No more is copied than both structures hold, as the host's may have another size. What isn't
    // replaced below stays the host's.
    if (ViewActionHandler host = PeluView.getActionHandlerByType("Hide"_atom))
        if (const ViewActionProcs* its = PeluView.getActionHandlerProcs(host))
            std::memcpy(&procs, its, std::min<std::size_t>(its->size, sizeof procs));
    // Has to follow the copy, which brings the host's size with it.
    procs.size = sizeof procs;
    procs.perform = makeCallback(PerformShowHideAction);
    procs.editProperties = makeCallback(EditShowHideActions);
    char title[130];
    LoadUIStringBytes(IDS_ACTION_SHOWHIDE, title, sizeof title);
    PeluView.registerActionHandler(&procs, nullptr, "Hide", title);
}
