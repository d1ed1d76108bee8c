#pragma once

class piDocumentContext;
class XFAAppModelImpl;

// The root of the form's packets; null until they are read.
XFAAppModelImpl* GetContextAppModel(const piDocumentContext& context);
