#pragma once

#include "forms/document/formdata/import/fdf_import.h"

// XFDF, XDP and XML data on its way into an open form. What fails raises a host error. Each answers
// whether the data was taken.

bool ImportXMLAsFDF(
    ViewDoc view, PDDoc document, const CAS::Path& path, const FDFImportOptions& options = {});

// Into an XFA form as it is, into any other as FDF.
bool ImportXMLDataIntoDoc(
    ViewDoc view, PDDoc document, const CAS::Path& path, const FDFImportOptions& options = {});

// Into the XFA form, and then what an XDP carries as FDF, such as its annotations.
bool ImportXDPDataIntoDoc(PDDoc document, const CAS::Path& path);
