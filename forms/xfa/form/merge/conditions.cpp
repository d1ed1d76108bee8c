/*
 * Speeds up references that pick records by comparing a value with a constant. ReadComparisons
 * takes the condition apart; find then files the records under the value that the first comparison
 * reads, and keeps these lists between calls. Only records with the wanted value, or with one that
 * can't be filed, are asked the whole condition. References that don't suit this get no result,
 * and the caller has to resolve them in the usual way.
 */
#include "forms/xfa/form/merge/conditions.h"

#include "forms/engine/base/at_end.h"
#include "forms/xfa/data/nodes/data_node.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/som/steps.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/template/content/numbers.h"
#include "pellumo/api/ascii.h"

#include <algorithm>

namespace {

// Among fewer records, each condition may as well be asked.
constexpr std::size_t fewRecords = 16;

// Numbers are compared as such, also where they are written as text. Nothing for what may be one
// that is written in an unusual way.
std::optional<std::string> comparisonKey(std::string_view value)
{
    if (value.empty())
        return std::nullopt;
    // Text and numbers get different first characters, so they can't meet in the map: "home"
    // becomes "=home", while a number starts with "#".
    const auto number = WithoutOuterZeros(value);
    if (!number)
        return isASCIILetter(value[0]) || (value[0] & 0x80)
            ? std::optional("=" + std::string(value))
            : std::nullopt;
    // Such a value gets no key. In a record it is filed as uncertain and asked each time; as the
    // constant sought, it makes find decline.
    if (std::ranges::count(value, '.') > 1 || value.size() > 15)
        return std::nullopt;
    return "#" + std::string(*number);
}

XFAScriptValue readInRecord(XFANodeImpl& record, const xqString& script)
{
    return record.evaluateScript(script, "formcalc"_xq, XFAActivityCode::predicate, XFAReport::no);
}

}

std::vector<XFAComparison> ReadComparisons(std::string_view condition)
{
    std::vector<XFAComparison> comparisons;
    const auto skipBlanks = [&] {
        condition.remove_prefix(std::min(condition.find_first_not_of(' '), condition.size()));
    };
    // Also drops the blanks behind what was taken, so the next token starts at once. The result
    // points into the caller's text and has to be copied to outlive it.
    const auto take = [&](std::size_t length) {
        const std::string_view taken = condition.substr(0, length);
        condition.remove_prefix(taken.size());
        skipBlanks();
        return taken;
    };
    // The first word that fits wins, so longer ones must be listed first: with "==" before "===",
    // a "=" would be left over.
    const auto takeWord = [&](std::initializer_list<std::string_view> words) {
        const auto* found = std::ranges::find_if(
            words, [&](std::string_view word) { return condition.starts_with(word); });
        return found != words.end() && !take(found->size()).empty();
    };
    const auto takeName = [&]() -> std::string_view {
        const auto isNamed
            = [](char c) { return c == '_' || (c & 0x80) || isASCIILetterOrDigit(c); };
        takeWord({"$.", "this."});
        const std::string_view name = take(static_cast<std::size_t>(
            std::ranges::find_if_not(condition, isNamed) - condition.begin()));
        takeWord({".value"});
        return name.empty() || isASCIIDigit(name[0]) ? std::string_view() : name;
    };
    const auto takeValue = [&]() -> std::string_view {
        const char quote = condition.empty() ? '\0' : condition[0];
        // Without quotes, only digits are taken. Of 1.5 this takes the 1, and the rest makes the
        // whole condition be given up.
        if (quote != '"' && quote != '\'')
            return take(std::min(condition.find_first_not_of("0123456789"), condition.size()));
        const std::size_t end = condition.find(quote, 1);
        // Two quotes in a text are one.
        if (end == condition.npos || condition.substr(end + 1).starts_with(quote))
            return {};
        // Takes the quotes along and cuts them off: of "home", 6 characters are taken and the
        // middle 4 returned.
        const std::string_view value = take(end + 1);
        return value.substr(1, value.size() - 2);
    };
    skipBlanks();
    do {
        // The constant may stand on either side. For type == "home", no value is found first, so
        // the name is read, then the operator, then the value.
        std::string_view value = takeValue();
        const bool isValueFirst = !value.empty();
        std::string_view name = isValueFirst ? std::string_view() : takeName();
        const bool isEqual = takeWord({"===", "==", "eq "});
        if (!isEqual && !takeWord({"<>", "!==", "!=", "ne "}))
            return {};
        (isValueFirst ? name : value) = isValueFirst ? takeName() : takeValue();
        if (name.empty() || value.empty() || value.find('\\') != value.npos)
            return {};
        comparisons.push_back({xqString(name), xqString(value), isEqual});
    } while (takeWord({"and ", "&&", "& "}));
    // What is left over, such as an "or", means that the condition isn't a plain chain of
    // comparisons; a part of it must not pass for the whole.
    return condition.empty() ? comparisons : std::vector<XFAComparison>();
}

std::optional<XFAComparedRecords::Found> XFAComparedRecords::find(
    XFANodeImpl& base, const xqString& reference)
{
    const std::string_view text = reference.view();
    const std::size_t condition = FindCondition(text);
    if (condition == text.npos || text[condition + 1] != '['
        || HasMultiNodeStep(text.substr(0, condition)))
        return std::nullopt;
    const std::size_t end = FindNextSOMStep(text, condition + 1).value_or(text.size());
    // There must be at least one character between the brackets.
    if (end < condition + 4 || text[end - 1] != ']')
        return std::nullopt;
    // In item.[type == "home"].street, the condition starts at 4 and ends at 21, so 14 characters
    // from 6 on are what is asked.
    const std::string_view asked = text.substr(condition + 2, end - condition - 3);
    const std::vector<XFAComparison> comparisons = ReadComparisons(asked);
    // Only the first comparison is looked up, and it has to ask for equality: a different value
    // can't be found by its key.
    const auto key = comparisons.empty() || !comparisons[0].isEqual
        ? std::nullopt
        : comparisonKey(comparisons[0].value.view());
    // Any text that is no number counts as 0.
    if (!key || *key == "#")
        return std::nullopt;

    const std::string_view path = text.substr(0, condition);
    // One sample shows under which parent and name the records stand.
    const auto first = base.resolveNodes(xqString(path).append("[0]"), {.nodesOnly = true});
    auto* sample
        = first->getLength() == 1 ? castObject<XFADataNodeImpl>(first->getItem(0)) : nullptr;
    XFANodeImpl* parent = sample ? sample->getParent() : nullptr;
    const xqString name = sample ? xqString(sample->getName()) : xqString();
    if (!parent || !path.ends_with(name.view())
        || parent->countChildren(sample->getName(), XFABy::name) < fewRecords)
        return std::nullopt;

    const XFAAppModel appModel = base.getAppModel();
    // Where access is denied already, whoever did that also ends it. Otherwise it is opened again
    // on leaving, by an exception too.
    const bool closes = appModel && !appModel->isAccessDenied();
    const AtEnd open([&] {
        if (closes)
            appModel->setAccessDenied(false);
    });
    if (closes)
        appModel->setAccessDenied(true); // a condition changes nothing

    Places& places = known_[{
        parent, std::string(name.view()) + " " + std::string(comparisons[0].name.view())}];
    const auto recordAt
        = [&](std::size_t place) { return parent->getChildByName(sample->getName(), place); };
    // If the last record read isn't at its old place any more, records have been removed or
    // inserted before it, and all the places filed are void.
    if (places.seen > 0 && recordAt(places.seen - 1) != places.last.get())
        places = {};
    // Goes on where the last call stopped: with 20 records seen and 3 added, just the 3 are read.
    for (XFANode record; (record = recordAt(places.seen)); ++places.seen) {
        const XFAScriptValue value = readInRecord(*record, comparisons[0].name);
        const auto held = value.getKind() == XFAScriptValue::Kind::string
            ? comparisonKey(value.getString().view())
            : std::nullopt;
        (held ? places.byValue[*held] : places.uncertain).emplace_back(places.seen, record);
        places.last = record;
    }
    Records candidates = places.uncertain;
    if (const auto same = places.byValue.find(*key); same != places.byValue.end())
        candidates.insert(candidates.end(), same->second.begin(), same->second.end());
    // Brings the two lists back into the order of the records, which the result has to keep.
    std::ranges::sort(candidates, {}, &Records::value_type::first);
    // A value that has become a group is another node.
    if (std::ranges::any_of(
            candidates, [&](const auto& each) { return each.second->getParent() != parent; })) {
        // The second round finds no records seen and reads them all anew. Access is still denied
        // then, so the inner call leaves that to this one.
        places = {};
        return find(base, reference);
    }

    Found found{{}, end};
    for (const auto& [place, record] : candidates) {
        // The whole condition decides, including the comparisons that weren't looked up. An error
        // counts as not fulfilled.
        const XFAScriptValue verdict = readInRecord(*record, xqString(asked));
        if (!verdict.isError() && verdict.isTrue())
            found.records.push_back(record);
    }
    return found;
}
