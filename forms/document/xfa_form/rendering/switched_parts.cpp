/*
 * Reads scripts as tokens, without running them, and collects the names of the parts whose
 * presence they touch. The constructor does all the work: it splits every script, indexes names
 * and functions, finds each "presence" and notes what stands before it. Such names wait in
 * pending_, and follow traces them through assignments and call arguments, which may add further
 * names, until none is left. After that, contains only looks names up. Tokens, names and functions
 * are views into texts_, so those strings must neither move nor change while the object lives.
 */
#include "forms/document/xfa_form/rendering/switched_parts.h"

#include "pellumo/api/ascii.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace {

// Bytes from 0x80 up count as part of a name, so that letters of several UTF-8 bytes stay in one
// token.
bool isInName(char unit)
{
    return isASCIILetterOrDigit(unit) || unit == '_' || unit == '$' || (unit & 0x80) != 0;
}

// The last name of "a.part[0]".
std::string_view lastNameIn(std::string_view path)
{
    // Takes off what follows the name, a whole index at a time. For "a.part[0]" the cut is at 6,
    // which leaves "a.part"; the start then moves back from 6 to 2 and gives "part". A path
    // without a name gives an empty view.
    while (!path.empty() && !isInName(path.back())) {
        const std::size_t index = path.back() == ']' ? path.rfind('[') : path.npos;
        path = path.substr(0, index != path.npos ? index : path.size() - 1);
    }
    std::size_t start = path.size();
    while (start > 0 && isInName(path[start - 1]))
        --start;
    return path.substr(start);
}

}

XFASwitchedParts::XFASwitchedParts(std::vector<std::string> scripts)
    : texts_(std::move(scripts))
{
    for (const std::string& text : texts_) {
        scripts_.push_back(readTokens(text));
        const std::size_t script = scripts_.size() - 1;
        for (std::size_t at = 0; at < scripts_[script].size(); ++at)
            if (scripts_[script][at].kind == Token::Kind::name)
                places_[scripts_[script][at].text].push_back({script, at});
        findFunctions(script);
    }
    for (std::size_t script = 0; script < scripts_.size(); ++script)
        noteSwitches(script);
    // Begins only when all scripts are indexed, because a function may be called from a script
    // that comes later. The place is copied and removed first, as follow can add to pending_. The
    // record in followed_ makes the loop end.
    while (!pending_.empty()) {
        const Place place = pending_.back();
        pending_.pop_back();
        follow(place);
    }
}

bool XFASwitchedParts::contains(std::string_view part) const
{
    // Splits off digits at the end: for "c1" the end is 1, so "c" is looked up among the numbered
    // names. A name without such digits has to be in names_ itself.
    const std::size_t end = part.find_last_not_of("0123456789") + 1;
    return names_.contains(part) || (end < part.size() && numbered_.contains(part.substr(0, end)));
}

XFASwitchedParts::Script XFASwitchedParts::readTokens(std::string_view script)
{
    Script tokens;
    std::vector<std::size_t> open;
    bool startsLine = true;
    const auto add = [&](Token::Kind kind, std::string_view text) {
        // The mark for a new line goes to the first token after the break and is cleared with it.
        // followVariable relies on it to end statements that have no semicolon.
        tokens.push_back({kind, text, std::exchange(startsLine, false)});
    };
    for (std::size_t at = 0; at < script.size();) {
        const char unit = script[at];
        const std::string_view rest = script.substr(at);
        if (rest.starts_with("//") || rest.starts_with("/*")) {
            const std::string_view end = rest[1] == '/' ? "\n" : "*/";
            const std::size_t length = rest.find(end, 2);
            at = length == rest.npos ? script.size() : at + length + (rest[1] == '*' ? 2 : 0);
        } else if (unit == '"' || unit == '\'') {
            std::size_t length = 1;
            // A backslash takes the next character along, so an escaped quote doesn't end the
            // string. At the end of the script this may step one too far, which the limit below
            // corrects.
            while (length < rest.size() && rest[length] != unit && rest[length] != '\n')
                length += rest[length] == '\\' ? 2 : 1;
            length = std::min(length, rest.size());
            add(Token::Kind::string, rest.substr(1, length - 1));
            at += length + 1;
        } else if (isInName(unit)) {
            const auto end = std::ranges::find_if_not(rest, isInName);
            add(Token::Kind::name, rest.substr(0, static_cast<std::size_t>(end - rest.begin())));
            at += tokens.back().text.size();
        } else {
            startsLine |= unit == '\n' || unit == '\r';
            ++at;
            if (unit == ' ' || unit == '\t' || unit == '\n' || unit == '\r')
                continue;
            add(Token::Kind::sign, rest.substr(0, 1));
            const std::size_t place = tokens.size() - 1;
            // A sign is its own partner until a bracket finds its match. Names and strings keep 0.
            // Loops therefore go on from the larger of partner and position, plus one, which jumps
            // over a closed pair and still advances by one everywhere else.
            tokens.back().partner = place;
            if (unit == '(' || unit == '[' || unit == '{')
                open.push_back(place);
            else if ((unit == ')' || unit == ']' || unit == '}') && !open.empty()) {
                // A closing bracket is paired with the latest open one, whatever its shape. One
                // with nothing open remains its own partner.
                tokens[place].partner = open.back();
                tokens[open.back()].partner = place;
                open.pop_back();
            }
        }
    }
    return tokens;
}

// `function show(part) { }`, `show = function (part) { }`, and `func show(part) do endfunc`.
void XFASwitchedParts::findFunctions(std::size_t script)
{
    const Script& tokens = scripts_[script];
    for (std::size_t at = 0; at + 1 < tokens.size(); ++at) {
        const bool isFormCalc = tokens[at].text == "func";
        if (tokens[at].kind != Token::Kind::name || (!isFormCalc && tokens[at].text != "function"))
            continue;
        const bool isNamed = tokens[at + 1].kind == Token::Kind::name;
        const std::size_t start = at + (isNamed ? 2 : 1);
        if (start >= tokens.size() || !tokens[start].is('('))
            continue;
        // The range starts at the opening parenthesis, so that the parameters lie inside it. Its
        // end is the closing one at first, which bounds the search for parameters, and moves to
        // the end of the body afterwards.
        Function function{script, start, tokens[start].partner, {}, {}};
        // A function without a name of its own takes the one it is assigned to, two tokens back:
        // "show" in "show = function" or "show: function".
        if (isNamed)
            function.name = tokens[at + 1].text;
        else if (at > 1 && (tokens[at - 1].is('=') || tokens[at - 1].is(':')))
            function.name = tokens[at - 2].text;
        for (std::size_t i = start; i < function.end; ++i)
            if (tokens[i].kind == Token::Kind::name)
                function.parameters.push_back(tokens[i].text);
        if (isFormCalc)
            while (function.end + 1 < tokens.size() && tokens[function.end].text != "endfunc")
                ++function.end;
        else if (function.end + 1 < tokens.size() && tokens[function.end + 1].is('{'))
            function.end = tokens[function.end + 1].partner;
        // Functions are added in the order in which they begin, so an inner one comes after those
        // around it. The backward search in follow depends on that.
        functions_.push_back(std::move(function));
    }
}

// `part.presence`, `part["presence"]` and `part.setAttribute("visible", "presence")`.
void XFASwitchedParts::noteSwitches(std::size_t script)
{
    const Script& tokens = scripts_[script];
    for (std::size_t at = 2; at < tokens.size(); ++at) {
        if (tokens[at].text != "presence")
            continue;
        // The property is a name after a dot or a string after a bracket. Any mention counts,
        // whether the script sets the presence or reads it.
        const bool isString = tokens[at].kind == Token::Kind::string;
        if (tokens[at - 1].is(isString ? '[' : '.'))
            noteOwner(script, at - 1);
        // In "b.setAttribute('visible', 'presence')" the closing parenthesis leads back to the
        // opening one at token 3. Token 2 is the method, and the owner ends before the dot at 1,
        // which gives "b".
        const std::size_t call = isString && at + 1 < tokens.size() && tokens[at + 1].is(')')
            ? tokens[at + 1].partner
            : 0;
        if (call > 2 && tokens[call - 1].text == "setAttribute")
            noteOwner(script, call - 2);
    }
}

// What has the property that stands there: `part`, `parts[i]`, `xfa.resolveNode("a.part")`.
void XFASwitchedParts::noteOwner(std::size_t script, std::size_t end)
{
    const Script& tokens = scripts_[script];
    // Walks backwards over indexes and calls, and notes what is in their brackets, since the index
    // or argument may name the part. After a call it goes on with the object before the method; a
    // call without one ends the walk.
    while (end > 0 && (tokens[end - 1].is(')') || tokens[end - 1].is(']'))) {
        const bool isCall = tokens[end - 1].is(')');
        // A closing bracket without a match is its own partner, which makes the range for
        // noteNames empty and moves the end back by one.
        const std::size_t opening = std::min(tokens[end - 1].partner, end - 1);
        noteNames(script, opening + 1, end - 1);
        end = opening;
        if (isCall) {
            if (end < 2 || !tokens[end - 2].is('.'))
                return;
            end -= 2;
        }
    }
    if (end > 0 && tokens[end - 1].kind == Token::Kind::name)
        pending_.push_back({script, end - 1});
}

// The parts that an expression names, not those whose values or neighbours it takes.
void XFASwitchedParts::noteNames(std::size_t script, std::size_t start, std::size_t end)
{
    const Script& tokens = scripts_[script];
    for (std::size_t at = start; at < end; ++at) {
        std::size_t next = at + 1;
        if (tokens[at].kind == Token::Kind::string) {
            const std::string_view text = tokens[at].text;
            // For "'f.c' + i" the name "c" is kept as a numbered one. In "'f.' + name" the string
            // ends in a dot, so it is treated as an ordinary path.
            const bool isNumbered
                = next < end && tokens[next].is('+') && !text.empty() && isInName(text.back());
            (isNumbered ? numbered_ : names_).insert(lastNameIn(text));
        } else if (tokens[at].kind == Token::Kind::name) {
            while (next < end && tokens[next].is('['))
                next = std::max(tokens[next].partner, next) + 1;
            // A name followed by a dot or a parenthesis is a container or a function, so only the
            // last name of a path is taken. Indexes in between are skipped for this test, but the
            // loop still visits the names inside them.
            if (next >= end || (!tokens[next].is('.') && !tokens[next].is('(')))
                pending_.push_back({script, at});
        }
    }
}

// A variable or parameter stands for what it was given.
void XFASwitchedParts::follow(Place place)
{
    const std::string_view name = scripts_[place.script][place.token].text;
    // The name itself is kept even if it proves to be a variable, as it may just as well be that
    // of a part.
    names_.insert(name);
    const Function whole{place.script, 0, scripts_[place.script].size(), {}, {}};
    // The last function that holds the place is the innermost. Outside of all functions, the whole
    // script serves as the scope.
    const auto found = std::find_if(functions_.rbegin(), functions_.rend(),
        [&](const Function& function) { return function.holds(place); });
    const Function& scope = found != functions_.rend() ? *found : whole;
    // One visit for each name and scope is enough, and it keeps assignments such as "p = q; q = p"
    // from going round forever.
    if (!followed_.emplace(place.script, scope.start, name).second)
        return;
    const auto parameter = std::ranges::find(scope.parameters, name);
    if (parameter != scope.parameters.end())
        followArguments(scope, static_cast<std::size_t>(parameter - scope.parameters.begin()));
    else if (!followVariable(name, scope))
        followVariable(name, whole);
}

void XFASwitchedParts::followArguments(const Function& function, std::size_t index)
{
    for (const auto [script, at] : places_[function.name]) {
        const Script& tokens = scripts_[script];
        // Skips mentions that are no calls, and the definition itself, whose parenthesis is where
        // the function starts.
        if (at + 1 >= tokens.size() || !tokens[at + 1].is('(')
            || (script == function.script && at + 1 == function.start))
            continue;
        const std::size_t end = tokens[at + 1].partner;
        std::size_t start = at + 2, passed = 0;
        // Brackets inside an argument are jumped over, so their commas don't count. In
        // "show(parts[i], true)" argument 0 is "parts[i]". The closing parenthesis ends the last
        // argument as a comma does.
        for (std::size_t i = start; i <= end; i = std::max(tokens[i].partner, i) + 1)
            if (i == end || tokens[i].is(',')) {
                if (passed++ == index)
                    noteNames(script, start, i);
                start = i + 1;
            }
    }
}

// False where it isn't declared there.
bool XFASwitchedParts::followVariable(std::string_view name, const Function& scope)
{
    const Script& tokens = scripts_[scope.script];
    std::vector<std::size_t> given;
    bool isDeclared = false;
    for (const Place place : places_[name]) {
        const std::size_t at = place.token;
        if (!scope.holds(place) || at == 0 || at + 2 >= tokens.size())
            continue;
        isDeclared
            |= tokens[at - 1].text == "var" || (tokens[at - 1].is(',') && tokens[at + 1].is('='));
        // All assignments in the scope are collected, in whatever branch they are, as no condition
        // is evaluated. A second equals sign means a comparison.
        if (tokens[at + 1].is('=') && !tokens[at + 2].is('='))
            given.push_back(at + 2);
    }
    if (!isDeclared)
        return false;
    for (const std::size_t start : given) {
        std::size_t end = start;
        // A value ends at a semicolon, a comma or the first token of a new line, unless that is
        // its own first token. Commas in brackets are passed over, so "[a, 'f.b']" stays one
        // value.
        while (end < tokens.size() && !tokens[end].is(';') && !tokens[end].is(',')
            && (end == start || !tokens[end].startsLine))
            end = std::max(tokens[end].partner, end) + 1;
        noteNames(scope.script, start, std::min(end, tokens.size()));
    }
    return true;
}
