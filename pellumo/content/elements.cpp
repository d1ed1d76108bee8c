/*
 * Keeps the elements of a content in drawing order and turns PDF streams into such lists and back.
 * The parser fills a list through append, editing goes through insert and remove, and the
 * reference count in the element decides when it is deleted. Writing lets the elements draw one
 * after the other into a shared ContentWriter, while a Resources object gathers what they name;
 * the collected operators then become a new stream. The functions at the end cast the opaque
 * handles of the API to Content and Element and pass the call on.
 */
#include "pellumo/content/elements.h"

#include "pellumo/content/containers.h"
#include "pellumo/content/content_parser.h"
#include "pellumo/content/content_writer.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/limits.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <memory>

namespace pellumo::content {

using namespace model;

CosObj newStreamOf(CosDoc document, std::string_view bytes, Atom filter)
{
    CosObj attributes = cos::newDictionary(document, false, 2);
    if (filter != Atom::none)
        cos::putDictEntry(attributes, "Filter"_atom, cos::newName(document, false, filter));
    // The source is closed when this function returns, so the new stream has to take in the bytes
    // during the call below.
    const std::unique_ptr<ByteStreamRecord, decltype(&support::closeStream)> source{
        support::openMemoryReadStream(bytes.data(), static_cast<std::uint32_t>(bytes.size())),
        support::closeStream};
    const CosObj stream
        = cos::newStream(document, true, source.get(), 0, true, attributes, nullptr, -1);
    cos::destroyObject(attributes); // the stream has copied them
    return stream;
}

// Starts from the identity, so that an entry which is missing or no number falls back to its value
// there: 1 for a and d, 0 for the other four.
Matrix formMatrix(CosObj form)
{
    const CosObj array = entryOf(form, "Matrix"_atom);
    Matrix matrix;
    double* const numbers[] = {&matrix.a, &matrix.b, &matrix.c, &matrix.d, &matrix.h, &matrix.v};
    for (int i = 0; i < 6; ++i)
        *numbers[i]
            = Box::toDouble(fixedOr(itemOf(array, i), static_cast<Fixed>(*numbers[i]) * fixedOne));
    return matrix;
}

// Turning all four corners gives the upright box around a rotated form. A BBox of 0 0 10 20 under
// the matrix 0 1 -1 0 0 0 covers x from -20 to 0 and y from 0 to 10.
Box formBox(CosObj form)
{
    return Box::fromFixed(rectOr(entryOf(form, "BBox"_atom), {})).transformed(formMatrix(form));
}

bool isForm(CosObj xObject)
{
    return xObject && nameOf(entryOf(xObject, "Subtype"_atom)) == "Form"_atom;
}

CosObj Element::outerResources() const
{
    return cos::getNullObject();
}

// The resources are set before parsing because the parser gets at them through the content alone.
Content::Content(CosObj contents, CosObj resources)
    : resources{resources}
{
    parseContent(*this, readContents(contents), cos::getObjectDoc(contents));
}

// An element can sit in several contents, and its owner is the one that took it last. Clearing the
// owner here keeps noteChange from following a pointer to a content that is gone.
Content::~Content()
{
    for (Element* element : elements_) {
        if (element->owner == this)
            element->owner = nullptr;
        if (--element->references == 0)
            delete element;
    }
}

// Unlike insert, this counts no reference and notes no change: the caller's hold becomes that of
// the list.
void Content::append(Element* element)
{
    element->owner = this;
    elements_.push_back(element);
}

void Content::insert(std::int32_t after, Element* element)
{
    // The new element goes behind the one at `after`, so -1 puts it in front. Positions beyond the
    // end append: 5 in a list of three becomes 6 and is cut to 3. The sum is made in 64 bits so
    // that the largest index doesn't overflow.
    const auto place = std::clamp<std::int64_t>(std::int64_t{after} + 1, 0, std::ssize(elements_));
    ++element->references;
    element->owner = this;
    elements_.insert(elements_.begin() + place, element);
    noteChange();
}

void Content::remove(std::int32_t index)
{
    if (index < 0 || index >= std::ssize(elements_))
        raiseError(errBadParameter);
    Element* const element = elements_[static_cast<std::size_t>(index)];
    elements_.erase(elements_.begin() + index);
    if (element->owner == this)
        element->owner = nullptr;
    if (--element->references == 0)
        delete element;
    noteChange();
}

// Climbs from a content to the container that holds it and on to the content which owns that
// container, up to the outermost one or to a container that is in no content.
void Content::noteChange()
{
    for (Content* changed = this; changed;
         changed = changed->holder ? changed->holder->owner : nullptr)
        changed->isChanged = true;
}

Box Content::box() const
{
    Box all;
    for (const Element* element : elements_)
        all.add(element->box());
    return all;
}

void Content::draw(ContentWriter& writer) const
{
    for (const Element* element : elements_)
        element->draw(writer);
}

CosObj Content::write(CosDoc document, Atom filter, CosObj* resourcesNeeded) const
{
    Resources needed{document, resources};
    ContentWriter writer{needed};
    draw(writer);
    // Closes the graphics states that the last elements left saved, so that q and Q balance in the
    // finished stream.
    writer.restoreTo(0);
    // Needs the complete operators, since a name that was there at the start stays if they still
    // mention it.
    needed.keepOnlyUsed(writer.operators);
    *resourcesNeeded = needed.dictionary();
    return newStreamOf(document, writer.operators, filter);
}

std::string readContents(CosObj contents)
{
    std::string all;
    if (isKind(contents, CosKind::array)) {
        // The size is looked at before a part is read, not within it. The line break keeps the
        // last word of one part from running into the first of the next, as q and BT would into
        // qBT.
        for (std::int32_t i = 0; i < lengthOf(contents) && all.size() < maxDecodedBytes; ++i)
            if (const CosObj part = itemOf(contents, i); isKind(part, CosKind::stream))
                all.append(readContents(part)).append("\n");
        return all;
    }
    const ByteStream stream = isKind(contents, CosKind::stream)
        ? cos::openStreamData(contents, CosData::decoded)
        : nullptr;
    // Whatever is neither a stream nor an array, or can't be opened, counts as an empty content.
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

// Answers null for an index outside the list, where removal raises an error. No reference is
// counted for the caller.
ContentElement getContentElement(PageContent content, std::int32_t index)
{
    const auto elements = static_cast<Content*>(content)->elements();
    return index >= 0 && index < std::ssize(elements) ? elements[static_cast<std::size_t>(index)]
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
    return static_cast<Content*>(content)->write(
        document, isCompressed ? "FlateDecode"_atom : Atom::none, resources);
}

void setContentPage(PageContent content, CosObj page)
{
    static_cast<Content*>(content)->page = page;
}

void setContentForm(PageContent content, CosObj form)
{
    static_cast<Content*>(content)->form = form;
}

// The numbers are limited to what Fixed can hold. An element that covers nothing comes out inside
// out, with 32000 at the left and -32000 at the right.
FixedRect getElementBBox(ContentElement element)
{
    return static_cast<Element*>(element)->box().toFixed();
}

CosObj getElementCosObj(ContentElement element)
{
    const CosObj object = static_cast<Element*>(element)->object();
    return object ? object : cos::getNullObject();
}

// The buffer must have room for as many bytes as getTextSize tells; no zero is put behind them.
void getTextBytes(ContentElement text, std::uint8_t* bytes)
{
    const std::string codes = static_cast<Element*>(text)->textCodes();
    std::ranges::copy(codes, reinterpret_cast<char*>(bytes));
}

std::int32_t getTextSize(ContentElement text)
{
    return static_cast<std::int32_t>(static_cast<Element*>(text)->textCodes().size());
}

}
