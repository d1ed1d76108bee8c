#pragma once

#include "pellumo/api/types.h"

#include <string>

class AFLayoutInfoStore;
class CPDFieldTree;
class XFAFormModelImpl;
class XFALayout;

// What a driver has made of a form, as text for those who look for a fault in it. Each dump is
// added to the end of its file, below the header.

// Off, unless a test has switched it on. Then the files that are there already get the dumps.
bool& IsDiagnosticDumpEnabled();
// Where those files are: the folder of the plug-in's executable.
std::string GetDumpFolderText();
std::string GetDocumentPathText(PDDoc document); // for headers; empty before it is saved

void DumpLayout(const std::string& file, const XFALayout& layout, const std::string& header);
// With the result of CheckLayoutInfo.
struct LayoutInfoCheck {
    bool succeeds = true;
    bool hasHiddenNodes = false;
};
void DumpLayoutInfo(const std::string& file, const AFLayoutInfoStore& store,
    const LayoutInfoCheck& check, const std::string& header);
// Whether the records are those of the layout's nodes. What isn't shown may lack one.
LayoutInfoCheck CheckLayoutInfo(const XFALayout& layout, const AFLayoutInfoStore& store);

void DumpPdf(const std::string& file, PDDoc document, const std::string& header);

// These two say where the fields and the form disagree.
void DumpFields(const std::string& file, CPDFieldTree& tree, const std::string& header);
void DumpFormModel(const std::string& file, XFAFormModelImpl& model, CPDFieldTree& tree,
    const std::string& header);
