#include "forms/xfa/render/pdf/pdf_driver.h"

// Pictures aren't written yet.

bool PDFRDriverBase::drawImage()
{
    return true;
}
