/*
 * Gathers what is drawn for a tagged object, wraps it in marked content and hangs that into the
 * structure tree. An object starts with beginDraw or beginField; drawing then appends content, and
 * each change of line, style or paragraph that matters flushes it into a piece. finishObject
 * flushes the rest and attaches the pieces, unless the object's content is to become a form: then
 * attachFormMarkedContent does so afterwards. endObject comes last, since it clears object_, which
 * all these steps share.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/layout.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <array>
#include <unicode/uchar.h>

// The content of a tagged object. It is gathered while the object is drawn, becomes numbered pieces
// of marked content at its end, and each piece gets an element in that of the object.

namespace {

// None for what isn't a heading.
Atom headingTypeOf(XFANodeImpl& formNode)
{
    constexpr std::array headings{"H", "H1", "H2", "H3", "H4", "H5", "H6"};
    const auto role = GetXFAAssistRole(formNode);
    // A field is never a heading, whatever its role says.
    if (formNode.isKindOf(classField) || !role
        || std::ranges::find(headings, role->view()) == headings.end())
        return Atom::none;
    return Core.atomFromString(role->c_str());
}

// Outside the content areas of a page.
bool hasPageAreaObject(XFALayoutNodeImpl& page, const XFANodeImpl* design)
{
    return std::ranges::any_of(page.children(), [&](XFALayoutNodeImpl* child) {
        XFANodeImpl& formNode = *child->getFormNode();
        // The test for the content area comes first, so nothing below one is searched.
        return formNode.getTag() != XFATag::contentArea
            && (GetXFATemplateNode(formNode) == design || hasPageAreaObject(*child, design));
    });
}

bool hasLinks(XFANodeImpl& formNode)
{
    auto* const text = castObject<XFAExDataImpl>(PeekXFAValueContent(formNode));
    return text && text->getValueText({.asXML = true}).find("href=").has_value();
}

}

// Running headers and footers are read on their first page, and not again in the midst of a text
// that goes on.
bool PDFTagger::isReadOnEarlierPage(XFALayoutNodeImpl& draw) const
{
    const XFALayout* const layout = driver_.getLayout();
    // An object with links is tagged on each page, because an artifact has no element that could
    // hold them.
    if (!layout || !draw.isPageAreaContent() || hasLinks(*draw.getFormNode()))
        return false;
    const XFANodeImpl* const design = GetXFATemplateNode(*draw.getFormNode());
    // An object on the page with index 2 is looked for on 1 and then on 0; one on the first page
    // is never a repetition.
    for (std::size_t page = layout->getPageIndex(draw).value_or(0); page-- > 0;)
        if (hasPageAreaObject(*layout->getPage(page), design))
            return true;
    return false;
}

void PDFTagger::beginDraw(XFALayoutNodeImpl& node)
{
    clearObject();
    if (!isOn || !IsXFAContentDraw(node))
        return;
    // This is set for a repeated object as well, so that its content is still gathered here,
    // though it gets no element and ends as an artifact.
    object_.isTagged = true;
    object_.isRepeated = isReadOnEarlierPage(node);
    if (!object_.isRepeated)
        beginObject(node);
}

void PDFTagger::beginField(XFALayoutNodeImpl& node)
{
    // Unlike a draw, a field isn't compared with earlier pages, so it gets its element on each of
    // them.
    clearObject();
    if (isOn)
        beginObject(node);
}

void PDFTagger::beginObject(XFALayoutNodeImpl& node)
{
    const std::int32_t version = driver_.getTargetVersion();
    XFANodeImpl& formNode = *node.getFormNode();
    const XFATag widget = GetXFATag(driver_.getWidget());
    object_.isTagged = true;
    object_.type = "P"_atom;
    object_.headingType = headingTypeOf(formNode);
    // This has to be settled before chooseAlternateText runs, which may withdraw the tag when the
    // alternate text already says the caption.
    object_.isCaptionTagged = !isCustom
        || (hasStaticFields && version < 165
            && (widget == XFATag::checkButton || widget == XFATag::button)
            && GetXFATag(formNode.getParent()) == XFATag::exclGroup);

    object_.hasLinks = hasLinks(formNode);

    currentElement = elements_.make("Div"_atom);
    elements_.setStructLang(currentElement, formNode);
    applyCellRole(currentElement, node);
    chooseAlternateText(node);
    // Below 160 the element isn't put into the level here. Up to 150, endObject notes it for the
    // page instead.
    if (version < 160)
        return;
    addToLevel(node, currentElement);
    driver_.onStructElementCreated(node, currentElement);
}

void PDFTagger::clearObject()
{
    object_ = {};
    currentElement = nullptr;
}

void PDFTagger::append(HeldContent<PageContent>& content, ContentElement element)
{
    // A failure of the host is logged and the drawing goes on, without this element in the
    // content.
    const std::int32_t error = tryHost([&] {
        if (!content)
            content.reset(PDFEditWrite.newContent());
        PDFEditWrite.addContentElement(content.get(), lastKid, element);
    });
    if (error)
        driver_.log(xqMessage(OutputError::cannotAddToStructure), 6);
}

void PDFTagger::appendToStructContent(ContentElement element, const char* type)
{
    if (!isOn || !object_.isTagged) {
        driver_.contents.appendInLayer(element);
        return;
    }
    // The type belongs to the object and is read when its pieces are attached, so the last one set
    // holds for all of them.
    setContentType(type);
    const std::pair start{object_.line, object_.run};
    object_.start = object_.content ? std::min(object_.start, start) : start;
    append(object_.content, element);
}

void PDFTagger::appendCaptionContent(ContentElement element)
{
    // Whether the object is tagged isn't asked here; flushCaptionContent decides between a tagged
    // caption and an artifact.
    if (isOn)
        append(object_.caption, element);
    else
        driver_.contents.appendInLayer(element);
}

// Its element is there already, and the buttons come behind it.
void PDFTagger::finishGroupCaption(XFALayoutNodeImpl& group)
{
    object_.isCaptionTagged = !isCustom;
    flushCaptionContent();
    // Takes the caption and resets the object in one step, so that nothing of the group is left
    // for its first button.
    HeldMarkedContent caption = std::exchange(object_, {}).captionPiece;
    const PageContent content = driver_.contents.getOpen();
    if (!caption || !content)
        return;
    if (driver_.usesObjectForms()) {
        // The marked content will lie in the group's form, which isn't there yet.
        // attachFormMarkedContent fetches the caption from the level when it gets the form of this
        // very node.
        levels.back().caption = std::move(caption);
        return;
    }
    PDFEditWrite.setContentPage(content, PDModel.getPageCosObj(driver_.getCurrentPage()));
    if (driver_.getTargetVersion() >= 160)
        return attachCaption(levels.back().record->element, std::move(caption));
    const CosObj element = elements_.make("Div"_atom);
    attachCaption(element, std::move(caption));
    // The caption is noted with the first button, ahead of the entry that the button itself gets
    // in endObject. A group without children is noted itself.
    XFALayoutNodeImpl* const button = group.getFirstChild();
    pageObjects_.push_back({button ? button : &group, element});
}

void PDFTagger::setContentType(const char* type)
{
    object_.type = Core.atomFromString(type);
}

void PDFTagger::addLink(CosObj annotation)
{
    if (isOn && object_.isTagged)
        object_.links.push_back(annotation);
}

// The whole of it is in the object's layer, if it has one.
HeldMarkedContent PDFTagger::placeMarkedContent(
    Atom tag, HeldContent<PageContent> content, bool isNumbered, CosObj properties)
{
    const HeldContent<ContentElement> container{PDFEditWrite.newContainer(tag, properties, true)};
    // If the content could be wrapped in the layer, the container around it must not be wrapped
    // once more, hence the negated flag when it is appended below.
    const bool isInLayer = content && driver_.layers.wrap(content);
    if (content)
        PDFEditWrite.setContainerContent(container.get(), content.get());
    HeldMarkedContent reference;
    // Only numbered content can be referred to from the structure tree. For an artifact the
    // reference stays null and no number is used up.
    if (isNumbered)
        reference.reset(
            PDSWrite.newMarkedContentRef(container.get(), driver_.getCosDocument(), nextNumber++));
    driver_.contents.appendInLayer(container.get(), !isInLayer);
    return reference;
}

void PDFTagger::placeArtifact(HeldContent<PageContent> content)
{
    if (!object_.isRepeated) {
        placeMarkedContent("Artifact"_atom, std::move(content), false);
        return;
    }
    const CosDoc document = driver_.getCosDocument();
    // Tells readers that a repeated header or footer belongs to the paging and not to the text.
    const CosObj properties = Cos.newDictionary(document, false, 1);
    Cos.putDictEntry(properties, "Type"_atom, Cos.newName(document, false, "Pagination"_atom));
    placeMarkedContent("Artifact"_atom, std::move(content), false, properties);
    Cos.destroyObject(properties);
}

HeldMarkedContent PDFTagger::placeEmptyContent(Atom tag)
{
    HeldContent<PageContent> content;
    // placeMarkedContent can put only existing content into a layer, so an object with restricted
    // relevance gets an empty one to wrap. Without it the container itself is appended in the
    // layer.
    if (driver_.getRelevance() != XFAPrintRelevance::unrestricted)
        content.reset(PDFEditWrite.newContent());
    return placeMarkedContent(tag, std::move(content));
}

// A piece keeps the links, lists, mark and paragraph that hold at this moment, so callers flush
// before they change any of these. With nothing gathered, a call does nothing.
void PDFTagger::flushObjectContent()
{
    if (object_.content && object_.isRepeated)
        placeArtifact(std::move(object_.content));
    else if (object_.content)
        object_.pieces.push_back({std::exchange(object_.links, {}),
            placeMarkedContent("Content"_atom, std::move(object_.content)), findLists(),
            object_.isItemMark, object_.paragraph, object_.start});
}

// A line that runs from right to left is drawn from its end. Where links cut it into pieces, these
// have none of the lines around it, so that they can be put in their order.
void PDFTagger::beginLine(std::u32string_view text)
{
    bool isFromRight = false;
    for (const char32_t character : text) {
        const UCharDirection direction = u_charDirection(static_cast<UChar32>(character));
        if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC) {
            isFromRight = true;
            // A balance over the lines: it rises with each letter that runs from the right and
            // falls with each that runs from the left. Digits, spaces and signs leave it alone.
            ++lettersFromRight_;
        } else if (direction == U_LEFT_TO_RIGHT) {
            --lettersFromRight_;
        }
    }
    // Flushes on entering such a line and on leaving it. The old flag is read before the new one
    // is stored, so of three lines of which only the second runs from the right, the second and
    // the third both start a new piece.
    if (std::exchange(object_.isLineFromRight, isFromRight && object_.hasLinks)
        || object_.isLineFromRight)
        flushObjectContent();
    ++object_.line;
}

void PDFTagger::beginRun(std::optional<std::size_t> start)
{
    // The 1 is added because 0 means that the place in the line doesn't matter: a run at character
    // 0 gets 1, one at 4 gets 5. In other lines all runs are equal, and a stable sort keeps them
    // as drawn.
    object_.run = start && object_.isLineFromRight ? *start + 1 : 0;
}

void PDFTagger::beginParagraph()
{
    // An alternate text stands for all of them, and a heading is one.
    if ((!object_.alternateText.isEmpty() && !object_.isAltSpoken)
        || object_.headingType != Atom::none)
        return;
    // The flush comes before the count, so that the gathered text keeps the number of the
    // paragraph it belongs to.
    flushObjectContent();
    ++object_.paragraph;
}

void PDFTagger::flushCaptionContent()
{
    if (!object_.caption)
        return;
    if (object_.isCaptionTagged)
        object_.captionPiece = placeMarkedContent("Caption"_atom, std::move(object_.caption));
    else
        placeArtifact(std::move(object_.caption));
}

void PDFTagger::emitSpeakText(XFALayoutNodeImpl& node)
{
    const bool isStaticButton = driver_.object.isStaticButton && driver_.getTargetVersion() >= 165;
    // Only words that need an element of their own go on. Otherwise attachPiece writes them to the
    // elements of the pieces.
    if (object_.alternateText.isEmpty() || !(object_.isAltSpoken || isStaticButton))
        return;
    // A tagged caption says it already.
    if (object_.isCaptionTagged
        && driver_.getCaptionText(node, true).value_or(xqString()) == object_.alternateText)
        return;
    // The content draws nothing. It gives the element with the spoken words a place on the page to
    // refer to.
    object_.speakText = placeEmptyContent("SpeakText"_atom);
}

void PDFTagger::finishObject(XFALayoutNodeImpl& node)
{
    if (!isOn || !object_.isTagged)
        return;
    if (object_.isRepeated) {
        // There is no element to attach anything to, so both flushes must end in artifacts; for
        // the caption that follows from isCaptionTagged, which beginObject never set.
        flushObjectContent();
        flushCaptionContent();
        return;
    }
    const auto& drawn = driver_.object;
    const std::int32_t version = driver_.getTargetVersion();
    if (drawn.isBarcode)
        setContentType("Figure");
    if (drawn.isStaticButton && version >= 165)
        setContentType("Form");
    // This has to come before the test for pictures without a description: a barcode is a Figure
    // by now, and its own text saves it from becoming an artifact.
    addBarcodeText(node);

    // A picture that nobody has described is there for the eye alone.
    if (object_.content && object_.type == "Figure"_atom && object_.alternateText.isEmpty())
        placeArtifact(std::move(object_.content));

    // Has to be found out before the flushes, which empty content and caption. A picture that has
    // just become an artifact no longer counts.
    const bool isEmpty = !object_.content && !object_.caption && object_.pieces.empty();
    flushObjectContent();
    flushCaptionContent();
    emitSpeakText(node);
    // A value that is to be tagged goes on even when nothing was drawn, so that an empty field
    // still gets an element.
    if (isEmpty && !object_.speakText && !object_.isValueTagged)
        return;
    if (version >= 170 && (object_.isValueTagged || drawn.isCheckBox || drawn.isRadioButton))
        object_.emptyValue = placeEmptyContent("EmptyValue"_atom);
    // Otherwise the pieces wait until the object's content has become a form.
    if (driver_.usesObjectForms())
        return;
    if (const PageContent content = driver_.contents.getOpen())
        PDFEditWrite.setContentPage(content, PDModel.getPageCosObj(driver_.getCurrentPage()));
    attachMarkedContent();
}

void PDFTagger::attachFormMarkedContent(CosObj form, PageContent content, XFALayoutNodeImpl& node)
{
    // The caption of a group is only taken for the form of the group itself; the forms of its
    // buttons come here too, and they have pieces of their own.
    Level* const group
        = !levels.empty() && levels.back().caption && levels.back().record->node == &node
        ? &levels.back()
        : nullptr;
    if (!group && object_.pieces.empty() && !object_.captionPiece && !object_.speakText
        && !object_.emptyValue)
        return;
    // Page and form have to be known to the content before its marked content is put into the
    // tree.
    PDFEditWrite.setContentPage(content, PDModel.getPageCosObj(driver_.getCurrentPage()));
    PDFEditWrite.setContentForm(content, form);
    if (group)
        return attachCaption(group->record->element, std::move(group->caption));
    attachMarkedContent();
}

void PDFTagger::attachCaption(CosObj element, HeldMarkedContent caption)
{
    const CosObj text = elements_.make("P"_atom);
    PDSWrite.insertMarkedContentKid(text, lastKid, caption.get());
    // The caption goes to the front, because the element of a group may already hold other
    // children.
    PDSWrite.insertElementKid(element, firstKid, text);
}

// The children of the element come in a fixed order: caption, spoken words, pieces, empty value.
// Everything is moved out of object_ on the way, so nothing can be attached twice.
void PDFTagger::attachMarkedContent()
{
    const auto attach = [](CosObj element, HeldMarkedContent content) {
        PDSWrite.insertMarkedContentKid(element, lastKid, content.get());
    };
    if (object_.captionPiece)
        attachCaption(currentElement, std::move(object_.captionPiece));
    // What a push button says stands in the attributes of what it shows.
    const bool isButton = GetXFATag(driver_.getWidget()) == XFATag::button;
    // If a push button has pieces, attachPiece writes the words into their attributes, and a
    // second element would have them read twice.
    if (object_.speakText && !(isButton && !object_.pieces.empty())) {
        const CosObj element = elements_.make(isButton ? "Form"_atom : "P"_atom);
        elements_.setStructAlt(element, object_.alternateText);
        if (isButton)
            writePrintFieldAttributes(element, object_.alternateText);
        attach(element, std::move(object_.speakText));
        PDSWrite.insertElementKid(currentElement, lastKid, element);
    }
    std::vector<Piece> pieces = std::exchange(object_.pieces, {});
    // A line drawn from its end may give pieces that start at 2, 7 and then at 2, 1; sorting puts
    // the second in front. Pieces with equal starts stay as drawn.
    if (object_.hasLinks)
        std::ranges::stable_sort(pieces, {}, &Piece::start);
    if (!object_.links.empty())
        pieces.push_back({std::exchange(object_.links, {}), {}});
    CosObj parent = currentElement;
    if (object_.isValueTagged && pieces.size() > 1) { // which are one value
        // The pieces share one Form here. A single piece needs none around it, since attachPiece
        // makes its own element the Form.
        parent = elements_.make("Form"_atom);
        writePrintFieldAttributes(parent, {});
        PDSWrite.insertElementKid(currentElement, lastKid, parent);
    }
    for (Piece& piece : pieces)
        attachPiece(std::move(piece), parent);
    if (object_.emptyValue) {
        const CosObj element = elements_.make("Form"_atom);
        attach(element, std::move(object_.emptyValue));
        writePrintFieldAttributes(element, {});
        PDSWrite.insertElementKid(currentElement, lastKid, element);
    }
}

void PDFTagger::attachPiece(Piece piece, CosObj parent)
{
    const std::int32_t version = driver_.getTargetVersion();
    const bool isLink = !piece.links.empty();
    // With several pieces the parent is the Form made for them and not the current element, so
    // this is false and no Form is put into another.
    const bool isWholeValue = object_.isValueTagged && parent == currentElement;
    if (!piece.lists.empty() && !isWholeValue) {
        parent = openListPart(piece, parent);
        // Text in a list goes right into the paragraph of its item. A link still needs a Link
        // element, which is put into that paragraph.
        if (!isLink)
            return PDSWrite.insertMarkedContentKid(parent, lastKid, piece.content.get());
    }
    const CosObj element = elements_.make(isLink ? Atom{"Link"_atom} : object_.type);
    if (!isLink) {
        if (object_.isAltExpansion)
            elements_.setStructExpansion(element, object_.alternateText);
        else if (!object_.isAltSpoken)
            elements_.setStructAlt(element, object_.alternateText);
        // Only text becomes a heading; a Figure or Form keeps its type.
        if (object_.type == "P"_atom && object_.headingType != Atom::none)
            elements_.setType(element, object_.headingType);
    }
    // One Link element refers to every annotation that was gathered for the piece, and then to the
    // text that they cover.
    for (const CosObj link : piece.links)
        PDSWrite.insertObjectRefKid(
            element, lastKid, link, PDModel.getPageCosObj(driver_.getCurrentPage()));
    if (piece.content)
        PDSWrite.insertMarkedContentKid(element, lastKid, piece.content.get());
    if (driver_.object.isStaticButton && version >= 165)
        writePrintFieldAttributes(element, object_.alternateText);
    if (isWholeValue) {
        // Replaces the type given above, as the element now stands for the field itself.
        elements_.setType(element, "Form"_atom);
        writePrintFieldAttributes(element, {});
    }
    PDSWrite.insertElementKid(parent, lastKid, element);
}

// What a field is that nobody can fill in any more.
void PDFTagger::writePrintFieldAttributes(CosObj element, const xqString& description)
{
    const CosDoc document = driver_.getCosDocument();
    const CosObj attributes
        = PDSWrite.createAttrObject(driver_.getPdfDocument(), "PrintField"_atom);
    const auto put = [&](Atom key, Atom value) {
        Cos.putDictEntry(attributes, key, Cos.newName(document, false, value));
    };
    XFANodeImpl* formNode = driver_.getFormNode();
    const XFATag widget = GetXFATag(driver_.getWidget());
    if (widget == XFATag::button) {
        put("Role"_atom, "pb"_atom);
        if (!description.isEmpty())
            PutTextEntry(attributes, "Desc"_atom, ToPDFText(description));
    } else if (widget == XFATag::checkButton) {
        auto* field = castObject<XFAFieldImpl>(formNode);
        // A check button in an exclusion group is a radio button, any other a check box.
        put("Role"_atom,
            formNode && GetXFATag(formNode->getParent()) == XFATag::exclGroup ? "rb"_atom
                                                                              : "cb"_atom);
        // Without a field to ask, the state is written as off.
        put("checked"_atom, field && field->isOn() ? "on"_atom : "off"_atom);
    } else if (object_.isValueTagged) {
        put("Role"_atom, "tv"_atom);
    }
    PDSWrite.addStructAttrObject(element, attributes);
}

void PDFTagger::endObject(XFALayoutNodeImpl& node)
{
    // For these versions the elements are kept in a list with their nodes, and only where the page
    // has an element.
    if (isOn && object_.isTagged && driver_.getTargetVersion() <= 150 && pageElement
        && currentElement)
        pageObjects_.push_back({&node, currentElement});
    clearObject();
}
