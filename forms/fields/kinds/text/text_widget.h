#pragma once

#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/fields/base/widget.h"

class CTextField;

// The widget of a text field, and the base of that of a barcode field.
//
// Text that is larger than the widget is marked on the screen by a small plus sign. The file's own
// appearance never has that mark.
class CTextWidget : public CWidget {
public:
    CTextWidget(CTextField& field, PDAnnot annotation, std::uint32_t index);

    CPDField* getField() const override;
    void getProperties(CAgg& properties, std::uint64_t forSubclasses = 0) override;
    void setProperties(const CAgg& properties) override;
    void setAnnotFlags(std::uint32_t bits, std::uint32_t operation) override;
    void setAlignment(std::uint32_t alignment) override;
    void setTextAttributes(const TextAttributes& attributes, std::uint32_t mask) override;
    void buildAppearance(const FormString& value, bool keepExisting) override;
    // Mode 2 leaves out background and border.
    CosObj getStateAppearance(std::uint16_t mode) override;
    CosObj getHighlightAppearance(
        const ColorSpec* border, const ColorSpec* fill, Atom key, Atom state) override;

    enum class OverflowState : std::uint32_t { unknown, overflows, fits };
    // Whether the text is larger than the widget; it counts as fitting in a field that nobody can
    // type into or scroll.
    OverflowState computeOverflowState();
    bool isTextCut() override; // also there
    bool wasTextCut() const override { return overflow_.isCut.value_or(false); }
    // What is shown while the field is edited: the appearance with the mark, in these colours. The
    // null object when the text fits.
    CosObj getOverflowAppearance(
        Fixed markSize, const ColorSpec* border = nullptr, const ColorSpec* fill = nullptr);

    // Whether the field's text goes on from one widget to the next.
    bool isPartOfSeveral() const;
    const std::optional<XFATextCuts>& getTextCuts() const { return cuts_; }

private:
    // What an appearance with the mark was made for, and the appearance without the mark under it.
    struct Overflow {
        OverflowState state = OverflowState::unknown;
        std::optional<bool> isCut; // once it was drawn or measured
        Fixed markSize = 0;
        ColorSpec border{ColorSpec::transparent};
        ColorSpec fill{ColorSpec::transparent};
        CosObj appearance = nullptr;
        CosObj base = nullptr;
    };

    struct DrawnText {
        CosObj appearance; // the null object when there was nothing to draw
        bool overflows;
    };
    // A null value is the field's own. To measure it, it is drawn outside the document.
    DrawnText drawTextAppearance(FormString value, bool measure, bool omitBackground);
    // Puts the text in the place of the value that the XFA form shows, where there is one.
    void getXFADisplayText(FormString& value, bool rich);
    // What the widget has of a text that goes on in the next one.
    void takeOwnPart(FormString& value, bool rich);
    struct TextRoom {
        TextEditAttrs attrs;
        Fixed width = 0, height = 0;
    };
    TextRoom getTextRoom();
    CosObj buildStateAppearance(std::uint16_t mode, bool overflows);
    CosObj drawOverflowIndicator(CosObj form, Fixed size);
    void forgetOverflowAppearance();

    CTextField& field_;
    Overflow overflow_;
    std::optional<XFATextCuts> cuts_; // of the part that it shows of a text
};

// Text widgets are shown anew when a preference changes how.
void RegisterTextWidgetNotifications();
