#pragma once

class PDFRDriverBase;

// The form itself, which goes into the file beside its pages. Viewers that know XFA show it live.
// False when none was written.
bool EmbedXFA(PDFRDriverBase& driver);
