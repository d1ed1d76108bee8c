#include "forms/xfa/form/merge/conditions.h"

#include "forms/engine/base/at_end.h"
#include "forms/xfa/data/nodes/data_node.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/som/steps.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/form/merge/form_merge.h"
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
    if (value.find_first_not_of("0123456789.") != value.npos)
        return isASCIILetter(value[0]) || (value[0] & 0x80)
            ? std::optional("=" + std::string(value))
            : std::nullopt;
    if (std::ranges::count(value, '.') > 1 || value.size() > 15)
        return std::nullopt;
    value.remove_prefix(std::min(value.find_first_not_of('0'), value.size()));
    if (value.find('.') != value.npos)
        value = value.substr(0, value.find_last_not_of('0') + 1);
    value.remove_suffix(value.ends_with('.'));
    return "#" + std::string(value);
}

XFAScriptValue readInRecord(XFANodeImpl& record, const xqString& script)
{
    return record.evaluateScript(script, "formcalc"_xq, XFAActivityCode::predicate, XFAReport::no);
}

}

std::optional<XFAComparison> ReadComparison(std::string_view condition)
{
    const auto trim = [](std::string_view text) {
        const std::size_t begin = text.find_first_not_of(' ');
        return begin == text.npos ? std::string_view()
                                  : text.substr(begin, text.find_last_not_of(' ') + 1 - begin);
    };
    const std::size_t sign = condition.find("==");
    if (sign == condition.npos)
        return std::nullopt;
    std::string_view name = trim(condition.substr(0, sign));
    std::string_view value = trim(condition.substr(sign + 2));
    if (name.starts_with("$."))
        name.remove_prefix(2);
    const bool isName = !name.empty() && !isASCIIDigit(name[0])
        && std::ranges::all_of(
            name, [](char c) { return c == '_' || (c & 0x80) || isASCIILetterOrDigit(c); });
    const bool isText = value.size() >= 2 && value.front() == '"'
        && value.find('"', 1) == value.size() - 1 && value.find('\\') == value.npos;
    const bool isNumber = !value.empty() && value.find_first_not_of("0123456789") == value.npos;
    if (!isName || (!isText && !isNumber))
        return std::nullopt;
    return XFAComparison{
        xqString(name), xqString(isText ? value.substr(1, value.size() - 2) : value)};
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
    if (end < condition + 4 || text[end - 1] != ']')
        return std::nullopt;
    const std::string_view asked = text.substr(condition + 2, end - condition - 3);
    const auto comparison = ReadComparison(asked);
    const auto key = comparison ? comparisonKey(comparison->value.view()) : std::nullopt;
    // Any text that is no number counts as 0.
    if (!key || *key == "#")
        return std::nullopt;

    const std::string_view path = text.substr(0, condition);
    const auto first = base.resolveNodes(xqString(path).append("[0]"), {.nodesOnly = true});
    auto* sample
        = first->getLength() == 1 ? castObject<XFADataNodeImpl>(first->getItem(0)) : nullptr;
    XFANodeImpl* parent = sample ? sample->getParent() : nullptr;
    const xqString name = sample ? xqString(sample->getName()) : xqString();
    if (!parent || !path.ends_with(name.view())
        || parent->countChildren(sample->getName(), XFABy::name) < fewRecords)
        return std::nullopt;

    const XFAAppModel appModel = base.getAppModel();
    const bool closes = appModel && !appModel->isAccessDenied();
    const AtEnd open([&] {
        if (closes)
            appModel->setAccessDenied(false);
    });
    if (closes)
        appModel->setAccessDenied(true); // a condition changes nothing

    Places& places
        = known_[{parent, std::string(name.view()) + " " + std::string(comparison->name.view())}];
    const auto recordAt
        = [&](std::size_t place) { return parent->getChildByName(sample->getName(), place); };
    if (places.seen > 0 && recordAt(places.seen - 1) != places.last.get())
        places = {};
    for (XFANode record; (record = recordAt(places.seen)); ++places.seen) {
        const XFAScriptValue value = readInRecord(*record, comparison->name);
        const auto held = value.getKind() == XFAScriptValue::Kind::string
            ? comparisonKey(value.getString().view())
            : std::nullopt;
        (held ? places.byValue[*held] : places.uncertain).emplace_back(places.seen, record);
        places.last = record;
    }
    Records candidates = places.uncertain;
    if (const auto same = places.byValue.find(*key); same != places.byValue.end())
        candidates.insert(candidates.end(), same->second.begin(), same->second.end());
    std::ranges::sort(candidates, {}, &Records::value_type::first);

    Found found{{}, end};
    for (const auto& [place, record] : candidates) {
        const XFAScriptValue verdict = readInRecord(*record, xqString(asked));
        if (!verdict.isError() && verdict.isTrue())
            found.records.push_back(record);
    }
    return found;
}
