#include "pellumo/app/live_fields.h"

#include "pellumo/api/xfa.h"
#include "pellumo/app/fresh_start.h"
#include "pellumo/app/refusal.h"
#include "pellumo/model/model.h"
#include "pellumo/script/console.h"
#include "pellumo/script/limits.h"
#include "pellumo/support/support.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <cstdlib>

namespace pellumo {
namespace {

// Data can't hold these characters.
constexpr char itemEnd = '\x1f', recordEnd = '\x1e';

constexpr char functions[] = R"js(
const record = items => items.map(item => item ?? '').join('\x1f') + '\x1f';
const textOf = node => {
    const data = node.dataNode;
    return data && data.className === 'dataValue' ? data.value : node.rawValue;
};
// Radio buttons are one field, whose name is that of their group.
const withType = node => {
    if (node.parent.className === 'exclGroup')
        node = node.parent;
    const path = node.somExpression;
    if (node.className === 'exclGroup')
        return {node, path, type: 'radiobutton', widget: ''};
    const ui = node.ui.oneOfChild, widget = ui.className;
    const isList = widget === 'choiceList' && ui.open !== 'userControl' && ui.open !== 'onEntry';
    return {node, path, type: isList ? 'listbox' : widget, widget};
};
const locate = name => {
    const node = getField(name) && xfa.form.resolveNode(name);
    return node && withType(node);
};
const describe = ({node, path, type, widget}) => {
    return {node, type, widget, items: [path, type, textOf(node),
        node.className === 'field' ? node.formattedValue : node.rawValue,
        widget === 'passwordEdit' ? 1 : '']};
};
const read = name => {
    const node = globalThis.xfa && xfa.form.resolveNode(name);
    return node && node.className === 'field' ? record([textOf(node), node.editValue]) : '';
};
// Without getField, which lays out again what has changed: for each field, where a script changes
// something after each layout.
const list = () => {
    const records = [];
    for (let i = 0, before = ''; i < numFields; ++i) {
        const name = getNthFieldName(i);
        const field = name.startsWith('xfa[0].') ? withType(xfa.form.resolveNode(name)) : null;
        if (field && field.path !== before) // a group looks at all its buttons for its value
            records.push(record(describe(field).items));
        before = field ? field.path : '';
    }
    return records.join('\x1e');
};
const savedItems = node => {
    const lists = node.resolveNodes('items[*]');
    return lists.length ? lists.item(0).nodes : {length: 0};
};
const find = name => {
    const located = locate(name);
    if (!located)
        return '';
    const found = describe(located);
    const field = getField(found.items[0]);
    const options = [];
    if (found.widget === 'choiceList')
        for (let i = 0; i < field.numItems; ++i)
            options.push(...(found.node.getSaveItem // which old forms don't have
                ? [found.node.getSaveItem(i), found.node.getDisplayItem(i)]
                : [field.getItemAt(i, true), field.getItemAt(i, false)]));
    const buttons = found.type === 'radiobutton' ? found.node.resolveNodes('#field[*]') : null;
    for (let i = 0; buttons && i < buttons.length; ++i) {
        const button = buttons.item(i);
        const items = savedItems(button);
        options.push(button.getSaveItem // of a number, too, all digits
            ? button.getSaveItem(0) : items.length ? items.item(0).value : '', button.name);
    }
    return record([...found.items, field.readonly ? 1 : '',
        found.type === 'listbox' && field.multipleSelection ? 1 : '',
        found.widget === 'numericEdit' ? 1 : '', ...options]);
};
// Whoever may change the access of a field leaves it as it is.
const isLocked = name => {
    const {node} = locate(name);
    try {
        node.access = node.access;
    } catch {
        return 1;
    }
    return '';
};
const place = (name, button) => {
    const {node, type} = locate(name);
    if (node.presence !== 'visible') // which has a place all the same
        return '';
    const field = getField(type === 'radiobutton' ? name + '.' + button : name);
    return record([field.page, ...(field.rect ?? [])]);
};
)js";

std::string quoted(const std::string& text)
{
    std::string literal = "'";
    for (const char c : text) {
        if (c == '\'' || c == '\\')
            literal += '\\';
        literal += c == '\n' || c == '\r' ? ' ' : c;
    }
    return literal + "'";
}

std::vector<std::string> split(const std::string& text, char end)
{
    std::vector<std::string> parts;
    for (std::size_t from = 0; from < text.size();) {
        const std::size_t to = std::min(text.find(end, from), text.size());
        parts.push_back(text.substr(from, to - from));
        from = to + 1;
    }
    return parts;
}

std::string ask(ViewDoc document, const std::string& question)
{
    const script::Outcome outcome = script::askForm(view::getPDFDocument(document),
        std::string{"(() => {"} + functions + "return " + question + "})()");
    if (outcome.hasThrown)
        throw LimitPassed{"the fields of this form can't be read: " + onOneLine(outcome.text)};
    return outcome.text;
}

bool isLive(ViewDoc document)
{
    return XFA && XFA.usesZazoFormLayout(view::getPDFDocument(document));
}

FieldType typeNamed(const std::string& name)
{
    static constexpr std::pair<const char*, FieldType> types[] = {{"textEdit", FieldType::text},
        {"numericEdit", FieldType::text}, {"dateTimeEdit", FieldType::text},
        {"passwordEdit", FieldType::text}, {"barcode", FieldType::text},
        {"checkButton", FieldType::checkBox}, {"radiobutton", FieldType::radioButtons},
        {"choiceList", FieldType::dropDown}, {"listbox", FieldType::list},
        {"button", FieldType::button}, {"imageEdit", FieldType::button}};
    const auto* const found
        = std::ranges::find(types, name, &std::pair<const char*, FieldType>::first);
    return found == std::end(types) ? FieldType::unknown : found->second;
}

LiveField fieldFrom(std::vector<std::string> items)
{
    constexpr std::size_t withoutOptions = 8;
    items.resize(std::max(items.size(), withoutOptions));
    constexpr std::string_view form = "xfa[0].form[0].";
    LiveField field{.name = items[0].starts_with(form) ? items[0].substr(form.size()) : items[0],
        .type = typeNamed(items[1]),
        .value = items[2],
        .shown = items[3],
        .isPassword = !items[4].empty(),
        .isReadOnly = !items[5].empty(),
        .takesSeveral = !items[6].empty(),
        .isNumber = !items[7].empty()};
    if (field.type == FieldType::button)
        field.value = field.shown = {}; // a picture's
    for (std::size_t i = withoutOptions; i + 1 < items.size(); i += 2)
        field.options.push_back({items[i], items[i + 1]});
    return field;
}

}

std::vector<LiveField> listLiveFields(ViewDoc document)
{
    std::vector<LiveField> fields;
    if (!isLive(document))
        return fields;
    const script::WithoutLimits ofAnySize;
    for (const std::string& record : split(ask(document, "list()"), recordEnd))
        fields.push_back(fieldFrom(split(record, itemEnd)));
    return fields;
}

std::optional<LiveField> findLiveField(ViewDoc document, const std::string& name)
{
    if (!isLive(document) || findField(view::getPDFDocument(document), name))
        return std::nullopt;
    std::string record = ask(document, "find(" + quoted(name) + ")");
    if (const std::string printed = fromOneLine(name); record.empty() && printed != name)
        record = ask(document, "find(" + quoted(printed) + ")");
    return record.empty() ? std::nullopt : std::optional{fieldFrom(split(record, itemEnd))};
}

std::vector<std::string> readFormValue(ViewDoc document, const std::string& name)
{
    if (!XFA || !XFA.isXFADocument(view::getPDFDocument(document)))
        return {};
    return split(ask(document, "read(" + quoted(name) + ")"), itemEnd);
}

bool isLiveFieldLocked(ViewDoc document, const LiveField& field)
{
    return !ask(document, "isLocked(" + quoted(field.name) + ")").empty();
}

LivePlace showLiveField(ViewDoc document, const LiveField& field, std::size_t button)
{
    const std::vector<std::string> place
        = split(ask(document, "place(" + quoted(field.name) + ", " + std::to_string(button) + ")"),
            itemEnd);
    if (place.size() != 5)
        throw Refusal{inQuotes(field.name) + " is hidden"};
    const auto number = [&](std::size_t i) { return std::strtod(place[i].c_str(), nullptr); };
    const auto edge = [&](std::size_t i) { return static_cast<Fixed>(number(i) * fixedOne); };
    const auto page = static_cast<std::int32_t>(number(0));
    const FixedRect shown{edge(1), edge(2), edge(3), edge(4)};

    const PageView pageView = view::getPageView(document);
    const view::CurrentPage current{pageView, page};
    FixedMatrix fromShown = model::getPageDefaultMatrix(view::getPageViewPage(pageView));
    support::invertMatrix(&fromShown, &fromShown);
    FixedRect rect;
    support::transformRect(&rect, &fromShown, &shown);
    view::scrollIntoView(pageView, view::pageRectToDevice(pageView, rect));
    return {page, view::pageRectToDevice(pageView, rect)};
}

bool isAtOtherLiveField(ViewDoc document, const LiveField& field)
{
    return ask(document,
               "(at => at && withType(at).path !== locate(" + quoted(field.name)
                   + ")?.path)(xfa.host.getFocus?.())")
        == "true";
}

void focusLiveField(ViewDoc document, const LiveField& field)
{
    ask(document, "getField(" + quoted(field.name) + ").setFocus()");
}

}
