#pragma once

#include "forms/engine/text/edit/editor.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/fields/textedit/edit_client.h"
#include "forms/fields/textedit/editor/text_attributes.h"
#include "forms/host/values/text.h"

#include <functional>

class PeluTextEditCtrl;
class PeluTextHandler;
class TextEditUndoRecorder;
class TextSpelling;
class xqGfxScrollingEnv;
struct TextEditUndoStep;

// The engine's editor for the text of a field. With a control, each change is cut to the field's
// limits, put to the control's client, recorded for undo, reported and checked for spelling.
//
// Indices count characters and paragraph breaks; one behind the text is its end. Errors of the
// engine pass through: TextError::noRoom when the text doesn't fit any more.
class PeluTextEditor final : public xqTextEditor {
public:
    // With `autoSize` the font size is fitted to the handler's box. The control has its page view.
    PeluTextEditor(PeluTextHandler& handler, xqGfxEnv* environment, PeluTextEditCtrl& control,
        bool multiLine, bool rich, bool autoSize);
    // Detached: it changes the text without asking or telling anybody.
    PeluTextEditor(PeluTextHandler& handler, bool rich);
    ~PeluTextEditor() override;

    bool breakMerge = false; // the next change begins an undo step of its own
    bool programmatic = false; // changes are neither recorded nor counted meanwhile

    // Changes: changes.cpp.

    void insertChar(char32_t character, bool keepSelected = false) override;
    void insertText(const xqString& text, bool keepSelected = false) override;
    void insertStream(const xqTextStream& stream, bool keepSelected = false) override;
    void insertParagraph() override;
    void deleteChar(bool forward) override;
    void deleteWord(bool forward, bool useBreaks = false) override;
    void deleteSelection() override;
    // These would go round the client.
    void setSelectionAttr(const xqTextAttr&) override { }
    void deleteLine() override { }
    void deleteParagraph() override { }
    void deleteAll() override { }

    void replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end);
    void setText(const CAS::Text& text);
    void setTextString(const xqString& text);
    // With its variation selector. The selection stays.
    void replaceCharAtCaret(const CAS::Text& text);

    // Puts a text behind all others, selected. It becomes part of what is typed, and a step of its
    // own for undo, once the selection moves; whatever would take its place removes it first. One
    // that doesn't fit stays out.
    void suggest(const CAS::Text& rest);
    bool dropSuggestion(); // false when there is none
    CAS::Text getSuggestion() const;

    // Fits the font size where that is due, or else tests on demand that the text fits.
    void afterChange(bool checkFit);
    void relayoutToHandler(); // after its box has changed
    void armThaiCheck(); // the first Thai text sets the locale
    bool isModified() const { return changeCount_ != 0 || suggestion_; }
    void markModified() { ++changeCount_; } // also once all that can be undone is

    // Caret, selection and text: editor.cpp.

    void notifyChanged(bool flag) override;
    void updateCaret() override;

    // Whether the focus has moved. The other moves are the engine's.
    bool moveToEdge(bool wholeText, bool toEnd, bool extend);
    void selectRange(std::uint32_t anchor, std::uint32_t focus);
    void placeCaretAt(const xqTextPosnBase& position); // may be of another text; scrolls there
    void getSelectionIndices(std::uint32_t& start, std::uint32_t& end) const;
    void getAnchorAndFocus(std::uint32_t& anchor, std::uint32_t& focus) const;
    std::uint32_t getCharCount() const;
    CharAtCaret getCharAtCaret() const;

    // In host texts, lines end with "\r".
    CAS::Text getFieldText() const;
    void getSelectedText(CAS::Text& text) const;
    using xqTextEditor::getSelectedText;
    CAS::Text getRangeText(std::uint32_t start, std::uint32_t end) const;
    CAS::Text getValueAsXML() const;
    CAgg getValueAsCAgg() const;
    CAgg getRangeAsCAgg(std::uint32_t start, std::uint32_t end) const;
    xqTextStream& copySelectionToStream(xqTextStream& target) const override;
    // Gives a fresh stream the fonts and the rules of the edited one.
    void prepareScratchStream(xqTextStream& stream, bool applyLocale) const;

    xqFontInstance getFontAt(std::uint32_t index) const; // may be null
    // The installed ones among them; one may come twice.
    std::vector<HeldContent<ContentFont>> collectSelectionFonts() const;

    // Attributes: attribute_reading.cpp, attribute_writing.cpp.

    // False when the text hasn't the same throughout.
    bool getAttribute(TextAttributeId id, TextAttributeValue& value) const;
    void setAttribute(TextAttributeId id, const TextAttributeValue& value);
    // These raise a bad-parameter error for indices outside the text, but for `atEnd` as the end.
    bool getRangeAttribute(TextAttributeId id, TextAttributeValue& value, std::uint32_t start,
        std::uint32_t end) const;
    void setRangeAttribute(TextAttributeId id, const TextAttributeValue& value, std::uint32_t start,
        std::uint32_t end);
    // Takes bold, italic, underline and shifts from the selection, or without one from all.
    void makePlain();

    // Undo: changes.cpp.

    void applyUndoRecord(TextEditUndoStep& step, bool isUndo);
    std::vector<TextEditUndoStep> getPlainSteps() const;
    void takePlainSteps(std::vector<TextEditUndoStep> steps); // of an edit that goes on in this one
    void clearUndoGroup(); // the host isn't told: its document goes
    void closeUndoGroup();

    TextSpelling& getSpelling() const { return *spelling_; } // not of a detached one

private:
    class TemporaryScroll;
    struct Operation;
    using Restyle = std::function<void(xqTextRange&)>;

    xqTextRange rangeOf(std::uint32_t anchor, std::uint32_t focus) const;
    xqTextRange checkedRangeOf(std::uint32_t start, std::uint32_t end) const;
    xqGfxScrollingEnv* findScrolling() const;

    EditChangeRecord describeChange(std::uint8_t kind, const xqTextRange& range) const;
    void changeText(const xqTextRange& range, const xqString& text, Operation operation);
    void setChangeText(EditChangeRecord& change, const xqString& text) const;
    static void setChangeText(EditChangeRecord& change, xqTextStream& stream);
    CAgg buildRichChange(const xqTextPosnBase& position, const xqString& text) const;
    void applyChange(EditChangeRecord& change, Operation operation);
    void performRecorded(const EditChangeRecord& change, Operation& operation, bool isRewritten);
    void perform(Operation& operation);
    void replayChange(const EditChangeRecord& change);
    void insertStreamKeepingAlignment(const xqTextStream& stream);
    static void replaceWithStream(xqTextRange& range, const xqTextStream& stream);
    void commitChange(std::unique_ptr<TextEditUndoStep> step, bool merge);
    void takeSuggestionOnceLeft();
    void swapText(TextEditUndoStep& step);
    void checkThaiInText(const xqString& text);
    bool isLayoutStale() const;

    bool limitInsertion(EditChangeRecord& change, Operation& operation);
    std::size_t countFitting(const Operation& operation, std::size_t length);
    bool fitsOnTrial(const Operation& operation, std::size_t length);
    void insertOnTrial(const Operation& operation, std::size_t length);
    std::function<void()> rememberPositions(); // what puts selection and spelling back there

    bool getAttributeOf(const xqTextRange& range, TextAttributeId id, TextAttributeValue&) const;
    void setAttributeOf(const xqTextRange& range, TextAttributeId id, const TextAttributeValue&);
    void applyAttributeChange(const xqTextRange& range, TextAttributeId id, const Restyle& restyle);
    void applyAttributeChange(const xqTextRange& range, TextAttributeId id, const xqTextAttr& attr);
    void restyleRange(std::uint8_t kind, const xqTextRange& range, const Restyle& restyle);
    void setParagraphDirection(const xqTextRange& range, std::int8_t direction);
    void applyList(StyleKind kind, const TextAttributeValue::List& list);
    void changeIndent(TextAttributeId id);

    PeluTextHandler& handler_;
    PeluTextEditCtrl* control_ = nullptr;
    bool isMultiLine_ = false;
    bool isRich_;
    bool isAutoSize_ = false;
    xqMeasureRect layoutRect_;
    std::size_t lastLineCount_ = textEnd; // at the last fit
    std::unique_ptr<TextEditUndoRecorder> undo_;
    std::unique_ptr<TextEditUndoStep> suggestion_; // held back until that is taken
    std::int32_t changeCount_ = 0; // of undo records
    enum class ThaiCheck { off, armed, done } thaiCheck_ = ThaiCheck::off;

    std::unique_ptr<TextSpelling> spelling_; // null without a control
};
