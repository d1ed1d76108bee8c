/*
 * Turns the fields of a laid-out form into PDF widgets, or leaves them to be drawn as page
 * content. drawField decides between the two and hands a FieldWidget to writeWidget, which fills
 * it step by step: name, place, annotation, font, frame and flags. After that it calls the one
 * method that suits the kind of the field. Those methods can use joinField, writeTextStyle and
 * drawWidget, which read what is in the FieldWidget by then, so the order of the steps matters.
 * Failures are logged and end in false or null, so that one bad field doesn't stop the page.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/fields/field_widget.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/fonts/font_item.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/box/text_look.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"
#include "forms/xfa/template/queries/display_state.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"

// What all kinds of fields have in common: which become widgets, where those are, their names,
// fonts and frames.

namespace {

bool isButton(XFATag kind)
{
    return kind == XFATag::button || kind == XFATag::checkButton;
}

// Nodes that aren't form fields fail the cast and count as unmarked.
bool hasSignatureMark(XFANodeImpl& formNode)
{
    auto* const field = castObject<XFAFormFieldImpl>(&formNode);
    return field && field->hasSignatureMark;
}

// Text of such a size isn't meant.
double limitFontSize(double size)
{
    // A size of exactly 72 stays, while 72.5 or 300 becomes 10 and not 72.
    constexpr double largest = 72, standard = 10;
    return size > largest ? standard : size;
}

ColorSpec colourOf(XFARGB colour)
{
    ColorSpec spec;
    spec.setRGB8(colour.red, colour.green, colour.blue);
    return spec;
}

}

// Picks one of three ways: plain content through the base driver, a graphic for a barcode in an
// old target, or a widget. Where the first two apply but no appearance is wanted, nothing is drawn
// and the result is still true.
bool PeluPDFRDriver::drawField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    XFANodeImpl& formNode = *node.getFormNode();
    const XFATag kind = GetXFATag(getWidget());
    constexpr std::int64_t firstWithMedia = 33;
    const bool isMedia = kind == XFATag::exObject;
    // Media needs both the class id of the SWF player and a target version of at least 33 in the
    // options; any other exObject is given up before anything is written.
    if (isMedia
        && (getWidget()->getText(XFATag::classId) != xfaSWFPlayerClassId
            || getOptions().targetVersion < firstWithMedia))
        return false;

    // In tagged output that isn't interactive, buttons still become widgets up to version 160,
    // unless they belong to the page area. From 165 on they are content like other fields.
    const bool isTaggedButton = tags.isOn && !isInteractive && getTargetVersion() <= 160
        && !node.isPageAreaContent() && isButton(kind);
    // A frozen widget is written even when the output isn't interactive. It gets no frame of its
    // own, and setWidgetAnnotFlags is told of it.
    const bool isFrozen = isTaggedButton || isMedia || hasSignatureMark(formNode);
    if (suppressWidget(node) || !(isInteractive || isFrozen)) {
        // The extent is set even if nothing is drawn, so that it doesn't keep the place of the
        // object before.
        setCurrentExtent(getBox());
        return !wantsAppearance() || PDFRDriverBase::drawField(node, origin);
    }
    // With a target of 150 a barcode is drawn as a graphic; from 160 on it goes the way of the
    // other widgets.
    if (getTargetVersion() < 151 && kind == XFATag::barcode)
        return !wantsAppearance() || drawGraphic(node, origin);

    if (!getWidget()) {
        log(xqMessage(OutputError::cannotCreateField, buildElementId(formNode)), logWarning);
        return false;
    }
    FieldWidget widget{
        .node = node, .formNode = formNode, .ui = *getWidget(), .isFrozen = isFrozen};
    // Only xqExFull is held back here. Other exceptions, such as a lack of memory, pass through to
    // the caller.
    try {
        return writeWidget(widget, origin);
    } catch (const xqExFull& error) {
        // The other widgets are there all the same.
        log(xqMessage(OutputError::cannotCreateField, XQStringFromFormString(widget.name)),
            logWarning);
        if (getMessenger())
            getMessenger()->sendMessage(xqRef(new XFALogMessageImpl(error, logWarning)));
        return false;
    }
}

// Fills in the widget and runs the step for its kind. True also when addWidgetAnnot made no
// annotation, since then there is nothing to write; false when the kind or the name won't do, or
// when the step fails.
bool PeluPDFRDriver::writeWidget(FieldWidget& widget, const xqMeasurePoint& origin)
{
    using Step = bool (PeluPDFRDriver::*)(FieldWidget&);
    // The four kinds of typed input share one method. A kind that isn't in this table can't become
    // a widget, so a new one needs an entry here.
    static constexpr std::pair<XFATag, Step> steps[]
        = {{XFATag::textEdit, &PeluPDFRDriver::writeTextField},
            {XFATag::numericEdit, &PeluPDFRDriver::writeTextField},
            {XFATag::passwordEdit, &PeluPDFRDriver::writeTextField},
            {XFATag::dateTimeEdit, &PeluPDFRDriver::writeTextField},
            {XFATag::barcode, &PeluPDFRDriver::writeBarcodeField},
            {XFATag::choiceList, &PeluPDFRDriver::writeChoiceField},
            {XFATag::checkButton, &PeluPDFRDriver::writeCheckField},
            {XFATag::button, &PeluPDFRDriver::writeButtonField},
            {XFATag::imageEdit, &PeluPDFRDriver::writeImageField},
            {XFATag::signature, &PeluPDFRDriver::writeSignatureField},
            {XFATag::exObject, &PeluPDFRDriver::writeRichMediaObject}};

    // Comes first, because drawField names the widget in its message when a later step throws.
    widget.name = NewFormStringFromXQString(buildElementId(widget.formNode));
    const auto* step
        = std::ranges::find(steps, widget.ui.getTag(), &std::pair<XFATag, Step>::first);
    // An unknown kind is a warning and an empty name an error; when both are true, the unknown
    // kind is what gets logged.
    if (step == std::end(steps) || IsFormStringEmpty(widget.name)) {
        const bool isNamed = step == std::end(steps);
        log(isNamed ? xqMessage(OutputError::cannotCreateField, XQStringFromFormString(widget.name))
                    : xqMessage(OutputError::invalidFieldName, xqString(widget.formNode.getName())),
            isNamed ? logWarning : logError);
        return false;
    }

    // Has to come before addWidgetAnnot, which puts the annotation at the current extent.
    placeWidget(widget, origin);
    widget.annotation = addWidgetAnnot(widget.node, origin);
    if (!widget.annotation)
        return true;
    widget.dictionary = PDModel.getAnnotCosObj(widget.annotation);
    widget.toolTip = getSpeakText();
    chooseFont(widget);
    writeFrame(widget);
    // The flags must be there before the step runs, as joinField merges them into those of the
    // field.
    const FieldState state = setWidgetAnnotFlags(widget.node, widget.annotation, widget.isFrozen);
    widget.flags = (state.isReadOnly ? flagReadOnly : 0U) | (state.isRequired ? flagRequired : 0U);
    if (!(this->*step->second)(widget))
        return false;
    // Tagged and announced only after the step has succeeded, so a field that failed gets no
    // element in the tree of tags.
    tags.tagWidgetAnnotation(widget.dictionary);
    widgetCreated(widget.formNode, widget.dictionary);
    return true;
}

// The content with its margins, which lie inside the frame.
void PeluPDFRDriver::placeWidget(FieldWidget& widget, const xqMeasurePoint& origin)
{
    const XFABoxModel& box = widget.node.getBoxModel();
    XFAInsets insets = box ? box->getWidgetMargins() : XFAInsets();
    // Under this compatibility flag, a side whose inset the margin of the `ui` itself specifies
    // adds nothing; the other sides keep the inset from the box model.
    if (XFANodeImpl* const margin = widget.ui.peekElement(XFATag::margin); margin
        && widget.formNode.hasCompatibilityFlag(XFACompatibilityFlag::v27MultiRecordContextCache))
        for (const auto& [side, tag] :
            {std::pair(&insets.left, XFATag::leftInset), std::pair(&insets.top, XFATag::topInset),
                std::pair(&insets.right, XFATag::rightInset),
                std::pair(&insets.bottom, XFATag::bottomInset)})
            if (margin->isPropertySpecified(tag))
                *side = {};
    // The content is moved by the origin and then grown by the insets. With x at 20, a width of
    // 100 and insets of 2 on the left and 3 on the right, the widget starts at 18 and is 105 wide.
    xqMeasureRect content = widget.node.getContentExtent();
    content.offset(origin);
    setCurrentExtent({content.x0() - insets.left, content.y0() - insets.top,
        content.getWidth() + insets.getWidth(), content.getHeight() + insets.getHeight()});
}

// Sets font, colour and size, which writeTextStyle later puts into the default appearance. A
// button shows its caption, so the font is looked up from there; other kinds start from the form
// node.
void PeluPDFRDriver::chooseFont(FieldWidget& widget)
{
    XFANodeImpl* const caption = widget.ui.getTag() == XFATag::button
        ? widget.formNode.peekElementOrDefault(XFATag::caption)
        : nullptr;
    XFANodeImpl* const font = FindXFAStyle(caption ? *caption : widget.formNode, XFATag::font);
    XFAFontAppearance look;
    widget.font = getOptions().fontService->createNodeFontInstance(*font, &look);
    widget.colour = look.colour;
    // The mark of a check button is as large as its box, unless the field specifies a font, whose
    // size then counts.
    const bool hasOwnSize = widget.ui.getTag() == XFATag::checkButton
        && !widget.formNode.isPropertySpecified(XFATag::font);
    widget.fontSize = limitFontSize(
        toPoints(hasOwnSize ? widget.ui.getMeasurement(XFATag::size) : widget.font.getSize()));
}

// What stands on the page already isn't drawn again: a right-handed border alone is the widget's.
void PeluPDFRDriver::writeFrame(FieldWidget& widget)
{
    const XFATag kind = widget.ui.getTag();
    if (kind == XFATag::exObject)
        return;
    const CosDoc document = getCosDocument();
    // The new MK replaces an old one and BS is taken out first, so that the early returns below
    // leave no frame from before.
    const CosObj look = Cos.newDictionary(document, false, 3);
    Cos.putDictEntry(widget.dictionary, "MK"_atom, look);
    Cos.removeDictEntry(widget.dictionary, "BS"_atom);
    // Without a turn the entry is left out, as 0 is its default in PDF.
    if (const std::int32_t turn = getRotation(); turn == 90 || turn == 180 || turn == 270)
        Cos.putDictEntry(look, "R"_atom, Cos.newInteger(document, false, turn));

    // A button's border belongs to the field, that of other kinds to their `ui`.
    XFANodeImpl& owner = kind == XFATag::button ? widget.formNode : widget.ui;
    XFANodeImpl* const border = owner.peekElement(XFATag::border);
    if (!border || widget.isFrozen || kind == XFATag::barcode || kind == XFATag::imageEdit
        || border->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible
        || border->getEnum<XFAHand>(XFATag::hand) != XFAHand::right
        || (kind == XFATag::dateTimeEdit
            && widget.formNode.hasCompatibilityFlag(XFACompatibilityFlag::v35Layout)))
        return;
    const XFABorderLook frame = ReadXFABorderLook(*border);
    // A widget has one border style for all its sides, so the first edge speaks for the others.
    const XFAEdge edge = frame.edges.empty() ? ReadXFAEdge(nullptr) : frame.edges.front();
    const double thickness = edge.isVisible() ? toPoints(edge.thickness) : 0;
    if (thickness <= 0 && !frame.fill)
        return;
    // BC and BG are independent: an invisible edge with a fill gives a background alone, a visible
    // edge without one a border alone.
    if (thickness > 0)
        PutColorArray(look, "BC"_atom, colourOf(edge.colour.value_or(XFARGB())));
    if (frame.fill)
        PutColorArray(look, "BG"_atom, colourOf(frame.fill->colour));

    // Widths become whole points from 0 to 3: 0.5 gives 1, 2 gives 2 and 6 gives 3. A fill without
    // an edge has to say 0, since PDF takes a missing W as 1.
    const std::int32_t width = thickness <= 0 ? 0 : thickness <= 1.5 ? 1 : thickness <= 2.5 ? 2 : 3;
    const CosObj style = Cos.newDictionary(document, false, 3);
    Cos.putDictEntry(style, "W"_atom, Cos.newInteger(document, false, width));
    Atom name = "S"_atom;
    if (edge.stroke == XFAStroke::lowered || edge.stroke == XFAStroke::etched) {
        name = "I"_atom;
    } else if (edge.stroke == XFAStroke::raised || edge.stroke == XFAStroke::embossed) {
        name = "B"_atom;
    } else if (const CosObj dashes = makeDashArray(edge.stroke, width); !IsNull(dashes)) {
        name = "D"_atom;
        Cos.putDictEntry(style, "D"_atom, dashes);
    }
    Cos.putDictEntry(style, "S"_atom, Cos.newName(document, false, name));
    Cos.putDictEntry(widget.dictionary, "BS"_atom, style);
}

// Fields

CPDFieldTree* PeluPDFRDriver::getFieldTree()
{
    // Both findField and createField come through here, so the default font is seen to before
    // either works with the tree.
    fonts.ensureDefaultFont();
    return GetAllFields(getPdfDocument(), true);
}

// Null when there is no tree, too. The name is built as in writeWidget, so both mean the same
// field.
CPDField* PeluPDFRDriver::findField(XFANodeImpl& formNode)
{
    CPDFieldTree* const tree = getFieldTree();
    return tree ? FindFieldByName(tree, NewFormStringFromXQString(buildElementId(formNode)))
                : nullptr;
}

// Lists the annotation on the current page, links it back to that page through P and joins it to
// the field of that name. On failure it logs and returns null, so callers needn't log again.
CPDField* PeluPDFRDriver::createField(
    XFALayoutNodeImpl&, PDAnnot annotation, const FormString& name, Atom type)
{
    const PDPage page = getCurrentPage();
    // Remembered so that a failure takes back only what this call added; an annotation that the
    // page had before stays listed.
    const bool isNew = PDModel.getPageAnnotIndex(page, annotation) < 0;
    constexpr std::int32_t last = -2;
    if (isNew)
        PDModel.addPageAnnot(page, last, annotation);
    const CosObj dictionary = PDModel.getAnnotCosObj(annotation);
    if (!IsDict(Cos.getDictEntry(dictionary, "P"_atom)))
        Cos.putDictEntry(dictionary, "P"_atom, PDModel.getPageCosObj(page));
    CPDFieldTree* const tree = getFieldTree();
    CPDField* const field = tree ? tree->addWidgetToField(name, type, annotation) : nullptr;
    if (field)
        return field;
    log(xqMessage(OutputError::cannotCreateField, XQStringFromFormString(name)), logWarning);
    // The index is asked for again, since the one from before the insertion was negative.
    if (const std::int32_t index = PDModel.getPageAnnotIndex(page, annotation); isNew && index >= 0)
        PDModel.removePageAnnot(page, index);
    return nullptr;
}

// Creates the field and copies onto it what the widget has gathered. The name is a parameter of
// its own and may differ from `widget.name`.
CPDField* PeluPDFRDriver::joinField(FieldWidget& widget, Atom type, const FormString& name)
{
    CPDField* const field = createField(widget.node, widget.annotation, name, type);
    if (!field)
        return nullptr;
    const auto display = static_cast<std::int32_t>(GetDisplayState(&widget.formNode));
    // The display state is kept on the field and on its widget alike. A layout id is set only for
    // nodes of a live layout.
    field->setDriverTag(display);
    if (CWidget* const object = field->findWidget(widget.annotation)) {
        object->setDriverTag(display);
        if (const auto* node = castObject<XFALiveLayoutNodeImpl>(&widget.node))
            object->setLayoutId(node->getNodeId());
    }
    // These replace the flags the field had, so whatever a kind wants to add must be in
    // `widget.flags` before this call.
    field->setFlags(CPDField::replaceFlags, FlagsForNewField(type) | widget.flags);
    if (!widget.toolTip.isEmpty())
        field->setTooltip(NewFormStringFromXQString(widget.toolTip));
    field->setMappingName(name);
    return field;
}

// People may type any letter, and in any program: so fields don't have the fonts of the pages,
// which hold what those show, but those that the form has for all fields.
std::string PeluPDFRDriver::findFieldFont(const xqFontInstance& font)
{
    const xqFontItem* const item = font.getFontInfo();
    if (item && !item->getFontName().isEmpty()) {
        const Atom name = MapFontNameAlias(Core.atomFromString(item->getFontName().c_str()));
        // Stays null when the host call fails, and the font table of the pages is then asked
        // instead.
        CosObj found = nullptr;
        tryHost(
            [&] { found = GetOrAddDRFont(GetZazoFormDefaultResources(getCosDocument()), name); });
        if (found && IsDict(found))
            return Core.getAtomString(name);
    }
    // Empty when this table has no font either, which writeTextStyle reports.
    const PDFFontTable::Font* const other = fonts.resolveFont(font);
    return other ? other->resourceName : std::string();
}

// False once it has been logged that the font can't be had.
bool PeluPDFRDriver::writeTextStyle(FieldWidget& widget)
{
    const std::string font = findFieldFont(widget.font);
    if (font.empty())
        log(xqMessage(OutputError::fieldWithoutFont, XQStringFromFormString(widget.name)),
            logWarning);
    fonts.setDefaultAppearance(widget.dictionary, font, widget.fontSize, widget.colour.getRed(),
        widget.colour.getGreen(), widget.colour.getBlue());
    return !font.empty();
}

bool PeluPDFRDriver::updateFieldAppearances(CPDField& field)
{
    return draws(field, [&] { field.regenerateAppearances({}, false); });
}

// Redraws the one widget that belongs to the annotation, where updateFieldAppearances has the
// field redraw its appearances.
bool PeluPDFRDriver::drawWidget(CPDField& field, const FieldWidget& widget)
{
    return draws(field, [&] {
        if (CWidget* const object = field.findWidget(widget.annotation))
            object->regenerateAppearance();
    });
}

// Runs the drawing so that neither an error of the host nor an xqExFull gets out: both end in the
// same warning and false. tryHost gives 0 when all went well.
bool PeluPDFRDriver::draws(CPDField& field, const std::function<void()>& draw)
{
    // Taken before drawing, so that the message doesn't depend on the field after a failure.
    const xqString name = XQStringFromFormString(field.getFullName());
    try {
        if (tryHost(draw) == 0)
            return true;
    } catch (const xqExFull&) {
    }
    log(xqMessage(OutputError::cannotCreateField, name), logWarning);
    return false;
}
