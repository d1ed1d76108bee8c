#pragma once

#include "forms/engine/text/styles/text_field.h"

// Knows what the fields that rich text names stand for.
class xqTextResolver {
public:
    virtual ~xqTextResolver() = default;

    // Gives a new field its content, before it is inserted.
    virtual void resolve(xqTextField& field) = 0;
    // A field whose content the markup itself brings, or null.
    virtual xqRef<xqTextField> makeInlineField(const xqTextFieldInfo&) { return nullptr; }
};
