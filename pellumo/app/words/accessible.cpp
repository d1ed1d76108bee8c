#include "pellumo/app/words/accessible.h"

#include "pellumo/api/forms.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/words/named_fields.h"
#include "pellumo/model/model.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/accessibility.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <ostream>
#include <unordered_map>

namespace pellumo {
namespace {

using Desc = AccessibleObjectDesc;
using view::AccessibleItem;

const char* nameOfRole(std::uint32_t role)
{
    static const std::unordered_map<std::uint32_t, const char*> names{
        {Desc::document, "document"},
        {Desc::group, "group"},
        {Desc::table, "table"},
        {Desc::columnHeader, "column header"},
        {Desc::row, "row"},
        {Desc::cell, "cell"},
        {Desc::link, "link"},
        {Desc::list, "list"},
        {Desc::listItem, "item"},
        {Desc::graphic, "picture"},
        {Desc::staticText, "text"},
        {Desc::editableText, "text field"},
        {Desc::pushButton, "button"},
        {Desc::checkButton, "check box"},
        {Desc::radioButton, "radio button"},
        {Desc::comboBox, "dropdown"},
        {Desc::dateEditor, "date field"},
        {Desc::heading, "heading"},
        {Desc::imageMap, "image field"},
        {Desc::page, "page"},
        {Desc::signature, "signature field"},
        {Desc::barcode, "barcode"},
    };
    const auto found = names.find(role);
    return found == names.end() ? "part" : found->second;
}

std::string namesOfStates(std::uint32_t state)
{
    std::string names;
    for (const auto& [flag, name] : std::initializer_list<std::pair<std::uint32_t, const char*>>{
             {Desc::focused, "focused"},
             {Desc::selected, "selected"},
             {Desc::checked, "checked"},
             {Desc::mixed, "neither checked nor cleared"},
             {Desc::readOnly, "read-only"},
             {Desc::required, "required"},
             {Desc::protectedText, "password"},
             {Desc::invisible, "closed"},
             {Desc::busy, "busy"},
         })
        if (state & flag)
            names.append(names.empty() ? "" : ", ").append(name);
    return names;
}

void print(std::ostream& output, const AccessibleItem& item, std::size_t depth)
{
    output << std::string(2 * depth, ' ') << nameOfRole(item.role) << '\t'
           << onOneLine(item.name.empty() ? item.text : item.name) << '\t' << onOneLine(item.value)
           << '\t' << namesOfStates(item.state) << '\n';
    for (const AccessibleItem& child : item.children)
        print(output, child, depth + 1);
}

// The fields of a document that nobody has described, as the handler of their widgets tells of
// them.

std::uint32_t roleOf(CPDField* field)
{
    switch (typeOf(field)) {
    case FieldType::text:
        return Desc::editableText;
    case FieldType::checkBox:
        return Desc::checkButton;
    case FieldType::radioButtons:
        return Desc::radioButton;
    case FieldType::button:
        return Desc::pushButton;
    case FieldType::list:
        return Desc::list;
    case FieldType::dropDown:
        return Desc::comboBox;
    case FieldType::signature:
        return Desc::signature;
    default:
        return Desc::noRole;
    }
}

std::string askHandler(PDAnnot widget, std::int32_t kind)
{
    ViewAnnotHandler* handler = view::annotHandler(widget);
    if (!handler || !handler->getInfoText)
        return {};
    const HostText text = text::newText();
    view::callOut([&] { return handler->getInfoText(handler, widget, nullptr, kind, text); });
    const std::string told = ui::toUTF8(text);
    text::destroyText(text);
    return told;
}

AccessibleItem describeWidget(PageView pageView, CPDField* field, PDAnnot widget)
{
    constexpr std::int32_t name = 0, value = 1;
    AccessibleItem item;
    item.role = roleOf(field);
    item.name = askHandler(widget, name);
    if (item.name.empty())
        item.name = fullNameOf(field);
    const bool isRadio = item.role == Desc::radioButton;
    const bool hasState = isRadio || item.role == Desc::checkButton;
    if (isRadio) // all of a group have its name
        item.value = exportValue(field, widget);
    else if (!hasState)
        item.value = askHandler(widget, value);
    if (hasState && state(widget) == onState(widget))
        item.state |= Desc::checked;
    if (isReadOnly(field))
        item.state |= Desc::readOnly;
    if (isPassword(field))
        item.state |= Desc::protectedText;
    if (view::isFocusAnnot(pageView, widget))
        item.state |= Desc::focused;
    return item;
}

AccessibleItem readFields(ViewDoc document)
{
    const PDDoc shown = view::getPDFDocument(document);
    std::unordered_map<CosObj, CPDField*> fields; // by their widgets
    readPastDamage([&] {
        fields.clear();
        Forms.enumFields(
            shown, true, false,
            [](CPDField* field, void* all) {
                for (const PDAnnot widget : widgetsOf(field))
                    static_cast<decltype(fields)*>(all)->emplace(
                        model::getAnnotCosObj(widget), field);
                return true;
            },
            &fields);
    });
    // Several dictionaries of one name are one field, which knows the first.
    const auto fieldOf = [&](CosObj widget) {
        const auto found = fields.find(widget);
        return found != fields.end() ? found->second : Forms.getFieldFromCosObj(widget);
    };
    AccessibleItem root;
    root.role = Desc::document;
    const PageView pageView = view::getPageView(document);
    for (std::int32_t index = 0; index < model::getPageCount(shown); ++index) {
        AccessibleItem& page = root.children.emplace_back();
        page.role = Desc::page;
        for (const PDAnnot widget : view::tabOrder(pageView, index))
            if (CPDField* field = fieldOf(model::getAnnotCosObj(widget)))
                page.children.push_back(describeWidget(pageView, field, widget));
    }
    return root;
}

}

void printAccessible(FormUser& user, Arguments)
{
    view::startAssistiveTechnology();
    AccessibleItem document = view::readAccessibleDocument(view::getPDFDocument(user.document()));
    if (!document.object)
        document = readFields(user.document());
    print(user.output(), document, 0);
}

}
