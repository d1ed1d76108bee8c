/*
 * Tells scripts on which pages the objects of a form are, how large they are and what a page
 * holds. A question about a node goes through findSpan, which turns the node's pieces into a range
 * of page indices; the page counts then turn indices into numbers or sheets. setReady opens the
 * object for questions and makes it listen to the form, whose changes start a new layout;
 * forgetLayout closes it when the layout ends. The text function at the end borrows the layout's
 * environment through the same object.
 */
#include "forms/xfa/layout/script/layout_pseudo_model.h"

#include "forms/engine/text/model/range.h"
#include "forms/xfa/dom/kinds/rich_text_node.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/layout/box/rich_texts.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/above/shown_texts.h"
#include "forms/xfa/template/content/ex_data.h"

#include <algorithm>

namespace {

// The kinds of node that scripts may ask about. findSpan and getPageContent raise unknownLayout
// for others, such as "text".
constexpr std::array pageClasses{XFATag::draw, XFATag::field, XFATag::subform, XFATag::area,
    XFATag::pageArea, XFATag::contentArea};

// While the layout isn't ready, every number is -1.
class LayoutObject final : public XFALayoutPseudoModelImpl {
public:
    // isKindOf goes by this number, so it has to differ from those of other classes.
    static constexpr xqClassId classId = 31495;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFALayoutPseudoModelImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit LayoutObject(XFAFormLayout& layout)
        : XFALayoutPseudoModelImpl("layoutPseudoModel"_xa)
        , layout_(&layout)
    {
    }

    void setReady(bool isReady) override
    {
        // Set before the peers are told, so that a peer that asks during the notice gets answers
        // for the new state.
        isReady_ = isReady;
        // The form model is asked for each time the layout gets ready, and listensTo keeps the
        // object from being added to the same form twice. Being a peer is what brings the form's
        // events to peerNotify.
        if (XFAFormModelImpl* const form = isReady && layout_ ? layout_->getFormModel() : nullptr;
            form && !listensTo(*form))
            form->addPeer(this);
        notifyPeers(0, xqString::getEmpty(), nullptr);
    }
    void forgetLayout() override
    {
        // Both fields have to change together: the questions test only isReady_ before they use
        // layout_. Peers aren't told here, unlike in setReady.
        layout_ = nullptr;
        isReady_ = false;
    }
    // The form was merged anew.
    void peerNotify(
        xqPeerImpl& source, std::uint32_t event, const xqString& argument, xqObjImpl*) override
    {
        // A form that is merely dirtied starts no layout. Notices that arrive while relayout is
        // running end in its guard.
        if (event == 0 && argument != "Dirtied"_xq && source.isKindOf(XFAFormModelImpl::classId))
            relayout();
    }

    XFAFormLayout* getLayout() const { return layout_; } // null once that has ended
    bool isReady() const { return isReady_; }
    std::int64_t getPage(XFANodeImpl& node, std::optional<bool> inBatch);
    std::int64_t getAbsPage(XFANodeImpl& node, std::optional<bool> inBatch);
    std::int64_t getAbsPageInBatch(XFANodeImpl& node) { return getAbsPage(node, true); }
    std::int64_t getPageSpan(XFANodeImpl& node);
    std::int64_t getAbsPageSpan(XFANodeImpl& node);
    std::int64_t getPageCount(std::optional<bool> inBatch);
    std::int64_t getAbsPageCount(std::optional<bool> inBatch);
    std::int64_t getAbsPageCountInBatch() { return getAbsPageCount(true); }
    std::int64_t getSheet(XFANodeImpl& node) { return findSheet(node, false); }
    std::int64_t getSheetInBatch(XFANodeImpl& node) { return findSheet(node, true); }
    std::int64_t getSheetCount() { return isReady_ ? counts(false).sheets : -1; }
    std::int64_t getSheetCountInBatch() { return isReady_ ? counts(true).sheets : -1; }
    XFATreeList getPageContent(
        std::int32_t index, std::optional<xqAtom> className, std::optional<bool> ofPageArea);
    void relayout();
    void relayoutPageArea(std::int32_t index);

    enum class Side { height, width, x, y };
    template <Side side>
    double measure(
        XFANodeImpl& node, std::optional<xqString> unit, std::optional<std::int32_t> piece);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    struct Span { // of pages
        XFALayoutNode firstPiece; // null on no page
        // Indices from 0, both inclusive, and of no meaning while firstPiece is null.
        std::size_t first = 0, last = 0;
    };
    Span findSpan(XFANodeImpl& node);
    std::int64_t findSheet(XFANodeImpl& node, bool inBatch);
    // Who asks across batches is answered for the whole form: nothing of it may change any more.
    XFAPageCounts::Counts counts(bool inBatch, bool marks = true)
    {
        // The layout is told before the counts are read. getPageCount passes false for marks and
        // so reads the number across batches without this notice.
        if (inBatch && marks)
            layout_->markCountsRead();
        return inBatch ? layout_->getPageCounts().getAll() : layout_->getPageCounts().getCurrent();
    }

    XFAFormLayout* layout_; // null once it has ended
    bool isReady_ = false;
    // Set while relayout runs, so that events caused by the new layout don't start another one
    // inside it.
    bool isRelayouting_ = false;
};

// Needs a ready layout, since layout_ is used unchecked. A node split over pages has a chain of
// pieces, of which the first and the last give the range: one with pieces on the first three pages
// gets 0 and 2.
auto LayoutObject::findSpan(XFANodeImpl& node) -> Span
{
    if (!std::ranges::count(pageClasses, node.getTag()))
        ThrowXFAError(XFAError::unknownLayout, {node.getClassName().view()});
    Span span{.firstPiece = layout_->getFirstLayoutNode(node)};
    if (span.firstPiece) {
        span.first = layout_->getPageIndex(*span.firstPiece).value_or(0);
        // A last piece without a page index falls back to the first page, so the range is never
        // left at last = 0 below first.
        span.last = layout_->getPageIndex(*span.firstPiece->getLastPiece()).value_or(span.first);
    }
    return span;
}

// The printed number, not the index. Zero means either that the node is on no page or that its
// page has no number; -1 means not ready.
std::int64_t LayoutObject::getPage(XFANodeImpl& node, std::optional<bool> inBatch)
{
    if (!isReady_)
        return -1;
    const Span span = findSpan(node);
    return span.firstPiece
        ? layout_->getPageCounts().getPageNumber(span.first, inBatch.value_or(false))
        : 0;
}

std::int64_t LayoutObject::getAbsPage(XFANodeImpl& node, std::optional<bool> inBatch)
{
    // An empty span stands for "not ready" as well, so both cases end in the same -1, where
    // getPage tells them apart.
    const Span span = isReady_ ? findSpan(node) : Span();
    if (!span.firstPiece)
        return -1;
    // What the batch has beyond the current count comes before this form. With 10 pages in all and
    // 3 in the current count, the page with index 1 gets 7 + 1 = 8.
    const std::size_t earlier
        = inBatch.value_or(false) ? counts(true).pages - counts(false).pages : 0;
    return earlier + span.first;
}

// Counts by printed numbers. For pages numbered 0, 5 and 6, where 0 means none, the first loop
// moves on to 5 and the result is 6 - 5 + 1 = 2.
std::int64_t LayoutObject::getPageSpan(XFANodeImpl& node)
{
    if (!isReady_)
        return -1;
    Span span = findSpan(node);
    if (!span.firstPiece)
        return 0;
    const auto numberOf
        = [&](std::size_t page) { return layout_->getPageCounts().getPageNumber(page, false); };
    // Each loop stops when one page is left, so the range can't become empty. If that page has no
    // number either, the last line answers 0.
    while (span.first < span.last && numberOf(span.first) == 0)
        ++span.first;
    while (span.first < span.last && numberOf(span.last) == 0)
        --span.last;
    return numberOf(span.first) == 0 ? 0 : numberOf(span.last) - numberOf(span.first) + 1;
}

std::int64_t LayoutObject::getAbsPageSpan(XFANodeImpl& node)
{
    if (!isReady_)
        return -1;
    const Span span = findSpan(node);
    // Counts pages without a number too. Both ends are inclusive, hence the 1: indices 0 to 2 make
    // 3 pages.
    return span.firstPiece ? span.last - span.first + 1 : 0;
}

// The last printed number, not how many pages there are: three pages numbered none, 5 and 6 give
// 6, while getAbsPageCount gives 3.
std::int64_t LayoutObject::getPageCount(std::optional<bool> inBatch)
{
    return isReady_ ? counts(inBatch.value_or(false), false).lastNumber : -1;
}

std::int64_t LayoutObject::getAbsPageCount(std::optional<bool> inBatch)
{
    return isReady_ ? counts(inBatch.value_or(false)).pages : -1;
}

std::int64_t LayoutObject::findSheet(XFANodeImpl& node, bool inBatch)
{
    const Span span = isReady_ ? findSpan(node) : Span();
    if (!span.firstPiece)
        return -1;
    const std::size_t earlier = inBatch ? counts(true).sheets - counts(false).sheets : 0;
    // getSheetsUpTo includes the sheet of the page itself, and scripts count sheets from 0, hence
    // the 1 taken off.
    return static_cast<std::int64_t>(earlier + layout_->getPageCounts().getSheetsUpTo(span.first))
        - 1;
}

// Lists the form nodes of one page, each parent before its children. Without a class name, or with
// an empty one, it takes all kinds in pageClasses. An index that is negative or past the end gives
// an empty list, but a class outside pageClasses raises an error whatever the index.
XFATreeList LayoutObject::getPageContent(
    std::int32_t index, std::optional<xqAtom> className, std::optional<bool> ofPageArea)
{
    auto content = makeRef<XFATreeListImpl>();
    if (!isReady_)
        return content;
    const xqAtom wanted = className && !className->view().empty() ? *className : xqAtom();
    const auto isWanted = [&](XFANodeImpl& node) {
        return wanted ? node.getClassName() == wanted
                      : std::ranges::count(pageClasses, node.getTag()) > 0;
    };
    if (wanted && std::ranges::none_of(pageClasses, [&](XFATag tag) {
            return GetXFATagAtom(tag) == wanted;
        }))
        ThrowXFAError(XFAError::unknownLayout, {wanted.view()});
    // The sign is tested before the cast, which would turn -1 into a huge index.
    const XFALayoutNode page
        = index < 0 ? nullptr : layout_->getPage(static_cast<std::size_t>(index));
    if (!page)
        return content;
    const auto append = [&](XFALayoutNodeImpl& node) {
        if (isWanted(*node.getFormNode()))
            content->append(node.getFormNode().get());
    };
    // A lambda can't name itself, so it gets itself as its first argument.
    const auto walk = [&](const auto& self, XFALayoutNodeImpl& node) -> void {
        append(node);
        for (XFALayoutNodeImpl* child : node.children())
            self(self, *child);
    };
    // The page is added without its children. The loop then picks those that belong to the page
    // area or those that don't, as ofPageArea asks, and walks only these.
    append(*page);
    for (XFALayoutNodeImpl* child : page->children())
        if (child->isPageAreaContent() == ofPageArea.value_or(false))
            walk(walk, *child);
    return content;
}

template <LayoutObject::Side side>
double LayoutObject::measure(
    XFANodeImpl& node, std::optional<xqString> unit, std::optional<std::int32_t> piece)
{
    if (!isReady_)
        return -1;
    const XFALayoutNode first = findSpan(node).firstPiece;
    XFALayoutNodeImpl* found = first.get();
    // Piece 0 is the first, and a negative number acts like 0. Going past the last piece leaves
    // null, which is answered with 0.
    for (std::int32_t i = piece.value_or(0); found && i > 0; --i)
        found = found->getNextPiece();
    if (!found)
        return 0;
    const xqMeasurement length = side == Side::height ? found->getHeight()
        : side == Side::width                         ? found->getWidth()
        : side == Side::x                             ? found->getX()
                                                      : found->getY();
    // A unit that isn't given, or isn't known, counts as points: a width of 72 points is 1 in
    // inches and 72 without a unit.
    return length.toUnits(
        GetUnitCodeFromName(unit.value_or(xqString::getEmpty()), MeasureUnit::point));
}

void LayoutObject::relayout()
{
    if (isRelayouting_ || !isReady_)
        return;
    // Keeps the object alive should the layout drop its last other reference. It has to be
    // declared before the flag's guard: locals are destroyed in reverse order, so the flag is put
    // back while the object still exists.
    const XFAObject held(this);
    const Scoped running(isRelayouting_, true);
    layout_->requestRelayout(false);
    layout_->runLayout(true);
}

void LayoutObject::relayoutPageArea(std::int32_t index)
{
    if (isReady_ && index >= 0)
        layout_->relayoutPageAreaContent(static_cast<std::size_t>(index));
}

// Built on the first call and shared from then on. The strings are the names that scripts use, so
// changing one breaks forms that call it. Parameters declared as std::optional may be left out by
// a script.
const XFAScriptClass& LayoutObject::scriptClass()
{
    using namespace XFAScript;
    constexpr XFASince early{21, 9}, late{25, 9};
    static const XFAScriptClass layoutClass{"layoutPseudoModel", &XFAObjectImpl::scriptClass(),
        {property<&LayoutObject::isReady>("ready", early)},
        {
            method<&LayoutObject::getPage>("page", early),
            method<&LayoutObject::getPageSpan>("pageSpan", early),
            method<&LayoutObject::getPageCount>("pageCount", early),
            method<&LayoutObject::getAbsPage>("absPage", early),
            method<&LayoutObject::getAbsPageSpan>("absPageSpan", early),
            method<&LayoutObject::getAbsPageCount>("absPageCount", early),
            method<&LayoutObject::getPageContent>("pageContent", early),
            method<&LayoutObject::getSheet>("sheet", late),
            method<&LayoutObject::getSheetCount>("sheetCount", late),
            method<&LayoutObject::getAbsPageInBatch>("absPageInBatch", late),
            method<&LayoutObject::getAbsPageCountInBatch>("absPageCountInBatch", late),
            method<&LayoutObject::getSheetInBatch>("sheetInBatch", late),
            method<&LayoutObject::getSheetCountInBatch>("sheetCountInBatch", late),
            method<&LayoutObject::relayout>("relayout", early),
            method<&LayoutObject::relayoutPageArea>("relayoutPageArea", early),
            method<&LayoutObject::measure<Side::height>>("h", early),
            method<&LayoutObject::measure<Side::width>>("w", early),
            method<&LayoutObject::measure<Side::x>>("x", early),
            method<&LayoutObject::measure<Side::y>>("y", early),
        }};
    return layoutClass;
}

}

// The caller gets a counted reference to the object, which itself holds only a plain pointer to
// the layout. The layout therefore has to call forgetLayout before it goes.
xqRef<XFALayoutPseudoModelImpl> CreateXFALayoutPseudoModel(XFAFormLayout& layout)
{
    return new LayoutObject(layout);
}

// Plain content, and rich text without embeds, gives its value directly. Only embeds need the
// layout's environment to be read.
xqString GetShownXFAText(XFANodeImpl& owner, XFAExDataImpl& exData)
{
    const auto* const rich = castObject<XFARichTextNodeImpl>(exData.peekOneOfChild());
    XFAAppModelImpl* const app = rich && rich->hasEmbeds() ? owner.getAppModel() : nullptr;
    const auto* const object
        = app ? castObject<LayoutObject>(app->getPseudoModel(InternAtom("$layout"))) : nullptr;
    // Asks for the layout rather than isReady, because the environment is enough and no page has
    // to exist yet.
    if (!object || !object->getLayout())
        return exData.getValueText();
    xqTextStream stream;
    ReadXFARichText(owner, exData, object->getLayout()->getLayoutEnv(), stream);
    // Paragraphs end up separated by line breaks. The trimming comes last, so it sees these and
    // not the paragraph separators.
    return xqTextRange(&stream).getText(true).replaceAll("\u2029", "\n").trimBlank();
}
