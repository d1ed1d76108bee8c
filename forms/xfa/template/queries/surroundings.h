#pragma once

#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/sketch.h"

#include <cstddef>
#include <optional>
#include <vector>

// What people see around a field, for those who ask how it is called. The parts are known by their
// places in the order of the form. All lines are read from the left, even where people read them
// from the right.
class XFASurroundings {
public:
    explicit XFASurroundings(XFANodeImpl& own);

    bool isThere() const { return own_ < parts_.size(); } // and may be asked

protected:
    using Parts = std::vector<std::size_t>;

    XFANodeImpl& own() const { return *parts_[own_].node; }
    const xqString& textOf(std::size_t i); // empty for a field
    bool isText(std::size_t i) { return !textOf(i).isEmpty(); }
    bool isNameless(std::size_t i) const { return IsNamelessField(*parts_[i].node); }
    bool isBox(std::size_t i) const { return IsXFACheckBox(*parts_[i].node); }
    bool isFree(std::size_t i) const { return isNameless(i) && !isBox(i); }
    std::vector<XFANodeImpl*> nodesOf(const Parts& parts) const;

    static bool areInLine(const XFASketchedPart& one, const XFASketchedPart& other);
    Parts findLine(std::size_t of); // from side to side
    // The text that goes on beside several lines with fields, of which this is one.
    std::optional<std::size_t> findTextBesideLines(std::size_t field);
    bool isOfItsLine(std::size_t text); // and so belongs to the field behind it
    bool isInColumn(std::size_t i) const; // of the own one
    std::optional<std::size_t> findAbove(std::size_t box); // answers may be indented
    // All that goes on in the same lines, as a sentence does. A subform in these that has its own
    // words before its own fields stands for itself.
    Parts findFlow();

    // Among all that takes turns there; nothing for what stands in no such lines.
    std::optional<xqString> getNameInFlow();
    // As "Food", in a row below "good", "fair" and "poor". The heads may stand above several such
    // rows.
    xqString getNameByHeads(const Parts& line);

    std::vector<XFASketchedPart> parts_;
    std::size_t own_;

private:
    bool isBesideLines(std::size_t text, std::size_t field) const;
    Parts cutFlow(const Parts& flow);
    bool isAloneInLine(std::size_t i);

    std::vector<std::optional<xqString>> texts_;
};
