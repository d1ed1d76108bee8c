/*
 * Checks the order of traversal on small forms built from snippets of markup. LaidOut makes one
 * layout piece for each container by hand, so positions come straight from "x" and "y" and no
 * layout engine takes part. The fields have names of one letter, and namesOf joins these into a
 * string, so that an expected order reads like "acdb". Fixed cases cover positions, links, columns
 * and direction, and a last test throws random links at the walk.
 */
#include "forms/xfa/layout/traversal/traversal_service.h"

#include "forms/xfa/form/testing.h"
#include "pellumo/testing/host_test.h"

#include <random>

using namespace XFATesting;

namespace {

// The content stands on one page, each thing where its "x" and "y" say.
struct LaidOut : Form {
    explicit LaidOut(const std::string& content, const std::string& version = "3.6")
        : Form("<pageSet><pageArea name='page'><contentArea/></pageArea></pageSet>" + content, {},
            {{}, {}, version, {}})
    {
        const XFALayoutNode page = makeRef<XFALayoutNodeImpl>(at("$template..page"));
        place(at("$"), *page);
        layout.addPage(page);
    }
    // Makes a piece for `node` and, inside it, for its containers in turn. The page set is left
    // out, as the page's piece is made by the constructor. Tests call this again to give a node a
    // second piece.
    static void place(XFANodeImpl& node, XFALayoutNodeImpl& parent)
    {
        const XFALayoutNode piece = makeRef<XFALayoutNodeImpl>(node);
        piece->setPosition({node.getMeasurement(XFATag::x), node.getMeasurement(XFATag::y)});
        parent.appendChild(*piece);
        for (XFANodeImpl* child : node.children())
            if (child->isContainer() && child->getTag() != XFATag::pageSet)
                place(*child, *piece);
    }
    XFALayoutNodeList order(bool fieldsOnly = true, int page = -1) const
    {
        XFALayoutNodeList pieces;
        XFATraversalService(layout).computeTraversalOrder(pieces, page, fieldsOnly);
        return pieces;
    }

    XFALayout layout;
};

std::string namesOf(const XFALayoutNodeList& pieces)
{
    std::string names;
    for (const XFALayoutNode& piece : pieces)
        names += nameOf(*piece->getFormNode());
    return names;
}

// `y` is in whole inches, while `x` brings its own unit, so that positions in different units can
// be compared.
std::string put(const std::string& tag, const std::string& name, int y,
    const std::string& inside = {}, const char* x = "0in")
{
    return "<" + tag + " name='" + name + "' y='" + std::to_string(y) + "in' x='" + x + "'>"
        + inside + "</" + tag + ">";
}

std::string linkTo(const std::string& target, const std::string& operation = "next")
{
    return "<traversal><traverse operation='" + operation + "' ref='" + target + "'/></traversal>";
}

std::string field(const std::string& name, int y, const std::string& inside = {})
{
    return put("field", name, y, inside);
}

using Traversal = pellumo::HostTest;

}

TEST_F(Traversal, GoesByPositionUnlessLinksLeadElsewhere)
{
    // The lower field comes first in the markup, so that "ab" can only come from the positions.
    const std::string pair = field("b", 2) + field("a", 1);
    // The first "traverse" leads nowhere and the second has a script that answers "d", so the walk
    // must go on to the second. Neither names an operation, and both count as "next".
    const std::string scripted
        = "<traversal><traverse "
          "ref='none'/><traverse><script>Concat(\"d\")</script></traverse></traversal>";
    // The subform keeps a and b together before c, but the area is looked through: there c and a
    // stand at the same height, and c comes first as it does in the markup. In the last case the
    // link leads to b, yet the group is read whole from a.
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<std::string, const char*>>{
            {put("field", "c", 1, {}, "26mm") + put("field", "a", 1, {}, "1in")
                    + put("field", "b", 1, {}, "72pt"),
                "abc"},
            {field("c", 1) + put("subform", "s", 0, pair), "abc"},
            {field("c", 1) + put("area", "s", 0, pair), "cab"},
            {linkTo("b", "first") + pair + field("c", 3), "bca"},
            {field("a", 1, linkTo("c")) + field("b", 2) + field("c", 3, linkTo("a"))
                    + field("d", 4),
                "acdb"},
            {field("a", 1, scripted) + field("b", 2) + field("d", 4), "adb"},
            {put("subform", "s", 0, linkTo("d") + pair) + field("c", 5) + field("d", 6), "abdc"},
            {put("exclGroup", "g", 0,
                 linkTo("b", "first") + field("b", 2) + field("a", 1, linkTo("d")))
                    + field("c", 5) + field("d", 6),
                "badc"},
            {field("x", 0, linkTo("g.b")) + field("c", 1) + put("exclGroup", "g", 2, pair), "xabc"},
        })
        EXPECT_EQ(namesOf(LaidOut(content).order()), expected) << content;
    // The same form as the one that gives "abdc" above. With this version the link of s is not
    // followed on leaving it, so c comes before d.
    EXPECT_EQ(namesOf(LaidOut(
                  put("subform", "s", 0, linkTo("d") + pair) + field("c", 5) + field("d", 6), "2.6")
                          .order()),
        "abcd");
    // The failure of a link's script must come out of the walk and not be taken for a missing
    // link.
    EXPECT_THROW(
        LaidOut(field("a", 1, "<traversal><traverse><script>1 / 0</script></traverse></traversal>"))
            .order(),
        xqExFull);
}

TEST_F(Traversal, GoesFromRightToLeftWhereTheFormDoes)
{
    // Field a stands an inch to the right of b at the same height, so it is first only when read
    // from the right. Field c is lower and last either way.
    for (const auto& [layout, order] :
        {std::pair("rl-tb", "abc"), {"rl-row", "abc"}, {"lr-tb", "bac"}})
        EXPECT_EQ(
            namesOf(LaidOut("<subform name='s' layout='" + std::string(layout) + "'>"
                + put("field", "a", 0, {}, "1in") + field("b", 0) + field("c", 1) + "</subform>")
                        .order()),
            order)
            << layout;
}

TEST_F(Traversal, GoesThroughOneColumnAfterTheOther)
{
    LaidOut form(field("a", 1) + field("b", 2) + field("c", 0) + field("d", 1));
    const XFALayoutNode page = makeRef<XFALayoutNodeImpl>(form.at("$template..page"));
    // The second field of each column is placed before the first, so the order within a column
    // must come from the positions.
    for (const auto& [first, second] : {std::pair("a", "b"), {"c", "d"}}) {
        const XFALayoutNode column
            = makeRef<XFALayoutNodeImpl>(form.at("$template..page.#contentArea"));
        LaidOut::place(form.at(second), *column);
        LaidOut::place(form.at(first), *column);
        page->appendChild(*column);
    }
    form.layout.addPage(page);
    // Only the page added here is asked for. By height alone c would come first, as it stands at
    // 0in.
    EXPECT_EQ(namesOf(form.order(true, 1)), "abcd");
}

TEST_F(Traversal, ListsDrawsOnRequestAndIsWalkedBothWays)
{
    // L is a bare line without text and must not be listed even when draws are wanted.
    const LaidOut form(field("a", 1) + put("draw", "T", 2) + field("b", 4)
        + put("draw", "L", 3, "<value><line/></value>"));
    LaidOut::place(form.at("a"), *form.layout.getPage(0)); // its second piece
    const XFALayoutNodeList order = form.order(false);
    // There is no page 1, so the last part is empty. Field a comes once in spite of its second
    // piece.
    EXPECT_EQ(
        namesOf(order) + " " + namesOf(form.order()) + namesOf(form.order(true, 1)), "aTb ab");
    EXPECT_EQ(XFATraversalService::getNextField(&form.at("a"), order, false).get(), &form.at("b"));
    EXPECT_EQ(
        XFATraversalService::getPreviousField(&form.at("b"), order, true).get(), &form.at("T"));
    // From null, going back starts at the end of the list.
    EXPECT_EQ(XFATraversalService::getPreviousField(nullptr, order, false).get(), &form.at("b"));
    EXPECT_FALSE(XFATraversalService::getNextField(&form.at("b"), order, true));
    // L isn't in the list, so nothing can follow it.
    EXPECT_FALSE(XFATraversalService::getNextField(&form.at("L"), order, true));

    const LaidOut linked(
        put("subform", "s", 0, linkTo("b", "first") + field("a", 1) + field("b", 2)));
    const auto pages = XFATraversalService(linked.layout).buildOrderedPageTrees(0);
    // The root subform is no level, so s is the page's first child. Its "first" link puts b before
    // a.
    EXPECT_EQ(nameOf(*pages.at(0).children.at(0).children.at(0).node->getFormNode()), "b");
}

TEST_F(Traversal, GivesEachFieldOnceHoweverTheLinksLoop)
{
    // A fixed seed gives the same forms on each run, so a failing round can be run again.
    std::mt19937 random(3);
    for (int round = 0; round < 150; ++round) {
        const auto links = [&] {
            const char* targets[] = {"a", "b", "g", "g.c", "g.d", "s", "s.e", "s.h.f", "$", "form"};
            // Three of four things get a link, and three of four links are "next". Targets include
            // groups, their members, the root and the thing itself.
            return random() % 4 ? linkTo(targets[random() % 10], random() % 4 ? "next" : "first")
                                : "";
        };
        const auto any = [&](const char* tag, const char* name, const std::string& inside = {}) {
            // Only three heights are in use, so many things share a position.
            return put(tag, name, static_cast<int>(random() % 3), links() + inside);
        };
        const LaidOut form(links() + any("field", "a") + any("field", "b")
            + any("exclGroup", "g", any("field", "c") + any("field", "d"))
            + any("subform", "s", any("field", "e") + any("exclGroup", "h", any("field", "f"))));
        // Gives the group and its members second pieces, which must not bring the members in
        // twice.
        LaidOut::place(form.at("g"), *form.layout.getPage(0));
        std::string names = namesOf(form.order());
        // The order itself is random, so only the set is checked: each of the six fields is there,
        // and none comes twice.
        std::ranges::sort(names);
        ASSERT_EQ(names, "abcdef") << round;
    }
}
