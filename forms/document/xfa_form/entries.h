#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "pellumo/api/types.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class FieldAdaptor;

// What people have entered into a form of either kind.

XFAOwnValue ReadEntry(const FieldAdaptor& field); // as people know it, without a password

// Where they see and may change it; a group of buttons is one entry.
void VisitEntries(PDDoc document, const std::function<void(const FieldAdaptor&)>& visit);

// Nothing counts as 0, as in calculations, and amounts may be written in several ways.
bool IsSameFieldText(std::string_view one, std::string_view other, char decimalSign = 0);

enum class ReplacedBy { data, answer, scriptsAfterSending };

// The entries as they are before something else may come into their fields.
class EntriesBefore {
public:
    explicit EntriesBefore(PDDoc document); // once it is open

    void tellOfReplaced(ReplacedBy by) const; // unless the form is closed by now

private:
    struct Entry {
        std::u16string name; // full
        XFAOwnValue shown;
    };

    PDDoc document_;
    std::vector<Entry> entries_;
};
