/*
 * Turns what an object's actions do into plain texts that can be compared. actionsOf sorts the
 * triggers of the AA entry and gives each action to describeAction, whose ActionWriter walks
 * through it recursively. Scripts, names and strings pass through withoutLayout on the way, and
 * what the walk must not follow is written as an object number.
 */
#include "pellumo/security/form_actions.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <map>
#include <string_view>
#include <unordered_set>

namespace pellumo::security {

using namespace model;

namespace {

// Pages and fields, to which actions lead, change by themselves.
bool isPlace(CosObj object)
{
    // One of these keys is enough. Without this test the walk would go from an action to its
    // target, and on to the page or the field tree.
    return isDictionary(object)
        && std::ranges::any_of(
            std::initializer_list<Atom>{"Parent"_atom, "Kids"_atom, "P"_atom, "FT"_atom},
            [&](Atom key) { return cos::dictHasKey(object, key); });
}

class ActionWriter {
public:
    std::string text;

    void add(CosObj object)
    {
        constexpr int deepest = 60;
        if (isNumber(object)) {
            text += std::to_string(cos::getFixed(object));
        } else if (isKind(object, CosKind::boolean)) {
            text += cos::getBoolean(object) ? "true" : "false";
        } else if (isKind(object, CosKind::name) || isKind(object, CosKind::string)) {
            text += withoutLayout(toText(object));
        } else if (isKind(object, CosKind::stream) || isPlace(object) || depth_ == deepest
            || (cos::isIndirect(object) && !seen_.insert(object).second)) {
            // A loop among indirect objects ends here at its second visit, since seen_ has the
            // object by then. Direct objects aren't noted, so only the depth limit bounds them.
            text += std::to_string(cos::getObjectNumber(object)) + " R";
        } else {
            ++depth_;
            for (std::int32_t i = 0; i < lengthOf(object); ++i)
                add(itemOf(object, i));
            std::map<Atom, CosObj> entries; // whoever writes them has an order of his own
            visitEntries(object, [&](Atom key, CosObj value) { entries.emplace(key, value); });
            // Type is optional in an action, so two that do the same may differ in it.
            entries.erase("Type"_atom);
            for (const auto& [key, value] : entries) {
                text += '/' + std::string{atomName(key)} + ' ';
                if (key == internAtom("JS")) // a long one may be a stream
                    text += withoutLayout(toText(value));
                else
                    add(value);
            }
            --depth_;
        }
        text += '\n';
    }

private:
    std::unordered_set<CosObj> seen_;
    int depth_ = 0;
};

}

// Each run of blanks and line ends becomes one character: a line end if the run holds any,
// otherwise a blank. So "a \t\n b" gives "a\nb", and "a \t b" gives "a b".
std::string withoutLayout(std::string_view script)
{
    std::string text;
    char gap = 0;
    for (const char each : script)
        if (each == '\n' || each == '\r') {
            gap = '\n';
        } else if (each == ' ' || each == '\t') {
            gap = gap ? gap : ' ';
        } else {
            // The gap waits for the next visible character, so nothing is written for one at the
            // beginning or the end.
            if (gap && !text.empty())
                text += gap;
            gap = 0;
            text += each;
        }
    return text;
}

void FormActions::add(const FormActions& more)
{
    calculation += more.calculation;
    others += more.others;
}

std::string describeAction(CosObj action)
{
    if (isNull(action))
        return "";
    // A new writer for each action, so that an object which an earlier action has used too is
    // written out again, not as a number.
    ActionWriter writer;
    writer.add(action);
    return std::move(writer.text);
}

FormActions actionsOf(CosObj object)
{
    FormActions actions;
    std::map<Atom, CosObj> triggered;
    visitEntries(entryOf(object, "AA"_atom),
        [&](Atom trigger, CosObj action) { triggered.emplace(trigger, action); });
    // The trigger's name stands before its action in others, so the same action moved to another
    // trigger makes another text.
    for (const auto& [trigger, action] : triggered)
        if (trigger == "C"_atom)
            actions.calculation = describeAction(action);
        else
            actions.others += std::string{atomName(trigger)} + ' ' + describeAction(action);
    actions.others += describeAction(entryOf(object, "A"_atom));
    return actions;
}

}
