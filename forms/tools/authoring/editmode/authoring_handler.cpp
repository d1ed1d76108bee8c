#include "forms/tools/authoring/editmode/authoring_handler.h"

#include "forms/host/tables/host_callback.h"
#include "pellumo/api/core_tool.h"

namespace {

template <auto operation> struct Forward;

template <class Result, class... Parameters,
    Result (CAVAuthoringHandler::*operation)(Parameters...)>
struct Forward<operation> {
    static Result call(AuthoringHandlerRecord* record, Parameters... arguments)
    {
        return (static_cast<CAVAuthoringHandler*>(record->clientData)->*operation)(arguments...);
    }
};

template <auto operation> auto forward()
{
    return hostCallback<Forward<operation>::call>();
}

void destroy(AuthoringHandlerRecord* record)
{
    delete static_cast<CAVAuthoringHandler*>(record->clientData);
}

}

CAVAuthoringHandler::CAVAuthoringHandler()
{
    using Self = CAVAuthoringHandler;
    handlerRecord_ = {
        .clientData = this,
        .getToolbarDescription = forward<&Self::getToolbarDescription>(),
        .getDocAuthoringFlags = forward<&Self::getDocAuthoringFlags>(),
        .getAnnotTypes = forward<&Self::getAnnotTypes>(),
        .getAnnotAuthoringFlags = forward<&Self::getAnnotAuthoringFlags>(),
        .createAtPoint = forward<&Self::createAtPoint>(),
        .createInRect = forward<&Self::createInRect>(),
        .moveAnnot = forward<&Self::moveAnnot>(),
        .resizeAnnot = forward<&Self::resizeAnnot>(),
        .deleteAnnot = forward<&Self::deleteAnnot>(),
        .canCopyAnnot = forward<&Self::canCopyAnnot>(),
        .copyAnnot = forward<&Self::copyAnnot>(),
        .canPasteAnnot = forward<&Self::canPasteAnnot>(),
        .pasteAnnot = forward<&Self::pasteAnnot>(),
        .destroyAnnotCopy = forward<&Self::destroyAnnotCopy>(),
        .destroy = hostCallback<destroy>(),
        .addContextMenuItems = forward<&Self::addContextMenuItems>(),
        .callbacks16To18 = {forward<&Self::onHostCallback16>(), forward<&Self::onHostCallback17>(),
            forward<&Self::onHostCallback18>()},
        .callback19 = forward<&Self::onHostCallback19>(),
        .getMinimumAnnotSize = forward<&Self::getMinimumAnnotSize>(),
    };
}

void CAVAuthoringHandler::registerWithHost()
{
    PeluViewUserInterface.registerAuthoringHandler(&handlerRecord_);
}

PDAnnot CAVAuthoringHandler::pasteAnnot(ViewDoc, PDPage, const FixedPoint*, PDAnnotCopy)
{
    return CoreTool.getNullAnnot();
}
