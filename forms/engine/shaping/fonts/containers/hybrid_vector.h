#pragma once

#include <memory>
#include <span>

namespace shaping {

// An array whose size is chosen once. Up to N elements need no memory of their own.
template <class T, std::ptrdiff_t N> class WRHybridVector : public std::span<T> {
public:
    explicit WRHybridVector(std::ptrdiff_t count)
        : heap_(count > N ? new T[count] : nullptr)
    {
        std::span<T>::operator=(
            {heap_ ? heap_.get() : inline_, std::size_t(count > 0 ? count : 0)});
    }
    WRHybridVector(const WRHybridVector&) = delete;

private:
    std::unique_ptr<T[]> heap_;
    T inline_[N];
};

}
