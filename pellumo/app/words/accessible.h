#pragma once

#include "pellumo/app/words/words.h"
#include "pellumo/view/accessibility.h"

namespace pellumo {

// What a screen reader has to tell of the document: a line for each object, below what it is in.
void printAccessible(FormUser& user, Arguments arguments);

// The field that has the focus when this is made.
class CutOffWatch {
public:
    explicit CutOffWatch(const FormUser& user);

    // Tells who has left it since, or stored its text, that the page shows only a part of that. Who
    // sees the page knows.
    void tell() const;

private:
    // The field as it is known now; null when it is gone.
    const view::AccessibleItem* find() const;

    PDAnnot widget_; // null for a field that has none
    AccessibleObject object_ = nullptr;
    bool wasCutOff_ = false;
};

// By which people hear what takes their keys; may be empty.
std::string nameOfFocus(const FormUser& user);

// Whether it is a field where Return ends the text.
bool isFocusOfOneLine(const FormUser& user);

}
