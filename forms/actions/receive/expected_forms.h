#pragma once

#include "forms/formdata/files/data_files.h"

#include <string>

// Data that waits until its form opens in the browser.

// The document is null while it has not opened. With a permanent identifier, of 16 bytes, a
// document of the same file name is known by that. File and source, the address that the data came
// from, may be missing.
void AddExpectedForm(PDDoc document, std::string address, DataFile file, std::string id = {},
    const CAS::Text& source = {});

void ForgetAllExpectedForms();
