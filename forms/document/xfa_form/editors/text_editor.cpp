/*
 * Joins the general text editor with the viewer: its selection, its cursors, and the suggestions
 * of earlier entries. activate runs the base class first, then takes the selection, then starts
 * the suggestions, and gives the edit up if the selection is refused. deactivate ends both before
 * the base class finishes the edit. In between, keys go to the suggestion list before the text,
 * and the widget's events are passed on to selection_ and suggestions_.
 */
#include "forms/document/xfa_form/editors/text_editor.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/host_editors.h"
#include "forms/document/xfa_form/widgets/host_text_widget.h"
#include "forms/engine/text/styles/styles.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/services/interactive_context.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/preferences/common_prefs.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/spell.h"

namespace {

// Null for a field that takes any text: one whose picture says how it is written, or without a
// number.
std::unique_ptr<NumericInputFilter> newNumericFilter(XFAFieldImpl& field)
{
    if (!PeekXFAText(&field, {XFATag::ui, XFATag::picture}).isEmpty())
        return nullptr;
    XFANodeImpl* const content = PeekXFAValueContent(field);
    const XFATag kind = GetXFATag(content);
    const bool isNumber
        = kind == XFATag::decimal || kind == XFATag::float_ || kind == XFATag::integer;
    return isNumber ? std::make_unique<NumericInputFilter>(content, field.resolveLocale())
                    : nullptr;
}

}

// Both members get a reference to this editor while it is still being built. suggestions_ asks it
// for the manager at once, which works because the base class is complete by then.
piXFATextEditor::piXFATextEditor(XFAClientManager& manager)
    : XFATextEditor(manager)
    , selection_(*this)
    , suggestions_(*this)
{
}

piTextWidget* piXFATextEditor::getTextBox() const
{
    // Unchecked, and right because createWidget makes no other kind of widget. Null while there is
    // no widget, so callers that may run outside an edit have to test it.
    return static_cast<piTextWidget*>(getTextWidget());
}

std::unique_ptr<xqWidget> piXFATextEditor::createWidget()
{
    return std::make_unique<piTextWidget>(getManager().getDisplay());
}

bool piXFATextEditor::setupWidget(xqWidget& widget)
{
    if (!XFATextEditor::setupWidget(widget))
        return false;
    auto& box = static_cast<piTextWidget&>(widget);
    // The base class fails without a text field, so after its success there is one.
    XFAFieldImpl& field = *getTextField();
    const XFATag kind = GetXFATag(PeekXFAChoice(&field, XFATag::ui));
    box.isSecret = kind == XFATag::passwordEdit;
    box.numericFilter = newNumericFilter(field);
    // Reads the two members set just above, so it has to come after them.
    const bool hasWords = !box.isSecret && !box.numericFilter && kind != XFATag::barcode;
    if (Spell && box.isEditable() && hasWords && CommonPrefs().getSpellUnderline())
        box.getSpelling()->start();
    return true;
}

bool piXFATextEditor::activate(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    if (!XFATextEditor::activate(node, activation))
        return false;
    if (!selection_.begin(*getTextBox(), getEditedText())) {
        // The base class has already begun the edit, so it is ended again rather than just
        // reported as failed.
        endEdit(activation);
        return false;
    }
    opensList_ = false;
    // Calls the base class's own test, not an override: a derived editor may accept more nodes,
    // and those get no suggestions.
    if (XFATextEditor::handlesNode(node)) // and not for the editors of dates and barcodes
        suggestions_.begin(*getTextBox(), activation);
    return true;
}

bool piXFATextEditor::deactivate(const xqWidgetActivation& activation, bool commits)
{
    selection_.end();
    // Must come before the base class ends the edit, for the box and its text are still read here.
    // The value counts as stored only if the edit commits and there is an edited text and an
    // editor state. The order of the test matters too: the box is used only once there is a text.
    suggestions_.end(commits && getEditedText() && getTextBox()->getEditorState());
    return XFATextEditor::deactivate(activation, commits);
}

bool piXFATextEditor::mayOverrideCalculation()
{
    return ConfirmXFACalculateOverride(*this);
}

bool piXFATextEditor::allowsReadOnlyPress() const
{
    // Read-only text reacts to a press only under the selecting tool; other tools keep their own
    // meaning there.
    return PeluView.getToolType(PeluView.getActiveTool()) == "Select"_atom;
}

bool piXFATextEditor::keyDown(WidgetKey key, WidgetModifiers modifiers)
{
    // False only for Tab with the alternate modifier. Plain text leaves that combination
    // unhandled, while rich text still gets it. Any other key is offered to the list first and
    // reaches the text if the list has no use for it.
    const bool isTyped = key != WidgetKeys::tab || !(modifiers & WidgetModifier::alternate);
    return (isTyped || getTextBox()->isRichText())
        && (suggestions_.handleArrow(key, modifiers) || XFATextEditor::keyDown(key, modifiers));
}

bool piXFATextEditor::mouseDown(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // activate sets the flag to false, so the first press after it only arms the list, and a later
    // one inside the box opens it. The exchange stands first so that it happens even when the
    // other tests fail.
    if (std::exchange(opensList_, true) && isActiveEditor() && hitTest(at))
        suggestions_.openList();
    return XFATextEditor::mouseDown(at, node);
}

std::vector<XFAClientEditor::LivePart> piXFATextEditor::getLiveParts() const
{
    std::vector<LivePart> parts = XFATextEditor::getLiveParts();
    // The list belongs to the box and is added only where the box itself is drawn.
    if (!parts.empty())
        suggestions_.addLivePart(parts);
    return parts;
}

bool piXFATextEditor::onTextWillChange(xqWidget& widget, xqWidgetTextChange& change)
{
    suggestions_.complete(change);
    return XFATextEditor::onTextWillChange(widget, change);
}

void piXFATextEditor::onViewChange(std::uint16_t changes)
{
    // Zooming can be reported while no box exists. onZoom makes its own check for an open list.
    if ((changes & pageViewZoomed) && getTextBox())
        getTextBox()->placeScrollBar();
    if (changes & pageViewZoomed)
        suggestions_.onZoom();
}

bool piXFATextEditor::contextClick(const XFAPagePoint& at, const XFALayoutNode&)
{
    return hitTest(at) && selection_.showMenu(at);
}

bool piXFATextEditor::adjustCursor(const XFAPagePoint& at, const XFALayoutNode& node)
{
    enum : std::uint32_t { text = 2, arrow = 3, textUpwards = 5, link = 6 };
    const auto show = [](std::uint32_t cursor) {
        PeluView.setCursor(GetCursorByIndex(cursor));
        return true;
    };
    // Children of the box, such as the open list, lie over the text and get the arrow. getChild
    // also gives each child's origin, which is subtracted because containsPoint expects the
    // child's own coordinates. The loop ends at the first index without a child.
    if (const piTextWidget* const box = isActiveEditor() ? getTextBox() : nullptr) {
        xqMeasurePoint origin;
        for (std::size_t i = 0; const xqWidget* const child = box->getChild(i, &origin); ++i)
            if (child->containsPoint(toWidgetPoint(at) - origin))
                return show(arrow);
    }
    if (!XFATextEditor::adjustCursor(at, node))
        return false;
    // Links get their cursor only outside the field being edited, where a click is for the caret.
    // If links need the modifier, it has to be down as well.
    if (node != getManager().getFocusLayoutNode() && hasLinkText(node) && findLink(node, at.point)
        && (!linksNeedModifier() || getManager().isThirdModifierDown()))
        return show(link);
    // At 0 and 180 degrees the remainder is 0 and the usual text cursor fits; at 90 and 270 it is
    // 90, and the lines run upwards or downwards.
    return show(getDisplayRotation(node).getDegrees() % 180 == 0 ? text : textUpwards);
}

xqString piXFATextEditor::formatToolTip(const xqString& link) const
{
    // The hint under the link follows the same linksNeedModifier as adjustCursor, so what it tells
    // agrees with the cursor.
    const UIStringId hint
        = linksNeedModifier() ? IDS_RICHTEXT_CMDCLICKFORLINK : IDS_RICHTEXT_CLICKFORLINK;
    return xqString(link).append("\n").append(xqString(MakeUIStringText(hint).utf8()));
}

void piXFATextEditor::onTextStreamChanged(xqWidget& widget, xqWidgetTextChange& change)
{
    PeluView.beep(0);
    XFATextEditor::onTextStreamChanged(widget, change);
}

void piXFATextEditor::onSelectionChanged(xqWidget&)
{
    selection_.noteMove();
}

void piXFATextEditor::onFormatStateChanged(xqWidget&)
{
    // There may be no view to tell, and then the change of format is passed over.
    if (const ViewDoc view = getTextBox()->getViewDoc())
        NotifyTextSelectionChanged(view);
}
