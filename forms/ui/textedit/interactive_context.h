#pragma once

#include "forms/appearance/text/text_edit_attrs.h"
#include "forms/host/values/text.h"
#include "forms/ui/textedit/edit_client.h"

#include <memory>
#include <string>

class CAgg;
class XFABoxModel;

// What is edited in place in a document, as the host's commands and keys reach it.
class PLTSInteractiveContext {
public:
    virtual ~PLTSInteractiveContext() = default;

    virtual bool canSelectAll() = 0;
    virtual void selectAll() = 0;
    virtual bool handleKey(std::u16string_view characters, std::int16_t modifiers) = 0;
    virtual void showContextMenu(std::int32_t x, std::int32_t y) = 0;
    virtual void setActive(bool active) = 0; // whether it shows a caret
    virtual void selectionLost() = 0; // ends the edit
};

// The edit of one widget's text. Indices count UTF-16 units; lines end with "\r". Any call may run
// scripts, and the edit may be over afterwards: look it up again before going on with it.
class PLTSPeluInteractiveContext final
    : public PLTSInteractiveContext,
      public std::enable_shared_from_this<PLTSPeluInteractiveContext> {
public:
    PLTSPeluInteractiveContext(const TextEditParams& params, PageView pageView,
        std::unique_ptr<PeluTextEditClient> client, PDAnnot annotation);
    ~PLTSPeluInteractiveContext() override;

    PDAnnot getAnnot() const { return annotation_; }
    PageView getPageView() const { return pageView_; }
    bool isEditable() const { return params_.flags & TextEditParams::editable; }
    bool isModified() const { return modified_; }
    bool isSettingText() const { return settingText_; } // other than by typing
    bool isVisible() const { return visible_; }
    bool isEnding() const { return ending_; }

    void setVisible(bool visible); // from then on it is drawn instead of the widget
    void setActive(bool active) override;
    void draw();
    void redraw();
    // The distances of the text from the widget's edges.
    const FixedRect& getInsets() const { return params_.insets; }
    void setInsets(const FixedRect& insets);
    // Puts the caret where the click falls on text as an XFA form has laid it out.
    void placeCaretAtBoxContent(const XFABoxModel& box);

    bool handleKey(std::u16string_view characters, std::int16_t modifiers) override;
    // Two clicks select a word, three all. The selection follows the pointer until the release.
    void click(std::int32_t x, std::int32_t y, std::int16_t modifiers, std::int16_t clickCount);
    bool adjustCursor(std::int32_t x, std::int32_t y); // false leaves the cursor to the caller
    void showContextMenu(std::int32_t x, std::int32_t y) override;

    CAS::Text getText() const;
    void setText(const CAS::Text& text);
    // Of rich text: as spans, and as XHTML. The latter is empty when the text is.
    void getValueAsCAgg(CAgg& spans) const;
    CAS::Text getValueAsXML() const;
    // Fonts that were used first in this edit become known to the form.
    void addFontsToForm(PDDoc document);

    void getSelection(std::uint32_t& start, std::uint32_t& end) const;
    void select(std::uint32_t start, std::uint32_t end); // EditChangeRecord::atEnd is allowed
    bool canSelectAll() override;
    void selectAll() override;

    void selectionLost() override;

private:
    class Call;

    bool moveCaret(char16_t key, bool extend);
    void setCaret(std::size_t index, bool extend);
    std::size_t step(std::size_t index, bool forward) const;
    void deleteNext(bool forward);
    void replaceSelection(std::u16string text);
    void replace(std::size_t start, std::size_t end, std::u16string text);
    bool cutToLength(std::u16string& text, std::size_t start, std::size_t end) const;
    void finish();

    TextEditParams params_;
    PageView pageView_;
    std::unique_ptr<PeluTextEditClient> client_;
    PDAnnot annotation_;
    std::u16string text_;
    std::size_t anchor_ = 0;
    std::size_t caret_ = 0;
    bool modified_ = false;
    bool settingText_ = false;
    bool visible_ = false;
    bool active_ = false;
    int calls_ = 0; // that are under way
    bool ending_ = false;
    CosObj background_ = nullptr;
    CosObj drawn_ = nullptr; // what the page view shows
};
