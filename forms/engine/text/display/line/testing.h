/*
 * Gives line layout tests a text block with a known font and size, and an embedded box to put in
 * it. A test first calls fill() or layOut(), which replace the block; restyle(), line(),
 * lineCount() and caretX() need that block to exist. Lines are reached through createDisplay(), so
 * a test can fill, restyle and only then look at a line. Lengths go in and come out as points.
 */
#pragma once

#include "forms/engine/fonts/testing.h"
#include "forms/engine/graphics/attr_pool.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/range.h"
#include "forms/engine/text/styles/embed.h"

inline xqMeasurement points(double length)
{
    return xqMeasurement::of(length, MeasureUnit::point);
}

// An object of a size that can be changed, which tells where it was drawn.
class BoxEmbed : public xqTextEmbed {
public:
    BoxEmbed(double width, double height, VerticalAlign alignment = VerticalAlign::baseline)
        : width(width)
        , height(height)
        , alignment(alignment)
    {
    }
    xqClassId getClassId() const override { return 1; }
    // Not even equal to itself, so no two boxes can be taken for the same object.
    bool equals(const xqTextEmbed&) const override { return false; }
    xqMeasurement getWidth() const override { return points(width); }
    xqMeasurement getHeight() const override { return points(height); }
    VerticalAlign getVerticalAlign() const override { return alignment; }
    xqRef<xqTextEmbed> clone() const override { return new BoxEmbed(*this); }
    // `drawnAt` is empty until this runs, and a second drawing overwrites the first.
    void draw(xqGfxEnv& env) override { drawnAt = env.requireDriver().getOrigin(); }

    double width, height;
    VerticalAlign alignment;
    std::optional<xqMeasurePoint> drawnAt;
};

// Lays texts out in a block, in a font whose characters are all 6 points wide.
class LineTest : public FontServiceTest {
protected:
    using Align = xqTextAttr::HorizontalAlign;

    LineTest()
    {
        attr.setServices({&pool, &service});
        attr.setFontParts("Liberation Mono", tenPoints, xqTextAttr::normalWeight, 1);
        attr.setLocale("en_US");
    }

    // With `attr`, and without a display yet.
    xqTextBlock& fill(const xqString& content, double width = 300)
    {
        // Drops the block of an earlier call, so references to that one no longer hold.
        block = std::make_unique<xqTextBlock>();
        block->setServices({&pool, &service});
        block->setLegacy(legacy);
        block->setWidth(points(width));
        block->setHeight(points(300));
        block->setText(content);
        xqTextRange(block.get()).setTextAttr(attr);
        return *block;
    }
    // 50 characters of 6.001 points come to 300.05, just over the default width.
    xqTextDispLine& layOut(const xqString& content, double width = 300)
    {
        fill(content, width);
        return line(0);
    }
    xqTextDispLine& line(std::size_t index)
    {
        block->createDisplay();
        return block->getFrame(0)->getLine(index);
    }
    std::size_t lineCount() { return block->createDisplay().getLineCount(); }

    template <class Change> void restyle(std::size_t from, std::size_t to, Change change)
    {
        xqTextAttr changes;
        change(changes);
        xqTextRange(block.get(), from, to).setTextAttr(changes);
    }

    double caretX(std::size_t index, bool lineEndSide = false)
    {
        xqTextPosnBase position(block.get(), index);
        position.setLineEndSide(lineEndSide);
        xqMeasureRect rect;
        // A failed lookup marks the test as failed but doesn't stop it, and the result is then
        // whatever `rect` holds.
        EXPECT_TRUE(block->createDisplay().getCaretRect(position, rect, false)) << index;
        return rect.x0().toUnits(MeasureUnit::point);
    }

    // The displayed characters from left to right.
    static std::u32string inVisualOrder(const xqTextDispLine& line)
    {
        std::u32string text;
        // A glyph that stands for several characters adds only the first of them.
        for (std::size_t glyph = 0; glyph < line.getGlyphCount(); ++glyph)
            text += line.getCharacter(line.getFirstCharOfGlyph(glyph));
        return text;
    }

    // At ten points, 1229 / 2048 * 10 = 6.00098.
    static constexpr double cell = 6.001; // 1229/2048 em
    static constexpr double near = 0.03;

    // Declared before `attr` and `block`, which are given its address, so that it is destroyed
    // after them.
    xqGfxAttrPool pool;
    xqTextAttr attr{true};
    xqTextLegacy legacy;
    std::unique_ptr<xqTextBlock> block;
};
