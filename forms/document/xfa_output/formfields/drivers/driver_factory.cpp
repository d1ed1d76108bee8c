/*
 * Chooses the driver from two options and hands on the same four arguments to each.
 */
#include "forms/document/xfa_output/formfields/drivers/driver_factory.h"

#include "forms/document/xfa_output/formfields/drivers/conversion_driver.h"

std::unique_ptr<AFDriver> CreateFormFieldDriver(const RenderOptions& options,
    XFAAppModelImpl* appModel, XFALogMessenger messenger, XFATemplateResolver resolver)
{
    // Asked first, so a dynamic form gets the recording driver even when its script model is
    // "none".
    if (options.isDynamic)
        return NewLayoutRecordingDriver(options, appModel, messenger, resolver);
    if (options.scriptModel == "none"_xq)
        return std::make_unique<FCDriver>(options, appModel, messenger, resolver);
    return std::make_unique<AFDriver>(options, appModel, messenger, resolver);
}
