#pragma once

#include "pellumo/api/types.h"

#include <utility>

// A PDF object that outlives its document: when that closes, the object moves to a document of its
// own, and every handle goes on to read it there. An empty handle reads the null object.
class CosObjShadow {
public:
    CosObjShadow() = default;
    explicit CosObjShadow(CosObj object) { setObject(object); }
    CosObjShadow(const CosObjShadow& other);
    CosObjShadow(CosObjShadow&& other) noexcept
        : entry_(std::exchange(other.entry_, nullptr))
    {
    }
    CosObjShadow& operator=(CosObjShadow other) noexcept
    {
        std::swap(entry_, other.entry_);
        return *this;
    }
    ~CosObjShadow() { releaseEntry(); }

    void setObject(CosObj object);
    CosObj getObject() const;

private:
    friend class CosObjShadowTable;
    struct Entry;

    void releaseEntry();

    Entry* entry_ = nullptr;
};
