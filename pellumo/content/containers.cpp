/*
 * Keeps the properties and the content of marked content, and writes both back between BDC or BMC
 * and EMC. Properties are text as read, an object written into the stream, or an object named in
 * the resources; draw and readProperties choose between them by which members are set. Container
 * and Content point at each other, and setContent keeps the two ends in step, which placeOf relies
 * on when it climbs to the page or form.
 */
#include "pellumo/content/containers.h"

#include "pellumo/content/content_writer.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/object_parser.h"
#include "pellumo/cos/object_writer.h"
#include "pellumo/model/reading.h"

namespace pellumo::content {

using namespace model;

Container::~Container()
{
    // The content is counted and may outlive the container; its holder would then point at
    // nothing.
    setContent(nullptr);
}

// Pages have thousands of containers, so objects are made only for who asks, and don't stay.
CosObj Container::readProperties()
{
    CosObj found = properties;
    if (!found && !propertiesText.empty()) {
        // Text needs the document beside it, so whoever sets propertiesText sets that too.
        found = cos::ObjectParser{*document, propertiesText, 0}.parseLoose();
        cos::releaseObject(found);
    }
    return found && isDictionary(found) ? found : nullptr;
}

Content& Container::content()
{
    if (!content_)
        setContent(fonts::Counted<Content>{new Content}.get());
    return *content_;
}

void Container::setContent(Content* content)
{
    // Another container may have taken the same content since. Its link must stay, so only one
    // that leads here is cut.
    if (content_ && content_->holder == this)
        content_->holder = nullptr;
    content_ = fonts::hold(content);
    if (content)
        content->holder = this;
}

void Container::setNumber(CosDoc target, std::int32_t number)
{
    const CosObj present = readProperties();
    // This is asked before anything is changed, so a refused call leaves the container as it was.
    if (present && !isInline)
        raiseError(errBadParameter, "the properties of this container stand in the resources");
    properties = present ? cos::copyObject(present, target, cos::getObjectDoc(present) != target)
                         : cos::newDictionary(target, false, 1);
    cos::putDictEntry(properties, "MCID"_atom, cos::newInteger(target, false, number));
    // draw prefers the text to the object, and would go on writing the old properties without
    // this.
    propertiesText.clear();
    isInline = true;
    if (owner)
        owner->noteChange();
}

// Two kinds of nothing: no value means that no element inside has a state to start from, while a
// null pointer is the state before any operator.
std::optional<const StateOperator*> Container::startingState() const
{
    if (content_)
        for (const Element* element : content_->elements())
            if (const auto state = element->startingState())
                return state;
    return std::nullopt;
}

void Container::draw(ContentWriter& writer) const
{
    if (isInsideText)
        return;
    std::string& text = writer.operators;
    if (const auto state = startingState())
        writer.approach(*state);
    // Counted after the approach and undone before EMC, so that what the content saves is also
    // restored between the marks.
    const std::size_t outside = writer.savedStates();
    appendName(text, tag);
    if (!propertiesText.empty()) {
        text.append(" ").append(propertiesText).append(" BDC\n");
    } else if (!properties || isNull(properties)) {
        text.append(" BMC\n");
    } else if (isInline) {
        text += " ";
        cos::writeValue(text, cos::Value{properties}, {});
        text.append(" BDC\n");
    } else {
        text.append(" /").append(writer.resources.add("Properties"_atom, properties));
        text.append(" BDC\n");
    }
    if (content_)
        content_->draw(writer);
    writer.restoreTo(outside);
    text += "EMC\n";
}

MarkedPlace placeOf(const Container& container)
{
    // Goes outwards through containers in containers. The result is empty for one that hangs in no
    // page or form.
    for (const Content* content = container.owner; content;
         content = content->holder ? content->holder->owner : nullptr)
        if (content->page || content->form)
            return {content->page, content->form};
    return {};
}

PageContent getFormContent(ContentElement form)
{
    const Element& element = *static_cast<Element*>(form);
    if (!isForm(element.object()))
        raiseError(errBadParameter, "the element is no form");
    // A form without resources of its own uses those of the content that draws it.
    const CosObj own = entryOf(element.object(), "Resources"_atom);
    return new Content{element.object(), isDictionary(own) ? own : element.outerResources()};
}

ContentElement newContainer(Atom tag, CosObj properties, bool isInline)
{
    auto* container = new Container;
    container->tag = tag;
    container->isInline = isInline;
    if (!properties || isNull(properties))
        return container;
    if (isInline) {
        // Inline properties are written out at once, so later changes to the object don't reach
        // the container. Those from the resources stay the object itself.
        cos::writeValue(container->propertiesText, cos::Value{properties}, {});
        container->document = cos::getObjectDoc(properties);
    } else {
        container->properties = properties;
    }
    return container;
}

void setContainerContent(ContentElement container, PageContent content)
{
    Container& changed = containerOf(container);
    changed.setContent(static_cast<Content*>(content));
    if (changed.owner)
        changed.owner->noteChange();
}

Container& containerOf(ContentElement element)
{
    // A null element ends up here too, as the cast leaves it null.
    auto* container = dynamic_cast<Container*>(static_cast<Element*>(element));
    if (!container)
        raiseError(errBadParameter, "the element is no container");
    return *container;
}

}
