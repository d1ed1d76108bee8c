#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/xfa/dom/values/attribute.h"

// The value of an attribute that is an angle: 0 to 360 degrees.
class XFARotateImpl final : public XFAAttributeImpl {
public:
    XFA_CLASS_ID(31870, XFAAttributeImpl)

    // XFAError::malformedValue for what is no finite number.
    explicit XFARotateImpl(const xqString& degrees);

    xqAngle getAngle() const { return angle_; }
    double getDegrees() const { return angle_.getDegreesFraction(); }
    xqString toString() const override;
    XFAAttribute newValue(const xqString& text) const override;

private:
    xqAngle angle_;
};

XFAAttribute CreateXFARotate(const xqString& degrees);
