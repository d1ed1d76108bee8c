#pragma once

#include "forms/document/xfa_form/editors/choice_entries.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/editors/layout_driver.h"
#include "forms/document/xfa_form/editors/text/text_selection.h"
#include "forms/xfa/layout/environment/layout_env.h"

class piComboWidget;
class piListWidget;
class piTextWidget;

// A drop-down list. The text that the field shows when it is left becomes its value: that of the
// entry that was picked, or of the first one that reads so, or the text itself. A value that nobody
// has changed stays.
class piXFAComboEditor final : public XFAClientEditor {
public:
    explicit piXFAComboEditor(XFAClientManager& manager);
    ~piXFAComboEditor() override;

    bool handlesNode(const XFALayoutNode& node) const override;
    bool isEnteredByArrow() const override { return true; }
    bool activate(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    bool deactivate(const xqWidgetActivation& activation, bool commits) override;
    void onViewChange(std::uint16_t changes) override;
    void onCaretChange(bool isAllowed) override;
    bool isNavigatingList() const override { return isNavigating_; }
    bool isSelection() const override { return selection_.isOn(); }
    std::optional<ChoicePlace> getChoicePlace() const override;
    void goTo(const ChoicePlace& place) override;
    bool allowsReadOnlyPress() const override;
    bool mouseDoubleClick(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool mouseTripleClick(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool mouseMove(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool contextClick(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool adjustCursor(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool keyDown(WidgetKey key, WidgetModifiers modifiers) override;
    std::vector<LivePart> getLiveParts() const override;

    void onAction(xqWidget& widget) override;
    bool onTextWillChange(xqWidget& widget, xqWidgetTextChange& change) override;
    void onSelectionChanged(xqWidget&) override { selection_.noteMove(); }
    // Around the first opening of the list, or the first key, the form's scripts may change what it
    // offers, or call the opening off.
    void onPrepareList(xqWidget& widget) override;
    void onPrepareListEnd(xqWidget& widget) override;

protected:
    std::unique_ptr<xqWidget> createWidget() override;
    bool setupWidget(xqWidget& widget) override;
    void commitPending() override;

private:
    using Press = bool (xqWidget::*)(const xqMeasurePoint&, WidgetModifiers);

    piComboWidget& getCombo() const;
    piTextWidget& getText() const;
    piListWidget& getList() const;
    bool setUpText(XFAFieldImpl& field, const xqMeasurement& buttonWidth, bool isMirrored);
    void setUpList(XFAFieldImpl& field);
    void findPicked(XFAFieldImpl& field); // that its value stands for
    void selectPicked();
    void showEntriesLike(const xqString& text); // which begin with it, to the letter
    xqString getShownText() const;
    bool isChanged() const;
    bool pressTwice(const XFAPagePoint& at, const XFALayoutNode& node, Press press);
    bool announceOpening();
    void release();
    void releaseList();

    XFAChoiceEntries entries_;
    std::shared_ptr<xqTextRegion> text_; // that the field shows; null while nobody edits it
    XFAClientLayoutDriver driver_; // of that
    XFATextSelection selection_;
    XFALayoutNode list_; // which shows the entries; null until it is needed
    XFALayoutDriver listDriver_;
    XFALayoutEnv listEnv_; // in which the list is scrolled
    xqString textBefore_;
    std::int32_t pickedBefore_ = 0;

    enum class Opening { unannounced, announced, done } opening_ = Opening::done;
    XFANode openingField_;
    bool isNavigating_ = false;
};
