#include "forms/document/xfa_form/editors/text/host_text_widget.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/layout_driver.h"
#include "forms/document/xfa_form/editors/text/host_text_editor.h"
#include "forms/document/xfa_form/editors/text/text_procedures.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/widgets/combo_widget.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/base/typed_text.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/fields/textedit/services/pasteboard.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/strings/engine_strings.h"

piTextWidget::piTextWidget(const piXFADisplay& display)
    : display_(display)
{
}

piTextWidget::~piTextWidget() = default;

ViewDoc piTextWidget::getViewDoc() const
{
    const PDDoc document = display_.getForm().getDocument();
    return document ? PeluView.findViewDoc(document) : nullptr;
}

std::unique_ptr<xqWidgetTextEditor> piTextWidget::createEditor()
{
    return std::make_unique<piWidgetTextEditor>(*this);
}

piWidgetTextEditor& piTextWidget::getHostEditor() const
{
    return static_cast<piWidgetTextEditor&>(getEditor());
}

TextSpelling* piTextWidget::getSpelling() const
{
    return getEnvironment() ? getHostEditor().getSpelling() : nullptr;
}

std::vector<std::pair<xqMeasurePoint, xqMeasurePoint>> piTextWidget::getSpellingMarks() const
{
    std::vector<std::pair<xqMeasurePoint, xqMeasurePoint>> marks;
    const TextSpelling* const spelling = getSpelling();
    if (!spelling || spelling->getSuspects().empty())
        return marks;
    const xqTextEditor& editor = getEditor();
    const auto placeAt = [&](const xqMeasurement& y, std::size_t otherwise) {
        xqMeasurePoint point{{}, y};
        editor.toTextCoords(getEnvironment(), point);
        xqTextPosnBase place(getTextStream(), otherwise);
        place.setFromPoint(point);
        return place;
    };
    xqTextPosnBase first = placeAt({}, 0);
    xqTextPosnBase last = placeAt(getContentRect().getHeight(), textEnd);
    first.moveToLineStart();
    last.moveToLineEnd();
    const auto belowBaseline = [&](const xqTextPosnBase& place) {
        xqMeasurePoint point = place.getCaretBaseline();
        editor.toViewCoords(getEnvironment(), point);
        point.y += xqMeasurement(MeasureUnit::point, 2000);
        return point + getContentRect().getTopLeft();
    };
    for (const xqTextRange& word : spelling->getSuspects())
        if (word.getEnd().getIndex() > first.getIndex()
            && word.getStart().getIndex() <= last.getIndex() && spelling->isMarked(word))
            ForEachLineOf(word, [&](const LinePiece& piece) {
                marks.emplace_back(belowBaseline(piece.from), belowBaseline(piece.to));
            });
    return marks;
}

piTextWidget* FindTextBox(xqWidget* widget)
{
    if (auto* const combo = dynamic_cast<xqComboWidget*>(widget))
        widget = combo->getPart(xqWidget::Type::text);
    return dynamic_cast<piTextWidget*>(widget);
}

void piTextWidget::createScrollBar()
{
    if (!getScrollBar())
        setScrollBar(std::make_unique<xqScrollWidget>(), {});
    else
        addChild(*getScrollBar(), true, {}); // it left with the text before
    placeScrollBar();
}

// Beside the text, and as wide on the screen at any zoom.
void piTextWidget::placeScrollBar()
{
    constexpr std::int32_t pixels = 15;
    xqScrollWidget* const bar = getScrollBar();
    const PageView pageView = display_.getPageView();
    if (!bar || !pageView)
        return;
    const xqMeasureRect square = display_.deviceRectToXFA(pageView, {0, 0, pixels, pixels});
    bar->setSize(square.getWidth(), getExtent().getHeight());
    setChildOrigin(*bar, {getExtent().getWidth(), {}});
}

void piTextWidget::scrollToCaret()
{
    if (xqGfxEnv* const env = getEnvironment())
        if (auto* const driver = dynamic_cast<XFAClientLayoutDriver*>(&env->requireDriver()))
            driver->scrollsToCaret = true;
}

void piTextWidget::changeText(const std::function<void()>& change)
{
    scrollToCaret();
    whileWatched([&] {
        try {
            change();
        } catch (const xqExFull& error) { // after a beep, and the text is as it was
            OfferMissingLanguage(
                display_.getPageView(), MapEngineErrorToHostError(error), IDS_SELFHEAL_FORM_ACTION);
        }
    });
}

// A press puts the caret where it is. Whoever comes with the keyboard has all the text selected,
// but for several lines: there he goes on at the end, and the next key doesn't take them all.
bool piTextWidget::activate(const xqWidgetActivation& activation)
{
    scrollToCaret();
    if (activation.kind == xqWidgetActivation::mouse)
        getEditor().moveToPoint(activation.position - getContentRect().getTopLeft(), false);
    else
        getEditor().select(xqTextRange(getTextStream(), isMultiLine() ? textEnd : 0));
    if (!xqTextWidget::activate(activation))
        return false;
    if (activation.context)
        tellReader(reinterpret_cast<AccessibleObject>(activation.context));
    return true;
}

void piTextWidget::tellReader(AccessibleObject field)
{
    procedures_.reset(); // or the old ones would take the new ones with them
    procedures_ = std::make_unique<piTextProcedures>(*this, field);
}

bool piTextWidget::deactivate(const xqWidgetActivation& activation)
{
    procedures_.reset();
    return xqTextWidget::deactivate(activation);
}

bool piTextWidget::onKeyDown(WidgetKey key, WidgetModifiers modifiers)
{
    scrollToCaret();
    return xqTextWidget::onKeyDown(key, modifiers);
}

void piTextWidget::copy()
{
    if (!canCopy())
        return;
    if (isRichText()) {
        xqTextStream selected;
        copySelectionToStream(selected);
        WriteFormPasteboard(selected);
    } else {
        WritePasteboardString(NewASTextFromXQString(getSelectedText()));
    }
}

bool piTextWidget::canPaste() const
{
    return PasteboardHasText(isRichText());
}

void piTextWidget::paste()
{
    if (!isEditable()) {
        PeluView.beep(0);
        return;
    }
    xqTextStream stream;
    if (getTextStream())
        TakeTextSettings(stream, *getTextStream());
    CAS::Text text;
    const xqTextAttr& look = getSelection().getStart().getAttrAtOrDefault();
    if (isRichText() && ReadFormPasteboard(stream, &look, false)) {
        NormalizeStream(stream, isMultiLine(), !look.hasTabs());
    } else if (!ReadPasteboardString(text)) {
        return;
    } else if (isRichText()) {
        stream.setText(XQStringFromText(text.handle()));
        NormalizeStream(stream, isMultiLine(), true);
    } else if (isForNumbers && HoldsSeveralCells(text)) {
        PeluView.beep(0);
        return;
    } else {
        NormalizeTextBreaks(text, isMultiLine(), true);
        if (takesBareText)
            text.removeSpaces(false);
    }
    if (stream.isEmpty() && text.isEmpty())
        return;
    xqWidgetTextEditor& editor = getEditor();
    editor.hasCaretMoved = true; // it can be undone alone
    changeText([&] {
        if (isRichText()) {
            getTextStream()->setListPasteFlag(false);
            editor.insertStream(stream);
        } else {
            editor.insertText(xqString{text.utf8()}.replaceAll("\r", "\n"));
        }
    });
    editor.hasCaretMoved = true;
}

void piTextWidget::clear()
{
    changeText([&] { getEditor().deleteSelection(); });
}

void piTextWidget::setText(const xqString& text)
{
    changeText([&] { xqTextWidget::setText(text); });
}

void piTextWidget::insertText(const xqString& text)
{
    changeText([&] { xqTextWidget::insertText(text); });
}

void piTextWidget::setSelectionAttr(TextChangeKind kind, const xqTextAttr& attr)
{
    changeText([&] { xqTextWidget::setSelectionAttr(kind, attr); });
}

void piTextWidget::changeIndent(bool increases)
{
    xqTextRange words = getSelection();
    if (!words.selectWord() && !FindListItemAt(words.getAnchor()))
        return;
    changeText([&] {
        getHostEditor().changeRecorded(static_cast<std::uint8_t>(TextAttributeId::increaseIndent),
            [&] { increases ? words.increaseIndent() : words.decreaseIndent(); });
    });
}

bool piTextWidget::notifyTextWillChange(xqWidgetTextChange& change)
{
    if (numericFilter && change.kind == TextChangeKind::text) {
        EditChangeRecord record = DescribeWidgetTextChange(change);
        record.textBefore = OwnedText{NewASTextFromXQString(getText()).release()};
        if (!numericFilter->admits(record)) {
            // Nothing of it is left: what was selected stays, too.
            change.clearText();
            change.setSelectionChars(record.end, record.end);
            return true;
        }
    }
    return xqTextWidget::notifyTextWillChange(change);
}
