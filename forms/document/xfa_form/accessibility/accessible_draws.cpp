/*
 * Turns the draws of a laid-out form into accessible objects below a given parent. addDraw skips
 * booleans, lets addHeading try next, then puts a picture as one object or hands text to addText.
 * That splits the text into blocks, list items and links, and returns the first object it put, or
 * null if there was none. Objects are put in the order of the text, so a block still waiting goes
 * out before a link or another list item begins. lastLinks_ outlives a call: a draw split into
 * pieces resumes its search for links from there.
 */
#include "forms/document/xfa_form/accessibility/accessibility_tagger.h"
#include "forms/document/xfa_form/accessibility/accessible_tree.h"
#include "forms/document/xfa_output/pdf/tags/struct_elements.h"
#include "forms/engine/text/model/range.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/box/rich_texts.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/draw.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/table_rows.h"

using Desc = AccessibleObjectDesc;

namespace {

// An empty line counts as blank too, since the search finds nothing in it. The carriage return is
// in the set so that a line holding only CR still separates blocks.
bool isBlank(std::string_view line)
{
    return line.find_first_not_of(" \t\r\u00A0") == line.npos;
}

// Calls `visit` for each part of the text. Blank lines stand between two.
template <class Visit> void visitBlocks(const std::string& text, Visit visit)
{
    std::string block;
    // With `<=` a line feed at the very end still yields one last, empty line, which closes the
    // block before it. "a\nb\n\n\nc" gives "a\nb" and then "c"; empty text gives nothing.
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find('\n', start), text.size());
        const std::string_view line = std::string_view(text).substr(start, end - start);
        if (!isBlank(line))
            block.append(block.empty() ? "" : "\n").append(line);
        if ((isBlank(line) || end == text.size()) && !block.empty())
            visit(xqString(std::exchange(block, {})));
        start = end + 1;
    }
}

std::string textBetween(xqTextStream& stream, std::size_t from, std::size_t to)
{
    xqTextRange range;
    range.setSpan(&stream, from, to);
    return ToHostAccessText(range.getText(true));
}

}

void XFAAccessibleTree::addDraw(XFALayoutNodeImpl& node, AccessibleObject parent)
{
    const XFANode draw = node.getFormNode();
    XFANodeImpl* content = PeekXFAValueContent(*draw);
    if (GetXFATag(content) == XFATag::boolean || addHeading(node, parent))
        return;
    const Cell cell = addCell(node, parent);
    const xqString name = GetSpeakText(draw);
    // A shape is a picture only if it has a name to speak. Without one it goes the way of static
    // text.
    const bool isPicture
        = GetXFATag(content) == XFATag::image || (IsXFAShape(*draw) && !name.isEmpty());
    XFAAccessibleDescription description
        = describe(node, cell.parent, isPicture ? Desc::graphic : Desc::staticText);
    description.name = name;
    // Null, for a picture or where addText put nothing, leads to one object made from the whole
    // description, so tellTable has an object in every case.
    AccessibleObject object = isPicture ? nullptr : addText(node, description);
    if (!object)
        object = objects_.put(node, description);
    tellTable(cell.kind, node, object);
}

// Takes a draw whose role is "H" or "H1" to "H6" and returns whether it did. "H7" or "Hx" gives
// false, and addDraw treats the draw as an ordinary one. A heading goes straight below `parent`,
// without addCell or tellTable.
bool XFAAccessibleTree::addHeading(XFALayoutNodeImpl& node, AccessibleObject parent)
{
    const xqString role = GetXFAAssistRole(*node.getFormNode()).value_or(xqString());
    const std::string_view name = role.view();
    const bool hasLevel = name.size() == 2 && name[1] >= '1' && name[1] <= '6';
    if (!name.starts_with('H') || !(name.size() == 1 || hasLevel))
        return false;
    XFAAccessibleDescription description = describe(node, parent, Desc::heading);
    description.text = GetXFACellText(*node.getFormNode());
    description.value = hasLevel ? xqString(name.substr(1)) : xqString::getOne();
    objects_.put(node, description);
    return true;
}

// Puts an item on first sight, after its list and, by recursion, the item around that list,
// because each object needs its parent's handle. `objects` keeps lists and items alike under their
// stream, so a second call for the same item returns the first object.
AccessibleObject XFAAccessibleTree::addListItem(
    XFALayoutNodeImpl& node, AccessibleObject parent, xqStyleListItem& item, ListObjects& objects)
{
    const auto add = [&](const xqTextStream* stream, AccessibleObject around, std::uint32_t role,
                         XFAAccessiblePart part) {
        // Read before the new entry goes in, so the numbers run from 0 without repeats: an outer
        // list gets 0, its item 1, a list inside that 2 and its item 3.
        const std::size_t index = objects.size();
        return objects[stream]
            = objects_.put(node, describePart(node, around, role, Desc::readOnly), part, index);
    };
    if (const auto known = objects.find(&item); known != objects.end())
        return known->second;
    xqStyleList* const list = item.getList();
    // Items that have no list share one list object, kept under the null key.
    if (!objects.contains(list)) {
        auto* const outer = list ? castStream<xqStyleListItem>(
                                list->getParentStream()->findAncestor(xqStyleListItem::classId))
                                 : nullptr;
        add(list, outer ? addListItem(node, parent, *outer, objects) : parent, Desc::list,
            XFAAccessiblePart::list);
    }
    return add(&item, objects[list], Desc::listItem, XFAAccessiblePart::item);
}

AccessibleObject XFAAccessibleTree::addText(
    XFALayoutNodeImpl& node, const XFAAccessibleDescription& description)
{
    AccessibleObject first = nullptr;
    std::size_t runCount = 0;
    AccessibleObject parent = description.parent; // a list item's own, or that of the draw
    // The last part waits: the draw's own name may take its place.
    std::optional<xqString> waiting;
    const auto emit = [&] {
        if (!waiting)
            return;
        XFAAccessibleDescription run = description;
        run.name.clear();
        run.parent = parent;
        run.value = *std::exchange(waiting, std::nullopt);
        // The first run stands for the whole draw; later ones are textRun 1, textRun 2 and so on.
        // Links aren't counted here.
        const AccessibleObject object = objects_.put(node, run,
            runCount == 0 ? XFAAccessiblePart::whole : XFAAccessiblePart::textRun, runCount);
        ++runCount;
        first = first ? first : object;
    };
    const auto addBlocks = [&](const std::string& text) {
        visitBlocks(text, [&](xqString block) {
            emit();
            waiting = std::move(block);
        });
    };

    ListObjects lists;
    xqStyleListItem* item = nullptr;
    std::string marker; // that no text has yet
    const auto enterItemAt = [&](xqTextStream& stream, std::size_t index) {
        xqStyleListItem* const next = FindListItemAt(xqTextPosnBase(&stream, index));
        if (next == std::exchange(item, next))
            return;
        // The waiting text belongs to the item being left, so it must go out before `parent`
        // changes.
        emit();
        parent = item ? addListItem(node, description.parent, *item, lists) : description.parent;
        // The marker is read only where the item itself begins. A piece that starts in the middle
        // of an item gets none.
        if (item && xqTextPosnBase(item).indexInAncestor(&stream) == index)
            marker = ToHostAccessText(item->getMarkerText()) + " ";
    };
    const auto addRange = [&](xqTextStream& stream, std::size_t from, std::size_t end) {
        std::string text;
        for (xqTextPosnBase next(&stream, from); from < end; from = next.getIndex()) {
            // Text gathered so far is from the old item and is split into blocks before the
            // change.
            if (FindListItemAt(next) != item) {
                addBlocks(std::exchange(text, {}));
                enterItemAt(stream, from);
            }
            // A paragraph that is the last, or that runs past `end`, is cut at `end`, which also
            // finishes the loop.
            if (!next.nextParagraph() || next.getIndex() > end)
                next.setIndex(end);
            text += std::exchange(marker, {}) + textBetween(stream, from, next.getIndex());
        }
        addBlocks(text);
    };

    const auto addStream = [&](xqTextStream& stream, std::size_t done, std::size_t end) {
        const xqStyleAnchor*& last = lastLinks_[&stream];
        while (const xqStyleAnchor* link = FindNextAnchor(stream, last)) {
            const std::size_t start = GetAnchorRange(link).getStart().indexInAncestor(&stream);
            const std::size_t linkEnd = start + link->getCharCount();
            // The link belongs to a later piece. `last` isn't moved, so that piece will find it
            // again.
            if (start >= end)
                break;
            const std::string text = ToHostAccessText(link->getPlainText(true));
            // A link without text or target leaves `done` alone, so its characters are read as
            // plain text.
            if (linkEnd > done && !text.empty() && !link->getHref().isEmpty()) {
                // For a piece from 40 to 80 and a link from 70 to 95, this reads 40 to 70 as text.
                // The next piece, from 80 to 120, meets the link again, has an empty range here,
                // puts the link once more and goes on with text at 95.
                addRange(stream, done, std::max(done, start));
                enterItemAt(stream, start);
                // A link right at the start of an item leaves the marker with no text to precede,
                // so it becomes a run of its own.
                addBlocks(std::exchange(marker, {}));
                emit();
                XFAAccessibleDescription shown
                    = describePart(node, parent, Desc::link, Desc::focusable);
                shown.text = xqString(text);
                shown.value = link->getHref();
                const AccessibleObject object
                    = objects_.put(node, shown, XFAAccessiblePart::link, start);
                first = first ? first : object;
                done = linkEnd;
            }
            if (linkEnd > end)
                break; // it goes on in the next piece
            last = link;
        }
        if (done < end)
            addRange(stream, done, end);
        // Entries are keyed by the stream's address, and one left behind could be taken for
        // another stream there. `last` refers into the entry, so nothing may use it after this.
        if (!node.getNextPiece())
            lastLinks_.erase(&stream);
    };

    auto& draw = *castObject<XFADrawImpl>(node.getFormNode().get());
    auto* const rich = castObject<XFAExDataImpl>(PeekXFAValueContent(draw));
    xqTextPosn start, end;
    // A split draw reads just the range its own box shows. The other two branches take the whole
    // value.
    if (node.isSplit() && node.getBoxModel().getTextRange(start, end)) {
        addStream(*start.getStream(), start.getIndex(), end.getIndex());
    } else if (rich && rich->getText(XFATag::contentType).compareNoCase("text/html"_xq) == 0) {
        xqTextStream stream;
        ReadXFARichText(draw, *rich, layout_.getLayoutEnv(), stream);
        addStream(stream, 0, stream.getCharCount());
    } else {
        addBlocks(ToHostAccessText(draw.getRawValue()));
    }
    // After a closing link nothing waits, and the name isn't used.
    if (waiting && AccessibleSwitch::namesTexts() && !description.name.isEmpty())
        waiting = description.name;
    emit();
    return first;
}
