/*
 * Watches and changes the selection, its attributes and its fonts, and hands out the value of the
 * field. Most getters just ask editor_, while changes run through runCommand or flush the typed
 * text themselves. SelectionMonitor remembers the selection and tells the client when it differs;
 * changes of attributes are announced to the host separately. getTypedText and putBack carry
 * unfinished plain text from one control to another, along with the offered text and the
 * suggestion.
 */
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/exceptions.h"
#include "forms/fields/appearance/fonts/font_embed_alert.h"
#include "forms/fields/textedit/control/watches.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/gfx/env.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/layout/box/box_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

namespace {

xqGfxColour interfaceColour(std::int32_t index)
{
    const auto [space, components] = PeluViewUserInterface.getUIColor(index);
    return {components[0], components[1], components[2], fixedOne};
}

// Made by setFont, deleted by fontEmbedAlertCallback.
struct EmbedAlert {
    SysFont font;
    ViewDoc view;
};

void fontEmbedAlertCallback(void* data)
{
    // Owned from the first line, so it is freed even if no alert is shown.
    const std::unique_ptr<EmbedAlert> alert{static_cast<EmbedAlert*>(data)};
    // The document may have been closed between scheduling and this call.
    if (!PeluView.isViewDocDead(alert->view))
        ShowFontEmbedAlert(alert->font, alert->view);
}

}

PeluTextEditCtrl::SelectionMonitor::SelectionMonitor(PeluTextEditCtrl& control)
    : control_(control)
{
    remember();
}

PeluTextEditCtrl::SelectionMonitor::~SelectionMonitor() noexcept(false)
{
    // When the scope ends normally, an error in report goes on to the caller, hence
    // noexcept(false). While another exception is unwinding the stack, a second one would end the
    // program, so report then runs behind tryHost.
    if (std::uncaught_exceptions() == exceptions_)
        report();
    else
        tryHost([&] { guardCallback([&] { report(); }); });
}

void PeluTextEditCtrl::SelectionMonitor::restart()
{
    // The order matters: report still needs the old selection and the old suppressed_, so what
    // happened while suppressed stays unreported. Only then does watching begin anew.
    report();
    suppressed_ = false;
    remember();
}

void PeluTextEditCtrl::SelectionMonitor::remember()
{
    control_.getAnchorAndFocus(anchor_, focus_);
    if (control_.isRich())
        control_.editor_->getSelectionAttr(attrs_);
}

// Doesn't update what is remembered; restart does. If a click moves the caret from 3 to 5, restart
// reports 5 and remembers it, and the destructor then finds no difference and keeps quiet.
void PeluTextEditCtrl::SelectionMonitor::report()
{
    if (suppressed_ || control_.ending_)
        return;
    std::uint32_t anchor = 0, focus = 0;
    control_.getAnchorAndFocus(anchor, focus);
    // New attributes on an unmoved selection aren't reported here; setAttribute and its kin notify
    // the host themselves.
    if (anchor != anchor_ || focus != focus_)
        control_.reportSelectionChange(anchor, focus, control_.isRich() && haveAttributesChanged());
}

// Or anything else that toolbar and pages show: links, lists, whether something is selected.
bool PeluTextEditCtrl::SelectionMonitor::haveAttributesChanged() const
{
    // Called for rich text only, as attrs_ isn't filled otherwise. From a caret at 4 to a
    // selection from 4 to 9, isEmpty is false while the old ends are equal, which counts as a
    // change; from 4 to 9 to 4 to 7 it doesn't. A link in the stream makes any move count, since
    // the move may enter or leave it.
    const xqTextRange& selection = control_.editor_->getSelection();
    xqTextAttr attrs;
    selection.getTextAttr(attrs);
    return attrs != attrs_ || selection.isEmpty() != (anchor_ == focus_)
        || StreamHasAnchor(*selection.getStream())
        || xqTextEditor::getListState(xqTextRange{selection.getStream(), 0, 0});
}

void PeluTextEditCtrl::reportSelectionChange(
    std::uint32_t anchor, std::uint32_t focus, bool attrsChanged)
{
    client_->selectionDidChange(anchor, focus, getText().handle());
    if (attrsChanged)
        NotifyTextSelectionChanged(getViewDoc());
}

void PeluTextEditCtrl::select(std::uint32_t anchor, std::uint32_t focus)
{
    runCommand([&] { editor_->selectRange(anchor, focus); });
}

void PeluTextEditCtrl::getSelection(std::uint32_t& start, std::uint32_t& end) const
{
    editor_->getSelectionIndices(start, end);
}

void PeluTextEditCtrl::getAnchorAndFocus(std::uint32_t& anchor, std::uint32_t& focus) const
{
    editor_->getAnchorAndFocus(anchor, focus);
}

xqTextHighlight PeluTextEditCtrl::getColouredSelection() const
{
    constexpr std::int32_t highlight = 0, highlightedText = 11;
    xqTextHighlight selection;
    selection.setRange(editor_->getSelection());
    // A caret gets no colours. The host is asked each time, so the selection follows its current
    // interface colours.
    if (!selection.getRange().isEmpty()) {
        selection.setTextColour(interfaceColour(highlightedText));
        selection.setBackgroundColour(interfaceColour(highlight));
    }
    return selection;
}

void PeluTextEditCtrl::placeCaretAtBoxContent(const XFABoxModel& box)
{
    xqTextPosn start, end;
    // The caret stays put if the box has no text or no range, or if its range starts at the end of
    // the text. The order matters: start is filled by getTextRange before peekNext reads it.
    if (!box.hasText() || !box.getTextRange(start, end) || start.peekNext() == TextItemKind::end)
        return;
    context_.getEnvironment().getDisplayDriver().startCapture();
    editor_->placeCaretAt(start);
}

bool PeluTextEditCtrl::getAttribute(TextAttributeId id, TextAttributeValue& value) const
{
    return editor_->getAttribute(id, value);
}

void PeluTextEditCtrl::setAttribute(TextAttributeId id, const TextAttributeValue& value)
{
    if (selectionNotified_)
        return;
    // Taken beforehand, so that the notification after the command needs nothing from the control,
    // which the command may have ended.
    const ViewDoc view = getViewDoc();
    runCommand([&] {
        if (id == TextAttributeId::typeface)
            setFont(value);
        else
            editor_->setAttribute(id, value);
    });
    NotifyTextSelectionChanged(view);
}

// A new font that can't be embedded is told of once the change has been drawn.
void PeluTextEditCtrl::setFont(const TextAttributeValue& value)
{
    // An entry may be null where the system has no matching font; the loop below skips those.
    const auto selectedFonts = [&] {
        std::vector<SysFont> fonts;
        for (const auto& font : editor_->collectSelectionFonts())
            fonts.push_back(PDSysFont.findFontForContentFont(font.get(), 0));
        return fonts;
    };
    // Fonts that were already in the selection raise no alert. With A and B selected, a change to
    // C checks C, while a change to A checks nothing.
    const std::vector<SysFont> before = selectedFonts();
    editor_->setAttribute(TextAttributeId::typeface, value);
    for (const SysFont font : selectedFonts())
        if (font && std::ranges::find(before, font) == before.end()
            && !CanEmbedSysFont(font, EmbeddingUse::editing)) {
            // The callback takes over the new EmbedAlert. One alert is enough for a change, so the
            // loop ends here.
            PeluViewUserInterface.scheduleCallback(
                hostCallback<fontEmbedAlertCallback>(), new EmbedAlert{font, getViewDoc()}, 0);
            return;
        }
}

void PeluTextEditCtrl::makePlain()
{
    const ViewDoc view = getViewDoc();
    runCommand([&] { editor_->makePlain(); });
    NotifyTextSelectionChanged(view);
}

bool PeluTextEditCtrl::getRangeAttribute(
    TextAttributeId id, TextAttributeValue& value, std::uint32_t start, std::uint32_t end) const
{
    return editor_->getRangeAttribute(id, value, start, end);
}

void PeluTextEditCtrl::setRangeAttribute(TextAttributeId id, const TextAttributeValue& value,
    std::uint32_t start, std::uint32_t end, bool recordUndo)
{
    const Call call{context_};
    // Typed text has to be in before start and end are applied to the text.
    flushTypedText();
    {
        // Set just for this one change. AtEnd clears it even if the change throws, or later edits
        // by the user would count as programmatic too.
        editor_->programmatic = !recordUndo;
        const AtEnd restore{[&] { editor_->programmatic = false; }};
        editor_->setRangeAttribute(id, value, start, end);
    }
    refresh();
    NotifyTextSelectionChanged(getViewDoc());
}

CAS::Text PeluTextEditCtrl::getSelectionFontName() const
{
    std::uint32_t start = 0, end = 0;
    getSelection(start, end);
    // Looks at the start of the selection alone; other fonts further on don't show in the result.
    const xqFontInstance font = editor_->getFontAt(start);
    return font ? NewASTextFromXQString(font.getTypeface()) : CAS::Text{};
}

Atom PeluTextEditCtrl::getStyleFont(std::uint32_t index) const
{
    const xqFontInstance font = editor_->getFontAt(index);
    return font ? context_.getFontService().getFontResource(font, true).key : Atom::none;
}

CAS::Text PeluTextEditCtrl::getText() const
{
    return editor_->getFieldText();
}

CAS::Text PeluTextEditCtrl::getValueAsXML() const
{
    return editor_->getValueAsXML();
}

void PeluTextEditCtrl::getValueAsCAgg(CAgg& spans) const
{
    spans = editor_->getValueAsCAgg();
}

std::uint32_t PeluTextEditCtrl::getTextLength() const
{
    return editor_->getCharCount();
}

CharAtCaret PeluTextEditCtrl::getCharAtCaret() const
{
    return editor_->getCharAtCaret();
}

bool PeluTextEditCtrl::isModified() const
{
    // Where text was offered, a plain field counts as modified only while it differs from the
    // offer: with 12 offered, typing 123 modifies it and going back to 12 undoes that, whatever
    // the editor's own flag says.
    return offeredText_ && !isRich() ? getText().units() != offeredText_->units()
                                     : editor_->isModified();
}

std::vector<TextEditUndoStep> PeluTextEditCtrl::getUndoSteps() const
{
    return isRich() ? std::vector<TextEditUndoStep>{} : editor_->getPlainSteps();
}

std::optional<PeluTextEditCtrl::TypedText> PeluTextEditCtrl::getTypedText() const
{
    // Nothing to carry over from rich or read-only fields, or from one that is untouched and was
    // offered nothing.
    if (isRich() || !isEditable() || !(isModified() || offeredText_))
        return std::nullopt;
    // The suggestion is the tail of the field's text and is cut off by length: Monday with day
    // suggested gives Mon, and day travels separately. It must not be longer than the text.
    CAS::Text text = getText(), suggested = editor_->getSuggestion();
    const bool isOffered = !isModified();
    text.setFromUnicode(
        std::u16string{text.units().substr(0, text.units().size() - suggested.units().size())});
    return TypedText{std::move(text), isOffered, std::move(suggested)};
}

void PeluTextEditCtrl::putBack(const TypedText& typed)
{
    const Call call{context_};
    if (!isEditable())
        return;
    // Set before anything else, as isModified compares the text with it.
    if (typed.isOffered)
        offeredText_ = typed.text;
    // An offered text isn't written into a rich field, and equal text is left alone.
    if (!(isRich() && typed.isOffered) && getText().units() != typed.text.units()) {
        editor_->selectAll();
        // The qualified name calls the base class directly, past any override in the editor's own
        // class; afterChange then does the follow-up work.
        editor_->xqTextEditor::insertText(XQStringFromText(typed.text.handle()));
        editor_->afterChange(false);
        if (!typed.isOffered)
            editor_->markModified();
    }
    // Steps and suggestion come last, as they belong to the text that has just been put back: Mon
    // first, then day is suggested after it again.
    editor_->takePlainSteps(typed.steps);
    if (!typed.suggested.isEmpty())
        editor_->suggest(typed.suggested);
}
