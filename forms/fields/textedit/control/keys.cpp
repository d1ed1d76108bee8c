/*
 * Takes key presses for the text edit and sorts them into keys for the page view or the focus,
 * commands, and text to insert. keyDown first inserts held text if the key is no plain text, then
 * lets the client filter it, and takeKey passes the rest to handleTypedText. Typed characters
 * gather in typedText_ while further keys wait, and typedCount_ and typedBatch_ decide when they
 * go in as one change. Code that acts on the text or the caret must therefore flush the held
 * characters first.
 */
#include "pellumo/api/keys.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/textedit/control/watches.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/host/resources/ui_string_ids.h"
#include "system/keyboards.h"

#include <algorithm>
#include <unicode/utf16.h>

namespace {

constexpr std::int16_t asText = INT16_MIN; // the modifier of a character that is no command key

// With Control.
constexpr char16_t cutKey = 0x02D8, pasteKey = 0x16, copyKey = 3;

char16_t keyOf(std::u16string_view characters)
{
    return characters.size() == 1 ? characters.front() : u'\0';
}

bool movesCaret(char16_t key)
{
    // The arrow codes have to be contiguous from left to down, and moveCaret takes whatever is not
    // Home, End, up or down for a left or right arrow.
    return key == homeKey || key == endKey || (key >= leftKey && key <= downKey);
}

bool isPlainText(char16_t key, std::int16_t modifiers)
{
    // A zero stands for a string that is not exactly one character long, which counts as text
    // unless Control is down.
    return !(modifiers & controlKey) && (key == 0 || (key >= spaceKey && key != deleteKey));
}

// Whether XML, in which values travel, allows any of it.
bool hasValidCharacter(std::u16string_view text)
{
    for (std::size_t i = 0; i < text.size();) {
        char32_t c = 0;
        // A surrogate pair is read as one character, while a lone surrogate comes out as itself
        // and is refused below.
        U16_NEXT(text, i, text.size(), c);
        if (c == U'\t' || c == U'\n' || c == U'\r'
            || (c >= U' ' && !U_IS_SURROGATE(c) && c != 0xFFFE && c != 0xFFFF))
            return true;
    }
    return false;
}

}

bool PeluTextEditCtrl::keyDown(std::u16string_view characters, std::int16_t modifiers)
{
    const Call call{context_};
    // The held characters precede this key, so they go in before it moves the caret or deletes.
    if (!isPlainText(keyOf(characters), modifiers))
        flushTypedText();
    // Inserting the held text can end the edit. The key then counts as handled and goes no
    // further.
    if (ending_)
        return true;
    tryHost([&] { recordCommitKey(keyOf(characters)); });
    scrollIntoView_ = true;
    bool handled = true;
    // The client may handle the key itself or end the edit, so ending_ is checked again before the
    // key is taken.
    if (!client_->filterKey(characters, modifiers, handled))
        handled = ending_ || takeKey(characters, modifiers);
    if (!handled)
        scrollIntoView_ = false;
    return handled;
}

void PeluTextEditCtrl::recordCommitKey(char16_t key) const
{
    XFAFormOfFields* form = FindXFAFormOfFields(getDocument(), true);
    if (!form)
        return;
    if (key == enterKey || key == returnKey)
        form->setCommitKey(XFAFormOfFields::byReturn);
    else if (key == tabKey && !has(TextEditParams::tabAllowed))
        form->setCommitKey(XFAFormOfFields::byTab);
    else
        form->setCommitKey(XFAFormOfFields::notCommitted);
}

bool PeluTextEditCtrl::takeKey(std::u16string_view characters, std::int16_t modifiers)
{
    const char16_t key = keyOf(characters);
    if (key == tabKey && !takesTab(modifiers))
        return false; // the focus moves on
    // A field that can't be edited still lets the caret move, and page keys pass on to the test
    // below. Other keys beep and are swallowed.
    if (!isEditable() && !movesCaret(key) && key != pageUpKey && key != pageDownKey) {
        PeluView.beep(0);
        return true;
    }
    if (key == pageUpKey || key == pageDownKey)
        return false; // the page view's
    offerLanguage(tryHost([&] { handleTypedText(characters, modifiers); }));
    return true;
}

bool PeluTextEditCtrl::takesTab(std::int16_t modifiers) const
{
    return has(TextEditParams::tabAllowed)
        || (modifiers & controlKey && isRich() && OpenXFAFormOfFields(getDocument()));
}

void PeluTextEditCtrl::offerLanguage(std::int32_t error) const
{
    OfferMissingLanguage(pageView_, error, IDS_SELFHEAL_FORM_ACTION);
}

void PeluTextEditCtrl::handleTypedText(std::u16string_view characters, std::int16_t modifiers)
{
    const CaretHide hidden{*this};
    const char16_t key = keyOf(characters);
    // Clipboard keys are done before the selection monitor starts and before anything could be
    // typed.
    if (modifiers & controlKey && runClipboardKey(key))
        return;
    // A missing language is remembered and raised at the end, so that the monitor has finished and
    // the field is refreshed before the error leaves this method.
    std::int32_t missingLanguage = 0;
    {
        const SelectionMonitor monitor{*this};
        try {
            if (modifiers & asText || !runCommandKey(key, modifiers))
                typeText(std::u16string{characters});
        } catch (const xqException& error) {
            PeluView.beep(0);
            missingLanguage = MapEngineErrorToHostError(error);
        }
    }
    refresh();
    if (missingLanguage)
        raiseHostError(missingLanguage);
}

bool PeluTextEditCtrl::runClipboardKey(char16_t key)
{
    if (key == cutKey && canCut())
        cut();
    else if (key == pasteKey && canPaste())
        paste();
    else if (key == copyKey && canCopy())
        copy();
    // True even when the command could not run, or the key would go on to be typed as text.
    return key == cutKey || key == pasteKey || key == copyKey;
}

// False for a key that is text.
bool PeluTextEditCtrl::runCommandKey(char16_t key, std::int16_t modifiers)
{
    if (movesCaret(key)) {
        moveCaret(key, modifiers);
        return true;
    }
    switch (key) {
    case deleteKey:
    case backspaceKey:
        if (!editor_->getSelection().isEmpty())
            editor_->deleteSelection();
        else if (modifiers & controlKey)
            editor_->deleteWord(key == deleteKey, false);
        else
            editor_->deleteChar(key == deleteKey);
        return true;
    case escapeKey:
        return true;
    case enterKey:
    case returnKey:
        if (autoSize_ && has(TextEditParams::fixWidthOnReturn))
            getTextHandler().fixWidthToContent();
        if (isRich() && !(modifiers & shiftKey))
            editor_->insertParagraph();
        else
            editor_->insertChar(U'\n');
        return true;
    case tabKey:
        if (!(modifiers & controlKey))
            return !has(TextEditParams::tabAllowed);
        std::uint32_t start, end;
        getSelection(start, end);
        // The selection is collapsed to its start before the tab is typed, so the tab goes in
        // front of the selected text instead of replacing it.
        editor_->selectRange(start, start);
        return false;
    default:
        return false;
    }
}

void PeluTextEditCtrl::moveCaret(char16_t key, std::int16_t modifiers)
{
    const bool extend = modifiers & shiftKey;
    const bool isFar = modifiers & controlKey;
    editor_->getSpelling().flushPendingWord();
    editor_->breakMerge = true;
    if (key == homeKey || key == endKey) {
        editor_->moveToEdge(isFar, key == endKey, extend);
    } else if (key == upKey || key == downKey) {
        if (extend && isFar)
            editor_->moveByParagraph(key == downKey, true);
        else
            editor_->moveByLine(key == downKey, extend);
    } else if (isFar) {
        editor_->moveByWord(key == rightKey, extend, false, false);
    } else {
        editor_->moveByArrow(key == rightKey, extend);
    }
}

// While further keys wait, ever more characters go in as one change.
void PeluTextEditCtrl::typeText(std::u16string characters)
{
    const bool doKeysWait = os::pendingKeyEventTime() != 0;
    substituteDigits(characters);
    // A key without a valid character is dropped, but it may be the last one waiting, so what was
    // held before it goes in now.
    if (!hasValidCharacter(characters))
        return flushTypedText();
    CAS::Text text;
    text.setFromUnicode(characters);
    typedText_.append(xqString{text.utf8()});
    // The batch doubles each time it fills while keys still wait, and falls back to 1 as soon as
    // none do. Since the text is appended before this test, the character that finds the batch
    // full goes in with it.
    if (doKeysWait && typedCount_ < typedBatch_) {
        typedCount_ += characters.size();
        return;
    }
    typedBatch_ = doKeysWait ? typedBatch_ * 2 : 1;
    typedCount_ = 0;
    insertTypedText();
}

void PeluTextEditCtrl::insertTypedText()
{
    // Puts back the former value and not simply false, so a nested insertion does not end the
    // outer one's typing state.
    const AtEnd restore{[this, outer = std::exchange(isTyping_, true)] { isTyping_ = outer; }};
    // The buffer is emptied before the editor runs, so a flush from within the insertion finds
    // nothing to insert twice.
    editor_->insertText(std::exchange(typedText_, {}));
}

void PeluTextEditCtrl::flushTypedText()
{
    if (typedText_.isEmpty())
        return;
    // Only the count starts over; the batch keeps its size until typeText sets it again.
    typedCount_ = 0;
    changeText([&] { insertTypedText(); });
}

void PeluTextEditCtrl::substituteDigits(std::u16string& characters) const
{
    const char32_t zero = getTextHandler().getDigitZero();
    if (zero == U'0' || HasXFAForm(getDocument())) // whose data keep what is typed
        return;
    for (char16_t& c : characters)
        if (c >= u'0' && c <= u'9')
            c = static_cast<char16_t>(c - u'0' + zero);
}
