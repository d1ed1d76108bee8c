/*
 * Leads from a field's name to the field, its widgets and the right to fill it in, and throws a
 * Refusal that gives the reason when one of these can't be had. The field comes first, from
 * requireField; refuseReadOnly and shownWidgets then take it together with its name, which they
 * need just for their messages. findButton throws nothing and leaves it to the caller to notice
 * that no widget matched.
 */
#include "pellumo/app/words/named_fields.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/refusal.h"
#include "pellumo/model/model.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <functional>

namespace pellumo {
namespace {

// Some programs make what a signature locks read-only, too.
bool isLocked(ViewDoc document, CPDField* field)
{
    // Asked only after one of the two tests in refuseReadOnly has hit. If isReadOnly says no, it
    // was the flags, and that counts as a lock. Otherwise the first widget decides.
    const std::vector<PDAnnot> widgets = allWidgetsOf(field);
    return !isReadOnly(field)
        || (!widgets.empty()
            && security::isLockedBySignature(
                view::getPDFDocument(document), model::getAnnotCosObj(widgets.front())));
}

}

CPDField* lookUpField(ViewDoc document, const std::string& name)
{
    CPDField* field = nullptr;
    readPastDamage([&] { field = findField(view::getPDFDocument(document), name); });
    return field;
}

CPDField* requireField(ViewDoc document, const std::string& name)
{
    CPDField* field = name.empty() ? nullptr : lookUpField(document, name);
    if (!field)
        throw Refusal{"there is no field " + inQuotes(name)};
    return field;
}

void refuseReadOnly(ViewDoc document, CPDField* field, const std::string& name)
{
    constexpr std::int32_t ownFlags = 1;
    if (isReadOnly(field) || Forms.getFieldFlags(field, ownFlags) & flagReadOnly)
        throw Refusal{inQuotes(name)
            + (isLocked(document, field) ? " is locked by a signature" : " is read-only")};
    // Buttons and signature fields pass even where filling in is forbidden.
    if (const FieldType type = typeOf(field);
        type != FieldType::button && type != FieldType::signature)
        requireFillingIn(document);
}

void requireFillingIn(ViewDoc document)
{
    if (view::checkDocPermission(document, permissionForm, fillInOperation))
        return;
    const PDDoc shown = view::getPDFDocument(document);
    // What even the owner may not do comes from a certification or a signature, and no password
    // would help there.
    if (!model::isForbiddenToOwner(shown, permissionForm, fillInOperation, nullptr))
        throw Refusal{
            "the security of the document forbids filling it in without its owner's password"};
    throw Refusal{model::isDocCertified(shown) ? "the document is certified, and may not be changed"
                                               : "a signature forbids changes to the document"};
}

std::vector<PDAnnot> shownWidgets(ViewDoc document, CPDField* field, const std::string& name)
{
    // Two sieves in turn, so that an empty list can be told as "on no page" or as "hidden". At
    // least one widget is left at the end, which firstWidget needs for its front().
    std::vector<PDAnnot> widgets = allWidgetsOf(field);
    // Who takes a page out of a form leaves its fields there.
    std::erase_if(widgets, [pageView = view::getPageView(document)](PDAnnot widget) {
        return view::annotPage(pageView, widget) < 0;
    });
    if (widgets.empty())
        throw Refusal{inQuotes(name) + " stands on no page"};
    std::erase_if(widgets, [&](PDAnnot widget) {
        return !view::isAnnotOnScreen(view::getPDFDocument(document), widget);
    });
    if (widgets.empty())
        throw Refusal{inQuotes(name) + " is hidden"};
    return widgets;
}

std::vector<PDAnnot>::const_iterator findButton(
    CPDField* field, const std::vector<PDAnnot>& widgets, const std::string& wanted)
{
    // From the strictest reading to the loosest, each over all widgets, so that an exact export
    // value further down wins over a loose match before it. The result points into the caller's
    // vector.
    const auto find = [&](auto nameOf) { return std::ranges::find(widgets, wanted, nameOf); };
    const auto value = std::bind_front(exportValue, field);
    auto found = find(value);
    if (found == widgets.end())
        found = find(onState);
    if (found == widgets.end())
        found = find([&](PDAnnot widget) { return readableState(value(widget)); });
    if (found == widgets.end()) // as `fields` tells it
        found = find([&](PDAnnot widget) { return onOneLine(value(widget)); });
    return found;
}

PDAnnot firstWidget(ViewDoc document, CPDField* field, const std::string& name)
{
    return shownWidgets(document, field, name).front();
}

}
