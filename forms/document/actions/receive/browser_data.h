#pragma once

// The browser hands the form data that it receives for a document that it shows to the plug-in.
void RegisterFDFDataHandler();
