/*
 * Writes the widget annotation of one form node and makes it part of a field. writeWidget looks up
 * the method for the kind of widget, then fills the members that these methods share, such as the
 * dictionary, the font, the flags and the tooltip. The method adjusts them for its kind, calls
 * joinField, which passes flags and tooltip on to the field, and finishes with drawWidget. Each
 * object serves a single widget, and write keeps a failure with xqExFull from stopping the others.
 */
#include "forms/document/xfa_output/formfields/fields/field_writer.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/entries/field_entries.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/fonts/font_item.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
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

// What all kinds of fields have in common: where their widgets are, their names, fonts and frames.

namespace {

// Text of such a size isn't meant.
double limitFontSize(double size)
{
    // A size of 72 stays, 73 becomes 10.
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

bool AFDriver::FieldWriter::write(const xqMeasurePoint& origin)
{
    try {
        return writeWidget(origin);
    } catch (const xqExFull& error) {
        // The other widgets are there all the same.
        driver_.log(
            xqMessage(OutputError::cannotCreateField, XQStringFromFormString(name_)), logWarning);
        // The first message names the field; this one carries the cause, lowered to a warning.
        if (driver_.getMessenger())
            driver_.getMessenger()->sendMessage(xqRef(new XFALogMessageImpl(error, logWarning)));
        return false;
    }
}

bool AFDriver::FieldWriter::writeWidget(const xqMeasurePoint& origin)
{
    using Step = bool (FieldWriter::*)();
    // Kinds that aren't listed here get no field. The four that take typed text share one method.
    static constexpr std::pair<XFATag, Step> steps[]
        = {{XFATag::textEdit, &FieldWriter::writeTextField},
            {XFATag::numericEdit, &FieldWriter::writeTextField},
            {XFATag::passwordEdit, &FieldWriter::writeTextField},
            {XFATag::dateTimeEdit, &FieldWriter::writeTextField},
            {XFATag::barcode, &FieldWriter::writeBarcodeField},
            {XFATag::choiceList, &FieldWriter::writeChoiceField},
            {XFATag::checkButton, &FieldWriter::writeCheckField},
            {XFATag::button, &FieldWriter::writeButtonField},
            {XFATag::imageEdit, &FieldWriter::writeImageField},
            {XFATag::signature, &FieldWriter::writeSignatureField},
            {XFATag::exObject, &FieldWriter::writeRichMediaObject}};

    name_ = NewFormStringFromXQString(driver_.buildElementId(formNode_));
    const auto* step = std::ranges::find(steps, ui_.getTag(), &std::pair<XFATag, Step>::first);
    // An unlisted kind is logged as a warning, an empty name as an error.
    if (step == std::end(steps) || name_.isEmpty()) {
        const bool isNamed = step == std::end(steps);
        driver_.log(isNamed
                ? xqMessage(OutputError::cannotCreateField, XQStringFromFormString(name_))
                : xqMessage(OutputError::invalidFieldName, xqString(formNode_.getName())),
            isNamed ? logWarning : logError);
        return false;
    }

    // This sets the current extent, from which writeCheckField later takes the size of its glyph,
    // so it must come before the steps.
    placeWidget(origin);
    annotation_ = driver_.addWidgetAnnot(node_, origin);
    // Having no annotation isn't a failure: there is nothing more to write for this node.
    if (!annotation_)
        return true;
    dictionary_ = PDModel.getAnnotCosObj(annotation_);
    toolTip_ = driver_.makeSpeakText(node_);
    chooseFont();
    writeFrame();
    const PDFFieldState state = SetWidgetAnnotFlags(driver_, node_, annotation_, isFrozen_);
    const auto* const field = castObject<XFAFormFieldImpl>(&formNode_);
    // A field can be closed by its own state or by a mark on its form node; both make it
    // read-only.
    const bool isClosed = state.isReadOnly || (field && field->isClosedByOthers);
    // The steps add bits of their own, and joinField passes on the sum. So these must be set
    // before the step runs.
    flags_ = (isClosed ? flagReadOnly : 0U) | (state.isRequired ? flagRequired : 0U);
    if (!(this->*step->second)())
        return false;
    // Only a finished widget is tagged and reported.
    driver_.tags.tagWidgetAnnotation(dictionary_);
    driver_.widgetCreated(formNode_, dictionary_);
    return true;
}

// The content with its margins, which lie inside the frame.
void AFDriver::FieldWriter::placeWidget(const xqMeasurePoint& origin)
{
    const XFABoxModel& box = node_.getBoxModel();
    XFAInsets insets = box ? box->getWidgetMargins() : XFAInsets();
    // Under this compatibility flag, a side for which the ui's margin states an inset gets none
    // here, while the other sides keep theirs.
    if (XFANodeImpl* const margin = ui_.peekElement(XFATag::margin);
        margin && formNode_.hasCompatibilityFlag(XFACompatibilityFlag::v27MultiRecordContextCache))
        for (const auto& [side, tag] :
            {std::pair(&insets.left, XFATag::leftInset), std::pair(&insets.top, XFATag::topInset),
                std::pair(&insets.right, XFATag::rightInset),
                std::pair(&insets.bottom, XFATag::bottomInset)})
            if (margin->isPropertySpecified(tag))
                *side = {};
    // Content at x 50 and 100 wide, with insets of 2 on the left and 3 on the right, gives a
    // widget at 48 that is 105 wide.
    xqMeasureRect content = node_.getContentExtent();
    content.offset(origin);
    driver_.setCurrentExtent({content.x0() - insets.left, content.y0() - insets.top,
        content.getWidth() + insets.getWidth(), content.getHeight() + insets.getHeight()});
}

void AFDriver::FieldWriter::chooseFont()
{
    // The text of a button is its caption, so its font is looked up from there and not from the
    // field.
    XFANodeImpl* const caption = ui_.getTag() == XFATag::button
        ? formNode_.peekElementOrDefault(XFATag::caption)
        : nullptr;
    XFANodeImpl* const font = FindXFAStyle(caption ? *caption : formNode_, XFATag::font);
    XFAFontAppearance look;
    font_ = driver_.getOptions().fontService->createNodeFontInstance(*font, &look);
    colour_ = look.colour;
    // A check button without a font of its own takes the size of its box as font size. That size,
    // too, goes through the limit.
    const bool hasOwnSize
        = ui_.getTag() == XFATag::checkButton && !formNode_.isPropertySpecified(XFATag::font);
    fontSize_ = limitFontSize(
        driver_.toPoints(hasOwnSize ? ui_.getMeasurement(XFATag::size) : font_.getSize()));
}

// What stands on the page already isn't drawn again.
void AFDriver::FieldWriter::writeFrame()
{
    const XFATag kind = ui_.getTag();
    if (kind == XFATag::exObject)
        return;
    const CosDoc document = driver_.getCosDocument();
    const CosObj look = Cos.newDictionary(document, false, 3);
    // Both entries are replaced before any return below, so that nothing of an earlier frame stays
    // in an annotation that is written again.
    ReplaceDictEntry(dictionary_, "MK"_atom, look);
    ReplaceDictEntry(dictionary_, "BS"_atom, Cos.getNullObject());
    if (const std::int32_t turn = driver_.getRotation(); turn == 90 || turn == 180 || turn == 270)
        Cos.putDictEntry(look, "R"_atom, Cos.newInteger(document, false, turn));

    // The border of a button belongs to the field itself, that of other widgets to the ui element.
    XFANodeImpl& owner = kind == XFATag::button ? formNode_ : ui_;
    XFANodeImpl* const border = owner.peekElement(XFATag::border);
    // In these cases the look holds at most the rotation: the border is hidden, is missing or
    // isn't the widget's to draw.
    if (!border || isFrozen_ || kind == XFATag::barcode || kind == XFATag::imageEdit
        || border->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible
        || !driver_.hasBorderInWidget(owner)
        || (kind == XFATag::dateTimeEdit
            && formNode_.hasCompatibilityFlag(XFACompatibilityFlag::v35Layout)))
        return;
    const XFABorderLook frame = ReadXFABorderLook(*border);
    // A widget has one border style for all its sides, so the first edge speaks for the others.
    const XFAEdge edge = frame.edges.empty() ? ReadXFAEdge(nullptr) : frame.edges.front();
    const double thickness = edge.isVisible() ? driver_.toPoints(edge.thickness) : 0;
    if (thickness <= 0 && !frame.fill)
        return;
    if (thickness > 0)
        PutColorArray(look, "BC"_atom, colourOf(edge.colour.value_or(XFARGB())));
    if (frame.fill)
        PutColorArray(look, "BG"_atom, colourOf(frame.fill->colour));

    // Widths are whole numbers from 0 to 3: 0.5 gives 1, 2 gives 2 and 4 gives 3. A fill without a
    // line gets 0, which keeps a viewer from drawing its default border of 1.
    const std::int32_t width = thickness <= 0 ? 0 : thickness <= 1.5 ? 1 : thickness <= 2.5 ? 2 : 3;
    const CosObj style = Cos.newDictionary(document, false, 3);
    Cos.putDictEntry(style, "W"_atom, Cos.newInteger(document, false, width));
    // Solid is what remains if the stroke is neither sunken nor raised and has no dashes. The name
    // D goes under S, the dash pattern itself under D.
    Atom name = "S"_atom;
    if (edge.stroke == XFAStroke::lowered || edge.stroke == XFAStroke::etched) {
        name = "I"_atom;
    } else if (edge.stroke == XFAStroke::raised || edge.stroke == XFAStroke::embossed) {
        name = "B"_atom;
    } else if (const CosObj dashes = driver_.painter.makeDashArray(edge.stroke, width);
               !IsNull(dashes)) {
        name = "D"_atom;
        Cos.putDictEntry(style, "D"_atom, dashes);
    }
    Cos.putDictEntry(style, "S"_atom, Cos.newName(document, false, name));
    Cos.putDictEntry(dictionary_, "BS"_atom, style);
}

CPDField* AFDriver::FieldWriter::joinField(Atom type, const FormString& name)
{
    // createField has logged the failure, so callers needn't do it again.
    CPDField* const field = driver_.createField(node_, annotation_, name, type);
    if (!field)
        return nullptr;
    // The display state is kept on the field and on the widget alike.
    const auto display = static_cast<std::int32_t>(GetDisplayState(&formNode_));
    field->setDriverTag(display);
    if (CWidget* const object = field->findWidget(annotation_)) {
        object->setDriverTag(display);
        // This is the id that the layout dumps print for the node.
        if (const auto* node = castObject<XFALiveLayoutNodeImpl>(&node_))
            object->setLayoutId(node->getNodeId());
    }
    // The flags are replaced, not added to: what the field had before is gone, and a bit put into
    // flags_ after this call doesn't reach it.
    field->setFlags(CPDField::replaceFlags, FlagsForNewField(type) | flags_);
    if (!toolTip_.isEmpty())
        field->setTooltip(NewFormStringFromXQString(toolTip_));
    field->setMappingName(name);
    return field;
}

// People may type any letter, and in any program: so fields don't have the fonts of the pages,
// which hold what those show, but those that the form has for all fields.
std::string AFDriver::FieldWriter::findFieldFont(const xqFontInstance& font)
{
    const xqFontItem* const item = font.getFontInfo();
    if (item && !item->getFontName().isEmpty()) {
        const Atom name = MapFontNameAlias(Core.atomFromString(item->getFontName().c_str()));
        CosObj found = nullptr;
        // If this fails, found stays null and the fonts of the driver are tried instead. The
        // result is a resource name either way, or empty if neither has the font.
        tryHost([&] {
            found = GetOrAddDRFont(GetZazoFormDefaultResources(driver_.getCosDocument()), name);
        });
        if (found && IsDict(found))
            return Core.getAtomString(name);
    }
    const PDFFontTable::Font* const other = driver_.fonts.resolveFont(font);
    return other ? other->resourceName : std::string();
}

// False once it has been logged that the font can't be had.
bool AFDriver::FieldWriter::writeTextStyle()
{
    const std::string font = findFieldFont(font_);
    if (font.empty())
        driver_.log(
            xqMessage(OutputError::fieldWithoutFont, XQStringFromFormString(name_)), logWarning);
    // Font, size and colour must be final by now, as a later change wouldn't reach the dictionary.
    driver_.fonts.setDefaultAppearance(
        dictionary_, font, fontSize_, colour_.getRed(), colour_.getGreen(), colour_.getBlue());
    return !font.empty();
}

bool AFDriver::FieldWriter::drawWidget(CPDField& field)
{
    // Only the widget of this annotation is drawn, so the other buttons of a radio field keep
    // their appearances. If the field has no such widget, there is nothing to do, and that counts
    // as drawn.
    return driver_.draws(field, [&] {
        if (CWidget* const object = field.findWidget(annotation_))
            object->regenerateAppearance();
    });
}
