/*
 * Builds a small tree of pieces by hand, without a layout pass, and checks that searching it,
 * telling exportable signature fields and telling live nodes depend on where each piece stands.
 */
#include "forms/xfa/layout/layout_queries.h"

#include "forms/xfa/template/testing.h"
#include "pellumo/testing/host_test.h"

using namespace XFATesting;

namespace {

using LayoutQueries = pellumo::HostTest;

// The parent holds the piece once it is appended; without a parent, the piece is a root that lives
// as long as the caller's reference.
XFALayoutNode place(XFANodeImpl& formNode, const XFALayoutNode& parent = nullptr)
{
    const XFALayoutNode piece = makeRef<XFALayoutNodeImpl>(formNode);
    if (parent)
        parent->appendChild(*piece);
    return piece;
}

}

TEST_F(LayoutQueries, PiecesAreFoundAndJudgedByWhereTheyStand)
{
    const std::string signature = "<field name='f'><ui><signature/></ui></field>";
    const Design design("<pageSet><pageArea name='page'><contentArea name='body'/>" + signature
        + "</pageArea></pageSet>" + signature + "<subform name='rows'><occur max='-1'/>"
        + "<subform name='one'>" + signature + "</subform></subform>");
    const XFALayoutNode page = place(design.at("$..page"));
    const XFALayoutNode body = place(design.at("$..page.body"), page);
    // The piece for rows goes straight into body and the field straight into rows. No piece is
    // made for the subform between them, which is why the search for rows.one finds nothing below.
    const XFALayoutNode repeated = place(design.at("rows.one.f"), place(design.at("rows"), body));
    const XFALayoutNode first = place(design.at("f"), body);
    const XFALayoutNode second = place(design.at("f"), body);

    EXPECT_EQ(FindLayoutNodeInTree(page, &design.at("f")), first);
    EXPECT_EQ(FindLayoutNodeInTree(page, &design.at("rows.one.f")), repeated);
    EXPECT_FALSE(FindLayoutNodeInTree(page, &design.at("rows.one")));

    EXPECT_TRUE(IsExportableSignatureField(first));
    EXPECT_TRUE(IsExportableSignatureField(repeated));
    // The same markup as the other two fields, but its piece hangs directly on the page and not
    // below body.
    EXPECT_FALSE(IsExportableSignatureField(place(design.at("$..page.f"), page)));

    EXPECT_TRUE(IsLayoutNodeLive(second));
    // second still has body as its parent, but the climb now ends at body without meeting a page
    // area.
    body->remove();
    EXPECT_FALSE(IsLayoutNodeLive(second));
}
