/*
 * Declares the font page of the text properties, which keeps the last size and document it showed
 * so that it can tell real changes from repeated ones.
 */
#pragma once

#include "forms/fields/dialogs/font_name_widget.h"
#include "forms/fields/textedit/commands/pages/page.h"
#include "forms/util/strings/digit_sets.h"

#include <memory>

class PeluTextEditFontPanel final : public PeluTextEditPropertyPanel {
public:
    PeluTextEditFontPanel();

private:
    void initControls() override;
    void update(PLTSInteractiveContext& context) override;
    void itemChanged(PLTSInteractiveContext& context, DialogItem item, ItemId id) override;

    void updateOptions(PLTSInteractiveContext& context);
    void applySizeText(PLTSInteractiveContext& context, const CAS::Text& text);
    static void onColourChosen(const HostColor& color, void* page);

    // Created in initControls, as it needs the page's list item; until then it is null.
    std::unique_ptr<CKWTFontNameWidget> fontList_;
    CosDoc document_ = nullptr; // whose fonts it lists
    DialogItem colourPicker_ = nullptr;
    double currentSize_ = 12; // 0 when the selection has several
    // Holds the entries of the digits pop-up in the same order, so an index is valid for both.
    DigitSetList digitChoices_;
};
