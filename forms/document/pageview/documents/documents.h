#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <vector>

bool IsPortfolio(PDDoc document);
// Raises errBadCollection for what is no collection.
bool CollectionSchemaHasField(CosObj collection, Atom key);
inline constexpr std::int32_t errBadCollection = 3;

// Whether its form has a field, or is an XFA form that makes its own pages.
bool DocumentHasFormFields(PDDoc document);
// The same with fields that stand on a page alone, for which all pages are looked through once.
bool HasFieldsAnywhere(PDDoc document);
bool AllSignaturesValid(PDDoc document); // also when there are none
bool MayModifyDocForms(PDDoc document); // as its security says

// The script that runs before the document is saved. It takes the place of the first one there is;
// nothing happens when that action is no script.
void SetDocWillSaveScript(PDDoc document, const CAS::Text& script);

bool HasUnsavedChanges(PDDoc document);

std::vector<PDDoc> ListShownDocuments();

// Finds the document of a file among those on screen, once; both stay null when it isn't there.
// With a document given, that one's view is found.
struct ViewOfDocFile {
    CAS::Path path;
    PDDoc document = nullptr;
    ViewDoc view = nullptr;
    bool searched = false;
};
void FindViewForDocFile(ViewOfDocFile& file);
