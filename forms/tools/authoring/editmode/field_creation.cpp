/*
 * Places a new form field widget on a page, from a dragged rectangle or a single click.
 * createInRect leads: it refuses unsuitable documents, lets a barcode be confirmed, switches the
 * tool back if need be, picks a name, has createWidget add the annotation and tie it to a field,
 * and then applies defaults, calculation and appearance. The undo record, the change mark, the tab
 * order and the name pop-up follow once the widget has come through that. Scripts can run on the
 * way, so a guard tells whether the widget still exists. A failure inside createWidget takes the
 * annotation off the page again.
 */
#include "forms/tools/authoring/editmode/widget_authoring_handler.h"

#include "forms/document/pageview/form_edit_mode.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/base/field.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/tree/calculation_pause.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/fields/tree/service_fields.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/tools/authoring/editmode/field_name_popup.h"
#include "forms/tools/authoring/editmode/new_field_defaults.h"
#include "forms/tools/authoring/editmode/tab_order_correction.h"
#include "forms/tools/dialogs/properties/options/default_values.h"
#include "forms/tools/dialogs/properties/service_names.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/limits.h"
#include "pellumo/api/pd_model.h"

namespace {

// Counts up with each name that is tried, even one that turns out to be taken, so the numbers in
// one document can have gaps.
std::int32_t nextFieldNumber = 1; // for all types and documents

bool ShouldKeepToolSelected(ViewDoc view)
{
    return GetFormsBoolPreference(FormsPreference::KeepToolSelected)
        && GetFormEditMode(view).fieldTools;
}

void returnToAuthoringTool()
{
    if (const Tool tool = PeluView.getToolByType("Authoring"_atom))
        PeluView.setActiveTool(tool, true);
}

// A missing value counts as empty, and so does a string or stream of length 0. Values of other
// kinds, such as names and arrays, keep the length of -1 and count as filled.
bool isEmptyAndExported(CPDField& field)
{
    if (field.getFlags() & (flagPushbutton | flagNoExport))
        return false;
    const CosObj value = field.getEntry("V"_atom);
    std::int32_t length = -1;
    switch (Cos.getObjectType(value)) {
    case CosKind::null:
        return true;
    case CosKind::string:
        Cos.getStringBytes(value, &length);
        break;
    case CosKind::stream:
        // If the length can't be read it stays -1, so such a stream counts as filled.
        tryHost([&] { length = static_cast<std::int32_t>(Cos.getStreamLength(value)); });
        break;
    default:
        break;
    }
    return length == 0;
}

// Only a form that is filled in shows how much room its barcode needs.
bool confirmBarcode(ViewDoc view, CPDFieldTree& tree)
{
    constexpr const char* key = "pmaFillFieldsFirstSkipWarning";
    if (PeluView.getAlertChoice(key))
        return true;
    bool hasEmptyField = false;
    // Each visit overwrites hasEmptyField, so the walk has to end at the first empty field;
    // returning false does that. Otherwise a filled field further on would reset it.
    tree.forEachField(
        true, [&](CPDField* field) { return !(hasEmptyField = isEmptyAndExported(*field)); });
    if (!hasEmptyField)
        return true;
    bool skipsFromNowOn = false;
    const int button = AskWithTwoButtonsByCode(view, IDS_BARCODE_CONFIRMCREATE, IDS_OK_BUTTON,
        IDS_CANCEL_BUTTON, warningIcon, &skipsFromNowOn, IDS_DONT_SHOW_AGAIN);
    // The choice is stored whichever button was pressed, and confirmBarcode then returns true at
    // once the next time.
    PeluView.setAlertChoice(key, skipsFromNowOn);
    return button == 1;
}

// A radio button takes the group name that the pop-up's link left in the state, and takes it once:
// the exchange empties it, so the button after that starts a group of its own. Other plain types
// get the base name with the next free number. With the base name "Text", the counter at 3 and
// Text3 taken, the result is Text4 and the counter stands at 5.
FormString chooseName(Atom type, const CAS::Text& baseName, CPDFieldTree& tree, DocFormState& state)
{
    const auto numbered = [&] {
        CAS::Text name = baseName;
        name.appendInt(nextFieldNumber++);
        return name;
    };
    if (type == "RadioButton"_atom && !state.radioGroupName.isEmpty())
        return FormString::fromText(std::exchange(state.radioGroupName, {}).handle());
    if (IsSivornFieldType(type))
        return FormString::fromText(MakeSivornName(
            numbered(), MakeUIStringText(IDS_SIVORN_SIGNER), GetSivornTypeToken(type))
                                        .handle());
    for (;;)
        if (FormString name = FormString::fromText(numbered().handle());
            !FindFieldByName(&tree, name))
            return name;
}

// As the person sees the page, it reaches right and down from the corner, but not beyond the page.
// The sizes are in page space.
FixedRect rectFrom(PDPage page, const FixedPoint& corner, Fixed width, Fixed height)
{
    // Which way is right and down on the screen depends on the rotation. For a corner at (100,
    // 700) and a size of 150 by 20, an unrotated page gives x from 100 to 250 and y from 680 to
    // 700. At 90 degrees both coordinates grow from the corner, at 180 x shrinks and y grows, and
    // at 270 both shrink.
    const std::int32_t rotation = PDModel.getPageRotate(page);
    const Fixed left = rotation < 180 ? corner.x : corner.x - width;
    const Fixed bottom = rotation == 90 || rotation == 180 ? corner.y : corner.y - height;
    FixedRect inside;
    FitRectInside(&inside, PDModel.getCropBox(page), {left, bottom + height, left + width, bottom});
    return inside;
}

// The default size is meant as the person sees it, while rectFrom wants page space, so the sides
// change places at 90 and 270 degrees: 150 by 20 becomes 20 wide and 150 high there. The clamp
// keeps a side from being zero or larger than maxSide.
FixedRect rectAtClick(PDPage page, Atom type, Fixed x, Fixed y)
{
    Fixed width = 0, height = 0;
    GetDefaultWidgetSize(type, width, height);
    if (PDModel.getPageRotate(page) % 180)
        std::swap(width, height);
    return rectFrom(
        page, {x, y}, std::clamp(width, fixedOne, maxSide), std::clamp(height, fixedOne, maxSide));
}

// Null, with the page as it was, when the name can't have another widget.
CWidget* createWidget(
    CPDFieldTree& tree, const FormString& name, Atom type, PageView pageView, FixedRect rect)
{
    constexpr std::int32_t last = -2;
    HeldPage page;
    PDAnnot annotation = nullptr;
    CWidget* widget = nullptr;
    // Has to be paired with endPageViewChange below. The work between them runs in tryHost, so
    // that an error can't skip the second call.
    PeluView.beginPageViewChange(pageView);
    const std::int32_t error = tryHost([&] {
        page = HeldPage{PeluView.getPageViewPage(pageView)};
        // A rectangle without area stands for a click, and its left and top are the clicked point.
        // The mapped type serves just to look up the size; the field itself is still made with the
        // type that was passed in.
        if (rect.left >= rect.right || rect.top <= rect.bottom)
            rect = rectAtClick(page.get(),
                type == "ZqSigBlock"_atom ? type : WithoutServiceTypes(type), rect.left, rect.top);
        annotation = PDModel.createPageAnnot(page.get(), last, "Widget"_atom, rect);
        CPDField* field = tree.addWidgetToField(name, type, annotation);
        widget = field ? field->findWidget(annotation) : nullptr;
        // Turned along with the page, so that the content stands upright for the reader.
        if (widget)
            widget->setRotation(PDModel.getPageRotate(page.get()));
    });
    // The annotation is on the page before the field accepts it, so a refusal or an error has to
    // take it off again. The page is held outside the first lambda for this reason.
    if (annotation && (error || !widget))
        tryHost([&] {
            const FieldDeletionMark nothingToUndo;
            RemoveAnnotFromPage(page.get(), annotation);
        });
    PeluView.endPageViewChange(pageView);
    return error ? nullptr : widget;
}

}

// Returns 1 when the field was made and 0 otherwise. The output annotation is written only on
// success, so callers must not read it after a 0.
std::int32_t CWidgetAuthoringHandler::createInRect(
    Atom type, PageView pageView, const FixedRect* rect, PDAnnot* made)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    const PDDoc document = PeluView.getPDFDocument(view);
    const CAS::Text baseName;
    if (!GetFieldTypeDisplayName(type, baseName.handle()) || HasXFAForm(document))
        return 0;
    CPDFieldTree* tree = GetAllFields(document, true);
    DocFormState* state = GetOpenDocuments().getDocStateForView(view);
    if (!tree || !state)
        return 0;
    const bool isBarcode = type == "Barcode"_atom;
    // A refused barcode puts the authoring tool back even when the preference is to keep the field
    // tool.
    const bool isCancelled = isBarcode && !confirmBarcode(view, *tree);
    if (isCancelled || !ShouldKeepToolSelected(view))
        returnToAuthoringTool();
    if (isCancelled)
        return 0;

    CWidget* widget
        = createWidget(*tree, chooseName(type, baseName, *tree, *state), type, pageView, *rect);
    if (!widget)
        return 0;
    // Defaults and calculations can run code that deletes the widget; the guard then turns false
    // and the pointer must not be used.
    const WidgetGuard guard{*widget};
    const ValueStep step{view, ValueStep::command};
    tryHost([&] { // the field is there in any case, and needs its record
        {
            // The inner braces end the pause before the barcode's own calculation runs below, so
            // that it sees the finished defaults.
            const CalculationPause pause{document};
            ApplyNewFieldDefaults(*widget->getField(), *widget);
        }
        if (isBarcode)
            RunOwnCalculation(*widget->getField()); // its data decide on its size
        if (guard)
            widget->getField()->regenerateAppearances({}, false);
    });
    if (!guard)
        return 0;
    // A button that joins an existing radio group is not the field's first widget and skips this
    // step.
    if (widget->getField()->getWidgetCount() == 1)
        DefaultTakers::given(*widget->getField());
    // From here on the steps after the undo record work with the annotation and no longer need the
    // widget pointer.
    const PDAnnot annotation = *made = widget->getAnnot();
    RecordFieldEdit(FieldEdit::creation, widget, {}, view);
    formHasChanged(view);
    if (isBarcode)
        makeRoomForSymbol(annotation, pageView);
    QueueTabOrderCorrection(pageView, annotation);
    // While the tool is kept for a series of fields, no pop-up comes between one field and the
    // next.
    if (!ShouldKeepToolSelected(view))
        FieldNamePopup::of(*state).show(pageView, annotation);
    return 1;
}

// Grows the barcode to its minimum size and leaves a side that is already longer as it is: 100 by
// 40 with a minimum of 150 by 30 becomes 150 by 40.
void CWidgetAuthoringHandler::makeRoomForSymbol(PDAnnot barcode, PageView pageView)
{
    const FixedRect rect = PDModel.getAnnotRect(barcode);
    Fixed width = 0, height = 0;
    getMinimumAnnotSize(barcode, &width, &height);
    width = std::clamp(width, rect.right - rect.left, maxSide);
    height = std::clamp(height, rect.top - rect.bottom, maxSide);
    if (width == rect.right - rect.left && height == rect.top - rect.bottom)
        return;
    // The corner that the person sees as the upper left stays put. In page space that is left and
    // top without rotation, left and bottom at 90 degrees, right and bottom at 180, right and top
    // at 270, matching the directions in rectFrom.
    const PDPage page = PeluView.getPageViewPage(pageView);
    const std::int32_t rotation = PDModel.getPageRotate(page);
    const FixedRect grown = rectFrom(page,
        {rotation < 180 ? rect.left : rect.right,
            rotation == 90 || rotation == 180 ? rect.bottom : rect.top},
        width, height);
    resizeAnnot(barcode, pageView, &grown);
}
