#pragma once

#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/choice/choice_field.h"

// What the widgets of combo boxes and list boxes share.
class CChoiceBasedWidget : public CWidget {
public:
    using CWidget::CWidget;

    void setAnnotFlags(std::uint32_t bits, std::uint32_t operation) override;
    void regenerateAppearance() override;
    void buildAppearance(const FormString& value, bool keepExisting) override;
    // Other modes than 1 leave out background and border; the null object without MK.
    CosObj getStateAppearance(std::uint16_t mode) override;
    CosObj getHighlightAppearance(
        const ColorSpec* border, const ColorSpec* fill, Atom key, Atom state) override;

protected:
    // An appearance that need not be the stored one.
    struct Look {
        bool textOnly = false; // without background and border
        bool scratch = false; // leaves the document as it is
        const ColorSpec* border = nullptr; // in place of the widget's own
        const ColorSpec* background = nullptr;
        Fixed reservedWidth = 0; // that the text leaves free at its end
    };
    CosObj drawAppearance(const FormString& text, const Look& look);
    // What lies between the frame and the end. A null text is the field's own.
    virtual void drawContent(
        WidgetAppearanceContext& appearance, const FormString& text, const Look& look)
        = 0;

    // With the changes of format scripts, which may have deleted the widget.
    FormString getShownText();
};

class CComboWidget : public CChoiceBasedWidget {
public:
    CComboWidget(CComboField& field, PDAnnot annotation, std::uint32_t index);
    ~CComboWidget() override;

    CPDField* getField() const override { return &field_; }
    void getProperties(CAgg& properties, std::uint64_t forSubclasses = 0) override;
    void setProperties(const CAgg& properties) override;
    void buildAppearance(const FormString& value, bool keepExisting) override;
    bool isTextCut() override;
    bool wasTextCut() const override { return wasCut_; }

    // What is shown beside the button that opens the list: the text leaves that much width free. A
    // transparent colour is the widget's own. The widget keeps the appearance until it is asked for
    // another one; the null object when it has none like that.
    CosObj getEditAppearance(
        Fixed reservedWidth, const ColorSpec& border, const ColorSpec& background);
    CosObj buildEditAppearance(
        Fixed reservedWidth, const ColorSpec& border, const ColorSpec& background);

private:
    void drawContent(
        WidgetAppearanceContext& appearance, const FormString& text, const Look& look) override;
    void forgetEditAppearance();

    struct EditAppearance {
        Fixed reservedWidth = 0;
        ColorSpec border{ColorSpec::transparent};
        ColorSpec background{ColorSpec::transparent};
        CosObj appearance = nullptr; // when there is none
    };

    CComboField& field_;
    EditAppearance editAppearance_;
    bool wasCut_ = false; // the text that was drawn last
};

// Drawing a list scrolls it to its selection, which is a change of the field.
class CLstBxWidget : public CChoiceBasedWidget {
public:
    CLstBxWidget(CLstBxField& field, PDAnnot annotation, std::uint32_t index);

    CPDField* getField() const override { return &field_; }
    bool isTextCut() override; // whether a selected item isn't in sight
    bool wasTextCut() const override { return wasCut_; }

private:
    void drawContent(
        WidgetAppearanceContext& appearance, const FormString& text, const Look& look) override;

    Fixed fitFontSize(
        WidgetAppearanceContext& appearance, const std::vector<ChoiceOption>& options, Fixed inset);

    CLstBxField& field_;
    bool wasCut_ = false; // what was drawn last
};
