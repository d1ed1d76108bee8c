/*
 * Makes the replacement of a whole form's values one entry of the host's undo list. An XFAFormStep
 * takes the state and the moved rows before the change, and record() passes them on to a
 * Replacement that belongs to the undo entry. Undo and redo run the same swap, which exchanges
 * what the entry keeps with what the form has, so that one entry leads both ways. Steps are
 * chained through `innermost`, and an inner one for the same view adds no entry but marks its
 * outer one.
 */
#include "forms/document/xfa_form/loading/former_state.h"

#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/shown_use.h"
#include "forms/document/xfa_form/mirror/typed_values.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/host/host_pseudo_model.h"
#include "forms/xfa/form/model/scoped.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/undo.h"

namespace {

struct Replacement {
    ViewDoc view;
    std::string other; // the state that the next step leads to
    XFAMovedRows otherRows; // there
    std::string after; // where the state alone tells that somebody has typed since
};

Replacement& of(UndoRecord undo)
{
    return *static_cast<Replacement*>(PeluView.getUndoData(undo));
}

piDocumentContext* formOf(const Replacement& step)
{
    return FindDocumentContext(PeluView.getPDFDocument(step.view), true);
}

// Empty where each entry is a step itself: those are undone first.
std::string stateWithoutSteps(piDocumentContext& form)
{
    return form.needsDynamicRender(true) ? form.writeState() : std::string();
}

// Compares the present state with the one after the last step, so that entries typed since aren't
// lost. Where entries are steps themselves both strings are empty and the comparison holds. An
// error on the way leaves the answer at false.
bool canSwap(UndoRecord undo)
{
    bool isPossible = false;
    tryHost([&] {
        const Replacement& step = of(undo);
        piDocumentContext* const form = formOf(step);
        auto* const host = form
            ? castObject<XFAHostPseudoModelImpl>(form->getAppModel()->getPseudoModel("$host"_xa))
            : nullptr;
        isPossible = form && (!host || host->importDataPermsCheck())
            && stateWithoutSteps(*form) == step.after;
    });
    return isPossible;
}

bool swap(UndoRecord undo)
{
    bool isDone = false;
    tryHost([&] {
        Replacement& step = of(undo);
        const xqRef<piDocumentContext> form(formOf(step));
        if (!form)
            return;
        ReportingEngineErrors([&] {
            // Both are taken before loadState() replaces them, but go into the step only after
            // loading has succeeded. An error in between leaves the step as it was.
            std::string present = form->writeState();
            XFAMovedRows rows = form->fields().movedRows();
            const Scoped restoring(form->loading().isRestoring, true);
            const XFAShownUse use(*form);
            form->loadState(step.other);
            form->loading().followNewData();
            use.follow();
            step.other = std::move(present);
            form->fields().movedRows() = std::exchange(step.otherRows, std::move(rows));
            isDone = true;
        });
        if (isDone && form->getDocument())
            form->rendering().regenerate(false); // later, it would empty the host's list
        // Without the new state canSwap() would compare with the former one, and refuse the step
        // back.
        if (isDone && form->getDocument())
            step.after = stateWithoutSteps(*form);
    });
    return isDone;
}

void destroy(UndoRecord undo)
{
    delete &of(undo);
}

XFAFormStep* innermost = nullptr;

}

XFAFormStep::XFAFormStep(PDDoc document)
    : outer_(innermost)
    , form_(FindDocumentContext(document, true))
    , view_(form_ ? PeluView.findViewDoc(document) : nullptr)
{
    if (view_) {
        StoreTypedValues(*form_);
        before_ = form_->writeState();
        rowsBefore_ = form_->fields().movedRows();
    }
    innermost = this;
}

XFAFormStep::~XFAFormStep()
{
    innermost = outer_;
}

void XFAFormStep::recordParts()
{
    if (hasParts_)
        record();
}

void XFAFormStep::record()
{
    static const UndoHandler handler{
        .type = "PeluFormsData",
        .canUndo = hostCallback<canSwap>(),
        .undo = hostCallback<swap>(),
        .canRedo = hostCallback<canSwap>(),
        .redo = hostCallback<swap>(),
        .free = hostCallback<destroy>(),
    };
    if (!view_ || !form_->getDocument())
        return;
    // The host's list is emptied when pages are written anew.
    form_->rendering().regenerate(false);
    if (!form_->getDocument())
        return;
    // The outer step has the older state, so the inner one leaves the entry to it: recordParts()
    // there makes one for all parts.
    if (outer_ && outer_->view_ == view_) {
        outer_->hasParts_ = true;
        return;
    }
    DropFormerValues();
    auto step = std::make_unique<Replacement>(
        Replacement{view_, std::move(before_), std::move(rowsBefore_), stateWithoutSteps(*form_)});
    // From here on the entry owns the step, and destroy() deletes it.
    PeluView.addUndo(view_, &handler, step.release());
}
