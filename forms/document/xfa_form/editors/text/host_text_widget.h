#pragma once

#include "forms/engine/widgets/text_widget.h"
#include "forms/fields/kinds/text/numeric_input_filter.h"
#include "pellumo/api/access.h"
#include "pellumo/api/types.h"

#include <functional>

class TextSpelling;
class piTextProcedures;
class piWidgetTextEditor;
class piXFADisplay;

// A text box that uses the viewer's pasteboard and its undo list.
class piTextWidget : public xqTextWidget {
public:
    explicit piTextWidget(const piXFADisplay& display);
    ~piTextWidget() override;

    ViewDoc getViewDoc() const; // null when its document is in no window

    bool isSecret = false; // nothing of it is copied
    bool isForNumbers = false;
    bool takesBareText = false; // what is pasted loses the blanks around it
    const xqWidget* openList = nullptr; // a child that hangs out of it
    // Hears after Undo or Redo what the text was, from where to where in it the change has replaced
    // something, and by what. It may end the edit.
    std::function<void(const xqString&, std::size_t, std::size_t, const xqString&)> onUndone;
    std::unique_ptr<NumericInputFilter> numericFilter; // null takes any text

    piWidgetTextEditor& getHostEditor() const;
    TextSpelling* getSpelling() const; // null while it edits nothing
    // From where to where the marks of misspelled words go, below the lines that are in view.
    std::vector<std::pair<xqMeasurePoint, xqMeasurePoint>> getSpellingMarks() const;

    // Around whatever may change the text: it is repainted once, and the caret comes into view. A
    // text that doesn't fit is refused with a beep.
    void changeText(const std::function<void()>& change);

    xqMeasureRect getRect() const override
    {
        return openList ? xqCompositeWidget::getRect() : xqTextWidget::getRect();
    }
    bool activate(const xqWidgetActivation& activation) override;
    bool deactivate(const xqWidgetActivation& activation) override;
    bool onKeyDown(WidgetKey key, WidgetModifiers modifiers) override;
    bool canCopy() const override { return !isSecret && !getSelection().isEmpty(); }
    void copy() override;
    bool canPaste() const override;
    void paste() override;
    void clear() override;
    void setText(const xqString& text) override;
    void insertText(const xqString& text) override;
    void setSelectionAttr(TextChangeKind kind, const xqTextAttr& attr) override;
    void changeIndent(bool increases); // of the paragraphs or items at the selection
    bool notifyTextWillChange(xqWidgetTextChange& change) override;

    void tellReader(AccessibleObject field); // that it is being edited
    piTextProcedures* getProcedures() const { return procedures_.get(); } // null when nobody asks
    void placeScrollBar(); // anew, when the zoom has changed; nothing while it has none

protected:
    std::unique_ptr<xqWidgetTextEditor> createEditor() override;
    void createScrollBar() override;

private:
    void scrollToCaret();

    const piXFADisplay& display_;
    std::unique_ptr<piTextProcedures> procedures_;
};

// What edits the text in a widget: the widget itself, or a part of it. Null in widgets without.
piTextWidget* FindTextBox(xqWidget* widget);
