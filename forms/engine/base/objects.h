#pragma once

#include "forms/engine/base/xq_string.h"

#include <concepts>
#include <utility>

// Tells the classes of engine objects apart, also in files of other versions.
using xqClassId = std::uint16_t;

// The root of the engine's classes. A class with an id answers isKindOf for its own and for those
// of its ancestors:
//
//     static constexpr xqClassId classId = 16698;
//     bool isKindOf(xqClassId id) const override { return id == classId || Base::isKindOf(id); }
//     xqClassId getClassId() const override { return classId; }
class xqObj {
public:
    static constexpr xqClassId classId = 16445;

    virtual ~xqObj() = default;
    virtual bool isKindOf(xqClassId id) const { return id == classId; }
    virtual xqClassId getClassId() const { return classId; }
};

// An object that lives as long as an xqRef points at it. It starts without any: take it into one at
// once, and never make one of `this` in a constructor, as its end would delete the object. One that
// is made in a destructor must end there. A plain pointer owns nothing, and any number of xqRefs can
// be made of it.
class xqObjImpl : public xqObj {
public:
    xqObjImpl() = default;
    xqObjImpl(const xqObjImpl&) { } // a copy has its own users
    xqObjImpl& operator=(const xqObjImpl&) { return *this; }

    // The class id, "@" and the address, unless a class has something better to say.
    virtual xqString toString() const;

    void addRef() const noexcept { ++references_; }
    void removeRef() const noexcept
    {
        if (--references_ == 0) {
            references_ = endingReferences;
            delete this;
        }
    }
    std::uint32_t getReferenceCount() const noexcept { return references_; }

private:
    // The destructor may tell others of the object, whose references must not delete it again.
    static constexpr std::uint32_t endingReferences = 1U << 31;

    mutable std::uint32_t references_ = 0;
};

template <class Object> class xqRef {
public:
    constexpr xqRef() noexcept = default;
    constexpr xqRef(std::nullptr_t) noexcept { }
    xqRef(Object* object) noexcept
        : object_(object)
    {
        if (object_)
            object_->addRef();
    }
    xqRef(const xqRef& other) noexcept
        : xqRef(other.object_)
    {
    }
    xqRef(xqRef&& other) noexcept
        : object_(std::exchange(other.object_, nullptr))
    {
    }
    template <class Derived>
    requires std::convertible_to<Derived*, Object*> xqRef(const xqRef<Derived>& other)
    noexcept
        : xqRef(other.get())
    {
    }
    // The new object is taken before the old one is let go.
    xqRef& operator=(xqRef other) noexcept
    {
        std::swap(object_, other.object_);
        return *this;
    }
    ~xqRef()
    {
        if (Object* object = std::exchange(object_, nullptr))
            object->removeRef();
    }

    Object* get() const noexcept { return object_; }
    Object* operator->() const noexcept { return object_; }
    Object& operator*() const noexcept { return *object_; }
    explicit operator bool() const noexcept { return object_; }

    friend bool operator==(const xqRef& a, const xqRef& b) noexcept
    {
        return a.object_ == b.object_;
    }
    friend bool operator==(const xqRef& a, const Object* b) noexcept { return a.object_ == b; }
    friend bool operator==(const xqRef& a, std::nullptr_t) noexcept { return !a.object_; }

private:
    Object* object_ = nullptr;
};

using xqObjRef = xqRef<xqObjImpl>;

template <std::derived_from<xqObjImpl> Object, class... Arguments>
xqRef<Object> makeRef(Arguments&&... arguments)
{
    return new Object(std::forward<Arguments>(arguments)...);
}

// The object as one of that class, by its class id; null when it is another.
template <class Object> Object* castObject(xqObjImpl* object) noexcept
{
    return object && object->isKindOf(Object::classId) ? static_cast<Object*>(object) : nullptr;
}
