#pragma once

#include "forms/document/xfa_output/formfields/drivers/af_driver.h"
#include "forms/engine/fonts/font_instance.h"
#include "forms/engine/graphics/colour.h"

// How bad what is logged is.
inline constexpr std::int32_t logWarning = 3, logError = 6;

// Makes the object that is drawn now a field of the document, with its widget, or an annotation
// that plays media.
class AFDriver::FieldWriter {
public:
    // Nobody can use a frozen one: it only stands for what is a field by its nature. The page has
    // its frame.
    FieldWriter(AFDriver& driver, XFALayoutNodeImpl& node, bool isFrozen)
        : driver_(driver)
        , node_(node)
        , formNode_(*node.getFormNode())
        , ui_(*driver.getWidget())
        , isFrozen_(isFrozen)
    {
    }

    // False once it has been logged that the field can't be completed.
    bool write(const xqMeasurePoint& origin);

private:
    bool writeWidget(const xqMeasurePoint& origin);
    void placeWidget(const xqMeasurePoint& origin);
    void chooseFont();
    void writeFrame();
    // With the name and the flags that it has by now.
    CPDField* joinField(Atom type, const FormString& name);
    std::string findFieldFont(const xqFontInstance& font); // its key; empty when it can't be had
    bool writeTextStyle(); // as the default appearance
    bool drawWidget(CPDField& field);

    // One for each kind of widget.
    bool writeTextField();
    bool writeBarcodeField();
    bool writeChoiceField();
    bool writeCheckField();
    void nameButtons(CPDField& field, XFANodeImpl& group); // this one, and the first
    bool writeButtonField();
    bool writeImageField();
    bool writeSignatureField();
    bool writeRichMediaObject();

    AFDriver& driver_;
    XFALayoutNodeImpl& node_;
    XFANodeImpl& formNode_;
    XFANodeImpl& ui_; // textEdit, choiceList and the like
    bool isFrozen_;

    PDAnnot annotation_ = nullptr;
    CosObj dictionary_ = nullptr; // of the annotation
    FormString name_;
    xqString toolTip_;
    xqFontInstance font_;
    double fontSize_ = 0; // in points
    xqGfxColour colour_; // of its text
    std::uint32_t flags_ = 0; // of the field
};
