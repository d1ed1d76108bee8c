/*
 * Makes random templates and data, opens them as forms, and checks that each form has the same
 * outline once its saved data are opened with the same template. FormMaker draws the template, the
 * data and the later entries from one generator, in that order. A seed therefore repeats its case
 * only as long as the order of the draws stays the same.
 */
#include "forms/xfa/form/testing.h"
#include "pellumo/testing/plugin_test.h"

#include <random>
#include <set>

using namespace XFATesting;
using XFARandomForms = pellumo::PluginTest;

namespace {

// Few names, so that data of one name stand at many places, and no two tables of one name side by
// side: the first would take all rows.
class FormMaker {
public:
    FormMaker(unsigned seed, bool hasReferences)
        : hasReferences_(hasReferences)
        , random_(seed)
    {
    }

    std::size_t pick(std::size_t count) { return random_() % count; }

    std::string makeContent(int nodes, int depth = 0)
    {
        // Only the outermost call sets the number of nodes. Nested calls pass 0, which is ignored,
        // and use up what is left; as each makes at least one node, the number can fall below
        // zero.
        left_ = depth == 0 ? nodes : left_;
        std::string content;
        do
            content += makeNode(depth);
        while (left_ > 0 && (depth == 0 || pick(3) > 0));
        return content;
    }

    std::string makeData(int depth = 0)
    {
        std::string data;
        // Up to three elements at each level. One whose inner data came out empty becomes a value
        // from 0 to 89 instead of a group.
        for (std::size_t count = pick(4); count > 0; --count) {
            const std::string inner = depth < 3 && pick(2) ? makeData(depth + 1) : "";
            const std::string name = inner.empty() ? fieldName() : groupName();
            data += "<" + name + ">" + (inner.empty() ? std::to_string(pick(90)) : inner) + "</"
                + name + ">";
        }
        return data;
    }

private:
    std::string fieldName() { return std::string(1, "abc"[pick(3)]); }
    std::string groupName() { return std::string(1, "STR"[pick(3)]); }

    std::string makeNode(int depth)
    {
        --left_;
        // 0 to 2 are plain fields, 3 an unnamed subform, 4 to 6 named ones, 7 and 8 fields with a
        // reference. Beyond depth 3 only plain fields are made, which ends the recursion.
        const std::size_t kind = depth > 3 ? 0 : pick(hasReferences_ ? 9 : 7);
        if (kind < 3)
            return fieldOf(fieldName());
        if (kind > 6)
            return fieldOf(fieldName(), boundTo((pick(2) ? "$record." : "$.") + fieldName()));
        // Adds no level to names_, so that its subforms can't repeat a name used beside it.
        if (kind == 3)
            return "<subform>" + makeContent(0, depth + 1) + "</subform>";
        const std::string name = groupName();
        if (!names_.back().insert(name).second)
            return fieldOf(fieldName());
        names_.emplace_back();
        const std::string occur = kind == 4 ? "" : pick(3) ? "min='0' max='-1'" : "max='-1'";
        const std::string content = "<occur " + occur + "/>" + makeContent(0, depth + 1);
        names_.pop_back();
        return subformOf(name, content);
    }

    const bool hasReferences_;
    std::mt19937 random_;
    int left_ = 0;
    std::vector<std::set<std::string>> names_{1}; // of the subforms at each level
};

std::vector<XFANode> nodesOf(XFANodeImpl& parent, XFATag tag)
{
    std::vector<XFANode> found;
    for (XFANodeImpl* child : parent.children()) {
        if (child->getTag() == tag)
            found.emplace_back(child);
        if (child->isContainer())
            std::ranges::copy(nodesOf(*child, tag), std::back_inserter(found));
    }
    return found;
}

void fillIn(const Form& form, FormMaker& maker)
{
    XFANodeImpl& root = *form.model().getFormRoot();
    if (const auto tables = nodesOf(root, XFATag::instanceManager); !tables.empty()) {
        // Only a table without a maximum gets another row, added at its end.
        auto& rows = static_cast<XFAFormInstanceManagerImpl&>(*tables[maker.pick(tables.size())]);
        if (rows.getMax() < 0)
            rows.insertInstance(static_cast<std::int32_t>(rows.getCount()), true);
    }
    // About three fields in four get a value from 100 to 999, which can't be mistaken for one of
    // makeData.
    for (const XFANode& field : nodesOf(root, XFATag::field))
        if (maker.pick(4) > 0)
            SetXFARawValue(*field, xqString(std::to_string(100 + maker.pick(900))));
    form.settle();
}

}

TEST_F(XFARandomForms, HaveEachValueAtItsPlaceWhenTheyAreOpenedAgain)
{
    // Odd seeds have references, and the templates grow from 2 nodes at seed 0 to 6 at seed 399.
    for (unsigned seed = 0; seed < 400; ++seed) {
        FormMaker maker(seed, seed % 2);
        const std::string content = maker.makeContent(2 + static_cast<int>(seed / 80));
        const std::string data = "<z/>" + maker.makeData();
        const Form form(content, data);
        // The first round saves the form as it was opened. The later ones add entries on top of
        // those before.
        for (int round = 0; round < 3; ++round) {
            if (round > 0)
                fillIn(form, maker);
            const std::string saved = savedXML(*form.model().getDataModel());
            Form again(Form::packetsOf(content, "", {.packets = saved}));
            again.open();
            ASSERT_EQ(again.outline(), form.outline()) << "seed " << seed << "\n"
                                                       << content << "\n"
                                                       << data << "\n"
                                                       << saved;
        }
    }
}
