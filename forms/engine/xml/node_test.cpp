/*
 * Checks the rules of the node tree on small documents: moves and refused moves, copies, life
 * after the document, depth, marks, change tracking and the joining of texts. The fixture supplies
 * a document, its root element and helpers such as add(), addText() and errorOf(). Many
 * expectations compare what describe() returns, a short markup in which text stands plain, CDATA
 * in square brackets, comments in braces and instructions between question marks.
 */
#include "forms/engine/base/peers.h"
#include "forms/engine/xml/testing.h"
#include "forms/engine/xml/xml_error_ids.h"

namespace {

TEST_F(XMLTree, MovesNodes)
{
    const xqElement a = add(*root, "a");
    const xqElement b = add(*root, "b");
    const xqElement c = add(*root, "c");
    root->insertBefore(c, a.get());
    EXPECT_EQ(describe(*root), "<root><c/><a/><b/></root>");
    // A node may be its own reference or its own replacement; both calls must leave the order as
    // it is.
    root->insertBefore(a, a.get());
    root->replaceChild(a, a.get());
    EXPECT_EQ(describe(*root), "<root><c/><a/><b/></root>");
    // Here b is already a child of the same parent, so it leaves its old place and takes that of
    // a: c, a, b becomes c, b.
    EXPECT_EQ(root->replaceChild(b, a.get()), a);
    EXPECT_EQ(describe(*root), "<root><c/><b/></root>");
    b->appendChild(c);
    EXPECT_EQ(describe(*root), "<root><b><c/></b></root>");

    const auto fragment = document->createFragment();
    fragment->appendChild(a);
    addText(*fragment, "t");
    // A fragment can carry an attribute, which becomes one of root when the fragment is inserted;
    // the other children go before b.
    fragment->appendChild(document->createAttributeNS(""_xa, "k"_xa));
    root->insertBefore(fragment, b.get());
    EXPECT_EQ(describe(*root), "<root k=><a/>t<b><c/></b></root>");
    EXPECT_FALSE(fragment->hasChildNodes());

    // The attribute k isn't counted among the children: a, the text and b make three, so index 3
    // is already beyond the end.
    EXPECT_EQ(root->getLength(), 3u);
    EXPECT_EQ(root->item(2), b.get());
    EXPECT_EQ(root->item(3), nullptr);
    EXPECT_EQ(root->removeChild(b.get()), b);
    EXPECT_EQ(b->getNextSibling(), nullptr);
    EXPECT_EQ(b->getPreviousSibling(), nullptr);
    EXPECT_EQ(root->getLastChild()->getNodeType(), XMLNodeType::text);
}

// Each refused call must raise its own error and leave the tree alone, which the comparison with
// the earlier description proves at the end.
TEST_F(XMLTree, RefusesWhatCannotStand)
{
    const xqElement a = add(*root, "a");
    const xqElement b = add(*a, "b");
    const xqNode text = addText(*a, "t");
    const xqNode free = make("free");
    const xqDocument other = xqDocumentImpl::create();
    const auto twoElements = document->createFragment();
    add(*twoElements, "x");
    add(*twoElements, "y");
    const std::string before = describe(*document);

    EXPECT_EQ(errorOf([&] { a->appendChild(a); }), XMLError::invalidPlace);
    // The target lies inside the node to be moved, so that the move would close a ring.
    EXPECT_EQ(errorOf([&] { b->appendChild(a); }), XMLError::invalidPlace);
    EXPECT_EQ(errorOf([&] { text->appendChild(free); }), XMLError::invalidPlace);
    // The document already has root as its element; a second one is refused, and so is a fragment
    // that brings two in place of one.
    EXPECT_EQ(errorOf([&] { document->appendChild(free); }), XMLError::invalidPlace);
    EXPECT_EQ(
        errorOf([&] { document->replaceChild(twoElements, root.get()); }), XMLError::invalidPlace);
    EXPECT_EQ(errorOf([&] { root->appendChild(document); }), XMLError::invalidPlace);
    EXPECT_EQ(
        errorOf([&] { root->appendChild(other->createTextNode("")); }), XMLError::ofOtherDocument);
    // The reference b is below root but a child of a, and only direct children count.
    EXPECT_EQ(errorOf([&] { root->insertBefore(free, b.get()); }), XMLError::notAChild);
    EXPECT_EQ(errorOf([&] { root->removeChild(b.get()); }), XMLError::notAChild);
    EXPECT_EQ(errorOf([&] { root->removeChild(free.get()); }), XMLError::notAChild);
    b->setReadOnly(true, false);
    EXPECT_EQ(errorOf([&] { a->removeChild(b.get()); }), XMLError::readOnly);
    EXPECT_EQ(errorOf([&] { a->setNodeValue("x"); }), XMLError::readOnly);
    EXPECT_EQ(errorOf([&] { document->setNodeValue("x"); }), XMLError::readOnly);
    EXPECT_EQ(describe(*document), before);

    // Appending the element that is already there isn't a second one, and replacing it by a single
    // other element keeps the document at one.
    document->appendChild(root);
    document->replaceChild(free, root.get());
    EXPECT_EQ(document->getDocumentElement(), free.get());
}

TEST_F(XMLTree, ClonesAndImports)
{
    root->setAttribute("k"_xa, "v"_xa);
    addText(*add(*add(*root, "a"), "b"), "t");
    root->appendChild(document->createCDATASection("c"));
    root->appendChild(document->createComment("d"));
    document->appendChild(document->createProcessingInstruction("p:q"_xa, "e"));
    root->setReadOnly(true, true);
    root->setMarked(true, true);
    // Although deep is false, the keep mark reaches the descendants, which the clone's first child
    // shows below.
    root->setKeepMark(true, false);
    const std::string whole = describe(*document);
    ASSERT_EQ(whole, "<root k=v><a><b>t</b></a>[c]{d}</root>?p:q e?");

    const xqNode clone = root->cloneNode(true);
    EXPECT_EQ(describe(*clone), describe(*root));
    // Of the states set above, a clone drops read-only and marked but carries the keep mark over.
    EXPECT_FALSE(clone->isReadOnly() || clone->isMarked() || clone->isDirty());
    EXPECT_TRUE(clone->getFirstChild()->isKeepMark());
    EXPECT_EQ(describe(*root->cloneNode(false)), "<root k=v/>");

    const xqNode copy = document->cloneNode(true);
    EXPECT_EQ(describe(*copy), whole);
    // The colon in an instruction's name separates no prefix: the local name is the whole "p:q".
    EXPECT_EQ(copy->getLastChild()->getLocalName(), "p:q"_xa);
    const xqDocument other = xqDocumentImpl::create();
    const xqNode imported = other->importNode(*root, true);
    EXPECT_TRUE(imported->isKeepMark());
    // The imported copy belongs to the other document, or this call would raise ofOtherDocument.
    other->appendChild(imported);
    EXPECT_EQ(describe(*other), describe(*root));
    EXPECT_EQ(errorOf([&] { other->importNode(*document, true); }), XMLError::invalidPlace);
}

TEST_F(XMLTree, HandlesOutliveTheDocument)
{
    const xqElement a = add(*root, "a");
    addText(*a, "t");
    const xqElement free = make("free");
    a->setAttribute("k"_xa, "v"_xa);
    const xqAttr attribute(a->getAttributeNodeNS(""_xa, "k"_xa));
    // After the handles of the document and root are gone, a, free and the attribute live on
    // through their own handles, and a has lost its parent.
    document = nullptr;
    root = nullptr;
    EXPECT_EQ(a->getOwnerDocument(), nullptr);
    EXPECT_EQ(a->getParentNode(), nullptr);
    // Nodes of the same vanished document can still be joined, renamed and cloned.
    free->appendChild(a);
    a->setNodeName("b"_xa);
    EXPECT_EQ(describe(*free->cloneNode(true)), "<free><b k=v>t</b></free>");
    a->removeAttributeNode(attribute.get());
    EXPECT_EQ(attribute->getOwnerElement(), nullptr);
}

// With a million levels, one recursive step per level would exhaust the stack; each operation
// here, the release of the trees included, has to do without.
TEST_F(XMLTree, TakesAnyDepth)
{
    constexpr int levels = 1'000'000;
    xqElementImpl* deepest = root.get();
    for (int level = 0; level < levels; ++level)
        deepest = add(*deepest, "a").get();
    // Holds the last element but one. When the tree goes, this node and its child must remain.
    const xqNode held(deepest->getParentNode());
    const xqNode copy = root->cloneNode(true);
    root->setExcluded(true, false);
    root->setReadOnly(true, true);
    root->clearDirty();
    root->normalize();
    // The root element has another name, so the count is exactly the number of levels.
    EXPECT_EQ(root->getElementsByTagNameNS("*"_xa, "a"_xa).size(), std::size_t{levels});
    root = nullptr;
    document = nullptr;
    EXPECT_EQ(describe(*held), "<a><a/></a>");
}

TEST_F(XMLTree, MarksCoverSubtreesAndAreClearedUpwards)
{
    const xqElement a = add(*root, "a");
    const xqElement b = add(*a, "b");
    const xqElement c = add(*root, "c");
    a->setAttribute("k"_xa, "v"_xa);
    const xqNodeImpl* k = a->getAttributes().front().get();

    root->setMarked(true, false);
    EXPECT_FALSE(a->isMarked());
    root->setExcluded(true, false);
    EXPECT_TRUE(a->isExcluded() && b->isExcluded() && c->isExcluded() && k->isExcluded());
    // Clearing b also clears a and root above it and the attribute k of a, but not c, which stands
    // beside that line.
    b->setExcluded(false, false);
    EXPECT_FALSE(b->isExcluded() || a->isExcluded() || root->isExcluded() || k->isExcluded());
    EXPECT_TRUE(c->isExcluded());
    root->setMarked(true, true);
    EXPECT_TRUE(b->isMarked() && k->isMarked());
    // Without deep, the mark of b below stays; upwards, root loses its own.
    a->setMarked(false, false);
    EXPECT_TRUE(b->isMarked() && c->isMarked());
    EXPECT_FALSE(root->isMarked());
}

TEST_F(XMLTree, TracksChanges)
{
    struct Listener : xqPeerImpl {
        std::string heard;
        void peerNotify(xqPeerImpl&, std::uint32_t event, const xqString& text, xqObjImpl*) override
        {
            heard += std::to_string(event) + std::string(text) + " ";
        }
    };
    const xqElement a = add(*root, "a");
    a->setAttribute("k"_xa, "v"_xa);
    const auto object = makeRef<xqPeerImpl>();
    const auto listener = makeRef<Listener>();
    object->addPeer(listener.get());
    root->setAttachedObject(object.get(), true);
    // The second round sets the same value and name again, and they still count as changes.
    for (int round = 0; round < 2; ++round) {
        document->clearDirty();
        a->getAttributeNodeNS(""_xa, "k"_xa)->setValueAtom("w"_xa);
        EXPECT_TRUE(a->isDirtyBelow() && root->isDirtyBelow() && document->isDirtyBelow());
        EXPECT_FALSE(a->isDirty() || root->isDirty());
        a->setNodeName("b"_xa);
        EXPECT_TRUE(a->isDirty());
    }
    // Two changes in each round, but one notice: the listener hears of it again only after
    // clearDirty().
    EXPECT_EQ(listener->heard, "0Dirtied 0Dirtied ");

    document->clearDirty();
    addText(*a, " \t\r\n");
    document->clearDirty();
    addText(*a, " x ");
    a->appendChild(document->createCDATASection(""));
    document->clearDirty();
    // The blank text and the empty CDATA section go, while " x " stays with its blanks. With
    // false, the removal leaves no trace in the dirty state and tracking is on afterwards.
    a->removeWhitespaceChildren(false);
    EXPECT_FALSE(a->isDirty());
    EXPECT_TRUE(document->isTrackingChanges());
    EXPECT_EQ(describe(*a), "<b k=w> x </b>");
}

TEST_F(XMLTree, JoinsTexts)
{
    root->appendChild(document->createCDATASection("a"));
    add(*root, "x");
    addText(*root, "b");
    root->appendChild(document->createCDATASection("c"));
    // The merged text takes the place of the first one and is plain text, even though that was
    // CDATA; the element between them stays.
    const xqNodeImpl* joined = root->mergeTextChildren();
    EXPECT_EQ(joined, root->getFirstChild());
    EXPECT_EQ(joined->getNodeType(), XMLNodeType::text);
    EXPECT_EQ(describe(*root), "<root>abc<x/></root>");
    EXPECT_EQ(root->getLastChild()->mergeTextChildren(), nullptr);

    xqNodeImpl& x = *root->getLastChild();
    for (const char* text : {"1", "2", "3"})
        addText(x, text);
    x.appendChild(document->createCDATASection("4"));
    addText(x, "5");
    // Unlike mergeTextChildren(), this joins neighbouring plain texts alone: the CDATA section
    // keeps "123" and "5" apart, which makes three children. It also reaches x from root.
    root->normalize();
    EXPECT_EQ(x.getLength(), 3u);
    EXPECT_EQ(describe(x), "<x>123[4]5</x>");
}

}
