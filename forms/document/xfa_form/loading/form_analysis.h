#pragma once

#include "forms/engine/base/xq_string.h"
#include "pellumo/api/types.h"

class XFAAppModelImpl;

// What kind of form it is. Its configuration, its template and the document's catalog say so.
struct XFAFormAnalysis {
    // Its pages are laid out while it is filled in; else they are those of the file.
    bool needsDynamicRender = false;
    bool isInteractive = false; // scripts, calculations and tests run
    // The pages are drawn live, and fields of the document only mirror them. Else fields are all
    // that there is of them.
    bool usesZazoFormLayout = false;
    bool isInteractiveFormsProfile = false; // XFA 3.3 calls it the foreground subset
    bool isScriptModelNone = false;
    // The file has no pages of the form yet; they are to be written once.
    bool catalogNeedsRendering = false;
    // A program has printed or flattened the file, and left the form in it: the pages say what
    // others have filled in, and nobody can read that from a field or from the form's data.
    bool isPrinted = false;
    xqString version; // of PDF, as configured: "1.7"; may be empty
    long extensionLevel = -1; // none
};

// Without the document. The model has a template and a configuration at least.
XFAFormAnalysis AnalyzeXFAAppModel(XFAAppModelImpl& model);

bool IsPrintedXFAForm(PDDoc document); // also one that nobody has opened
