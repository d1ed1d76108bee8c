#pragma once

#include "forms/util/strings/form_string.h"

#include <map>

class CChkBxBasedField;
class CPDFieldTree;

// A field of check boxes or radio buttons goes through all its states whenever a widget comes or
// goes. While a batch lives, that waits for its end. Meanwhile no widget that stays may get another
// export value.
class ButtonStatesBatch {
public:
    ButtonStatesBatch();
    ~ButtonStatesBatch();
    ButtonStatesBatch(const ButtonStatesBatch&) = delete;
    ButtonStatesBatch& operator=(const ButtonStatesBatch&) = delete;

    // False without a batch; else the field is noted.
    static bool postpones(CChkBxBasedField& field);

private:
    static inline ButtonStatesBatch* outermost_ = nullptr;

    // By name, for they may be deleted.
    struct Waiting {
        CPDFieldTree* tree = nullptr;
        FormString name;
        bool hadChoice = false, hadDefault = false; // one of the widgets had it
    };
    std::map<const CChkBxBasedField*, Waiting> fields_;
};
