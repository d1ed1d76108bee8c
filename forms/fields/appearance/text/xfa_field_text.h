#pragma once

#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "forms/xfa/layout/box/box_model.h"

class CWidget;

// How the text of a field is laid out that shows a field of an XFA form. A widget is known to the
// form's layout by its layout id.

// Raises errBadParameter when the form field has no font.
void GetXFAFieldTextAttrs(
    PDDoc document, const XFANode& field, TextEditAttrs& attrs, bool withFont);

// The digit zero of the field's locale.
std::uint32_t GetXFAZeroDigit(const XFANode& field);

void GetXFACaptionTextAttrs(PDDoc document, const XFANode& field, TextEditAttrs& attrs);

FixedRect GetXFAMarginInsets(const XFANode& node); // of its margin element
// The distances of the text from the sides of the widget. False when they don't come from the
// layout. A text that goes on in another widget keeps none there.
struct XFATextEnds {
    bool above = true, below = true; // are in this widget
};
bool GetXFAWidgetInsets(
    CWidget& widget, const XFANode& field, FixedRect& insets, XFATextEnds ends = {});

XFABoxModel FindWidgetBoxModel(PDDoc document, std::uint32_t layoutId);

// The caption that stands in one line with the field's text, before it; null for none.
FormString GetXFAInlineCaption(const XFANode& field);

// What a part of a laid-out text has to do with its neighbours.
struct XFATextCuts {
    XFATextCuts(const xqTextPosn& start, const xqTextPosn& end);
    bool isBelowText; // there is any before it
    bool isContinued; // its first paragraph begins in another box
    bool goesOn; // its last one ends there
    bool isSpread; // the last line reaches both sides
    bool isPlaced; // it begins at the top of its room, where else the whole one may stand
};

// The first line of a text has a height of its own. For one that is no first line, this puts a low
// one above it, and gives that one's height.
Fixed PutLineAboveXHTML(FormString& xhtml);

// Prepares text that was taken out of a layout, and the attributes, for being laid out alone.
void CopyLaidOutRichText(
    const XFATextCuts& cuts, TextEditAttrs& attrs, FormString& text, bool rich, PDDoc document);
