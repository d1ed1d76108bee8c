/*
 * Parses the rules for loading data elements and merges those that apply to one name into a single
 * effect. addRules has parseRule turn text into rules, each with the names it mentions and the
 * properties it sets. On the first request for a name, getEffect goes over the rules in order and
 * keeps the result in effects_, so adding rules has to clear that cache. Within an effect, combine
 * settles the ranked properties, fillIn the names and pictures, and getGroupPath the groups.
 */
#include "forms/xfa/data/transform/rules.h"

#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <algorithm>

namespace {

std::vector<xqAtom> split(const xqString& text, const xqString& separators)
{
    std::vector<xqAtom> pieces;
    for (std::size_t position = 0; const auto piece = text.nextToken(separators, position);)
        pieces.push_back(InternAtom(*piece));
    return pieces;
}

// A word that is none changes nothing.
template <class Enum>
void choose(std::optional<Enum>& setting, const xqString& word, std::initializer_list<Enum> values)
{
    // Case doesn't matter here: IGNORE is taken as ignore.
    for (const Enum value : values)
        if (XFAEnumImpl::getValueName(valueOf(value)).compareNoCase(word) == 0)
            setting = value;
}

// What changes the data more wins, and of equals the later.
int rankOf(XFADataPresence presence)
{
    using enum XFADataPresence;
    // The last comparison becomes a number, so ignore ranks 1 and preserve 0.
    return presence == dissolveStructure ? 3 : presence == dissolve ? 2 : presence == ignore;
}

int rankOf(XFAWhitespace whitespace)
{
    using enum XFAWhitespace;
    return whitespace == normalize ? 3 : whitespace == trim ? 2 : whitespace != preserve;
}

int rankOf(XFAIfEmpty ifEmpty)
{
    // dataGroup and dataValue both rank 0, which the combine for whole effects treats as weak.
    return ifEmpty == XFAIfEmpty::remove ? 2 : ifEmpty == XFAIfEmpty::ignore;
}

template <class Enum> void combine(std::optional<Enum>& earlier, std::optional<Enum> later)
{
    // An unset later value changes nothing, and >= lets the later of two equals win. With dissolve
    // (2) first and ignore (1) after it, dissolve stays.
    if (later && (!earlier || rankOf(*later) >= rankOf(*earlier)))
        earlier = later;
}

void combine(XFADataTransformations::Effect& all, const XFADataTransformations::Effect& rule)
{
    combine(all.presence, rule.presence);
    // ltrim and rtrim share rank 1 but concern different ends, so neither may simply replace the
    // other: ltrim followed by rtrim gives trim.
    if (all.whitespace && rule.whitespace && all.whitespace != rule.whitespace
        && rankOf(*all.whitespace) == 1 && rankOf(*rule.whitespace) == 1)
        all.whitespace = XFAWhitespace::trim;
    else
        combine(all.whitespace, rule.whitespace);
    combine(all.ifEmpty, rule.ifEmpty);
    // A setting of rank 0 lasts only until the next rule that applies. Even a rule that doesn't
    // set ifEmpty clears it: dataGroup followed by a rule with just a rename leaves ifEmpty unset.
    if (!all.ifEmpty || rankOf(*all.ifEmpty) == 0)
        all.ifEmpty = rule.ifEmpty;
}

// Takes only what is still unset, so the order in which getEffect passes the rules decides who
// wins.
void fillIn(XFADataTransformations::Effect& all, const XFADataTransformations::Effect& rule)
{
    if (!all.rename)
        all.rename = rule.rename;
    if (!all.nameAttr)
        all.nameAttr = rule.nameAttr;
    if (all.picture.isEmpty())
        all.picture = rule.picture;
}

}

// The three properties with fixed words are found in any case, the other four only as spelled
// here. An unknown property is ignored, as is an empty value for one of those four.
void XFADataTransformations::Rule::setProperty(const xqString& name, const xqString& value)
{
    if (name.compareNoCase("presence") == 0) {
        using enum XFADataPresence;
        choose(effect.presence, value, {preserve, ignore, dissolve, dissolveStructure});
    } else if (name.compareNoCase("whitespace") == 0) {
        using enum XFAWhitespace;
        choose(effect.whitespace, value, {preserve, rtrim, ltrim, trim, normalize});
    } else if (name.compareNoCase("ifEmpty") == 0) {
        using enum XFAIfEmpty;
        choose(effect.ifEmpty, value, {dataGroup, dataValue, ignore, remove});
    } else if (value.isEmpty())
        return;
    else if (name == "rename")
        effect.rename = InternAtom(value);
    else if (name == "nameAttr")
        effect.nameAttr = InternAtom(value);
    else if (name == "groupParent")
        groupParent = value;
    else if (name == "picture")
        effect.picture = value;
}

bool XFADataTransformations::Rule::mentions(xqAtom name) const
{
    return std::ranges::find(names, name) != names.end();
}

XFADataTransformations::Rule XFADataTransformations::parseRule(const xqString& text)
{
    Rule rule;
    for (std::size_t position = 0;;) {
        const bool isFirst = position == 0;
        position += text.spanIn(xqString::getWhitespaceSet(), position);
        const auto equals = text.findChar('=', position);
        if (!equals)
            return rule;
        const xqString name = text.substring(position, *equals - position);
        // If the equals sign is the last character, this reads the terminating null, which is no
        // quote, and the rule counts as malformed.
        const char quote = text.c_str()[*equals + 1];
        const auto end
            = quote == '"' || quote == '\'' ? text.findChar(quote, *equals + 2) : std::nullopt;
        if (!end)
            ThrowXFAError(XFAError::malformedOptions, {name});
        // In ref='a b' the equals sign is at 3 and the closing quote at 8, so the value starts at
        // 5 and has 8 - 3 - 2 = 3 characters.
        const xqString value = text.substring(*equals + 2, *end - *equals - 2);
        // The first pair gives the names, whatever stands before its equals sign.
        if (isFirst)
            rule.names = split(value, " "_xq);
        else
            rule.setProperty(name, value);
        position = *end + 1;
    }
}

void XFADataTransformations::addRules(const xqString& text)
{
    std::vector<Rule> added;
    for (std::size_t start = 0; start < text.length();) {
        const std::size_t end = text.find("ref,", start + 3).value_or(text.length());
        added.push_back(parseRule(text.substring(start, end - start)));
        start = end;
    }
    // Reached only after every piece has parsed; since parseRule may throw, the new rules wait in
    // a vector of their own until then.
    rules_.insert(rules_.end(), added.begin(), added.end());
    effects_.clear();
}

// A later rule may gather the group itself.
std::vector<xqAtom> XFADataTransformations::getGroupPath(std::size_t index) const
{
    xqString path = rules_[index].groupParent;
    xqAtom outermost = InternAtom(path);
    // Only rules after this one can wrap its group. With a b gathered in g and a later rule that
    // gathers g in h, the path grows from g to h.g, and the search goes on for h.
    while (++index < rules_.size())
        if (const Rule& rule = rules_[index];
            !rule.groupParent.isEmpty() && rule.mentions(outermost)) {
            outermost = InternAtom(rule.groupParent);
            path = xqString(outermost).appendChar('.').append(path);
        }
    return split(path, "."_xq);
}

const XFADataTransformations::Effect& XFADataTransformations::getEffect(xqAtom name)
{
    // Inserting other names doesn't move the elements of an unordered_map, so effects handed out
    // before stay where they are.
    const auto [place, isNew] = effects_.try_emplace(name);
    Effect& effect = place->second;
    if (!isNew)
        return effect;
    // Of names and pictures, the first rule that mentions the element gives its own, or else the
    // last of those for all.
    for (std::size_t i = 0; i < rules_.size(); ++i) {
        const Rule& rule = rules_[i];
        if (rule.names.empty() || rule.mentions(name))
            combine(effect, rule.effect);
        // A rule for all names adds just its ranked properties in this loop; a groupParent of its
        // own has no effect.
        if (!rule.mentions(name))
            continue;
        fillIn(effect, rule.effect);
        if (rule.groupParent.isEmpty())
            continue;
        if (std::vector<xqAtom> path = getGroupPath(i); !path.empty())
            effect.gatherings.push_back({rule.names, std::move(path)});
    }
    // Backwards, because fillIn keeps the first value it meets and the last rule for all is to
    // win.
    for (auto rule = rules_.rbegin(); rule != rules_.rend(); ++rule)
        if (rule->names.empty())
            fillIn(effect, rule->effect);
    return effect;
}
