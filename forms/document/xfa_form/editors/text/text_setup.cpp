/*
 * Sets up the box in which a field is edited, from the field's template and its layout.
 * setupWidget has the edited text made and the geometry set, then condenses the layout node into
 * Rules. setUpText applies these to the text, and only after that is the text attached to the
 * widget, which gets its own share of the rules. Rules lasts for the one call; isNarrow_ is kept
 * in the editor.
 */
#include "forms/document/xfa_form/editors/text/text_editor.h"

#include "forms/document/xfa_form/editors/text/edited_text.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/host/preferences/common_prefs.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/environment/interactive_env.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/spell.h"

// How the widget of a field is set up: by the field's template.

namespace {

// Null for a field that takes any text: one whose picture says how it is written, or without a
// number.
std::unique_ptr<NumericInputFilter> newNumericFilter(XFAFieldImpl& field)
{
    // A picture decides alone: even a decimal field gets no filter when it has one.
    if (!PeekXFAText(&field, {XFATag::ui, XFATag::picture}).isEmpty())
        return nullptr;
    XFANodeImpl* const content = PeekXFAValueContent(field);
    const XFATag kind = GetXFATag(content);
    const bool isNumber
        = kind == XFATag::decimal || kind == XFATag::float_ || kind == XFATag::integer;
    return isNumber ? std::make_unique<NumericInputFilter>(content, GetXFAPageLocale(field))
                    : nullptr;
}

}

// What template and layout say about the box, worked out in one place before the text or the
// widget is touched. The constructor reads the node and changes nothing in it.
struct XFATextEditor::Rules {
    explicit Rules(const XFALayoutNode& node);

    std::size_t maxChars = 0; // 0 for any number
    bool hasMarkup = false; // its value is rich text
    bool isEditable;
    bool isMultiLine = false;
    bool allowsRichText = false;
    bool fitsFont;
    // A number or a date is typed whole, and measured when the field is left: a part of it would be
    // another one.
    bool isNarrow = false;
    bool isPiece = false; // it goes over several pages
    std::optional<xqTextWidget::Orientation> scrolls;
};

XFATextEditor::Rules::Rules(const XFALayoutNode& node)
{
    XFANodeImpl& field = *node->getFormNode();
    // A negative limit becomes 0, which stands for any number. Cast directly, -1 would turn into a
    // huge limit instead.
    const auto limitOf = [](XFANodeImpl& content, XFATag attribute) {
        return static_cast<std::size_t>(std::max(0, content.getInteger(attribute)));
    };
    XFANodeImpl* const content = PeekXFAValueContent(field);
    if (GetXFATag(content) == XFATag::text) {
        maxChars = GetXFATypingLimit(static_cast<XFAFieldImpl&>(field));
    } else if (GetXFATag(content) == XFATag::exData) {
        // Only this kind of content can have markup, and only when its type says so, in whatever
        // case it is written. For content that is neither kind maxChars stays 0.
        maxChars = limitOf(*content, XFATag::maxLength);
        hasMarkup = content->getText(XFATag::contentType).compareNoCase("text/html"_xq) == 0;
    }
    const XFAAccess access = GetXFAEffectiveAccess(field);
    isEditable = access != XFAAccess::protected_ && access != XFAAccess::readOnly;

    XFANodeImpl* const widget = GetUIWidget(node);
    // Without a widget element, or for a barcode, there is no policy to obey, so scrolling is
    // allowed.
    const auto canScroll = [&](XFATag policy) {
        return !widget || widget->getTag() == XFATag::barcode
            || widget->getEnum<XFAScrollPolicy>(policy) != XFAScrollPolicy::off;
    };
    isMultiLine = IsMultiLineTextEdit(node);
    allowsRichText = IsRichTextEdit(node);
    // Size zero asks for a font that fits the box. Rich text is left out, whatever its field's
    // font says.
    fitsFont = !allowsRichText && IsFontSizeZero(&field, XFAFontOf::object);
    const auto* const box = node->getBoxModel().as<XFABoxModelContentImpl>();
    isPiece = box && box->isSplitPiece();
    using enum xqTextWidget::Orientation;
    const XFATag kind = GetXFATag(widget);
    // Cells of a comb have fixed places, so a text edit with them doesn't scroll sideways.
    const bool hasCells = widget && kind == XFATag::textEdit && widget->peekElement(XFATag::comb);
    // An editable piece scrolls even where the policy forbids it: setUpText leaves the text uncut
    // when it can be edited, and the box on one page shows just a part of that.
    if (isMultiLine && (canScroll(XFATag::vScrollPolicy) || (isEditable && isPiece)))
        scrolls = vertical;
    else if (!isMultiLine && canScroll(XFATag::hScrollPolicy) && !hasCells)
        scrolls = horizontal;
    // Catches numbers and dates that found no way to scroll above. A single-line numeric field
    // with scrolling off, a fixed font size and no comb ends with horizontal scrolling and
    // isNarrow. A date field in the same state scrolls too, but isn't narrow. If scrolling was
    // allowed from the start, this is skipped and isNarrow stays false.
    if (!isMultiLine && !scrolls && !fitsFont
        && (kind == XFATag::numericEdit || kind == XFATag::dateTimeEdit)) {
        scrolls = horizontal;
        isNarrow = kind == XFATag::numericEdit && !widget->peekElement(XFATag::comb);
    }
}

std::unique_ptr<xqTextRegion> XFATextEditor::createEditedText(const XFALayoutNode& node) const
{
    return NewXFAEditedText(node);
}

bool XFATextEditor::setupWidget(xqWidget& anyWidget)
{
    const XFALayoutNode& node = getManager().getFocusLayoutNode();
    XFAFieldImpl* const field = getTextField();
    // Without a field there is no text, and setup fails before the widget is changed. Past the
    // next check both field and text_ are set, which the lines below rely on.
    text_ = field ? createEditedText(node) : nullptr;
    if (!text_ || !setUpWidgetGeometry())
        return false;
    const Rules rules(node);
    isNarrow_ = rules.isNarrow;
    setUpText(rules, *field);

    // The cast isn't checked: the widget that the editor creates has to be a piTextWidget.
    auto& widget = static_cast<piTextWidget&>(anyWidget);
    widget.attach(text_.get(), &driver_.attachToEnv(widget));
    widget.setMaxChars(rules.maxChars);
    widget.setEditable(rules.isEditable);
    // Formatting is offered only where it can be used, so a read-only rich text field keeps its
    // look but takes no styles.
    widget.setRichText(rules.allowsRichText && rules.isEditable);
    widget.setMultiLine(rules.isMultiLine);
    widget.setEditorFitMode(rules.fitsFont);
    if (rules.scrolls)
        widget.setupScrolling(*rules.scrolls, true);

    const XFATag kind = GetXFATag(PeekXFAChoice(field, XFATag::ui));
    widget.isSecret = kind == XFATag::passwordEdit;
    widget.numericFilter = newNumericFilter(*field);
    // The closure holds this editor, so the widget must not report an undo after the editor is
    // gone.
    widget.onUndone = [this](const xqString& before, std::size_t start, std::size_t end,
                          const xqString& change) { reportUndone(before, start, end, change); };
    // Wider than the filter: a numeric field with a picture has no filter, yet is still for
    // numbers. The filter in turn comes from the field's value, so it can exist for another kind
    // of widget.
    widget.isForNumbers = widget.numericFilter || kind == XFATag::numericEdit;
    widget.takesBareText = widget.isForNumbers || kind == XFATag::dateTimeEdit;
    // Passwords, filtered numbers and barcodes hold nothing that a dictionary could judge.
    const bool hasWords = !widget.isSecret && !widget.numericFilter && kind != XFATag::barcode;
    if (Spell && widget.isEditable() && hasWords && CommonPrefs().getSpellUnderline())
        widget.getSpelling()->start();
    return true;
}

void XFATextEditor::setUpText(const Rules& rules, XFAFieldImpl& field)
{
    xqTextRegion& text = *text_;
    // Room without limit in the direction of scrolling: in width, so that a single line doesn't
    // wrap, or in height, so that lines can go on below the box. An empty scrolls equals neither
    // direction, and the text keeps its size.
    if (rules.scrolls == xqTextWidget::Orientation::horizontal) {
        text.setWidth(XFANoTextLimit);
        text.displayOptionWord = 1; // all of a long right-to-left line can be scrolled to
        text.setCutsLongLine(true);
    } else if (rules.scrolls)
        text.setHeight(XFANoTextLimit);
    if (rules.fitsFont)
        SetRegionFontSize(&text,
            rules.isMultiLine ? xqMeasurement(MeasureUnit::point, 12000)
                              : getWidget()->getExtent().getHeight());
    if (!rules.isEditable) {
        const XFALayoutNode& node = getManager().getFocusLayoutNode();
        // A read-only piece that doesn't scroll shows just its own page's part of the text, from
        // start to end in the layout's positions. The box model can be used without a check,
        // because isPiece is true only when this cast succeeded.
        const auto* const shown = rules.isPiece && !rules.scrolls
            ? node->getBoxModel().as<XFABoxModelContentImpl>()->getTextPositions()
            : nullptr;
        if (shown)
            CutXFAEditedText(text, shown->start.getIndex(), shown->end.getIndex());
    } else if (!rules.allowsRichText || !rules.hasMarkup) {
        // The text to edit can differ from the one laid out, so it replaces it. Rich text with
        // markup goes to the next branch, as this would cost it its styles.
        ReplaceXFAEditedText(text, GetXFAEditText(field));
    } else if (rules.maxChars > 0) {
        // Cuts what is over the limit: with a limit of 10 and 14 characters, those from 10 to 14
        // go. A limit of 0 means none and never gets here.
        CharRange(&text, rules.maxChars, CountTextChars(text)).deleteText();
    }
}
