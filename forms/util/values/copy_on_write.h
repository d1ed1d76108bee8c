#pragma once

#include <utility>

// A value that copies share until one of them changes it. Once `edit` has handed out a reference,
// further copies of this holder get a value of their own, so that the reference stays good and
// changes this holder alone. Not for several threads.
template <class Value> class CopyOnWrite {
public:
    CopyOnWrite()
        : node_(new Node)
    {
    }
    explicit CopyOnWrite(Value value)
        : node_(new Node{std::move(value)})
    {
    }
    CopyOnWrite(const CopyOnWrite& other)
        : node_(other.node_->lent ? new Node{other.node_->value} : other.node_)
    {
        if (node_ == other.node_)
            ++node_->holders;
    }
    CopyOnWrite(CopyOnWrite&& other) noexcept
        : node_(std::exchange(other.node_, nullptr))
    {
    }
    CopyOnWrite& operator=(CopyOnWrite other) noexcept
    {
        std::swap(node_, other.node_);
        return *this;
    }
    ~CopyOnWrite()
    {
        if (node_ && --node_->holders == 0)
            delete node_;
    }

    const Value& read() const { return node_->value; }
    Value& edit()
    {
        if (node_->holders > 1)
            *this = CopyOnWrite(Value(node_->value));
        node_->lent = true;
        return node_->value;
    }
    // The value itself when nobody shares it, else a copy.
    Value take() && { return node_->holders > 1 ? node_->value : std::move(node_->value); }

private:
    struct Node {
        Value value{};
        unsigned holders = 1;
        bool lent = false;
    };
    Node* node_;
};
