/*
 * Writes PDF content operators into a string and keeps a copy of the graphics state they lead to.
 * Most setters compare with that copy first and write nothing when the value is already in force,
 * so the copy has to follow whatever goes into the content. Path methods also grow a bounding box
 * in the coordinates outside the content, by way of the current matrix. Resources that the content
 * names are noted on the side, for the form XObject that is made from it later.
 */
#include "forms/fields/appearance/content/content_writer.h"

#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <limits>

namespace {

constexpr Fixed lowest = std::numeric_limits<Fixed>::min();
constexpr Fixed highest = std::numeric_limits<Fixed>::max();
// An inside-out box: left and bottom are as high as possible, right and top as low, so the first
// point replaces all four edges through min and max.
constexpr FixedRect nothing{highest, lowest, lowest, highest};

void appendNumber(std::string& content, Fixed number)
{
    char digits[33];
    PeluSupport.fixedToString(number, digits, sizeof digits, 4);
    // The space after each number lets the next number or the operator follow directly.
    content.append(digits).append(" ");
}

void appendNumbers(std::string& content, std::initializer_list<Fixed> numbers)
{
    for (const Fixed number : numbers)
        appendNumber(content, number);
}

void appendMatrix(std::string& content, const FixedMatrix& m)
{
    appendNumbers(content, {m.a, m.b, m.c, m.d, m.h, m.v});
}

// Whether the value was another one.
template <class Value> bool changes(Value& present, const Value& next)
{
    if (present == next)
        return false;
    // The value is kept even if the caller then writes nothing, as happens with a transparent
    // colour.
    present = next;
    return true;
}

bool isTransparent(const ColorSpec& color)
{
    return color.isSpace(ColorSpec::transparent);
}

}

ContentWriter::ContentWriter()
    : bbox_(nothing)
{
}

ContentWriter::~ContentWriter()
{
    releaseTextServices();
}

void ContentWriter::reset()
{
    content_.clear();
    // One default state has to be there from the start, because the setters compare with it.
    states_.assign(1, {});
    bbox_ = nothing;
    bboxGrown_ = false;
    maxStrokeWidth_ = 0;
    resources_.clear();
    inText_ = false;
    lineOrigin_ = {};
}

void ContentWriter::setBBox(const FixedRect& box)
{
    bbox_ = box;
    bboxGrown_ = false;
}

void ContentWriter::appendForeign(std::string_view operators)
{
    // Just the colours and the font are forgotten below. Foreign operators that change other
    // state, such as the line width, need saveState before and restoreState after them.
    content_ += operators;
    // Unlike every colour and font, so that the next ones are written.
    constexpr ColorSpec unknown{static_cast<ColorSpec::Space>(ColorSpec::transparent - 1)};
    state().fillColor = state().strokeColor = unknown;
    state().font = Atom::none;
}

void ContentWriter::writeNumber(Fixed number, const char* contentOperator)
{
    appendNumber(content_, number);
    writeOperator(contentOperator);
}

void ContentWriter::writeOperator(const char* contentOperator)
{
    content_.append(contentOperator).append("\n");
}

// The margin is that of the line that goes through the point.
void ContentWriter::growBBox(Fixed x, Fixed y, bool widen)
{
    const FixedMatrix& matrix = state().matrix;
    // Half the line width, scaled by the larger of the matrix entries a and b: a width of 2 under
    // a scale of 3 gives a margin of 3. Points that bound no line get none.
    const Fixed margin = widen ? PeluSupport.fixedMultiply(state().lineWidth / 2,
                             std::max(std::abs(matrix.a), std::abs(matrix.b)))
                               : 0;
    FixedPoint point{x, y};
    PeluSupport.transformPoint(&point, &matrix, &point);
    const FixedRect grown{std::min(bbox_.left, point.x - margin),
        std::max(bbox_.top, point.y + margin), std::max(bbox_.right, point.x + margin),
        std::min(bbox_.bottom, point.y - margin)};
    // The flag rises when the box really changes and stays up until setBBox or reset.
    bboxGrown_ |= changes(bbox_, grown);
}

void ContentWriter::saveState()
{
    writeOperator("q");
    states_.push_back(state());
}

void ContentWriter::restoreState()
{
    writeOperator("Q");
    // The first state stays, so there is a current one even after a Q without its q.
    if (states_.size() > 1)
        states_.pop_back();
}

void ContentWriter::concatMatrix(const FixedMatrix& matrix)
{
    appendMatrix(content_, matrix);
    writeOperator("cm");
    // growBBox takes points through this matrix, so it has to change along with the cm in the
    // content.
    PeluSupport.concatMatrix(&state().matrix, &state().matrix, &matrix);
}

void ContentWriter::setFlatness(Fixed flatness)
{
    if (changes(state().flatness, flatness))
        writeNumber(flatness, "i");
}

void ContentWriter::setLineCap(std::int32_t cap)
{
    // Caps and joins are plain integers, not Fixed, and so do not go through appendNumber.
    if (changes(state().lineCap, cap))
        content_.append(std::to_string(cap)).append(" J\n");
}

void ContentWriter::setLineJoin(std::int32_t join)
{
    if (changes(state().lineJoin, join))
        content_.append(std::to_string(join)).append(" j\n");
}

void ContentWriter::setLineWidth(Fixed width)
{
    if (changes(state().lineWidth, width))
        writeNumber(width, "w");
}

void ContentWriter::setMiterLimit(Fixed limit)
{
    if (changes(state().miterLimit, limit))
        writeNumber(limit, "M");
}

void ContentWriter::setDash(const std::vector<Fixed>& lengths, Fixed phase)
{
    // Both comparisons must run, since they also store the new values; the first result is
    // therefore kept aside. An empty list of lengths writes an empty array, which means a solid
    // line.
    const bool isOther = changes(state().dash, lengths);
    if (!changes(state().dashPhase, phase) && !isOther)
        return;
    content_ += '[';
    for (const Fixed length : lengths)
        appendNumber(content_, length);
    content_ += "] ";
    writeNumber(phase, "d");
}

void ContentWriter::setExtGState(Fixed fillAlpha, Fixed strokeAlpha, Atom blendMode)
{
    GraphicsState& now = state();
    // The single | makes all three comparisons run, so that each new value is stored; || would
    // stop at the first difference. A negative alpha or no blend mode leaves that value alone.
    const bool isOther = (fillAlpha >= 0 && changes(now.fillAlpha, fillAlpha))
        | (strokeAlpha >= 0 && changes(now.strokeAlpha, strokeAlpha))
        | (blendMode != Atom::none && changes(now.blendMode, blendMode));
    if (!isOther)
        return;
    // The number is taken before the state is added, so the first one is /R0, at index 0 of
    // extGStates_.
    content_.append("/R").append(std::to_string(extGStates_.size())).append(" gs\n");
    extGStates_.push_back({fillAlpha, strokeAlpha, blendMode});
}

void ContentWriter::setFillAlpha(Fixed alpha, Atom blendMode)
{
    setExtGState(alpha, -1, blendMode);
}

void ContentWriter::setFillColorSpace(Atom name)
{
    if (!changes(state().fillColorSpace, name))
        return;
    AppendPDFName(content_, name);
    content_ += " cs\n";
}

void ContentWriter::setFillColorN(Atom pattern, const std::vector<Fixed>& components)
{
    // Components come before the pattern's name, the order that scn expects. Nothing is compared
    // here, so each call writes its operator.
    for (const Fixed component : components)
        appendNumber(content_, component);
    if (pattern == Atom::none) {
        content_ += "sc\n";
    } else {
        AppendPDFName(content_, pattern);
        content_ += " scn\n";
    }
    state().fillColorSpace = pattern;
}

void ContentWriter::setFillColor(const ColorSpec& color)
{
    // A transparent colour has no operator. It is just remembered, and fill then drops the path
    // instead of painting it.
    if (changes(state().fillColor, color) && !isTransparent(color))
        content_.append(color.toPDFOperator(false)).append("\n");
}

void ContentWriter::setStrokeColor(const ColorSpec& color)
{
    if (changes(state().strokeColor, color) && !isTransparent(color))
        content_.append(color.toPDFOperator(true)).append("\n");
}

void ContentWriter::setFillGray(Fixed gray)
{
    setFillColor({ColorSpec::gray, {gray}});
}

void ContentWriter::setStrokeGray(Fixed gray)
{
    setStrokeColor({ColorSpec::gray, {gray}});
}

void ContentWriter::resetGraphicsState()
{
    // These are the values a PDF page starts with. Going through the setters, a value that already
    // holds is not written again.
    setFillGray(0);
    setStrokeGray(0);
    setFlatness(0);
    setLineCap(0);
    setDash({});
    setLineJoin(0);
    setLineWidth(fixedOne);
    setMiterLimit(fixedFromInt(10));
}

void ContentWriter::moveTo(Fixed x, Fixed y)
{
    appendNumbers(content_, {x, y});
    writeOperator("m");
    growBBox(x, y, true);
}

void ContentWriter::lineTo(Fixed x, Fixed y)
{
    appendNumbers(content_, {x, y});
    writeOperator("l");
    growBBox(x, y, true);
}

void ContentWriter::curveTo(Fixed x1, Fixed y1, Fixed x2, Fixed y2, Fixed x3, Fixed y3)
{
    appendNumbers(content_, {x1, y1, x2, y2, x3, y3});
    writeOperator("c");
    // A curve lies within the hull of its start, control and end points, so the box may come out
    // larger than the curve but does not cut it.
    growBBox(x1, y1, true);
    growBBox(x2, y2, true);
    growBBox(x3, y3, true);
}

void ContentWriter::rectangle(const FixedRect& rect)
{
    // The corners may come in any order, while re gets the lower left one and positive sizes: left
    // 50 and right 10 become x 10 and width 40.
    appendNumbers(content_,
        {std::min(rect.left, rect.right), std::min(rect.top, rect.bottom),
            std::abs(rect.right - rect.left), std::abs(rect.top - rect.bottom)});
    writeOperator("re");
    growBBox(rect.left, rect.bottom, true);
    growBBox(rect.right, rect.top, true);
}

void ContentWriter::endPath()
{
    writeOperator("n");
}

void ContentWriter::stroke()
{
    // With a transparent colour the path still has to be ended, so n takes the place of S, and the
    // line width does not count for the box.
    if (isTransparent(state().strokeColor))
        return writeOperator("n");
    writeOperator("S");
    maxStrokeWidth_ = std::max(maxStrokeWidth_, state().lineWidth);
}

void ContentWriter::closeStroke()
{
    if (isTransparent(state().strokeColor))
        return writeOperator("h");
    writeOperator("s");
    maxStrokeWidth_ = std::max(maxStrokeWidth_, state().lineWidth);
}

void ContentWriter::fill()
{
    writeOperator(isTransparent(state().fillColor) ? "n" : "f");
}

void ContentWriter::clip()
{
    // W takes effect with the operator that ends the path, so endPath, fill or stroke has to
    // follow.
    writeOperator("W");
}

void ContentWriter::beginText()
{
    writeOperator("BT");
    inText_ = true;
    // BT starts with a fresh text matrix, whatever the last text object set, so the remembered one
    // and the line's origin go back as well.
    state().textMatrix = {};
    lineOrigin_ = {};
}

void ContentWriter::endText()
{
    writeOperator("ET");
    inText_ = false;
    state().textMatrix = {};
}

void ContentWriter::setCharSpacing(Fixed spacing)
{
    if (changes(state().charSpacing, spacing))
        writeNumber(spacing, "Tc");
}

void ContentWriter::setWordSpacing(Fixed spacing)
{
    if (changes(state().wordSpacing, spacing))
        writeNumber(spacing, "Tw");
}

void ContentWriter::setLeading(Fixed leading)
{
    if (changes(state().leading, leading))
        writeNumber(leading, "TL");
}

void ContentWriter::setFont(Atom name, Fixed size)
{
    // Name and size share one operator, so both are stored before deciding, and a change of either
    // writes both.
    const bool isOther = changes(state().font, name);
    if (!changes(state().fontSize, size) && !isOther)
        return;
    AppendPDFName(content_, name);
    content_ += ' ';
    writeNumber(size, "Tf");
}

void ContentWriter::setTextMatrix(const FixedMatrix& matrix)
{
    if (!changes(state().textMatrix, matrix))
        return;
    appendMatrix(content_, matrix);
    writeOperator("Tm");
    // Tm also starts a new line, and a later moveText counts from here.
    lineOrigin_ = {matrix.h, matrix.v};
}

FixedMatrix ContentWriter::getLineMatrix() const
{
    // Scale and rotation come from the text matrix, the position from the start of the line.
    FixedMatrix matrix = state().textMatrix;
    matrix.h = lineOrigin_.x;
    matrix.v = lineOrigin_.y;
    return matrix;
}

void ContentWriter::moveText(Fixed x, Fixed y)
{
    appendNumbers(content_, {x, y});
    writeOperator("Td");
    const FixedMatrix line = getLineMatrix();
    const FixedMatrix move{fixedOne, 0, 0, fixedOne, x, y};
    // Td counts from the start of the line, not from where the last text ended. With an unscaled
    // line at 10, 100, moving by 0, -14 leads to 10, 86, which becomes the new origin.
    PeluSupport.concatMatrix(&state().textMatrix, &line, &move);
    lineOrigin_ = {state().textMatrix.h, state().textMatrix.v};
}

void ContentWriter::showTextBytes(std::string_view codes, Fixed shift)
{
    writeShifted(shift, [&] { AppendPDFString(content_, codes); });
}

void ContentWriter::showText(const FormString& text, PDFont font, Fixed shift)
{
    writeShifted(shift, [&] { appendCodes(text, font); });
}

void ContentWriter::nextLineShowText(const FormString& text, PDFont font)
{
    appendCodes(text, font);
    content_ += " '\n";
}

void ContentWriter::showUnicodeText(std::u16string_view units)
{
    std::string bytes;
    // The high byte goes first, so the letter A is written as <0041>.
    for (const char16_t unit : units)
        bytes.append({static_cast<char>(unit >> 8), static_cast<char>(unit)});
    AppendPDFHexString(content_, bytes);
    content_ += " Tj\n";
}

void ContentWriter::noteFontState(Atom name, Fixed size)
{
    // Writes nothing. It tells the copy of the state about a font that the content already
    // selects, so that setFont with the same name and size stays silent.
    state().font = name;
    state().fontSize = size;
    inText_ = true;
    lineOrigin_ = {};
}

template <class AppendString> void ContentWriter::writeShifted(Fixed shift, AppendString append)
{
    if (shift == 0) {
        append();
        content_ += " Tj\n";
        return;
    }
    content_ += '[';
    // TJ subtracts its numbers, in thousandths of the font size, hence the minus sign: a shift of
    // 6 at size 12 gives -500. The font size has to be known by now, from setFont or
    // noteFontState.
    appendNumber(content_,
        PeluSupport.fixedMultiply(
            -PeluSupport.fixedDivide(shift, state().fontSize), fixedFromInt(1000)));
    append();
    content_ += " ] TJ\n";
}

void ContentWriter::addResource(Atom category, Atom name, Atom alias, CosObj object)
{
    // The object is not compared: for the same category, name and alias the one noted first stays.
    const bool isKnown = std::any_of(resources_.begin(), resources_.end(), [&](const auto& known) {
        return known.category == category && known.name == name && known.alias == alias;
    });
    if (!isKnown)
        resources_.insert(resources_.begin(), {category, name, alias, object});
}

void ContentWriter::addXObject(Atom name, Atom alias, CosObj object)
{
    addResource("XObject"_atom, name, alias, object);
}

void ContentWriter::addFont(Atom name, Atom alias, CosObj object)
{
    addResource("Font"_atom, name, alias, object);
}

void ContentWriter::addPattern(Atom name, Atom alias, CosObj object)
{
    addResource("Pattern"_atom, name, alias, object);
}

void ContentWriter::drawXObject(Atom name)
{
    AppendPDFName(content_, name);
    content_ += " Do\n";
    // The form has to be added before it is drawn, or the box does not grow. The search goes by
    // name, not by alias.
    const auto form = std::find_if(resources_.begin(), resources_.end(), [&](const auto& resource) {
        return resource.category == "XObject"_atom && resource.name == name
            && Cos.getObjectType(resource.object) == CosKind::stream;
    });
    if (form == resources_.end())
        return;
    FixedRect box;
    const std::int32_t error = tryHost([&] {
        const FixedMatrix matrix = GetMatrixEntry(form->object, "Matrix"_atom);
        const FixedRect formBox = GetRectEntry(form->object, "BBox"_atom);
        // The form's own matrix is applied here, and growBBox then applies the current one. There
        // is no margin, as no line of this content runs along the edges.
        PeluSupport.transformRect(&box, &matrix, &formBox);
    });
    if (error)
        return;
    growBBox(box.left, box.bottom, false);
    growBBox(box.right, box.top, false);
}

Atom ContentWriter::makeResourceName(Atom category, const char* prefix) const
{
    // The count is the next free number as long as each name is added before another is asked for:
    // with P0 and P1 noted, the next is P2.
    const auto count = std::count_if(resources_.begin(), resources_.end(),
        [&](const auto& resource) { return resource.category == category; });
    return Core.atomFromString((prefix + std::to_string(count)).c_str());
}

void ContentWriter::markedContent(Atom tag, CosObj properties)
{
    // No tag means the end of the marked content begun before.
    if (tag == Atom::none)
        return writeOperator("EMC");
    AppendPDFName(content_, tag);
    if (!IsDict(properties))
        return writeOperator(" BMC ");
    const Atom name = makeResourceName("Properties"_atom, "P");
    // The properties are noted under the alias, the key that the form's resources will use. The
    // first dictionary with the tag Span gives /Span /P0 BDC.
    addResource("Properties"_atom, Atom::none, name, properties);
    content_ += ' ';
    AppendPDFName(content_, name);
    writeOperator(" BDC");
}
