#pragma once

#include "forms/fields/textedit/editor/text_attributes.h"
#include "forms/host/values/text.h"

#include <string_view>

// What is edited in place in a document, as the host's commands and keys, the menus, the toolbar
// and the property pages reach it. Indices count characters and paragraph breaks; lines end with
// "\r". Whatever changes text or selection may run scripts, and the edit may be over afterwards:
// look it up again before going on with it.
class PLTSInteractiveContext {
public:
    // What the person may do with the look of the text.
    enum ContentKind : std::int8_t { plainContent = 0, unalignedContent = 1, richContent = 3 };

    virtual ~PLTSInteractiveContext() = default;

    virtual bool canCut() = 0;
    virtual void cut() = 0;
    virtual bool canCopy() = 0;
    virtual void copy() = 0;
    virtual bool canPaste() = 0;
    virtual void paste() = 0;
    virtual bool canClear() = 0;
    virtual void clear() = 0;
    virtual bool canSelectAll() = 0;
    virtual void selectAll() = 0;
    virtual bool handleKey(std::u16string_view characters, std::int16_t modifiers) = 0;
    virtual void showContextMenu(std::int32_t x, std::int32_t y) = 0;
    virtual void setActive(bool active) = 0; // whether it shows a caret
    virtual void selectionLost() = 0; // ends the edit

    virtual CosDoc getCosDocument() = 0;
    virtual bool isEditable() = 0;
    virtual bool allowsRichText() = 0;
    virtual bool isSpellCheckOn() = 0;
    virtual bool hidesLookUp() = 0; // the text is a secret
    virtual std::int8_t getContentKind() = 0;
    virtual CAS::Text getTitle() = 0; // no text rather than an empty one
    virtual bool allowsTextDirection() = 0;
    virtual bool allowsDigitChoice() = 0;
    virtual bool allowsNativeDigits() = 0;
    virtual char32_t getNativeDigitZero() = 0;

    // The attribute of the selection. False when it hasn't the same throughout.
    virtual bool getAttribute(TextAttributeId id, TextAttributeValue& value) = 0;
    virtual void setAttribute(TextAttributeId id, const TextAttributeValue& value) = 0;
    virtual void clearFormatting() = 0;

    virtual void replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end) = 0;
    virtual void refreshSpelling() = 0;
    // Gives any word at that device point, and tells whether it is marked.
    virtual bool getMisspelledWordAt(
        std::int32_t x, std::int32_t y, CAS::Text& word, std::uint32_t& start, std::uint32_t& end)
        = 0;
    virtual CAS::Text getText() = 0;
    virtual void setText(const CAS::Text& text) = 0;
    virtual std::uint32_t getCharCount() = 0;
    virtual void refreshAfterUndo() = 0;
    virtual CAS::Text getSelectedText() = 0;
    virtual void replaceSelectedText(const CAS::Text& text) = 0; // unasked, and without undo

    // The address of the link at the selection. Plain text has none.
    virtual CAS::Text getLinkAddress() = 0;
    virtual void setLinkAddress(const CAS::Text& address) = 0;
    virtual void selectLink() = 0;
    virtual void copyLink() = 0;
    virtual void removeLink() = 0;
    virtual bool allowsLinks() = 0;

    virtual CAS::Text getSelectionFontName() = 0;
    virtual CharAtCaret getCharAtCaret() = 0;
    virtual void replaceCharAtCaret(const CAS::Text& text) = 0;
};
