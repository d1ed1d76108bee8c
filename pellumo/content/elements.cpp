#include "pellumo/content/elements.h"

#include "pellumo/content/content_parser.h"
#include "pellumo/core/errors.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"

#include <algorithm>

namespace pellumo::content {

using namespace model;

namespace {

std::string concatenate(const Matrix& m)
{
    return writeNumbers({m.a, m.b, m.c, m.d, m.h, m.v}) + "cm\n";
}

std::string inverse(const Matrix& m)
{
    const double determinant = m.a * m.d - m.b * m.c;
    if (determinant == 0)
        return {};
    return concatenate(
        {m.d / determinant, -m.b / determinant, -m.c / determinant, m.a / determinant,
            (m.c * m.v - m.d * m.h) / determinant, (m.b * m.h - m.a * m.v) / determinant});
}

}

CosObj newStreamOf(CosDoc document, std::string_view bytes, bool isCompressed)
{
    CosObj attributes = cos::newDictionary(document, false, 2);
    if (isCompressed)
        cos::putDictEntry(
            attributes, "Filter"_atom, cos::newName(document, false, "FlateDecode"_atom));
    const ByteStream source
        = support::openMemoryReadStream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
    const CosObj stream = cos::newStream(document, true, source, 0, true, attributes, nullptr, -1);
    support::closeStream(source);
    return stream;
}

Box formBox(CosObj form)
{
    const CosObj array = entryOf(form, "Matrix"_atom);
    Matrix matrix;
    double* const numbers[] = {&matrix.a, &matrix.b, &matrix.c, &matrix.d, &matrix.h, &matrix.v};
    for (int i = 0; i < 6; ++i)
        *numbers[i]
            = Box::toDouble(fixedOr(itemOf(array, i), static_cast<Fixed>(*numbers[i]) * fixedOne));
    return Box::fromFixed(rectOr(entryOf(form, "BBox"_atom), {})).transformed(matrix);
}

std::string writeNumbers(std::initializer_list<double> values)
{
    std::string text;
    for (const double value : values) {
        char buffer[34];
        support::fixedToString(
            support::floatToFixed(value), buffer, static_cast<std::int32_t>(sizeof buffer), 5);
        text.append(buffer).append(" ");
    }
    return text;
}

Resources::Resources(CosDoc document, CosObj existing)
    : document_{document}
{
    if (!isDictionary(existing)) {
        dictionary_ = cos::newDictionary(document, true, 4);
        return;
    }
    const bool isForeign = cos::getObjectDoc(existing) != document;
    dictionary_ = cos::copyObject(existing, document, isForeign);
}

std::string Resources::add(Atom category, CosObj object)
{
    const auto known = std::ranges::find(added_, object, &std::pair<CosObj, std::string>::first);
    if (known != added_.end())
        return known->second;
    // The categories may be shared with the page that the resources come from.
    const CosObj shared = entryOf(dictionary_, category);
    const CosObj names = isDictionary(shared) ? cos::copyObject(shared, document_, false)
                                              : cos::newDictionary(document_, false, 2);
    std::string name;
    for (int number = 0; name.empty() || cos::dictHasKeyString(names, name.c_str()); ++number)
        name = atomName(category)[0] + std::to_string(number);
    const CosObj here = cos::getObjectDoc(object) == document_
        ? object
        : cos::copyObject(object, document_, true);
    cos::putDictEntryString(names, name.c_str(), here);
    cos::putDictEntry(dictionary_, category, names);
    added_.emplace_back(object, name);
    return name;
}

bool Element::isForm() const
{
    return object() && nameOf(entryOf(object(), "Subtype"_atom)) == "Form"_atom;
}

CosObj Element::outerResources() const
{
    return cos::getNullObject();
}

Content::Content(CosObj contents, CosObj resources, MarkedContent marked)
    : resources_{resources}
{
    const std::string operators = readContents(contents);
    const bool groups = marked == MarkedContent::asContainers && !operators.empty();
    ParsedContent parsed
        = parseContent(operators, resources, groups ? cos::getObjectDoc(contents) : nullptr);
    fill(std::move(parsed.slots), std::move(parsed.tail));
}

void Content::fill(std::vector<Slot> slots, std::string tail)
{
    slots_ = std::move(slots);
    tail_ = std::move(tail);
}

Content::~Content()
{
    for (const Slot& slot : slots_)
        if (--slot.element->references == 0)
            delete slot.element;
}

// An element stands in the space of the page, whatever those before it have made of that.
void Content::insert(std::int32_t after, Element* element)
{
    const auto place = static_cast<std::size_t>(
        std::clamp<std::int64_t>(std::int64_t{after} + 1, 0, std::ssize(slots_)));
    Slot slot{"", element, {}};
    const auto drawsOnly = [](const Slot& other) { return other.before.empty(); };
    if (place == slots_.size()) {
        if (!tail_.empty() || !std::ranges::all_of(slots_, drawsOnly)) {
            std::string& start = slots_.empty() ? tail_ : slots_.front().before;
            start.insert(0, "q\n");
            slot.before = std::exchange(tail_, {}) + "Q\n";
        }
    } else if (place > 0 && slots_[place - 1].matrixAfter != Matrix{}) {
        slot.matrixAfter = slots_[place - 1].matrixAfter;
        slot.before = "q\n" + inverse(slot.matrixAfter);
        slots_[place].before.insert(0, "Q\n");
    }
    ++element->references;
    slots_.insert(slots_.begin() + static_cast<std::ptrdiff_t>(place), std::move(slot));
}

void Content::remove(std::int32_t index)
{
    if (index < 0 || index >= std::ssize(slots_))
        raiseError(errBadParameter);
    const auto removed = slots_.begin() + index;
    std::string& behind = removed + 1 == slots_.end() ? tail_ : removed[1].before;
    behind.insert(0, removed->before + removed->element->remainder());
    if (--removed->element->references == 0)
        delete removed->element;
    slots_.erase(removed);
}

Box Content::box() const
{
    Box all;
    for (const Slot& slot : slots_)
        all.add(slot.element->box());
    return all;
}

std::string Content::draw(Resources& resources) const
{
    std::string operators;
    for (const Slot& slot : slots_)
        operators.append(slot.before).append(slot.element->draw(resources));
    return operators + tail_;
}

std::string Content::remainder() const
{
    std::string operators;
    for (const Slot& slot : slots_)
        operators.append(slot.before).append(slot.element->remainder());
    return operators + tail_;
}

CosObj Content::write(CosDoc document, bool isCompressed, CosObj* resources) const
{
    Resources needed{document, resources_};
    const std::string operators = draw(needed);
    *resources = needed.dictionary();
    return newStreamOf(document, operators, isCompressed);
}

std::string readContents(CosObj contents)
{
    std::string all;
    if (isKind(contents, CosKind::array)) {
        for (std::int32_t i = 0; i < lengthOf(contents); ++i)
            if (const CosObj part = itemOf(contents, i); isKind(part, CosKind::stream))
                all.append(readContents(part)).append("\n");
        return all;
    }
    const ByteStream stream = isKind(contents, CosKind::stream)
        ? cos::openStreamData(contents, CosData::decoded)
        : nullptr;
    if (!stream)
        return all;
    char buffer[8192];
    while (const std::uint32_t count = support::readStream(buffer, 1, sizeof buffer, stream))
        all.append(buffer, count);
    support::closeStream(stream);
    return all;
}

PageContent newContent()
{
    return new Content;
}

PageContent newContentFromCos(CosObj contents, CosObj resources)
{
    return new Content{contents, resources};
}

ContentElement getContentElement(PageContent content, std::int32_t index)
{
    const auto slots = static_cast<Content*>(content)->slots();
    return index >= 0 && index < std::ssize(slots) ? slots[static_cast<std::size_t>(index)].element
                                                   : nullptr;
}

void addContentElement(PageContent content, std::int32_t after, ContentElement element)
{
    static_cast<Content*>(content)->insert(after, static_cast<Element*>(element));
}

void removeContentElement(PageContent content, std::int32_t index)
{
    static_cast<Content*>(content)->remove(index);
}

CosObj contentToCosStream(
    PageContent content, CosDoc document, bool isCompressed, CosObj* resources)
{
    return static_cast<Content*>(content)->write(document, isCompressed, resources);
}

FixedRect getElementBBox(ContentElement element)
{
    return static_cast<Element*>(element)->box().toFixed();
}

CosObj getElementCosObj(ContentElement element)
{
    const CosObj object = static_cast<Element*>(element)->object();
    return object ? object : cos::getNullObject();
}

}
