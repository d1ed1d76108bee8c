#pragma once

#include "pellumo/api/handlers.h"

#include <string>

// A web browser that shows documents in its own windows. The program has none; tests switch it on.
//
// Such a document's file lies in the browser's file system, under its address. Headers and a body
// that are written to an address there are posted, and the answer goes to the handler of "FDF" data
// with the document whose address is the Referer.

namespace pellumo::net {

// Installs EWHPrivHFT; before plug-ins are loaded.
void switchOnBrowser();

// From now on the document, which was opened from a file and has no window yet, is at that address.
void moveIntoBrowser(PDDoc document, const std::string& address);
bool isShownByBrowser(PDDoc document); // false for null
std::string browserAddressOf(PDDoc document); // of one that is

// What the data handler answers; false without one.
bool deliverFromBrowser(ViewDoc document, std::string_view bytes, const std::string& requestURL,
    const std::string& responseURL);
// The browser has downloaded that file.
void noteDownload(const std::string& posixPath, const std::string& address);

void registerDataHandler(Atom name, const DataHandler* handler, void* clientData);

}
