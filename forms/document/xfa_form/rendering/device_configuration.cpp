/*
 * Puts the device configuration of the application in the place of the one that a form brings, as
 * long as the form has no layout.
 */
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/host/files/path.h"
#include "forms/xfa/config/device/device_model.h"

namespace {

// Looks at direct children only and goes by the local name, so a namespace prefix makes no
// difference. The first match counts.
xqElementImpl* findChild(xqNodeImpl& parent, const char* name)
{
    for (xqNode child = parent.getFirstChild(); child; child = child->getNextSibling())
        if (xqElementImpl* const element = asElement(child.get());
            element && element->getLocalName().view() == name)
            return element;
    return nullptr;
}

xqFileId configurationFile()
{
    constexpr std::int32_t ofApplication = 1, resources = 38;
    CAS::Path path;
    if (path.fromHostFolder(ofApplication, resources, true) != 0)
        return {};
    path.appendName("zorvikpdf.xdc");
    return xqFileId::fromHostPath(path.fileSystem(), path.handle());
}

}

void LoadXFADeviceConfiguration(piDocumentContext& form)
{
    // The layout keeps a pointer to the barcode resolver made from this model, so the model isn't
    // exchanged under it.
    if (form.rendering().getLayout())
        return;
    XFAAppModelImpl& appModel = *form.getAppModel();
    // What a file brings describes another device.
    if (XDCModelImpl* own = GetXDCModel(appModel))
        own->detach(XFADispatchers::release);
    // The model of the form is gone by now: if the application has no file, the form goes on
    // without either.
    const xqFileId file = configurationFile();
    if (!file.exists())
        return;
    xqStreamFile stream(file, {});
    const xqElement content = ParseXMLFragment(*appModel.getXMLDocument(), stream);
    xqElementImpl* const xdp = findChild(*content, "xdp");
    if (xqElementImpl* const xdc = xdp ? findChild(*xdp, "xdc") : nullptr) {
        // What is merged is the node that appendChild gives back, inside the form's own XML, not
        // the one that was found in the parsed fragment.
        const xqNode own = appModel.getXMLElement()->appendChild(xdc);
        appModel.mergePacket(*asElement(own.get()), {});
    }
}
