#pragma once

#include "forms/engine/xml/element.h"

// An empty element with "xfa:href" gets what that file holds, marked as not to be saved: as XML, as
// text or in Base64, by its content type. The source is the file that the data came from; unless
// that is a local one, no local file is read. What can't be had leaves the element empty.
void LoadExternalContent(xqElementImpl& element, const xqString& source);
