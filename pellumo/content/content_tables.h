#pragma once

namespace pellumo::content {

// PDFEditRead, PDFEditWrite and PagePDEContent.
void installContentTables();

}
