#pragma once

#include "forms/document/datafiles/fdf_files.h"

struct FDFExportParams;

// The fields of a form as FDF. What fails raises a host error.

struct FDFOptions {
    bool include = true; // else the listed fields are those that are left out
    bool includeEmpty = false;
    bool skipPasswords = false;
    bool checkRequired = false;
    bool canonicalFormat = false;
    bool omitFileName = false;
    Atom encoding = Atom::none;
    CAS::Path location; // where the data is going to lie
    const char* extraFieldName = nullptr; // of the button that submits
};

// The fields are the null object for all, or an array of names or of [name /key /key ...]. The data
// goes into the given document or a new one. The view may be null.
OwnedFDF BuildFDF(
    ViewDoc view, PDDoc document, CosObj fields, const FDFOptions& options, OwnedFDF into = {});

CosObj MakeAllFieldsKeyList(CosDoc document); // all fields with their values and flags

// Entries of the "Forms" table
CosDoc ExportFDF(PDDoc document, CosObj fields, bool include, bool includeEmpty, bool toFile,
    void* unused, Path location);
CosDoc ExportFDFForFieldList(PDDoc document, CosObj fields, bool include, bool includeEmpty,
    bool toFile, void* unused, Path location, const char* extraFieldName);
CosDoc ExportFDFWithParams(const FDFExportParams* params);
