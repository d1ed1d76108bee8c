#pragma once

#include "forms/engine/text/ref_counted.h"

#include <cstdint>
#include <string>
#include <vector>

// A word and where it may be hyphenated. Positions count code points.
class xqTextHyphenSpelling {
public:
    struct Point {
        bool isSuppressed = false; // only for a word that is too long for a line of its own
        std::int32_t value = 3; // lower is better
        std::size_t position = 0;
    };

    xqTextHyphenSpelling() = default;
    explicit xqTextHyphenSpelling(std::u32string word)
        : word_(std::move(word))
    {
    }

    const std::u32string& getWord() const { return word_; }
    const std::vector<Point>& getPoints() const { return points_; } // by position
    void addPoint(const Point& point); // of two at one place, the first with the better value
    // What is left behind that point, with the points in it.
    xqTextHyphenSpelling splitAt(std::size_t index, std::u32string& prefix) const;

private:
    std::u32string word_;
    std::vector<Point> points_;
};

// The ways to take a first piece of a word, from the best to the worst. The child that is made for
// one has that piece as its text, and the ways to go on, among them that of taking all the rest.
class xqTextHyphenNode : public xqTextRefCounted {
public:
    xqTextHyphenNode() = default; // a root

    const xqRef<xqTextHyphenNode>& getParent() const { return parent_; }
    const std::u32string& getText() const { return text_; }
    void addSpelling(const xqTextHyphenSpelling& spelling);
    // Null behind the last way, and unless forced for a suppressed one.
    xqRef<xqTextHyphenNode> makeChild(std::size_t index, bool force);
    xqRef<xqTextHyphenNode> makeNextSibling(const xqTextHyphenNode& current, bool force);

private:
    struct Entry {
        xqTextHyphenSpelling::Point point;
        std::u32string prefix;
        std::vector<xqTextHyphenSpelling> remainders;
    };
    void insert(Entry entry);

    xqRef<xqTextHyphenNode> parent_;
    std::vector<Entry> entries_;
    std::u32string text_;
};
