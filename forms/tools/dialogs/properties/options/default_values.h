#pragma once

#include <optional>

class CPDField;

// Who changes default values may have a filled form in front of him, whose answers must stay. One
// object serves one change, over all its fields.
class DefaultTakers {
public:
    // Whether the field's value follows its default, to be asked before that changes. It does where
    // nobody can have answered: the value is the one that a tab has given with the last default,
    // the field is new, or it is empty or shows its default in a form without answers.
    bool follows(CPDField& field);
    // The same without the last case, for who works on the items of a list: to do that is to select
    // them, which makes them the default.
    static bool hasFollowed(CPDField& field);

    // The field is new, or its new default is its value now.
    static void given(CPDField& field);

private:
    std::optional<bool> isFilled_; // the form
};
