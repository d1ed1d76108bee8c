#pragma once

#include "forms/document/xfa_output/formfields/drivers/af_driver.h"

#include <memory>

// The driver that writes a form into its document, as the options say how: bit by bit for one that
// is laid out anew while people fill it in, as a plain form for one without a script model.
std::unique_ptr<AFDriver> CreateFormFieldDriver(const RenderOptions& options,
    XFAAppModelImpl* appModel, XFALogMessenger messenger, XFATemplateResolver resolver);
// A driver of the first kind.
std::unique_ptr<AFDriver> NewLayoutRecordingDriver(const RenderOptions& options,
    XFAAppModelImpl* appModel, XFALogMessenger messenger, XFATemplateResolver resolver);
