#pragma once

#include "forms/document/datafiles/data_files.h"
#include "pellumo/api/types.h"

// Opening a file of form data opens the form that it belongs to, and fills it.

// Takes the place of the host's entry through which every file is opened.
void InstallOpenDocHook();
// Null when no form was opened; the person has been told what went wrong.
ViewDoc OpenDocWithParamsHook(Path path, FileSystem fileSystem, HostText title, void* openParams);

// Saves a new document, has the browser show it, and closes it.
void OpenDocumentInBrowser(PDDoc document);

// The view when the data was imported, else null.
ViewDoc ImportFDFFromFile(ViewDoc view, FileSystem fileSystem, Path path);

// Fills the form that XDP data carries or names. The view, which may be null, is the one that the
// data came to; it gives way to that of a form that is opened here. Data that has to wait for its
// form holds on to the file. The addresses may be empty. What fails raises a host error.
void OpenXDPData(ViewDoc& view, const DataFile& file, bool isFromBrowser, const CAS::Text& source,
    const CAS::Text& secondAddress);
