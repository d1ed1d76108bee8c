#pragma once

#include <cstdint>
#include <optional>

class piDocumentContext;

// Keeps scripts and people from changing those packets of a form that the document's security
// protects.
class XFAFormPermissions {
public:
    explicit XFAFormPermissions(piDocumentContext& form)
        : form_(form)
    {
    }

    // Asks the host again, and locks or unlocks packets.
    void refresh();
    // What the plug-in's own handler refuses counts as permitted: it has no say while this asks.
    bool permits(std::int32_t object, std::int32_t operation);
    bool isAsking = false;

    // Until the document is signed: what a signature allows is not known before.
    bool isRefreshDeferred = false;

    // As the document was opened; found when it is first asked for.
    std::optional<bool> isSignedByOthers;

private:
    piDocumentContext& form_;
};
