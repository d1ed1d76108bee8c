#include "forms/xfa/render/formfields/drivers/driver_factory.h"

// Forms that are laid out anew while people fill them in are written whole each time.

std::unique_ptr<AFDriver> NewLayoutRecordingDriver(const RenderOptions& options,
    XFAAppModelImpl* appModel, XFALogMessenger messenger, XFATemplateResolver resolver)
{
    return std::make_unique<AFDriver>(options, appModel, messenger, resolver);
}
