#pragma once

class XFAFontService;
class XFANodeImpl;
class xqMeasurement;

// No line of a field is cut off for the sake of the distance that texts keep from their border. The
// factor, from 0 to 1, by which that is to be smaller above and below, in a widget that can't grow.
// Lengths are in points; `insets` are both distances together.
//
// Each line counts that the widget can hold, whether there is a text or not: nothing moves while
// people type.
double GetXFAInsetScale(XFANodeImpl& field, double height, double insets, XFAFontService& fonts);

// From one line of its value to the next.
xqMeasurement GetXFALinePitch(XFANodeImpl& field, XFAFontService& fonts);
