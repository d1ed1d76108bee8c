#pragma once

#include "forms/document/xfa_output/pdf/pelu_pdf_driver.h"
#include "forms/engine/fonts/font_instance.h"
#include "forms/engine/graphics/colour.h"

// How bad what is logged is.
inline constexpr std::int32_t logWarning = 3, logError = 6;

// A field while its widget is made.
struct PeluPDFRDriver::FieldWidget {
    XFALayoutNodeImpl& node;
    XFANodeImpl& formNode;
    XFANodeImpl& ui; // textEdit, choiceList and the like
    // Nobody can use it: it only stands for what is a field by its nature. The page has its frame.
    bool isFrozen = false;

    PDAnnot annotation = nullptr;
    CosObj dictionary = nullptr; // of the annotation
    FormString name;
    xqString toolTip;
    xqFontInstance font;
    double fontSize = 0; // in points
    xqGfxColour colour; // of its text
    std::uint32_t flags = 0; // of the field
};
