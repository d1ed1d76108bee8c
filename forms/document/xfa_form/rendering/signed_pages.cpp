#include "forms/document/xfa_form/rendering/signed_pages.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/document/xfa_output/formfields/records/page_reset.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/queries/field_visiting.h"

std::set<std::string> FindXFAFieldsUnlikePages(piDocumentContext& form)
{
    std::set<std::string> names;
    const PDDoc document = form.getDocument();
    XFAFormModelImpl* const model = GetXFAFormModel(form.getAppModel());
    if (!document || !model || form.needsDynamicRender(true))
        return names;
    // All of them are the form's own until somebody signs.
    const auto noted = ReadNotedFormPages(document);
    if (!noted || !noted->areAllThere || HasOwnXFAPages(document))
        return names;
    VisitFormFields(model, [&](XFANodeImpl& field) {
        XFANodeImpl* const parent = field.getParent();
        XFANodeImpl* const group
            = parent && parent->getTag() == XFATag::exclGroup ? parent : nullptr;
        const bool isOnPage = GetBoundField(&field) || (group && GetBoundField(group));
        const XFAPresence presence = GetXFAEffectivePresence(field);
        // An invisible one leaves its place empty, as its widget does.
        if (presence != XFAPresence::invisible && isOnPage != (presence == XFAPresence::visible))
            names.emplace((group ? *group : field).getSOMName().view());
        return true;
    });
    return names;
}

std::set<std::string> FindXFASignaturesOutOfSight(piDocumentContext& form)
{
    std::set<std::string> names;
    const PDDoc document = form.getDocument();
    const bool isLive = form.needsDynamicRender(true);
    for (const CosObj dictionary : document ? FindSignedFields(document) : std::vector<CosObj>()) {
        CPDField* const field
            = GetOrCreateFieldForDict(GetAllFields(document, true), dictionary, false);
        if (!field || IsFieldOfOthers(*field, form.getAppModel()))
            continue;
        const XFANode node = field->getXFANode(true);
        if (!node || (isLive && GetXFAEffectivePresence(*node) != XFAPresence::visible))
            names.emplace(XQStringFromFormString(field->getFullName()).view());
    }
    return names;
}

namespace {

void tellOfNew(piDocumentContext& form, const char* key, std::set<std::string> now,
    std::set<std::string>& told)
{
    std::string added;
    for (const std::string& name : now)
        if (!told.contains(name))
            added += (added.empty() ? "\"" : ", \"") + name + '"';
    told = std::move(now);
    const ViewDoc view = PeluView.findViewDoc(form.getDocument());
    if (added.empty() || !view || !form.loading().isWatched)
        return;
    CAS::Text message = MakeUIStringTextByKey(key);
    message.replaceCString("%1", NewASTextFromXQString(xqString(added)));
    ShowNoteText(view, message);
}

}

void TellOfXFAFieldsUnlikePages(piDocumentContext& form, std::set<std::string>& told)
{
    tellOfNew(form, "$$$/Forms/SignedPages/Presence", FindXFAFieldsUnlikePages(form), told);
}

void TellOfXFASignaturesOutOfSight(piDocumentContext& form, std::set<std::string>& told)
{
    tellOfNew(form, "$$$/Forms/SignedPages/Signature", FindXFASignaturesOutOfSight(form), told);
}
