#pragma once

#include "forms/engine/text/model/position.h"
#include "forms/engine/text/unicode/break_iterators.h"

// The clusters of a stream from a position on, in either direction. Positions are its indexes.
class xqTextStreamIterator final : public xqCharPropIterator {
public:
    xqTextStreamIterator(const xqTextPosnBase& position, bool forward, bool byDisplay = false)
        : position_(position)
        , start_(position.getIndex())
        , isForward_(forward)
        , isByDisplay_(byDisplay)
    {
    }

    std::size_t reset() override { return start_; }
    bool next(std::size_t& index, xqCharProps& properties) override;

private:
    xqTextPosnBase position_;
    std::size_t start_;
    bool isForward_;
    bool isByDisplay_;
};
