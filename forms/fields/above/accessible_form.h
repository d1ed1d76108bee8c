#pragma once

#include "pellumo/api/access.h"

#include <optional>
#include <span>

class CPDField;

// When a form describes its own pages to assistive technology, the object that stands there for the
// field. Null for all other forms, whose fields have objects of their own.
AccessibleObject FindAccessibleFormObject(CPDField& field);
// Tells what is selected in the form's own list for the field and, where that takes several items,
// on which of them the person is.
void TellFormSelection(CPDField& field, std::span<const std::uint32_t> selection,
    std::optional<std::uint32_t> current);
void TellFormListShown(CPDField& field, bool isShown); // that drops down
// The one for a single widget: each radio button has its own.
AccessibleObject FindAccessibleFormObject(PDAnnot widget);
