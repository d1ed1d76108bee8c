#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/engine/text/model/position.h"
#include "forms/engine/text/ref_counted.h"

#include <vector>

class xqTextDispObjWrapper;
struct xqTextServicePair;

// What stands in a text as one character, with a size and a look of its own.
class xqTextEmbed : public xqObj, public xqTextRefCounted {
public:
    enum class VerticalAlign { baseline, top, bottom };

    xqClassId getClassId() const override = 0;
    virtual bool equals(const xqTextEmbed& other) const = 0; // which is of the same class
    virtual xqMeasurement getWidth() const = 0;
    virtual xqMeasurement getHeight() const = 0;
    virtual bool ignoresLineHeight() const { return false; }
    virtual VerticalAlign getVerticalAlign() const { return VerticalAlign::baseline; }
    virtual xqRef<xqTextEmbed> clone() const = 0;
    // The driver's origin is at its top left corner.
    virtual void draw(xqGfxEnv& env) = 0;
    virtual void drawSecondary(xqGfxEnv& env) { draw(env); }
    virtual void drawWithArgument(xqGfxEnv& env, std::uint32_t) { draw(env); }
    virtual void setContext(const xqTextServicePair&) { }
    virtual void setLegacy(const xqTextLegacy&) { }

    xqTextPosnBase getPosition() const; // unattached while no stream holds it

    // What shows it on a line.
    void addOwner(xqTextDispObjWrapper& owner) { owners_.push_back(&owner); }
    void removeOwner(const xqTextDispObjWrapper& owner);
    // Draws it again, or has the text laid out again when its size has changed.
    void refreshDisplay(bool erase);

protected:
    xqTextEmbed() = default;
    xqTextEmbed(const xqTextEmbed&) // a copy is in no text
        : xqObj()
        , xqTextRefCounted()
    {
    }

private:
    friend class xqTextStrEmbed;

    const xqTextStrItem* holder_ = nullptr;
    std::vector<xqTextDispObjWrapper*> owners_;
};

std::optional<xqMeasurement> GetOwnerObjectWidth(const xqTextDispObjWrapper* owner);

// Room that shows nothing.
class xqTextDispSpace : public xqTextEmbed {
public:
    bool equals(const xqTextEmbed&) const override { return true; }
    xqMeasurement getWidth() const override { return width_; }
    xqMeasurement getHeight() const override { return height_; }
    void setWidth(const xqMeasurement& width) { width_ = width; }
    void setHeight(const xqMeasurement& height) { height_ = height; }
    VerticalAlign getVerticalAlign() const override { return VerticalAlign::bottom; }
    void draw(xqGfxEnv&) override { }

private:
    xqMeasurement width_;
    xqMeasurement height_;
};

// Room whose width the wrapping decides.
class xqTextDispFiller : public xqTextDispSpace {
public:
    static constexpr xqClassId classId = 18643;
    bool isKindOf(xqClassId id) const override { return id == classId || xqObj::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    // A tab there is no more than a space.
    bool isAtLineEnd() const { return isAtLineEnd_; }
    void setAtLineEnd(bool on) { isAtLineEnd_ = on; }

private:
    bool isAtLineEnd_ = false;
};

// A tab that brings its own stop.
class xqTextDispAlign : public xqTextDispFiller {
public:
    static constexpr xqClassId classId = 18645;
    enum class Mode { startAt, endAt }; // what the text behind it does at the position

    xqTextDispAlign(float position, Mode mode)
        : position_(position)
        , mode_(mode)
    {
    }
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqTextDispFiller::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }
    xqRef<xqTextEmbed> clone() const override { return new xqTextDispAlign(*this); }

    float getAlignPosition() const { return position_; } // in points
    Mode getMode() const { return mode_; }

private:
    float position_;
    Mode mode_;
};

// The room that an empty field keeps.
class xqTextDispReserve : public xqTextDispSpace {
public:
    static constexpr xqClassId classId = 18646;

    explicit xqTextDispReserve(const xqMeasurement& width) { setWidth(width); }
    bool isKindOf(xqClassId id) const override { return id == classId || xqObj::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }
    xqRef<xqTextEmbed> clone() const override { return new xqTextDispReserve(getWidth()); }
};
