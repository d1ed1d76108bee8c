#pragma once

#include "forms/document/xfa_form/editors/choice_entries.h"
#include "forms/document/xfa_form/editors/client_editor.h"

// A list box. What is selected in it becomes the field's value when the field is left; a value that
// nobody has changed stays, whatever the list offers.
class piXFAListEditor final : public XFAClientEditor {
public:
    explicit piXFAListEditor(XFAClientManager& manager);
    ~piXFAListEditor() override;

    bool handlesNode(const XFALayoutNode& node) const override;
    bool isEnteredByArrow() const override { return true; }
    bool activate(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    bool deactivate(const xqWidgetActivation& activation, bool commits) override;
    std::optional<ChoicePlace> getChoicePlace() const override;
    void goTo(const ChoicePlace& place) override;
    void onViewChange(std::uint16_t changes) override;
    bool mouseDown(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool mouseMove(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool keyDown(WidgetKey key, WidgetModifiers modifiers) override;
    std::vector<LivePart> getLiveParts() const override;

    void onAction(xqWidget&) override { isFirstPress_ = false; }
    void onSelectionChanged(xqWidget& widget) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget& widget) override;
    void setCursor() override;
    void commitPending() override;

private:
    xqListWidget& getList() const;
    bool isOpen() const; // to changes
    void release();
    void tellRow() const;

    XFAChoiceEntries entries_;
    std::vector<std::int32_t> selectionBefore_;
    std::vector<std::int32_t> reportedSelection_; // to the scripts of "change"
    XFALayoutNode text_; // which shows the entries; null while nobody needs it
    bool isFirstPress_ = false; // which has led here
    bool isArrow_ = false; // the key that is handled
};
