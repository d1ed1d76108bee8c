/*
 * Wraps the host's pickers for line style, line weight, text alignment and colour. Each class has
 * a create that returns a bare handle, a change procedure that goes to the host together with its
 * client data, and setters that forward to the matching routine table. The weight and colour
 * pickers can also be tied to a line style picker through setStyleView.
 */
#pragma once

#include "forms/host/dialogkit/views/base_view.h"

class CAVLineStyleSelectView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, ItemId id)
    {
        return lineStyleProcs().create(parent, id);
    }

    void setChangeProc(LineStyleProc proc, void* clientData)
    {
        call(lineStyleProcs().setChangeProc, makeCallback(proc), clientData);
    }
    // The flag mixed travels beside the style, so a selection with differing styles needs no
    // special record.
    void setStyle(const LineStyleRecord* style, bool mixed)
    {
        call(lineStyleProcs().setStyle, style, mixed);
    }
    // Null for "no line"; without a view, a record of zeros.
    const LineStyleRecord* getSelectedStyle() const
    {
        // Null already means "no line", so a missing view needs an answer of its own. The record
        // is static, so the pointer stays valid after the return, and the caller must not free it.
        static constexpr LineStyleRecord zeros;
        return view() ? lineStyleProcs().getSelectedStyle(view()) : &zeros;
    }
    void addStyle(const LineStyleRecord* style) { call(lineStyleProcs().addStyle, style); }
    void removeAllStyles() { call(lineStyleProcs().removeAllStyles); }
};

class CAVLineWeightSelectView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, ItemId id)
    {
        return lineWeightProcs().create(parent, id);
    }

    void setChangeProc(ViewValueProc proc, void* clientData)
    {
        call(lineWeightProcs().setChangeProc, makeCallback(proc), clientData);
    }
    void setWeight(Fixed weight, bool mixed) { call(lineWeightProcs().setWeight, weight, mixed); }
    Fixed getWeight() const { return call(lineWeightProcs().getWeight); }
    // Hands over the handle that styles holds now. Give styles its view first, and call this again
    // if that view is replaced.
    void setStyleView(const CAVLineStyleSelectView& styles)
    {
        call(lineWeightProcs().setStyleView, styles.view());
    }
};

class CAVTextAlignSelectView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, ItemId id)
    {
        return textAlignProcs().create(parent, id);
    }

    void setChangeProc(ViewValueProc proc, void* clientData)
    {
        call(textAlignProcs().setChangeProc, makeCallback(proc), clientData);
    }
    void setValue(std::int32_t value) { call(textAlignProcs().setValue, value); }
};

// The kind is chosen at creation, where it comes before the id, and can be changed later with
// setColorKind.
class CAVColorSelectView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, std::int32_t kind, ItemId id)
    {
        return colorSelectProcs().create(parent, kind, id);
    }

    void setChangeProc(ColorProc proc, void* clientData)
    {
        call(colorSelectProcs().setChangeProc, makeCallback(proc), clientData);
    }
    void setColour(const HostColor* color) { call(colorSelectProcs().setColour, color); }
    // The colour comes back through the pointer and the bool is the host's answer, so check the
    // result before using the colour.
    bool getColour(HostColor* color) const { return call(colorSelectProcs().getColour, color); }
    void setColorKind(std::int32_t kind) { call(colorSelectProcs().setColorKind, kind); }
    void setStyleView(const CAVLineStyleSelectView& styles)
    {
        call(colorSelectProcs().setStyleView, styles.view());
    }
};
