/*
 * Paints one widget when the host draws its page. WidgetHandlerDraw looks up field and widget, has
 * a missing look made, and lets the field's own handler draw before it falls back to
 * DrawWidgetAppearance; the runtime frame follows. An annotation without a widget is painted
 * straight from its dictionary. Scripts may delete the widget on the way, so nothing touches it
 * afterwards without asking. The authoring box comes last, on top of the rest.
 */
#include "forms/document/pageview/drawing/authoring_box.h"
#include "forms/document/pageview/drawing/missing_appearances.h"
#include "forms/document/pageview/handler_slots.h"
#include "forms/fields/above/page_view.h"
#include "forms/fields/access/active_tools.h"
#include "forms/fields/base/button_widget_base.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

namespace {

void drawWidget(PDAnnot annotation, PageView pageView, CPDField* field, CWidget* widget,
    const DeviceRect* update)
{
    // After false the widget is gone, so neither it nor its state may be read any more.
    if (!MakeMissingAppearance(*widget))
        return;
    auto* button = dynamic_cast<CButtonBasedWidget*>(widget);
    const Atom state = button ? button->getAppearanceState() : Atom::none;
    const FieldEditHandler* handler = FindFieldEditHandler(field->getType());
    const bool focused = IsWidgetFocused(handler, annotation, pageView);
    // The common drawing steps in when there is no handler, when it has no draw routine, or when
    // that returns false.
    if (!handler || !handler->draw || !handler->draw(annotation, pageView, focused, update))
        DrawWidgetAppearance(pageView, annotation, "N"_atom, state, true);
}

// A widget that belongs to no field, since a program that joined files has lost what it is, can't
// be filled in, and still shows what somebody has answered.
void drawWithoutField(PDAnnot annotation, PageView pageView)
{
    const CosObj dictionary = PDModel.getAnnotCosObj(annotation);
    const CosObj appearances = Cos.getDictEntry(dictionary, "AP"_atom);
    // An AP that isn't a dictionary is passed on as it is and fails the test for a stream below.
    CosObj shown = IsDict(appearances) ? Cos.getDictEntry(appearances, "N"_atom) : appearances;
    if (IsDict(shown)) {
        // With several states, AS names the one to show. Without such a name nothing is drawn, as
        // no state can be preferred.
        const auto state = GetDictValueOfType(dictionary, "AS"_atom, CosKind::name);
        shown = state ? Cos.getDictEntry(shown, Cos.getNameAtom(*state)) : Cos.getNullObject();
    }
    if (Cos.getObjectType(shown) == CosKind::stream)
        tryHost([&] {
            PeluView.drawAppearance(pageView, shown, PeluView.getAnnotRect(pageView, annotation));
        });
}

}

void WidgetHandlerDraw(
    ViewAnnotHandler*, PDAnnot annotation, PageView pageView, const DeviceRect* update)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    CPDFieldTree* tree = GetAllFields(PeluView.getPDFDocument(view), true);
    // Drawing comes first and must not use up the one report of a damaged form.
    const auto find = [&](auto&& look) {
        if (tryHost(look) && tree)
            tree->rearmErrorReport();
    };
    CPDField* field = nullptr;
    CWidget* widget = nullptr;
    // The lookups run apart, so that a failure in one leaves its pointer null and drawing goes on
    // with what was found.
    find([&] { field = GetFieldFromAnnot(annotation, PeluView.getPDFDocument(view)); });
    if (field)
        find([&] { widget = field->findWidget(annotation); });

    const bool authoring = IsFormsToolActive(view);
    // While authoring, a preference decides and the flags don't count, so hidden widgets can be
    // seen and worked on.
    const bool shown = authoring
        ? GetFormsBoolPreference(FormsPreference::ShowFieldAppearanceWhileAuthoring)
        : !(PDModel.getAnnotFlags(annotation) & (annotHidden | annotNoView));
    if (shown && !widget)
        drawWithoutField(annotation, pageView);
    if (field && shown) {
        if (!widget)
            return;
        const WidgetGuard isStillThere{*widget}; // drawing may run scripts
        drawWidget(annotation, pageView, field, widget, update);
        if (!isStillThere)
            return;
        if (!authoring)
            DrawWidgetRuntimeHighlight(pageView, annotation, false, false);
    }
    if (authoring)
        DrawAuthoringBox(pageView, annotation, field, widget);
}
