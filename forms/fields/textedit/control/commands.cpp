#include "forms/engine/base/at_end.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/base/typed_text.h"
#include "forms/fields/textedit/control/watches.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/fields/textedit/services/pasteboard.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/xfa/dom/queries/node_paths.h"

void PeluTextEditCtrl::changeText(const std::function<void()>& change)
{
    const Call call{context_};
    const CaretHide hidden{*this};
    try {
        const SelectionMonitor monitor{*this};
        change();
    } catch (const xqExFull& error) {
        scrollIntoView_ = false;
        PeluView.beep(0);
        offerLanguage(MapEngineErrorToHostError(error));
    }
    refresh();
}

void PeluTextEditCtrl::runCommand(const std::function<void()>& command)
{
    const Call call{context_};
    flushTypedText();
    if (!ending_)
        changeText(command);
}

bool PeluTextEditCtrl::canCopy() const
{
    return style().passwordChar == 0 && !editor_->getSelection().isEmpty();
}

bool PeluTextEditCtrl::canCut() const
{
    return canCopy() && isEditable();
}

bool PeluTextEditCtrl::canClear() const
{
    return isEditable() && !editor_->getSelection().isEmpty();
}

bool PeluTextEditCtrl::canSelectAll() const
{
    std::uint32_t start = 0, end = 0;
    getSelection(start, end);
    return end - start < getTextLength();
}

bool PeluTextEditCtrl::canPaste() const
{
    return PasteboardHasText(isRich());
}

void PeluTextEditCtrl::copy()
{
    runCommand([&] {
        if (isRich()) {
            xqTextStream selected;
            editor_->copySelectionToStream(selected);
            WriteFormPasteboard(selected, true);
        } else if (!editor_->getSelection().isEmpty()) {
            CAS::Text text;
            editor_->getSelectedText(text);
            WritePasteboardString(text, true);
        }
    });
}

void PeluTextEditCtrl::cut()
{
    const Call call{context_};
    copy();
    clear();
}

void PeluTextEditCtrl::clear()
{
    runCommand([&] { editor_->deleteSelection(); });
}

void PeluTextEditCtrl::selectAll()
{
    runCommand([&] { editor_->selectAll(); });
}

// False when the pasteboard has nothing in its rich form that the field takes.
bool PeluTextEditCtrl::readPastedStream(xqTextStream& stream) const
{
    if (has(TextEditParams::plainPaste))
        return false;
    xqTextAttr base = getTextHandler().getBaseAttr();
    base.applyChanges(editor_->getSelection().getStart().getAttrAtOrDefault());
    const bool isPlainPaste = context_.getContentKind() != PLTSInteractiveContext::richContent;
    if (!ReadFormPasteboard(stream, &base, isPlainPaste))
        return false;
    NormalizeStream(stream, has(TextEditParams::multiline),
        !has(TextEditParams::tabAllowed) && !base.hasTabs());
    return true;
}

// Blanks around a copied cell are no part of a number, a date or an item: "Green " would be none.
bool PeluTextEditCtrl::takesBareText() const
{
    CPDField* const field = GetFieldFromAnnot(getAnnot());
    if (!has(TextEditParams::isTextField) || !field)
        return !has(TextEditParams::isTextField);
    const XFANode node = field->getXFANode(true);
    return GetTypedFormat(*field) != TypedFormat::text
        || (node && GetXFATag(GetXFAChoice(node, XFATag::ui)) == XFATag::choiceList);
}

void PeluTextEditCtrl::paste()
{
    if (!isEditable()) {
        PeluView.beep(0);
        return;
    }
    runCommand([&] {
        const bool isMultiline = has(TextEditParams::multiline);
        const bool tabsToSpaces = !has(TextEditParams::tabAllowed);
        xqTextStream stream;
        CAS::Text text;
        editor_->prepareScratchStream(stream, false);
        if (!isRich() || takesBareText()) {
            ReadPasteboardString(text);
            if (CPDField* const field = GetFieldFromAnnot(getAnnot()); field && !isMultiline
                && GetTypedFormat(*field) == TypedFormat::number && HoldsSeveralCells(text))
                return PeluView.beep(0);
            NormalizeTextBreaks(text, isMultiline, tabsToSpaces);
            if (takesBareText())
                text.removeSpaces(false);
            if (isRich())
                stream.setText(xqString{text.utf8()});
        } else if (CAS::Text plain; !readPastedStream(stream) && ReadPasteboardString(plain)) {
            stream.setText(xqString{plain.utf8()});
            NormalizeStream(stream, isMultiline, tabsToSpaces);
        }
        if (stream.isEmpty() && text.isEmpty())
            return;
        scrollIntoView_ = true;
        getTextHandler().getStream().setListPasteFlag(false);
        editor_->breakMerge = true;
        const AtEnd merge{[&] { editor_->breakMerge = false; }};
        if (isRich())
            editor_->insertStream(stream);
        else
            editor_->insertText(xqString{text.utf8()});
    });
}

void PeluTextEditCtrl::replaceFrom(const CAS::Text& text, std::uint32_t index)
{
    runCommand([&] {
        replacingFromOutside_ = true;
        const AtEnd done{[&] { replacingFromOutside_ = false; }};
        editor_->breakMerge = true;
        editor_->replaceRange(text, index, EditChangeRecord::atEnd);
        editor_->selectRange(index, EditChangeRecord::atEnd);
    });
}

void PeluTextEditCtrl::suggest(const CAS::Text& rest)
{
    const Call call{context_};
    if (!ending_)
        editor_->suggest(rest);
}

CAS::Text PeluTextEditCtrl::dropSuggestion()
{
    const Call call{context_};
    CAS::Text dropped = editor_->getSuggestion();
    editor_->dropSuggestion();
    return dropped;
}

void PeluTextEditCtrl::replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end)
{
    runCommand([&] { editor_->replaceRange(text, start, end); });
}

void PeluTextEditCtrl::setText(const CAS::Text& text)
{
    runCommand([&] {
        scrollIntoView_ = true;
        editor_->setText(text);
    });
}

void PeluTextEditCtrl::replaceCharAtCaret(const CAS::Text& text)
{
    runCommand([&] {
        editor_->breakMerge = true;
        const AtEnd merge{[&] { editor_->breakMerge = false; }};
        tryHost([&] { editor_->replaceCharAtCaret(text); });
    });
}
