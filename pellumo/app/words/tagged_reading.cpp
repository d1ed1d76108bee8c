/*
 * Turns the parts of pages into trees of accessible items, in the order and with the roles of the
 * PDF's tags. arrangeByTags takes out what is told twice, then a TagReader walks the tag tree and
 * gives the parts their nodes in a Page. Parts that no tag has named follow, by where they stand.
 * Items are moved from parts to nodes and from there to the result, so the steps must keep their
 * order. Nodes hold pointers and iterators to each other, so they may move between lists but not
 * be copied.
 */
#include "pellumo/app/words/tagged_reading.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/document.h"
#include "pellumo/graphics/marked_texts.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"
#include "system/reading/page_lines.h"
#include "system/reading/reading_order.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <deque>
#include <iterator>
#include <limits>
#include <list>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <string>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace pellumo {

using namespace os;

namespace {

using Desc = AccessibleObjectDesc;
using view::AccessibleItem;

// An element without a role, such as a paragraph, gets no node of its own: its texts go into
// whatever holds it. isInText tells whether a running text stays open across the element, as
// across a Span in the middle of a sentence, or ends before and behind it.
struct TagKind {
    std::uint32_t role = Desc::noRole; // none for what only holds others
    bool isInText = false; // which goes on behind it
    const char* level = ""; // of a heading
};

const std::unordered_map<Atom, TagKind>& knownKinds()
{
    // Filled at the first call and kept. Names that aren't in it, such as P or LBody, go through
    // the role map in kindOf and, if that leads nowhere, give the default kind: no role, and an
    // end to the text before them.
    static const std::unordered_map<Atom, TagKind> kinds = [] {
        std::unordered_map<Atom, TagKind> all{
            {"Table"_atom, {Desc::table}},
            {"TR"_atom, {Desc::row}},
            {"TH"_atom, {Desc::columnHeader}},
            {"TD"_atom, {Desc::cell}},
            {"L"_atom, {Desc::list}},
            {"LI"_atom, {Desc::listItem}},
            {"Figure"_atom, {Desc::graphic}},
            {"Formula"_atom, {Desc::graphic}},
            {"H"_atom, {Desc::heading, false, "1"}},
            {"H1"_atom, {Desc::heading, false, "1"}},
            {"H2"_atom, {Desc::heading, false, "2"}},
            {"H3"_atom, {Desc::heading, false, "3"}},
            {"H4"_atom, {Desc::heading, false, "4"}},
            {"H5"_atom, {Desc::heading, false, "5"}},
            {"H6"_atom, {Desc::heading, false, "6"}},
        };
        // These stand within a line. A sentence with a Strong in its middle stays one text, since
        // they neither end it nor open a node.
        for (const char* name :
            {"Span", "Quote", "Reference", "BibEntry", "Code", "Link", "Annot", "Em", "Strong",
                "Sub", "Ruby", "RB", "RT", "RP", "Warichu", "WT", "WP", "NonStruct"})
            all[internAtom(name)] = {Desc::noRole, true};
        return all;
    }();
    return kinds;
}

bool isHeaderOfRow(CosObj cell)
{
    // The scope may stand in a single dictionary or in one of several in an array. "Row" in one of
    // them makes a TH the head of its row; otherwise kindOf leaves it the head of a column.
    const CosObj attributes = model::entryOf(cell, "A"_atom); // or an array of them
    const auto saysSo = [](CosObj some) {
        return model::nameOf(model::entryOf(some, "Scope"_atom)) == "Row"_atom;
    };
    for (std::int32_t i = 0; i < model::lengthOf(attributes); ++i)
        if (saysSo(model::itemOf(attributes, i)))
            return true;
    return saysSo(attributes);
}

// What has texts right in it has them in no paragraph.
bool holdsParagraphs(Atom name)
{
    // Texts right in these have no paragraph to end them, so addMarked asks isApart whether a new
    // text begins.
    return name == "Document"_atom || name == "Part"_atom || name == "Art"_atom
        || name == "Sect"_atom || name == "Div"_atom;
}

// Whether a text is far behind another one in its line, or stands below it though its first word
// would have had room there.
bool isApart(const PagePart& text, const PagePart& last, const std::vector<PagePart>& all)
{
    const double height = heightOf(text.firstLine);
    // In one line, a gap of more than one and a half heights parts them. Behind a text that ends
    // at 100, with a height of 10, one that starts at 116 is apart, and one at 115 goes on.
    if (isBeside(text.firstLine, last.place))
        return text.firstLine.left > last.place.right + 1.5 * height;
    PageLine line{.place = text.firstLine, .texts = {0}};
    noteWords(line, {text.item.value});
    const std::size_t letters = std::min(line.words.find(' '), line.words.size());
    // A letter counts as half a height, and the blank before the word as one more. With a height
    // of 10 and a last text that ends at 200, "Thanks" would have ended at 235. If a part above or
    // below that text reaches farther, there was room for the word, and the new line begins a new
    // text unless its words go on in a sentence.
    const double end = last.place.right + height / 2 * static_cast<double>(letters + 1);
    return !line.beginsInSentence && std::ranges::any_of(all, [&](const PagePart& part) {
        return part.place.right > end && isAboveOrBelow(part.place, last.place);
    });
}

// Whether the last text is the whole caption of a field, as "Place" is before "Date" below a line
// for both.
bool endsCaption(const PagePart& last, const PagePart& text)
{
    // A text for another field ends the caption even in the same line. A text for no field goes on
    // with it beside it, and ends it from another line.
    return last.labelled
        && (text.labelled ? text.labelled != last.labelled : !isBeside(text.firstLine, last.place));
}

// An item of the tree while it is built. The steps below climb by parent and find columns by
// place, so a node that is spliced into another one needs its parent set anew if something still
// climbs from it. A list keeps addresses and iterators of its nodes through inserts and splices,
// which is why pointers to them can be stored.
struct Node {
    AccessibleItem item;
    Node* parent = nullptr;
    std::list<Node> children;
    std::list<Node>::iterator place; // among those of its parent
    std::size_t paragraphs = 0, empty = 0; // of a cell; those that say nothing

    Node& insert(std::list<Node>::iterator before, AccessibleItem added)
    {
        // The iterator exists only once the node is in the list, so place is set behind the
        // insertion. Erasing a node and counting its column both go through it.
        const auto node = children.insert(before, Node{std::move(added), this, {}, {}, 0, 0});
        node->place = node;
        return *node;
    }
};

bool isCell(std::uint32_t role)
{
    return role == Desc::cell || role == Desc::columnHeader || role == rowHeaderRole;
}

// No part has been put into it. The steps that place fields take such a cell as room for one, and
// mostly put the field itself where the cell was.
bool isEmptyCell(const Node& node)
{
    return isCell(node.item.role) && node.children.empty();
}

bool hasEmptyCellBehind(const Node& cell)
{
    const auto next = std::next(cell.place);
    return next != cell.parent->children.end() && isEmptyCell(*next);
}

// A node counts as inside itself, too. The climb ends at the root, which has no parent.
bool isInside(const Node& node, const Node& outer)
{
    const Node* around = &node;
    while (around && around != &outer)
        around = around->parent;
    return around;
}

// Works from the leaves up and moves the items out, so that the tree is spent afterwards and
// nothing may read it again.
std::vector<AccessibleItem> takeItems(Node& parent)
{
    std::vector<AccessibleItem> items;
    for (Node& node : parent.children) {
        // Some have tags left from what they no longer show.
        if (node.item.role == Desc::row && std::ranges::all_of(node.children, isEmptyCell))
            continue;
        // The children come first, as a table whose rows have been left out here has no items left
        // and is then left out itself.
        std::vector<AccessibleItem> children = takeItems(node);
        if (node.item.role == Desc::table && children.empty())
            continue;
        // A cell with one item is told as that item, so that a field in a cell is heard as a field
        // and not as a cell around it. Header cells don't match here and keep their role.
        if (node.item.role == Desc::cell && children.size() == 1) {
            items.push_back(std::move(children.front()));
            continue;
        }
        std::ranges::move(children, std::back_inserter(node.item.children));
        items.push_back(std::move(node.item));
    }
    return items;
}

// A page, and what has been told of it.
struct Page {
    std::vector<PagePart> parts;
    // Goes side by side with parts. Several parts may share one node, as the lines of one text do,
    // and behind addLeftOut no entry is null.
    std::vector<Node*> nodes; // of the parts; null for those that no tag has named
    // An entry is erased once addMarked has told it, so that a mark named twice is heard once.
    std::unordered_map<std::uint32_t, std::vector<std::size_t>> texts; // by their marks
    std::unordered_map<CosObj, std::size_t> sources;
    std::unordered_map<CosObj, std::size_t> labels; // that tags have named, by their fields
    Node root;
    std::vector<std::pair<CosObj, Node*>> open; // in which the last part is, from the outermost
    // That no tag knows: how many are before each part, and on the whole page.
    std::vector<std::size_t> fieldsLeftOut{0};

    explicit Page(std::vector<PagePart> all)
        : parts{std::move(all)}
        , nodes(parts.size())
    {
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const CosObj source = parts[i].source;
            // A field that is tied to the tags has a StructParent entry. Without one it counts as
            // left out here: for a text, such a field and a text, the counts are 0, 0, 1, 1. Equal
            // counts at two parts thus mean that no such field stands between them.
            const bool isLeftOut = source && parts[i].item.role != Desc::graphic
                && model::isNull(model::entryOf(source, "StructParent"_atom));
            fieldsLeftOut.push_back(fieldsLeftOut.back() + (isLeftOut ? 1 : 0));
            if (source)
                sources.emplace(source, i);
            else if (parts[i].mark)
                texts[parts[i].mark].push_back(i);
        }
        // The parts come in the order of the page, but what is under one mark is told in the order
        // of its numbers.
        for (auto& [mark, ofMark] : texts)
            std::ranges::sort(ofMark, {}, [&](std::size_t i) { return parts[i].number; });
    }

    void addLeftOut()
    {
        // One label is kept for each field. One before the field goes over one behind it; among
        // several before it the last stays, and among several behind it the first, so that the
        // nearest is chosen.
        for (std::size_t i = 0; i < parts.size(); ++i)
            if (parts[i].labelled && nodes[i]) {
                if (parts[i].isBehindLabelled)
                    labels.emplace(parts[i].labelled, i);
                else
                    labels[parts[i].labelled] = i;
            }
        // The order counts here. Tagged nodes are set right first, and stray fields among them
        // become left out again. Then whole rows of tables are filled, while their empty cells can
        // still be counted, and the loop at the end places what remains one by one.
        raiseQuestions();
        takeOutStrayFields();
        fillCells();
        fillEmptyCells();
        std::vector<Node*> next(parts.size()); // that a tag has named
        // The nearest node behind each part. If the parts 1 and 3 of four have nodes, the entries
        // are node 1, node 3, node 3 and null.
        for (std::size_t i = parts.size(); i-- > 1;)
            next[i - 1] = nodes[i] ? nodes[i] : next[i];
        // Without tags, the heads of a table are told again where a row needs that.
        const bool hasTags = std::ranges::any_of(nodes, [](const Node* node) { return node; });
        std::set<std::tuple<Fixed, Fixed, Fixed>> places;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            // Texts with tags are noted as well, so that a later one with the same sides and
            // bottom is known as a repetition. It gets no item but shares the node before it,
            // which is there: the earlier text has a lower index, and the loop has passed it.
            const FixedRect& place = parts[i].place;
            const bool isRepeated = hasTags && !parts[i].source
                && !places.emplace(place.left, place.right, place.bottom).second;
            if (!nodes[i])
                nodes[i] = isRepeated ? nodes[i - 1] : &addBetween(i, next[i]);
        }
    }

    // Behind a cell that goes over several columns, nobody can count in which one a field is. So
    // the head of its own is told again before each.
    void repeatHeads()
    {
        // Tables with fewer heads than this give no columns, and their rows stay as they are.
        constexpr std::size_t leastHeads = 3;
        std::unordered_map<Node*, std::vector<std::pair<std::size_t, Node*>>> rows; // with fields
        for (std::size_t i = 0; i < parts.size(); ++i) {
            // Takes fields that are a cell themselves or stand alone in one. In a cell with other
            // parts, a head before the cell wouldn't belong to the field alone.
            Node* const cell = parts[i].source ? findInRow(nodes[i]) : nullptr;
            if (cell && (cell == nodes[i] || cell->children.size() == 1))
                rows[cell->parent].emplace_back(i, cell);
        }
        struct Table {
            std::vector<std::string> heads;
            std::vector<std::pair<std::size_t, FixedRect>> columns; // where fields tell them
        };
        std::unordered_map<Node*, Table> tables;
        // Rows with as many cells as the table has heads show where the columns are. This pass has
        // to end before the next one, since the rows come in no order and a short one may be met
        // first.
        for (const auto& [row, fields] : rows) {
            Table& table = tables[row->parent];
            if (table.heads.empty())
                table.heads = readHeads(row->parent->children.front());
            if (table.heads.size() < leastHeads || row->children.size() != table.heads.size())
                continue;
            for (const auto& [part, cell] : fields)
                table.columns.emplace_back(
                    std::distance(row->children.begin(), cell->place), parts[part].place);
        }
        // Now the rows with fewer cells. With the heads "Day", "From", "To" and "Fee" and a first
        // cell over two columns, a field in the second cell stands where full rows have their
        // third, so "To" is told before it.
        for (const auto& [row, fields] : rows) {
            const Table& table = tables[row->parent];
            if (row->children.size() >= table.heads.size())
                continue;
            std::vector<std::size_t> found;
            bool isMoved = false;
            for (const auto& [part, cell] : fields) {
                const FixedRect& place = parts[part].place;
                const double most = heightOf(place) / 2;
                const auto column = std::ranges::find_if(table.columns, [&](const auto& one) {
                    return isNear(one.second.left, place.left, most)
                        && isNear(one.second.right, place.right, most);
                });
                if (column == table.columns.end())
                    break;
                found.push_back(column->first);
                isMoved |= std::distance(row->children.begin(), cell->place)
                    != static_cast<std::ptrdiff_t>(column->first);
            }
            // Nothing is added unless the columns of the row's fields have all been found and at
            // least one differs from the number of its cell. The heads go in behind the counting,
            // as they would shift the cells.
            for (std::size_t i = 0; isMoved && found.size() == fields.size() && i < found.size();
                 ++i) {
                AccessibleItem head;
                head.role = Desc::staticText;
                head.value = table.heads[found[i]];
                row->insert(fields[i].second->place, std::move(head));
            }
        }
    }

    // Only the cells of a table tell in which column a field is.
    void repeatHeadsOutsideTables()
    {
        // A field gets the head that arrangeByTags kept for it, unless it is in a cell, or the
        // head itself is in one and so belongs to a table that the tags describe.
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const PagePart& part = parts[i];
            const auto isInTable = [&](std::size_t k) {
                return parts[k].mark == part.markOfHead && findCellAround(nodes[k]);
            };
            if (part.headAgain.empty() || findCellAround(nodes[i])
                || std::ranges::any_of(std::views::iota(std::size_t{0}, parts.size()), isInTable))
                continue;
            AccessibleItem head;
            head.role = Desc::staticText;
            head.value = part.headAgain;
            nodes[i]->parent->insert(nodes[i]->place, std::move(head));
        }
    }

    // So that people hear where each frame ends, unless the tags tell others between its parts.
    void groupByFrames()
    {
        if (std::ranges::none_of(parts, [](const PagePart& part) { return part.frame > 0; }))
            return;
        // Looks at what stands right below the root, since groups are made there. A node whose
        // parts come from different frames is in none.
        std::unordered_map<const Node*, std::size_t> frames; // 0 for what is in several
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const Node* node = nodes[i];
            while (node->parent != &root)
                node = node->parent;
            if (const auto [known, isNew] = frames.emplace(node, parts[i].frame);
                !isNew && known->second != parts[i].frame)
                known->second = 0;
        }
        // A frame may be interrupted. With nodes from the frames 1, 1, 2, 1, the first has two
        // runs and the second has one, so that a group is made for 2 alone.
        std::unordered_map<std::size_t, std::size_t> runs; // of each frame
        std::size_t last = 0;
        for (const Node& node : root.children)
            if (const std::size_t before = std::exchange(last, frames[&node]); before != last)
                ++runs[last];
        Node* group = nullptr;
        last = 0;
        for (auto node = root.children.begin(); node != root.children.end();) {
            // The iterator moves on before the node goes to another list, or the loop would go on
            // inside the group. Moved nodes keep the root as their parent, so this has to stay
            // behind the steps that climb; takeItems reads children alone.
            const auto own = node++;
            const std::size_t frame = frames[&*own];
            if (frame > 0 && runs[frame] == 1) {
                if (frame != last) {
                    group = &root.insert(own, {});
                    group->item.role = Desc::group;
                }
                group->children.splice(group->children.end(), root.children, own);
            }
            last = frame;
        }
    }

private:
    // What it is in, or itself, right below its row.
    static Node* findInRow(Node* node)
    {
        // Unlike findCellAround, it takes a null node. It gives null where the climb reaches the
        // root without meeting a row.
        while (node && node->parent && node->parent->item.role != Desc::row)
            node = node->parent;
        return node && node->parent ? node : nullptr;
    }

    // None where a cell is no head, or says nothing.
    static std::vector<std::string> readHeads(const Node& row)
    {
        std::vector<std::string> heads;
        for (const Node& cell : row.children) {
            // The texts of a head are joined with blanks, as a head may have several lines. One
            // cell that isn't a column header makes the whole row useless for counting columns,
            // hence the empty list.
            std::string words;
            for (const Node& text : cell.children)
                words.append(words.empty() ? "" : " ").append(text.item.value);
            if (cell.item.role != Desc::columnHeader || words.empty())
                return {};
            heads.push_back(std::move(words));
        }
        return heads;
    }

    // Of the texts and fields, in the order of the tags.
    std::unordered_map<const Node*, std::size_t> findPlaces() const
    {
        std::unordered_map<const Node*, std::size_t> places;
        // Numbers the leaves from 0, depth first. Empty cells get no number, so that a label and a
        // field with one between them still follow each other.
        const auto add = [&](const auto& self, const Node& node) -> void {
            for (const Node& child : node.children)
                self(self, child);
            if (node.children.empty() && !isCell(node.item.role))
                places.emplace(&node, places.size());
        };
        add(add, root);
        return places;
    }

    // "[ ] yes [ ] no  Do you smoke?" begins with what is asked, as it does without tags, and each
    // box stays beside its word.
    void raiseQuestions()
    {
        std::unordered_map<const Node*, std::size_t> places = findPlaces();
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const auto field = sources.find(parts[i].labelled);
            if (!nodes[i] || !parts[i].isBehindLabelled || field == sources.end())
                continue;
            // This is the box, and nodes[i] is the word behind it. The two must follow each other
            // in one parent, and the label kept for the box must be a text before it in the same
            // line. The lookup below finds one, since part i has both a node and a field.
            Node* const own = nodes[field->second];
            const std::size_t label = labels.at(parts[i].labelled);
            if (!own || own->parent != nodes[i]->parent || std::next(own->place) != nodes[i]->place
                || parts[label].isBehindLabelled || nodes[label]->parent != own->parent
                || !isBeside(parts[label].place, parts[field->second].place))
                continue;
            // If the tags have the question behind the box, it goes right before it. The word
            // stays behind the box, as the question alone is moved.
            if (places[nodes[label]] > places[own])
                own->parent->children.splice(
                    own->place, own->parent->children, nodes[label]->place);
        }
    }

    // Some programs tag fields at the end of the page, or in an order of their own. Without a tool
    // tip, nothing but its label says what a field is for.
    void takeOutStrayFields()
    {
        std::unordered_map<const Node*, std::size_t> places = findPlaces();
        for (const auto& [source, label] : labels) {
            const auto field = sources.find(source);
            if (field == sources.end() || !nodes[field->second] || hasToolTip(source))
                continue;
            Node*& node = nodes[field->second];
            // Which of the two is heard first depends on the side of the label. A label with
            // number 4 and a field with 5 stay; with 4 and 9, the field is taken out and a later
            // step places it anew.
            const std::size_t before = places[parts[label].isBehindLabelled ? node : nodes[label]];
            const std::size_t behind = places[parts[label].isBehindLabelled ? nodes[label] : node];
            if (before + 1 == behind)
                continue;
            // The item goes back to its part before the node is erased, as whoever places the
            // field next takes it from there.
            parts[field->second].item = std::move(node->item);
            node->parent->children.erase(node->place);
            node = nullptr;
        }
    }

    // The answer changes as fields get their nodes, so that a placed field isn't placed again.
    bool isLeftOut(std::size_t part) const
    {
        return !nodes[part] && parts[part].source && parts[part].item.role != Desc::graphic;
    }

    // Cells may have several lines, with fields that no tag names. These are told with their cell,
    // where the texts of the table tell in which one they stand.
    void fillCells()
    {
        std::unordered_map<Node*, std::vector<CellText>> tables;
        std::unordered_map<Node*, std::vector<std::size_t>> fields; // of each row
        for (std::size_t i = 0; i < parts.size(); ++i)
            if (isLeftOut(i)) {
                // The text beside the field or the nearest above it names the row. Fields whose
                // label is elsewhere are kept out, as they may belong to the next row.
                const std::optional<std::size_t> text = findLastText(parts[i].place);
                Node* const cell = text && nodes[*text] ? findCellAround(nodes[*text]) : nullptr;
                if (cell && !isLabelledElsewhere(i, *cell->parent))
                    fields[cell->parent].push_back(i);
            } else if (Node* const cell = nodes[i] ? findCellAround(nodes[i]) : nullptr) {
                // Gathered by table and not by row, because the other rows help to tell how wide
                // the columns are.
                tables[cell->parent->parent].push_back({i, cell, findStart(parts[i].place)});
            }
        for (auto& [row, own] : fields)
            fillCellsOf(*row, tables[row->parent], own);
    }

    struct CellText {
        std::size_t part = 0;
        Node* cell = nullptr;
        double left = 0; // with the box before it
    };

    // Begins the wrong way round, so that the first text sets both sides. A column that no text
    // has reached still has its left beyond its right, which findColumns takes as a sign to give
    // up.
    struct Column {
        double left = std::numeric_limits<double>::max();
        double right = std::numeric_limits<double>::lowest();
    };

    // None where one of them has no text, or they aren't beside each other.
    static std::vector<Column> findColumns(
        const Node& row, const std::vector<CellText>& texts, const std::vector<PagePart>& parts)
    {
        std::vector<Column> columns(row.children.size());
        // Rows with another number of cells have some that go over several columns, and would mix
        // them up.
        for (const auto& [part, cell, left] : texts)
            if (cell->parent->children.size() == columns.size()) {
                Column& own = columns[static_cast<std::size_t>(
                    std::distance(cell->parent->children.begin(), cell->place))];
                own.left = std::min(own.left, left);
                own.right = std::max(own.right, double(parts[part].place.right));
            }
        for (std::size_t i = 0; i < columns.size(); ++i)
            if (columns[i].left > columns[i].right
                || (i > 0 && columns[i].left < columns[i - 1].right))
                return {};
        return columns;
    }

    static std::optional<std::size_t> findColumn(
        const FixedRect& place, const std::vector<Column>& columns)
    {
        // Below zero inside the column, and above it the distance from the field's middle to the
        // nearer side.
        const auto missOf = [&](const Column& column) {
            return std::max(column.left - centerOf(place), centerOf(place) - column.right);
        };
        const auto own = std::ranges::min_element(columns, {}, missOf);
        const double height = heightOf(place);
        // The field may reach into its neighbours by less than half its height. Between columns at
        // 0 to 100 and 150 to 250, a field 10 high from 105 to 135 goes to the first. One from 90
        // to 160 has none, as the second column would have to start beyond 155.
        const bool isBetween
            = (own == columns.begin() || std::prev(own)->right < double(place.left) + height / 2)
            && (std::next(own) == columns.end()
                || std::next(own)->left > double(place.right) - height / 2);
        return isBetween ? std::optional{static_cast<std::size_t>(own - columns.begin())}
                         : std::nullopt;
    }

    void fillCellsOf(Node& row, const std::vector<CellText>& texts, std::vector<std::size_t> fields)
    {
        // Its lines, from the top, as the cell with most of them has them
        std::unordered_map<const Node*, std::vector<TabStop>> linesOfCells;
        // Holds the same texts once more, for the lines of the whole row, while the map has them
        // by cell.
        std::vector<TabStop> all;
        for (const auto& [part, cell, left] : texts)
            if (cell->parent == &row) {
                std::vector<TabStop>& own = linesOfCells[cell];
                own.push_back({own.size(), TabStop::Kind::field, parts[part].place});
                all.push_back({all.size(), TabStop::Kind::field, parts[part].place});
            }
        if (all.empty())
            return;
        // A cell has the lines of its texts and its empty paragraphs, where fields may stand: one
        // text line and two empty paragraphs make 3. What is on the page below the highest such
        // count is left to the next row.
        std::size_t count = 0;
        for (const Node& cell : row.children)
            count = std::max(count, findRows(linesOfCells[&cell]).size() + cell.empty);
        const std::vector<Column> columns = findColumns(row, texts, parts);
        if (columns.size() < 2)
            return;

        const std::size_t textCount = all.size();
        const double top = std::ranges::max(all, {}, [](const TabStop& text) {
            return text.place.top;
        }).place.top;
        // Heights grow upwards, so this drops the fields that stand above the first text of the
        // row.
        std::erase_if(fields, [&](std::size_t i) { return middleOf(parts[i].place) >= top; });
        for (const std::size_t i : fields)
            all.push_back({all.size(), TabStop::Kind::field, parts[i].place});
        // The texts come first in the list, so an index from textCount on means a field: with 4
        // texts, 5 is fields[1].
        const std::vector<StopRow> lines = findRows(all);
        std::vector<std::pair<std::size_t, Node*>> found;
        for (std::size_t line = 0; line < std::min(count, lines.size()); ++line)
            for (const std::size_t i : lines[line])
                if (i >= textCount) {
                    const std::size_t field = fields[i - textCount];
                    const std::optional<std::size_t> column
                        = findColumn(parts[field].place, columns);
                    // One field that fits no column ends the attempt for the whole row. Nothing
                    // has been moved so far, and its fields remain left out.
                    if (!column)
                        return;
                    found.emplace_back(field,
                        &*std::next(row.children.begin(), static_cast<std::ptrdiff_t>(*column)));
                }
        // With the fields put in, no cell may remain empty. Otherwise the row is laid out in
        // another way than supposed here, and is left as it was.
        const auto isFilled = [&](const Node& cell) {
            return !cell.children.empty()
                || std::ranges::any_of(found, [&](const auto& one) { return one.second == &cell; });
        };
        // As "Street" and "Town" on the left, with a field in the next cell for each
        const auto isBesideEach = [&](const Node& cell) {
            return cell.paragraphs > 1 && cell.empty == 0 && row.children.size() == 2
                && row.children.back().paragraphs == cell.paragraphs
                && row.children.back().empty == cell.paragraphs;
        };
        if (found.empty() || isBesideEach(row.children.front())
            || !std::ranges::all_of(row.children, isFilled))
            return;
        // A field that is alone in an empty cell takes the cell's place. With two fields for one
        // empty cell, the cell stays: the first becomes its child, and the second is added among
        // its children.
        for (const auto& [field, cell] : found)
            if (cell->children.empty() && std::ranges::count(found, cell, [](const auto& one) {
                    return one.second;
                }) == 1) {
                nodes[field] = &row.insert(cell->place, std::move(parts[field].item));
                row.children.erase(cell->place); // the field is the cell
            } else {
                nodes[field] = &addToCell(field, *cell);
            }
    }

    static bool isBox(const FixedRect& field)
    {
        // Narrower than one and a half times its height: 12 by 12 is a box, 18 by 12 is not.
        return double(field.right) - field.left < 1.5 * heightOf(field);
    }

    double findStart(const FixedRect& text) const
    {
        double start = text.left;
        // A left-out box less than one height before the text belongs to its column. Without it
        // the column would start at the word, and the box would seem to stand between two columns.
        for (std::size_t i = 0; i < parts.size(); ++i)
            if (const FixedRect& box = parts[i].place; isLeftOut(i) && isBox(box)
                && isBeside(text, box) && box.left < text.left
                && double(text.left) - box.right < heightOf(text))
                start = std::min(start, double(box.left));
        return start;
    }

    // In its line, above the row, or below it, as the fields of the next row may be.
    bool isLabelledElsewhere(std::size_t field, const Node& row) const
    {
        const auto label = labels.find(parts[field].source);
        if (label == labels.end())
            return false;
        // A label beside the field decides by its own row. Otherwise a label below a wide field
        // sends it elsewhere, while one above it doesn't.
        const FixedRect &place = parts[field].place, &text = parts[label->second].place;
        return isBeside(text, place) ? !isInside(*nodes[label->second], row)
                                     : !isBox(place) && middleOf(text) < place.bottom;
    }

    // Beside a field or above it
    std::optional<std::size_t> findLastText(const FixedRect& field) const
    {
        std::optional<std::size_t> last;
        double least = std::numeric_limits<double>::max();
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const FixedRect& text = parts[i].place;
            // Above zero for texts above the field. One beside it may be lower by up to a third of
            // its height, so that texts on the next line don't count; of the rest, the nearest in
            // height is taken.
            const double miss = middleOf(text) - middleOf(field);
            if (!parts[i].source && miss > -heightOf(text) / 3 && std::abs(miss) < least) {
                last = i;
                least = std::abs(miss);
            }
        }
        return last;
    }

    // Among its texts as without tags.
    Node& addToCell(std::size_t field, Node& cell)
    {
        std::list<Node>::iterator next = cell.children.end();
        Node* around = &cell;
        // The parts are in the order of reading without tags, so the next one that already stands
        // in this cell shows where the field goes. It may be deeper inside, and its parent is then
        // the one to insert into. Without such a part, the field goes to the end of the cell.
        for (std::size_t i = field + 1; i < parts.size(); ++i)
            if (nodes[i] && nodes[i] != &cell && isInside(*nodes[i], cell)) {
                next = nodes[i]->place;
                around = nodes[i]->parent;
                break;
            }
        return around->insert(next, std::move(parts[field].item));
    }

    // For the tags, the cells of these fields are empty. Where a row of a table has as many of them
    // as the page has fields there, each is in its own, whatever is told before it without tags.
    void fillEmptyCells()
    {
        std::vector<TabStop> fields; // that no tag has named
        std::unordered_map<Node*, std::vector<std::size_t>> rows; // with their parts
        for (std::size_t i = 0; i < parts.size(); ++i) {
            Node* row = nodes[i];
            while (row && row->item.role != Desc::row)
                row = row->parent;
            // Parts in a row tell where that row stands on the page. The others matter here if
            // they are fields without a node, whose number is the index of their part.
            if (row)
                rows[row].push_back(i);
            else if (!nodes[i] && parts[i].source && parts[i].item.role != Desc::graphic)
                fields.push_back({i, TabStop::Kind::field, parts[i].place});
        }
        if (fields.empty() || rows.empty())
            return;
        // The lines hold indexes into fields, and not into parts: fields[i].number leads on to the
        // part.
        const std::vector<StopRow> lines = findRows(fields);
        const auto hasField = [&](Node* row) {
            const auto found = rows.find(row);
            return found != rows.end() && std::ranges::any_of(found->second, [&](std::size_t i) {
                return std::ranges::any_of(fields,
                    [&](const TabStop& field) { return isBeside(parts[i].place, field.place); });
            });
        };
        for (const auto& [row, own] : rows) {
            const auto isBesideRow = [&](const StopRow& line) {
                return std::ranges::any_of(own, [&](std::size_t i) {
                    return isBeside(parts[i].place, fields[line.front()].place);
                });
            };
            // Behind a text, it is found without its row.
            if (isEmptyCell(row->children.front()))
                if (const auto line = std::ranges::find_if(lines, isBesideRow);
                    line != lines.end()) {
                    // If the fields of the line don't fit the empty cells, those with a unit right
                    // behind them are dropped and the rest is tried once more. The row is filled
                    // only when they fit one to one.
                    StopRow alone = *line;
                    if (!isRowOf(*row, own, fields, alone))
                        std::erase_if(
                            alone, [&](std::size_t i) { return hasUnit(fields[i].place, own); });
                    if (isRowOf(*row, own, fields, alone))
                        fillRow(*row, fields, alone);
                }

            // Rows without a single part have no place on the page. They are found by following
            // the row above them, and their fields by looking below its lowest part.
            std::vector<Node*> empty; // the rows below it
            auto next = std::next(row->place);
            for (; next != row->parent->children.end() && next->item.role == Desc::row
                 && std::ranges::all_of(next->children, isEmptyCell);
                 ++next)
                empty.push_back(&*next);
            const auto bottomOf = [&](std::size_t i) { return parts[i].place.bottom; };
            const Fixed bottom = bottomOf(std::ranges::min(own, {}, bottomOf));
            const auto first = std::ranges::find_if(lines,
                [&](const StopRow& line) { return middleOf(fields[line.front()].place) < bottom; });
            // Above another row without fields, that may have their captions.
            if (empty.empty() || (next != row->parent->children.end() && !hasField(&*next)))
                continue;
            // Takes one line of fields for each empty row, from the top. A shorter line that goes
            // on right below the fields of the line before is skipped, as it belongs to the same
            // cells.
            std::vector<StopRow> below;
            for (auto line = first; line != lines.end() && below.size() < empty.size(); ++line)
                if (line == first || line->size() >= below.back().size()
                    || !goesOnInCells(*line, *std::prev(line), fields))
                    below.push_back(*line);
            if (below.size() < empty.size())
                continue;
            // Words between the row and the last of these lines would mean that something else
            // stands there. Each empty row must also have as many cells as its line has fields, so
            // that fillRow comes out even.
            const Fixed end = fields[below.back().front()].place.bottom;
            const auto isTextThere = [&](const PagePart& part) {
                return !part.source && middleOf(part.place) < bottom && middleOf(part.place) > end;
            };
            const auto countCells = [](const Node* one) { return one->children.size(); };
            if (!std::ranges::equal(empty, below, {}, countCells, &StopRow::size)
                || std::ranges::any_of(parts, isTextThere))
                continue;
            for (std::size_t i = 0; i < empty.size(); ++i)
                fillRow(*empty[i], fields, below[i]);
        }
    }

    // As where the cells of one column have two lines for an address each.
    static bool goesOnInCells(
        const StopRow& line, const StopRow& above, const std::vector<TabStop>& fields)
    {
        return std::ranges::all_of(line, [&](std::size_t i) {
            // Each field needs one above it with the same left side, within a quarter of its
            // height, and so near that the gap is below half of it. At a height of 12 that is less
            // than 3 aside and less than 6 between.
            const FixedRect& place = fields[i].place;
            return std::ranges::any_of(above, [&](std::size_t k) {
                const FixedRect& upper = fields[k].place;
                return isNear(upper.left, place.left, heightOf(place) / 4)
                    && isNear(upper.bottom, place.top, heightOf(place) / 2);
            });
        });
    }

    // As "€" behind it, in the same cell.
    bool hasUnit(const FixedRect& field, const std::vector<std::size_t>& texts) const
    {
        return std::ranges::any_of(texts, [&](std::size_t i) {
            const FixedRect& text = parts[i].place;
            // The text starts at the right side of the field, give or take less than 0.8 of its
            // own height.
            return isBeside(text, field)
                && std::abs(double(text.left) - field.right) < 0.8 * heightOf(text);
        });
    }

    // Whether its empty cells and its texts follow each other as the fields and the texts do.
    bool isRowOf(const Node& row, const std::vector<std::size_t>& texts,
        const std::vector<TabStop>& fields, const StopRow& line) const
    {
        auto field = line.begin();
        double last = std::numeric_limits<double>::lowest();
        // Goes through the cells from the left. An empty one takes the next field of the line, and
        // another one the middle of its text; these middles must not go back. With fields at 50
        // and 150 and "to" at 100 between them the row fits; with the second field at 80 it
        // doesn't.
        for (const Node& cell : row.children) {
            double center = last;
            if (!isEmptyCell(cell)) {
                for (const std::size_t i : texts)
                    if (isInside(*nodes[i], cell))
                        center = centerOf(parts[i].place);
            } else if (field != line.end()) {
                center = centerOf(fields[*field++].place);
            } else {
                return false;
            }
            if (center < last)
                return false;
            last = center;
        }
        // A field left over means that the line has more fields than the row has empty cells.
        return field == line.end();
    }

    void fillRow(Node& row, const std::vector<TabStop>& fields, const StopRow& line)
    {
        auto field = line.begin();
        // Needs a line with a field for each empty cell, which the callers have checked. The
        // iterator moves on first, as the cell it stood on is erased.
        for (auto cell = row.children.begin(); cell != row.children.end();) {
            const auto own = cell++;
            if (!isEmptyCell(*own))
                continue;
            const std::size_t part = fields[*field++].number;
            nodes[part] = &row.insert(own, std::move(parts[part].item));
            row.children.erase(own);
        }
    }

    // Beside its field or label, in the row of a table that it stands in, or behind the part
    // before, as far in as both neighbours are.
    Node& addBetween(std::size_t part, const Node* next)
    {
        // Moved from in whichever branch places the part, so each branch has to return once it has
        // done so.
        AccessibleItem& item = parts[part].item;
        const auto labelled = sources.find(parts[part].labelled);
        if (Node* const field = labelled == sources.end() ? nullptr : nodes[labelled->second]) {
            if (!parts[part].isBehindLabelled)
                return field->parent->insert(field->place, std::move(item));
            // A label may have several parts behind its field. Each goes behind the one before and
            // not right behind the field, which would turn them round.
            const bool goesOn = part > 0 && parts[part - 1].labelled == parts[part].labelled;
            Node* const last = goesOn ? nodes[part - 1] : field;
            return last->parent->insert(std::next(last->place), std::move(item));
        }
        if (Node* const above = findLineAbove(part))
            return addLine(*above, std::move(item));
        if (Node* const behind = findRowBehind(part))
            return behind->insert(behind->children.begin(), std::move(item));
        // From here on, three findings work together: the cell that ends nearest before the field
        // in its line, whether the field is in the midst of that cell's content, and an empty cell
        // that would be its own.
        Node* const cell = findCellBefore(parts[part].place);
        Node* const row = cell ? cell->parent : findEmptyRow(part);
        const bool isWithin = cell && isWithinTexts(part, *cell);
        Node* const own = row && !isWithin ? findOwnCell(parts[part].place, *row, cell) : nullptr;
        if (const auto found = labels.find(parts[part].source); found != labels.end()) {
            Node& label = *nodes[found->second];
            const bool isInCellBefore = own && cell && isInside(label, *cell);
            // Where several lines of a cell have their fields in the cell beside it, that one cell
            // could stand for one field alone. So it is taken out, and the field is told right
            // behind its own label.
            if (isInCellBefore && isBeside(parts[found->second].place, parts[part].place)
                && hasFieldsInLines(parts[part].place, *cell)) {
                row->children.erase(own->place);
                return label.parent->insert(std::next(label.place), std::move(item));
            }
            // A label in another row of the same table is the head of the column. The field then
            // goes to its own cell further down, and not up beside the head.
            const bool isHeadOfColumn
                = (own || cell) && !isInside(label, *row) && isInside(label, *row->parent);
            const bool isBefore = parts[found->second].isBehindLabelled;
            // What comes below a field and is told behind it may begin a table, or a section.
            const bool isOfNext
                = isBefore && !isBeside(parts[found->second].place, parts[part].place);
            // A label above may stand over a line that begins with words of its own. Then the
            // field goes behind what is before it in that line.
            if (Node* const before = isBefore ? nullptr : findInLineBelow(part, label))
                return before->parent->insert(std::next(before->place), std::move(item));
            if (!isInCellBefore && !isHeadOfColumn && !isOfNext) {
                // The common case outside tables: right before or behind the label, in whatever
                // holds the label.
                Node& added = label.parent->insert(
                    isBefore ? label.place : std::next(label.place), std::move(item));
                if (!isBefore)
                    moveRestOfRow(part, label, added);
                return added;
            }
        }
        if (isWithin) {
            // isWithin was asked with the cell of this very part, so the part is there.
            Node& before = *nodes[*findPartBefore(parts[part].place)];
            return before.parent->insert(std::next(before.place), std::move(item));
        }
        if (own) {
            // The field goes in before the empty cell is erased, as the iterator of that cell
            // marks the place.
            Node& added = row->insert(own->place, std::move(item));
            row->children.erase(own->place);
            return added;
        }
        if (cell) {
            // A cell that isn't empty may have several lines of fields.
            Node* const last = part > 0 ? nodes[part - 1] : nullptr;
            // The part before has a node, as the loop in addLeftOut goes from the first to the
            // last. If it is in this cell or in one behind it and no empty cell is left, the field
            // is told right behind it.
            const bool goesOn = last
                && std::any_of(cell->place, row->children.end(),
                    [&](const Node& one) { return isInside(*last, one); });
            const auto next = std::find_if(cell->place, row->children.end(), isEmptyCell);
            if (goesOn && next == row->children.end())
                return last->parent->insert(std::next(last->place), std::move(item));
            // Takes the room of the next empty cell where there is one, so that the row keeps its
            // number of cells.
            Node& added = row->insert(std::next(cell->place), std::move(item));
            if (next != row->children.end())
                row->children.erase(next);
            return added;
        }
        if (part == 0)
            return root.insert(root.children.begin(), std::move(item));
        // Climbs from the part before until its parent also holds the next tagged one. Between the
        // last item of a list and the paragraph behind it, the field thus goes behind the whole
        // list; between two texts of one item, it stays in the item. With no tagged part left, it
        // goes right below the root.
        std::unordered_set<const Node*> around{&root};
        for (const Node* node = next; node; node = node->parent)
            around.insert(node->parent);
        Node* inside = nodes[part - 1];
        while (!around.contains(inside->parent))
            inside = inside->parent;
        Node& added = inside->parent->insert(std::next(inside->place), std::move(item));
        moveRestOfRow(part, *inside, added);
        return added;
    }

    // Browsers have no tags for empty cells, so that the row of a field may begin with the text
    // behind it. What stands above or below it tells that it is in the table.
    Node* findRowBehind(std::size_t field) const
    {
        const FixedRect& place = parts[field].place;
        if (!parts[field].source || findPartBefore(place))
            return nullptr;
        Node* row = nullptr;
        // Takes the first text in the field's line that is in a cell.
        for (std::size_t i = 0; i < parts.size() && !row; ++i)
            if (nodes[i] && !parts[i].source && isBeside(parts[i].place, place))
                if (const Node* const cell = findCellAround(nodes[i]))
                    row = cell->parent;
        // A row that begins with an empty cell has room for the field already, and findOwnCell can
        // choose it.
        if (!row || isEmptyCell(row->children.front()))
            return nullptr;
        bool isInTable = false;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            if (!nodes[i] || !isInside(*nodes[i], *row->parent))
                continue;
            // Something of this row begins before the field ends, so the field can't be the start
            // of the row.
            if (parts[i].place.left < place.right && isInside(*nodes[i], *row))
                return nullptr;
            isInTable |= isAboveOrBelow(parts[i].place, place);
        }
        return isInTable ? row : nullptr;
    }

    // The field of a cell that this one is the next line of, as in an address. No text is beside
    // it.
    Node* findLineAbove(std::size_t field) const
    {
        const FixedRect& place = parts[field].place;
        const double height = heightOf(place);
        if (!parts[field].source || isBox(place) || labels.contains(parts[field].source))
            return nullptr;
        const Node* cell = nullptr;
        FixedRect line;
        // Looks for a part of a cell that ends just above the field and starts at the same left
        // side, within a quarter of the field's height. One text beside the field ends the search,
        // as the field is then told with that.
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const FixedRect& other = parts[i].place;
            if (!parts[i].source && isBeside(other, place))
                return nullptr;
            const bool isAbove = isNear(other.left, place.left, height / 4)
                && isNear(other.bottom, place.top, height / 2);
            if (isAbove && nodes[i] && findCellAround(nodes[i])) {
                cell = findCellAround(nodes[i]);
                line = other;
            }
        }
        // An empty row below is the more likely home, and the later rules put the field there.
        if (!cell || findEmptyRow(field))
            return nullptr;
        const auto findLastOf = [&](const FixedRect& own) {
            std::optional<std::size_t> last;
            for (std::size_t i = 0; i < parts.size(); ++i)
                if (nodes[i] && findCellAround(nodes[i]) == cell && isBeside(parts[i].place, own)
                    && (!last || parts[i].place.left > parts[*last].place.left))
                    last = i;
            return last;
        };
        // Behind what the cell already has in this line, from the left. The first field of the
        // line goes behind the last part of the line above.
        const std::optional<std::size_t> before = findLastOf(place); // a line may have several
        const std::optional<std::size_t> last = before ? before : findLastOf(line);
        return last ? nodes[*last] : nullptr;
    }

    static Node& addLine(Node& above, AccessibleItem item)
    {
        // The upper field stands for its cell, as others have put it right into the row. A cell is
        // made around it, so that both lines are in one column; the next line finds that cell and
        // goes in without another.
        if (above.parent->item.role == Desc::row) {
            Node& row = *above.parent;
            Node& cell = row.insert(above.place, {});
            cell.item.role = Desc::cell;
            // The splice leaves the node's iterator valid but not its parent, which is set by
            // hand. The insertion below depends on it.
            cell.children.splice(cell.children.end(), row.children, above.place);
            above.parent = &cell;
        }
        return above.parent->insert(std::next(above.place), std::move(item));
    }

    // What stands before a field in its line, where that begins with a text of its own, as "Street"
    // below "Old address" and "New address".
    Node* findInLineBelow(std::size_t field, const Node& head) const
    {
        const FixedRect& place = parts[field].place;
        std::optional<std::size_t> first, last;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const FixedRect& other = parts[i].place;
            // Takes what has its middle before the field begins, and keeps the leftmost and the
            // rightmost of it.
            if (!nodes[i] || !isBeside(other, place) || centerOf(other) > place.left)
                continue;
            if (!first || other.left < parts[*first].place.left)
                first = i;
            if (!last || other.left > parts[*last].place.left)
                last = i;
        }
        // The line must begin with a text that is nobody's label and has the same parent as the
        // head; otherwise the line has no start of its own.
        if (!first || parts[*first].source || parts[*first].labelled
            || nodes[*first]->parent != head.parent)
            return nullptr;
        const auto end = head.parent->children.end();
        // The text must also come behind the head in the order of the tags, and not be the head
        // itself.
        const bool isBelow = std::find_if(head.place, end, [&](const Node& node) {
            return &node == nodes[*first];
        }) != end;
        return isBelow && nodes[*first] != &head ? nodes[*last] : nullptr;
    }

    // Where "place, date" stands below "[ ], [ ]", and is told before these fields or among them,
    // the tags have the words between them before it.
    void moveRestOfRow(std::size_t part, const Node& before, const Node& field)
    {
        // The count rises across a left-out field. Where it stays the same, the part that was
        // added is something else and nothing is moved.
        if (fieldsLeftOut[part] == fieldsLeftOut[part + 1])
            return; // words around it may be one text
        const auto isBehind = [&](const Node& node) {
            // Looks at the parts that follow the field without a break, as long as they are labels
            // or stand in its line. A node counts as behind it if the first part it has there is a
            // text.
            for (std::size_t i = part + 1; i < parts.size()
                 && (parts[i].labelled || isBeside(parts[i].place, parts[part].place));
                 ++i)
                if (nodes[i] == &node)
                    return !parts[i].source;
            return false;
        };
        std::list<Node>& all = before.parent->children;
        // Goes backwards from the label and puts each node right behind the field. "A" and "B"
        // before the label thus end as field, "A", "B", as the later moves come before the earlier
        // ones.
        while (before.place != all.begin() && isBehind(*std::prev(before.place)))
            all.splice(std::next(field.place), all, std::prev(before.place));
    }

    // A row that holds nothing but fields is the next one for the first of them.
    Node* findEmptyRow(std::size_t part) const
    {
        Node* row = part > 0 ? nodes[part - 1] : nullptr;
        while (row && row->parent && row->item.role != Desc::row)
            row = row->parent;
        // The field must be below the part before, or it would still belong to that one's row.
        if (!row || !row->parent || parts[part].place.top > parts[part - 1].place.bottom)
            return nullptr;
        const auto next = std::next(row->place);
        return next != row->parent->children.end() && next->item.role == Desc::row
                && std::ranges::all_of(next->children, isEmptyCell)
            ? &*next
            : nullptr;
    }

    // For the tags, it is empty. It is below or above what stands in its column in another row, or
    // the first one behind the cell before. The first field of a row may be in the middle of its
    // cell, below a head on the left.
    Node* findOwnCell(const FixedRect& place, Node& row, const Node* before) const
    {
        std::optional<std::ptrdiff_t> column;
        double least = std::numeric_limits<double>::max();
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const FixedRect& other = parts[i].place;
            const double miss = std::abs(centerOf(other) - centerOf(place));
            // Without a cell before the field, what ends to the left of it and higher up counts as
            // well, for a head that doesn't reach above it.
            const bool isInColumn = isAboveOrBelow(other, place)
                || (!before && other.right < place.left && other.bottom > place.top);
            if (!nodes[i] || !isInColumn || miss >= least)
                continue;
            Node* cell = nodes[i];
            // Climbs until the node is right in a row of this table. From outside the table, the
            // climb ends at the root and gives no column.
            while (cell->parent && cell->parent->parent != row.parent)
                cell = cell->parent;
            if (cell->parent && cell->parent != &row) {
                column = std::distance(cell->parent->children.begin(), cell->place);
                least = miss;
            }
        }
        if (!column && before && hasCellsToSpare(place, row))
            column = findNearestHead(place, row);
        // The column counts if the row has such a cell and it is still empty. Otherwise the field
        // takes the empty cell right behind the one before it, if there is one.
        if (column && *column < std::ssize(row.children))
            if (const auto own = std::next(row.children.begin(), *column); isEmptyCell(*own))
                return &*own;
        return before && hasEmptyCellBehind(*before) ? &*std::next(before->place) : nullptr;
    }

    // Whether some of its empty cells really are.
    bool hasCellsToSpare(const FixedRect& place, const Node& row) const
    {
        std::ptrdiff_t fields = 0;
        for (std::size_t i = 0; i < parts.size(); ++i)
            fields += !nodes[i] && parts[i].source && isBeside(parts[i].place, place);
        // With three empty cells and two left-out fields in the line, one cell is empty in truth.
        // Then the next one isn't surely the right one, and findOwnCell asks the heads.
        return std::ranges::count_if(row.children, isEmptyCell) > fields;
    }

    // Heads may stand in the middle of their columns, above boxes on the left.
    std::optional<std::ptrdiff_t> findNearestHead(const FixedRect& place, const Node& row) const
    {
        // The first row of the table is taken for the heads. Of its parts, the one whose middle is
        // nearest to that of the field gives the column.
        Node& heads = row.parent->children.front();
        std::optional<std::ptrdiff_t> column;
        double least = std::numeric_limits<double>::max();
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const double miss = std::abs(centerOf(parts[i].place) - centerOf(place));
            if (!nodes[i] || miss >= least || !isInside(*nodes[i], heads))
                continue;
            const Node* cell = nodes[i];
            while (cell->parent != &heads)
                cell = cell->parent;
            column = std::distance(heads.children.begin(), cell->place);
            least = miss;
        }
        return column;
    }

    // Whether a field stands before a text of a cell, or behind one that others stand before.
    bool isWithinTexts(std::size_t field, const Node& cell) const
    {
        // In "from [ ] to [ ]" the first field has "to" on its right, which is enough. The second
        // has no text behind it, but its cell holds the first field, and its label if that is
        // "to", so it is within as well.
        const auto label = labels.find(parts[field].source);
        const bool isLabelHere = label != labels.end() && isInside(*nodes[label->second], cell);
        for (std::size_t i = 0; i < parts.size(); ++i)
            if (nodes[i] && nodes[i] != &cell && isInside(*nodes[i], cell)
                && isBeside(parts[i].place, parts[field].place)
                && (parts[i].source ? isLabelHere : parts[i].place.left > parts[field].place.right))
                return true;
        return false;
    }

    // Whether another line of a cell has its field above or below this one, in the next cell.
    bool hasFieldsInLines(const FixedRect& place, const Node& cell) const
    {
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const FixedRect& text = parts[i].place;
            const auto isField = [&](const PagePart& part) {
                return part.source && isAboveOrBelow(part.place, place)
                    && isBeside(text, part.place);
            };
            // Looks at the other lines of the cell: a text there with a field beside it, which is
            // itself above or below this place, shows a column of fields.
            if (nodes[i] && !parts[i].source && isInside(*nodes[i], cell) && !isBeside(text, place)
                && std::ranges::any_of(parts, isField))
                return true;
        }
        return false;
    }

    // In a row of a table, the nearest on the left of a place.
    std::optional<std::size_t> findPartBefore(const FixedRect& place) const
    {
        std::optional<std::size_t> found;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const FixedRect& other = parts[i].place;
            // Parts outside rows don't count. Of those that end before the place, the one that
            // ends farthest to the right is taken, and the later one if two end alike.
            if (nodes[i] && isBeside(other, place) && other.right <= place.left
                && (!found || other.right >= parts[*found].place.right) && findCellAround(nodes[i]))
                found = i;
        }
        return found;
    }

    Node* findCellBefore(const FixedRect& place) const
    {
        const std::optional<std::size_t> part = findPartBefore(place);
        return part ? findCellAround(nodes[*part]) : nullptr;
    }

    // Needs a node that isn't null. It gives the node right below the nearest row around, which
    // may be the node itself where a field stands for its cell; null means that there is no row.
    static Node* findCellAround(Node* node)
    {
        while (node->parent && node->parent->item.role != Desc::row)
            node = node->parent;
        return node->parent ? node : nullptr;
    }
};

// Walks the tag tree once and builds the nodes of the pages. What is around an element is held in
// members, which readElement changes on the way in and sets back on the way out. A part finds its
// parent through open, which makes nodes for the elements around it when they are needed on a
// page.
class TagReader {
public:
    TagReader(PDDoc document, std::vector<std::vector<PagePart>> pages)
    {
        for (std::vector<PagePart>& parts : pages) {
            // The place of an entry in pages is its page number. The page is let go again once its
            // object is noted, by which the tags name it.
            const PDPage page
                = model::acquirePage(document, static_cast<std::int32_t>(pages_.size()));
            numbers_[model::getPageCosObj(page)] = pages_.size();
            model::releasePage(page);
            pages_.emplace_back(std::move(parts));
        }
    }

    std::vector<std::vector<AccessibleItem>> read(CosObj root)
    {
        // Read before the kids, because kindOf needs it for names that aren't in the table.
        roles_ = model::entryOf(root, "RoleMap"_atom);
        readKids(model::entryOf(root, "K"_atom), std::nullopt);
        std::vector<std::vector<AccessibleItem>> all;
        for (Page& page : pages_) {
            // First, because the next three steps expect a node for each part. takeItems comes
            // last, as it moves the items out of the tree.
            page.addLeftOut();
            page.repeatHeads();
            page.repeatHeadsOutsideTables();
            page.groupByFrames();
            all.push_back(takeItems(page.root));
        }
        return all;
    }

private:
    using PageNumber = std::optional<std::size_t>;

    PageNumber pageOf(CosObj object, PageNumber around) const
    {
        // An element without a page of its own, or with one that isn't known here, is on the page
        // of the element around it.
        const auto found = numbers_.find(model::entryOf(object, "Pg"_atom));
        return found == numbers_.end() ? around : found->second;
    }

    TagKind kindOf(CosObj element) const
    {
        // Known names are taken as they are, and others are looked up in the role map, such as
        // "Titel" that stands for "H1". The limit ends chains that lead back to themselves.
        constexpr int longestChain = 8; // of names that stand for others
        Atom name = model::nameOf(model::entryOf(element, "S"_atom));
        for (int i = 0; i < longestChain; ++i) {
            if (const auto known = knownKinds().find(name); known != knownKinds().end())
                return known->second.role == Desc::columnHeader && isHeaderOfRow(element)
                    ? TagKind{rowHeaderRole}
                    : known->second;
            name = model::nameOf(model::entryOf(roles_, name));
        }
        return {};
    }

    void readKids(CosObj kids, PageNumber page)
    {
        if (!model::isKind(kids, CosKind::array))
            return readKid(kids, page);
        // An array is read once, so that one that leads back to itself doesn't go on without end.
        if (passed_.insert(kids).second)
            for (std::int32_t i = 0; i < model::lengthOf(kids); ++i)
                readKid(model::itemOf(kids, i), page);
    }

    void readKid(CosObj kid, PageNumber page)
    {
        // A bare number is a marked content of the page itself. With a dictionary, the content may
        // be in a form instead, which Stm names.
        if (model::isKind(kid, CosKind::integer))
            return addMarked(page, nullptr, kid);
        if (!model::isDictionary(kid))
            return;
        page = pageOf(kid, page);
        const CosObj number = model::entryOf(kid, "MCID"_atom);
        const CosObj annotation = model::entryOf(kid, "Obj"_atom);
        // The mark is asked for first and then the object. A dictionary with neither is an
        // element, and is read once even if several others name it.
        if (model::isKind(number, CosKind::integer)) {
            const CosObj form = model::entryOf(kid, "Stm"_atom);
            addMarked(page, model::isNull(form) ? nullptr : form, number);
        } else if (!model::isNull(annotation)) {
            addSource(page, annotation);
        } else if (passed_.insert(kid).second) {
            readElement(kid, page);
        }
    }

    void readElement(CosObj element, PageNumber page)
    {
        constexpr int deepest = 250; // what lies deeper counts as left out
        // Keeps the recursion within the stack. The parts below stay without nodes, and addLeftOut
        // places them.
        if (depth_ == deepest)
            return;
        ++depth_;
        const TagKind kind = kindOf(element);
        const bool isHeading = kind.role == Desc::heading, isPicture = kind.role == Desc::graphic;
        const bool holdsParts = kind.role != Desc::noRole && !isHeading && !isPicture;
        // An element that isn't part of a line ends the text before it, and the same is done
        // behind it at the end.
        if (!kind.isInText)
            endText();
        // Headings and pictures aren't put here, as add makes their nodes when there is something
        // to tell.
        if (holdsParts)
            around_.emplace_back(element, kind.role);
        const TagKind outer = std::exchange(textKind_, isHeading ? kind : textKind_);
        const std::size_t countBefore = count_;
        // Each cell counts its own paragraphs from zero. The count of what is around it is kept
        // and set back below, so that a table within a cell doesn't add to it.
        const auto outside = isCell(kind.role) ? std::exchange(paragraphs_, {}) : paragraphs_;
        const Atom name = model::nameOf(model::entryOf(element, "S"_atom));
        const bool wasInField = std::exchange(isInField_, isInField_ || name == "Form"_atom);
        // True for what is right in the document. An element in between sets it to false for its
        // kids.
        const bool wasLoose = std::exchange(isLoose_, name == "Document"_atom);
        const bool wasInParagraph = std::exchange(
            isInParagraph_, kind.isInText ? isInParagraph_ : !holdsParagraphs(name));

        const std::string description = model::toText(model::entryOf(element, "Alt"_atom));
        // The element may itself be a picture that the page knows, with an item of its own. If it
        // isn't, a Figure with a description still gets a node, so that the description is heard.
        if (!addSource(page, element) && isPicture && !description.empty())
            if (Node* const picture = add(page, Desc::graphic))
                picture->item.name = description;
        readKids(model::entryOf(element, "K"_atom), page);
        // The cells behind an empty one stay in their columns.
        if (isCell(kind.role) && around_.size() > 1
            && std::prev(around_.end(), 2)->second == Desc::row)
            if (Node* const cell = open(page))
                std::tie(cell->paragraphs, cell->empty) = paragraphs_;
        if (isCell(kind.role)) {
            // Else a paragraph is counted, and as empty if no part was told inside it. A cell with
            // "Street" in one paragraph and nothing in the next has 2 and 1, from which
            // fillCellsOf gets its lines.
            paragraphs_ = outside;
        } else if (!kind.isInText && kind.role == Desc::noRole) {
            ++paragraphs_.first;
            paragraphs_.second += count_ == countBefore ? 1 : 0;
        }

        isInField_ = wasInField;
        isLoose_ = wasLoose;
        isInParagraph_ = wasInParagraph;
        textKind_ = outer;
        if (holdsParts)
            around_.pop_back();
        // The number of an item begins its text.
        if (name == "Lbl"_atom)
            isBehindNumber_ = true;
        else if (kind.role == Desc::listItem)
            isBehindNumber_ = false;
        // Behind an Lbl the flag is set by now, so the text stays open and "1." and the words of
        // its item become one text. The end of the item clears the flag, and the next item starts
        // anew.
        if (!kind.isInText)
            endText();
        --depth_;
    }

    void endText()
    {
        if (!isBehindNumber_)
            text_ = nullptr;
    }

    void addMarked(PageNumber page, CosObj form, CosObj number)
    {
        // Some programs tag what stands beside a field in the place of the field, or in no
        // paragraph, and all of it last.
        if (!page || ((isInField_ || isLoose_) && pages_[*page].fieldsLeftOut.back() > 0))
            return;
        // The mark of a text is made from the form and the number, as the same number may be used
        // in several forms. Marks that the page doesn't show are passed over.
        auto& texts = pages_[*page].texts;
        const auto found = texts.find(graphics::colourOfMark(form, cos::getInteger(number)));
        if (found == texts.end())
            return;
        // Browsers have no tags for many of their blocks.
        if (text_ && page == lastPage_ && !isInParagraph_) {
            // Outside paragraphs, the place on the page decides whether the text before goes on.
            const std::vector<PagePart>& parts = pages_[*page].parts;
            if (isApart(parts[found->second.front()], parts[lastIndex_], parts))
                text_ = nullptr;
        }
        for (const std::size_t part : found->second)
            addText(*page, part);
        texts.erase(found);
    }

    void addText(std::size_t page, std::size_t index)
    {
        const PagePart& part = pages_[page].parts[index];
        const bool isHeading = textKind_.role == Desc::heading;
        const std::vector<std::size_t>& fields = pages_[page].fieldsLeftOut;
        // A left-out field between the two parts breaks the text, as it will be told between them;
        // so does the end of a caption. Equal counts show that there is no such field.
        const bool goesOn = text_ && page == lastPage_ && fields[index] == fields[lastIndex_]
            && !endsCaption(pages_[page].parts[lastIndex_], part);
        if (!goesOn) {
            text_ = add(page, isHeading ? Desc::heading : Desc::staticText);
            // A heading has its level as the value and its words in text. For other texts the
            // level is empty, and the words become the value.
            text_->item.value = textKind_.level;
        }
        std::string& words = isHeading ? text_->item.text : text_->item.value;
        // Parts are joined with a blank. It is left out when the part goes on in a word and has
        // the very next number: "Haupt" and "platz" give "Hauptplatz".
        if (goesOn && !(part.goesOnInWord && part.number == lastText_ + 1))
            words += ' ';
        words += part.item.value;
        // Shared by the parts that go on in this text, which is how a later part finds it wherever
        // its lines stand.
        pages_[page].nodes[index] = text_;
        lastText_ = part.number;
        lastIndex_ = index;
        isBehindNumber_ = false;
    }

    // An annotation, or a picture that the page is known to have. False for others.
    bool addSource(PageNumber page, CosObj source)
    {
        if (!page)
            return false;
        Page& on = pages_[*page];
        const auto found = on.sources.find(source);
        // A source that has a node already isn't told again, even if a second tag names it.
        if (found == on.sources.end() || on.nodes[found->second])
            return false;
        Node* const node = add(page, Desc::noRole);
        // The item replaces the role that add has set, as the part knows its own.
        node->item = std::move(on.parts[found->second].item);
        on.nodes[found->second] = node;
        return true;
    }

    // Null when nothing says on which page.
    Node* add(PageNumber page, std::uint32_t role)
    {
        Node* const parent = open(page);
        if (!parent)
            return nullptr;
        // readElement compares this count to see whether a paragraph was empty. A new node also
        // ends the text that was going on; addText sets it again behind this call.
        ++count_;
        text_ = nullptr;
        isBehindNumber_ = false;
        Node& node = parent->insert(parent->children.end(), {});
        node.item.role = role;
        return &node;
    }

    // What is around the next part, on its page. A table that goes on there is another one.
    Node* open(PageNumber page)
    {
        if (page && page != lastPage_)
            text_ = nullptr;
        // Without a page, the last one goes on. Null is left for the time before the first page is
        // known.
        lastPage_ = page ? page : lastPage_;
        if (!lastPage_)
            return nullptr;
        Page& on = pages_[*lastPage_];
        // What the page has open and what is around the reader now agree up to some element. From
        // the table, row and first cell to the second cell of the same row, table and row stay,
        // the first cell is closed and a node is made for the second.
        const auto [firstOther, firstNew] = std::ranges::mismatch(
            on.open, around_, {}, [](const auto& known) { return known.first; },
            [](const auto& one) { return one.first; });
        on.open.erase(firstOther, on.open.end());
        Node* parent = on.open.empty() ? &on.root : on.open.back().second;
        for (auto one = firstNew; one != around_.end(); ++one) {
            parent = &parent->insert(parent->children.end(), {});
            parent->item.role = one->second;
            if (one->second == Desc::list || one->second == Desc::listItem)
                parent->item.state = Desc::readOnly;
            on.open.emplace_back(one->first, parent);
        }
        return parent;
    }

    // A deque leaves its pages where they are when it grows at the end. The nodes right below a
    // root point to it, and text_ points into a tree.
    std::deque<Page> pages_; // whose nodes know each other
    std::unordered_map<CosObj, std::size_t> numbers_; // of the pages
    CosObj roles_ = nullptr; // what other names of elements stand for
    // Arrays and elements that have been read.
    std::unordered_set<CosObj> passed_;
    int depth_ = 0;
    std::vector<std::pair<CosObj, std::uint32_t>>
        around_; // elements that hold parts, with their roles
    // Compared within readElement, where a change tells that an element wasn't empty.
    std::size_t count_ = 0; // of the parts that were told
    std::pair<std::size_t, std::size_t> paragraphs_; // as the cell's node will have them
    PageNumber lastPage_; // with the last of them
    TagKind textKind_;
    Node* text_ = nullptr; // that goes on
    // addText needs it to see whether the next part follows without a gap.
    std::size_t lastText_ = 0; // the number of its last part
    std::size_t lastIndex_ = 0; // among the parts of its page
    bool isInField_ = false;
    bool isLoose_ = false; // right in the document
    bool isInParagraph_ = false;
    bool isBehindNumber_ = false;
};

}

bool hasToolTip(CosObj widget)
{
    constexpr int deepest = 250;
    // A field may have the tip from one of its parents. The limit ends a chain that leads back to
    // itself.
    for (int i = 0; i < deepest && model::isDictionary(widget); ++i) {
        const std::string tip = model::toText(model::entryOf(widget, "TU"_atom));
        const std::string name = model::toText(model::entryOf(widget, "T"_atom));
        // A tip that repeats the name says nothing to people. For "Name[0]" the part before the
        // bracket is compared, so the tip "Name" doesn't count.
        if (!tip.empty() && tip != name.substr(0, name.find('[')))
            return true;
        widget = model::entryOf(widget, "Parent"_atom);
    }
    return false;
}

std::vector<std::vector<AccessibleItem>> arrangeByTags(
    PDDoc document, std::vector<std::vector<PagePart>> pages)
{
    // Without a tag tree, the parts still go through the reader and are placed there by where they
    // stand.
    const CosObj root
        = model::entryOf(cos::getDocRoot(model::getCosDoc(document)), "StructTreeRoot"_atom);
    // A text may go on below a header that was told already.
    for (std::size_t i = 1; i < pages.size(); ++i)
        std::erase_if(pages[i], [](const PagePart& part) {
            return part.mark == graphics::colourOfPagination && !part.labelled;
        });
    // Above rows with holes, heads are heard again, which the tags have once, and tables need no
    // more.
    if (model::isDictionary(root))
        for (std::vector<PagePart>& parts : pages) {
            // A part with the same mark and the same left top corner as one before is a head that
            // is heard again.
            std::set<std::tuple<std::uint32_t, Fixed, Fixed>> passed;
            std::vector<PagePart> kept;
            std::string again;
            std::uint32_t mark = 0;
            for (PagePart& part : parts) {
                // Parts without a mark are kept, whatever their place. The words of a repeated one
                // are gathered, and several in a row become one text.
                if (part.mark
                    && !passed.emplace(part.mark, part.place.left, part.place.top).second) {
                    again.append(again.empty() || part.goesOnInWord ? "" : " ")
                        .append(part.item.value);
                    mark = part.mark;
                    continue;
                }
                // The words go to the very next part that is kept, if it is a field or a picture.
                // Before a text they are dropped, as they are emptied in either case.
                if (std::string head = std::exchange(again, {}); part.source) {
                    part.headAgain = std::move(head);
                    part.markOfHead = mark;
                }
                kept.push_back(std::move(part));
            }
            parts = std::move(kept);
        }
    // The parts must be final by now, since Page notes their indexes when it is made.
    return TagReader{document, std::move(pages)}.read(root);
}

}
