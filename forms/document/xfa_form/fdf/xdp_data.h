#pragma once

#include "forms/xfa/dom/model/app_model.h"

// The data model would fetch what "href" names, and take options from instructions at the top.
// Whether anything was named.
bool DropReferences(xqDocumentImpl& document);
// The packets of an XDP, or the data of any other XML, from outside: nothing is read that they
// refer to. Null when there are none.
XFAAppModel LoadForeignData(xqDocumentImpl& document);

// The values of the first record, and the annotations of an XDP that has such a packet. An error of
// the engine when there is nothing of either; null where only annotations are wanted.
xqDocument ConvertXDPToXFDF(xqDocumentImpl& xdp, bool annotsOnly);
