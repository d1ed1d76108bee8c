/*
 * Finds, lists, names and removes page templates, which stand in two name trees, one for hidden
 * and one for visible templates. Lookups and listings both take the hidden tree first. Changes to
 * the trees run inside tryHost, whose result of 0 becomes the answer true. Once InitPageTemplates
 * has registered for it, a notification after each deletion of pages removes the visible names
 * that have lost their page.
 */
#include "forms/fields/templates/page_templates.h"

#include "forms/fields/access/form_permissions.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/templates/template_names.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

namespace {

std::vector<NamedTemplate> listAll(PDDoc document)
{
    std::vector<NamedTemplate> all = ListTemplateNames(document, TemplateTree::hidden);
    std::ranges::move(ListTemplateNames(document, TemplateTree::visible), std::back_inserter(all));
    return all;
}

void OnPagesDeleted(PDDoc document, std::int32_t, std::int32_t, std::int32_t error, void*)
{
    if (!document || error)
        return;
    tryHost([&] {
        // The list is a copy, so names can be removed from the tree while the loop runs. A null
        // dictionary is the mark of a page that is gone.
        for (const NamedTemplate& page : ListTemplateNames(document, TemplateTree::visible))
            if (IsNull(page.dictionary))
                RemoveTemplateName(document, TemplateTree::visible, page.name);
    });
}

}

bool InitPageTemplates()
{
    PeluView.registerNotification(
        HostNotification::didDeletePages, extensionID, hostCallback<OnPagesDeleted>(), nullptr);
    return true;
}

bool IsPageDict(CosObj dictionary)
{
    const auto type = GetDictValueOfType(dictionary, "Type"_atom, CosKind::name);
    return type && Cos.getNameAtom(*type) == "Page"_atom;
}

CosObj FindTemplate(PDDoc document, const FormString& name, bool* isVisible)
{
    CosObj found = Cos.getNullObject();
    for (const TemplateTree tree : {TemplateTree::hidden, TemplateTree::visible}) {
        // An error in one tree leaves `found` null, and the other tree is still searched.
        tryHost([&] { found = FindTemplateName(document, tree, name); });
        if (IsNull(found))
            continue;
        // Written only when the name is found, which is why the callers here start with false.
        if (isVisible)
            *isVisible = tree == TemplateTree::visible;
        break;
    }
    return found;
}

bool IsTemplateVisible(PDDoc document, const FormString& name)
{
    bool isVisible = false;
    // A name that stands in both trees counts as hidden, since the hidden tree is searched first.
    return !IsNull(FindTemplate(document, name, &isVisible)) && isVisible;
}

std::int32_t CountTemplates(PDDoc document)
{
    return static_cast<std::int32_t>(listAll(document).size());
}

FormString GetTemplateNameAt(PDDoc document, std::int32_t index)
{
    // Both trees are listed anew for each call, so an index holds only until a template is added,
    // removed, hidden or shown.
    const std::vector<NamedTemplate> all = listAll(document);
    return index >= 0 && index < static_cast<std::int32_t>(all.size()) ? all[index].name
                                                                       : FormString{};
}

FormString GetPageTemplateName(PDPage page)
{
    CosObj dictionary = PDModel.getPageCosObj(page);
    for (const NamedTemplate& known :
        ListTemplateNames(PDModel.getPageDoc(page), TemplateTree::visible))
        if (Cos.objectsEqual(known.dictionary, dictionary))
            return known.name;
    return {};
}

bool SetPageTemplateName(PDDoc document, const FormString& name, PDPage page)
{
    return tryHost([&] {
        // The old name has to be read before the new one is put in: afterwards the page stands
        // under both, and the lookup could return either. When the name stays the same, removing
        // the old one would undo the call, hence the comparison.
        const FormString oldName = GetPageTemplateName(page);
        PutTemplateName(document, TemplateTree::visible, name, PDModel.getPageCosObj(page));
        if (oldName && !(oldName == name))
            RemoveTemplateName(document, TemplateTree::visible, oldName);
    }) == 0;
}

bool RemoveTemplateName(PDDoc document, const FormString& name)
{
    bool isVisible = false;
    if (IsNull(FindTemplate(document, name, &isVisible)))
        return false;
    return tryHost([&] {
        // Only the tree in which the name was found loses it. If both have it, the hidden template
        // goes and the visible one remains.
        RemoveTemplateName(
            document, isVisible ? TemplateTree::visible : TemplateTree::hidden, name);
    }) == 0;
}

bool SetTemplateVisible(PDDoc document, const FormString& name, bool visible)
{
    // An unknown name counts as not visible: hiding it answers true at once, while showing it goes
    // on to ShowTemplate.
    if (visible == IsTemplateVisible(document, name))
        return true;
    return visible ? ShowTemplate(document, name) : HideTemplate(document, name);
}

void PageTemplatesCommand(void*)
{
    ViewDoc view = PeluView.getActiveViewDoc();
    PeluView.clearSelection(view, true); // ends what is being edited
    RunPageTemplatesDialog(view);
}

bool PageTemplatesEnabled(void*)
{
    ViewDoc view = PeluView.getActiveViewDoc();
    return view && !PeluView.isViewDocExternal(view) && CanEditFormFields(nullptr, view);
}
