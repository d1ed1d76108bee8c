#pragma once

#include "forms/engine/widgets/editing/text_change.h"

class xqTextWidget;

// The editor of a text box. Every change takes one road: it is cut to the limit and to what fits,
// offered to the widget's listeners, applied, and then the font is fitted. What a listener has made
// too long stays, and raises TextError::noRoom.
class xqWidgetTextEditor : public xqTextEditor {
public:
    explicit xqWidgetTextEditor(xqTextWidget& widget)
        : widget_(widget)
    {
    }

    xqTextWidget& getWidget() const { return widget_; }
    xqTextRegion* getTextRegion() const; // null for another kind of stream
    void setMaxChars(std::size_t maximum); // 0 for any number
    std::size_t getMaxChars() const { return getStream() ? getStream()->getMaxChars() : 0; }
    std::size_t getCharCount() const { return getStream() ? CountTextChars(*getStream()) : 0; }
    void setFitsFont(bool on);
    bool fitsFont() const { return fitsFont_; }
    bool canDelete(bool forward) const;

    void insertChar(char32_t character, bool keepSelected = false) override;
    void insertText(const xqString& text, bool keepSelected = false) override;
    void insertStream(const xqTextStream& stream, bool keepSelected = false) override;
    void insertParagraph() override;
    void deleteChar(bool forward) override;
    void deleteWord(bool forward, bool) override;
    void deleteSelection() override { submitDeletion(selection_); }
    // These would get past the listeners.
    void setSelectionAttr(const xqTextAttr&) override { }
    void deleteLine() override { }
    void deleteParagraph() override { }
    void deleteAll() override { }

    void applyAttrChange(TextChangeKind kind, const xqTextAttr& attr);
    void normalizeText(); // the selection, or all, is no longer bold, italic, underlined or shifted
    void restyleSelection(const xqTextStream& model); // its own text, with other looks and links
    void applyListFormat(const ListCommand& command);
    void leaveList(); // the paragraph at the caret does, or the last one at the end of the text

    // It is tried on a copy: the text itself never shows anything of that.
    void prepareChange(xqWidgetTextChange& change, bool isParagraph);
    void submitChange(xqWidgetTextChange& change, bool isParagraph);
    void applyChange(xqWidgetTextChange& change, bool isParagraph);
    void fitText(bool hasText); // without text it raises nothing

    // For an editor that keeps a record. The last five come in this order, but for a failure.
    virtual bool hasChanges() const { return true; }
    virtual void onAttach() { }
    virtual void onDetach() { }
    virtual void replayChange() { }
    virtual void onChangeProposed(xqWidgetTextChange&) { }
    virtual void onChangeAccepted(xqWidgetTextChange&) { }
    virtual void onChangeCommitted(bool /* caret untouched since the last */) { }
    virtual void onChangeApplied(xqWidgetTextChange&) { }
    virtual void onChangeFailed(bool /* range not empty */) { }

    bool isMultiLine = true;
    bool hasCaretMoved = false; // by the person, since the last change

private:
    void submitInsertion(xqWidgetTextChange& change, bool isParagraph);
    void submitDeletion(const xqTextRange& range);
    bool cutToLimit(xqWidgetTextChange& change);
    bool tryChange(xqWidgetTextChange& change, bool isParagraph, bool isFirstTrial) const;
    bool needsRefit(xqTextRegion& region) const;
    bool overflows(xqTextRegion& region) const;
    void refit(xqTextRegion& region) const;

    xqTextWidget& widget_;
    bool fitsFont_ = false;
    std::size_t fittedLineCount_ = 0;
};
