/*
 * Plays the part of a plug-in: it describes objects and registers actions through the Access
 * table, then reads them back and performs them through the functions of the view. The tree is
 * compared as one string, so that parents, order and names are all checked at once. Each test
 * destroys the objects that it has made.
 */
#include "pellumo/view/accessibility.h"

#include "pellumo/model/model.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/text/text.h"

using namespace pellumo;
using Desc = AccessibleObjectDesc;

namespace {

using Accessibility = HostTest;

AccessibleObject create(AccessibleObject parent, std::string name)
{
    Desc description;
    description.mask = Desc::parentField | Desc::nameField;
    description.parent = parent;
    description.name = name.c_str(); // which goes after the call
    return Access.createAccessibleObject(&description);
}

// Depth first, each child with its own children in parentheses: a holding c, with b beside it,
// gives "a(c())b()".
std::string namesBelow(const view::AccessibleItem& item)
{
    std::string names;
    for (const view::AccessibleItem& child : item.children)
        names += child.name + "(" + namesBelow(child) + ")";
    return names;
}

}

TEST_F(Accessibility, ObjectsStandAsTheyWereDescribedLast)
{
    EXPECT_FALSE(PeluSupport.isTableAvailable(AccessTable::routines));
    view::startAssistiveTechnology();
    EXPECT_TRUE(PeluSupport.isTableAvailable(AccessTable::routines));

    const PDDoc document = CoreTool.newScratchDoc();
    EXPECT_FALSE(view::readAccessibleDocument(document).object);
    const AccessibleObject root = Access.createDocumentObject();
    AccessibleDocumentRecord record;
    record.document = document;
    Access.attachDocument(root, &record);
    const AccessibleObject a = create(root, "a"), b = create(root, "b"), c = create(a, "c");
    EXPECT_EQ(namesBelow(view::readAccessibleDocument(document)), "a(c())b()");

    // The mask names the parent alone, so the name set here must have no effect. To be given the
    // same parent again puts an object behind its siblings, and its children go with it.
    Desc moved;
    moved.mask = Desc::parentField;
    moved.parent = root;
    moved.name = "not named by the mask";
    Access.setObjectProperties(a, &moved);
    EXPECT_EQ(namesBelow(view::readAccessibleDocument(document)), "b()a(c())");
    Access.destroyAccessibleObject(a);
    EXPECT_EQ(namesBelow(view::readAccessibleDocument(document)), "b()");
    // For reading, the mask picks what is filled in: the name set above gives way to that of c.
    moved.mask = Desc::nameField;
    Access.getObjectProperties(c, &moved); // it lives on without its parent
    EXPECT_STREQ(moved.name, "c");
    for (const AccessibleObject object : {b, c, root})
        Access.destroyAccessibleObject(object);
    // A destroyed object is refused with an error, and is not made anew.
    EXPECT_EQ(catchError([&] { Access.setObjectProperties(b, &moved); }), errBadParameter);
    model::closeDoc(document);
}

TEST_F(Accessibility, ActionsBelongToTheDocumentThatWasAnnounced)
{
    // Static, so that the lambda can reach it without a capture; one with a capture would not
    // convert to a plain function pointer.
    static std::vector<AccessibleObject> scrolled;
    AccessibleObject roots[2];
    for (AccessibleObject& root : roots) {
        root = Access.createDocumentObject();
        AccessibleAction scroll;
        scroll.procedure
            = reinterpret_cast<TableRoutine>(+[](AccessibleObject object, void*, void* isFirst) {
                  scrolled.push_back(object);
                  return isFirst != nullptr;
              });
        // Only the first root gets client data, so the same procedure answers true for it and
        // false for the other.
        scroll.clientData = root == roots[0] ? &scrolled : nullptr;
        const HostCab cabinet = ASExtra.newCab();
        ASExtra.putCabPointer(cabinet, "ScrollTo", AccessibleAction::typeName, &scroll, nullptr);
        // The event comes first: it tells to which root the cabinet registered next belongs.
        Access.raiseAccessibilityEvent(AccessibilityEvent::actionsFollow, root);
        Access.registerAccessibleActions(cabinet);
        ASExtra.destroyCab(cabinet);
    }
    const AccessibleObject first = create(roots[0], "first"), second = create(roots[1], "second");
    EXPECT_TRUE(view::performAccessibleAction(first, "ScrollTo"));
    EXPECT_FALSE(view::performAccessibleAction(second, "ScrollTo"));
    EXPECT_FALSE(view::performAccessibleAction(first, "TakeFocus"));
    // The second object is there although its action answered false: the procedure did run. The
    // unknown "TakeFocus" has added nothing.
    EXPECT_EQ(scrolled, (std::vector{first, second}));
    for (const AccessibleObject object : {first, second, roots[0], roots[1]})
        Access.destroyAccessibleObject(object);
}
