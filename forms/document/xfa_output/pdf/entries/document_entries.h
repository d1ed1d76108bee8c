#pragma once

class PDFRDriverBase;

// What the document as a whole says of itself. All of it comes from the form.

void WriteDocLanguage(PDFRDriverBase& driver);
void WriteDisplayDocTitle(PDFRDriverBase& driver); // viewers show it in place of the file's name
void WriteXMPMetadata(PDFRDriverBase& driver);
