#pragma once

class PDFRDriverBase;
class XFANodeImpl;

// Keeps the pictures and media that a form names by reference: in the catalog's tree `XFAImages`,
// where viewers of live forms look for them, or inside the form for files that are older than that.
void StoreFormImages(PDFRDriverBase& driver, XFANodeImpl& design);
