/*
 * Describes the `sourceSet` packet to the packet code, finds or makes its model, and opens the
 * sources that are not delayed.
 */
#include "forms/xfa/config/sources/source_set.h"

#include "forms/xfa/config/sources/source.h"
#include "forms/xfa/dom/names/namespaces.h"

const XFAPacketKind XFASourceSetModelImpl::kind{XFATag::sourceSet, XFANamespace::sourceSetBase,
    "2.8", 28, GetXFASourceSetSchema, [](XFAVersion version) -> XFAVersion {
        // Maps a version to the nearest step that is listed here: 30 gives 28, 27 gives 24, and 25
        // gives 10.
        return version >= 28 ? 28 : version >= 26 ? 24 : 10;
    }};

xqRef<XFASourceSetModelFactoryImpl> NewXFASourceSetModelFactory()
{
    return makeRef<XFASourceSetModelFactoryImpl>();
}

XFASourceSetModelImpl* GetXFASourceSetModel(XFAAppModelImpl& appModel, XFACreate create)
{
    return GetXFAPacketModel<XFASourceSetModelFactoryImpl>(appModel, create, XFAAmongSeveral::last);
}

void OpenImmediateXFASources(XFASourceSetModelImpl* model)
{
    if (!model)
        return;
    // Children of other classes are skipped. The grammar's default for delayedOpen is "0", so a
    // source without `connect` is opened too.
    for (XFANodeImpl* child : model->children())
        if (auto* source = castObject<XFASourceImpl>(child);
            source && source->getElement(XFATag::connect)->getText(XFATag::delayedOpen) == "0")
            source->open();
}
