/*
 * Declares the object through which the viewer reads and changes the text of a field during an
 * edit. It refers to the editor and its widget, and shares ownership of the text. Much is passed
 * on to the widget, while a few questions have fixed answers here. Two public flags tell an
 * expected loss of the selection from one that has to end the focus.
 */
#pragma once

#include "forms/engine/text/layout/display_streams.h"
#include "forms/fields/textedit/services/interactive_context.h"

#include <memory>

class XFAClientEditor;
class piTextWidget;
class piXFADisplay;
class xqTextWidgetBase;

// What the viewer does with the text of a field that is edited. The widget is a text box, or has
// one.
class piWidgetInteractiveContext final
    : public PLTSInteractiveContext,
      public std::enable_shared_from_this<piWidgetInteractiveContext> {
public:
    piWidgetInteractiveContext(
        XFAClientEditor& editor, xqTextWidgetBase& widget, std::shared_ptr<xqTextRegion> text);

    // Set by selectionLost, and not cleared by the context itself.
    bool isLost = false; // something else is selected
    // Has to be set before the selection is given up, or selectionLost also asks the manager to
    // drop the focus.
    bool isClosing = false; // the editor itself gives the selection up

    bool canCut() override;
    void cut() override;
    bool canCopy() override;
    void copy() override;
    bool canPaste() override;
    void paste() override;
    bool canClear() override;
    void clear() override;
    bool canSelectAll() override;
    void selectAll() override;
    // False means that the key wasn't used, as with a single tab.
    bool handleKey(std::u16string_view characters, std::int16_t modifiers) override;
    void showContextMenu(std::int32_t x, std::int32_t y) override;
    void setActive(bool) override { }
    void selectionLost() override;
    CosDoc getCosDocument() override { return nullptr; }
    bool isEditable() override;
    bool allowsRichText() override;
    bool isSpellCheckOn() override;
    bool hidesLookUp() override;
    // Derived from allowsRichText, so that the two answers can't disagree.
    std::int8_t getContentKind() override { return allowsRichText() ? richContent : plainContent; }
    CAS::Text getTitle() override { return CAS::Text::own(nullptr); }
    bool allowsTextDirection() override;
    bool allowsDigitChoice() override { return false; }
    bool allowsNativeDigits() override;
    char32_t getNativeDigitZero() override { return U'0'; }
    bool getAttribute(TextAttributeId id, TextAttributeValue& value) override;
    void setAttribute(TextAttributeId id, const TextAttributeValue& value) override;
    void clearFormatting() override;
    void replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end) override;
    void refreshSpelling() override;
    bool getMisspelledWordAt(std::int32_t x, std::int32_t y, CAS::Text& word, std::uint32_t& start,
        std::uint32_t& end) override;
    CAS::Text getText() override;
    void setText(const CAS::Text& text) override;
    std::uint32_t getCharCount() override;
    void refreshAfterUndo() override;
    CAS::Text getSelectedText() override;
    void replaceSelectedText(const CAS::Text& text) override;
    CAS::Text getLinkAddress() override;
    void setLinkAddress(const CAS::Text& address) override;
    void selectLink() override;
    void copyLink() override;
    void removeLink() override;
    bool allowsLinks() override;
    CAS::Text getSelectionFontName() override;
    CharAtCaret getCharAtCaret() override;
    void replaceCharAtCaret(const CAS::Text& text) override;

private:
    // Scripts may end the edit, or close the document, while something is done to the text.
    struct Held;
    // Call it before the first step that may run a script, and keep the result until the last use
    // of a member.
    Held hold();
    piTextWidget* getTextBox() const; // null in a widget of the engine's own
    piXFADisplay& getDisplay() const;

    // Plain references, which a hold doesn't cover.
    XFAClientEditor& editor_;
    xqTextWidgetBase& widget_;
    // Shared, so that the text lives at least as long as this context.
    std::shared_ptr<xqTextRegion> text_;
};
