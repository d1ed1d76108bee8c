/*
 * Gives the host's text finder the text that the form shows on a page. A visitor walks the page's
 * layout nodes and lets their boxes draw into a handler that collects text instead of painting.
 * Before each drawing the visitor must call enterBox, because the handler works out turned
 * positions from the corner and angle left there. Glyph text comes in steps: the source line and
 * its clusters are stored first, and the next drawChars uses them to get back from glyphs to
 * characters. Each run ends in report, which turns it into UTF-16 and page coordinates for the
 * callback.
 */
#include "forms/document/xfa_form/display/page_text.h"

#include "forms/document/xfa_form/display/page_space.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_output/base/content/automatic_fonts.h"
#include "forms/document/xfa_output/base/content/ready_pieces.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/document/xfa_output/toq/fields/shown_list.h"
#include "forms/engine/base/unicode.h"
#include "forms/engine/graphics/clusters.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/environment/layout_handler.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr std::size_t longestRun = 9999; // code units that the host takes

double toPoints(const xqMeasurement& length)
{
    return length.toUnits(MeasureUnit::point);
}

Fixed toFixed(double points)
{
    return PeluSupport.floatToFixed(static_cast<float>(points));
}

void appendUTF16(std::u16string& text, char32_t character)
{
    // Characters above 0xFFFF become a surrogate pair: 0x1F600 gives 0xD83D and 0xDE00. The low
    // ten bits need no subtraction, as 0x10000 has none of them.
    if (character > 0xFFFF) {
        text += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
        character = 0xDC00 + (character & 0x3FF);
    }
    text += static_cast<char16_t>(character);
}

// A run as it is written, with the place of each character from its start.
struct Run {
    std::u32string text;
    std::vector<double> offsets, advances;
    double width = 0;

    void add(char32_t character, double offset, double advance)
    {
        text += character;
        offsets.push_back(offset);
        advances.push_back(advance);
        // The width is the farthest end and not a sum, because offsets needn't rise from one
        // character to the next in right-to-left text.
        width = std::max(width, offset + advance);
    }
};

// Hears what a laid-out text would draw.
class PageTextHandler final : public XFALayoutHandler {
public:
    PageTextHandler(double pageHeight, TextFinder finder, PageTextCallback callback)
        : XFALayoutHandler(nullptr)
        , pageHeight_(pageHeight)
        , finder_(finder)
        , callback_(callback)
    {
    }

    // What comes next stands in a rectangle with this corner, turned as its box says.
    void enterBox(
        const XFABoxModel& box, const xqMeasurePoint& corner, const xqMeasurePoint& turnedOrigin)
    {
        angle_ = xqAngle(box->getRotation());
        corner_ = corner;
        // Where the corner itself lands once the box is turned: a corner at (100, 50) with a
        // turned origin of (0, 20) lands at (100, 30).
        turnedCorner_ = corner - turnedOrigin;
    }

    void drawText(const xqMeasurePoint& position, const xqString& text, const xqFontInstance& font,
        const XFAFontAppearance&) override
    {
        Run run;
        // Each character starts where the one before ended, so widths 5 and 3 give offsets 0 and
        // 5. A negative width counts as 0 and can't pull the next one back.
        for (const char32_t character : UTF8ToUCS4(text.view()))
            run.add(character, run.width, std::max(font.getCharWidth(character), 0.0));
        report(position, run, font, false);
    }
    void drawChars(const xqMeasurePoint& position, std::span<const std::uint32_t> glyphs,
        const xqFontInstance& font, const XFAFontAppearance&) override
    {
        // Holds one entry more than there are glyphs: widths 5 and 3 give 0, 5 and 8. The end of a
        // cluster can therefore be read even after the last glyph.
        std::vector<double> starts{0};
        for (const std::uint32_t glyph : glyphs)
            starts.push_back(starts.back() + double{font.getGlyphWidth(glyph)});
        Run run;
        // Text goes out in the order of the source line, whatever order the glyphs have on the
        // line.
        clusters_.sortBy(xqGfxClusterList::Order::byChars);
        for (const xqGfxCluster& cluster : clusters_) {
            // Clusters that have no glyphs, or reach beyond those drawn here, would index past
            // starts.
            if (cluster.glyphs.isEmpty() || cluster.glyphs.last() >= glyphs.size())
                continue;
            const double start = starts[cluster.glyphs.first()];
            const double end = starts[cluster.glyphs.last() + 1];
            // A ligature counts as its first character, and the others stand at its end.
            bool isFirst = true;
            // For two characters on one glyph that is 5 wide and starts at 10, the first gets
            // offset 10 and advance 5, the second offset 15 and advance 0. Control characters are
            // left out.
            cluster.chars.forEach([&](std::size_t index) {
                if (index < line_.size() && line_[index] >= U' ')
                    run.add(line_[index], isFirst ? start : end, isFirst ? end - start : 0);
                isFirst = false;
            });
        }
        // Clusters and direction serve one drawing only; left standing, they would be applied to
        // the next one too.
        clusters_.clear();
        report(position, run, font, std::exchange(isRightToLeft_, false));
    }
    // Copied, because the view needn't outlast this call and drawChars comes later.
    void setSourceText(std::u32string_view line) override { line_ = line; }
    void drawGlyphRuns(const xqGfxClusterList& clusters, bool isRightToLeft) override
    {
        clusters_ = clusters;
        isRightToLeft_ = isRightToLeft;
    }
    void drawRectangle(const xqMeasureRect&, XFANodeImpl&) override { }
    void drawLine(const xqMeasurePoint&, const xqMeasurePoint&, XFANodeImpl&) override { }
    void setClipRect(const xqMeasureRect&) override { }

private:
    void report(const xqMeasurePoint& position, const Run& run, const xqFontInstance& font,
        bool isRightToLeft)
    {
        std::u16string text;
        std::vector<Fixed> offsets, advances;
        for (std::size_t i = 0; i < run.text.size(); ++i) {
            appendUTF16(text, run.text[i]);
            // Both arrays need one entry for each UTF-16 unit. A surrogate pair at offset 30 with
            // advance 12 gets offsets 30 and 30, but advances 12 and 0, so its width counts once.
            offsets.resize(text.size(), toFixed(run.offsets[i]));
            advances.push_back(toFixed(run.advances[i]));
            advances.resize(text.size());
        }
        // A run over the limit is left out whole, not cut.
        if (text.empty() || text.size() > longestRun)
            return;
        constexpr std::int32_t rightToLeft = 2;
        const Fixed height = toFixed(toPoints(font.getAscent() + font.getDescent()));
        // In a turned box the distance from the corner is turned and set on the turned corner;
        // without a turn the position already holds.
        const xqMeasurePoint start = angle_.getDegrees() == 0
            ? position
            : turnedCorner_ + RotatePoint(position - corner_, {}, angle_);
        const double radians = angle_.getDegrees() * std::numbers::pi / 180;
        const Fixed cosine = toFixed(std::cos(radians)), sine = toFixed(std::sin(radians));
        // Layout heights run down from the top and page heights run up, hence the subtraction: 72
        // below a top of 792 becomes 720. The record points into local arrays, so it is good only
        // until the callback returns.
        const PageTextRun record{.length = static_cast<std::int32_t>(text.size()),
            .text = text.data(),
            .tag = CoreTool.getTextFinderTag(finder_),
            .flags = isRightToLeft ? rightToLeft : 0,
            .matrix = {cosine, sine, -sine, cosine, toFixed(toPoints(start.x)),
                toFixed(pageHeight_ - toPoints(start.y))},
            .height = height,
            .width = toFixed(run.width),
            .offsets = offsets.data(),
            .advances = advances.data(),
            .lineHeight = height,
            .object = Cos.getNullObject()};
        callback_(finder_, &record, 0);
    }

    double pageHeight_;
    TextFinder finder_;
    PageTextCallback callback_;
    std::u32string line_;
    xqGfxClusterList clusters_;
    xqAngle angle_;
    xqMeasurePoint corner_, turnedCorner_;
    bool isRightToLeft_ = false;
};

class XFAPageTextVisitor {
public:
    XFAPageTextVisitor(const piDocumentContext& form, XFALayoutPass& layout, TextFinder finder)
        : layout_(layout)
        , isInteractive_(form.isInteractiveForm())
    {
        // A finder without options leaves nothing out.
        const TextFinderOptions* options = CoreTool.getTextFinderOptions(finder);
        leavesOutFields_ = options && options->leavesOutFields;
    }

    void visitPage(std::size_t index, PageTextHandler& handler)
    {
        if (const XFALayoutNode page = layout_.getPage(index))
            visitLayoutNode(*page, handler);
    }

private:
    void visitLayoutNode(XFALayoutNodeImpl& node, PageTextHandler& handler)
    {
        XFANodeImpl& formNode = *node.getFormNode();
        // Only a presence that is set on the node itself hides it, and its children are skipped
        // with it.
        if (formNode.isValidAttribute(XFATag::presence)
            && formNode.isPropertySpecified(XFATag::presence)
            && formNode.getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
            return;
        // Comes before the box and the children are read, so that both belong to the resolved
        // node.
        if (auto* const own = castObject<XFALiveLayoutNodeImpl>(&node))
            own->resolveLayoutProxy();
        if (const XFABoxModel& box = node.getBoxModel()) {
            const xqMeasurePoint origin = node.getAbsolutePosition();
            if (box->hasCaption() && shouldReportCaption(formNode)) {
                // Fitted before the extent is read, so the corner and the drawing go by the same
                // state.
                FitXFAButtonCaption(node);
                const xqMeasurePoint corner = origin + node.getCaptionExtent().getTopLeft();
                handler.enterBox(box, corner, box->getCaptionOrigin());
                box->drawCaption({.handler = handler, .origin = corner});
            }
            if (box->hasRenderedContent())
                reportReadyTexts(node, handler);
            // The shown items of a list box are laid out separately and drawn in place of its own
            // content, but at the corner and angle of the list box itself.
            const XFALayoutNode items = IsXFAListBox(PeekXFAWidget(formNode))
                ? LayOutShownList(node, layout_).items
                : nullptr;
            if ((items || box->hasTextContent()) && shouldReportContent(formNode)) {
                FitXFAValueFont(node);
                const xqMeasurePoint corner = origin + node.getContentExtent().getTopLeft();
                handler.enterBox(box, corner, box->getContentOrigin());
                (items ? items->getBoxModel() : box)
                    ->drawContent({.handler = handler, .origin = corner});
            }
        }
        // Children are visited even when the node has no box or its own text was left out.
        for (XFALayoutNodeImpl* child : node.children())
            visitLayoutNode(*child, handler);
    }

    // Texts that come with the template stand where their author's program had put them.
    void reportReadyTexts(XFALayoutNodeImpl& node, PageTextHandler& handler)
    {
        XFANodeImpl& formNode = *node.getFormNode();
        XFAFontService* const fonts = layout_.getLayoutEnv().getFontService();
        const auto report = [&](const std::vector<XFAReadyPiece>& pieces) {
            for (const XFAReadyPiece& piece : pieces) {
                const xqMeasurePoint place = node.getAbsolutePosition() + piece.from;
                // With no turned origin, and the text drawn right at the corner, a piece turns
                // about its own start and stays in its place.
                handler.enterBox(node.getBoxModel(), place, {});
                if (piece.font && !piece.text.isEmpty())
                    handler.drawText(place, piece.text, piece.font, piece.look);
            }
        };
        // Without renderAs the cached pieces aren't split into caption and content, so the two
        // rules below don't apply to them.
        if (!formNode.peekElement(XFATag::renderAs)) {
            report(ListXFACachedPieces(formNode, fonts));
            return;
        }
        if (shouldReportCaption(formNode))
            report(ListXFAReadyPieces(node, SVGGroup::caption, fonts));
        if (shouldReportContent(formNode))
            report(ListXFAReadyPieces(node, SVGGroup::content, fonts));
    }

    bool shouldReportCaption(XFANodeImpl& formNode) const
    {
        // Only button captions are left out, and only when the finder leaves out fields and the
        // form is interactive; captions of other fields are still reported.
        return !leavesOutFields_ || !isInteractive_
            || GetXFATag(PeekXFAWidget(formNode)) != XFATag::button;
    }
    bool shouldReportContent(XFANodeImpl& formNode) const
    {
        if (!leavesOutFields_ || !isInteractive_ || !formNode.isKindOf(classField))
            return true;
        // A field's content still counts as page text when its access is set to nonInteractive.
        return formNode.isPropertySpecified(XFATag::access)
            && formNode.getEnum<XFAAccess>(XFATag::access) == XFAAccess::nonInteractive;
    }

    XFALayoutPass& layout_;
    bool isInteractive_;
    bool leavesOutFields_;
};

}

// True means that the page belongs to a displayed form, not that text was found: it is also the
// answer without a callback or after an error.
bool ProvideXFAPageText(PDPage page, TextFinder finder, PageTextCallback callback)
{
    const xqRef form{FindDocumentContext(PDModel.getPageDoc(page))};
    XFAFormLayout* layout = form ? form->rendering().getLayout() : nullptr;
    // Signed, because pages may stand before the form: with 2 of them, page 4 gives index 2 and
    // page 1 gives -1, which is refused below.
    const std::int32_t place
        = PDModel.getPageNumber(page) - CountPagesBeforeForm(PDModel.getPageDoc(page));
    const auto index = static_cast<std::size_t>(place);
    if (!layout || !form->rendering().isDisplayEnabled() || place < 0
        || index >= layout->getPageCount())
        return false;
    if (callback)
        ReportingEngineErrors([&] {
            PageTextHandler handler(XFAPageSpace(page).top, finder, callback);
            XFAPageTextVisitor(*form, *layout, finder).visitPage(index, handler);
        });
    return true;
}
