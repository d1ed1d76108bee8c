#include "forms/xfa/template/queries/box_words.h"

#include "forms/engine/base/unicode.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/surroundings.h"
#include "forms/xfa/template/queries/taking_turns.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

namespace {

class BoxNamer : public XFASurroundings {
public:
    using XFASurroundings::XFASurroundings;

    xqString getName()
    {
        if (const std::optional<xqString> name = getNameInFlow())
            return *name;
        const Parts line = findLine(own_);
        if (!parts_[own_].flow)
            if (const xqString name = getNameBeside(line); !name.isEmpty())
                return name;
        return getNameByHeads(line);
    }

    // What stands before all boxes of a line, or above those of several.
    xqString findQuestion()
    {
        constexpr int mostLines = 50;
        std::size_t first = own_;
        bool areSeveral = hasBoxBelow();
        // Texts may stand before their boxes, and a sentence may go on with them.
        const Parts ownLine = findLine(own_);
        if (isNameless(own_) && !isBox(ownLine.front()))
            return {};
        // As "[ ] yes [ ] no  Do you smoke?"
        const std::size_t end = ownLine.size();
        if (end > 2 && isText(ownLine[end - 1]) && isAnswer(ownLine[end - 2])
            && textOf(ownLine[end - 1]).view().ends_with('?'))
            return textOf(ownLine[end - 1]);
        for (int i = 0; i < mostLines; ++i) {
            const Parts line = findLine(first);
            auto place = std::ranges::find(line, first);
            areSeveral
                |= std::any_of(place + 1, line.end(), [&](std::size_t k) { return isBox(k); });
            while (place != line.begin() && (isBox(place[-1]) || isAnswer(place[-1]))) {
                --place;
                areSeveral |= isBox(*place);
            }
            if (place != line.begin())
                return isText(place[-1]) ? checkQuestion(place[-1], areSeveral) : xqString();
            if (const std::optional<std::size_t> beside = findTextBesideLines(first))
                return checkQuestion(*beside, true);
            const std::optional<std::size_t> above = findAbove(first);
            if (!above)
                return {};
            const bool isOfOther = isBox(*above) || isAnswer(*above);
            if (!isOfOther && first != *place && parts_[*above].left < parts_[*place].right) {
                first = *place; // the text stands above them all
                continue;
            }
            if (!isOfOther)
                return isText(*above) && !isOfItsLine(*above) ? checkQuestion(*above, areSeveral)
                                                              : xqString();
            areSeveral = true;
            first = *above;
        }
        return {};
    }

private:
    // The room between them that people see: most texts begin at the start of their own.
    double getVisibleGap(std::size_t text, std::size_t box)
    {
        constexpr double widthOfLetter = 5;
        const auto letters = static_cast<double>(UTF8ToUCS4(textOf(text).view()).size());
        return parts_[box].left
            - std::min(parts_[text].right, parts_[text].left + letters * widthOfLetter);
    }

    xqString getNameBeside(const Parts& line)
    {
        constexpr double widestGap = 15;
        using Place = Parts::const_iterator;
        const auto isNamelessBox = [&](std::size_t i) { return isBox(i) && isNameless(i); };
        const auto namesBox = [&](std::size_t text) { // as "yes", or "5" in a scale
            constexpr std::size_t mostDigits = 2;
            const std::string_view words = textOf(text).view();
            return HasWord(textOf(text))
                || (words.size() <= mostDigits
                    && words.find_first_not_of("0123456789") == words.npos);
        };
        const auto hasWordsBefore = [&](Place one) {
            return one != line.begin() && isText(one[-1])
                && parts_[*one].left - parts_[one[-1]].right < widestGap && namesBox(one[-1]);
        };
        const auto hasWordsBehind = [&](Place one) {
            return one + 1 != line.end() && isText(one[1])
                && parts_[one[1]].left - parts_[*one].right < widestGap && namesBox(one[1]);
        };
        // As "Driver", which stands before a field for each of two people
        const auto hasCaptionBehind = [&](Place one) {
            const auto isCaption = [&](Place text) {
                return text + 1 != line.end() && !isText(text[1]) && !isBox(text[1]);
            };
            if (!hasWordsBehind(one) || !isCaption(one + 1))
                return false;
            const xqString& words = textOf(one[1]);
            // Or as "Own car   [ ] Plate ___", where boxes of several lines stand below each other
            if (one != line.begin() && isText(one[-1]) && !hasWordsBefore(one)
                && std::ranges::count_if(line, isNamelessBox) == 1
                && words.view().find(',') == std::string_view::npos) {
                const xqString& before = textOf(one[-1]);
                return !before.view().ends_with('?') && !before.view().ends_with(':');
            }
            for (auto other = line.begin(); other != line.end(); ++other)
                if (other != one + 1 && isText(*other) && isCaption(other)
                    && (other == line.begin() || !isNamelessBox(other[-1]))
                    && textOf(*other) == words)
                    return true;
            return false;
        };
        const auto own = std::ranges::find(line, own_);
        if (hasCaptionBehind(own))
            return {};
        bool areAllBefore = true, areAllBehind = true;
        double before = 0, behind = 0; // the room between boxes and words
        for (auto one = line.begin(); one != line.end(); ++one)
            if (isNamelessBox(*one) && !hasCaptionBehind(one)) {
                areAllBefore &= hasWordsBefore(one);
                areAllBehind &= hasWordsBehind(one);
                if (areAllBefore && areAllBehind) {
                    before += getVisibleGap(one[-1], *one);
                    behind += parts_[one[1]].left - parts_[*one].right;
                }
            }
        if (areAllBefore && areAllBehind) { // as "Photo [ ] enclosed"
            constexpr double clearly = 2;
            const xqString& first = textOf(line.front());
            areAllBehind = behind * clearly < before || first.view().ends_with('?');
            areAllBefore = !areAllBehind && before * clearly < behind;
        }
        if (areAllBefore && !areAllBehind) {
            // As "Marital status: single [ ] married [ ]"
            const auto first = std::ranges::find_if(line, isNamelessBox);
            const bool hasQuestion = first - line.begin() > 1 && isText(first[-2]);
            return JoinSpokenTexts(hasQuestion ? textOf(first[-2]) : xqString(), textOf(own[-1]));
        }
        return areAllBehind ? GetNameByTurns(nodesOf(line), this->own()).value_or(textOf(own[1]))
                            : xqString();
    }

    // Whether it says what the box before it is for.
    bool isAnswer(std::size_t text)
    {
        const Parts line = findLine(text);
        const auto place = std::ranges::find(line, text);
        return place != line.begin() && isBox(place[-1]) && isNameless(place[-1]);
    }

    bool hasBoxBelow()
    {
        constexpr double rounding = 1;
        std::optional<std::size_t> below;
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (isInColumn(i) && parts_[i].top >= parts_[own_].bottom - rounding
                && (!below || parts_[i].top < parts_[*below].top))
                below = i;
        return below && isBox(*below);
    }

    // A box may well say all by itself, and a paragraph asks nothing.
    xqString checkQuestion(std::size_t text, bool areSeveral)
    {
        constexpr std::size_t longest = 150;
        const xqString& words = textOf(text);
        const bool asks = words.view().ends_with('?') || words.view().ends_with(':');
        return SaysWhat(words) && (asks || (areSeveral && !words.view().ends_with('.')))
                && words.length() < longest
            ? words
            : xqString();
    }
};

}

XFABoxWords GetWordsOfBox(XFANodeImpl& box, const xqString& caption)
{
    BoxNamer around(box);
    if (!around.isThere())
        return {caption, {}};
    const xqString answer = caption.isEmpty() ? around.getName() : caption;
    return {answer, answer.isEmpty() ? xqString() : around.findQuestion()};
}
