#pragma once

#include "pellumo/content/elements.h"

namespace pellumo::content {

// Marked content, with the elements between its two operators.
struct Container final : Element {
    Atom tag = Atom::none;
    // Either is empty when it is missing or stands in a text object, which then writes it.
    std::string opening, closing;
    Content content;

    CosObj properties = nullptr; // from the resources, or once they were read from the text
    std::string propertiesText;
    CosDoc document = nullptr;

    // Null when it has none.
    CosObj readProperties();

    std::string draw(Resources& resources) const override;
    std::string remainder() const override;
    Box box() const override { return content.box(); }
};

// The routines behind the entries of the same names.
PageContent acquirePageContent(PDPage page);
void releasePageContent(PDPage page);
PageContent getFormContent(ContentElement form);
Container& containerOf(ContentElement element); // raises for any other element

}
