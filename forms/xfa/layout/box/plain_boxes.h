#pragma once

#include "forms/xfa/layout/box/layout_box.h"

class XFALayoutNodeImpl;

// A page: as large as its medium.
class XFABoxModelPageImpl final : public XFABoxModelLayoutImpl {
public:
    static constexpr xqClassId classId = 31498;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelLayoutImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

protected:
    void readSizeAttributes() override;
};

// What is left of a table's cell below a cut when only others go on there.
class XFABoxModelCellRestImpl final : public XFABoxModelLayoutImpl {
public:
    static constexpr xqClassId classId = 31513;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelLayoutImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelCellRestImpl(const XFABoxModelLayoutImpl& upper) { adoptPiece(upper); }
    bool isSplitPiece() const override { return true; }

protected:
    void readSizeAttributes() override { } // it is as high as its row
    xqMeasureRect getWidgetRect() const override;
};

// Whether all that the object shows stands in its earlier pieces, and only its frame goes on here.
bool IsXFAContentAbove(const XFALayoutNodeImpl& node);

// Stands for the box of a field or draw of fixed size, till somebody needs its text.
class XFABoxModelLayoutProxyImpl final : public XFABoxModelLayoutImpl {
public:
    static constexpr xqClassId classId = 31510;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelLayoutImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }
};
