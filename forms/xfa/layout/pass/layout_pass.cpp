/*
 * Answers what a layout has to know about a form node before placing it: whether it takes part,
 * whether it may be divided between pages, and whether it is drawn from what the template has
 * cached. The answers come from the node's tag, properties and widget, together with the
 * compatibility flags of the application model. Nothing is remembered between calls, so they may
 * come in any order and follow the form as it changes. The functions at the end search whole
 * subtrees for breaks and keeps.
 */
#include "forms/xfa/layout/pass/layout_pass.h"

#include "forms/engine/base/unicode.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/box/render_cache.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/nodes/hidden_object_peer.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/properties/caption.h"

#include <algorithm>
#include <array>

XFALayoutPass::XFALayoutPass(XFAAppModelImpl* appModel)
    : appModel_(appModel)
{
}

XFALayoutPass::~XFALayoutPass() = default;

bool XFALayoutPass::isCompatibilityFlagSet(XFACompatibilityFlag flag) const
{
    // Without an application model, each flag counts as not set.
    return appModel_ && appModel_->isCompatibilityFlagSet(flag);
}

bool XFALayoutPass::hasLayoutOverride(XFACompatibilityFlags flag) const
{
    return appModel_ && appModel_->testCompatibilityFlags(flag);
}

// Tags that aren't listed give false, subform sets among them: whoever walks the children has to
// enter those, as findFirstLaidOutSubform does.
bool XFALayoutPass::takesPartInLayout(XFANodeImpl& node)
{
    switch (node.getTag()) {
    case XFATag::area:
        return true;
    case XFATag::subform:
    case XFATag::draw:
    case XFATag::exclGroup:
        return TakesUpXFARoom(node);
    case XFATag::field:
        break;
    default:
        return false;
    }
    XFANodeImpl* const widget = PeekXFAChoice(&node, XFATag::ui);
    if (widget && widget->getTag() == XFATag::exObject) {
        constexpr XFAVersion firstWithPlayers = 33;
        XFATemplateModelImpl* const design = GetXFATemplateModel(node.getAppModel());
        // The class id alone isn't enough: the template must be there and its original version at
        // least 33, so with 32 the object is left out.
        return widget->getText(XFATag::classId) == xfaSWFPlayerClassId && design
            && design->getOriginalVersion() >= firstWithPlayers;
    }
    // Which types there are, and which of them it draws itself, is the device's to say.
    if (widget && widget->getTag() == XFATag::barcode && !getLayoutEnv().barcodeResolver)
        return false;
    return TakesUpXFARoom(node);
}

bool XFALayoutPass::isSubformSet(XFANodeImpl& node)
{
    return node.getTag() == XFATag::subformSet;
}

// Not the opposite of takesPartInLayout: a visible barcode field without a resolver takes no part,
// yet isn't hidden.
bool XFALayoutPass::isHidden(XFANodeImpl& node)
{
    const bool canHide = node.getTag() == XFATag::field || node.getTag() == XFATag::draw
        || node.getTag() == XFATag::subform || node.getTag() == XFATag::exclGroup;
    return canHide && !TakesUpXFARoom(node);
}

// An area has no say in this through its keep; the others must also have no wish to stay intact.
bool XFALayoutPass::canSplit(XFANodeImpl& node)
{
    return isDivisible(node)
        && (node.getTag() == XFATag::area || XFAKeepImpl::getIntact(node) == XFAKeepWith::none);
}

bool XFALayoutPass::isDivisible(XFANodeImpl& node) const
{
    const XFATag tag = node.getTag();
    if (tag == XFATag::area)
        return true;
    if (tag != XFATag::subform && tag != XFATag::field && tag != XFATag::draw)
        return false;
    if (tag == XFATag::subform) {
        using enum XFALayoutStrategy;
        const auto layout = node.getEnum<XFALayoutStrategy>(XFATag::layout);
        return !isCompatibilityFlagSet(XFACompatibilityFlag::v29Layout)
            || (layout != tb && layout != lrTb && layout != rlTb);
    }
    // Without a ui element the value decides: an image stays whole, while text, or no value at
    // all, may be divided.
    if (!node.peekElement(XFATag::ui)) {
        const XFANodeImpl* const content = PeekXFAChoice(&node, XFATag::value);
        return !content || content->getTag() != XFATag::image;
    }
    constexpr std::array wholeWidgets{XFATag::button, XFATag::exObject, XFATag::checkButton,
        XFATag::choiceList, XFATag::barcode, XFATag::signature};
    const XFANodeImpl* const widget = PeekXFAChoice(&node, XFATag::ui);
    // Only the listed widgets keep a field or draw whole; with another one, such as a text edit,
    // it can be divided.
    return !widget || !std::ranges::count(wholeWidgets, widget->getTag());
}

namespace {

// The template brings a draw's text as its author's fonts had it. Where people edit the form, each
// letter must be in the font that it names.
bool canShow(const XFACachedTextRun& run, XFAFontService& fonts)
{
    if (!fonts.hasFlag(xqFontService::interactive))
        return true;
    const xqFontInfo request = run.getFontInfo();
    // The font is tested first, so glyphs are looked up only in one that exists. The text is
    // checked by code points, not bytes: "é" is two bytes in UTF-8 but one lookup.
    const xqFontInstance font = CreateXFACachedFont(&fonts, request, run.size, run.encoding);
    return font && !run.isGlyphs && !fonts.hasSubstitution(request.getStyleKey())
        && std::ranges::all_of(UTF8ToUCS4(run.text),
            [&](char32_t letter) { return font.getGlyphID(letter).has_value(); });
}

// One text run that can't be shown spoils the whole cache, wherever it stands among the records.
// Without bounds the cache is no use either, and without a font service the runs go unchecked.
bool hasUsableRenderCache(XFANodeImpl& draw, XFAFontService* fonts)
{
    bool hasBounds = false;
    for (const xqString& record : draw.listPIs(XFAInherit::yes)) {
        XFARenderCacheReader reader(record);
        // The kind has to be taken off first, because the reader goes on from there to the text
        // run.
        const std::string_view kind = reader.takeWord();
        hasBounds |= kind == "renderCache.bounds";
        if (kind == "renderCache.textRun" && fonts && !canShow(reader.takeTextRun(), *fonts))
            return false;
    }
    return hasBounds;
}

}

bool XFALayoutPass::useRenderProxy(XFANodeImpl& node)
{
    if (node.getTag() != XFATag::field && node.getTag() != XFATag::draw)
        return false;
    // A renderAs element is enough by itself. The cache is looked at for draws only, never for
    // fields.
    return node.peekElement(XFATag::renderAs)
        || (node.getTag() == XFATag::draw
            && hasUsableRenderCache(node, getLayoutEnv().getFontService()));
}

XFANodeImpl* XFALayoutPass::findFirstLaidOutSubform(XFANodeImpl& container)
{
    for (XFANodeImpl* child : container.children()) {
        if (!isSubformSet(*child)) {
            // The first child that takes part decides, even if it isn't a subform: after a hidden
            // subform, a draw and then a visible subform give null.
            if (takesPartInLayout(*child))
                return child->getTag() == XFATag::subform ? child : nullptr;
        } else if (XFANodeImpl* const inside = findFirstLaidOutSubform(*child)) {
            return inside;
        }
    }
    return nullptr;
}

// Counts a break on a subform or subform set at whatever depth. Presence isn't asked for, so one
// inside a hidden container counts as well.
bool ContainsXFABreak(XFANodeImpl& node)
{
    if ((node.getTag() == XFATag::subform || node.getTag() == XFATag::subformSet)
        && (node.peekElement(XFATag::break_) || node.peekElement(XFATag::breakBefore)
            || node.peekElement(XFATag::breakAfter)))
        return true;
    return node.isContainer() && std::ranges::any_of(node.children(), [](XFANodeImpl* child) {
        return ContainsXFABreak(*child);
    });
}

bool HasXFAKeep(XFANodeImpl& node)
{
    XFANodeImpl* const keep = node.isContainer() ? node.peekElement(XFATag::keep) : nullptr;
    return keep
        && std::ranges::any_of(
            std::array{XFATag::next, XFATag::previous, XFATag::intact}, [&](XFATag side) {
                // Only what is written in the form counts, not a default, and a side that says
                // "none" is no keep.
                return keep->isPropertySpecified(side)
                    && keep->getEnum<XFAKeepWith>(side) != XFAKeepWith::none;
            });
}

bool ContainsXFABreakOrKeep(XFANodeImpl& node)
{
    // A lambda can't call itself by name, so it is handed to itself as the first argument.
    const auto keeps = [](const auto& self, XFANodeImpl& inside) -> bool {
        return HasXFAKeep(inside)
            || (inside.isContainer()
                && std::ranges::any_of(
                    inside.children(), [&](XFANodeImpl* child) { return self(self, *child); }));
    };
    return ContainsXFABreak(node) || keeps(keeps, node);
}
