#pragma once

#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

#include <optional>
#include <vector>

class piDocumentContext;

// Hides the passwords of an XFA form from all who write its data.
class HiddenPasswords {
public:
    explicit HiddenPasswords(const piDocumentContext& form);
    ~HiddenPasswords();
    HiddenPasswords(const HiddenPasswords&) = delete;

    bool areThere() const { return !hidden_.empty(); }

private:
    std::vector<XFANode> hidden_;
};

// While it stands, what is written of the document has no password, and its fields keep theirs: for
// copies that nobody notices, as a save by the person himself empties the fields.
class PasswordsLeftOut {
public:
    explicit PasswordsLeftOut(PDDoc document);
    ~PasswordsLeftOut();
    PasswordsLeftOut(const PasswordsLeftOut&) = delete;

    static bool areThere(PDDoc document);

private:
    PDDoc document_;
    std::optional<HiddenPasswords> ofForm_;
};

// The same for the fields alone, from one call to the next.
void LeaveOutPasswordsOfFields(PDDoc document, bool areLeftOut);
