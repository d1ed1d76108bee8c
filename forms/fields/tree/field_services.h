#pragma once

#include "pellumo/api/types.h"

class CPDField;
class FormString;

// Fields that other plug-ins and scripts make and delete.

// `type` is the name that scripts have for it, the rectangle is on the page as it is shown: turned
// and cropped. Null, with the document as it was, when name, type or page can't be had.
CPDField* CreateFieldWithWidget(PDDoc document, const FormString& name, const char* type,
    std::int32_t pageIndex, const FixedRect& rect);

void ExportFieldServiceEntries();
