/*
 * Checks the measured width against 6 points for each character, so "ab" has to give 12 and empty
 * text 0.
 */
#include "forms/xfa/layout/text_width.h"

#include "forms/engine/text/display/line/testing.h"
#include "forms/engine/text/display/text_context.h"

using TextWidth = LineTest;

TEST_F(TextWidth, IsThatOfTheTextAlone)
{
    const xqRef<xqTextContext> context = new xqTextContext;
    // Right alignment must not add to the width.
    attr.setHorizontalAlign(Align::right);
    for (const xqString text : {"", "ab", "much wider than the inch that a region starts with"})
        EXPECT_NEAR(MeasureTextWidth(text, attr, *context, {&pool, &service}, legacy)
                        .toUnits(MeasureUnit::point),
            6. * static_cast<double>(text.length()), 0.1);
}
