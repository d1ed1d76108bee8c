#pragma once

#include "forms/fields/textedit/edit_client.h"

class CPDField;
struct ComboDropDownState;

// Makes a combo box of the text that is edited in it: keys move in its list or are typed, and at
// the end the field gets an option or the text.
class WComboEditClient final : public PeluTextEditClient {
public:
    WComboEditClient(PageView pageView, PDAnnot annotation, bool readOnly);
    ~WComboEditClient() override;

    bool filterKey(std::u16string_view characters, std::int16_t modifiers, bool& handled) override;
    bool willChange(EditChangeRecord& change) override;
    void valueDidChange(const EditChangeRecord& change) override;
    void commit() override;
    void selectionDidChange(std::uint32_t start, std::uint32_t end, HostText text) override;
    void drawHighlight() override;
    CosObj getBackgroundAppearance() override;

    // Puts the option into the edited text. That may end the edit, and this client with it.
    void chooseFromList(const FormString& text, bool byKey);
    void listWillOpen(); // whoever closes it with Escape has again what he has now
    void fitTextArea(); // beside the button, at the present zoom
    // While somebody types, the list has the options that begin so. A sorted one stays whole.
    void narrowList(CPDField& field, const std::u16string& typed);

private:
    bool closeList();
    bool passKeyToList(char16_t key, std::int16_t modifiers);
    void storeValue(ViewDoc view, const ComboDropDownState& dropDown);

    PageView pageView_;
    PDAnnot annotation_;
    bool readOnly_;
    bool cancelled_ = false;
    std::int32_t choiceMark_ = 0; // while a choice from the list is put into the text: how it came
    std::int32_t chosenOption_ = -1; // the last one that was let into the text
    std::u16string chosenText_; // which scripts may have made another
    struct {
        std::u16string text, chosenText;
        std::int32_t chosenOption = -1, optionOfList = -1;
    } beforeList_;
    Fixed buttonWidth_ = 0; // for which the text area has room
};
