#pragma once

#include "forms/engine/text/model/range.h"
#include "forms/engine/widgets/widget.h"

// Controls of one area. None of them holds a value: they tell that they were pressed.

class xqButtonWidget : public xqWidget {
public:
    enum class State : std::uint32_t { normal, pressed, hover };
    enum class Highlight : std::uint32_t { none, inverted, push, outline };

    explicit xqButtonWidget(Type type = Type::button)
        : xqWidget(type)
    {
    }

    bool isPressed() const { return isPressed_; } // wherever the mouse is now
    State getState() const { return state_; }
    Highlight highlight = Highlight::none; // how whoever draws it shows a press

    bool onMouseDown(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseMove(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseUp(const xqMeasurePoint&, WidgetModifiers) override;
    bool onKeyDown(WidgetKey, WidgetModifiers) override;
    bool onRightMouseDown(const xqMeasurePoint& point, WidgetModifiers) override;
    bool onRightMouseUp(const xqMeasurePoint& point, WidgetModifiers) override;

protected:
    virtual void showPressed(bool) { repaint(getExtent(), false); }
    virtual void click(const xqMeasurePoint&) { broadcast(&xqWidgetListener::onAction); }
    virtual bool acceptsSpace() const { return false; }
    virtual bool hitTest(const xqMeasurePoint& point) const { return containsPoint(point); }

    bool isPressed_ = false;
    State state_ = State::normal;
};

class xqCheckWidget : public xqButtonWidget {
public:
    xqCheckWidget()
        : xqButtonWidget(Type::check)
    {
    }

protected:
    bool acceptsSpace() const override { return true; }
};

// The arrow keys are for moving through its group.
class xqRadioWidget : public xqButtonWidget {
public:
    xqRadioWidget()
        : xqButtonWidget(Type::radio)
    {
    }
    bool onKeyDown(WidgetKey, WidgetModifiers) override;

protected:
    bool acceptsSpace() const override { return true; }
};

class xqImageWidget : public xqWidget {
public:
    xqImageWidget()
        : xqWidget(Type::image)
    {
    }

    bool onMouseDown(const xqMeasurePoint&, WidgetModifiers) override; // also while inactive
    bool onMouseMove(const xqMeasurePoint&, WidgetModifiers) override { return false; }
    bool onMouseUp(const xqMeasurePoint&, WidgetModifiers) override { return false; }
    bool onKeyDown(WidgetKey, WidgetModifiers) override;
    bool onRightMouseDown(const xqMeasurePoint& point, WidgetModifiers) override;
    bool onRightMouseUp(const xqMeasurePoint& point, WidgetModifiers) override;
};

// One link of a text at a time; Tab goes to the next. The text may change or go meanwhile.
class xqLinkWidget : public xqButtonWidget {
public:
    xqLinkWidget();
    ~xqLinkWidget() override;

    void setLinkSource(xqTextStream* stream);
    virtual void setLink(xqStyleAnchor* link); // null changes nothing
    const std::vector<xqMeasureRect>& getLinkRects() const { return rects_; }
    xqString getLinkTarget() const;

    bool onKeyDown(WidgetKey, WidgetModifiers) override;
    bool activate(const xqWidgetActivation&) override; // never without a source

protected:
    bool hitTest(const xqMeasurePoint& point) const override;

private:
    bool moveToNeighbour(WidgetModifiers modifiers);

    xqTextPosn source_;
    xqRef<xqStyleAnchor> link_;
    std::vector<xqMeasureRect> rects_;
};
