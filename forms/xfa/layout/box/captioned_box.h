#pragma once

#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/layout/box/render_proxy_box.h"
#include "forms/xfa/layout/environment/text_display.h"

#include <memory>

// The caption of a box, while it has one.
struct XFABoxCaption {
    XFAPlacement placement = XFAPlacement::left;
    XFAPresence presence = XFAPresence::visible;
    std::optional<xqMeasurement> reserve; // positive
    xqRef<XFAOMRADisplayImpl> display; // the pieces of a cut object share it
    xqTextPosn start, end; // of what this box shows
    std::optional<xqMeasureRect> piece; // in the display's space, once the object is cut
};

// A field, a draw or an exclusion group: it can have a caption. Where caption and content stand is
// for each kind to say, in `place`.
//
// Nothing has a caption that has none visible or invisible, except that an inline one has a text
// but no room: `caption_` is there then, and hasCaption is false.
class XFABoxModelCaptionableImpl : public XFABoxModelRenderProxyImpl {
public:
    static constexpr xqClassId classId = 31508;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelRenderProxyImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelCaptionableImpl(XFALayoutEnv& env, bool allowsRenderCache = false)
        : XFABoxModelRenderProxyImpl(env)
        , allowsRenderCache_(allowsRenderCache)
    {
    }

    void resetLayout() override;
    void setContentSize(const xqMeasurement&, const xqMeasurement&) override { }
    xqMeasurement getCaptionHeight() const override;
    xqString getCaptionText(const char* format) const override;
    bool drawCaption(const XFATextDrawing& drawing) override;
    bool isCaptionOverflowing() const override;
    std::int32_t getDisplayMarker() const override;
    const XFABoxCaption* getCaption() const { return caption_.get(); } // null without a text
    // Answers isSplitPiece. For editors of captions.
    bool setCaptionTextRange(const xqTextPosn& start, const xqTextPosn& end);

protected:
    bool readsGrowability() const override { return true; }
    bool allowsRenderCache() const override { return allowsRenderCache_; }
    xqMeasureRect getContentRect() const override; // the stored one only with a caption
    xqMeasureRect getWidgetRect() const override;

    void readCaption(); // for `prepare`
    // Wraps the caption's text to these limits, and gives its size: 0 without one. A negative
    // maximum is none.
    struct TextLimits {
        xqMeasurement minWidth, maxWidth, minHeight, maxHeight;
    };
    struct TextSize {
        xqMeasurement width, height;
    };
    TextSize measureCaption(const TextLimits& limits);
    void fitCaptionToRect(); // its lines are aligned in captionRect_
    bool isTextOverflowing(const xqMeasureRect& room, const TextSize& text) const;

    std::unique_ptr<XFABoxCaption> caption_;

private:
    bool allowsRenderCache_;
};

// To which sizes a text is wrapped; a negative maximum is none.
void SetXFATextLimits(xqTextRegion& region, const xqMeasurement& minWidth,
    const xqMeasurement& maxWidth, const xqMeasurement& minHeight, const xqMeasurement& maxHeight);
// All of it, or the piece of a cut object, in that room. False when something was left out.
bool DrawXFAText(XFALayoutEnv& env, XFATextDrawing drawing, XFAOMRADisplayImpl& text,
    const std::optional<xqMeasureRect>& piece, const xqMeasureRect& room, std::int32_t degrees);
// Between two positions of it, as "plain", "html" or "rtf"; empty for any other format.
xqString ExportTextRange(const char* format, const xqTextPosn& start, const xqTextPosn& end);
