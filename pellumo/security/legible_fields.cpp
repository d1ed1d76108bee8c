/*
 * Reads the words that can be seen at form fields, on screen, on paper or on either. readWidgets
 * and readPlaces share `draw`, which puts a page's visible annotations on a LegiblePage and lists
 * the widgets; then one asks by widget, the other by rectangle. readLive takes the ink of pages
 * that have a content provider instead. The pages are given the same fonts_.
 */
#include "pellumo/security/legible_fields.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/api/xfa.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/form_texts.h"
#include "pellumo/view/page_content.h"

namespace pellumo::security {
namespace {

using model::entryOf;

// For the screen an annotation must be printable too and belong to no layer, while `any` ignores
// layers. With no-view and print both set, it is seen on paper and by `any`, but not on screen.
// Hidden overrules the rest.
bool isSeenOn(CosObj annotation, LegibleFields::Medium medium)
{
    const std::int32_t flags = model::integerOr(entryOf(annotation, "F"_atom), 0);
    // Layers may be there for paper alone, too.
    const bool isOnPaper = flags & annotPrint,
               isOnScreen = !(flags & annotNoView)
        && (medium == LegibleFields::Medium::any || model::isNull(entryOf(annotation, "OC"_atom)));
    const bool isSeen = medium == LegibleFields::Medium::any ? isOnScreen || isOnPaper
        : medium == LegibleFields::Medium::screen            ? isOnScreen && isOnPaper
                                                             : isOnPaper;
    return isSeen && !(flags & annotHidden);
}

// The kind may be inherited, but the state is the widget's own. Forms choose the name of the
// ticked state, so whatever isn't Off counts.
bool hasTick(CosObj widget)
{
    const Atom state = model::nameOf(entryOf(widget, "AS"_atom));
    return model::nameOf(model::inheritedEntry(widget, "FT"_atom)) == "Btn"_atom
        && state != Atom::none && state != "Off"_atom;
}

}

LegiblePage LegibleFields::draw(CosObj page, Medium medium, std::vector<CosObj>& widgets) const
{
    LegiblePage legible{fonts_};
    const CosObj annotations = entryOf(page, "Annots"_atom);
    // An XFA form writes its texts there, and others never change.
    if (XFA && XFA.isXFADocument(document_) && model::lengthOf(annotations) > 0)
        legible.addContents(page);
    for (std::int32_t i = 0; i < model::lengthOf(annotations); ++i) {
        const CosObj each = model::itemOf(annotations, i);
        // What a signature says comes from who signs, who sees where he puts it.
        if (!model::isDictionary(each) || !isSeenOn(each, medium)
            || model::nameOf(model::inheritedEntry(each, "FT"_atom)) == "Sig"_atom)
            continue;
        // Annotations that aren't widgets are drawn as well, but not listed.
        legible.addAnnotation(
            each, hasTick(each) ? LegiblePage::Drawing::ofTick : LegiblePage::Drawing::ofLetters);
        if (model::nameOf(entryOf(each, "Subtype"_atom)) == "Widget"_atom)
            widgets.push_back(each);
    }
    return legible;
}

std::unordered_map<CosObj, LegibleWords> LegibleFields::readWidgets(
    CosObj page, Medium medium) const
{
    std::vector<CosObj> widgets;
    const LegiblePage legible = draw(page, medium, widgets);
    std::unordered_map<CosObj, LegibleWords> words;
    // draw has added these widgets before, so the page has a range of marks for them.
    for (const CosObj widget : widgets)
        words.emplace(widget, legible.read(widget));
    return words;
}

std::unordered_map<CosObj, LegibleWords> LegibleFields::readPlaces(CosObj page, Medium medium) const
{
    std::vector<CosObj> widgets;
    const LegiblePage legible = draw(page, medium, widgets);
    std::unordered_map<CosObj, LegibleWords> words;
    // Asks for the rectangle, so that what others draw there can count too.
    for (const CosObj widget : widgets)
        words.emplace(widget,
            legible.read(content::Box::fromFixed(model::rectOr(entryOf(widget, "Rect"_atom), {}))));
    return words;
}

LegibleFields::LiveFields LegibleFields::readLive(
    const std::function<bool(const std::string& path)>& isWanted, Medium medium) const
{
    // Grouped by page, so that a page is acquired and drawn once for its wanted fields.
    std::map<std::int32_t, std::vector<FieldPlace>> pages;
    for (FieldPlace& place : readFieldPlaces(document_))
        if (isWanted(place.path))
            pages[place.page].push_back(std::move(place));
    LiveFields fields;
    for (const auto& [index, places] : pages) {
        const PDPage page = model::acquirePage(document_, index);
        // Without a provider, the fields of the page are missing from the result rather than there
        // without words.
        if (const auto* const provider = view::findPageContentProvider(page)) {
            LegiblePage legible{fonts_};
            // `Medium::any` is drawn as for paper.
            view::drawPageContent(*provider, page, model::getCropBox(page), {},
                medium == Medium::screen ? PageContentProvider::onScreen
                                         : PageContentProvider::onPaper,
                [&](const graphics::Kept<graphics::Ink>& ink) { legible.addInk(*ink); });
            for (const FieldPlace& place : places)
                fields[place.path].push_back(legible.read(place.box));
        }
        // Stands outside the branch, as a page without a provider has been acquired too.
        model::releasePage(page);
    }
    return fields;
}

}
