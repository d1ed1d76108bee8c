#pragma once

#include "forms/engine/graphics/colour.h"
#include "forms/xfa/dom/protos/protoable_node.h"

struct XFARGB {
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;

    static XFARGB clamped(std::int64_t red, std::int64_t green, std::int64_t blue);
    static XFARGB of(const xqGfxColour& colour); // whatever its scale is
    static XFARGB parse(const xqString& text); // "12,34,56"; what it doesn't reach is 0
    xqString format(char separator = ',') const;
    bool operator==(const XFARGB&) const = default;
};

// "color". Without a value it is black, but white in a fill that is no font's.
class XFAColorImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31818, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFARGB getRGB();
    std::uint32_t getRed() { return getRGB().red; }
    std::uint32_t getGreen() { return getRGB().green; }
    std::uint32_t getBlue() { return getRGB().blue; }
    std::int32_t getGrayLevel(); // 0 to 255
    double getBlackPercent() { return (255 - getGrayLevel()) / 2.55; }
    xqString formatValue(char separator) { return getRGB().format(separator); }
    bool equals(XFAColorImpl* other) { return other && getRGB() == other->getRGB(); }

    void setRGB(XFARGB color) { setText(color.format(), XFATag::value); }
    void setRGB(std::uint32_t red, std::uint32_t green, std::uint32_t blue)
    {
        setRGB(XFARGB::clamped(red, green, blue));
    }
    void setValue(const xqString& text) { setRGB(XFARGB::parse(text)); }
    void setRed(std::uint32_t red) { setRGB(red, getGreen(), getBlue()); }
    void setGreen(std::uint32_t green) { setRGB(getRed(), green, getBlue()); }
    void setBlue(std::uint32_t blue) { setRGB(getRed(), getGreen(), blue); }

    XFAAttribute createAttributeValue(XFATag tag, const xqString& text) override;
    XFAAttribute getDefaultAttribute(XFATag tag) override;
    bool isProtoRestricted(XFATag tag) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    // Values never change, so this is good for as long as the node gives that one.
    XFAAttribute parsedFrom_;
    XFARGB parsed_;
};
