/*
 * Turns extras elements named "bookmark" into PDF bookmarks that nest like the form objects they
 * belong to. Calls come in pairs around an object: beginBookmarks saves the current parent on a
 * stack and may replace it with the bookmark just made, and endBookmarks puts the saved one back.
 * What is written between the two calls therefore lands below that bookmark. A map from form
 * object to its last bookmark lets an object laid out in several pieces reuse it instead of adding
 * another.
 */
#include "forms/document/xfa_output/pdf/entries/outline.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/pd_model.h"

#include <cstdio>

namespace {

bool isBookmark(XFANodeImpl& node)
{
    return node.getTag() == XFATag::extras && node.isPropertySpecified(XFATag::name)
        && node.getName() == "bookmark"_xa;
}

// The walk starts at the node itself, so a pageSet counts as well as what it holds.
bool isOnMasterPage(const XFANodeImpl& node)
{
    for (const XFANodeImpl* ancestor = &node; ancestor; ancestor = ancestor->getParent())
        if (ancestor->getTag() == XFATag::pageSet)
            return true;
    return false;
}

// The last text of that name that isn't empty.
xqString findText(XFANodeImpl* extras, const char* name)
{
    xqString found;
    if (extras)
        for (XFANodeImpl* child : extras->children())
            if (child->getTag() == XFATag::text && child->isPropertySpecified(XFATag::name)
                && child->getName().view() == name)
                if (const xqString text = PeekXFAText(child); !text.isEmpty())
                    found = text;
    return found;
}

// Numbers out of range count as 0.
HostColor parseColour(const xqString& text)
{
    HostColor colour{.space = 1};
    int parts[3] = {};
    // Fewer than three numbers leave the colour as it was set up. "255,0,300" gives full red, no
    // green, and no blue either, because 300 is out of range.
    if (std::sscanf(text.c_str(), "%d,%d,%d", &parts[0], &parts[1], &parts[2]) == 3)
        for (std::size_t i = 0; i < 3; ++i)
            if (parts[i] >= 0 && parts[i] <= 255)
                colour.components[i] = PDFRDriverBase::toFixed(parts[i] / 255.0);
    return colour;
}

}

void PDFOutline::forget()
{
    current_ = nullptr;
    levels_.clear();
    known_.clear();
}

void PDFOutline::beginBookmarks(XFALayoutNodeImpl& node)
{
    // Saved before the early return below, so that endBookmarks has a level to pop even for an
    // object that gets no bookmark.
    levels_.push_back(current_);
    XFANodeImpl& formNode = *node.getFormNode();
    if (driver_.getOptions().isDynamic || !formNode.peekElement(XFATag::extras)
        || isOnMasterPage(formNode))
        return;
    // The entry is made before the bookmarks are. An object that failed or had no title is thus
    // known with null, and its next piece doesn't try again.
    const auto [known, isNew] = known_.try_emplace(&formNode, nullptr);
    if (isNew) {
        std::int32_t error = 0;
        try {
            error = tryHost([&] { addBookmarks(formNode); });
        } catch (const xqException&) {
            error = -1;
        }
        if (error)
            driver_.log(xqMessage(OutputError::cannotAddBookmark, xqString(formNode.getName())), 6);
        // addBookmarks moves current_ only at its very end. If it threw or made nothing, current_
        // still equals the saved level and the entry stays null.
        if (current_ != levels_.back())
            known->second = current_;
    } else if (known->second) {
        // A later piece of the same object: what it holds goes below the bookmark made for the
        // first piece.
        current_ = known->second;
    }
}

void PDFOutline::endBookmarks()
{
    if (levels_.empty())
        return;
    current_ = levels_.back();
    levels_.pop_back();
}

// They are siblings, and what the object holds goes below the last one.
void PDFOutline::addBookmarks(XFANodeImpl& formNode)
{
    // Needs an extras element, which beginBookmarks has checked.
    XFANodeImpl& extras = *formNode.peekElement(XFATag::extras);
    PDBookmark made = nullptr;
    const auto add = [&](XFANodeImpl& node) {
        if (isBookmark(node))
            if (const PDBookmark bookmark = writeBookmark(formNode, node))
                made = bookmark;
    };
    add(extras);
    for (XFANodeImpl* child : extras.children())
        add(*child);
    // Set only after the loop. writeBookmark takes current_ as the parent, so changing it earlier
    // would nest the second bookmark below the first.
    if (made)
        current_ = made;
}

// Null, which is logged, for one without a title.
PDBookmark PDFOutline::writeBookmark(XFANodeImpl& formNode, XFANodeImpl& extras)
{
    const xqString title = findText(&extras, "name");
    if (title.isEmpty()) {
        driver_.log(xqMessage(OutputError::bookmarkWithoutTitle, xqString(formNode.getName())), 3);
        return nullptr;
    }
    // The target is the page being written at this moment, so the call has to come while the
    // object's page is current.
    const PDPage page = driver_.getCurrentPage();
    const FixedRect box = PDModel.getMediaBox(page);
    const PDAction goTo
        = PDModel.newActionFromDest(driver_.getPdfDocument(), PDModel.newViewDest(page, box, 0));
    const PDBookmark parent
        = current_ ? current_ : PDModel.getRootBookmark(driver_.getPdfDocument());
    const PDBookmark bookmark = PDModel.addNewChildBookmark(parent, "");
    // Both are checked together. A bookmark whose action failed is taken out again, so that no
    // untitled entry stays in the outline.
    if (!PDModel.isBookmarkValid(bookmark) || !PDModel.isActionValid(goTo)) {
        if (PDModel.isBookmarkValid(bookmark))
            PDModel.destroyBookmark(bookmark);
        driver_.log(xqMessage(OutputError::cannotAddBookmark, xqString(formNode.getName())), 6);
        return nullptr;
    }
    PDModel.setBookmarkTitleText(bookmark, NewASTextFromXQString(title).handle());

    enum : std::uint32_t { italic = 1, bold = 2 };
    std::uint32_t flags = 0;
    for (XFANodeImpl* child : extras.children())
        if (child->getName() == "style"_xa) {
            const xqString style = PeekXFAText(child);
            // Flags add up over the style children: one "bold" and one "italic" give 3, the same
            // as a single "bold-italic".
            flags |= style == "italic"   ? italic
                : style == "bold"        ? bold
                : style == "bold-italic" ? italic | bold
                                         : 0;
        }
    if (flags)
        PDModel.setBookmarkFlags(bookmark, flags);
    const xqString colourText = findText(&extras, "color");
    if (!colourText.isEmpty()) {
        const HostColor colour = parseColour(colourText);
        PDModel.setBookmarkColor(bookmark, &colour);
    }

    // Scripts come from the form's design alone, and never from what was made of it.
    const bool isDesign = IsXFAKindOf(extras.getModel(), XFATemplateModelImpl::classId);
    XFANodeImpl* const design = isDesign ? &extras : GetXFATemplateNode(extras);
    const xqString kind = findText(design, "action");
    xqString script;
    // For a field this gives a call such as xfa.host.setFocus("xfa.form.form1.name"). Other
    // objects, and output that isn't interactive, leave the script empty and get the page jump.
    if (kind == "setFocus" && driver_.isInteractive && formNode.isKindOf(classField))
        script = xqString("xfa.host.setFocus(\"xfa.form.")
                     .append(formNode.getSOMExpression(formNode.getModel()))
                     .append("\")");
    else if (kind == "runScript")
        script = findText(design, "script");
    // PDF/A forbids JavaScript actions, so there the bookmark jumps to its page whatever the
    // design asks for.
    if (script.isEmpty() || driver_.isPDFA()) {
        PDModel.setBookmarkAction(bookmark, goTo);
        return bookmark;
    }
    constexpr std::size_t longestString = 256;
    const PDAction action = PDModel.newAction(driver_.getPdfDocument(), "JavaScript"_atom);
    Cos.putDictEntry(PDModel.getActionCosObj(action), "JS"_atom,
        MakeCosStringOrStream(driver_.getCosDocument(),
            NewASTextFromXQString(script).getBytes(CAS::TextFormat::pdf), longestString));
    PDModel.setBookmarkAction(bookmark, action);
    return bookmark;
}
