#include "forms/fields/textedit/accesskey/access_keys.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <utility>

namespace {

bool isInstalled = false;

xqString accessKeyOf(CPDField& field)
{
    const XFANode node = field.getXFANode(true);
    if (XFAFieldImpl* formField = AsXFAField(node))
        return formField->getAccessKey();
    auto* group = castObject<XFAExclGroupImpl>(node.get());
    return group ? group->getAccessKey() : xqString{};
}

// The first widget of the first field that has the key; null when none has.
CWidget* FindFieldByAccessKey(PageView pageView, const CAS::Text& request)
{
    const PDDoc document = PeluView.getPDFDocument(PeluView.getPageViewDoc(pageView));
    CPDFieldTree* fields
        = FindXFAFormOfFields(document, true) ? GetAllFields(document, true) : nullptr;
    CWidget* found = nullptr;
    if (fields)
        tryHost([&] {
            fields->forEachField(true, [&](CPDField* field) {
                const xqString key = accessKeyOf(*field);
                if (!key.isEmpty() && NewASTextFromXQString(key).compare(request) == 0)
                    found = field->getWidget(0);
                return !found;
            });
        });
    return found;
}

void FocusWidgetAnnot(PageView pageView, PDAnnot annotation)
{
    if (PeluView.isFocusAnnot(pageView, annotation))
        return;
    PeluView.clearSelection(PeluView.getPageViewDoc(pageView), true);
    // The scripts of the edit that has ended may have removed it.
    const CWidget* widget = GetWidgetFromAnnot(annotation);
    const int page = widget ? widget->getPageIndex() : -1;
    if (page < 0)
        return;
    PeluView.goToPage(pageView, page);
    PeluView.setPageViewPageNum(pageView, page);
    PeluView.scrollAnnotIntoView(pageView, annotation);
    const FocusRecord request; // what is typed next takes the place of the text
    PeluView.setFocusAnnot(pageView, annotation, &request);
}

// Without a count the characters end with a zero.
bool FocusFieldByAccessKey(
    PageView pageView, std::uint32_t count, const char16_t* characters, std::int16_t, void*)
{
    CAS::Text request;
    request.setFromUnicode(count > 0 ? std::u16string_view{characters, count} : characters);
    const CWidget* widget = FindFieldByAccessKey(pageView, request);
    if (widget)
        FocusWidgetAnnot(pageView, widget->getAnnot());
    return widget;
}

}

void InstallAccessKeyHandler()
{
    if (!std::exchange(isInstalled, true))
        PeluViewUserInterface.registerAccessKeyHandler(
            hostCallback<FocusFieldByAccessKey>(), nullptr);
}

void RemoveAccessKeyHandler()
{
    if (std::exchange(isInstalled, false))
        PeluViewUserInterface.unregisterAccessKeyHandler(
            hostCallback<FocusFieldByAccessKey>(), nullptr);
}
