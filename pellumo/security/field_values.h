#pragma once

#include "pellumo/api/types.h"

#include <map>
#include <string>

namespace pellumo::security {

// What the fields of a document, and the texts of an XFA form, said when this was made. While it is
// being signed, its scripts may change that, and nobody would look at it again before his signature
// covers it.
class FieldValues {
public:
    explicit FieldValues(PDDoc document);

    // A line for each field that says something else by now, or is shown or hidden by now.
    std::string describeChanges() const;
    bool putBack() const; // false when all was so already

private:
    struct Field {
        CosObj dictionary = nullptr, value = nullptr;
        std::string text;
        bool isShown = false;
        const char* secret = nullptr; // what it has in place of a text that can be told
        bool isFixed = false; // no field, but a text of an XFA form
    };
    using Fields = std::map<std::string, Field>;
    static Fields read(PDDoc document);

    PDDoc document_;
    Fields fields_;
};

}
