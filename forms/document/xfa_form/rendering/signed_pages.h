#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <set>
#include <string>
#include <vector>

class piDocumentContext;

// What the person knows of the pages of an open form that stay as somebody has signed them.
struct XFAKnownPages {
    std::set<std::string> fieldsUnlikePages, signaturesOutOfSight; // by their names
    struct Text {
        XFANode node;
        xqString text;
    };
    std::vector<Text> texts; // as the form had them when it got these pages
    bool areOldTextsTold = false;
};

// Pages that were written when a form was opened stay as they are once somebody has signed them.
// These are the names of the fields that its form shows or hides in contrast to them.
std::set<std::string> FindXFAFieldsUnlikePages(piDocumentContext& form);

// What somebody has signed stays in the file, also where the form has hidden or removed the field
// of the signature. These are the names of such fields.
std::set<std::string> FindXFASignaturesOutOfSight(piDocumentContext& form);

// Each tells the person of those that are new since the last time.
void TellOfXFAFieldsUnlikePages(piDocumentContext& form);
void TellOfXFASignaturesOutOfSight(piDocumentContext& form);

// From now on the pages stay as they are. Texts that the form changes later are told: its draws,
// which may show what fields say, and captions.
enum class XFAPageSource : bool { written, file };
void KeepXFATextsOfPages(piDocumentContext& form, XFAPageSource source);
// Once the form is in a window: which texts its fields had left behind when the file was saved.
void TellOfOldXFATexts(piDocumentContext& form);
// For pages that nobody has signed: whether a text there shows what other objects said before.
bool HasOldXFATexts(piDocumentContext& form);
void TellOfXFATextsUnlikePages(piDocumentContext& form); // of each once
// For a form that is about to be printed with such pages: which of their texts show what fields
// say.
void TellOfXFATextsOnPaper(piDocumentContext& form);
