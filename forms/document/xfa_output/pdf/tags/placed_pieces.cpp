/*
 * Sorts the pieces of a layout into the order in which a person would read them, judged by where
 * they stand on the page. PlacedPieces walks the layout in the order of drawing and collects the
 * lines of text, the frames and the fields. The reading functions of os turn these into a
 * sequence, and each piece gets the turns at which something of it is told. The pieces are then
 * sorted by their first turn, and groups that have other pieces in their midst are reported.
 */
#include "forms/document/xfa_output/pdf/tags/placed_pieces.h"

#include "forms/document/xfa_output/pdf/tags/tagger.h"
#include "forms/engine/base/unicode.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/environment/layout_handler.h"
#include "forms/xfa/template/content/value.h"
#include "system/reading/drawn_columns.h"
#include "system/reading/page_reading.h"

#include <algorithm>
#include <limits>
#include <unordered_map>

namespace {

// Marks a text that belongs to no piece, and a node that lies in none.
constexpr std::size_t nowhere = std::numeric_limits<std::size_t>::max();

struct PlacedLine {
    xqMeasureRect place;
    std::string words;
};

// Hears where the lines of a text stand.
class LineFinder final : public XFALayoutHandler {
public:
    std::vector<PlacedLine> lines;

    LineFinder()
        : XFALayoutHandler(nullptr)
    {
    }

    // Announces the words for the glyphs that follow. The first drawChars takes them, so that a
    // text drawn in several runs isn't added several times.
    void setSourceText(std::u32string_view text) override { source_ = xqString(text); }
    void drawText(const xqMeasurePoint& position, const xqString& text, const xqFontInstance& font,
        const XFAFontAppearance&) override
    {
        double width = 0;
        // Negative widths count as 0, so that the place can't shrink.
        for (const char32_t character : UTF8ToUCS4(text.view()))
            width += std::max(font.getCharWidth(character), 0.0);
        source_ = {};
        add(position, width, font, text);
    }
    void drawChars(const xqMeasurePoint& position, std::span<const std::uint32_t> glyphs,
        const xqFontInstance& font, const XFAFontAppearance&) override
    {
        double width = 0;
        for (const std::uint32_t glyph : glyphs)
            width += double{font.getGlyphWidth(glyph)};
        add(position, width, font, std::exchange(source_, {}));
    }
    void drawRectangle(const xqMeasureRect&, XFANodeImpl&) override { }
    void drawLine(const xqMeasurePoint&, const xqMeasurePoint&, XFANodeImpl&) override { }
    void setClipRect(const xqMeasureRect&) override { }

private:
    // Each run of a line comes for itself.
    void add(const xqMeasurePoint& position, double width, const xqFontInstance& font,
        const xqString& words)
    {
        // The position is on the baseline and y grows downwards: at y = 100 with an ascent of 9
        // and a descent of 3, the place reaches from 91 to 103.
        const xqMeasurePoint corner{position.x, position.y - font.getAscent()};
        const xqMeasureRect place{corner,
            {position.x + xqMeasurement::of(width, MeasureUnit::point),
                position.y + font.getDescent()}};
        // Runs with the same baseline are one line, whose place grows to cover them. The first run
        // always opens a line, so the initial baseline doesn't matter.
        if (lines.empty() || baseline_ != position.y)
            lines.push_back({place, {}});
        baseline_ = position.y;
        lines.back().place.unionWith(place);
        lines.back().words += words.view();
    }

    xqString source_;
    xqMeasurement baseline_;
};

class PlacedPieces {
public:
    PlacedPieces(std::span<XFALayoutNode> pieces, bool isFromRight)
        : pieces_{pieces}
        , isFromRight_{isFromRight}
    {
        for (std::size_t i = 0; i < pieces.size(); ++i)
            numbers_.emplace(pieces[i].get(), i);
    }

    void run(XFAMixedGroups& groups)
    {
        // Needs at least one piece, and above the first one a node that isn't an area.
        XFALayoutNodeImpl* holder = pieces_.front()->getParent();
        // An area is only a bracket around its content. The walk starts above it, so that frames
        // around the pieces are found as well.
        while (holder && holder->getFormNode()->getTag() == XFATag::area)
            holder = holder->getParent();
        for (XFALayoutNodeImpl* child : holder->children())
            add(*child, nowhere);
        constexpr std::size_t most = 1000; // else it would take long
        // Beyond this number the pieces stay in the order in which they came, and no mixed groups
        // are reported.
        if (texts_.places.size() + stops_.size() > most)
            return;
        findTurns();
        // Has to run before the loop below, which moves the nodes out of pieces_.
        for (std::size_t i = 0; i < pieces_.size(); ++i)
            if (pieces_[i]->getFormNode()->getTag() == XFATag::exclGroup)
                findMixed(i, groups);
        std::vector<std::pair<std::size_t, XFALayoutNode>> order;
        // With the first turns 4, none and 2, the second piece takes over the 4. The third then
        // comes first, followed by the first and the second.
        for (std::size_t i = 0, turn = 0; i < pieces_.size(); ++i) {
            turn = turns_[i].empty() ? turn : turns_[i].front(); // what nobody sees follows others
            order.emplace_back(turn, std::move(pieces_[i]));
        }
        std::ranges::stable_sort(order, {}, [](const auto& one) { return one.first; });
        for (std::size_t i = 0; i < pieces_.size(); ++i)
            pieces_[i] = std::move(order[i].second);
    }

private:
    struct Field {
        FixedRect place;
        XFALayoutNodeImpl* node = nullptr;
        std::size_t piece = 0;
    };
    struct Told {
        FixedRect place;
        XFALayoutNodeImpl* field = nullptr; // null for texts
        std::size_t text = nowhere;
    };

    FixedRect toSeen(const xqMeasureRect& place) const
    {
        const auto toFixed = [](const xqMeasurement& length) {
            constexpr double most = 30'000;
            // The limit keeps far-off places within the range of the fixed-point type.
            return static_cast<Fixed>(
                std::clamp(length.toUnits(MeasureUnit::point), -most, most) * fixedOne);
        };
        const Fixed left = toFixed(place.x0()), right = toFixed(place.x1());
        // Here y grows upwards, and a page read from the right is mirrored, so that the reading
        // functions see it as one from the left: x from 10 to 50 becomes -50 to -10.
        return {isFromRight_ ? -right : left, -toFixed(place.y0()), isFromRight_ ? -left : right,
            -toFixed(place.y1())};
    }

    // In the order of drawing
    void add(XFALayoutNodeImpl& node, std::size_t piece)
    {
        // What lies below a piece belongs to it, unless it is a piece itself.
        if (const auto own = numbers_.find(&node); own != numbers_.end())
            piece = own->second;
        XFANodeImpl& formNode = *node.getFormNode();
        // Leaves out the node together with all below it.
        if (formNode.isValidAttribute(XFATag::presence)
            && formNode.getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
            return;
        // Frames are collected outside the pieces too, while texts and fields count only within
        // them.
        if (GetXFATag(PeekXFAValueContent(formNode)) == XFATag::rectangle)
            texts_.frames.push_back(
                toSeen(OffsetRect(node.getNominalExtent(), node.getAbsolutePosition())));
        const bool isField = formNode.isKindOf(classField);
        if (const XFABoxModel& box = node.getBoxModel(); box && piece != nowhere) {
            const xqMeasurePoint origin = node.getAbsolutePosition();
            const auto placeOf
                = [&](const xqMeasureRect& extent) { return OffsetRect(extent, origin); };
            if (box->hasCaption()) {
                LineFinder finder;
                const xqMeasureRect place = placeOf(node.getCaptionExtent());
                // Rotated text isn't taken apart into lines. With none found, addTexts enters the
                // whole extent as one place without words.
                if (!box->isRotated())
                    box->drawCaption({.handler = finder, .origin = place.getTopLeft()});
                // The caption of a field gives its piece no turn; the field itself does that in
                // addStop.
                addTexts(finder.lines, place, isField ? nowhere : piece);
            }
            if (isField) {
                addStop(node, placeOf(node.getWidgetExtent()), piece);
            } else if (formNode.getTag() == XFATag::draw && IsXFAContentDraw(node)) {
                LineFinder finder;
                const xqMeasureRect place = placeOf(node.getContentExtent());
                if (box->hasTextContent() && !box->isRotated())
                    box->drawContent({.handler = finder, .origin = place.getTopLeft()});
                addTexts(finder.lines, place, piece);
            }
        }
        for (XFALayoutNodeImpl* child : node.children())
            add(*child, piece);
    }

    void addTexts(std::vector<PlacedLine> lines, const xqMeasureRect& whole, std::size_t piece)
    {
        if (lines.empty())
            lines.push_back({whole, {}}); // as a picture
        for (PlacedLine& line : lines) {
            // The four lists grow together, so that one number means the same text in each of
            // them.
            texts_.places.push_back(toSeen(line.place));
            texts_.words.push_back(std::move(line.words));
            // The size is taken after the place was added, so drawing is counted from 1.
            texts_.drawn.push_back(static_cast<std::uint32_t>(texts_.places.size()));
            pieceOfText_.push_back(piece);
        }
    }

    void addStop(XFALayoutNodeImpl& field, const xqMeasureRect& place, std::size_t piece)
    {
        using Kind = os::TabStop::Kind;
        const XFATag widget = GetXFATag(PeekXFAWidget(*field.getFormNode()));
        // The number of a stop is its index, and fields_ gets an entry for each stop, so the
        // numbers that tellAll returns lead to the right field.
        stops_.push_back({stops_.size(),
            widget == XFATag::checkButton  ? Kind::box
                : widget == XFATag::button ? Kind::button
                                           : Kind::field,
            toSeen(place)});
        fields_.push_back({stops_.back().place, &field, piece});
    }

    void findTurns()
    {
        os::forgetDrawingByChance(texts_);
        const os::ReadPage read = os::readPage(texts_, stops_);
        std::vector<std::size_t> tellings(texts_.places.size());
        turns_.resize(pieces_.size());
        for (const auto& [isStop, number] : os::tellAll(read, stops_)) {
            const std::size_t piece = isStop ? fields_[number].piece : pieceOfText_[number];
            // A text may be told more than once, such as the head of a column with each of its
            // fields. Only the first time gives its piece a turn.
            const bool isAgain = !isStop && tellings[number]++ > 0;
            // The turn is the index of the entry that is added to told_ just below.
            if (piece != nowhere && !isAgain)
                turns_[piece].push_back(told_.size());
            if (isStop)
                told_.push_back({fields_[number].place, fields_[number].node});
            else
                told_.push_back({texts_.places[number], nullptr, number});
        }
        // Heads that are told with each field can't be so here, and come before their first row.
        for (std::vector<std::size_t>& turns : turns_)
            for (std::size_t& turn : turns) {
                const Told& own = told_[turn];
                const auto isBelow = [&](const Told& one) {
                    return os::middleOf(one.place) < own.place.bottom
                        || (one.text != nowhere && tellings[one.text] > 1);
                };
                // Moves a repeated head up past what stands below it and past other repeated
                // heads. Told as title, row label, head, field, the head has turn 2; the label is
                // below it, the title isn't, so it ends at 1. The counts in tellings must be
                // complete by then, hence the separate loop.
                if (own.text != nowhere && tellings[own.text] > 1)
                    while (turn > 0 && isBelow(told_[turn - 1]))
                        --turn;
            }
    }

    void findMixed(std::size_t group, XFAMixedGroups& groups) const
    {
        // A group of which nothing is told has no span that others could lie in.
        if (turns_[group].empty())
            return;
        const std::size_t first = turns_[group].front(), last = turns_[group].back();
        std::vector<std::pair<std::size_t, XFALayoutNode>> inside;
        for (std::size_t i = 0; i < pieces_.size(); ++i)
            if (pieces_[i]->getFormNode()->getTag() != XFATag::exclGroup && !turns_[i].empty()
                && turns_[i].front() > first && turns_[i].back() < last)
                inside.emplace_back(turns_[i].front(), pieces_[i]);
        // A group with nothing foreign inside gets no entry.
        if (inside.empty())
            return;
        // The group's own fields join the others, so that the entry gives the full order: with
        // fields at 3 and 7 and a text at 5, it is field, text, field.
        for (const std::size_t turn : turns_[group])
            if (told_[turn].field)
                inside.emplace_back(turn, told_[turn].field);
        std::ranges::sort(inside, {}, [](const auto& one) { return one.first; });
        for (auto& [turn, node] : inside)
            groups[pieces_[group].get()].push_back(std::move(node));
    }

    std::span<XFALayoutNode> pieces_;
    bool isFromRight_;
    std::unordered_map<const XFALayoutNodeImpl*, std::size_t> numbers_;
    os::PageTexts texts_;
    std::vector<os::TabStop> stops_;
    std::vector<std::size_t> pieceOfText_;
    std::vector<Field> fields_; // of the stops
    std::vector<std::vector<std::size_t>> turns_; // in which each piece is told
    std::vector<Told> told_; // in each turn
};

}

// Reorders the pieces in place, and only adds to groups, under the node of each mixed group.
void ReadXFAPlacedPieces(std::span<XFALayoutNode> pieces, bool isFromRight, XFAMixedGroups& groups)
{
    PlacedPieces{pieces, isFromRight}.run(groups);
}
