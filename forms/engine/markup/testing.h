/*
 * Lets tests go from XHTML to a stream and back. `readInto` replaces the stream's content and
 * `write` returns its markup, both measured against the same `base`, so a test that changes `base`
 * or `sheet` must do so before the call it is meant for.
 */
#pragma once

#include "forms/engine/markup/text_resolver.h"
#include "forms/engine/markup/xhtml_in.h"
#include "forms/engine/markup/xhtml_out.h"

// Reads and writes XHTML over one base of attributes. A field shows its reference: "<x>".
class RichText : private xqTextResolver {
public:
    RichText()
    {
        // The size is in thousandths of a point, so this is 10 pt.
        base.setFont({.typeface = "Serif", .size = xqMeasurement(MeasureUnit::point, 10000)});
        // The flag stands for a transparent background.
        base.setFlag(xqTextAttr::BackgroundFlag, true);
    }

    void readInto(xqTextStream& stream, std::string_view source)
    {
        xqMarkupXHTMLIn reader(xqString().append(source), nullptr, &base, this);
        reader.setStyleSheet(sheet.get());
        stream.replaceWithMarkup(reader);
    }
    std::string write(const xqTextStream& stream) const
    {
        xqMarkupXHTMLOut writer(nullptr, MeasureUnit::point, &base);
        stream.writeMarkup(writer);
        return std::string(writer.getResult());
    }

    xqTextAttr base{true};
    xqRef<xqStyleSheet> sheet = makeRef<xqStyleSheet>();

private:
    void resolve(xqTextField& field) override
    {
        field.setText(xqString("<").append(field.embed).append(">"));
    }
    xqRef<xqTextField> makeInlineField(const xqTextFieldInfo& info) override
    {
        return makeRef<xqTextField>(info);
    }
};
