#pragma once

#include "pellumo/api/types.h"

#include <string>

class piDocumentContext;

// A line for each text or choice whose look in the document says something else than it holds. Some
// programs leave old looks behind, and whoever draws a field can have it say what he likes. The
// copy of the document's file gets new looks, by which this is found out.
std::string DescribeOtherLooks(PDDoc document, PDDoc copy);
// The format of an XFA field may say anything, too.
std::string DescribeXFAOtherNumbers(const piDocumentContext& form);
