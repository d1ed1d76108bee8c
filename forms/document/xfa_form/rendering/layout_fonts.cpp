/*
 * Finds the fonts of a laid-out form by letting its boxes draw into a handler that paints nothing
 * and only notes the font of each text call. walkPage takes the children of a page, walk goes down
 * through each of them, and FontListener hands a font to the visitor when its font item is new to
 * the set. The caller owns that set: EnumerateLayoutFonts uses it for one page, EmbedLayoutFonts
 * shares one over the whole layout.
 */
#include "forms/document/xfa_form/rendering/layout_fonts.h"

#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/environment/layout_handler.h"
#include "forms/xfa/layout/layout.h"

#include <unordered_set>

namespace {

// Draws nothing.
class FontListener final : public XFALayoutHandler {
public:
    // Visitor and set are held by reference, so both must outlive the listener.
    FontListener(const XFAFontVisitor& visit, std::unordered_set<const xqFontItem*>& known)
        : XFALayoutHandler(nullptr)
        , visit_(visit)
        , known_(known)
    {
    }

    // Takes the visitor's last answer. Once false it stays false, because hear() then asks no
    // more.
    bool goesOn = true;

    void drawText(const xqMeasurePoint&, const xqString&, const xqFontInstance& font,
        const XFAFontAppearance&) override
    {
        hear(font);
    }
    void drawChars(const xqMeasurePoint&, std::span<const std::uint32_t>,
        const xqFontInstance& font, const XFAFontAppearance&) override
    {
        hear(font);
    }
    void drawRectangle(const xqMeasureRect&, XFANodeImpl&) override { }
    void drawLine(const xqMeasurePoint&, const xqMeasurePoint&, XFANodeImpl&) override { }
    void setClipRect(const xqMeasureRect&) override { }

private:
    void hear(const xqFontInstance& font)
    {
        // The font item counts, not the instance: two instances that share an item are reported
        // once.
        if (goesOn && font && font.getFontInfo() && known_.insert(font.getFontInfo()).second)
            goesOn = visit_(font);
    }

    const XFAFontVisitor& visit_;
    std::unordered_set<const xqFontItem*>& known_;
};

// False means that the visitor wants no more, and ends the loops of all callers up to walkPage.
bool walk(XFALayoutNodeImpl& node, FontListener& listener)
{
    XFANodeImpl& form = *node.getFormNode();
    // Whatever isn't visible is left out with its whole subtree, yet the answer is true, so that
    // its siblings are still walked.
    if (form.isValidAttribute(XFATag::presence)
        && form.getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
        return true;
    if (const XFABoxModel box = node.getBoxModel()) {
        if (box->hasCaption())
            box->drawCaption({.handler = listener});
        // The caption may have ended the walk already.
        if (listener.goesOn && box->hasTextContent())
            box->drawContent({.handler = listener});
    }
    for (XFALayoutNodeImpl* child : node.children())
        if (!listener.goesOn || !walk(*child, listener))
            return false;
    return listener.goesOn;
}

void walkPage(const XFALayout& layout, std::size_t index, FontListener& listener)
{
    if (const XFALayoutNode page = layout.getPage(index))
        for (XFALayoutNodeImpl* child : page->children())
            if (!walk(*child, listener))
                return;
}

}

void EnumerateLayoutFonts(const XFALayout& layout, std::size_t page, const XFAFontVisitor& visit)
{
    std::unordered_set<const xqFontItem*> known;
    FontListener listener(visit, known);
    walkPage(layout, page, listener);
}

void EmbedLayoutFonts(const XFALayout& layout, PeluFontService& fonts, CosDoc document)
{
    const XFAFontVisitor embed = [&](const xqFontInstance& font) {
        tryHost([&] {
            const auto [key, dictionary] = fonts.getFontResource(font, false);
            if (key == Atom::none || !IsDict(dictionary))
                return;
            const CosObj resources = GetZazoFormDefaultResources(document);
            if (IsDict(resources) && IsNull(LookupDRFont(resources, key)))
                Cos.putDictEntry(GetOrCreateDictEntry(resources, "Font"_atom), key, dictionary);
        });
        // Also for a font that got no entry, so that the remaining ones still have their turn.
        return true;
    };
    std::unordered_set<const xqFontItem*> known;
    FontListener listener(embed, known);
    for (std::size_t i = 0; i < layout.getPageCount(); ++i)
        walkPage(layout, i, listener);
}
