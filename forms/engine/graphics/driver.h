#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/engine/fonts/font_instance.h"
#include "forms/engine/graphics/attributes.h"
#include "forms/engine/graphics/dev_info.h"
#include "forms/engine/graphics/font.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

class xqGfxClusterList;
class xqGfxEnv;
class xqGfxStyle;

// An output device. The base keeps what every device has: attributes, origins, rotations and clips,
// the current point, and how lengths become device units. It is used between xqGfxEnv::beginDraw
// and endDraw.
//
// Lengths are given in any unit and kept in the default one. y grows downwards.
class xqGfxDriver : public xqObj {
public:
    static constexpr xqClassId classId = xqGfxDevInfo::anyDriver;

    xqGfxDriver() = default;
    ~xqGfxDriver() override;
    xqGfxDriver(const xqGfxDriver&) = delete;
    xqGfxDriver& operator=(const xqGfxDriver&) = delete;
    xqClassId getClassId() const override { return classId; }

    virtual std::int32_t getMode() const { return mode_; }
    virtual void setMode(std::int32_t mode) { mode_ = mode; }
    std::int32_t getDrawOptions() const { return drawOptions_; }
    virtual void setDrawOptions(std::int32_t options) { drawOptions_ = options; }

    // Lent, and current until another is set or they die. Null selects the default.
    const xqGfxLineAttr* getLineAttr() const { return lineAttr_; }
    const xqGfxFillAttr* getFillAttr() const { return fillAttr_; }
    const xqGfxTextAttr* getTextAttr() const { return textAttr_; }
    const xqGfxFont* getFont() const { return font_; }
    virtual void setLineAttr(const xqGfxLineAttr* attribute);
    virtual void setFillAttr(const xqGfxFillAttr* attribute);
    virtual void setTextAttr(const xqGfxTextAttr* attribute);
    virtual void setFont(const xqGfxFont* font);
    // Null selects the default of the environment's font service, if it has one.
    virtual xqFontInstance getFontInstance();
    virtual void setFontInstance(xqFontInstance instance);
    virtual xqMeasurement getCharSpacing() const { return {}; }
    virtual void setCharSpacing(const xqMeasurement&) { }
    virtual bool canSetCharSpacing() const { return false; }
    virtual void setAuxSpacing(const xqMeasurement&) { } // between words
    virtual bool canSetAuxSpacing() const { return false; }

    // Relative origins, angles and clips start from the current ones. Popping what was never pushed
    // raises GraphicsError::noEarlierOrigin, noEarlierRotation or noEarlierClip.
    void pushOrigin(bool isRelative, const xqMeasurePoint& origin);
    void popOrigin();
    // A device may answer another origin than the one it draws from.
    virtual xqMeasurePoint getOrigin(bool toParent = false) const;
    void pushRotation(
        bool isRelative, xqAngle angle, bool isCentreFromOrigin, const xqMeasurePoint& centre);
    void popRotation();
    xqAngle getRotation(bool toParent = false) const;
    xqMeasurePoint getRotationCentre(bool fromOrigin = false) const;
    xqMeasurePoint rotatePoint(const xqMeasurePoint& point) const;
    void pushClipRect(bool isRelative, xqMeasureRect rect);
    void popClipRect();
    xqMeasureRect getClipRect(bool fromOrigin = false) const; // the whole device without any

    // From the current origin. What the flags mean is the device's.
    xqMeasurePoint getCurrentPoint() const { return currentPoint_ - topOrigin(); }
    void moveTo(const xqMeasurePoint& point) { setAbsCurrentPoint(point + topOrigin()); }
    void lineTo(const xqMeasurePoint& point, std::uint32_t flags = 0);
    void drawLine(const xqMeasurePoint& from, const xqMeasurePoint& to, std::uint32_t flags = 0);
    void drawRect(const xqMeasureRect& rect, std::uint32_t flags = 0);
    virtual void drawText(const xqString& text) { absDrawText(text); }
    virtual void drawChars(std::span<const std::uint32_t> glyphs) { absDrawChars(glyphs); }

    // From the device's own origin.
    const xqMeasurePoint& getAbsCurrentPoint() const { return currentPoint_; }
    virtual void setAbsCurrentPoint(const xqMeasurePoint& point) { currentPoint_ = point; }
    virtual void absLineTo(const xqMeasurePoint& point, std::uint32_t flags) = 0;
    virtual void absDrawLine(
        const xqMeasurePoint& from, const xqMeasurePoint& to, std::uint32_t flags);
    virtual void absDrawRect(const xqMeasureRect& rect, std::uint32_t flags) = 0;
    virtual void absDrawText(const xqString& text) = 0; // at the current point
    virtual void absDrawChars(std::span<const std::uint32_t>) { } // by their numbers in the font
    // True when the device moved what it shows inside the area by itself.
    virtual bool scrollContent(
        const xqMeasurement& dx, const xqMeasurement& dy, const xqMeasureRect& area);

    // What a text run is made of, told before it is drawn.
    virtual void setRunText(std::u32string_view) { }
    virtual void beginRun(std::u32string_view, std::int64_t) { }
    virtual void endRun() { }
    virtual void setRunStyle(std::int64_t, std::int64_t) { } // its start in that text, its length
    virtual void setRunClusters(const xqGfxClusterList&, bool) { }
    virtual std::int32_t getTextMode() const { return 2; }
    // Whether it wants to hear where the styles inside a text begin and end.
    virtual bool hasContentHandler() const { return false; }
    virtual void beginStyle(const xqGfxStyle&) { } // begins
    virtual void endStyle(const xqGfxStyle&) { } // ends
    // Before the first line of each paragraph but the one at the top of its frame.
    virtual void beginParagraph() { }

    virtual xqGfxDevInfo getDevInfo() const = 0;
    virtual std::int64_t getDeviceHeight() const = 0;
    virtual std::int64_t getDeviceWidth() const = 0;
    virtual bool isInteractive() const = 0;
    // The new clip, whenever it changes.
    virtual void applyClip(const xqMeasureRect& clip) = 0;

    // The device's own kind of an attribute, for pools; null when a copy will do.
    virtual std::unique_ptr<xqGfxLineAttr> createLineAttr(const xqGfxLineAttr& model) const;
    virtual std::unique_ptr<xqGfxTextAttr> createTextAttr(const xqGfxTextAttr& model) const;

    // For devices that show a caret.
    virtual void showCaret() { }
    virtual void hideCaret() { }
    virtual bool isCaretShown() const { return false; }
    virtual void setCaretPos(const xqMeasurePoint&) { }
    virtual void setCaretSize(const xqMeasurement&, const xqMeasurement&) { }
    virtual xqMeasurePoint getCaretPos() const { return {}; }
    virtual xqMeasurement getCaretWidth() const { return {}; }
    virtual xqMeasurement getCaretHeight() const { return {}; }

    // Device units per inch. Without them every conversion raises GraphicsError::unknownResolution.
    void setResolution(std::int64_t x, std::int64_t y);
    std::int64_t getResolutionX() const;
    std::int64_t toDeviceHeight(const xqMeasurement& length) const;
    std::int64_t toDeviceWidth(const xqMeasurement& length) const;
    xqMeasurement fromDeviceHeight(std::int64_t length) const;
    xqMeasurement fromDeviceWidth(std::int64_t length) const;
    xqMeasurePoint fromDevicePoint(std::int64_t x, std::int64_t y) const;
    xqMeasureRect getDeviceRect() const;

    // At the start and end of a drawing; `keeps` leaves everything as it is.
    virtual void resetAttributes(bool keeps);
    virtual void resetState(bool keeps);
    // Lets go of what was kept for objects of other classes than this one; 0 for all.
    void releaseDeviceObjects(xqClassId classId);
    void releaseAllDeviceObjects() { releaseDeviceObjects(0); }
    void forgetDeviceObject(const xqGfxDevObj& object);

protected:
    void setDeviceOrigin(std::int64_t x, std::int64_t y, const xqMeasurePoint& logicalOrigin);
    void setScale(double scale) { scale_ = scale; }

    // What the device made of an object; it goes when either does.
    xqObj* findDeviceResource(const xqGfxDevObj& object) const;
    void keepDeviceResource(const xqGfxDevObj& object, std::unique_ptr<xqObj> resource);

private:
    friend class xqGfxEnv;
    struct Rotation {
        xqAngle angle;
        xqMeasurePoint centre;
    };
    struct Resource {
        const xqGfxDevObj* object;
        std::unique_ptr<xqObj> resource;
    };

    template <class Object> void select(const Object*& current, const Object* object);
    void updateLink(const xqGfxDevObj& object);
    xqMeasurePoint topOrigin() const
    {
        return origins_.empty() ? xqMeasurePoint() : origins_.back();
    }
    void clearStacks();
    std::int64_t toDevice(const xqMeasurement& length, std::int64_t resolution) const;
    xqMeasurement fromDevice(std::int64_t length, std::int64_t resolution) const;

    xqGfxEnv* env_ = nullptr; // that draws now
    std::int64_t resolutionX_ = 0;
    std::int64_t resolutionY_ = 0;
    std::int64_t deviceOriginX_ = 0;
    std::int64_t deviceOriginY_ = 0;
    double scale_ = 1;
    xqMeasurePoint logicalOrigin_; // stands at the device origin
    xqMeasurePoint currentPoint_;
    std::int32_t mode_ = 1;
    std::int32_t drawOptions_ = 0;

    std::vector<xqMeasurePoint> origins_;
    std::vector<Rotation> rotations_;
    std::vector<xqMeasureRect> clips_;
    std::vector<Resource> resources_;

    const xqGfxLineAttr* lineAttr_ = nullptr;
    const xqGfxFillAttr* fillAttr_ = nullptr;
    const xqGfxTextAttr* textAttr_ = nullptr;
    const xqGfxFont* font_ = nullptr;
    xqFontInstance fontInstance_;
    std::optional<xqGfxLineAttr> defaultLineAttr_;
    std::optional<xqGfxTextAttr> defaultTextAttr_;
    std::optional<xqGfxFont> defaultFont_;
};

// A text run being drawn; a null driver draws nothing.
class xqGfxRunGuard {
public:
    xqGfxRunGuard(xqGfxDriver* driver, std::u32string_view characters, std::int64_t extra)
        : driver_(driver)
    {
        if (driver_)
            driver_->beginRun(characters, extra);
    }
    ~xqGfxRunGuard()
    {
        if (driver_)
            driver_->endRun();
    }
    xqGfxRunGuard(const xqGfxRunGuard&) = delete;
    xqGfxRunGuard& operator=(const xqGfxRunGuard&) = delete;

private:
    xqGfxDriver* driver_;
};
