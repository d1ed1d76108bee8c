#pragma once

#include "pellumo/api/types.h"

#include <string>

class piDocumentContext;

// A line for each text or choice whose look in the document says something else than it holds. Some
// programs leave old looks behind, and whoever draws a field can have it say what he likes. The
// copy of the document's file gets new looks, by which this is found out.
enum class LooksToCompare : bool { all, kept };
std::string DescribeOtherLooks(
    PDDoc document, PDDoc copy, LooksToCompare which = LooksToCompare::all);
// Whether a signed form may have any that it keeps, as its signers have seen them. Quick, as each
// signed form is asked.
bool MayKeepOtherLooks(PDDoc document);
// The format of an XFA field may say anything, too.
std::string DescribeXFAOtherNumbers(const piDocumentContext& form);
