#pragma once

#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/sketch_reading.h"

#include <cstddef>
#include <memory>
#include <optional>
#include <vector>

struct XFAReadPage {
    std::vector<XFASketchedPart> parts;
    std::vector<xqString> texts; // of these; empty for fields
    std::shared_ptr<const XFASketchReading> reading;
    bool isFromRight = false;
};

// What people see around a field, for those who ask how it is called. The parts are known by their
// places in the order of the form. All lines are read from the left, even where people read them
// from the right.
class XFASurroundings {
public:
    explicit XFASurroundings(XFANodeImpl& own);

    bool isThere() const { return own_ < parts_.size(); } // and may be asked

private:
    std::shared_ptr<const XFAReadPage> page_;

protected:
    using Parts = std::vector<std::size_t>;

    XFANodeImpl& own() const { return *parts_[own_].node; }
    const xqString& textOf(std::size_t i) const { return page_->texts[i]; } // empty for a field
    bool isText(std::size_t i) const { return !textOf(i).isEmpty(); }
    bool isNameless(std::size_t i) const { return IsNamelessField(*parts_[i].node); }
    bool isBox(std::size_t i) const { return IsXFACheckBox(*parts_[i].node); }

    bool isAnswer(std::size_t i) const; // a box, or what one is called
    bool isFree(std::size_t i) const { return isNameless(i) && !isBox(i); }

    static bool areInLine(const XFASketchedPart& one, const XFASketchedPart& other);
    // What people read in one go with the field: a part of its line, from the left, or all that
    // goes on in the same lines, as a sentence does.
    Parts findLine();
    Parts findLineOf(std::size_t part) const; // the former, for any part

    // Among all that takes turns there; nothing for what stands in no such lines.
    std::optional<xqString> getNameInFlow();
    // As "Food", in a row below "good", "fair" and "poor". The heads may stand above several such
    // rows.
    xqString getNameByHeads(const Parts& line);

    const std::vector<XFASketchedPart>& parts_;
    const XFASketchReading& reading_;
    const bool isFromRight_;
    std::size_t own_;

private:
    Parts findFlow();
    Parts cutFlow(const Parts& flow);
    bool isAloneInLine(std::size_t i);
};
