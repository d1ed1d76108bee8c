#pragma once

#include "pellumo/api/types.h"

class XFAAppModelImpl;

// Forms that share their data with an accounting package, and are distributed in a way of their
// own. Whatever is missing gives false, and each question includes the one before it.

// Whether the form has a connection to a schema whose file name starts with "qbxml".
bool IsQBXMLForm(XFAAppModelImpl& appModel);
bool IsQBXMLForm(PDDoc document);
bool IsAccountingFormDocument(PDDoc document); // as far as its security permits
bool IsAccountingFormView(ViewDoc view);
bool HasAccountingCompanyFile(ViewDoc view);

// For two slots of the table that the workflow manager gives to the host.
inline bool AccountingPackageQuery(PDDoc)
{
    return false;
}
inline void AccountingPackageHook() { }
