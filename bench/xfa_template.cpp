// A template of pages with 30 fields each. Loading may take three times as long as libxml2 needs
// for its tree, and ten times the pages, rows or items fifteen times as long.

#include "bench/rows.h"
#include "forms/xfa/template/properties/bindings.h"
#include "forms/xfa/template/testing.h"

using namespace XFATesting;

namespace {

// Joins the pieces made for "0" up to count - 1, so the number given to piece also serves to make
// names unique. A count of zero gives an empty text.
template <class Piece> std::string repeat(std::int64_t count, Piece piece)
{
    std::string all;
    for (std::int64_t i = 0; i < count; ++i)
        all += piece(std::to_string(i));
    return all;
}

Design::Packets formOf(const std::string& content)
{
    // The content always sits in one subform, the first node below the template's model.
    // AppendRowsAndAskTheirParent relies on that when it takes the model's first child.
    return {xdpWith(templateOf("<subform name='form' locale='en_US'>" + content + "</subform>"))};
}

Design::Packets pagesOf(benchmark::State& state)
{
    // The field's number sets its place and the blue of its edge, and page and number together
    // make the value: field 7 of page 2 lies at y 7cm and holds 2.7. With 100 pages that is 3,000
    // fields, with 1,000 pages 30,000. Each page begins with one breakBefore, which
    // LoadAndConvertBreaks needs as its work.
    return formOf("<pageSet><pageArea name='sheet'><contentArea/></pageArea></pageSet>"
        + repeat(state.range(0), [](const std::string& page) {
              return "<subform name='page" + page + "'><breakBefore target='sheet'/>"
                  + repeat(30,
                      [&](const std::string& field) {
                          return "\n<field name='amount" + field + "' x='2cm' y='" + field
                              + "cm' w='6cm' h='9mm'>\n  <ui><numericEdit/></ui>\n"
                                "  <border><edge><color value='0,0,"
                              + field
                              + "'/></edge></border>\n  <margin leftInset='1mm'/>\n"
                                "  <format><picture>num{z,zz9.99}</picture></format>\n"
                                "  <value><decimal>"
                              + page + "." + field + "</decimal></value>\n</field>";
                      })
                  + "</subform>\n";
          }));
}

void pageCounts(benchmark::internal::Benchmark* benchmark)
{
    // The fixed count of iterations keeps Google Benchmark from choosing one by itself, so both
    // sizes are loaded equally often.
    benchmark->Arg(100)->Arg(1'000)->Iterations(3)->Unit(benchmark::kMillisecond);
}

// Goes depth first through the children in their order and stops at a field, whose own children
// aren't visited. Work is passed by value at each level, so a callback that gathers state must
// capture it by reference.
template <class Work> void forEachField(XFANodeImpl& node, Work work)
{
    if (auto* field = castObject<XFAFieldImpl>(&node))
        return work(*field);
    for (XFANodeImpl* child : node.children())
        forEachField(*child, work);
}

// Builds a new Design each time, so no work finds what an earlier run has changed or cached in the
// model. The text that timeLoading passes is ignored, because the design takes the whole packets.
// Returning the design keeps it alive after the work and leaves its end to timeLoading.
template <class Work> void loadAnd(benchmark::State& state, const Design::Packets& form, Work work)
{
    timeLoading(state, form.xml, [&](const std::string&) {
        const Design design(form);
        work(design.model());
        return design;
    });
}

}

static void Load(benchmark::State& state)
{
    loadAnd(state, pagesOf(state), [](XFANodeImpl&) {});
}
BENCHMARK(Load)->Apply(pageCounts);

#ifdef HAS_LIBXML2
static void LoadLibxml2(benchmark::State& state)
{
    timeLibxml2(state, pagesOf(state).xml);
}
BENCHMARK(LoadLibxml2)->Apply(pageCounts);
#endif

static void LoadAndRead(benchmark::State& state)
{
    loadAnd(state, pagesOf(state), [](XFANodeImpl& model) {
        forEachField(model, [](XFAFieldImpl& field) {
            // The template spells out one edge, so sides 1 to 3 ask for edges that the field's
            // border doesn't have itself.
            for (std::size_t side = 0; side < 4; ++side)
                field.getElement(XFATag::border)->getElement(XFATag::edge, side);
            castObject<XFAMarginImpl>(field.getElement(XFATag::margin))->getInsets();
            benchmark::DoNotOptimize(field.getFormattedValue());
        });
    });
}
BENCHMARK(LoadAndRead)->Apply(pageCounts);

static void LoadAndConvertBreaks(benchmark::State& state)
{
    loadAnd(state, pagesOf(state),
        [](XFATemplateModelImpl& model) { model.convertLegacyReferences(25); });
}
BENCHMARK(LoadAndConvertBreaks)->Apply(pageCounts);

// As many rows as the list that they share has items.
static void ShowEachRowsChoice(benchmark::State& state)
{
    // With the prefix "shown" this gives the texts to display, and with an empty one the values to
    // save. Both lists have the same order: a row with value 7 matches the saved item "7" and
    // shows "shown7", at index 7.
    const auto items = [&](const std::string& prefix) {
        return repeat(state.range(0),
            [&](const std::string& i) { return "<text>" + prefix + i + "</text>"; });
    };
    // The list stands once, in the prototype, and each row refers to it by use='#p'. If each row
    // searched the list from its start, 1,000 rows would take about half a million comparisons.
    const auto form = formOf("<proto><field id='p'><ui><choiceList/></ui><items>" + items("shown")
        + "</items><items save='1'>" + items("") + "</items></field></proto>"
        + repeat(state.range(0), [](const std::string& i) {
              return "<field use='#p'><value><text>" + i + "</text></value></field>";
          }));
    loadAnd(state, form, [](XFANodeImpl& model) {
        forEachField(model, [](XFAFieldImpl& field) {
            benchmark::DoNotOptimize(field.getFormattedValue());
            benchmark::DoNotOptimize(field.getSelectedIndex());
        });
    });
}
BENCHMARK(ShowEachRowsChoice)->Apply(pageCounts);

// Each row asks its parent for what that hasn't got, between appends.
static void AppendRowsAndAskTheirParent(benchmark::State& state)
{
    // The connect must stay the last child of the row, since the loop below casts the last child
    // of each clone to a binding node.
    loadAnd(state,
        formOf("<subform><bind match='dataRef'/><connect connection='c' ref='a'/></subform>"),
        [&](XFANodeImpl& model) {
            XFANodeImpl& form = *model.getFirstChild();
            XFANodeImpl& first = *form.getFirstChild();
            for (std::int64_t i = 0; i < state.range(0); ++i) {
                const XFANode row = first.clone(&form, XFADepth::deep);
                castObject<XFABindingNodeImpl>(row->getLastChild())->updateResolvedReference();
                // A search for something missing can't stop early. If it passed all rows each
                // time, n appends would cost about n * n / 2 steps, which the larger sizes would
                // show.
                benchmark::DoNotOptimize(form.peekElement(XFATag::keep));
                benchmark::DoNotOptimize(form.getDynamicProperty("_form"_xa, XFABy::name, false));
            }
        });
}
BENCHMARK(AppendRowsAndAskTheirParent)->Apply(rowCounts);

static void ShowAFieldAfterEachNewItem(benchmark::State& state)
{
    loadAnd(state, formOf("<field/>"), [&](XFANodeImpl& model) {
        forEachField(model, [&](XFAFieldImpl& field) {
            // The list grows by one item before each reading. A field that went through all its
            // items again for each reading would make the time grow with the square of their
            // number.
            for (std::int64_t i = 0; i < state.range(0); ++i) {
                const xqString item(std::to_string(i));
                field.addItem(item, item);
                benchmark::DoNotOptimize(field.getFormattedValue());
            }
        });
    });
}
BENCHMARK(ShowAFieldAfterEachNewItem)->Apply(rowCounts);
