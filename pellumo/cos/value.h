#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

namespace pellumo::cos {

// What a dictionary or an array holds, in one word: a small scalar itself, a reference, or the node
// of anything larger. A form has a hundred thousand numbers and names, and none of them costs a
// node. The handles that the host gives out are the same words, references resolved.
class Value {
public:
    enum class Tag : std::uint8_t {
        node,
        null,
        integer,
        fixed,
        decimal, // a number as it was written: digits without the point, and how many follow it
        boolean,
        name,
        reference,
    };

    constexpr Value() = default;
    explicit Value(CosObj handle)
        : bits_{handle ? reinterpret_cast<std::uint64_t>(handle) : nullBits}
    {
    }

    // The serial number is that of the scalar's document.
    static Value integer(std::uint32_t serial, std::int32_t value)
    {
        return {Tag::integer, serial, static_cast<std::uint32_t>(value)};
    }
    static Value fixed(std::uint32_t serial, Fixed value)
    {
        return {Tag::fixed, serial, static_cast<std::uint32_t>(value)};
    }
    static Value decimal(std::uint32_t serial, std::int32_t digits, unsigned places)
    {
        Value result{Tag::decimal, serial, static_cast<std::uint32_t>(digits)};
        result.bits_ |= std::uint64_t{places} << 4;
        return result;
    }
    static Value boolean(std::uint32_t serial, bool value) { return {Tag::boolean, serial, value}; }
    static Value name(std::uint32_t serial, Atom value)
    {
        return {Tag::name, serial, static_cast<std::uint32_t>(value)};
    }
    static Value reference(std::uint32_t number, std::uint16_t generation)
    {
        return {Tag::reference, generation, number};
    }

    // The same scalar as one of another document.
    Value in(std::uint32_t serial) const
    {
        Value result = *this;
        if (!isNull())
            result.bits_ = (bits_ & ~(std::uint64_t{maxSerial} << 8)) | std::uint64_t{serial} << 8;
        return result;
    }

    Tag tag() const { return static_cast<Tag>(bits_ & 0xF); }
    bool isNull() const { return bits_ == nullBits; }
    bool isReference() const { return tag() == Tag::reference; }

    // Null for a scalar.
    CosObj node() const { return tag() == Tag::node ? handle() : nullptr; }
    CosObj handle() const { return reinterpret_cast<CosObj>(bits_); }

    std::uint32_t serial() const { return static_cast<std::uint32_t>(bits_ >> 8) & maxSerial; }
    std::int32_t number() const { return static_cast<std::int32_t>(bits_ >> 32); }
    unsigned places() const { return bits_ >> 4 & 0xF; }
    Atom atom() const { return static_cast<Atom>(number()); }
    std::uint32_t referredNumber() const { return static_cast<std::uint32_t>(bits_ >> 32); }
    std::uint16_t referredGeneration() const { return static_cast<std::uint16_t>(serial()); }

    std::uint64_t bits() const { return bits_; }
    friend bool operator==(const Value&, const Value&) = default;

    static constexpr std::uint32_t maxSerial = 0xFFFFFF;
    static constexpr unsigned maxPlaces = 15;

private:
    static constexpr std::uint64_t nullBits = static_cast<std::uint64_t>(Tag::null);

    Value(Tag tag, std::uint32_t serial, std::uint32_t payload)
        : bits_{static_cast<std::uint64_t>(tag) | std::uint64_t{serial} << 8
            | std::uint64_t{payload} << 32}
    {
    }

    std::uint64_t bits_ = nullBits;
};

}
