#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/engine/text/unicode/char_properties.h"

#include <cstddef>
#include <optional>
#include <span>

// The properties of a text's characters, one after the other. What a position counts is the
// iterator's own matter.
class xqCharPropIterator {
public:
    virtual ~xqCharPropIterator() = default;
    virtual std::size_t reset() = 0; // answers the first position
    // Reads the character at the position and moves behind it; false at the end.
    virtual bool next(std::size_t& position, xqCharProps& properties) = 0;
};

// Positions are indexes. The array isn't copied.
class xqCharPropDataIterator final : public xqCharPropIterator {
public:
    explicit xqCharPropDataIterator(std::span<const xqCharProps> data)
        : data_(data)
    {
    }
    std::size_t reset() override { return 0; }
    bool next(std::size_t& position, xqCharProps& properties) override;

private:
    std::span<const xqCharProps> data_;
};

// Positions count bytes.
class xqCharPropStringIterator final : public xqCharPropIterator {
public:
    explicit xqCharPropStringIterator(xqString text)
        : text_(std::move(text))
    {
    }
    std::size_t reset() override { return 0; }
    bool next(std::size_t& position, xqCharProps& properties) override;

private:
    xqString text_;
};

// The boundaries in a text, whose end is the last. The source must outlive the iterator, which
// starts out reset.
class xqTextBreakIterator {
public:
    static constexpr std::size_t endMark = 0xFFFFFFFF;

    virtual ~xqTextBreakIterator() = default;
    virtual std::size_t reset() = 0; // answers the first position
    virtual std::size_t next() = 0;
};

class xqTextGraphemeBreakIterator final : public xqTextBreakIterator {
public:
    explicit xqTextGraphemeBreakIterator(xqCharPropIterator& source)
        : source_(source)
    {
        reset();
    }
    std::size_t reset() override;
    std::size_t next() override;

    struct Cluster {
        std::size_t end;
        xqCharProps properties; // of its first character
    };
    std::optional<Cluster> nextCluster();

private:
    xqCharPropIterator& source_;
    std::size_t position_ = 0;
    bool isAtEnd_ = false;
    xqCharProps current_ = 0; // of the character read last
};

class xqTextWordBreakIterator final : public xqTextBreakIterator {
public:
    explicit xqTextWordBreakIterator(xqCharPropIterator& source)
        : clusters_(source)
        , wordStart_(clusters_.nextCluster())
    {
    }
    std::size_t reset() override;
    std::size_t next() override;

private:
    using Cluster = xqTextGraphemeBreakIterator::Cluster;
    std::optional<Cluster> takeCluster();

    xqTextGraphemeBreakIterator clusters_;
    std::optional<Cluster> wordStart_; // the first cluster of the next word
    std::optional<Cluster> readAhead_;
};

inline xqTextGraphemeBreakIterator CreateGraphemeBreakIterator(xqCharPropIterator& source)
{
    return xqTextGraphemeBreakIterator(source);
}
inline xqTextWordBreakIterator CreateWordBreakIterator(xqCharPropIterator& source)
{
    return xqTextWordBreakIterator(source);
}
