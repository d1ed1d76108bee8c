/*
 * Lets a page view draw and operate signature widgets. Clicks and activation are passed to the
 * host's signature service through DigSigHFT, which tests false when there is no such service;
 * then a message is shown instead. Drawing does not depend on the service: the widget's own
 * appearance comes first, and the service may add to it.
 */
#include "forms/fields/above/page_view.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/field_edit_handlers.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/push_button/button_edit_handler.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

// Signing is the business of the host's signature service. Without it people are told that nothing
// handles the widget.

namespace {

void reportMissingSignatureService(PageView pageView)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    // Zero means that signing is permitted. Who may not sign in this document gets no message,
    // since a service would not help him.
    if (PDModel.checkDocPermission(
            PeluView.getPDFDocument(view), permissionSignature, fillInOperation, nullptr)
        != 0)
        return;
    char message[258];
    LoadUIStringBytes(IDS_WEBSEARCH_UNKNOWN_WIDGET, message, sizeof message);
    PeluViewUserInterface.showWidgetMessage(view, "Widget"_atom, "Signature", message);
}

bool draw(PDAnnot annotation, PageView pageView, bool focused, const DeviceRect*)
{
    // An annotation without a widget object skips its own appearance, but the service is still
    // called.
    if (CWidget* widget = GetWidgetFromAnnot(annotation)) {
        const Atom look = GetLookUnderPointer(pageView, *widget, Atom::none);
        DrawWidgetAppearance(pageView, annotation, look, Atom::none, true);
    }
    // Comes after the appearance, so that what the service draws lies on top.
    if (DigSigHFT)
        DigSigHFT.drawSignatureWidget(annotation, pageView, focused);
    return true;
}

void mouseDown(PDAnnot annotation, PageView pageView, std::int32_t x, std::int32_t y,
    std::int16_t modifiers, std::int16_t clickCount)
{
    if (DigSigHFT)
        DigSigHFT.signatureMouseDown(annotation, pageView, static_cast<std::int16_t>(x),
            static_cast<std::int16_t>(y), modifiers, clickCount);
    else
        reportMissingSignatureService(pageView);
}

void rightClick(PDAnnot annotation, PageView pageView, std::int32_t x, std::int32_t y,
    std::int16_t modifiers, std::int16_t clickCount)
{
    if (DigSigHFT)
        DigSigHFT.signatureRightClick(annotation, pageView, static_cast<std::int16_t>(x),
            static_cast<std::int16_t>(y), modifiers, clickCount);
    else
        reportMissingSignatureService(pageView);
}

void activate(PDAnnot annotation, PageView pageView)
{
    // Activation has no pointer position to pass on, so the service is told of a press of Return
    // without modifiers.
    constexpr std::uint16_t returnKey = 13;
    if (DigSigHFT)
        DigSigHFT.signatureKeyDown(annotation, pageView, returnKey, 0);
    else
        reportMissingSignatureService(pageView);
}

}

void RegisterSignatureEditHandler()
{
    // keyDown is not set and keeps its default; the keyboard reaches the service through activate.
    static constexpr FieldEditHandler handler{
        .tracksPress = true,
        .getType = [] { return Atom{"Sig"_atom}; },
        .draw = draw,
        .focusChanged = CheckBoxFocusChanged,
        .mouseDown = mouseDown,
        .rightClick = rightClick,
        .adjustCursor = SetHandCursor,
        .activate = activate,
    };
    RegisterFieldEditHandler(handler);
}
