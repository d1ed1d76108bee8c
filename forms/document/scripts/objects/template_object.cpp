#include "forms/document/scripts/objects/script_aggregates.h"
#include "forms/document/scripts/objects/script_call.h"
#include "forms/document/scripts/objects/script_members.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/templates/page_templates.h"
#include "forms/fields/templates/template_spawning.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/engine_ready.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/held_page.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <map>
#include <unordered_map>

namespace {

// What an object of class "Template" is made from.
struct TemplateRecord {
    PDDoc document;
    const char* name; // a PDF text
};

struct CachedTemplate {
    FormString name;
    ScriptObject object;
};

// The objects are held until their document goes: there are no more of them than it has templates.
std::unordered_map<PDDoc, std::map<std::u16string, CachedTemplate>>& cache()
{
    static auto* all = new std::remove_reference_t<decltype(cache())>;
    return *all;
}

FormString templateNameOf(const ScriptCall& call)
{
    const auto* name
        = static_cast<const FormString*>(ESHFT.getPrivateData(call.object(), "TemplateData"));
    if (!name)
        FailScriptCall(ScriptError::failed);
    return *name;
}

// Null when the document has no such template.
ScriptObject findTemplateObject(const ScriptCall& call, const FormString& name)
{
    TemplateRecord record{call.document(), name.data()};
    return name ? ESHFT.newObjectFromCreator(call.context(), "Template", &record) : nullptr;
}

FormString checkedName(const FormString& name)
{
    if (name.isEmpty())
        FailScriptCall(ScriptError::wrongType, "cName");
    return name.as(FormString::pdfText);
}

// Spawning

struct Spawning {
    std::int32_t page = -1;
    bool rename = true;
    bool overlay = true;
    ScriptObject content = nullptr;

    std::vector<Parameter> parameters()
    {
        return {{"nPage", page}, {"bRename", rename}, {"bOverlay", overlay}, {"oXObject", content}};
    }
};

void SpawnTemplate(ScriptCall& call, const FormString& name, Spawning how)
{
    call.requirePermission(permissionForm, spawnTemplateOperation);
    const PDDoc document = call.document();
    if (const std::int32_t count = PDModel.getPageCount(document);
        how.page < 0 || how.page >= count) {
        how.page = count;
        how.overlay = false;
    }
    // It would say something else on a page that somebody has signed.
    if (how.overlay && HasSignedField(document))
        FailScriptCall(ScriptError::notAllowed);

    FormString prefix;
    if (how.rename) {
        prefix = FormString::plain("P" + std::to_string(how.page) + ".");
        prefix.append(name).append(GetNameSeparator(name));
    }
    CosObj content = GetScriptObjectCosObj(how.content);
    call.reportHostErrorsAs(ScriptError::hostError);
    if (!SpawnPageFromTemplate(document, document, name, how.overlay ? how.page : how.page - 1,
            spawnContent | spawnAnnots | (how.overlay ? spawnOverPage : spawnNewPage), prefix,
            &content))
        FailScriptCall(ScriptError::refusedArgument);
    call.checkAlive();
    call.answer(Cos.getObjectType(content) == CosKind::stream
            ? NewCosScriptObject(call.context(), "CosObj", document, content)
            : nullptr);
}

// Members of a Template

void getName(ScriptCall& call)
{
    call.answer(templateNameOf(call));
}

void getHidden(ScriptCall& call)
{
    call.answer(!IsTemplateVisible(call.document(), templateNameOf(call)));
}

void setHidden(ScriptCall& call)
{
    call.requirePermission(permissionPage, modifyOperation);
    const bool hides = call.toBool();
    if (hides && HasSignedField(call.document()))
        FailScriptCall(ScriptError::notAllowed);
    SetTemplateVisible(call.document(), templateNameOf(call), !hides);
}

void spawn(ScriptCall& call)
{
    const FormString name = templateNameOf(call);
    call.requirePermission(permissionForm, spawnTemplateOperation);
    Spawning how;
    call.parse(how.parameters());
    SpawnTemplate(call, name, how);
}

void describe(ScriptCall& call)
{
    call.answer(
        FormString::plain("[object Template=\"").append(templateNameOf(call)).appendCString("\"]"));
}

constexpr ScriptMember templateMembers[] = {
    ReadOnly<getName>("name"),
    Property<getHidden, setHidden>("hidden"),
    Method<spawn>("spawn"),
    Method<describe>("toString"),
    Method<describe>("valueOf"),
};

ScriptObject CreateTemplateObject(ScriptContext context, void* data)
{
    const auto [document, bytes] = *static_cast<const TemplateRecord*>(data);
    const FormString name = FormString(bytes, FormString::detect).as(FormString::pdfText);
    if (Cos.getObjectType(FindTemplate(document, name)) == CosKind::null)
        return nullptr;
    CachedTemplate& cached = cache()[document][name.units()];
    if (cached.object)
        return cached.object;

    const StScriptContext bracket{context};
    cached = {name, ESHFT.newObjectOfClass(context, false, "Template", nullptr)};
    DefineScriptMembers(cached.object, templateMembers);
    ESHFT.attachObjectData(cached.object, document);
    ESHFT.setPrivateData(cached.object, "TemplateData", &cached.name);
    ESHFT.finishObject(context, cached.object);
    return cached.object;
}

void OnDocumentGone(PDDoc document, void*)
{
    if (const auto gone = cache().extract(document))
        for (const auto& [name, cached] : gone.mapped()) {
            MarkScriptObject(cached.object, "Dead");
            ESHFT.releaseObject(cached.object);
        }
}

// Members of the Doc

void getTemplates(ScriptCall& call)
{
    const PDDoc document = call.document();
    std::vector<ScriptValue> objects;
    for (std::int32_t i = 0, count = CountTemplates(document); i < count; ++i)
        objects.push_back(ESHFT.newObjectValue(
            call.context(), true, findTemplateObject(call, GetTemplateNameAt(document, i))));
    if (objects.empty())
        return call.answerNull();
    call.answer(objects);
}

void getTemplate(ScriptCall& call)
{
    FormString name;
    call.parse({{"cName", name, Parameter::required}});
    call.answer(findTemplateObject(call, checkedName(name)));
}

void createTemplate(ScriptCall& call)
{
    call.requireBatchOrConsole();
    if (!CanEditFormFields(call.document(), nullptr))
        FailScriptCall(ScriptError::notAllowed);
    FormString name;
    std::int32_t pageIndex = 0;
    call.parse({{"cName", name, Parameter::required}, {"nPage", pageIndex}});
    name = checkedName(name);
    const PDDoc document = call.document();
    if (pageIndex < 0 || pageIndex >= PDModel.getPageCount(document))
        FailScriptCall(ScriptError::wrongType, "nPage");
    const HeldPage page = HeldPage::own(PDModel.acquirePage(document, pageIndex));
    if (!SetPageTemplateName(document, name, page.get()))
        call.fail();
    call.answer(findTemplateObject(call, name));
}

void removeTemplate(ScriptCall& call)
{
    call.requireBatchOrConsole();
    call.requirePermission(permissionPage, removeOperation);
    call.requirePermission(permissionForm, spawnTemplateOperation);
    FormString name;
    call.parse({{"cName", name, Parameter::required}});
    RemoveTemplateName(call.document(), name.as(FormString::pdfText));
}

void getNumTemplates(ScriptCall& call)
{
    call.answer(CountTemplates(call.document()));
}

void getNthTemplate(ScriptCall& call)
{
    std::int32_t index = 0;
    call.parse({{"nIndex", index}});
    if (const FormString name = GetTemplateNameAt(call.document(), index))
        return call.answer(name);
    call.answerNull();
}

void spawnPageFromTemplate(ScriptCall& call)
{
    FormString name;
    Spawning how;
    std::vector<Parameter> parameters = how.parameters();
    parameters.insert(parameters.begin(), {"cTemplate", name, Parameter::required});
    call.parse(parameters);
    SpawnTemplate(call, name.as(FormString::pdfText), how);
}

constexpr ScriptMember docMembers[] = {
    ReadOnly<getTemplates>("templates"),
    Method<getTemplate>("getTemplate"),
    Method<createTemplate>("createTemplate"),
    Method<removeTemplate>("removeTemplate"),
    ReadOnly<getNumTemplates>("numTemplates"),
    Method<getNthTemplate>("getNthTemplate"),
    Method<spawnPageFromTemplate>("spawnPageFromTemplate"),
};

void RegisterDocTemplateMembers(ScriptContext, ScriptObject doc)
{
    DefineScriptMembers(doc, docMembers);
}

void OnScriptEngineReady()
{
    ESHFT.registerDocObjectCreator(hostCallback<RegisterDocTemplateMembers>(), "Doc", 0);
    ESHFT.registerObjectCreator(hostCallback<CreateTemplateObject>(), "Template");
    PeluView.registerNotification(
        HostNotification::docGoesAway, extensionID, hostCallback<OnDocumentGone>(), nullptr);
}

}

void InitTemplateObjects()
{
    WhenScriptEngineIsReady<OnScriptEngineReady>();
}
