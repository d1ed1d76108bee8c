#pragma once

#include <cstdint>
#include <set>
#include <utility>

// Destroys itself with its last AFRef. What that sets free is destroyed in a loop afterwards, since
// chains of these objects are as long as forms are.
class AFRefCounted {
public:
    AFRefCounted(const AFRefCounted&) = delete;
    AFRefCounted& operator=(const AFRefCounted&) = delete;

    // Rises with every object made. Addresses would change ties and sums from run to run.
    std::uint64_t serial() const { return serial_; }

    void retain() { ++references_; }
    void release();

protected:
    AFRefCounted();
    virtual ~AFRefCounted() = default;

private:
    const std::uint64_t serial_;
    std::uint32_t references_ = 0;
    AFRefCounted* nextToDestroy_ = nullptr;
};

template <class T> class AFRef {
public:
    AFRef(T* object = nullptr)
        : object_(object)
    {
        if (object_)
            object_->retain();
    }
    AFRef(const AFRef& other)
        : AFRef(other.object_)
    {
    }
    AFRef(AFRef&& other) noexcept
        : object_(std::exchange(other.object_, nullptr))
    {
    }
    AFRef& operator=(AFRef other) noexcept
    {
        std::swap(object_, other.object_);
        return *this;
    }
    ~AFRef()
    {
        if (object_)
            object_->release();
    }

    T* get() const { return object_; }
    operator T*() const { return object_; }
    T* operator->() const { return object_ ? object_ : throw "Dereferencing NULL"; }
    T& operator*() const { return *operator->(); }

private:
    T* object_;
};

struct AFCreationOrder {
    bool operator()(const AFRefCounted* one, const AFRefCounted* other) const
    {
        return one->serial() < other->serial();
    }
};

template <class T> using AFSetAdapter = std::set<T*, AFCreationOrder>;
