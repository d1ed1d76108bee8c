#pragma once

#include "forms/xfa/template/properties/color.h"

#include <unordered_map>

// Numbers the colours that a form uses, in the order in which they are first asked for: white is 0
// and black 1.
class XFATemplateResolverImpl final : public xqObjImpl {
public:
    XFA_CLASS_ID(31834, xqObjImpl)

    XFATemplateResolverImpl();

    std::size_t getColorIndex(XFARGB color);
    std::size_t getColorIndex(XFAColorImpl& color) { return getColorIndex(color.getRGB()); }
    std::span<const XFARGB> getColors() const { return colors_; }

private:
    std::vector<XFARGB> colors_;
    std::unordered_map<std::uint32_t, std::size_t> indexes_;
};

using XFATemplateResolver = xqRef<XFATemplateResolverImpl>;
