#pragma once

class xqFontItem;

// A font of no particular size, as lines of text see it: stretched by a horizontal and a vertical
// scale. It doesn't own the font, and may have none.
class xqTextDispFontWrapper {
public:
    xqTextDispFontWrapper() = default;
    xqTextDispFontWrapper(const xqFontItem* font, double horizontalScale, double verticalScale)
        : font_(font)
        , horizontalScale_(horizontalScale)
        , verticalScale_(verticalScale)
    {
    }

    const xqFontItem* getFont() const { return font_; }
    double getHorizontalScale() const { return horizontalScale_; }
    double getVerticalScale() const { return verticalScale_; }

private:
    const xqFontItem* font_ = nullptr;
    double horizontalScale_ = 1;
    double verticalScale_ = 1;
};
