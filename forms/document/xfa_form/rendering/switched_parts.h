#pragma once

#include <cstddef>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <vector>

// The parts of a form that its scripts show and hide, by name: with `part.presence = "visible"`,
// also through a variable, or a function that is given the part or its name. No script runs for
// that.
class XFASwitchedParts {
public:
    explicit XFASwitchedParts(std::vector<std::string> scripts);
    XFASwitchedParts(const XFASwitchedParts&) = delete;
    bool contains(std::string_view part) const;

private:
    struct Token {
        enum class Kind { name, string, sign } kind;
        std::string_view text; // of a string without its quotes
        bool startsLine;
        std::size_t partner = 0; // of a bracket
        bool is(char sign) const { return kind == Kind::sign && text.front() == sign; }
    };
    using Script = std::vector<Token>;
    struct Place {
        std::size_t script, token;
    };
    struct Function {
        std::size_t script, start, end; // with its parameters and its body
        std::string_view name; // empty for one that has none
        std::vector<std::string_view> parameters;
        bool holds(Place place) const
        {
            return script == place.script && start <= place.token && place.token <= end;
        }
    };
    static Script readTokens(std::string_view script);
    void findFunctions(std::size_t script);
    void noteSwitches(std::size_t script);
    void noteOwner(std::size_t script, std::size_t end);
    void noteNames(std::size_t script, std::size_t start, std::size_t end);
    void follow(Place place);
    void followArguments(const Function& function, std::size_t index);
    bool followVariable(std::string_view name, const Function& scope);

    std::vector<std::string> texts_;
    std::vector<Script> scripts_;
    std::vector<Function> functions_; // inner ones behind those around them
    std::unordered_map<std::string_view, std::vector<Place>> places_; // of each name
    std::set<std::string_view> names_;
    std::set<std::string_view> numbered_; // "part" where "part1" and "part2" are meant
    std::vector<Place> pending_; // names that may be those of variables
    std::set<std::tuple<std::size_t, std::size_t, std::string_view>> followed_;
};
