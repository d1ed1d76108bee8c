#pragma once

#include "forms/document/xfa_form/above/scripts.h"
#include "forms/xfa/dom/model/app_model.h"
#include "pellumo/api/eshft.h"

// The objects of the JavaScript engine that stand for those of XFA. Each tree and each pseudo model
// has one, so that scripts can compare them and store things on them. All wrappers of an
// application model keep each other alive, and that model; those of a document's form stay until
// they are released.

struct XFAScriptLibrary;

enum class XFAWrapperUse {
    object,
    run, // the scope of one script; under the older scoping that is the object's own wrapper
    scriptObject, // a new scope for the script of a "variables" element
};

ScriptObject GetXFAScriptObject(
    ScriptContext context, XFAObjectImpl& object, XFAAppModelImpl& appModel, XFAWrapperUse use);

// Null for what is no wrapper, or has been forgotten.
XFAObjectImpl* GetWrappedObject(ScriptObject wrapper);
XFAAppModelImpl* GetWrappedAppModel(ScriptObject wrapper);
XFAScriptLibrary* GetWrappedLibrary(ScriptObject wrapper);

// Whether the template asks for strict scoping, or is new enough to have it.
bool HasStrictScoping(XFAAppModelImpl& appModel);

// Scripts that still hold these wrappers get nothing from them afterwards.
void ForgetScriptObjectsOfSubtree(XFANodeImpl& node, XFAAppModelImpl& appModel);
