#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

class CPDField;

// Entries 33 to 37, 42, 55 and 56 of the XFA table: what a signature field of a document's form
// locks. All are false for a field that the form doesn't have, and once the person has been told of
// an error.

// For the transform method "FieldMDP" alone.
bool XFAHasFieldMDPLock(PDDoc document, CPDField* field, HostText method);
bool XFAAddFieldMDPReference(PDDoc document, CPDField* field, CosObj signature);
bool XFAUpdateFieldMDPNodes(PDDoc document, CPDField* field);
// The changes are those of piFieldMDP. With `update`, what is due then is calculated.
bool XFAApplyFieldMDPAccess(PDDoc document, CPDField* field, std::uint32_t changes, bool update);

// Canonical XML, for digests. The caller frees the buffer.
bool XFAGetFieldMDPReport(PDDoc document, CPDField* field, void** outReport, std::int32_t* length);
bool XFAGetFieldMDPAnalysisLog(
    PDDoc document, CPDField* field, void** outReport, std::int32_t* length);

// These compare two versions of a document: the locks, and what they lock.
bool XFAFieldMDPManifestsEqual(
    PDDoc first, CPDField* firstField, PDDoc second, CPDField* secondField);
bool XFAFieldMDPLockedNodesEqual(
    PDDoc first, CPDField* firstField, PDDoc second, CPDField* secondField);
