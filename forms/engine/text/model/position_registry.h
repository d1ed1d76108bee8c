#pragma once

#include "forms/engine/text/model/position.h"

#include <vector>

// The positions that follow the edits of one stream. Those that have rested since before the last
// edit are filed by their distances from each other, so that one change of a distance moves all
// behind it.
class TextPosnRegistry {
public:
    void add(xqTextPosn& position);
    void remove(xqTextPosn& position);
    void loosen(xqTextPosn& position); // before its index is changed
    static std::size_t indexOf(const xqTextPosn& filed);

    // The stream has a new revision after these.
    void noteInsertion(std::size_t index, std::size_t count);
    void noteDeletion(std::size_t index, std::size_t count);
    void detachAll();

private:
    void fileAll();
    xqTextPosn* findFirstFrom(std::size_t index) const;

    std::vector<xqTextPosn*> loose_;
    SpanTree filed_; // each is the span that ends at it
};
