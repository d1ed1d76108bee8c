#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <string>

class piDocumentContext;

// A line for each text or choice whose look in the document says something else than it holds. Some
// programs leave old looks behind, and whoever draws a field can have it say what he likes. The
// copy of the document's file gets new looks, by which this is found out.
std::string DescribeOtherLooks(PDDoc document, PDDoc copy);
// The same for what others have signed, as a message for whoever opens the form or reads its data;
// empty for nearly all forms, which takes a moment. Some programs sign a form without drawing what
// was filled in, or draw it on one of its pages.
CAS::Text DescribeSignedLooks(PDDoc document);
// The format of an XFA field may say anything, too.
std::string DescribeXFAOtherNumbers(const piDocumentContext& form);
