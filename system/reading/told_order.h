#pragma once

#include "system/reading/field_tables.h"

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

namespace os {

// What is told of a page, one thing after the other: a text, or else a stop, by its number.
struct ToldItem {
    bool isStop = false;
    std::size_t number = 0;
};

// Tells how well the order in which a page is told can be followed by ear.
class OrderJudge {
public:
    OrderJudge(const PageTexts& texts, const std::vector<TabStop>& stops);

    double height() const { return height_; } // of most texts

    // How much each of them is told amiss.
    std::vector<double> judge(const std::vector<ToldItem>& order) const;

    double sumWithin(
        const std::vector<double>& amiss, const FixedRect& left, const FixedRect& right) const;

    // Whether what belongs together stands in both blocks: a box and its words, or columns of a
    // table.
    bool cutsName(const FixedRect& left, const FixedRect& right) const;

    // How much an order is amiss that goes to and fro between blocks which tell by their headings
    // and names that they are none of each other's.
    double countJumps(
        const std::vector<ToldItem>& order, const FixedRect& left, const FixedRect& right) const;

private:
    // What a person who sees the page takes for the name of a stop, and how near that is.
    struct Names {
        std::optional<std::size_t> left, above, behind, below, question;
        std::optional<std::size_t> follower; // what is right of one that begins a line
        std::optional<std::size_t> next; // the stop before it in a row
        std::optional<std::size_t> before; // the stop that it is right behind, in a row
        double toLeft = 0, toAbove = 0;
        double toHead = 0; // as `toAbove`, but more where others have the same above them
    };

    bool isCaptionAgain(std::size_t text) const;
    Names findNames(std::size_t stop) const;
    bool isOnWay(std::size_t one, std::size_t next) const;
    std::vector<std::size_t> findTextsBefore(
        const std::vector<std::size_t>& told, std::size_t i) const;
    std::optional<std::size_t> findQuestion(std::size_t box) const;
    bool endsLineAbove(const std::vector<std::size_t>& told, std::size_t i) const;
    bool isInTable(std::size_t stop) const;
    double judgeStop(const std::vector<std::size_t>& told, std::size_t i) const;
    double judgeText(const std::vector<std::size_t>& told, std::size_t i) const;
    bool hasOwnNames(const FixedRect& block, std::optional<std::size_t> heading) const;
    bool hasCellBeside(
        const FixedRect& block, const FixedRect& other, std::optional<std::size_t> heading) const;
    std::optional<std::size_t> findHeadOfStack(const FixedRect& block) const;
    bool isStack(const FixedRect& block, const FixedRect& other) const;
    bool areStacks(const FixedRect& left, const FixedRect& right) const;
    bool isTextBeside(const FixedRect& left, const FixedRect& right) const;
    bool hasBoxesOfRows(const FixedRect& left, const FixedRect& right) const;
    bool areApart(const FixedRect& left, const FixedRect& right) const;
    bool isNamedByLeft(const Names& names) const;
    bool isNamedOutside(const FixedRect& block) const;
    bool namesRows(const FixedRect& block) const;
    bool isTableAcross(const FixedRect& left, const FixedRect& right) const;
    bool isTable(const FixedRect& block) const;
    std::optional<std::size_t> findHeading(const FixedRect& block, const FixedRect& other) const;
    std::vector<std::size_t> tell(const std::vector<ToldItem>& order) const;
    bool isInLine(std::size_t one, std::size_t other) const;
    bool isRightBelow(std::size_t one, std::size_t upper) const;

    std::vector<FixedRect> places_;
    std::vector<TabStop::Kind> kinds_; // of the stops
    std::size_t firstStop_ = 0;
    double height_ = 0;
    std::vector<std::size_t> lineOf_; // each text
    std::vector<Names> names_; // of each stop
    std::vector<std::string> words_; // of each text
    std::vector<bool> isName_; // each text; not a dash or a currency
    std::vector<bool> isBehindBox_; // each text
};

}
