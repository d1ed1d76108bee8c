/*
 * Makes up forms from seeds, lays them out, changes them step by step and checks the layout after
 * each step. One object writes the form's XML and later picks the scripts, drawing both from one
 * random generator, so the order of its calls decides what a seed gives. Before a change, a walk
 * over the pages looks for fields and draws that are lost, doubled or cut short. After it, the
 * layout that was brought up to date must print the same as one made afresh.
 */
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/testing.h"
#include "pellumo/testing/plugin_test.h"

#include <algorithm>
#include <map>
#include <random>

namespace {

using namespace XFATesting;

// A form of nested flows, tables and positioned subforms, and changes of it, as a seed has them.
class MadeUpForm {
public:
    explicit MadeUpForm(unsigned seed)
        : random_(seed)
    {
    }

    // The count must not be zero, as it divides. The result runs from 0 to count - 1.
    std::size_t pick(std::size_t count) { return random_() % count; }
    bool happens(unsigned percent) { return pick(100) < percent; }
    std::string one(std::initializer_list<const char*> texts)
    {
        return texts.begin()[pick(texts.size())];
    }

    std::string getContent()
    {
        // It closes the page area too, so each of the two page areas below ends with it and not
        // with a tag of its own.
        const std::string medium = "<medium stock='custom' short='200pt' long='300pt'/></pageArea>";
        std::string text = "<pageSet><pageArea name='P'>"
            + std::string(happens(50) ? "<occur max='1'/>" : "")
            + "<draw name='title' x='10pt' w='50pt' h='8pt'/><contentArea x='10pt' y='10pt' "
              "w='180pt'"
            + one({" h='280pt'/>", " h='130pt'/><contentArea x='10pt' y='150pt' h='130pt'/>"})
            + medium + "<pageArea name='Q'><contentArea h='" + one({"280", "130"}) + "pt'/>"
            + medium + "</pageSet>";
        // The form starts without instances of these two; flow() names them by id as leaders and
        // trailers, so that the layout makes them where they are needed.
        for (const std::string name : {"head", "foot"})
            text += "<subform id='" + name + "' name='" + name
                + "' layout='position'><occur min='0' initial='0' max='-1'/><draw w='60pt'"
                + length("h", 3) + "/></subform>";
        // Containers nest up to three deep here, not counting table rows and subform sets, which
        // use up no depth.
        return text + children(3, 2 + pick(5));
    }

    std::string changeRows()
    {
        return one({"$.addInstance(1)", "$.insertInstance(0, 1)", "$.removeInstance(0)",
            "$.setInstances(1)", "$.setInstances(4)", "$.moveInstance(0, 1)"});
    }
    std::string changeObject()
    {
        return one({"$.presence = \"hidden\"", "$.presence = \"visible\"",
            "$.presence = \"invisible\"", "$.x = \"30pt\"", "$.y = \"20pt\"", "$.h = \"70pt\"",
            "$.h = \"20pt\"", "$.w = \"40pt\"", "$.margin.topInset = \"8pt\"",
            "$.rawValue = Concat(\"one two three \", $.rawValue)"});
    }

private:
    std::string start(const std::string& tag, bool isPositioned = false)
    {
        // The tag is left open for the caller's attributes. The number makes the name unique, such
        // as f3 for a field that comes third, and children() reads the same count as the size of
        // the form.
        return "<" + tag + " name='" + tag.front() + std::to_string(++count_) + "'"
            + (isPositioned ? length("x", 5) + length("y", 9) : "");
    }
    std::string length(const char* name, std::size_t most)
    {
        return std::string(" ") + name + "='" + std::to_string(10 * (1 + pick(most))) + "pt'";
    }
    std::string keep()
    {
        return happens(12) ? "<keep " + one({"next", "previous", "intact"}) + "='contentArea'/>"
                           : "";
    }
    std::string occur()
    {
        return happens(40) ? "<occur min='0' max='-1' initial='" + std::to_string(pick(4)) + "'/>"
                           : "";
    }
    std::string leaf(bool isPositioned = false)
    {
        if (happens(15)) { // as high as its lines, between which it can be cut
            std::string words;
            for (std::size_t count = pick(60); count-- > 0;)
                words += "word ";
            return start("field", isPositioned) + " w='100pt'><font typeface='Liberation Sans'/>"
                + one({"<keep intact='none'/>", ""})
                + "<ui><textEdit multiLine='1'/></ui><value><text>" + words
                + "</text></value></field>";
        }
        const std::string tag = one({"field", "field", "draw"});
        return start(tag, isPositioned) + length("w", 8) + length("h", 9)
            + (happens(8) ? one({" presence='hidden'", " presence='invisible'"}) : "") + ">"
            + keep() + "</" + tag + ">";
    }
    std::string children(std::size_t depth, std::size_t count, bool isPositioned = false)
    {
        std::string text;
        // Past 25 objects, or with no depth left, children are leaves, which keeps the form small.
        // Siblings still to come are made all the same, so the count can end above 25.
        while (count-- > 0)
            text += depth == 0 || count_ > 25 || happens(50) ? leaf(isPositioned)
                                                             : container(depth - 1, isPositioned);
        return text;
    }
    std::string container(std::size_t depth, bool isPositioned, std::size_t kinds = 6)
    {
        // Kinds 2 and 3 fall to the default, the flowing subforms. With kinds at 4, sets and areas
        // can't come up; as a set passes its depth on unchanged, this is also what ends the
        // recursion.
        switch (pick(kinds)) {
        case 0:
            // Two columns for the two leaves of a row; a width of -1 leaves the first column to be
            // as wide as its content.
            return start("subform", isPositioned) + " layout='table' columnWidths='"
                + one({"60", "60", "-1"}) + "pt 50pt'>" + keep() + flow() + row() + row()
                + "</subform>";
        case 1:
            return start("subform", isPositioned) + " layout='position'>" + occur() + keep()
                + children(depth, 1 + pick(3), true) + "</subform>";
        case 4:
            return start("subformSet") + ">" + occur() + container(depth, isPositioned, 4)
                + container(depth, isPositioned, 4) + "</subformSet>";
        case 5:
            return start("area", true) + ">" + children(depth, 1 + pick(2), true) + "</area>";
        default:
            return start("subform", isPositioned) + " layout='"
                + one({"tb", "tb", "lr-tb", "rl-tb"}) + "'" + one({" w='150pt'", "", "", ""}) + ">"
                + one({"<margin topInset='5pt' bottomInset='7pt'/>", "", "", ""}) + occur() + keep()
                + flow() + children(depth, 1 + pick(5)) + "</subform>";
        }
    }
    std::string row()
    {
        return start("subform") + " layout='row'>" + occur()
            + one({"<keep intact='none'/>", "", ""}) + leaf() + leaf() + "</subform>";
    }
    std::string flow()
    {
        std::string text;
        for (const char* element : {"breakBefore", "breakAfter"})
            if (happens(12))
                text += std::string("<") + element + " startNew='1' targetType='"
                    + one({"pageArea", "contentArea"}) + "'/>";
        for (const char* element : {"overflow", "bookend"})
            if (happens(15))
                text += std::string("<") + element + one({" leader='#head'", ""})
                    + one({" trailer='#foot'", ""}) + "/>";
        return text;
    }

    std::mt19937 random_;
    unsigned count_ = 0;
};

// Visits a parent before its children. Page sets and what the layout made itself are passed over;
// an object that takes up no room is visited, but not what it contains. The visitor is copied at
// each level, so it must gather its results by reference.
template <class Visit> void forEachInBody(XFANodeImpl& container, Visit visit)
{
    for (XFANodeImpl* child : container.children()) {
        const XFAInstance* const instance = XFAInstance::of(child);
        if (child->getTag() == XFATag::pageSet || (instance && instance->isMadeByLayout))
            continue;
        visit(*child);
        if (child->isContainer() && TakesUpXFARoom(*child))
            forEachInBody(*child, visit);
    }
}

// What is shown and stands nowhere, or more than once, or of which a part is missing.
std::string findLostAndDoubled(LaidOutForm& form)
{
    std::map<const XFANodeImpl*, std::size_t> pieceCounts;
    const auto count = [&](const auto& self, XFALayoutNodeImpl& node) -> void {
        ++pieceCounts[node.getFormNode().get()];
        for (XFALayoutNodeImpl* child : node.children())
            self(self, *child);
    };
    for (std::size_t i = 0; const XFALayoutNode page = form.layout->getPage(i); ++i)
        count(count, *page);

    std::string found;
    forEachInBody(*form.model().getFormRoot(), [&](XFANodeImpl& node) {
        if ((!node.isKindOf(classField) && !node.isKindOf(classDraw)) || !TakesUpXFARoom(node))
            return;
        // What the look-up finds must agree with the walk over the pages: a node found once but
        // standing on two pages counts 2 there and is reported. A node on no page counts 0.
        const std::vector<XFALayoutNode> pieces = form.layout->findLayoutNodes(node);
        xqMeasurement height;
        for (const XFALayoutNode& piece : pieces)
            height += piece->getHeight();
        // The pieces of an object outside a row must add up to at least its uncut height: 30pt and
        // 40pt do for 70pt. A row's cells are held to the count alone.
        const bool isCell = IsXFARow(*node.getParent());
        const XFABoxModel whole = CreateXFABoxModel(node, form.layout->getLayoutEnv(), false);
        if (pieces.empty() || pieces.size() != pieceCounts[&node]
            || (!isCell && height < whole->getHeight()))
            found += " " + nameOf(node);
    });
    return found;
}

std::string changeSomething(MadeUpForm& maker, LaidOutForm& form)
{
    std::vector<XFANode> objects, rows;
    // Gathers the targets before it runs a script, as a script may add or remove children that the
    // walk would still be going over.
    forEachInBody(*form.model().getFormRoot(), [&](XFANodeImpl& node) {
        if (node.isContainer())
            objects.emplace_back(&node);
        else if (node.isKindOf(XFAFormInstanceManagerImpl::classId))
            rows.emplace_back(&node);
    });
    const bool changesRows = maker.happens(50);
    const std::vector<XFANode>& targets = changesRows ? rows : objects;
    if (targets.empty())
        return {};
    const XFANode target = targets[maker.pick(targets.size())];
    const std::string script = changesRows ? maker.changeRows() : maker.changeObject();
    target->evaluateScript(xqString(script), {}); // which may not be possible
    form.settle();
    return nameOf(*target) + ": " + script;
}

}

using GeneratedForms = pellumo::PluginTest;

TEST_F(GeneratedForms, LoseNothingAndLookAfterEachChangeAsIfLaidOutAfresh)
{
    for (unsigned seed = 1; seed <= 8; ++seed) {
        MadeUpForm maker(seed);
        const std::string content = maker.getContent();
        LaidOutForm form(content, {}, {.root = "layout='tb'"});
        std::string change = "at first";
        // A failure ends the steps, and as it stays set for the test, later seeds run none either.
        for (int step = 0; step < 10 && !HasFailure(); ++step) {
            // This looks at what the step before has left, so the message still has that step's
            // script, or "at first".
            EXPECT_EQ(findLostAndDoubled(form), "") << "seed " << seed << ", " << change << "\n"
                                                    << content;
            change = changeSomething(maker, form);
            form.layout->runLayout(false);
            const std::string repaired = form.print();
            EXPECT_EQ(repaired, form.printAfresh()) << "seed " << seed << ", " << change << "\n"
                                                    << content;
        }
    }
}
