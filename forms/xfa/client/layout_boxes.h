#pragma once

#include "forms/xfa/layout/box/box_model.h"

class piDocumentContext;

// The box of a widget in the layout of the document's form. Empty when it has no such widget.
XFABoxModel FindLayoutBoxModel(const piDocumentContext& form, std::uint32_t layoutId);
