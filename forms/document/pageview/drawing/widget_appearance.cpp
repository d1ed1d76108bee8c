/*
 * Draws the look of a widget on its page and the marks that go with it: highlight colours, a frame
 * for the pointer or the focus, and the inversion while it is pressed. DrawWidgetAppearance takes
 * the highlighted look if one is asked for and exists, and the widget's own otherwise. The frame
 * and the inverted border both get their width from lineWidthOf, but bring it to whole pixels in
 * different ways. Colours come from the forms preferences, and whether highlights are on from the
 * form that belongs to the view.
 */
#include "forms/document/pageview/form_edit_mode.h"
#include "forms/fields/above/page_view.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace {

bool isHighlightable(ViewDoc view, CPDField* field, PDAnnot annotation)
{
    if (field->getType() == "Barcode"_atom)
        return false;
    // While the form is edited and not previewed, even read-only fields are highlighted. This has
    // to come before the questions below, which would turn them down.
    if (const FormEditMode mode = GetFormEditMode(view); mode.active && !mode.preview)
        return true;
    const PDDoc document = field->getDocument();
    if (!IsWidgetInteractive(document, field, annotation) || (field->getFlags() & flagReadOnly))
        return false;
    // A signature field is highlighted only until it is signed. Without the signature table nobody
    // can tell, so it isn't highlighted.
    return field->getType() != "Sig"_atom
        || (DigSigHFT && !DigSigHFT.isSigFieldSigned(document, field->getDict(), nullptr));
}

// The null object when nothing is highlighted or the widget has no look of its own for it.
CosObj highlightedAppearance(ViewDoc view, CPDField* field, CWidget* widget, Atom key, Atom state)
{
    const FormInWorkflow* form = GetFormInWorkflow(view);
    if (!form || !isHighlightable(view, field, widget->getAnnot()))
        return Cos.getNullObject();
    // The two are independent: a required field may get both, and one left empty is passed on as a
    // null pointer.
    std::optional<ColorSpec> required, fill;
    if (form->colours.isHighlightRequiredOn() && IsRequiredField(field))
        required = GetFormsColorPreference(FormsColorPreference::RequiredFieldHLColor);
    if (form->colours.isHighlightFieldsOn())
        fill = GetFormsColorPreference(FormsColorPreference::RuntimeBGIdleColor);
    if (!required && !fill)
        return Cos.getNullObject();
    return widget->getHighlightAppearance(
        required ? &*required : nullptr, fill ? &*fill : nullptr, key, state);
}

// In device units. Files may have borders of any width, and the host draws none that is wider.
double lineWidthOf(CWidget* widget, double scale, std::int32_t instead = 0)
{
    BorderStyle border;
    widget->getBorderStyle(border);
    // The other width stands in only for a border of 0, and is scaled like it: 2 at a zoom of 1.5
    // gives 3.
    const double width = (border.width != 0 ? border.width : instead) * scale;
    // A width of 70000 at scale 1 becomes 32767, and a negative one becomes 0.
    return std::clamp(width, 0.0, double{std::numeric_limits<std::int16_t>::max()});
}

void invertBorder(PageView pageView, CWidget* widget)
{
    const auto [left, top, right, bottom] = PeluView.getAnnotRect(pageView, widget->getAnnot());
    float horizontal = 1, vertical = 1;
    PeluView.getDeviceScale(pageView, &horizontal, &vertical);
    // The scales may differ, so each direction has its own width. Here it is rounded, where
    // DrawWidgetRuntimeHighlight cuts it off: a border of 1 at 1.6 is 2 here and 1 there.
    const std::int32_t x = RoundToInt(lineWidthOf(widget, horizontal));
    const std::int32_t y = RoundToInt(lineWidthOf(widget, vertical));
    // The strips must not overlap, since a corner inverted twice would look as before. So top and
    // bottom take the full width, and the sides only what lies between: with a height of 20 and a
    // border of 2, they run from 2 to 18.
    for (const DeviceRect& strip :
        {DeviceRect{left, top, right, top + y}, {left, bottom - y, right, bottom},
            {left, top + y, left + x, bottom - y}, {right - x, top + y, right, bottom - y}})
        PeluView.invertRect(pageView, strip, true);
}

ColorSpec frameColor(CPDField* field, PDAnnot annotation, PageView pageView, bool underPointer)
{
    // The focus outranks the pointer: a focused widget keeps its focus colour while the pointer is
    // over it.
    if (IsWidgetFocused(FindFieldEditHandler(field->getType()), annotation, pageView))
        return GetFormsColorPreference(FormsColorPreference::RuntimeBorderFocusColor);
    return GetFormsColorPreference(underPointer ? FormsColorPreference::RuntimeBorderRolloverColor
                                                : FormsColorPreference::RuntimeBorderIdleColor);
}

}

// False means that no widget was found or that it has no stream for this key and state, so nothing
// was drawn. True also stands for a view that is closing.
bool DrawWidgetAppearance(
    PageView pageView, PDAnnot annotation, Atom key, Atom state, bool highlight)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    if (PeluView.isViewDocDead(view))
        return true; // nothing is to be drawn any more
    CPDField* field = GetFieldFromAnnot(annotation, PeluView.getPDFDocument(view));
    CWidget* widget = field ? field->findWidget(annotation) : nullptr;
    if (!widget)
        return false;
    CosObj appearance
        = highlight ? highlightedAppearance(view, field, widget, key, state) : Cos.getNullObject();
    // Without a highlighted look, the widget's own is drawn, so asking for a highlight never
    // leaves the widget blank by itself.
    if (IsNull(appearance))
        appearance = widget->getAppearanceEntry(key, state);
    if (Cos.getObjectType(appearance) != CosKind::stream)
        return false;
    tryHost([&] {
        PeluView.drawAppearance(pageView, appearance, PeluView.getAnnotRect(pageView, annotation));
    });
    return true;
}

void DrawWidgetRuntimeHighlight(
    PageView pageView, PDAnnot annotation, bool erase, bool underPointer)
{
    if (!GetFormsBoolPreference(FormsPreference::RuntimeHighlight))
        return;
    CPDField* field = GetFieldFromAnnot(annotation);
    CWidget* widget = field ? field->findWidget(annotation) : nullptr;
    if (!widget || !IsWidgetInteractive(field->getDocument(), field, annotation)
        || (field->getFlags() & flagReadOnly) || field->getType() == "Button"_atom
        || PeluView.isFocusAnnot(pageView, annotation))
        return;

    const FixedMatrix matrix = PeluView.getPageViewMatrix(pageView);
    // One of the two is 0 on a page turned by right angles. At a zoom of 1.5, a page on its side
    // has an a of 0 and a b of 1.5 or -1.5, which both give 1.5.
    const double zoom = std::abs(PeluSupport.fixedToFloat(matrix.a) // of an upright page
        + PeluSupport.fixedToFloat(matrix.b)); // of one that lies on its side
    constexpr int usualWidth = 2;
    // The cast cuts off the fraction: a border of 1 gives 1 at a zoom of 1.6, but 0 at 0.4, which
    // the next step replaces by the usual width so that the frame can be seen.
    int width = static_cast<int>(lineWidthOf(widget, zoom, usualWidth));
    if (width == 0)
        width = usualWidth;

    const ColorSpec color = frameColor(field, annotation, pageView, underPointer);
    // A transparent colour means no frame. Only then does erase matter: the strip where a frame
    // may still stand is invalidated, so that the page is drawn there again.
    if (!color.isSpace(ColorSpec::transparent))
        DrawAnnotFrame(pageView, annotation, color, width, false);
    else if (erase)
        InvalidateRectFrame(pageView, PeluView.getAnnotRect(pageView, annotation), width);
}

// Tells the colours to a caller that draws by itself; what doesn't apply stays as a new
// FieldHighlight has it. Unlike isHighlightable it makes no exception for barcodes, signed
// signatures or the edit mode. The field must not be null.
FieldHighlight GetFieldHighlight(PageView pageView, CPDField* field, PDAnnot annotation)
{
    FieldHighlight highlight;
    const FormInWorkflow* form = GetFormInWorkflow(PeluView.getPageViewDoc(pageView));
    if (!form || !IsWidgetInteractive(field->getDocument(), field, annotation)
        || (field->getFlags() & flagReadOnly))
        return highlight;
    if (form->colours.isHighlightRequiredOn() && IsRequiredField(field))
        highlight.border = GetFormsColorPreference(FormsColorPreference::RequiredFieldHLColor);
    if (form->colours.isHighlightFieldsOn())
        highlight.fill = GetFormsColorPreference(FormsColorPreference::RuntimeBGIdleColor);
    return highlight;
}

void DrawWidgetHighlight(PageView pageView, CWidget* widget)
{
    if (!widget)
        return;
    const Atom mode = widget->getHighlightMode();
    if (mode == "I"_atom) {
        // Inverting undoes itself, so the same call shows the press and takes it back. Modes other
        // than the four named here change nothing.
        PeluView.invertRect(pageView, PeluView.getAnnotRect(pageView, widget->getAnnot()), true);
    } else if (mode == "O"_atom) {
        invertBorder(pageView, widget);
    } else if (mode == "P"_atom || mode == "T"_atom) {
        // The widget draws itself anew, and sees that it is pressed.
        InvalidateAnnot(pageView, widget->getAnnot());
        // Invalidating only marks the place; drawing at once lets the press be seen before
        // anything else happens.
        PeluView.drawNow(pageView);
    }
}
