/*
 * Adds the global XMLData to a script context. parse builds a fresh application model, lets its
 * data model load the text and returns the wrapper of that data model. applyXPath goes from such a
 * wrapper back to its XML node, evaluates the path there and turns the outcome into a script
 * value. Both turn failures of the XML side into script errors. A wrapped node can also be written
 * out as XML.
 */
#include "forms/document/net/host_protocol.h"
#include "forms/document/scripts/above/xfa_scripts.h"
#include "forms/document/scripts/objects/script_call.h"
#include "forms/document/xfa_scripts/javascript/wrapper_members.h"
#include "forms/document/xfa_scripts/javascript/wrappers.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/document.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/query/xpath.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/above/xfa_template.h"
#include "forms/host/script_engine/ces.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/model/data_factory.h"
#include "forms/xfa/dom/tree/lists.h"
#include "pellumo/api/core_tool.h"

// `XMLData`: any script may load XML into a data model of its own, which lives as long as the
// script holds any of its objects.

namespace {

// The objects of the new model treat names as those of the calling form do.
void copyScriptBehaviour(XFAAppModelImpl& appModel)
{
    using enum XFACompatibilityFlag;
    XFATemplateModelImpl* form = GetXFATemplateModel(
        ESHFT.getObjectDoc(ESHFT.getThisObject(ESHFT.getCurrentContext(), 1)));
    if (!form || form->isCompatibilityFlagSet(v35Scripting))
        return;
    XFATemplateModelImpl* copy = GetXFATemplateModel(&appModel, true);
    copy->setCompatibilityFlag(v27Scripting, form->isCompatibilityFlagSet(v27Scripting));
    // Without the flag the scoping is strict anyway, so these values matter only beside it.
    if (form->isCompatibilityFlagSet(v27Scripting))
        for (const xqString& value : form->getPIValues("pellumo"_xa, "JavaScript"_xq))
            copy->addPIValue("pellumo"_xa, "JavaScript"_xq, value);
}

bool load(ScriptObject object, ScriptObject arguments, ScriptValue result)
{
    strictExternalEntities = CoreTool.isBehaviorSwitchOn("3349966", false);
    const auto appModel = makeRef<XFAAppModelImpl>();
    const auto factory = makeRef<XFADataModelFactoryImpl>();
    factory->setDefaultAttributes(true);
    appModel->addFactory(factory);
    appModel->newDocument();

    const piProtocol::ActingFor actingFor(GetHostProtocol(), ESHFT.getObjectDoc(object));
    const XFAModelImpl::Loading loading(*appModel);
    // Comes before the first wrapper is asked for, since the record of a model reads these
    // settings once and keeps them.
    copyScriptBehaviour(*appModel);
    // The record made here holds the model after appModel goes out of scope; for a model without a
    // document context it ends when the root is collected.
    const CES::Object root(
        GetXFAScriptObject(ESHFT.getObjectContext(object), *appModel, *appModel));
    const CES::Object data(root.prop("data"));
    data.prop("loadXML").call1(CES::Val::fromObjectHandle(arguments), {}, true);
    ESHFT.setObjectResult(result, data.handle());
    return true;
}

bool XMLDataParse(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result)
{
    std::string message;
    try {
        return RaisingEngineErrors(object, name, [&] { return load(object, arguments, result); });
    } catch (const CES::Val& thrown) {
        // Reading extMessage from the thrown value may itself throw; the error is then raised with
        // an empty message.
        try {
            message = thrown.prop("extMessage").get().toStdString();
        } catch (const CES::Val&) {
        }
    }
    return ESHFT.raiseError(object, name, arguments, ScriptError::failed, message.c_str());
}

// An empty node set gives null and a single node gives that node itself, so the result for `//g`
// can equal d.r.g; two or more give a list. Nodes that have no XFA object are left out of it, so
// it may be shorter than the set.
XFAScriptValue valueOf(const xqXPathResultImpl& found)
{
    using Type = xqXPathResultImpl::Type;
    if (found.getResultType() == Type::number)
        return found.getNumberValue();
    if (found.getResultType() == Type::string)
        return xqString(found.getStringValue().view());
    if (found.getResultType() == Type::boolean)
        return found.getBooleanValue();
    if (found.getResultType() != Type::nodeSet || found.getNodes().empty())
        return nullptr;
    if (found.getNodes().size() == 1)
        return XFANodeImpl::ofXMLNode(found.getNodes().front().get());
    const auto list = makeRef<XFATreeListImpl>();
    for (const xqNode& xml : found.getNodes())
        if (XFANodeImpl* node = XFANodeImpl::ofXMLNode(xml.get()))
            list->append(node);
    return list;
}

void XMLDataApplyXPath(ScriptCall& call)
{
    ScriptObject xml = nullptr;
    FormString path;
    call.parse({{"oXML", xml, Parameter::required}, {"cXPath", path, Parameter::required}});
    const XFANode node = castObject<XFANodeImpl>(GetWrappedObject(xml));
    const XFAAppModel appModel = GetWrappedAppModel(xml);
    const xqNode context = node ? node->getXMLNode() : nullptr;
    // Besides values that wrap no node, such as {} or a list, nodes with several children are
    // refused: a data model with the one child r passes, while an r that holds k, a, a and g does
    // not.
    if (!context || node->getChildCount() > 1)
        FailScriptCall(ScriptError::wrongType, "oXML");
    try {
        const piProtocol::ActingFor actingFor(GetHostProtocol(), ESHFT.getObjectDoc(call.object()));
        const xqXPathResult found = context->getOwnerDocument()->getXPathEvaluator().evaluate(
            XQStringFromFormString(path), *context,
            xqXPathNSResolverImpl::createFromNode(*context).get());
        ConvertXFAValueToScript(valueOf(*found), call.value(), *appModel);
    } catch (const xqException& error) {
        FailScriptCall(ScriptError::failed, error.getMessageText().c_str());
    }
}

}

bool InstallXMLDataObject(ScriptContext context)
{
    try {
        const CES::Object object("XMLData", context);
        object.defineMethod("parse", XMLDataParse);
        Method<XMLDataApplyXPath>("applyXPath").defineOn(object.handle());
        CES::GetGlobalObject(context).prop("XMLData").set(CES::Val::fromObject(object));
        return true;
    } catch (const CES::Val&) {
        return ESHFT.raiseError(nullptr, "InitXML", nullptr, ScriptError::failed, {});
    }
}

// Returns false and leaves xml alone for what wraps no node, and for nodes that have lost their
// model.
bool SaveScriptNodeAsXML(ScriptObject object, std::string& xml)
{
    const XFANode node = castObject<XFANodeImpl>(GetWrappedObject(object));
    if (!node || !node->getModel())
        return false;
    xqMemoryStreamFile stream;
    node->saveXML(stream);
    xml = stream.getData();
    return true;
}
