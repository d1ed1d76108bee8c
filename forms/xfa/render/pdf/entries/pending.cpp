#include "forms/xfa/render/pdf/pdf_driver.h"

// A form isn't stored with its pages yet.

bool PDFRDriverBase::embedXFA()
{
    return false;
}
