#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <string>
#include <vector>

class XFAFormModelImpl;

// What people read in a signed form as long as none of its scripts has run. One that waits for its
// day may leave all values as they were signed, and still have them say something else.
class XFASignedLooks {
public:
    XFASignedLooks() = default;
    // Letters count where the pages are drawn live; others stay as they were signed.
    XFASignedLooks(XFAFormModelImpl& form, bool isLive);

    // Choices with other words for the same item: "100 EUR, now 999 EUR". Each is given once.
    std::vector<XFAOwnValue> takeReworded();
    // Texts that are as pale as their ground now, or too small for anybody to read. Of what people
    // have typed, the host tells.
    std::vector<XFAOwnValue> takeFaded();

private:
    struct Choice {
        XFANode field;
        xqString value;
        std::string words;
    };
    struct Letters {
        XFANode node;
        bool areOfCaption;
    };
    std::vector<Choice> choices_;
    std::vector<Letters> letters_; // that can be read
};
