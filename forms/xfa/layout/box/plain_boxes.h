#pragma once

#include "forms/xfa/layout/box/layout_box.h"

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
