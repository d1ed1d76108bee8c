/*
 * Connects the editing of widgets with the host through a record of plain callbacks. The
 * constructor fills the record; each forwarded callback finds the handler through the client data
 * and calls the matching member function. Moving and resizing share one path: record the step for
 * undo, set the rectangle, refit the widget if its size changed, and queue a tab order correction.
 * Deleting and pasting have paths of their own, and copying is left to the host's document model.
 * The host owns the registered handler and ends it through the record's destroy callback.
 */
#include "forms/tools/authoring/editmode/widget_authoring_handler.h"

#include "forms/document/workflow/open_documents.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/tools/authoring/editmode/edit_mode.h"
#include "forms/tools/authoring/editmode/field_commands.h"
#include "forms/tools/authoring/editmode/field_name_tip.h"
#include "forms/tools/authoring/editmode/tab_order_correction.h"
#include "forms/tools/authoring/field_type_icons.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pd_model.h"

#include <cstdlib>

namespace {

// The permission sits above bit 16 and the operation below it, so a permission 5 with an operation
// 2 would give 0x50002. The operation must fit in 16 bits.
constexpr std::int32_t createFields = permissionForm << 16 | createOperation,
                       createSignatures = permissionSignature << 16 | createOperation;

// An entry that names no permission gets the one for creating fields.
struct ToolDescription {
    const char* type;
    UIStringId title;
    UIStringId label;
    std::int32_t permission = createFields;
};

// Tools are described to the host in this order. The type string serves as the tool's name and
// also picks its icons; a type that the icon table doesn't list, such as "ZqSig", gets the picture
// for unknown types.
constexpr ToolDescription tools[] = {
    {"Tx", IDS_TOOL_TEXT, IDS_TOOL_TEXT_LABEL},
    {"CheckBox", IDS_TOOL_CHECKBOX, IDS_TOOL_CHECKBOX_LABEL},
    {"RadioButton", IDS_TOOL_RADIO, IDS_TOOL_RADIO_LABEL},
    {"ListBox", IDS_TOOL_LIST_BOX, IDS_TOOL_LIST_BOX_LABEL},
    {"ComboBox", IDS_TOOL_COMBO, IDS_TOOL_COMBO_LABEL},
    {"Button", IDS_TOOL_BUTTON, IDS_TOOL_BUTTON_LABEL},
    {"Sig", IDS_TOOL_SIGNATURE, IDS_TOOL_SIGNATURE_LABEL, createSignatures},
    {"Barcode", IDS_TOOL_BARCODE, IDS_TOOL_BARCODE_LABEL},
    {"PeluForm:EditLayout", IDS_TOOL_EDIT_LAYOUT, IDS_TOOL_EDIT_LAYOUT_LABEL},
    {"PeluForm:PreviewLayout", IDS_TOOL_PREVIEW, IDS_TOOL_PREVIEW_LABEL},
    {"PeluForm:Distribute", IDS_TOOL_DISTRIBUTE, IDS_TOOL_DISTRIBUTE_LABEL},
    {"ZqSig", IDS_TOOL_ZQSIG, IDS_TOOL_ZQSIG_LABEL},
    {"ZqSigBlock", IDS_TOOL_ZQSIGBLOCK, IDS_TOOL_ZQSIGBLOCK_LABEL},
    {"ZqInitial", IDS_TOOL_ZQINITIAL, IDS_TOOL_ZQINITIAL_LABEL},
    {"ZqTitle", IDS_TOOL_ZQTITLE, IDS_TOOL_ZQTITLE_LABEL},
    {"ZqCompany", IDS_TOOL_ZQCOMPANY, IDS_TOOL_ZQCOMPANY_LABEL},
    {"ZqName", IDS_TOOL_ZQNAME, IDS_TOOL_ZQNAME_LABEL},
    {"ZqEmail", IDS_TOOL_ZQEMAIL, IDS_TOOL_ZQEMAIL_LABEL},
    {"ZqDate", IDS_TOOL_ZQDATE, IDS_TOOL_ZQDATE_LABEL},
};

void AddToolDescription(HostCab list, const ToolDescription& description)
{
    const Atom type = Core.atomFromString(description.type);
    CAS::Cab tool = CAS::Cab::create();
    tool.putText("Title", MakeUIStringText(description.title));
    tool.putText("Label", MakeUIStringText(description.label));
    ASExtra.putCabPointer(
        tool.handle(), "Icon", "AVIcon", GetFieldTypeIcon(type, largeFieldIcon), nullptr);
    ASExtra.putCabPointer(
        tool.handle(), "MenuIcon", "AVIcon", GetFieldTypeIcon(type, smallFieldIcon), nullptr);
    ASExtra.putCabAtom(tool.handle(), "ToolName", type);
    tool.putInt("EnablePerm", description.permission);
    tool.putBool("OkForFavorites", true);
    // The list takes over the cabinet, so the local object must let go of it.
    ASExtra.putCabCab(list, nullptr, tool.release());
}

// Whether its size has changed.
bool UpdateAnnotRect(PDAnnot annotation, const FixedRect& rect)
{
    // Has to be read before the new rectangle replaces it. Going from 100..200 to 150..250 leaves
    // the width at 100 and counts as no change; absolute values make the order of the edges
    // irrelevant.
    const FixedRect old = PDModel.getAnnotRect(annotation);
    PDModel.setAnnotRect(annotation, rect);
    return std::abs(old.right - old.left) != std::abs(rect.right - rect.left)
        || std::abs(old.top - old.bottom) != std::abs(rect.top - rect.bottom);
}

// Common path of moving and resizing; the caller passes the undo kind and the way to redraw.
template <class Refit>
bool placeWidget(
    FieldEdit edit, PDAnnot annotation, PageView pageView, const FixedRect& rect, Refit refit)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    const PDDoc document = PeluView.getPDFDocument(view);
    // Recorded while the widget still has its old rectangle, which the undo step needs.
    RecordFieldEdit(edit, GetWidgetFromAnnot(annotation, document), {}, view);
    tryHost([&] {
        // A move that keeps the size needs no refit. The widget is looked up afresh after the
        // change and may be absent.
        if (UpdateAnnotRect(annotation, rect))
            if (CWidget* widget = GetWidgetFromAnnot(annotation, document))
                refit(*widget);
    });
    // A plain move counts too, since a new position can mean a new place in the order.
    QueueTabOrderCorrection(pageView, annotation);
    return true;
}

// The host's call of an operation of the handler.
template <auto operation> struct Forward;

// Takes the result and parameter types from the member pointer, so one template fits the
// operations whatever their signatures. An operation declared const wouldn't match this pattern.
template <class Result, class... Parameters,
    Result (CWidgetAuthoringHandler::*operation)(Parameters...)>
struct Forward<operation> {
    static Result call(AuthoringHandlerRecord* record, Parameters... arguments)
    {
        // The cast is right only because the constructor stores its own address as client data.
        return (static_cast<CWidgetAuthoringHandler*>(record->clientData)->*operation)(
            arguments...);
    }
};

// Gives one distinct host callback for each operation, as the member pointer is part of the type.
template <auto operation> auto forward()
{
    return hostCallback<Forward<operation>::call>();
}

// The record is a member of the handler, so it is gone too after this call.
void deleteHandler(AuthoringHandlerRecord* record)
{
    delete static_cast<CWidgetAuthoringHandler*>(record->clientData);
}

bool refuse(AuthoringHandlerRecord*)
{
    return false;
}

void* answerNothing(AuthoringHandlerRecord*)
{
    return nullptr;
}

}

// Nothing here keeps the new handler, because the host owns it from registration on.
void InitFormEditMode()
{
    FieldNameTip::create();
    (new CWidgetAuthoringHandler)->registerWithHost();
}

// Only the tooltip is ended here; the handler goes when the host calls its destroy callback.
void TermFormEditMode()
{
    FieldNameTip::destroy();
}

CWidgetAuthoringHandler::CWidgetAuthoringHandler()
{
    using Self = CWidgetAuthoringHandler;
    // The entries must follow the order in which the record declares them, and any that is not
    // named starts out empty. The record holds the address of this object, so a copy would forward
    // to the wrong handler.
    record_ = {
        .clientData = this,
        .getToolbarDescription = forward<&Self::getToolbarDescription>(),
        .getDocAuthoringFlags = forward<&Self::getDocAuthoringFlags>(),
        .getAnnotTypes = forward<&Self::getAnnotTypes>(),
        .getAnnotAuthoringFlags = forward<&Self::getAnnotAuthoringFlags>(),
        .createAtPoint = forward<&Self::createAtPoint>(),
        .createInRect = forward<&Self::createInRect>(),
        .moveAnnot = forward<&Self::moveAnnot>(),
        .resizeAnnot = forward<&Self::resizeAnnot>(),
        .deleteAnnot = forward<&Self::deleteAnnot>(),
        .canCopyAnnot = forward<&Self::canCopyAnnot>(),
        .copyAnnot = forward<&Self::copyAnnot>(),
        .canPasteAnnot = forward<&Self::canPasteAnnot>(),
        .pasteAnnot = forward<&Self::pasteAnnot>(),
        .destroyAnnotCopy = forward<&Self::destroyAnnotCopy>(),
        .destroy = hostCallback<deleteHandler>(),
        .addContextMenuItems = forward<&Self::addContextMenuItems>(),
        .callbacks16To18 = {hostCallback<refuse>(), hostCallback<refuse>(), hostCallback<refuse>()},
        .callback19 = hostCallback<answerNothing>(),
        .getMinimumAnnotSize = forward<&Self::getMinimumAnnotSize>(),
    };
}

void CWidgetAuthoringHandler::registerWithHost()
{
    // The host gets a pointer to the member, not a record of its own made here, so the handler has
    // to stay at its address.
    PeluViewUserInterface.registerAuthoringHandler(&record_);
}

void CWidgetAuthoringHandler::getToolbarDescription(HostCab list)
{
    ASExtra.putCabAtom(list, "ToolbarName", "HiddenForms"_atom);
    for (const ToolDescription& tool : tools)
        AddToolDescription(list, tool);
}

void CWidgetAuthoringHandler::getAnnotTypes(HostCab subtypes)
{
    // Widgets are the only annotation type that this handler claims.
    ASExtra.putCabAtom(subtypes, nullptr, "Widget"_atom);
}

// The tool plays no part: a view allows the same for all of them, or nothing.
std::uint32_t CWidgetAuthoringHandler::getDocAuthoringFlags(ViewDoc view, Atom)
{
    return CanAuthorFormsInView(view) ? 0x10003 : 0;
}

std::uint32_t CWidgetAuthoringHandler::getAnnotAuthoringFlags(
    ViewDoc view, PDAnnot annotation, Atom tool)
{
    constexpr std::uint32_t allGestures = 79;
    if (PDModel.getAnnotType(annotation) != "Widget"_atom || !CanAuthorFormsInView(view))
        return 0;
    // The field is looked up only when no tool is named, so the signature's hold is checked only
    // then. A widget without a field gets the full set of gestures.
    CPDField* field = tool == Atom::none ? GetFieldFromAnnot(annotation) : nullptr;
    return field && IsKeptBySignature(*field) ? 0 : allGestures;
}

std::int32_t CWidgetAuthoringHandler::createAtPoint(
    Atom type, PageView pageView, const FixedPoint* point, PDAnnot* made)
{
    // A point of 100, 700 becomes a rectangle with left and right at 100 and top and bottom at
    // 700, which has no area and so counts as a click.
    const FixedRect rect{point->x, point->y, point->x, point->y};
    return createInRect(type, pageView, &rect, made);
}

bool CWidgetAuthoringHandler::moveAnnot(
    PDAnnot annotation, PageView pageView, const FixedRect* rect)
{
    // The appearance is made anew only if the rectangle also changed its size.
    return placeWidget(FieldEdit::move, annotation, pageView, *rect,
        [](CWidget& widget) { widget.regenerateAppearance(); });
}

bool CWidgetAuthoringHandler::resizeAnnot(
    PDAnnot annotation, PageView pageView, const FixedRect* rect)
{
    return placeWidget(FieldEdit::resize, annotation, pageView, *rect, RedrawResizedWidget);
}

// The field tree hears that the widget leaves its page, and keeps the record for the undo list.
bool CWidgetAuthoringHandler::deleteAnnot(PDAnnot annotation, PageView pageView)
{
    // Comes first, so that a waiting tab order correction doesn't meet a widget that has been
    // deleted.
    ForgetPendingWidget(pageView, annotation);
    // The answer tells whether the work ran without an error, not whether a widget was removed;
    // the form counts as changed only when one was.
    return tryHost([&] {
        if (CWidget* widget = GetWidgetFromAnnot(annotation);
            widget && RemoveWidgetFromPage(*widget))
            formHasChanged(PeluView.getPageViewDoc(pageView));
    }) == 0;
}

// Resets the state kept for the document and refreshes its user interface; a view without such a
// state is left alone.
void CWidgetAuthoringHandler::formHasChanged(ViewDoc view)
{
    if (DocFormState* state = GetOpenDocuments().getDocStateForView(view)) {
        state->reset();
        PeluViewUserInterface.updateDocumentUI(view, false);
    }
}

bool CWidgetAuthoringHandler::canCopyAnnot(ViewDoc, PDPage page, PDAnnot annotation)
{
    return PDModel.canCopyAnnot(page, annotation);
}

PDAnnotCopy CWidgetAuthoringHandler::copyAnnot(ViewDoc, PDPage page, PDAnnot annotation)
{
    return PDModel.copyAnnot(page, annotation);
}

bool CWidgetAuthoringHandler::canPasteAnnot(
    ViewDoc, PDPage page, const FixedPoint* centre, PDAnnotCopy copy)
{
    return PDModel.canPasteAnnot(page, centre, copy);
}

PDAnnot CWidgetAuthoringHandler::pasteAnnot(
    ViewDoc view, PDPage page, const FixedPoint* centre, PDAnnotCopy copy)
{
    const PDDoc document = PDModel.getPageDoc(page);
    // Documents with an XFA form take no pasted widgets; the null annotation tells the host that
    // nothing was made.
    if (HasXFAForm(document))
        return CoreTool.getNullAnnot();
    // Shift alone keeps the place: the mask leaves both bits when Control is held too, and the
    // comparison fails. Other modifier keys are ignored.
    const bool keepsPlace = (PeluView.getModifierKeys() & (shiftKey | controlKey)) == shiftKey;
    // Without a centre, the copy isn't placed around the point that the host gave.
    const PDAnnot pasted = PDModel.pasteAnnot(page, keepsPlace ? nullptr : centre, copy);
    // Undo needs an entry only for a paste that succeeded, and it can be recorded only once the
    // widget exists.
    if (PDModel.isAnnotValid(pasted))
        RecordFieldEdit(FieldEdit::creation, GetWidgetFromAnnot(pasted, document), {}, view);
    return pasted;
}

void CWidgetAuthoringHandler::destroyAnnotCopy(PDAnnotCopy copy)
{
    PDModel.destroyAnnotCopy(copy);
}

void CWidgetAuthoringHandler::addContextMenuItems(ViewDoc, PageView, Menu menu)
{
    AddEditModeMenuItems(menu);
}

bool CWidgetAuthoringHandler::getMinimumAnnotSize(PDAnnot annotation, Fixed* width, Fixed* height)
{
    // Data of which no symbol can be made asks for no size.
    CWidget* widget = GetWidgetFromAnnot(annotation);
    // Stays false when there is no widget or the work fails, and the caller should then not use
    // width and height.
    bool hasOne = false;
    tryHost([&] {
        hasOne = widget && guardCallback([&] { return widget->getPreferredSize(*width, *height); });
    });
    return hasOne;
}
