/*
 * Tests how layout nodes are placed, split, marked as damaged, hit by a point and reported once
 * they take room. Each test parses a small template, takes form nodes from it by path and then
 * builds what it needs by hand, so no real layout runs apart from one box that is laid out for its
 * size. An Owner plays the part of the layout and records node ids, which show who was told of
 * what. Lengths go in as whole points and come out again divided by 1000.
 */
#include "forms/xfa/layout/layout.h"
#include "forms/xfa/layout/nodes/hidden_object_peer.h"
#include "forms/xfa/layout/nodes/hits.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"

#include "forms/xfa/template/testing.h"
#include "pellumo/testing/host_test.h"

using namespace XFATesting;

namespace {

using LayoutNodes = pellumo::HostTest;
using Damaged = XFALiveLayoutNodeImpl;

// One point is 1000 units of the stored value, so 20 points are kept as 20000, and getValue() /
// 1000 gives 20 again.
xqMeasurement points(std::int64_t count)
{
    return {MeasureUnit::inch, count * 1000};
}

// Each makes ids as a real layout does, and hears of the rest.
struct Owner final : XFALayoutNodeOwner {
    // Ids begin at 1 and follow the order of construction, so a test can name the first node made
    // as 1.
    std::uint32_t addNode(Damaged&) override { return ++lastId; }
    void removeNode(Damaged& node) override { removed.push_back(node.getNodeId()); }
    XFABoxModel createBox(XFANodeImpl&) override { return {}; }
    void noteBox(Damaged&) override { }
    void noteFormChange(
        Damaged& firstPiece, xqPeerImpl&, std::uint32_t, const xqString&, xqObjImpl*) override
    {
        changed.push_back(firstPiece.getNodeId());
    }

    std::uint32_t lastId = 0;
    std::vector<std::uint32_t> removed, changed;
};

// The piece starts with an empty box model and, when there is a parent, goes behind its other
// children. Without a parent the returned reference is the one that keeps the node alive.
template <class Node = XFALayoutNodeImpl, class... Arguments>
xqRef<Node> place(XFANodeImpl& formNode, XFALayoutNodeImpl* parent, const Arguments&... arguments)
{
    const xqRef<Node> piece = makeRef<Node>(formNode, XFABoxModel(), arguments...);
    if (parent)
        parent->appendChild(*piece);
    return piece;
}

// x and y count from the parent's top left corner: a subform at 20 in a body at 10 begins at 30 on
// the page.
XFALayoutNode placeAt(XFANodeImpl& formNode, XFALayoutNodeImpl* parent, std::int64_t x,
    std::int64_t y, std::int64_t width, std::int64_t height)
{
    const XFALayoutNode piece = place(formNode, parent);
    const XFABoxModel box = new XFABoxModelLayoutImpl;
    box->setSize(points(width), points(height));
    piece->setBoxModel(box);
    piece->setPosition({points(x), points(y)});
    return piece;
}

const char* const fieldOnPage
    = "<pageSet><pageArea name='page'><contentArea name='body'/></pageArea></pageSet>"
      "<subform name='s'><field name='f'/><draw name='d'/></subform>";

}

TEST_F(LayoutNodes, AnAnchorIsAPointOfTheTurnedObject)
{
    // The place of a draw of 20 by 10 points that stands at 100,100.
    const auto place = [](const std::string& anchor, int degrees) {
        const Design design("<draw name='d' x='100pt' y='100pt' w='20pt' h='10pt' anchorType='"
            + anchor + "' rotate='" + std::to_string(degrees) + "'/>");
        const XFALayoutNode node = makeRef<XFALayoutNodeImpl>(design.at("d"));
        const XFABoxModel box = new XFABoxModelLayoutImpl;
        // The box has to know its size before placeByAnchor() runs, because the distance from the
        // anchor to the top left corner is made of width and height.
        box->layout(design.at("d"));
        node->setBoxModel(box);
        node->placeByAnchor();
        return std::pair(node->getX().getValue() / 1000, node->getY().getValue() / 1000);
    };
    struct Case {
        const char* anchor;
        std::array<std::pair<int, int>, 5> places; // turned by 0, 90, 180, 270 and 45 degrees
    };
    // For topLeft at 90 degrees the object turns counterclockwise: its top left corner becomes the
    // bottom left one of a box 10 wide and 20 high, and holding that corner at 100,100 puts the
    // box at 100,80. At 180 degrees it is the bottom right corner, hence 80,90. At 45 degrees only
    // middleCenter is still moved by half the unturned size.
    for (const auto& [anchor, places] : std::initializer_list<Case>{
             {"topLeft", {{{100, 100}, {100, 80}, {80, 90}, {90, 100}, {100, 100}}}},
             {"topCenter", {{{90, 100}, {100, 90}, {90, 90}, {90, 90}, {100, 100}}}},
             {"middleLeft", {{{100, 95}, {95, 80}, {80, 95}, {95, 100}, {100, 100}}}},
             {"middleCenter", {{{90, 95}, {95, 90}, {90, 95}, {95, 90}, {90, 95}}}},
             {"bottomRight", {{{80, 90}, {90, 100}, {100, 100}, {100, 80}, {100, 100}}}},
         })
        for (int turn = 0; turn < 5; ++turn)
            EXPECT_EQ(place(anchor, turn == 4 ? 45 : turn * 90),
                (std::pair<std::int64_t, std::int64_t>(places[turn])))
                << anchor << ' ' << turn;
}

TEST_F(LayoutNodes, OnlyTheFirstPieceHearsOfAChange)
{
    const Design design(fieldOnPage);
    XFANodeImpl& field = design.at("s.f");
    Owner owner;
    xqRef<Damaged> pieces[3];
    for (auto& piece : pieces)
        piece = place<Damaged>(field, nullptr, &owner);
    // Each call puts the new piece directly behind the first, so linking id 3 and then id 2 must
    // give the chain 1, 2, 3.
    pieces[0]->linkNextPiece(*pieces[2]);
    pieces[0]->linkNextPiece(*pieces[1]);
    EXPECT_EQ(pieces[2]->getFirstPiece(), pieces[0].get());
    EXPECT_EQ(pieces[0]->getLastPiece(), pieces[2].get());

    field.setText("2in", XFATag::w);
    // The exchange also empties the list, so the next expectation sees only what the next change
    // adds.
    EXPECT_EQ(std::exchange(owner.changed, {}), std::vector<std::uint32_t>{1});
    // This drops the test's reference to id 1. The piece must leave the chain as it dies, which
    // makes id 2 the first and the one to hear of the next change.
    pieces[0] = nullptr;
    EXPECT_EQ(owner.removed, std::vector<std::uint32_t>{1});
    field.setText("3in", XFATag::w);
    EXPECT_EQ(std::exchange(owner.changed, {}), std::vector<std::uint32_t>{2});
    // Id 2 now stands alone and id 3 is left as a chain of one, so both count as first pieces and
    // both hear of the change.
    pieces[1]->unlinkPiece();
    field.setText("4in", XFATag::w);
    EXPECT_EQ(owner.changed, (std::vector<std::uint32_t>{2, 3}));
    EXPECT_FALSE(pieces[2]->isSplit());
}

TEST_F(LayoutNodes, DamageLeadsTheWayToItself)
{
    using enum Damaged::LayoutDamage;
    using enum Damaged::RenderDamage;
    const Design design(fieldOnPage);
    // No node here has an owner, so damage has to find its way up through the parents alone.
    const auto page = place<Damaged>(design.at("$..page"), nullptr, nullptr);
    const auto body = place<Damaged>(design.at("$..page.body"), page.get(), nullptr);
    const auto container = place<Damaged>(design.at("s"), body.get(), nullptr);
    const auto field = place<Damaged>(design.at("s.f"), container.get(), nullptr);
    const auto draw = place<Damaged>(design.at("s.d"), container.get(), nullptr);

    EXPECT_FALSE(page->isDirty(true));
    field->addLayoutDamage(SizeDamage);
    draw->addLayoutDamage(ValueDamage);
    // With true the question covers everything below the node, with false just the node itself,
    // which has no damage of its own.
    EXPECT_TRUE(page->isDirty(true));
    EXPECT_FALSE(page->isDirty(false));
    // The draw is still damaged, so clearing its sibling must not wipe out the trail that leads to
    // both.
    field->clearDirty(false);
    EXPECT_TRUE(page->isDirty(true));
    draw->remove();
    EXPECT_FALSE(page->isDirty(true));
    // A damaged node brings its trail along when it is put into a tree, here under a different
    // parent than before.
    body->insertChild(*draw, *container);
    EXPECT_TRUE(page->isDirty(true));
    page->clearDirty(true);
    EXPECT_FALSE(draw->isDirty(true));

    EXPECT_FALSE(page->isRenderDamaged(true)); // all are new, which is none
    field->setRenderDamage(ValueRenderDamage);
    EXPECT_TRUE(page->isRenderDamaged());
    EXPECT_TRUE(container->isRenderDamaged(true));
    EXPECT_FALSE(draw->isRenderDamaged(true));
    page->clearRenderDamage(true);
    EXPECT_FALSE(page->isRenderDamaged(true));
    EXPECT_FALSE(field->hasRenderDamage(Damaged::allRenderDamage));
    // Whoever takes a mark back has redone something.
    field->setRenderDamage(ValueRenderDamage, false);
    EXPECT_TRUE(page->isRenderDamaged());
}

TEST_F(LayoutNodes, PointsHitWhatIsShownThere)
{
    // Both subforms get the same place and size below, so a hit inside the hidden one would show
    // up as extra names.
    const Design design(
        "<pageSet><pageArea name='page'><contentArea name='body'/><draw name='logo'/></pageArea>"
        "</pageSet><subform name='s'><field name='f'/></subform>"
        "<subform name='hidden' presence='hidden'><field name='f'/></subform>");
    XFALayout layout;
    const XFALayoutNode page = placeAt(design.at("$..page"), nullptr, 0, 0, 200, 300);
    layout.addPage(page);
    placeAt(design.at("$..page.logo"), page.get(), 10, 10, 50, 50);
    const XFALayoutNode body = placeAt(design.at("$..page.body"), page.get(), 10, 10, 180, 280);
    for (const char* name : {"s", "hidden"})
        placeAt(design.at(std::string(name) + ".f"),
            placeAt(design.at(name), body.get(), 20, 0, 100, 100).get(), 5, 5, 20, 20);

    // The hit test comes in by value, so the hits of one call don't pile up in the caller's
    // filter. The number after each name is x as that node counts it.
    const auto hits = [&](XFALayoutHitTest test, std::int64_t x, std::int64_t y) {
        std::string names;
        layout.findNodesAtPoint(0, {points(x), points(y)}, test);
        for (const XFALayoutHitTest::Hit& hit : test.hits())
            names += std::string(hit.node->getName().view()) + "@"
                + std::to_string(hit.point.x.getValue() / 1000) + " ";
        return names;
    };
    // 55 on the page is 45 in the body at 10, 25 in the subform at 20 and 20 in the field at 5,
    // which is 20 wide.
    EXPECT_EQ(hits({}, 55, 35), "page@55 logo@45 body@45 s@25 f@20 "); // on its edge
    XFALayoutHitTest test;
    test.setClassFilter("draw"_xa, false);
    test.includesBodyContent = false;
    EXPECT_EQ(hits(test, 55, 35), "");
    // The logo is a child of the page and not of the body, so it is expected even while body
    // content is left out.
    test.setClassFilter("draw"_xa, true);
    EXPECT_EQ(hits(test, 55, 35), "logo@45 ");
    // The layout holds a single page, with index 0, so index 1 finds nothing.
    EXPECT_FALSE(layout.findNodesAtPoint(1, {}, test));
}

TEST_F(LayoutNodes, WhatIsHiddenIsHeardOfOnceItTakesRoom)
{
    const Design design(fieldOnPage);
    XFANodeImpl& field = design.at("s.f");
    const auto hidden = makeRef<XFALayoutHiddenObjPeerImpl>();
    hidden->watch(field);
    // Watching the same field twice must not list it twice, as the single entry at the end shows.
    hidden->watch(field);
    // Neither value gives the field any room, so going from one to the other is no news. Invisible
    // does take room.
    for (const char* presence : {"hidden", "inactive"})
        field.setText(presence, XFATag::presence);
    EXPECT_FALSE(hidden->hasNodes());
    field.setText("invisible", XFATag::presence);
    EXPECT_EQ(hidden->getNodes(), std::vector<XFANode>{&field});
}
