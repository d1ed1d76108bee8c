#pragma once

class PDFRDriverBase;
class XFAAppModelImpl;
class xqString;

// What the document as a whole says of itself. All of it comes from the form.

void WriteXMPMetadata(PDFRDriverBase& driver);
void WriteDocLanguage(PDFRDriverBase& driver); // for who reads the form aloud
void WriteDisplayDocTitle(PDFRDriverBase& driver); // viewers show the title in place of the file

// As a language tag: of "de_CH" and the like, that of the region which the form's texts are made
// for. Empty when the form doesn't say.
xqString GetFormLanguage(XFAAppModelImpl& appModel);
