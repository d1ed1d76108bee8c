#pragma once

#include "forms/util/strings/form_string.h"
#include "forms/xfa/dom/node/node_ref.h"

// The value of a form field: as the text that a text field shows, or as it is stored.
xqString GetXFAFieldTextValue(const XFANode& field);
xqString GetXFAFieldRawValue(const XFANode& field);
void SetXFAFieldRawValue(const XFANode& field, const xqString& value);
xqString GetXFAFieldFormattedValue(const XFANode& field); // as it is displayed

// What a check box stands for while it is off and while it is neither on nor off. False for a field
// that has no such value.
bool GetXFAOffItemValue(const XFANode& field, xqString& value);
bool GetXFANeutralItemValue(const XFANode& field, xqString& value);

XFANode GetXFAFieldItems(const XFANode& field); // what may be chosen or shown; empty without any

// What is selected in a list of a form field that takes several items, as a list of texts in XML.
void SetXFASelectedValues(const XFANode& field, const std::vector<FormString>& values);

// Fields within the text are left out or, with `withFields`, stand there as their values.
xqString GetXFAExDataPlainText(const XFANode& exData, bool withFields);

// Gives an `image` element the bytes of a picture.
void SetXFAImageData(const XFANode& image, std::string_view bytes, const xqString& contentType);
