#pragma once

#include "forms/host/values/text.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

#include <set>
#include <string>
#include <string_view>
#include <vector>

class ReplacedEntries;
class piDocumentContext;

// Hides the passwords of an XFA form from all who write its data.
class HiddenPasswords {
public:
    explicit HiddenPasswords(const piDocumentContext& form);
    explicit HiddenPasswords(const XFANode& formModel); // may be null
    explicit HiddenPasswords(PDDoc document); // which may have no such form
    ~HiddenPasswords();
    HiddenPasswords(const HiddenPasswords&) = delete;

    bool areThere() const { return !hidden_.empty(); }

private:
    void hide(const XFANode& formModel);

    std::vector<XFANode> hidden_;
};

// The filled fields that have what is typed into a password field as a text.
std::vector<CAS::Text> ListTextsOfPasswords(const piDocumentContext& form, bool isSeenOnly = false);
// With those that only a script has made password fields: their template knows them as others.
std::vector<CAS::Text> ListMadePasswords(const piDocumentContext& form);

// Whether that was made of a password, and not typed by chance: short ones are parts of many texts.
bool RepeatsPassword(std::string_view text, std::string_view password);
// What else in the form and its data does, of these and of what its password fields have now.
std::vector<CAS::Text> ListPasswordCopies(
    const piDocumentContext& form, const ReplacedEntries& entries);

// For a copy that the viewer makes by itself, from one call to the next: the fields are in it
// without their values and their looks, and nothing on the screen changes.
void LeaveOutPasswordsOfFields(PDDoc document, bool areLeftOut);
