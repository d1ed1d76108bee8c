/*
 * Keeps a barcode's data in a field of a text label and derives from it, on demand, the text to
 * encode and show. That result is a cache: requireDisplay filters the data and adds check text,
 * getDisplayField puts it in a second label, and invalidateDisplay drops both when the check mode
 * or text attributes change. Concrete barcodes supply the valid characters, the check text and the
 * rendering. Small bases at the end hold the measurements of codes whose bars vary in width or in
 * height.
 */
#include "forms/engine/barcodes/barcode.h"

#include "forms/engine/barcodes/barcode_embed.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/range.h"

#include <algorithm>

// Built in two stages: the text first, then the label and its field once something needs to lay
// the text out.
struct xqBarcode::Display {
    std::u32string text;
    // Bars alone need neither.
    std::unique_ptr<xqTextLabel> label;
    // Points into label, so the two are set and dropped together.
    xqBcField* field = nullptr;
};

namespace {

// The returned pointer is to the field in the label, not to the temporary passed in. The field is
// a text stream of its own, so the attributes are set on it as well as on the label around it.
xqBcField* insertField(xqTextLabel& label, const xqString& content, const xqTextAttr& attr)
{
    auto* field = static_cast<xqBcField*>(xqTextPosnBase(&label).insertField(xqBcField{}));
    field->setText(content);
    xqTextRange(&label).setTextAttr(attr);
    xqTextRange(field).setTextAttr(attr);
    return field;
}

}

xqBarcode::xqBarcode(bool hasCheck, xqBcTextFlags textFlags, const xqString& data)
    : hasCheck_(hasCheck)
    , textFlags_(textFlags)
    , text_(std::make_unique<xqTextLabel>())
{
    lineAttr_.lineStyleB = 0; // a bar ends where its line does
    lineAttr_.setBackColour(lineAttr_.getColour());

    xqTextAttr attr{true};
    attr.setFont({.typeface = "Courier"_xq,
        .size = xqMeasurement::of(8, MeasureUnit::point),
        .weight = xqTextAttr::normalWeight,
        .italic = false});
    dataField_ = insertField(*text_, data, attr);
    // Links the data field back to its barcode. The field in the display label gets no such link.
    dataField_->barcode_ = this;
}

// The data goes over as plain text with one set of attributes. The field is inserted into the new
// label, so text_ must be declared before dataField_. The display isn't copied but built again
// when asked for.
xqBarcode::xqBarcode(const xqBarcode& other)
    : xqObj()
    , hasCheck_(other.hasCheck_)
    , textFlags_(other.textFlags_)
    , lineAttr_(other.lineAttr_)
    , text_(other.newLabel())
    , dataField_(insertField(*text_, other.dataField_->getPlainText(), other.getTextAttr()))
{
    dataField_->barcode_ = this;
}

xqBarcode::~xqBarcode()
{
    // Runs before the members are destroyed, so the field can't reach a half-destroyed barcode
    // while its label goes away.
    dataField_->barcode_ = nullptr;
}

void xqBarcode::draw(xqGfxEnv& env, std::uint32_t flags) const
{
    render(&env, getWidth(), flags);
}

// Works on the text in place. The false lets requireDisplay append check text; an override that
// returns true keeps it from doing so.
bool xqBarcode::filterText(std::u32string& text) const
{
    std::erase_if(text, [this](char32_t character) { return !isValidChar(character); });
    return false;
}

void xqBarcode::removeControlChars(std::u32string& text)
{
    std::erase_if(text, [](char32_t character) { return character < 32 || character == 127; });
}

void xqBarcode::setCheckMode(bool hasCheck)
{
    // Setting the same mode again keeps the display and spares the owner a refresh.
    if (std::exchange(hasCheck_, hasCheck) != hasCheck)
        invalidateDisplay();
}

const xqTextServicePair& xqBarcode::getServices() const
{
    return text_->getServices();
}

void xqBarcode::setServices(const xqTextServicePair& services)
{
    text_->setServices(services);
    // A display label made later takes its services from text_, through newLabel.
    if (display_ && display_->label)
        display_->label->setServices(services);
}

void xqBarcode::setAttrPool(xqGfxAttrPool* pool)
{
    // The services are set as a whole, so the other two are read back and passed on unchanged.
    setServices({pool, getServices().fontService, getServices().locales});
}

void xqBarcode::setFontService(xqFontService* service)
{
    setServices({getServices().attrPool, service, getServices().locales});
}

void xqBarcode::setLegacyFlags(const xqTextLegacy& legacy)
{
    legacy_.assign(legacy);
    if (display_ && display_->label)
        display_->label->setLegacy(legacy_);
}

void xqBarcode::setTextAttr(const xqTextAttr& attr)
{
    xqTextRange(text_.get()).setTextAttr(attr);
    // The display label took its attributes when it was made, so it has to be made again.
    invalidateDisplay();
}

xqTextAttr xqBarcode::getTextAttr() const
{
    xqTextAttr attr;
    text_->getTextAttr(0, text_->getCharCount(), attr);
    return attr;
}

std::u32string xqBarcode::getData() const
{
    const xqString data = dataField_->getPlainText();
    std::u32string characters;
    // There is no step in the loop head, because nextCodePoint moves position on, past both halves
    // of a surrogate pair where needed.
    for (std::size_t position = 0; position < data.length();)
        characters += data.nextCodePoint(position);
    return characters;
}

std::u32string xqBarcode::getUngroupedData() const
{
    std::u32string data = getData();
    std::erase_if(data, [](char32_t character) { return character == ' ' || character == '-'; });
    return data;
}

bool xqBarcode::areValidChars(std::u32string_view text) const
{
    return std::ranges::all_of(text, [this](char32_t character) { return isValidChar(character); });
}

bool xqBarcode::canHoldData() const
{
    constexpr std::size_t mostUnits = 2000; // scanners end at a few hundred
    // The length is tested first, so hasRoomForData never has to work through overlong data.
    return dataField_->getPlainText().length() <= mostUnits && hasRoomForData();
}

bool xqBarcode::hasRoomForData() const
{
    return areValidChars(getData());
}

// Fills the cache from const methods. The reference holds until the next invalidateDisplay.
xqBarcode::Display& xqBarcode::requireDisplay() const
{
    if (!display_) {
        std::u32string text = getData();
        // filterText must stand first: it has to run even when no check is wanted, and the check
        // text is computed from what it leaves.
        if (!filterText(text) && hasCheck_)
            text += computeCheckText(text);
        display_ = std::make_unique<Display>(Display{std::move(text)});
    }
    return *display_;
}

const std::u32string& xqBarcode::getDisplayText() const
{
    return requireDisplay().text;
}

xqBcField& xqBarcode::getDisplayField() const
{
    Display& display = requireDisplay();
    // Encoding bars needs the text alone, so the label waits for the first call that needs it.
    if (!display.field) {
        display.label = newLabel();
        display.field = insertField(*display.label, xqString(display.text), getTextAttr());
    }
    return *display.field;
}

xqTextDisplay& xqBarcode::getDisplay() const
{
    // Called for its effect: it makes sure that display_ and its label exist for the next lines.
    getDisplayField();
    lendContext(*display_->label);
    return display_->label->createDisplay();
}

xqMeasurement xqBarcode::getTextWidth() const
{
    return getDisplay().getTextRect(false).getWidth();
}

xqMeasurement xqBarcode::getTextHeight() const
{
    return getDisplay().getTextRect(false).getHeight();
}

void xqBarcode::invalidateDisplay()
{
    // Dropped before the owner is told, so that a refresh which asks for the display at once gets
    // a new one.
    display_.reset();
    if (ownerEmbed_)
        ownerEmbed_->refreshDisplay(true);
}

std::unique_ptr<xqTextLabel> xqBarcode::makeLabel(
    std::u32string_view text, const xqTextAttr& changes) const
{
    std::unique_ptr<xqTextLabel> label = newLabel();
    label->setText(xqString(text));
    xqTextRange all(label.get());
    // The barcode's own attributes come first, so that the changes win where both set something.
    // The range is taken after the text is in, to cover it.
    all.setTextAttr(getTextAttr());
    all.setTextAttr(changes);
    lendContext(*label);
    return label;
}

std::unique_ptr<xqTextLabel> xqBarcode::newLabel() const
{
    auto label = std::make_unique<xqTextLabel>();
    label->setServices(getServices());
    label->setLegacy(legacy_);
    return label;
}

void xqBarcode::lendContext(xqTextLabel& label) const
{
    // A label that already has a context keeps it, and without an owner there is none to lend.
    if (!ownerEmbed_ || label.getContext())
        return;
    if (const xqTextStream* stream = ownerEmbed_->getPosition().getStream())
        label.setContext(stream->getContext());
}

xqMeasurement xqBcLengths::get(std::size_t index) const
{
    // A length that was never set reads as the default measurement, not as an error.
    return index < lengths_.size() ? lengths_[index] : xqMeasurement{};
}

void xqBcLengths::set(std::size_t index, const xqMeasurement& length)
{
    // Grows but never shrinks: setting index 3 of an empty list leaves defaults at 0 to 2.
    lengths_.resize(std::max(lengths_.size(), index + 1));
    lengths_[index] = length;
}

xqMeasurement xqBcLengths::getLargest() const
{
    // For an empty list max_element gives the end, which must not be dereferenced.
    return lengths_.empty() ? xqMeasurement{} : *std::max_element(lengths_.begin(), lengths_.end());
}

xqBcVarWidth::xqBcVarWidth(
    bool hasCheck, xqBcTextFlags textFlags, const xqString& data, const xqMeasurement& barHeight)
    : xqBarcode(hasCheck, textFlags, data)
    , barHeight_(barHeight)
{
}

void xqBcVarWidth::setWidths(std::initializer_list<xqMeasurement> widths)
{
    for (std::size_t widthClass = 0; const xqMeasurement& width : widths) {
        setBarWidth(widthClass, width);
        // The index advances only here, so a bar and a space of the same class get the same width.
        setSpaceWidth(widthClass++, width);
    }
}

xqMeasurement xqBcVarWidth::divideWidth(const xqMeasurement& width, double modules)
{
    // Less than one module gives the default measurement, which also keeps zero out of the
    // division. A width of 50 mm over 100 modules gives 0.5 mm.
    return modules >= 1 ? ScaleMeasurement(width, 1 / modules) : xqMeasurement{};
}

xqBcVarHeight::xqBcVarHeight(bool hasCheck, const xqString& data, const xqMeasurement& barWidth,
    const xqMeasurement& spaceWidth)
    : xqBarcode(hasCheck, xqBcTextFlags::none, data)
    , barWidth_(barWidth)
    , spaceWidth_(spaceWidth)
{
}

void xqBcVarHeight::setBarHeights(std::initializer_list<xqMeasurement> heights)
{
    // The position in the list is the kind of bar, so callers must list heights in the order of
    // the kinds.
    for (std::size_t kind = 0; const xqMeasurement& height : heights)
        setBarHeight(kind++, height);
}
