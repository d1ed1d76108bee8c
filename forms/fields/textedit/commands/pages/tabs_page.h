#pragma once

#include "forms/fields/textedit/commands/pages/page.h"

#include <vector>

class PeluTextEditTabsPanel;

// Adds a tab stop to the page's paragraph, or puts one in the place of another.
class CKWTAddTabStopDlg final : public CPeluKWTDialog {
public:
    using Stop = TextAttributeValue::Measured;

    explicit CKWTAddTabStopDlg(PeluTextEditTabsPanel& owner)
        : owner_(owner)
    {
    }

    void setup(Stop stop, bool replacesIt); // before it is made, or afterwards

    void initItems() override;
    bool onOK() override;
    void onDestroy() override { }

private:
    void showStop();

    PeluTextEditTabsPanel& owner_;
    Stop stop_{};
    bool replacesStop_ = false;
};

class PeluTextEditTabsPanel final : public PeluTextEditPropertyPanel {
public:
    using Stop = CKWTAddTabStopDlg::Stop;

    PeluTextEditTabsPanel();
    ~PeluTextEditTabsPanel() override;

    // Takes out the stop at one position and adds another, in one step. False when the selection
    // has no stops of its own.
    bool changeTabStops(std::optional<Fixed> removed, std::optional<Stop> added);

private:
    void preparePageDialog(Dialog& page) override { pageDialog_ = page; }
    void initControls() override;
    void update(PLTSInteractiveContext& context) override;
    void itemChanged(PLTSInteractiveContext& context, DialogItem item, ItemId id) override;

    template <void (PeluTextEditTabsPanel::*action)()> static void onClick(ItemEvent event);
    void addTabStop();
    void editTabStop();
    void deleteSelectedTabStop();
    void askForStop(Stop stop, bool replacesIt);
    void addTabStopRow(Stop stop);
    std::optional<Stop> selectedStop() const;
    void enableStopButtons();

    Dialog pageDialog_ = nullptr;
    CKWTAddTabStopDlg tabDialog_{*this};
    std::int32_t alignmentColumn_ = 0;
    std::int32_t positionColumn_ = 0;
    std::vector<Stop> rows_;
};
