/*
 * Judges from the words in a document's scripts and Hide actions what these may do to which
 * fields; nothing is parsed or run. The constructor walks the objects under the catalog, cuts
 * scripts into parts at named functions and gathers them in all_. Only when that is complete does
 * it sort them by effect into acting_, along with the parts that call an acting part's functions.
 * Questions about a field then search one effect's parts for its name or its groups' names.
 * owners_ serves the walk alone, handing a field's name to its actions.
 */
#include "pellumo/security/script_effects.h"

#include "pellumo/api/ascii.h"
#include "pellumo/core/atoms.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/xfa_design.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <string_view>
#include <unordered_set>
#include <utility>

namespace pellumo::security {

using namespace model;

namespace {

// Each object below the catalog, once.
template <class Visit> void visitAll(CosObj catalog, Visit visit)
{
    // Only indirect objects can be reached twice or lead back to themselves, as /Parent and /Kids
    // do. Without this set the walk wouldn't end on a page tree.
    std::unordered_set<CosObj> seen;
    std::vector<CosObj> waiting{catalog};
    while (!waiting.empty()) {
        const CosObj object = waiting.back();
        waiting.pop_back();
        if (cos::isIndirect(object) && !seen.insert(object).second)
            continue;
        // Comes before the children are pushed, so that an owner which addActionsOf records for an
        // action is there when the walk goes on to it.
        visit(object);
        for (std::int32_t i = 0; i < lengthOf(object); ++i)
            waiting.push_back(itemOf(object, i));
        visitEntries(object, [&](Atom, CosObj value) { waiting.push_back(value); });
    }
}

bool isOfWord(char character)
{
    return isASCIILetterOrDigit(character) || character == '_' || character == '$';
}

// Finds the word where no letter, digit, _ or $ touches it, so "total" isn't found in "subtotal".
// Gives npos if there is none.
std::size_t findWord(std::string_view text, std::string_view word, std::size_t start = 0)
{
    std::size_t found = text.find(word, start);
    const auto isWhole = [&] {
        const std::size_t end = found + word.size();
        return (found == 0 || !isOfWord(text[found - 1]))
            && (end == text.size() || !isOfWord(text[end]));
    };
    while (found != text.npos && !isWhole())
        found = text.find(word, found + 1);
    return found;
}

bool hasWord(std::string_view text, std::string_view word)
{
    return findWord(text, word) != text.npos;
}

std::string_view wordAt(std::string_view text, std::size_t start)
{
    text.remove_prefix(std::min(start, text.size()));
    return text.substr(
        0, static_cast<std::size_t>(std::ranges::find_if_not(text, isOfWord) - text.begin()));
}

// Skips blanks back from end: at the first = of "fade = name =>" it gives "fade". end must be
// above 0, or end - 1 wraps round. Where only blanks come before, npos + 1 is 0 and the word is
// empty.
std::string_view wordBefore(std::string_view text, std::size_t end)
{
    end = text.find_last_not_of(" \t", end - 1) + 1;
    std::size_t start = end;
    while (start > 0 && isOfWord(text[start - 1]))
        --start;
    return text.substr(start, end - start);
}

constexpr std::string_view functionWord = "function ";

// A part begins with its function, or it holds some that have got their names otherwise.
std::vector<std::string> namesOfFunctions(std::string_view part)
{
    if (part.starts_with(functionWord))
        return {std::string{wordAt(part, functionWord.size())}};
    // Goes back from each sign to the nearest = or : and takes the word before that, so "const
    // fade = name => ..." gives "fade". For a sign at position 0, found - 1 wraps to npos, hence
    // the test of found > 0.
    std::vector<std::string> names;
    for (const std::string_view sign : {"function", "=>"})
        for (std::size_t found = part.find(sign); found != part.npos;
             found = part.find(sign, found + 1))
            if (const std::size_t end = part.find_last_of("=:", found - 1);
                found > 0 && end != part.npos && end > 0)
                names.emplace_back(wordBefore(part, end));
    std::erase(names, "");
    return names;
}

bool hides(const std::string& part)
{
    return hasWord(part, "display") || hasWord(part, "hidden") || hasWord(part, "presence");
}

bool setsActions(const std::string& part)
{
    return hasWord(part, "setAction") || hasWord(part, "calcOrderIndex");
}

bool setsCaption(const std::string& part)
{
    return hasWord(part, "buttonSetCaption") || hasWord(part, "buttonSetIcon");
}

bool moves(const std::string& part)
{
    return hasWord(part, "rect");
}

bool describes(const std::string& part)
{
    return hasWord(part, "userName");
}

bool setsChoices(const std::string& part)
{
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"setItems", "insertItemAt", "deleteItemAt",
            "clearItems", "exportValues", "addItem", "deleteItem"},
        [&](std::string_view word) { return hasWord(part, word); });
}

bool formats(const std::string& part)
{
    return hasWord(part, "picture") || hasWord(part, "locale");
}

bool colours(const std::string& part)
{
    return hasWord(part, "textColor");
}

bool restyles(const std::string& part)
{
    constexpr const char* words[] = {"border", "borderColor", "borderWidth", "color", "edge",
        "fill", "fillColor", "font", "fontColor", "loadXML", "margin", "maxH", "maxW", "minH",
        "minW", "para", "setAttribute", "setElement", "ui"};
    constexpr std::string_view sizes[] = {"h", "w", "x", "y"}; // "application/x-javascript" is none
    return std::ranges::any_of(words, [&](const char* word) { return hasWord(part, word); })
        || std::ranges::any_of(sizes, [&](std::string_view word) {
               // One letter is too common a name to count by itself, so it must be a member:
               // "field.w = 20" counts, "var w = 20" doesn't.
               std::size_t found = findWord(part, word);
               while (found != part.npos && (found == 0 || part[found - 1] != '.'))
                   found = findWord(part, word, found + 1);
               return found != part.npos;
           });
}

void visitXFAScripts(std::string_view design, const std::function<void(std::string_view)>& visit)
{
    constexpr std::string_view tag = "<script", end = "</script>";
    for (std::size_t start = design.find(tag); start != design.npos;
         start = design.find(tag, start + 1))
        visit(design.substr(start, design.find(end, start) - start));
}

// Lets people fill in what they could not.
bool unlocks(std::string_view part)
{
    // Each "readonly" counts unless the word after its blanks and equal signs is "true". So
    // readonly = event.value == "Off" counts, because the word there is "event".
    constexpr std::string_view word = "readonly";
    for (std::size_t found = findWord(part, word); found != part.npos;
         found = findWord(part, word, found + 1)) {
        const std::size_t value = part.find_first_not_of(" \t=", found + word.size());
        if (value == part.npos || wordAt(part, value) != "true")
            return true;
    }
    return false;
}

// Not only that of the field that it belongs to.
bool setsValue(const std::string& part)
{
    if (unlocks(part))
        return true;
    // An assignment is ".value", then blanks, perhaps one arithmetic sign, and a single =. In
    // ".value += 2" the plus is stepped over and it counts; ".value == 2" only compares;
    // "event.value = 1" sets the script's own field and is passed over.
    constexpr std::string_view word = ".value", own = "event", blanks = " \t\r\n";
    for (std::size_t found = part.find(word); found != part.npos;
         found = part.find(word, found + 1)) {
        std::size_t sign = part.find_first_not_of(blanks, found + word.size());
        if (sign != part.npos
            && std::string_view{"+-*/"}.find(part[sign]) != std::string_view::npos)
            ++sign;
        if (sign < part.size() && part[sign] == '=' && part.substr(sign, 2) != "=="
            && !std::string_view{part}.substr(0, found).ends_with(own))
            return true;
    }
    return false;
}

// Whether a script of an XFA form takes itself for more than to read its value.
bool usesItself(std::string_view text)
{
    for (const std::string_view self : {"this", "$"})
        for (std::size_t found = findWord(text, self); found != text.npos;
             found = findWord(text, self, found + 1)) {
            const std::size_t end = found + self.size();
            const std::string_view member
                = text.substr(end).starts_with('.') ? wordAt(text, end + 1) : "";
            if (member != "rawValue" && member != "formattedValue" && member != "selectedIndex"
                && member != "isNull")
                return true;
        }
    return false;
}

// Scripts say "row" + i for "row1".
std::string withoutNumber(std::string_view step)
{
    step = step.substr(0, step.find('['));
    return std::string{step.substr(0, step.find_last_not_of("0123456789") + 1)};
}

// Not where it is only a piece of another name.
bool hasName(std::string_view text, std::string_view name)
{
    // Digits after the name are skipped, so "row" is found in "row7" but not in "rows" or "arrow".
    // A name ending in a quote or a dot may have anything after it. The name mustn't be empty,
    // because of back().
    for (std::size_t found = text.find(name); found != text.npos;
         found = text.find(name, found + 1)) {
        const std::size_t end = text.find_first_not_of("0123456789", found + name.size());
        if ((found == 0 || !isOfWord(text[found - 1]))
            && (!isOfWord(name.back()) || end == text.npos || !isOfWord(text[end])))
            return true;
    }
    return false;
}

}

// Those that do it, and those that call their functions.
ScriptEffects::Parts ScriptEffects::findActing(Parts parts, const PartTest& acts)
{
    // Works in rounds. The first takes the parts that pass the test; each later one takes those
    // that mention a function from the round before. If "function fade(name)" hides a field, the
    // first round takes it and notes "fade"; the second takes the call fade("total"), which
    // defines no function, so the loop ends.
    Parts acting;
    std::vector<std::string> functions;
    do {
        // True keeps a part for a later round, so the acting ones end up from found on. acting is
        // empty only in the first round: if that finds nothing, there are no names and no second
        // round.
        const auto found = std::stable_partition(parts.begin(), parts.end(), [&](const Part& part) {
            return !(acting.empty() && acts(part))
                && std::ranges::none_of(
                    functions, [&](const std::string& name) { return hasWord(part.text, name); });
        });
        functions.clear();
        for (Part& part : std::span{found, parts.end()}) {
            std::ranges::move(namesOfFunctions(part.text), std::back_inserter(functions));
            acting.push_back(std::move(part));
        }
        parts.erase(found, parts.end());
    } while (!functions.empty());
    return acting;
}

ScriptEffects::ScriptEffects(CosObj catalog)
{
    visitAll(catalog, [&](CosObj object) { addActionsOf(object); });
    addXFAScripts(xfaFormOf(catalog));
    // Each effect needs its pair here, as may() and fieldsFilling() use at(), which throws on a
    // missing key. findActing gets a copy of all_, so one part can count for several effects.
    for (const auto& [effect, acts] :
        std::initializer_list<std::pair<Effect, bool (*)(const std::string&)>>{
            {Effect::hides, hides},
            {Effect::fillsIn, setsValue},
            {Effect::givesActions, setsActions},
            {Effect::givesCaption, setsCaption},
            {Effect::moves, moves},
            {Effect::describes, describes},
            {Effect::colours, colours},
            {Effect::restyles, restyles},
            {Effect::givesChoices, setsChoices},
            {Effect::formats, formats},
        })
        acting_.emplace(
            effect, findActing(all_, [acts = acts](const Part& part) { return acts(part.text); }));
}

void ScriptEffects::addActionsOf(CosObj object)
{
    const auto known = owners_.find(object);
    const std::string owner = known == owners_.end() ? "" : known->second;
    // An action that belongs to a field hands its owner on to what /Next holds, one action or an
    // array. Those do the same when the walk reaches them, so a whole chain gets the owner.
    if (!owner.empty()) {
        const CosObj next = entryOf(object, "Next"_atom);
        owners_.emplace(next, owner);
        for (std::int32_t i = 0; i < lengthOf(next); ++i)
            owners_.emplace(itemOf(next, i), owner);
    }
    const Atom kind = nameOf(entryOf(object, "S"_atom));
    if (kind == internAtom("Hide")) {
        const CosObj target = entryOf(object, "T"_atom);
        // A Hide action has no script, so text is made up that hides() and hasName() can read. The
        // closing quote matters: namingField looks for it after a group's name, as in "costs" for
        // the field costs.total.
        const auto add = [&](CosObj field) {
            all_.push_back(
                {"hidden \"" + (isDictionary(field) ? fullNameOf(field) : toText(field)) + '"',
                    {}});
        };
        add(target);
        for (std::int32_t i = 0; i < lengthOf(target); ++i)
            add(itemOf(target, i));
    } else if (kind == internAtom("JavaScript")) {
        addScript(toText(entryOf(object, internAtom("JS"))), owner);
    }
    const CosObj used = entryOf(object, "A"_atom), triggered = entryOf(object, "AA"_atom);
    if (isNull(used) && isNull(triggered))
        return;
    const std::string name = fullNameOf(object);
    // A script that speaks of event.target doesn't name the field, so it is added with the field's
    // quoted name on a line below. This is besides the parts that addScript makes when the walk
    // reaches the action.
    const auto addOwn = [&](CosObj action) {
        owners_.emplace(action, name);
        if (std::string script = toText(entryOf(action, internAtom("JS")));
            hasWord(script, "target")) // which is the field
            all_.push_back({std::move(script) + "\n\"" + name + '"', name});
    };
    addOwn(used);
    visitEntries(triggered, [&](Atom, CosObj action) { addOwn(action); });
}

void ScriptEffects::addScript(std::string_view script, const std::string& owner)
{
    // Cuts before each named function: "var a; function f() { } f()" gives "var a; " and "function
    // f() { } f()". What follows a function stays with it. "function (x)" has no name after the
    // blank and makes no cut.
    std::size_t start = 0;
    for (std::size_t next = script.find(functionWord); next != script.npos;
         next = script.find(functionWord, next + 1))
        if (!wordAt(script, next + functionWord.size()).empty()) {
            all_.push_back({std::string{script.substr(start, next - start)}, owner});
            start = next;
        }
    all_.push_back({std::string{script.substr(start)}, owner});
}

void ScriptEffects::addXFAScripts(std::string_view design)
{
    visitXFAScripts(design, [this](std::string_view script) { addScript(script); });
}

bool mayChangeLooks(std::string_view form)
{
    bool isAny = false;
    visitXFAScripts(form, [&](std::string_view script) {
        const std::string part{script};
        isAny = isAny || formats(part) || restyles(part);
    });
    return isAny;
}

// Whoever hides a group hides what is in it. All of an XFA form is in its first one.
ScriptEffects::PartTest ScriptEffects::namingField(const std::string& fieldName)
{
    const bool isOfXFAForm = fieldName.find('[') != fieldName.npos;
    const std::size_t last = fieldName.rfind('.') + 1;
    std::vector<std::string> wanted{withoutNumber(fieldName.substr(last))};
    if (wanted.front().empty()) // "row.7"
        wanted.front() = fieldName.substr(0, last);
    // Goes up the groups from the inside. For a.b.total these are a.b and a, each wanted with a
    // closing quote, so that "a.c" doesn't pass for group a. In an XFA form the bare last step of
    // a group is wanted instead, and the outermost is left out.
    for (std::size_t dot = fieldName.rfind('.'); dot != fieldName.npos && dot > 0;
         dot = fieldName.rfind('.', dot - 1)) {
        const std::string group = fieldName.substr(0, dot);
        if (!isOfXFAForm)
            wanted.insert(wanted.end(), {group + '"', group + '\''});
        else if (const std::size_t start = group.rfind('.'); start != group.npos)
            wanted.push_back(withoutNumber(group.substr(start + 1)));
    }
    std::erase(wanted, "");
    return [isOfXFAForm, wanted = std::move(wanted)](const Part& part) {
        // One may ask for all fields, or for the part of an XFA form that it stands in.
        return hasWord(part.text, "getNthFieldName")
            || ((isOfXFAForm || hasWord(part.text, "presence"))
                && (usesItself(part.text) || hasWord(part.text, "nodes")))
            || std::ranges::any_of(
                wanted, [&](const std::string& name) { return hasName(part.text, name); });
    };
}

bool ScriptEffects::may(Effect effect, const std::string& fieldName) const
{
    return std::ranges::any_of(acting_.at(effect), namingField(fieldName));
}

std::optional<std::set<std::string>> ScriptEffects::fieldsFilling(
    const std::string& fieldName) const
{
    std::set<std::string> fields;
    // These parts all set some value or call one that does. From them come those that name this
    // field and, again, their callers: set(950) is found though it doesn't mention the field.
    for (const Part& part : findActing(acting_.at(Effect::fillsIn), namingField(fieldName))) {
        // A bare function does nothing until it is called, so it may lack an owner. The + 1 cuts
        // into the declared name: in "function set(v) { }" the search starts at "et(v)" and finds
        // no "set", but a call of set behind the function would be found.
        const bool isOnlyFunction = part.text.starts_with(functionWord)
            && !hasWord(std::string_view{part.text}.substr(functionWord.size() + 1),
                namesOfFunctions(part.text).front());
        if (hasWord(part.text, "Date") || (part.owner.empty() && !isOnlyFunction))
            return std::nullopt;
        fields.insert(part.owner);
    }
    // Bare functions have put in an empty name. A set that is empty now says that no script fills
    // the field in, which isn't the same as nullopt.
    fields.erase("");
    return fields;
}

}
