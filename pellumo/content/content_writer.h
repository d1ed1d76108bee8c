#pragma once

#include "pellumo/api/types.h"

#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// Writing elements one after the other, each in its own graphics state.

namespace pellumo::content {

// An operator that changes the graphics state, behind all those that led there from the start of
// the page. An element that was read keeps its place in this chain, and so can be moved, or lose
// its neighbours, and still look the same.
struct StateOperator {
    const StateOperator* before = nullptr; // null at the start
    std::int32_t depth = 1; // how many there are up to this one
    bool saves = false; // it is a q
    std::string text;
};
using StateOperators = std::deque<StateOperator>; // of one stream

// Collects what the elements of a content refer to by name.
class Resources {
public:
    // Starts with what `existing` holds, copied into the document; it may be null.
    Resources(CosDoc document, CosObj existing);

    // The name under which a category, such as XObject, holds the object. Objects of other
    // documents are copied.
    const std::string& add(Atom category, CosObj object);
    // The same for an object that is made when nothing has been added under this key before.
    template <class Make> const std::string& add(Atom category, const std::string& key, Make make)
    {
        CosObj& object = made_[key];
        if (!object)
            object = make(document_);
        return add(category, object);
    }
    // Takes out what was there at the start and is no longer named.
    void keepOnlyUsed(std::string_view operators);

    CosObj dictionary() const { return dictionary_; }
    CosObj existing() const { return existing_; }
    CosDoc document() const { return document_; }

private:
    struct Category {
        CosObj names = nullptr;
        std::unordered_map<CosObj, std::string> nameOf;
        int next = 0;
    };
    Category& open(Atom category);

    CosDoc document_;
    CosObj dictionary_;
    CosObj existing_; // null when there was none
    std::map<Atom, Category> categories_;
    std::map<std::string, CosObj> made_;
};

class ContentWriter {
public:
    explicit ContentWriter(Resources& resources)
        : resources{resources}
    {
    }

    Resources& resources;
    std::string operators;

    // Brings the graphics state there; null is the one that the page starts with. Its operators
    // were read with these resources.
    void enter(const StateOperator* state, CosObj from = nullptr);
    // Operators that were read with these resources, by the names that their content has here.
    void append(std::string_view read, CosObj from);
    // Leaves what doesn't lead there, and no more.
    void approach(const StateOperator* state);
    // What is appended next changes the state to `state`, which must follow the present one.
    void passTo(const StateOperator* state);

    std::size_t savedStates() const { return saved_.size(); }
    void restoreTo(std::size_t savedStates);

private:
    void save();
    void restore();

    const StateOperator* current_ = nullptr;
    std::vector<const StateOperator*> saved_;
};

// An operand list with a blank behind each number.
std::string writeNumbers(std::initializer_list<double> values);
// With its slash.
void appendName(std::string& operators, Atom name);

}
