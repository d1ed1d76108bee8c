#pragma once

#include "forms/fields/textedit/commands/pages/page.h"
#include "forms/host/dialogkit/icon_items.h"

class PeluTextEditParagraphPanel final : public PeluTextEditPropertyPanel {
public:
    PeluTextEditParagraphPanel();

private:
    void initControls() override;
    void update(PLTSInteractiveContext& context) override;
    void itemChanged(PLTSInteractiveContext& context, DialogItem item, ItemId id) override;

    Fixed chosenIndent(ItemId changed) const;
    void updateIndent(Fixed indent);
    void updateLineSpacing(PLTSInteractiveContext& context);

    CUITIconItem separator_;
    bool isExactSpacingChosen_ = false; // until its height is given, that reads as single spacing
};
