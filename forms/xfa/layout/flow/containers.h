#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/xfa/dom/names/enums.h"

#include <memory>
#include <optional>
#include <vector>

// What a container places.
class LayoutObj {
public:
    virtual ~LayoutObj() = default;
    virtual xqMeasurement getHeight() const = 0;
    virtual xqMeasurement getWidth() const = 0;
    virtual void setPosition(const xqMeasurePoint& position) = 0;
    virtual xqMeasurePoint getPosition() const = 0;
};

// Places objects inside the bounds of its size. It knows its size at any time: adding an object,
// and taking the last one away again, look at no other line.
class LayoutContainer {
public:
    virtual ~LayoutContainer() = default;

    // A negative maximum is none; one that the minimum reaches is the size.
    void setWidthRange(const xqMeasurement& minimum, const xqMeasurement& maximum);
    void setHeightRange(const xqMeasurement& minimum, const xqMeasurement& maximum);
    bool isWidthFlexible() const;
    bool isHeightFlexible() const;
    xqMeasurement getWidth() const; // from 0 to the content's right edge, within the range
    xqMeasurement getHeight() const;
    virtual xqMeasureRect getExtent() const = 0; // of the content

    std::size_t getCount() const { return items_.size(); }
    LayoutObj& getItem(std::size_t index) const { return *items_[index]; }
    virtual void add(std::unique_ptr<LayoutObj> object) = 0;
    virtual std::unique_ptr<LayoutObj> removeLast() = 0; // there must be one
    virtual void clear() = 0;
    // Gives all objects their final places.
    virtual void layout() = 0;

protected:
    std::vector<std::unique_ptr<LayoutObj>> items_;
    xqMeasurement minWidth_, minHeight_;
    xqMeasurement maxWidth_{MeasureUnit::inch, -1}, maxHeight_{MeasureUnit::inch, -1};
};

// One after another: from top to bottom, or in lines, which are then aligned. Set up how before
// the first object comes. Only `layout` aligns.
class FlowContainer final : public LayoutContainer {
public:
    enum class Mode { topToBottom, leftToRight, rightToLeft };
    Mode mode = Mode::topToBottom;
    bool wraps = true;
    // Each run of equally aligned objects for itself; a line ends where the next one couldn't stand
    // behind it. Else the first object of a line decides for all.
    bool alignsRuns = false;
    XFAHAlign defaultHAlign = XFAHAlign::left;
    XFAVAlign vAlign = XFAVAlign::top; // of all lines together

    xqMeasureRect getExtent() const override;
    void add(std::unique_ptr<LayoutObj> object) override { addAligned(std::move(object), {}); }
    void addAligned(std::unique_ptr<LayoutObj> object, std::optional<XFAHAlign> alignment);
    std::unique_ptr<LayoutObj> removeLast() override;
    void clear() override;
    void layout() override;

private:
    struct Line {
        std::size_t first = 0;
        std::size_t count = 0;
        xqMeasurement width, height;
    };
    struct Placing { // of an object, with what it found
        std::optional<XFAHAlign> alignment;
        Line lineBefore;
        xqMeasurement widthBefore, heightBefore; // of the content
        bool hasNewLine;
    };
    void align(std::size_t line, const xqMeasurement& width);

    std::vector<Line> lines_;
    std::vector<Placing> placings_;
    xqMeasurement width_, height_;
};

// Where they are.
class PositionContainer final : public LayoutContainer {
public:
    xqMeasureRect getExtent() const override { return extent_; }
    void add(std::unique_ptr<LayoutObj> object) override;
    std::unique_ptr<LayoutObj> removeLast() override; // measures the others anew
    void clear() override;
    void layout() override; // measures all anew

private:
    xqMeasureRect extent_;
};
