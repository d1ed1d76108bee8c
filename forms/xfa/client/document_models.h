#pragma once

class piDocumentContext;
class XFAAppModelImpl;

// The root of the form's models; null while none is loaded.
XFAAppModelImpl* GetDocumentAppModel(piDocumentContext& context);
