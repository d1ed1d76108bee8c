#pragma once

#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/document/xfa_output/base/shapes/paths.h"
#include "forms/document/xfa_output/toq/paint/image_store.h"
#include "forms/document/xfa_output/toq/paint/port.h"

enum class TOQTarget { none, print, screen };

// Paints laid-out pages on a port of the host's graphics manager. It has a port only while somebody
// lends it one, and draws nothing without.
class TOQDriver : public DeviceDriver {
public:
    TOQDriver(const RenderOptions& options, XFAAppModelImpl* appModel, XFALogMessenger messenger,
        XFATemplateResolver resolver);
    ~TOQDriver() override;

    class PortScope {
    public:
        PortScope(TOQDriver& driver, TOQPort port)
            : driver_(driver)
            , before_(std::exchange(driver.port_, port))
        {
        }
        ~PortScope() { driver_.port_ = before_; }
        PortScope(const PortScope&) = delete;

    private:
        TOQDriver& driver_;
        TOQPort before_;
    };

    // What is only for the other one isn't drawn. With none, everything is.
    TOQTarget target = TOQTarget::none;

    // Draws of one page what touches that rectangle of it; nothing for an empty one.
    virtual void renderPageRect(
        XFALayout& layout, const xqMeasureRect& updateRect, std::size_t pageIndex);

    bool isNodeRendered(XFANodeImpl& node) override;
    bool drawHyperlink(const XFATextRun& run, bool isUntransformed) override;
    void rectangleHook(const xqMeasureRect& rect) override { textClip_ = rect; }
    bool drawImage() override;

    // The texts of a turned object are laid out upright: where that part of them is drawn.
    xqMeasureRect turnWithText(xqMeasureRect rect) const;

protected:
    TOQPort getPort() const { return port_; }

    void renderLeafNode(XFALayoutNodeImpl& node) override;

    bool strokeLine(const XFALineShape& line) override;
    bool fillArc(const XFAArcShape& arc, const XFAFillShape& fill) override;
    bool strokeArc(const XFAArcShape& arc) override;
    bool fillPolygon(std::span<const xqMeasurePoint> points, const XFAEdge& edge) override;
    bool fillRectangle(const XFAOutline& outline, const XFAFillShape& fill) override;
    bool strokeSimpleRectangle(const XFAOutline& outline) override;
    bool strokeRectangle(const XFAOutline& outline) override;
    bool canFillPolygons() const override { return true; }
    bool usesLineBevels() const override { return false; }

    // Nothing is painted outside a rectangle of the page, as long as it lives.
    class ClipScope {
    public:
        ClipScope(TOQDriver& driver, const xqMeasureRect& rect);

    private:
        std::optional<TOQGSaveGuard> guard_;
    };

private:
    struct PathPoint {
        float x, y;
    };
    PathPoint at(const xqMeasurePoint& point) const;
    float lengthOf(const xqMeasurement& length, XFADeviceUnits::Category category) const;
    void setColour(XFARGB colour, bool isLine);
    void setPen(const XFAEdge& edge);
    void setDash(XFAStroke stroke, float width);
    // The paint for a rectangle on the page; the radius is that of a round gradient.
    void setFillPaint(const XFADrawingBox& area, const XFAFillShape& fill, float radius);
    void trace(const XFAPath& path);
    void traceArc(const XFAArcShape& arc);
    void clipText();
    void clipTo(const xqMeasureRect& rect);
    // Around whatever paints: nothing happens without a port.
    template <class Paint> void paint(TOQContent kind, Paint draw)
    {
        if (port_)
            PaintWithToq([&] {
                const TOQGSaveGuard guard(port_);
                Toq().port.SetOptions(port_, kind);
                Toq().port.SetAlpha(port_, getOpacity());
                draw(Toq().port);
            });
    }

    XFADeviceUnits units_;
    TOQPort port_ = nullptr; // lent
    xqMeasureRect textClip_; // all 0 for none
    TOQImageStore images_;
};
