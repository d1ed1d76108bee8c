#include "forms/fields/textedit/text/spans.h"

#include "forms/engine/text/model/items.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/services/pasteboard.h"
#include "forms/fields/textedit/text/attribute_converters.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/fields/textedit/text/colours.h"
#include "forms/fields/textedit/text/typefaces.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

using Attr = xqTextAttr;
using Align = Attr::HorizontalAlign;

template <class Id> struct Key {
    const char* name;
    Id id;

    Atom atom() const { return Core.atomFromString(name); }
};

// Written, and not read.
constexpr Key<Attr::MeasureId> paragraphMeasures[]
    = {{"marginl", Attr::MarginLeft}, {"marginr", Attr::MarginRight}, {"special", Attr::TextIndent},
        {"spacebefore", Attr::SpaceBefore}, {"spaceafter", Attr::SpaceAfter}};
constexpr Key<Attr::Axis> scales[]
    = {{"HorizontalScale", Attr::horizontal}, {"VerticalScale", Attr::vertical}};
constexpr Key<Attr::EnumId> numbers[] = {{"HyphLevel", Attr::HyphenationLevel},
    {"HyphMinWord", Attr::HyphenMinWord}, {"HyphMinPrefix", Attr::HyphenMinPrefix},
    {"HyphMinSuffix", Attr::HyphenMinSuffix}, {"HyphMaxLines", Attr::HyphenMaxLines}};
constexpr Key<Attr::FlagId> flags[]
    = {{"Kerning", Attr::Kerning}, {"HyphSuppressNames", Attr::HyphenExcludeInitialCap},
        {"HyphSuppressAcronyms", Attr::HyphenExcludeAllCaps}};
constexpr Key<Align> alignments[]
    = {{"center", Align::center}, {"right", Align::right}, {"justify", Align::justify}};
constexpr Key<std::uint32_t> underlines[]
    = {{"underline", TextLineCode::single}, {"double", TextLineCode::twice},
        {"word", TextLineCode::singleWords}, {"double word", TextLineCode::twiceWords}};
constexpr Key<std::uint32_t> directions[]
    = {{"ltr", Attr::leftToRight}, {"rtl", Attr::rightToLeft}};

template <class Id, std::size_t count>
Atom nameOf(const Key<Id> (&keys)[count], Id id, Atom otherwise = Atom::none)
{
    const auto found = std::ranges::find(keys, id, &Key<Id>::id);
    return found == std::end(keys) ? otherwise : found->atom();
}

template <class Id, std::size_t count>
std::optional<Id> idOf(const Key<Id> (&keys)[count], Atom name)
{
    const auto found = std::ranges::find(keys, name, &Key<Id>::atom);
    return found == std::end(keys) ? std::nullopt : std::optional(found->id);
}

double pointsOf(const xqMeasurement& length)
{
    return length.toUnits(MeasureUnit::point);
}

// Spans come from files: what is no Fixed is cut to one.
xqMeasurement lengthOf(double points)
{
    return MeasurementFromFixed(PeluSupport.floatToFixed(points));
}

double ratioOf(double number)
{
    return PeluSupport.floatToFixed(number) / double{fixedOne};
}

bool startsParagraph(xqTextPosnBase position)
{
    for (;;) {
        const TextItemKind kind = position.prev();
        if (kind == TextItemKind::end || kind == TextItemKind::paragraph
            || kind == TextItemKind::text)
            return kind != TextItemKind::text;
    }
}

void writeDirection(const Attr& attr, Attr::EnumId id, Atom key, CAgg& span)
{
    if (const Atom name = nameOf(directions, attr.getEnum(id)); name != Atom::none)
        span.getEntry(key) = name;
}

void writeFont(const Attr& attr, CAgg& span)
{
    if (attr.hasTypeface())
        span.getEntry("fontFamily"_atom)
            = CAgg::Array{CAgg(AtomFromText(NewFormStringFromXQString(attr.getTypeface())))};
    span.getEntry("fontStyle"_atom)
        = attr.hasItalic() && attr.isItalic() ? "italic"_atom : "normal"_atom;
    if (attr.hasWeight())
        span.getEntry("fontWeight"_atom) = static_cast<std::int32_t>(attr.getWeight());

    const xqTextValue& shift = attr.getBaselineShift();
    const bool isShifted = attr.hasBaselineShift() && !shift.isZero();
    const xqMeasurement size = attr.hasSize() ? attr.getSize() : xqMeasurement();
    if (attr.hasSize()) {
        span.getEntry("textSize"_atom) = pointsOf(size) / (isShifted ? shiftedSizeFactor : 1);
        span.getEntry("textSizeActual"_atom) = pointsOf(size);
    }
    if (isShifted) {
        span.getEntry("baseline"_atom) = pointsOf(shift.resolveBaselineShift({}, size));
        span.getEntry(shift.isDownward() ? "subscript"_atom : "superscript"_atom) = true;
    }
    for (const auto& key : scales)
        if (attr.hasScale(key.id))
            span.getEntry(key.atom()) = attr.getScale(key.id);
}

void writeLook(const Attr& attr, CAgg& span)
{
    if (attr.hasColour())
        span.getEntry("textColor"_atom) = ToColorSpec(attr.getColour());
    if (const std::uint32_t code = attr.getLineThrough();
        code == TextLineCode::none || code == TextLineCode::single || code == TextLineCode::twice)
        span.getEntry("strikethrough"_atom) = code != TextLineCode::none;
    if (attr.getUnderline() != TextLineCode::absent)
        span.getEntry("underline"_atom) = nameOf(underlines, attr.getUnderline());
    if (attr.hasMeasure(Attr::LetterSpacing)) {
        const xqTextMeasure& spacing = attr.getMeasure(Attr::LetterSpacing);
        span.getEntry("CharSpacingUnit"_atom) = static_cast<std::int32_t>(spacing.kind);
        span.getEntry("CharSpacing"_atom)
            = spacing.isRelative() ? spacing.ratio : pointsOf(spacing.length);
    }
    for (const auto& key : flags)
        if (attr.hasFlag(key.id))
            span.getEntry(key.atom()) = attr.getFlag(key.id);
}

void writeParagraph(const Attr& attr, CAgg& span)
{
    if (attr.hasHorizontalAlign())
        span.getEntry("alignment"_atom)
            = nameOf(alignments, attr.getHorizontalAlign(), "left"_atom);
    if (attr.hasVerticalAlign())
        span.getEntry("verticalalignment"_atom)
            = std::max(static_cast<std::int32_t>(attr.getVerticalAlign()) - 1, 0);
    const auto writeMeasure = [&](const Key<Attr::MeasureId>& key) {
        if (attr.hasMeasure(key.id))
            span.getEntry(key.atom()) = pointsOf(attr.resolveMeasure(attr.getMeasure(key.id)));
    };
    std::ranges::for_each(paragraphMeasures, writeMeasure);
    writeMeasure({"linespacing", Attr::LineHeight});
    for (const auto& key : numbers)
        if (attr.hasEnum(key.id))
            span.getEntry(key.atom()) = static_cast<std::int32_t>(attr.getEnum(key.id));
}

// Its entries convert themselves as they are read, so it gives copies of them.
struct SpanReader {
    std::optional<CAgg> operator[](Atom key) const
    {
        const CAgg* entry = span.find(key);
        return entry ? std::optional(*entry) : std::nullopt;
    }
    bool isSet(Atom key) const { return (*this)[key].value_or(CAgg(false)).asBool(); }

    const CAgg& span;
};

void readFont(const SpanReader& span, Attr& attr)
{
    xqTextFontDesc font;
    if (auto families = span["fontFamily"_atom]) {
        xqString names;
        for (CAgg& family : families->asArray())
            names.append(names.isEmpty() ? "" : ",")
                .append(XQStringFromFormString(TextFromAtom(family.asAtom())));
        if (!names.isEmpty())
            font.typeface = ChooseTypeface(names, attr.getFontService());
    }
    if (auto style = span["fontStyle"_atom];
        style && (style->asAtom() == "italic"_atom || style->asAtom() == "normal"_atom))
        font.italic = style->asAtom() == "italic"_atom;
    if (auto weight = span["fontWeight"_atom])
        font.weight = static_cast<std::uint32_t>(std::max(weight->asInt(), 0));
    for (const Atom key : {"textSize"_atom, "textSizeActual"_atom})
        if (auto size = span[key])
            font.size = lengthOf(std::max(size->asDouble(), 0.0));
    if (auto scale = span[scales[0].atom()])
        font.horizontalScale = ratioOf(scale->asDouble());
    if (auto scale = span[scales[1].atom()])
        font.verticalScale = ratioOf(scale->asDouble());

    const bool isSubscript = span.isSet("subscript"_atom);
    const xqMeasurement size = font.size.value_or(attr.getSize());
    if (auto shift = span["baseline"_atom]) {
        attr.setBaselineShift(lengthOf(shift->asDouble()));
    } else if ((isSubscript || span.isSet("superscript"_atom)) && size.getValue() >= 0) {
        attr.setBaselineShift(
            ScaleMeasurement(size, isSubscript ? subscriptShift : superscriptShift));
        font.size = ScaleMeasurement(size, shiftedSizeFactor);
    } else {
        attr.setBaselineShift({});
    }
    attr.setFont(font);
}

std::uint32_t underlineOf(CAgg value)
{
    if (value.getType() == CAgg::Type::Atom)
        return idOf(underlines, value.asAtom()).value_or(TextLineCode::none);
    const bool isSingle = value.getType() == CAgg::Type::Bool ? value.asBool()
        : value.getType() == CAgg::Type::Text                 ? value.asText().utf8() == "underline"
                                                              : false;
    return LineCodeOfCount(isSingle);
}

void readLook(const SpanReader& span, Attr& attr)
{
    if (auto color = span["textColor"_atom])
        attr.setColour(ToEngineColour(color->asColor()));
    if (auto through = span["strikethrough"_atom])
        attr.setLineThrough(LineCodeOfCount(through->asBool()));
    if (auto underline = span["underline"_atom])
        attr.setUnderline(underlineOf(*underline));
    if (auto spacing = span["CharSpacing"_atom]) {
        const auto kind = static_cast<xqTextMeasure::Kind>(
            span["CharSpacingUnit"_atom].value_or(CAgg(0)).asInt());
        const xqTextMeasure relative(kind, ratioOf(spacing->asDouble()));
        attr.setMeasure(Attr::LetterSpacing,
            relative.isRelative() ? relative : xqTextMeasure(lengthOf(spacing->asDouble())));
    }
    for (const auto& key : flags)
        if (auto flag = span[key.atom()])
            attr.setFlag(key.id, flag->asBool());
}

void readParagraph(const SpanReader& span, Attr& attr)
{
    if (auto name = span["alignment"_atom])
        attr.setHorizontalAlign(idOf(alignments, name->asAtom()).value_or(Align::left));
    if (auto place = span["verticalalignment"_atom])
        attr.setVerticalAlign(
            VerticalAlignOfCode(place->asInt() > 2 ? 0 : std::max(place->asInt(), 0)));
    for (const auto& [key, id] :
        {std::pair{"dir"_atom, Attr::RunDirection}, {"paradir"_atom, Attr::ParagraphDirection}})
        if (auto name = span[key])
            if (const auto direction = idOf(directions, name->asAtom()))
                attr.setEnum(id, *direction);
    if (auto height = span["linespacing"_atom])
        attr.setMeasure(Attr::LineHeight, lengthOf(height->asDouble()));
    for (const auto& key : numbers)
        if (auto number = span[key.atom()])
            attr.setEnum(key.id, static_cast<std::uint32_t>(number->asInt()));
}

}

CAgg WriteSpan(const xqTextRange& run)
{
    Attr attr;
    run.getTextAttr(attr);
    CAgg span{CAgg::AtomDict{}};
    xqString text = run.getText();
    if (run.getEnd().peekNext() == TextItemKind::paragraph) {
        text.appendChar('\r');
        span.getEntry("endParagraph"_atom) = true;
    }
    span.getEntry("actualText"_atom) = NewASTextFromXQString(text);
    span.getEntry("text"_atom) = NewASTextFromXQString(text.replaceAll("\n", "\r"));
    if (startsParagraph(run.getStart()))
        writeDirection(attr, Attr::ParagraphDirection, "paradir"_atom, span);
    writeDirection(attr, Attr::RunDirection, "dir"_atom, span);
    writeFont(attr, span);
    writeLook(attr, span);
    writeParagraph(attr, span);
    return span;
}

void ReadSpan(const CAgg& span, xqTextAttr& attr)
{
    readFont({span}, attr);
    readLook({span}, attr);
    readParagraph({span}, attr);
}

// A paragraph without text is a run too.
CAgg StreamToSpans(xqTextStream& stream, bool alwaysOneSpan)
{
    std::vector<std::pair<std::size_t, std::size_t>> runs;
    std::size_t index = 0;
    ForEachLeaf(stream, 0, textEnd, [&](const xqTextStrItem& item) {
        if (item.is(TextItemKind::text))
            runs.emplace_back(index, index + item.getCount());
        else if (item.is(TextItemKind::paragraph) && (runs.empty() || runs.back().second != index))
            runs.emplace_back(index, index);
        index += item.getCount();
    });
    if (runs.empty() && alwaysOneSpan)
        runs.emplace_back(0, textEnd);
    CAgg spans;
    for (const auto& [start, end] : runs)
        spans.asArray().push_back(WriteSpan(xqTextRange(&stream, start, end)));
    return spans;
}

void FillStreamFromSpans(const CAgg& spans, xqTextStream& stream)
{
    if (spans.getType() != CAgg::Type::Array)
        return;
    Attr base;
    xqTextRange(&stream).getTextAttr(base);
    base.setServices(stream.getServices());
    base.setFlag(Attr::BackgroundFlag, true);
    stream.setText({});
    CAgg list = spans;
    Attr attr = base;
    std::size_t from = 0;
    // The last piece of a paragraph speaks for all of it.
    const auto endParagraph = [&] { xqTextRange(&stream, from).setTextAttr(attr); };
    for (const CAgg& span : list.asArray()) {
        const CAgg* entry = span.find("actualText"_atom);
        if (!entry && !(entry = span.find("text"_atom)))
            continue;
        // Only the first span of a paragraph says its direction.
        const std::uint32_t direction = attr.getEnum(Attr::ParagraphDirection);
        attr = base;
        if (direction && !startsParagraph(xqTextPosnBase(&stream, textEnd)))
            attr.setEnum(Attr::ParagraphDirection, direction);
        ReadSpan(span, attr);
        xqString text = XQStringFromFormString(CAgg(*entry).asFormString());
        text.replaceAll("\r\n", "\r");
        for (std::size_t start = 0, end; start <= text.length(); start = end + 1) {
            end = text.findChar('\r', start).value_or(text.length());
            if (start > 0) {
                endParagraph();
                xqTextPosnBase(&stream, textEnd).insertParagraph();
            }
            from = stream.getCharCount();
            stream.appendText(text.substring(start, end - start));
            xqTextRange(&stream, from).setTextAttr(attr, true);
        }
    }
    endParagraph();
}

CAgg GetPasteboardRichText()
{
    xqTextStream stream;
    if (CAS::Text text; !ReadFormPasteboard(stream, nullptr, true) && ReadPasteboardString(text))
        stream.setText(xqString(text.utf8()));
    NormalizeStream(stream, true, true);
    return StreamToSpans(stream);
}
