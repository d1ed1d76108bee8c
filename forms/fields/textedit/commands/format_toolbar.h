#pragma once

#include "forms/engine/text/styles/lists.h"
#include "forms/fields/dialogs/font_name_view.h"
#include "forms/fields/textedit/commands/attribute_access.h"
#include "forms/host/dialogkit/views/selector_views.h"
#include "forms/host/dialogkit/views/text_menu_combo.h"

#include <deque>
#include <map>

// The property bar while rich text is edited. It keeps no formatting of its own, and looks for the
// document's edit each time.
class TextFormatToolbar {
public:
    explicit TextFormatToolbar(HostView root);
    TextFormatToolbar(const TextFormatToolbar&) = delete;
    ~TextFormatToolbar();

    void update(ViewDoc view, PLTSInteractiveContext& context);
    // With `keepCurrentStyle`, a numbered list that is there keeps its format and `continues`.
    void setOrderedListStyle(
        ListFormat style, std::int32_t start, bool continues, bool force, bool keepCurrentStyle);

private:
    struct Button {
        TextFormatToolbar* toolbar;
        TextAttributeId attribute;
        CAVPropertyButtonView view;
    };
    struct ToolbarMenuChoice {
        TextFormatToolbar* toolbar;
        TextAttributeId attribute;
        std::int8_t value;
    };

    PLTSInteractiveContext* findContext() const; // null when the edit is over
    CAVPropertyButtonView& button(TextAttributeId attribute) { return buttons_.at(attribute).view; }
    void addButtons(HostView root);
    void addMenus();

    static void onButtonClicked(void* button);
    static void onChoice(void* choice);
    static bool isChoiceMarked(void* choice);
    static void onColourChanged(const HostColor& color, void* toolbar);
    static void onAlignmentChanged(std::int32_t alignment, void* toolbar);
    static void onFontChosen(void* toolbar, std::int32_t entry);
    static void onSizeEntered(void* toolbar, HostText text);
    static void refreshLater(void* toolbar);
    void setBulletStyle(ListFormat style, bool keepCurrentStyle);
    void runListTypeDialog();

    void updateFont(PLTSInteractiveContext& context);
    void updateStyles(PLTSInteractiveContext& context);
    void updateWritingSystem(PLTSInteractiveContext& context);
    void updateLists(PLTSInteractiveContext& context);
    void showChoice(TextAttributeId attribute, std::int8_t value);

    CAVColorSelectView textColour_;
    CAVTextAlignSelectView alignment_;
    CAVFontNameWidget fontName_;
    CTextMenuCombo fontSize_;
    std::map<TextAttributeId, Button> buttons_;
    std::deque<ToolbarMenuChoice> choices_;
    ViewDoc view_ = nullptr;
    CosDoc fontDocument_ = nullptr;
    double fontSizeShown_ = 12; // 0 when the selection has several
    bool isFontListFilled_ = false;
};
