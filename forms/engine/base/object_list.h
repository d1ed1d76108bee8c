#pragma once

#include "forms/engine/base/objects.h"

#include <vector>

// The list behind an xqObjArrayList.
class xqObjArrayListImpl : public xqObjImpl {
public:
    static constexpr xqClassId classId = 16696;

    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    std::vector<xqObjRef> elements;
};

// A list of objects that its copies share. Made by the first change; until then it is null, which
// reads as empty.
class xqObjArrayList {
public:
    xqObjArrayList() = default;
    explicit xqObjArrayList(xqRef<xqObjArrayListImpl> list)
        : list_(std::move(list))
    {
    }

    bool isNull() const { return !list_; }
    std::size_t getCount() const { return list_ ? list_->elements.size() : 0; }
    // Raises EngineError::indexOutOfRange past the end.
    const xqObjRef& getAt(std::size_t index) const;

    void append(xqObjRef element) { ensure().push_back(std::move(element)); }
    void insertAt(std::size_t index, xqObjRef element); // at the end when the index is behind it
    // The old element; raises EngineError::indexOutOfRange past the end.
    xqObjRef replaceAt(std::size_t index, xqObjRef element);
    xqObjRef takeAt(std::size_t index); // null past the end
    bool remove(const xqObjRef& element); // the first of them
    void removeAll();
    void reserve(std::size_t count) { ensure().reserve(count); }
    std::optional<std::size_t> indexOf(const xqObjImpl* element) const;
    // Another list of the same objects; null for an empty one.
    xqObjArrayList clone() const;

    auto begin() const { return elements().begin(); }
    auto end() const { return elements().end(); }

private:
    std::vector<xqObjRef>& ensure();
    const std::vector<xqObjRef>& elements() const;

    xqRef<xqObjArrayListImpl> list_;
};
