#pragma once

#include "forms/document/xfa_form/display/page_space.h"
#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/xfa/layout/pass/form_layout.h"

// While it lives, the driver paints the laid-out form on a port of the host's, on which that draws
// a page of the document.
class XFAPagePainting {
public:
    XFAPagePainting(
        TOQDriver& driver, XFAFormLayout& layout, const XFAPageSpace& space, TOQPortRecord* port)
        : port_(port)
        , matrix_(Toq().port.GetMatrix(port))
        , lent_(driver, port)
        , env_(layout.getLayoutEnv())
    {
        Toq().port.SetMatrix(port, space.toPort(matrix_));
        env_.isDeviceDrawing = true; // the selection belongs to the editor's text alone
    }
    ~XFAPagePainting()
    {
        env_.isDeviceDrawing = false;
        Toq().port.SetMatrix(port_, matrix_);
    }
    XFAPagePainting(const XFAPagePainting&) = delete;

private:
    TOQPortRecord* port_;
    TOQMatrix matrix_;
    TOQDriver::PortScope lent_;
    XFAInteractiveLayoutEnv& env_;
};
