/*
 * Runs the edit of a text, number or password field from the press that opens it to the storing of
 * its value. While an edit is on, text_ shares the region that the widget changes, and a null
 * text_ tells the other methods that there is none. The activation starts the selection and the
 * suggestions on that region; the deactivation stops them, commits a text that has changed, and
 * lets endEdit detach the widget and clear the state. A commit may run scripts, so what is needed
 * afterwards is held or copied first.
 */
#include "forms/document/xfa_form/editors/text/text_editor.h"

#include "forms/document/xfa_form/editors/text/edited_text.h"
#include "forms/document/xfa_form/editors/text/host_text_editor.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/text/styles/styles.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"

namespace {

bool isTextContent(XFANodeImpl* content)
{
    switch (GetXFATag(content)) {
    case XFATag::decimal:
    case XFATag::float_:
    case XFATag::integer:
    case XFATag::text:
        return true;
    // Other content types, such as text/xml, aren't text here, so a field that names no widget and
    // has such a value isn't taken.
    case XFATag::exData: {
        const xqString type = content->getText(XFATag::contentType);
        return type.compareNoCase("text/html"_xq) == 0 || type.compareNoCase("text/plain"_xq) == 0;
    }
    default:
        return false;
    }
}

}

XFATextEditor::XFATextEditor(XFAClientManager& manager)
    : XFAClientEditor(manager, Changes::values)
    , driver_(*this)
    , selection_(*this)
    , suggestions_(*this)
{
}

XFATextEditor::~XFATextEditor() = default;

XFAFieldImpl* XFATextEditor::getTextField() const
{
    return AsXFAField(getField());
}

piTextWidget* XFATextEditor::getTextWidget() const
{
    // The cast holds because createWidget makes a piTextWidget; an override of it has to return
    // one as well.
    return static_cast<piTextWidget*>(getWidget());
}

// A field that names no widget has the one for its value.
bool XFATextEditor::handlesNode(const XFALayoutNode& node) const
{
    if (!IsFormFieldLayoutNode(node))
        return false;
    switch (GetXFATag(GetUIWidget(node))) {
    case XFATag::numericEdit:
    case XFATag::passwordEdit:
    case XFATag::textEdit:
        return true;
    case XFATag::defaultUi:
    case XFATag::none:
        // A date falls to the default of isTextContent, so a field with a date and no widget of
        // its own is left to others.
        return isTextContent(PeekXFAValueContent(*node->getFormNode()));
    default:
        return false;
    }
}

bool XFATextEditor::allowsReadOnlyPress() const
{
    // Also decides how links are followed: with this tool a plain press starts an edit and a link
    // needs the modifier, while with other tools the link wins.
    return PeluView.getToolType(PeluView.getActiveTool()) == "Select"_atom;
}

// Links

xqTextRegion* XFATextEditor::getLinkTextSource(const XFALayoutNode& node) const
{
    // Only rich text has any, and others needn't be laid out for this.
    const bool isRich = IsFormFieldLayoutNode(node)
        && GetXFATag(PeekXFAValueContent(*node->getFormNode())) == XFATag::exData;
    return isRich ? getContentText(node) : nullptr;
}

bool XFATextEditor::acceptsEvent(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    // The cheap checks come first, and the search for a link under the pointer only once the text
    // is known to have some. A press on a link returns false whatever its click count, so it
    // doesn't go on to open the field.
    if (activation.kind == xqWidgetActivation::mouse && activation.flags && handlesNode(node)
        && isInteractive(node, activationByRequest)
        && (!linksNeedModifier() || getManager().isThirdModifierDown()) && hasLinkText(node))
        if (const xqStyleAnchor* const link = findLink(node, activation.position)) {
            const xqString target = link->getHref(); // the text may go once the person is asked
            if (activation.flags == 1) // once for a double click, too
                getManager().openLink(target);
            return false;
        }
    return XFAClientEditor::acceptsEvent(node, activation);
}

xqStyleAnchor* XFATextEditor::findEditedLink(const XFAPagePoint& at) const
{
    if (!text_ || !isActiveEditor())
        return nullptr;
    const piTextWidget& widget = *getTextWidget();
    // The point goes from the page to the widget, then to its content rectangle, then to the
    // coordinates of the text, which are those FindAnchorAtPoint is given.
    xqMeasurePoint point = toWidgetPoint(at) - widget.getContentRect().getTopLeft();
    widget.getEditor().toTextCoords(widget.getEnvironment(), point);
    return FindAnchorAtPoint(*text_, point);
}

xqString XFATextEditor::formatToolTip(const xqString& link) const
{
    const UIStringId hint
        = linksNeedModifier() ? IDS_RICHTEXT_CMDCLICKFORLINK : IDS_RICHTEXT_CLICKFORLINK;
    return xqString(link).append("\n").append(xqString(MakeUIStringText(hint).utf8()));
}

// The edit

std::unique_ptr<xqWidget> XFATextEditor::createWidget()
{
    return std::make_unique<piTextWidget>(getManager().getDisplay());
}

// The piece that starts at 0 needs no move. When a later page shows the text from position 340 on,
// the caret goes to 340 before the base class replays the press or key, which then acts from
// there.
void XFATextEditor::replayActivationEvent(xqWidget& widget, const xqWidgetActivation& activation)
{
    // A field that goes over several pages begins here with what this page shows.
    if (auto* const box
        = getManager().getFocusLayoutNode()->getBoxModel().as<XFABoxModelContentImpl>();
        box && box->isSplitPiece() && getTextWidget()->getScrollKind())
        if (const auto* const shown = box->getTextPositions(); shown && shown->start)
            getTextWidget()->moveCaretToPosition(shown->start);
    XFAClientEditor::replayActivationEvent(widget, activation);
}

bool XFATextEditor::activate(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    if (!XFAClientEditor::activate(node, activation))
        return false;
    // The base class has activated the widget by now, so a selection that can't begin must go
    // through endEdit; a plain return would leave the widget attached and text_ set.
    if (!selection_.begin(*getTextWidget(), text_)) {
        endEdit(activation);
        return false;
    }
    // The first mouseDown after this only sets the flag; the next one finds it set and opens the
    // list.
    opensList_ = false;
    // The qualified name keeps the call from reaching an override, so a derived editor gets
    // suggestions only for nodes that this class would take itself.
    if (XFATextEditor::handlesNode(node)) // and not for the editors of dates and barcodes
        suggestions_.begin(*getTextWidget(), activation);
    return true;
}

bool XFATextEditor::deactivate(const xqWidgetActivation& activation, bool commits)
{
    // A suggestion is part of the widget's text and would be stored with it. It stays when the
    // person leaves by mouse or keyboard, and must be out before hasNewText and commit read the
    // text.
    if (activation.kind != xqWidgetActivation::mouse
        && activation.kind != xqWidgetActivation::keyboard)
        dropSuggestion();
    selection_.end();
    suggestions_.end(commits && text_ && getTextWidget()->getEditorState());
    // Scripts run by the commit may end the edit and reset text_, so the region is held here; the
    // field is noted because it is needed after endEdit.
    const std::shared_ptr<xqTextRegion> held = text_;
    const XFANode field = getField();
    // The question about a calculated value comes last, so it is put only when there is something
    // to store.
    if (held && commits && hasNewText() && mayOverrideCalculation())
        ReportingEngineErrors([&] { commit(); });
    endEdit(activation);
    // A button that was clicked would act on the old value: the field comes first again.
    if (TakeXFARefusal(field) && activation.kind == xqWidgetActivation::mouse)
        getManager().requestFocus(field, false);
    // A refused value doesn't keep the edit open either: the edit ends, and after a mouse press
    // the field gets the focus anew.
    return true;
}

void XFATextEditor::dropSuggestion()
{
    piTextWidget& widget = *getTextWidget();
    if (text_ && !widget.getHostEditor().getSuggestion().isEmpty())
        widget.changeText([&] { widget.getHostEditor().dropSuggestion(); });
}

void XFATextEditor::endEdit(const xqWidgetActivation& activation)
{
    if (getManager().getFocusLayoutNode()) // with a scroll bar that hangs out of the field
        getManager().invalidateArea(widgetToPageRect(getWidget()->getRect()), getWidget());
    // False, because deactivate has already done any commit. The widget and the driver are
    // detached before text_ lets go of the region they work on.
    XFAClientEditor::deactivate(activation, false);
    getTextWidget()->detach();
    driver_.detachFromEnv();
    text_.reset();
    overflow_.reset();
    offered_.reset();
}

bool XFATextEditor::hasNewText() const
{
    // After putBack, only a text that differs from the one put back counts: with "12" offered,
    // "12" is nothing new and "123" is. Otherwise the editor's own state decides.
    return offered_ ? getTextWidget()->getText() != *offered_ : getTextWidget()->getEditorState();
}

std::optional<XFAClientEditor::TypedText> XFATextEditor::getTypedText() const
{
    const piTextWidget* const widget = getTextWidget();
    if (!text_ || !getTextField() || widget->isRichText() || !widget->isEditable())
        return std::nullopt;
    xqString text = widget->getText();
    const xqString suggested = widget->getHostEditor().getSuggestion();
    // The suggestion stands at the end of the text and is cut off by code points. With "Berlin" in
    // the widget and "lin" suggested, 6 - 3 = 3 are typed, and the three from index 3 on go, which
    // leaves "Ber".
    const std::size_t typed = text.countCodePoints() - suggested.countCodePoints();
    text.replaceCodePoints("", typed, suggested.countCodePoints());
    return TypedText{
        .text = text, .suggested = suggested, .steps = widget->getHostEditor().getPlainSteps()};
}

void XFATextEditor::putBack(const TypedText& typed)
{
    piTextWidget& widget = *getTextWidget();
    if (!text_ || widget.isRichText() || !widget.isEditable())
        return;
    // Kept without the suggestion, for hasNewText to compare with when the edit ends.
    offered_ = typed.text;
    piWidgetTextEditor& editor = widget.getHostEditor();
    // The text goes in first, since the selection, the steps and the suggestion all refer to it.
    widget.changeText([&] {
        ReplaceXFAEditedText(*text_, WithLineFeeds(typed.text));
        editor.selectAll();
        editor.takePlainSteps(typed.steps);
        if (!typed.suggested.isEmpty())
            editor.suggest(typed.suggested);
    });
}

bool XFATextEditor::hasRoomFor(XFAFieldImpl& field, const xqString& typed) const
{
    // Only a narrow field has a limit. What can't be read as a number, or reads as an empty one,
    // passes here.
    const auto number = isNarrow_ ? ReadXFATypedNumber(field, typed) : std::nullopt;
    if (!number || number->isEmpty())
        return true;
    // The number is measured in a region of its own, set up after text_, so the edited text isn't
    // touched. A number 62 wide in a content rectangle of 50 has no room, while one of exactly 50
    // has.
    xqTextRegion scratch;
    PrepareMeasureRegion(scratch, *text_);
    return MeasureTextWidth(scratch, *number) <= getTextWidget()->getContentRect().getWidth();
}

void XFATextEditor::commit()
{
    XFAFieldImpl* const field = getTextField();
    if (!field)
        return;
    const XFANode held(field);
    MarkXFAEntry(*field);
    if (getTextWidget()->isRichText()) {
        SetXFARichText(*field->getElement(XFATag::value),
            WriteXFARichText(*text_, *field, getManager().getLayout().getLayoutEnv()));
    } else {
        const xqString text = WithLineFeeds(getTextWidget()->getText());
        // Both sides get the same line ends, so a difference in those alone stores nothing and
        // skips commitPending.
        if (text == WithLineFeeds(GetXFAEditText(*field)))
            return;
        // Returns before SetXFAEntry and commitPending; deactivate then finds the refusal through
        // TakeXFARefusal.
        if (!hasRoomFor(*field, text))
            return RefuseXFANumber(*field, text);
        SetXFAEntry(*field, text);
    }
    commitPending();
}

std::vector<XFAClientEditor::LivePart> XFATextEditor::getLiveParts() const
{
    if (!text_)
        return {};
    std::vector<LivePart> parts{{.node = getManager().getFocusLayoutNode(),
        .origin = getManager().getFocusPosition(),
        .widget = getWidget(),
        .text = text_->getDisplay()}};
    suggestions_.addLivePart(parts);
    return parts;
}
