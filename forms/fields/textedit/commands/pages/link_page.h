/*
 * Declares the link page, which keeps no state and reads the address from the edit.
 */
#pragma once

#include "forms/fields/textedit/commands/pages/page.h"

class PeluTextEditLinkPanel final : public PeluTextEditPropertyPanel {
public:
    PeluTextEditLinkPanel();

private:
    void update(PLTSInteractiveContext& context) override;
    void itemChanged(PLTSInteractiveContext& context, DialogItem item, ItemId id) override;
};
