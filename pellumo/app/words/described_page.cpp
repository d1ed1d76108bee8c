/*
 * Puts the items of a page that a form describes into the order in which the page as shown is
 * read. The constructor of Page flattens the items into pieces, cuts shown texts that join several
 * of them, and gives each text to the piece that fits best. Then arrange takes the items in runs,
 * has readPage order the texts and fields of each, and turns that order into turns by which the
 * items are sorted. Groups are opened for this and put together again around their members.
 */
#include "pellumo/app/words/described_page.h"

#include "pellumo/api/access_order.h"
#include "pellumo/app/words/page_sight.h"
#include "system/reading/drawn_columns.h"
#include "system/reading/page_reading.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <unicode/uchar.h>
#include <unicode/utf8.h>
#include <unordered_map>
#include <utility>

namespace pellumo {

using namespace os;

namespace {

using Desc = AccessibleObjectDesc;
using view::AccessibleItem;

// The greatest value, so that std::min with any real turn replaces it. In partOfText it marks
// texts that belong to fields.
constexpr std::size_t nowhere = std::numeric_limits<std::size_t>::max();

// What people read and don't fill in. The items of a list box have no parts.
bool isText(const AccessibleItem& item)
{
    if (item.role == Desc::list || item.role == Desc::listItem)
        return !item.children.empty() && std::ranges::all_of(item.children, isText);
    return item.role == Desc::staticText || item.role == Desc::heading || item.role == Desc::graphic
        || item.role == Desc::link;
}

// What is neither text nor field is a container, into which addPieces goes down. Lists and combo
// boxes count whole, though they have children.
bool isField(const AccessibleItem& item)
{
    return !isText(item)
        && (item.children.empty() || item.role == Desc::list || item.role == Desc::comboBox);
}

TabStop::Kind kindOf(const AccessibleItem& field)
{
    switch (field.role) {
    case Desc::checkButton:
    case Desc::radioButton:
        return TabStop::Kind::box;
    case Desc::pushButton:
        return TabStop::Kind::button;
    default:
        return TabStop::Kind::field;
    }
}

void appendWithoutBlanks(std::string& all, const std::string& text)
{
    const auto size = static_cast<std::int32_t>(text.size());
    // Here first is where the current character begins and i where the next does, so that whole
    // characters are copied. Broken bytes are read as U+FFFD, which is no blank, and are kept as
    // they are.
    for (std::int32_t i = 0, first = 0; i < size; first = i) {
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(text.data(), i, size, character);
        if (!u_isUWhiteSpace(character))
            all.append(text, static_cast<std::size_t>(first), static_cast<std::size_t>(i - first));
    }
}

// Words are compared without blanks throughout, so that spaces and line breaks that differ between
// form and page don't matter: "Full name" is "Fullname" on both sides.
std::string wordsOf(const AccessibleItem& item)
{
    std::string words;
    for (const std::string& text : {item.text, item.value})
        appendWithoutBlanks(words, text);
    for (const AccessibleItem& child : item.children)
        words += wordsOf(child);
    return words;
}

class Page {
public:
    Page(const AccessibleItem& page, DescribedPageTexts shown)
        : shown_{std::move(shown)}
    {
        // The order matters: splitting needs the pieces, and the texts can be given away only when
        // they are split, since pieces keep their indexes. All of this compares unturned places;
        // the pieces are turned after it.
        addPieces(page);
        splitTexts();
        findTexts();
        // Captions may be on either side of their boxes, and tell nothing of the direction.
        const PageSight sight{shown_.texts, {}, shown_.rotation};
        seen_ = sight.see(shown_.texts, stops_);
        for (Piece& piece : pieces_)
            piece.place = sight.turn(piece.place);
    }

    std::vector<AccessibleItem> arrange(std::span<AccessibleItem> items)
    {
        const auto isAlone = [](const AccessibleItem& item) {
            return (item.state & standsAloneState) != 0; // and stays where its form has it
        };
        std::vector<AccessibleItem> arranged;
        for (auto first = items.begin(); first != items.end();) {
            const auto next = std::find_if(first, items.end(), isAlone);
            std::ranges::move(arrangeAmong({first, next}), std::back_inserter(arranged));
            first = next;
            // An item that stands alone is arranged by itself, so that the members of a group are
            // still put in order while the group keeps its place.
            for (; first != items.end() && isAlone(*first); ++first)
                std::ranges::move(arrangeAmong({first, 1}), std::back_inserter(arranged));
        }
        return arranged;
    }

private:
    struct Piece { // a text, also of several lines, or a field
        FixedRect place;
        std::string words;
        std::vector<std::size_t> texts; // that show it
        std::optional<std::size_t> stop;
        bool isCaption = false; // which has the place of its field, and stands beside it
    };
    struct Part { // a text in pieces, or a field with its caption, which have one place
        std::vector<AccessibleItem> items;
        // An index into the groups of arrangeAmong, as pieces are indexes into pieces_.
        std::optional<std::size_t> group;
        std::vector<std::size_t> pieces;
        bool isField = false;
        std::size_t turn = nowhere; // when it is heard
    };

    void addPieces(const AccessibleItem& item)
    {
        // The place of the latest text, emptied by a field. A field with the same place knows by
        // it that the text is its caption.
        DeviceRect lastText;
        for (const AccessibleItem& child : item.children) {
            if (!isText(child) && !isField(child)) {
                addPieces(child);
                continue;
            }
            // What has no place gets no piece. It is still told, behind the part before it, as
            // findTurns sees to.
            if (child.location == DeviceRect())
                continue;
            pieceOf_[&child] = pieces_.size();
            Piece& piece
                = pieces_.emplace_back(Piece{shown_.toPage(child.location), wordsOf(child)});
            // What touches in the form doesn't overlap, though the device has whole numbers alone.
            const Fixed half = std::min(piece.place.right - piece.place.left,
                                   piece.place.top - piece.place.bottom)
                    > 2 * fixedOne
                ? fixedOne / 2
                : 0;
            // Two places that meet at 100 now end at 99.5 and begin at 100.5. What is 2 or less in
            // width or height keeps its size, as it might shrink to nothing.
            piece.place = {piece.place.left + half, piece.place.top - half,
                piece.place.right - half, piece.place.bottom + half};
            if (isField(child)) {
                if (lastText == child.location)
                    pieces_[pieces_.size() - 2].isCaption = true;
                piece.stop = stops_.size();
                stops_.push_back({stops_.size(), kindOf(child), piece.place});
            }
            lastText = isText(child) ? child.location : DeviceRect();
        }
    }

    // The texts of the form that one of the page joins, from the left: a line's number stands close
    // before its words. Empty unless each has its part of it.
    std::vector<const Piece*> findJoined(const view::ShownText& text) const
    {
        std::vector<const Piece*> inLine;
        // A text qualifies if it reaches over the middle of the line and overlaps it sideways. A
        // caption has the place of its whole field, so its left edge may lie behind the shown
        // text.
        for (const Piece& piece : pieces_)
            if (!piece.stop && !piece.words.empty() && piece.place.right > text.place.left
                && (piece.isCaption || piece.place.left < text.place.right)
                && piece.place.bottom < middleOf(text.place)
                && piece.place.top > middleOf(text.place))
                inLine.push_back(&piece);
        std::ranges::stable_sort(inLine, {}, [](const Piece* piece) { return piece->place.left; });
        std::string words;
        appendWithoutBlanks(words, text.text);
        std::vector<const Piece*> joined;
        for (const Piece* const piece : inLine) {
            joined.push_back(piece);
            // For "3 Full name", the piece "3" is taken off the front first, and what is left,
            // "Fullname", is then found in the next piece. A piece that doesn't fit on the way
            // leaves nothing joined.
            if (piece->words.find(words) != words.npos) // it may go on in the next line
                return joined;
            if (!words.starts_with(piece->words))
                break;
            words.erase(0, piece->words.size());
        }
        return {};
    }

    void splitTexts()
    {
        std::vector<view::ShownText> split;
        for (view::ShownText& text : shown_.texts) {
            const std::vector<const Piece*> joined = findJoined(text);
            // Written with i + 1, as joined may be empty and its size less one would wrap round.
            for (std::size_t i = 0; i + 1 < joined.size(); ++i) {
                view::ShownText& part = split.emplace_back(text);
                part.text = joined[i]->words;
                // Each cut ends the part and begins the rest. For a text from 50 to 200, with
                // pieces from 50 to 60 and from 70 on, the part gets 50 to 60 and the rest 60 to
                // 200. The clamp keeps cuts within the text and in order.
                const Fixed end = std::min(joined[i]->place.right, joined[i + 1]->place.left);
                part.place.right = text.place.left
                    = std::clamp(end, text.place.left, text.place.right);
            }
            if (joined.size() > 1)
                text.text = joined.back()->words;
            split.push_back(std::move(text));
        }
        shown_.texts = std::move(split);
    }

    // Best first: ties are compared by this order, and distance decides only between equal ones.
    // Moving a line changes which piece gets a text.
    enum class Tie {
        saysItThere,
        isItsCaption,
        isInCaption,
        saysIt,
        holdsIt,
        isField,
        isText,
        none
    };

    // A heading may have the words of captions around it.
    static Tie findTie(const Piece& piece, const std::string& words, bool isInside)
    {
        if (piece.words.find(words) == piece.words.npos)
            return isInside ? Tie::holdsIt : piece.stop ? Tie::isField : Tie::isText;
        if (isInside)
            return Tie::saysItThere;
        // Ranks below both captions, so "Name" goes to a caption "Name" even where the heading
        // "Name and address" is nearer, as long as it lies outside the heading.
        if (!piece.isCaption)
            return Tie::saysIt;
        return piece.words == words ? Tie::isItsCaption : Tie::isInCaption;
    }

    // Each text of the page belongs to what says it, or else to what it stands in, or beside.
    void findTexts()
    {
        for (std::size_t i = 0; i < shown_.texts.size(); ++i) {
            const FixedRect& place = shown_.texts[i].place;
            std::string words;
            appendWithoutBlanks(words, shown_.texts[i].text);
            std::pair<Tie, double> best{Tie::none, 0};
            Piece* found = nullptr;
            for (Piece& piece : pieces_) {
                const double x = centerOf(place), y = middleOf(place);
                // From the middle of the text to the edges of the piece, sideways and up or down
                // added together: 5 to the left and 3 below make 8. Within the piece it is 0.
                const double distance = std::max({piece.place.left - x, x - piece.place.right, 0.0})
                    + std::max({piece.place.bottom - y, y - piece.place.top, 0.0});
                // Tie{} is the best tie there is. If even that would not win at this distance, the
                // words needn't be searched. Equal pieces leave the first one in place.
                if (std::pair{Tie{}, distance} >= best)
                    continue;
                const Tie tie = findTie(piece, words, distance == 0);
                if (std::pair{tie, distance} < best) {
                    best = {tie, distance};
                    found = &piece;
                }
            }
            if (found)
                found->texts.push_back(i);
        }
    }

    std::vector<AccessibleItem> arrangeAmong(std::span<AccessibleItem> items)
    {
        std::vector<Part> parts;
        std::vector<AccessibleItem> groups;
        for (AccessibleItem& item : items) {
            if (item.role != Desc::group) {
                addPart(parts, item, std::nullopt);
                continue;
            }
            // The members go among the other parts and remember their group, while the emptied
            // group waits in groups until its first member's turn.
            for (AccessibleItem& child : item.children)
                addPart(parts, child, groups.size());
            item.children.clear();
            groups.push_back(std::move(item));
        }
        findTurns(parts);
        // Stable, since parts without a turn of their own share that of the part before and have
        // to stay behind it.
        std::ranges::stable_sort(parts, {}, &Part::turn);
        std::vector<AccessibleItem> arranged;
        for (auto part = parts.begin(); part != parts.end(); ++part) {
            if (!part->group) {
                std::ranges::move(part->items, std::back_inserter(arranged));
                continue;
            }
            if (part->items.empty()) // its group has been told
                continue;
            AccessibleItem& group = arranged.emplace_back(std::move(groups[*part->group]));
            const auto last = std::find_if(parts.rbegin(), parts.rend(),
                [&](const Part& other) { return other.group == part->group; });
            // The group takes everything from its first to its last member, also parts without a
            // group in between, but not those of other groups. From A1, text, B1, A2 come A with
            // A1, text and A2, and then B with B1. Emptied items keep a part from being told
            // twice.
            for (auto member = part; member != last.base(); ++member)
                if (!member->group || member->group == part->group)
                    std::ranges::move(
                        std::exchange(member->items, {}), std::back_inserter(group.children));
        }
        return arranged;
    }

    void addPart(std::vector<Part>& parts, AccessibleItem& item, std::optional<std::size_t> group)
    {
        // Pieces of one text have equal places, and so have a caption and its field. A field
        // closes its part, so nothing joins behind it.
        const bool goesOn = !parts.empty() && parts.back().group == group && !parts.back().isField
            && item.location != DeviceRect() && parts.back().items.back().location == item.location;
        if (!goesOn)
            parts.push_back({{}, group});
        if (const auto piece = pieceOf_.find(&item); piece != pieceOf_.end())
            parts.back().pieces.push_back(piece->second);
        // Has to come before the move, as isText reads the children of the item.
        parts.back().isField = !isText(item);
        parts.back().items.push_back(std::move(item));
    }

    void findTurns(std::vector<Part>& parts) const
    {
        PageTexts texts;
        std::vector<TabStop> stops;
        std::vector<std::size_t> partOfText, partOfStop;
        // Keeps partOfText in step with the three lists of texts: the same index stands for one
        // text in all four.
        const auto addText = [&](const FixedRect& place, std::uint32_t drawn,
                                 const std::string& words, std::size_t part) {
            texts.places.push_back(place);
            texts.drawn.push_back(drawn);
            texts.words.push_back(words);
            partOfText.push_back(part);
        };
        for (std::size_t i = 0; i < parts.size(); ++i)
            for (const std::size_t number : parts[i].pieces) {
                const Piece& piece = pieces_[number];
                if (piece.stop) {
                    stops.push_back(stops_[*piece.stop]);
                    // Numbered anew from 0 for this run, since partOfStop is looked up by this
                    // number below.
                    stops.back().number = partOfStop.size();
                    partOfStop.push_back(i);
                }
                // The texts of a field take part in the reading, but are marked nowhere, so that
                // only its stop decides when the field is told.
                for (const std::size_t text : piece.texts)
                    addText(seen_.places[text], seen_.drawn[text], seen_.words[text],
                        parts[i].isField ? nowhere : i);
                if (piece.texts.empty() && !parts[i].isField) // as a picture
                    addText(piece.place, 0, piece.words, i);
            }
        forgetDrawingByChance(texts);
        const ReadPage read = readPage(texts, stops);
        std::vector<std::pair<TextPlace, std::size_t>> order;
        for (std::size_t i = 0; i < read.lines.size(); ++i)
            for (const std::size_t text : read.lines[i].texts)
                if (partOfText[text] != nowhere)
                    order.emplace_back(read.places[i], text);
        // Only the places are compared, so texts of one line, which share a place, keep the order
        // that the line gives them.
        std::stable_sort(order.begin(), order.end(),
            [](const auto& one, const auto& other) { return one.first < other.first; });
        std::size_t turn = 0;
        auto next = order.begin();
        std::vector<bool> isTold(partOfText.size());
        std::vector<Part> again; // heads of columns, where a row lacks some
        const auto addUntil = [&](const TextPlace& end) {
            for (; next != order.end() && next->first < end; ++next) {
                Part& part = parts[partOfText[next->second]];
                ++turn;
                // A part of several texts is heard when the first of them is. A text that comes up
                // once more was told before, so a copy of its part is made for the new place, and
                // texts of that part that follow directly are counted to the same copy.
                if (!isTold[next->second])
                    part.turn = std::min(part.turn, turn);
                else if (!again.empty() && again.back().pieces == part.pieces
                    && again.back().turn + 1 == turn)
                    again.back().turn = turn; // the next line of it
                else
                    again.push_back({part.items, {}, part.pieces, false, turn});
                isTold[next->second] = true;
            }
        };
        for (std::size_t i = 0; i < stops.size(); ++i) {
            // Texts that go before this field get their turns first, and then the field takes the
            // next one. Its part is found by number and not by i, which holds in whatever order
            // the stops are.
            addUntil({i, true, true});
            parts[partOfStop[stops[i].number]].turn = ++turn;
        }
        addUntil({stops.size() + 1});
        // Turns of 4, none and 2 become 4, 4 and 2. Real turns begin at 1, so a part without one
        // at the very start keeps 0 and stays first.
        turn = 0; // what has no place there follows the one before it
        for (Part& part : parts)
            turn = part.turn = part.turn == nowhere ? turn : part.turn;
        // Only now, as the loop above would take the copies for parts in the form's own order, and
        // adding to parts earlier could move what addUntil refers to.
        std::ranges::move(again, std::back_inserter(parts));
    }

    DescribedPageTexts shown_;
    std::vector<Piece> pieces_;
    // Keyed by the address of each item, so the children of the page must not be moved to other
    // storage before addPart has looked them up.
    std::unordered_map<const AccessibleItem*, std::size_t> pieceOf_;
    std::vector<TabStop> stops_;
    PageTexts seen_;
};

}

void arrangeDescribedPage(AccessibleItem& page, DescribedPageTexts shown)
{
    // Page reads the items while they are whole, and arrange then moves them out. The children are
    // replaced only when that is done, so the addresses Page knows hold until then.
    page.children = Page{page, std::move(shown)}.arrange(page.children);
}

}
