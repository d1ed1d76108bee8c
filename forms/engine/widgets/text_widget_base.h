#pragma once

#include "forms/engine/text/edit/editor.h"
#include "forms/engine/widgets/composite.h"
#include "forms/engine/widgets/editing/text_change.h"

// What text boxes and combo boxes offer their owners. Indexes count characters and paragraph marks,
// not fields or objects.
class xqTextWidgetBase : public xqCompositeWidget {
public:
    virtual bool isEditable() const = 0;
    virtual bool isRichText() const = 0;

    virtual bool canCut() const = 0;
    virtual void cut() = 0;
    virtual bool canCopy() const = 0;
    virtual void copy() = 0;
    virtual bool canPaste() const = 0;
    virtual void paste() = 0;
    virtual bool canClear() const = 0;
    virtual void clear() = 0;
    virtual bool canSelectAll() const = 0;
    virtual void selectAll() = 0;

    virtual const xqTextRange& getSelection() const = 0;
    virtual xqString getSelectedText() const = 0; // with carriage returns for line feeds
    virtual void copySelectionToStream(xqTextStream& target) const = 0;
    virtual void setSelection(std::size_t anchor, std::size_t focus) = 0;
    virtual std::size_t getCharCount() const = 0;
    virtual xqString getText() const = 0; // likewise
    virtual void setText(const xqString& text) = 0; // also when it isn't editable
    virtual xqTextStream* getTextStream() const = 0;
    virtual void insertText(const xqString& text) = 0;
    virtual void getSelectionAttr(xqTextAttr& out) const = 0;
    virtual void setSelectionAttr(TextChangeKind kind, const xqTextAttr& attr) = 0;
    // The point is in the content's coordinates.
    virtual bool getWordAtPoint(
        const xqMeasurePoint&, xqString& word, xqTextRange& range) const = 0;

    // These are for rich text.
    virtual xqString getLinkTarget() const { return {}; }
    virtual void makeLink(const xqString& /* target */) { }
    virtual void expandSelectionToItems() { }
    virtual void removeLink() { }
    virtual void applyListFormat(const xqTextEditor::ListCommand&) { }

    // For the editor to call.
    virtual void notifyTextStreamChanged(xqWidgetTextChange&) { }
    virtual bool notifyTextWillChange(xqWidgetTextChange&) { return true; }

    virtual xqTextRange getWordRangeAt(std::size_t index) const = 0;
    virtual xqTextRange getLineRangeAt(std::size_t index) const = 0;
    virtual xqTextRange getParagraphRangeAt(std::size_t index) const = 0;
    virtual xqTextPosn getPositionAt(std::size_t index) const = 0;

protected:
    using xqCompositeWidget::xqCompositeWidget;
};
