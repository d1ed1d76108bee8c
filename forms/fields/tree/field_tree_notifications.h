#pragma once

#include "pellumo/api/types.h"

// The field trees follow what the host does to pages and their annotations.
void RegisterFieldTreeNotifications();

// While the value isn't 0, a field stays as it is when its widget leaves the page, and a document's
// fields when pages are deleted: who takes the widgets away puts others in their place.
void SetFieldLockProp(PDAnnot widget, std::uint16_t value);
void SetDocFieldLockProp(PDDoc document, std::uint16_t value);

// Makes the widgets of pages that came from elsewhere part of the document's form, and takes those
// that can't be from their pages. `collision` tells whether one met a field of its name.
void MergePageWidgets(PDDoc document, std::int32_t firstPage, std::int32_t lastPage,
    bool needAppearances, bool keepCalculations, bool* collision);

// Copies the scripts of the source whose names the document doesn't have yet.
void CopyDocumentScripts(PDDoc source, PDDoc document);
