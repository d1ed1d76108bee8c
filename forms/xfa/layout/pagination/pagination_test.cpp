/*
 * Checks which page sets and page areas the iterators put on a path, and in which order. Each test
 * builds a small template from strings, asks the scoped iterator for pages, and compares the paths
 * as text written by show(). The first three tests use ordered page sets and "occur", the next two
 * simplex and duplex ones, and the last one nests page sets of both kinds.
 */
#include "forms/xfa/layout/pagination/page_iterator.h"

#include "forms/xfa/template/testing.h"
#include "pellumo/testing/host_test.h"

using namespace XFATesting;

namespace {

using PageIterators = pellumo::HostTest;

// The names on a path. Page sets stand in brackets; "'" marks an even page, "_" a blank one, "?" a
// candidate.
std::string show(const XFALayoutPagePath& path)
{
    // Each entry ends with a space, so the texts of several paths can be joined and compared as
    // one.
    std::string text;
    for (const XFALayoutPagePath::Entry& entry : path.entries) {
        const std::string name(entry.node->getName().view());
        text += entry.getPageArea() ? name : "[" + name + "]";
        text += std::string(entry.getPageArea() && !entry.isOddPage ? "'" : "")
            + (entry.isBlank ? "_" : "") + (entry.isCandidate ? "?" : "") + " ";
    }
    return text;
}

// A page area with a content area of the same name, in small letters.
std::string area(const std::string& name, const std::string& attributes = {},
    const std::string& occur = {}, const std::string& medium = "letter")
{
    // Area A gets a content area named a and another with the id a2, so tests reach the first by
    // "A.a" and the second by "#a2".
    std::string small = name;
    small[0] = static_cast<char>(std::tolower(small[0]));
    return "<pageArea name='" + name + "' id='" + name + "' " + attributes + ">" + occur
        + "<contentArea name='" + small + "'/><contentArea id='" + small + "2'/><medium stock='"
        + medium + "'/></pageArea>";
}
std::string emptyArea(const std::string& name, const std::string& occur)
{
    return "<pageArea name='" + name + "' id='" + name + "'>" + occur + "</pageArea>";
}
std::string occur(int min, long max)
{
    return "<occur min='" + std::to_string(min) + "' max='" + std::to_string(max) + "'/>";
}

// A template with one outer page set S, which the iterator has already entered.
struct Pages {
    Design design;
    std::unique_ptr<XFALayoutPageIterator> iterator = CreateScopedPageIterator();

    explicit Pages(const std::string& content, const std::string& relation = "orderedOccurrence")
        : design("<pageSet name='S' relation='" + relation + "'>" + content + "</pageSet>")
    {
        iterator->enterPageSet(design.at("#pageSet"));
    }
    // An empty path adds nothing, so the text shows fewer pages than were asked for once the
    // iterator is exhausted.
    std::string next(int count = 1)
    {
        std::string text;
        while (count-- > 0)
            text += show(iterator->nextPage());
        return text;
    }
};

}

// The cases that expect no text end in two ways. A page set without a maximum and without a
// content area is given up when it is loaded. The others walk until they pass the limit of
// entries, and what they have gathered by then is dropped.
TEST_F(PageIterators, OccurrencesSayHowOftenAPageAreaComes)
{
    struct Case {
        std::string pages;
        const char* expected; // of the first five
    };
    // In the case with T, the first call gives [S] [T] A, the second enters T again with A's count
    // back at zero, and the third gives B. The last two find S used up and add nothing. The
    // simplex page set in the case after it isn't listed, as S has a page area of its own.
    for (const auto& [content, expected] : std::initializer_list<Case>{
             {occur(1, 1) + area("A", "", occur(1, 1)), "[S] A "},
             {area("A", "", occur(0, 2)) + area("B"), "[S] A A B B B "},
             {emptyArea("E", occur(2, 2)) + area("A"), "[S] E E A A A A A "},
             {occur(0, 2) + area("A", "", occur(1, 1)), "[S] A [S] A "},
             {occur(0, 1) + "<pageSet name='T'>" + occur(2, 2) + area("A", "", occur(0, 1))
                     + "</pageSet>" + area("B", "", occur(0, 1)),
                 "[S] [T] A [T] A B "},
             {occur(0, 1) + "<pageSet relation='simplexPaginated'>" + area("A") + "</pageSet>"
                     + area("B", "", occur(0, 2)),
                 "[S] B B "},
             // These would go on for ever, or nearly.
             {emptyArea("E", occur(1, 1)), ""},
             {area("A", "", occur(0, 0)), ""},
             {emptyArea("E", occur(1, 1)) + area("A", "", occur(0, 0)), ""},
             {emptyArea("E", occur(2'000'000'000, -1)) + area("A"), ""},
             {occur(0, 2'000'000'000) + emptyArea("E", occur(0, -1)), ""},
         })
        EXPECT_EQ(Pages(content).next(5), expected) << content;
}

TEST_F(PageIterators, TargetsAreReachedPastWhatIsOwed)
{
    // After a page of A, B still owes one page, while C and E owe none.
    const std::string pages = area("A") + area("B", "", occur(1, 1)) + area("C", "", occur(0, 1))
        + emptyArea("E", occur(0, -1));
    const auto go = [&](const char* target) {
        // Each target gets a new iterator that stands on the first page, so the order of the
        // checks doesn't matter.
        Pages at(pages);
        at.next();
        return show(at.iterator->nextPageTo(xqString(target)));
    };
    EXPECT_EQ(go("#C"), "B C ");
    EXPECT_EQ(go(" som(C) "), "B C ");
    EXPECT_EQ(go("#A"), "A ");
    // E is used once although it owes nothing, as it is the target. It has no room, so a page for
    // the content follows: A, in a new occurrence of S.
    EXPECT_EQ(go("#E"), "B E [S] A ");
    // This is the id of a content area, and nextPageTo() looks for page areas.
    EXPECT_EQ(go("#c2"), "");
    EXPECT_EQ(go("]["), "");

    Pages at(pages);
    XFALayoutPageIterator& iterator = *at.iterator;
    // Peeking walks a copy, so the next call still gives the same page.
    EXPECT_EQ(show(iterator.peekNextPage()), "[S] A ");
    EXPECT_EQ(at.next(), "[S] A ");
    EXPECT_EQ(show(iterator.nextContentAreaTo("#c2"_xq)), "B C ");
    // The second content area of C has the index 1.
    EXPECT_EQ(iterator.getContentAreaIndex(), 1U);
    EXPECT_TRUE(iterator.isCurrentPageArea("#C"_xq));
    EXPECT_TRUE(iterator.isCurrentContentArea("#c2"_xq));
    // This one is on the current page too, but at index 0, while the current index is 1.
    EXPECT_FALSE(iterator.isCurrentContentArea("C.c"_xq));
    EXPECT_EQ(iterator.findContentAreaOnCurrentPage("C.c"_xq), 0U);
    // A has such a content area, but the current page is C.
    EXPECT_FALSE(iterator.findContentAreaOnCurrentPage("A.a"_xq));
    EXPECT_EQ(iterator.findTarget("A.a"_xq), &at.design.at("$..A.a"));
    EXPECT_EQ(iterator.findTarget("#A"_xq), &at.design.at("$..A"));
    // B is used up in this occurrence of S, so S is entered again. A owes nothing there and is
    // passed over.
    EXPECT_EQ(show(iterator.nextPageTo("#B"_xq)), "[S] B ");

    Pages never(area("A") + area("B", "", occur(0, 0)));
    // B may occur 0 times, and S has no maximum. The walk would enter S again and again for it,
    // until the limit ends that with an empty path.
    EXPECT_EQ(show(never.iterator->nextPageTo("#B"_xq)), "");
    EXPECT_TRUE(never.iterator->isExhausted());
}

TEST_F(PageIterators, PagesThatAreOwedComeAtTheEnd)
{
    // Two occurrences of S, each with A three times and E once, owe eight pages.
    Pages at(occur(2, 2) + area("A", "", occur(3, 3)) + emptyArea("E", occur(1, 1)));
    EXPECT_EQ(at.next(2), "[S] A A ");
    // Six are left after the first two: A and E of the first occurrence, then all four of the
    // second.
    EXPECT_EQ(show(at.iterator->finishPages()), "A E [S] A A A E ");
}

TEST_F(PageIterators, PageAreasAreForTheirPages)
{
    const std::string first = area("F", "pagePosition='first'");
    const std::string rest = area("R", "pagePosition='rest'");
    const std::string any = area("A");
    // F is expected for the first page only, as R fits the others.
    EXPECT_EQ(Pages(first + rest, "simplexPaginated").next(3), "[S] F R R ");
    // No content is lost for the lack of a page that is meant for it.
    const std::string last = area("L", "pagePosition='last'");
    // L stands first in the page set, yet R is expected for both pages.
    EXPECT_EQ(Pages(last + rest, "simplexPaginated").next(2), "[S] R R ");
    EXPECT_EQ(Pages(first + last, "duplexPaginated").next(3), "[S] F F' F ");
    // E has no room for content, so each call gives a page of E and then one of L.
    EXPECT_EQ(Pages(emptyArea("E", "") + last, "simplexPaginated").next(2), "[S] E L E L ");
    // No page area here can take content, so the two calls give the page set and no page.
    EXPECT_EQ(Pages(emptyArea("E", ""), "simplexPaginated").next(2), "[S] ");
    EXPECT_EQ(Pages(any, "simplexPaginated").next(2), "[S] A A ");
    // Pages 1 and 3 are odd, page 2 is even.
    EXPECT_EQ(Pages(area("O", "oddOrEven='odd'") + area("E", "oddOrEven='even'"), "duplexPaginated")
                  .next(3),
        "[S] O E' O ");
    // A back has the medium of its front.
    EXPECT_EQ(Pages(area("L", "oddOrEven='odd'", "", "legal") + any + area("M", "", "", "legal"),
                  "duplexPaginated")
                  .next(3),
        "[S] L M' L ");

    const std::string blank = area("B", "blankOrNotBlank='blank'");
    Pages odd(any + blank, "duplexPaginated");
    EXPECT_EQ(odd.next(), "[S] A ");
    // Page 1 was odd, so a blank even page 2 has to come before the odd page 3.
    EXPECT_EQ(show(odd.iterator->nextOddPage()), "A'_ A ");
    // Page 4 is even by itself and needs no blank page before it.
    EXPECT_EQ(show(odd.iterator->nextEvenPage()), "A' ");
    EXPECT_THROW(odd.iterator->nextPageTo("#B"_xq), xqExFull);
    // The first page is odd already.
    Pages fresh(first + any, "duplexPaginated");
    EXPECT_EQ(show(fresh.iterator->nextOddPage()), "[S] F ");
    EXPECT_THROW(Pages(any, "simplexPaginated").iterator->nextEvenPage(), xqExFull);
}

TEST_F(PageIterators, TheLastPageOfASetIsKnownWhenItIsLeft)
{
    const std::string set = area("A") + area("O", "pagePosition='only'")
        + area("L", "pagePosition='last'") + "<pageSet name='T' relation='simplexPaginated'>"
        + area("B") + "</pageSet>";
    for (const bool isFolded : {true, false}) {
        Pages at(set, "simplexPaginated");
        at.next();
        // The way to B leaves the page areas of S after one page, so O is offered in place of that
        // page. If it is folded, T follows. If not, L is offered next, and T comes after that.
        EXPECT_EQ(show(at.iterator->nextPageTo("#B"_xq)), "O? ");
        EXPECT_EQ(show(at.iterator->resolvePendingPage(isFolded)), isFolded ? "[T] B " : "L? ");
        if (!isFolded) {
            EXPECT_EQ(show(at.iterator->resolvePendingPage(true)), "[T] B ");
        }
        EXPECT_EQ(show(at.iterator->finishPages()), "");
        EXPECT_TRUE(at.iterator->isExhausted());
    }
    // What comes next comes, too, when there is no other candidate.
    Pages only(area("A") + area("O", "pagePosition='only'")
            + "<pageSet name='T' relation='simplexPaginated'>" + area("B") + "</pageSet>",
        "simplexPaginated");
    only.next();
    only.iterator->nextPageTo("#B"_xq);
    // There is no L to offer after O, so T follows at once.
    EXPECT_EQ(show(only.iterator->resolvePendingPage(false)), "[T] B ");

    // First on the side of the page before, then on the next one.
    for (const bool isFolded : {true, false}) {
        Pages duplex(area("A") + area("L", "pagePosition='last'"), "duplexPaginated");
        duplex.next(2);
        // Two pages, A and A', are made. L' would take the place of the even page 2; if it can't,
        // L is offered as an odd page.
        EXPECT_EQ(show(duplex.iterator->finishPages()), "L'? ");
        EXPECT_EQ(show(duplex.iterator->resolvePendingPage(isFolded)), isFolded ? "" : "L? ");
    }
}

TEST_F(PageIterators, EachPageSetHasItsOwnUnlessItIsOfAnotherKind)
{
    // S and T name no relation and act as ordered page sets here, while D is of the other kind.
    const Design design("<pageSet name='S'>" + area("A")
        + "<pageSet name='D' relation='duplexPaginated'>" + area("B") + "</pageSet></pageSet>"
        + "<subform name='s'><pageSet name='T'>" + area("C") + "</pageSet></subform>");
    const auto setOf = [&](const std::string& pageArea) -> XFANodeImpl& {
        return *design.at("$.." + pageArea).getParent();
    };
    const auto pages = CreateScopedPageIterator();
    EXPECT_TRUE(pages->nextPage().isEmpty());
    pages->enterPageSet(setOf("A"));
    pages->nextPage();
    // D shares the iterator of S, which goes on with its own A and not with B.
    pages->enterPageSet(setOf("B"));
    EXPECT_EQ(show(pages->nextPage()), "A ");
    pages->leavePageSet();
    pages->enterPageSet(setOf("s.#pageSet.C"));
    // T is entered but has made no page yet, so the page from S is still the current one.
    EXPECT_TRUE(pages->isCurrentPageArea("#A"_xq));
    EXPECT_EQ(show(pages->nextPage()), "[T] C ");
    pages->leavePageSet();
    // T has been left, but its page is still the current one until S makes another.
    EXPECT_TRUE(pages->isCurrentPageArea("#C"_xq));
    EXPECT_EQ(show(pages->nextPage()), "A ");
    pages->leavePageSet();
    // S was the last page set still entered, so this second call finds nothing to leave and does
    // no harm.
    pages->leavePageSet();
    EXPECT_TRUE(pages->peekNextPage().isEmpty());

    // Without pages of its own, an ordered one leaves them to those.
    Pages others("<pageSet name='D' relation='duplexPaginated'>" + area("A")
        + "</pageSet><pageSet name='E' relation='simplexPaginated'>" + area("B") + "</pageSet>");
    // S holds nothing but D and E, so one iterator takes both, and S itself isn't on the path.
    EXPECT_EQ(others.next(2), "[D] A A' ");
    EXPECT_EQ(show(others.iterator->nextPageTo("#B"_xq)), "[E] B ");
}
