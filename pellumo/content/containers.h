#pragma once

#include "pellumo/content/elements.h"
#include "pellumo/fonts/counted.h"

namespace pellumo::content {

// Marked content, with the elements between its two operators.
struct Container final : Element {
    ~Container() override;

    Atom tag = Atom::none;
    CosObj properties = nullptr; // from the resources, or with a number of their own
    std::string propertiesText; // as they stand in a stream that was read
    CosDoc document = nullptr; // of the stream
    bool isInline = false; // the properties stand in the content
    bool isInsideText = false; // its operators belong to a text element, and it draws nothing

    // Null when it has none. Those from the text are there for a while, and made anew each time.
    CosObj readProperties();
    Content& content();
    void setContent(Content* content);
    void setNumber(CosDoc document, std::int32_t number); // of marked content

    void draw(ContentWriter& writer) const override;
    std::optional<const StateOperator*> startingState() const override;
    Box box() const override { return content_ ? content_->box() : Box{}; }
    ElementKind kind() const override { return ElementKind::container; }

private:
    fonts::Counted<Content> content_; // null as long as it is empty
};

// Where the marked content of a container stands.
struct MarkedPlace {
    CosObj page = nullptr, form = nullptr;
};
MarkedPlace placeOf(const Container& container);

// The routines behind the entries of the same names.
PageContent getFormContent(ContentElement form);
ContentElement newContainer(Atom tag, CosObj properties, bool isInline);
void setContainerContent(ContentElement container, PageContent content);
Container& containerOf(ContentElement element); // raises for any other element

}
