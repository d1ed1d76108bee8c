/*
 * Fills the host's function tables with the entries by which plug-ins read and set a field's
 * default appearance and draw appearance streams. A stream is drawn in steps: one entry makes an
 * AppearanceBuilder, others draw into it, a finish entry gives the stream and another entry
 * deletes the builder. The entries for Unicode text do all this in one call with a builder of
 * their own. Records from plug-ins may be shorter than the ones known here, so their bytes are
 * laid over default or zero values before use.
 */
#include "forms/fields/appearance/exported_entries.h"

#include "forms/fields/appearance/appearance_builder.h"
#include "forms/fields/appearance/content/default_appearance.h"
#include "forms/fields/appearance/content/page_forms.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"

#include <algorithm>
#include <cstring>

namespace {

// Older plug-ins know the record without what it says of the digits.
constexpr std::size_t classicSize = offsetof(TextAttributes, rightToLeftOptions);

// Limits a size given by a plug-in to what can be copied. A negative one has to become 0 before
// the cast, which would turn it into a huge unsigned number; one beyond the record is cut to
// sizeof(TextAttributes).
std::size_t knownSize(std::int32_t size)
{
    return std::clamp<std::size_t>(
        static_cast<std::size_t>(std::max(size, 0)), 0, sizeof(TextAttributes));
}

// Lays the first `size` bytes of the plug-in's record over the defaults, so that the members
// behind them have usable values. `size` must not exceed the record: callers pass classicSize or
// what knownSize returns.
TextAttributes copyAttributes(const TextAttributes* known, std::size_t size = classicSize)
{
    TextAttributes attributes = DefaultTextAttributes();
    std::memcpy(static_cast<void*>(&attributes), known, size);
    return attributes;
}

// The default appearance of the field's first widget, or of the form for a field without any.
void getDefaultAppearance(CPDField* field, TextAttributes* out, std::size_t size)
{
    TextAttributes attributes;
    if (CWidget* widget = field->getWidget(0))
        widget->getTextAttributes(attributes);
    else
        field->getTree().getDefaultTextState(attributes);
    // Writes no more than `size` bytes, since the caller's record may end there. The attributes
    // are read into a full local record first for that reason.
    std::memcpy(static_cast<void*>(out), &attributes, size);
}

// The style has to be set before the appearances are regenerated, or they would be drawn with the
// old one. Members that a short record lacked arrive here as defaults and are set like the others.
void setDefaultAppearance(CPDField* field, const TextAttributes& attributes)
{
    field->setWidgetsTextStyle(attributes, maskWholeRecord);
    field->regenerateAppearances({}, false);
}

// Without a builder or a text nothing is drawn. The border and the attributes are read unchecked
// and must be there. The unnamed parameter has no effect, but holds its place in the signature of
// the entry.
void drawText(AppearanceBuilder* builder, bool multiline, std::int16_t, const BorderStyle* border,
    const TextAttributes* attributes, const char* text, Fixed minSize, Fixed maxSize)
{
    if (!builder || !text)
        return;
    const Fixed inset = BorderInset(*border);
    FormString shown{text, FormString::detect};
    builder->beginClip(inset);
    if (multiline) {
        builder->drawTextLines(inset, copyAttributes(attributes), shown, minSize, maxSize);
    } else {
        // On a single line a newline is dropped, not turned into a space: "a\nb" is shown as "ab".
        shown.replace(FormString::plain("\n"), {});
        builder->drawTextLine(inset, copyAttributes(attributes), shown);
    }
    builder->endClip();
}

// Gives the null object for an empty text, before any builder is made. Host errors aren't caught
// here, so that the entries can differ in how they treat them.
CosObj drawUnicodeText(CosDoc document, const FixedRect* rect, std::int16_t rotation,
    bool multiline, const BorderStyle* border, const UnicodeTextParams* known, HostText text,
    Fixed minSize, Fixed maxSize, std::uint8_t createFonts)
{
    if (ASExtra.isTextEmpty(text))
        return Cos.getNullObject();
    // The record starts with its own size. Members beyond that size stay zero, and bytes beyond
    // the record known here are not read.
    UnicodeTextParams params{};
    std::memcpy(
        static_cast<void*>(&params), known, std::min<std::uint64_t>(known->size, sizeof params));

    CAS::Text shown = CAS::Text::fromTextHandle(text);
    // Zero, which is also what a short record leaves here, keeps the digits as they are.
    if (params.nativeZeroDigit != 0)
        shown.convertDigits(u'0', static_cast<char16_t>(params.nativeZeroDigit));
    AppearanceBuilder builder{*rect, rotation, document};
    const Fixed inset = BorderInset(*border);
    builder.beginClip(inset);
    builder.drawUnicodeText(
        multiline, inset, params, shown.handle(), minSize, maxSize, createFonts != 0);
    builder.endClip();
    return builder.finish(document);
}

}

void ExportAppearanceEntries()
{
    // The two entries without a size have to stop at classicSize, because their callers may have
    // allocated no more than that.
    exportEntry(Forms.getDefaultAppearance, [](CPDField* field, TextAttributes* out) {
        getDefaultAppearance(field, out, classicSize);
    });
    exportEntry(Forms.setDefaultAppearance, [](CPDField* field, const TextAttributes* attributes) {
        setDefaultAppearance(field, copyAttributes(attributes));
    });
    exportEntry(
        Forms.getDefaultAppearanceEx, [](CPDField* field, TextAttributes* out, std::int32_t size) {
            const TextAttributes fallback = DefaultTextAttributes(); // stays there after an error
            std::memcpy(static_cast<void*>(out), &fallback, knownSize(size));
            getDefaultAppearance(field, out, knownSize(size));
        });
    exportEntry(Forms.setDefaultAppearanceEx,
        [](CPDField* field, const TextAttributes* attributes, std::int32_t size) {
            setDefaultAppearance(field, copyAttributes(attributes, knownSize(size)));
        });

    exportEntry(Forms.createPageFormXObject, [](CosDoc destination, PDPage page) {
        return MakePageIconFormXObject(destination, page, {});
    });

    // The plug-in owns the builder from here on and has to hand it to destroyAppearanceBuilder.
    // Finishing a stream doesn't delete it.
    exportEntry(Forms.newAppearanceBuilder, [](const FixedRect* rect, std::int16_t rotation) {
        return new AppearanceBuilder{*rect, rotation};
    });
    exportEntry(Forms.newAppearanceBuilderEx,
        [](const FixedRect* rect, std::int16_t rotation, CosDoc document) {
            return new AppearanceBuilder{*rect, rotation, document};
        });
    exportEntry(Forms.destroyAppearanceBuilder, [](AppearanceBuilder* builder) { delete builder; });
    exportEntry(Forms.finishAppearanceStream, [](CosDoc document, AppearanceBuilder* builder) {
        return builder ? builder->finish(document) : Cos.getNullObject();
    });
    // Puts the stream into the document that the builder itself holds, where the entry above lets
    // the caller choose one.
    exportEntry(Forms.finishAppearanceStreamInOwnDoc, [](AppearanceBuilder* builder) {
        return builder ? builder->finish(builder->getDocument()) : Cos.getNullObject();
    });
    exportEntry(Forms.drawAppearanceBorder,
        [](AppearanceBuilder* builder, const BorderStyle* border, const ColorSpec* borderColor,
            const ColorSpec* background, bool pressed) {
            if (builder)
                builder->drawBorder(*border, *borderColor, *background, pressed);
        });
    exportEntry(Forms.drawAppearanceText,
        [](AppearanceBuilder* builder, bool multiline, std::int16_t unused,
            const BorderStyle* border, const TextAttributes* attributes, const char* text) {
            drawText(builder, multiline, unused, border, attributes, text, 0, 0);
        });
    // Stands in the table without a wrapper, so the parameters of drawText are the ones that
    // plug-ins pass. They can't be changed for the sake of the other caller alone.
    exportEntry(Forms.drawAppearanceTextEx, drawText);
    exportEntry(Forms.drawAppearanceIcon,
        [](AppearanceBuilder* builder, std::int32_t place, CosObj icon, const BorderStyle* border,
            const TextAttributes* attributes, const char* caption) {
            // A null caption stops the icon as well. For an icon alone the caller has to pass an
            // empty string.
            if (!builder || !caption)
                return;
            const Fixed inset = BorderInset(*border);
            builder->beginClip(inset);
            builder->drawIconAndCaption(inset, static_cast<std::uint32_t>(place), icon,
                copyAttributes(attributes), FormString{caption, FormString::detect});
            builder->endClip();
        });
    exportEntry(Forms.drawAppearanceUnicodeText,
        [](CosDoc document, const FixedRect* rect, std::int16_t rotation, bool multiline,
            const BorderStyle* border, const UnicodeTextParams* params, HostText text,
            Fixed minSize, Fixed maxSize) {
            // Declared outside the lambda to outlast it. After a host error the caller gets the
            // null object instead.
            CosObj appearance = nullptr;
            const std::int32_t error = tryHost([&] {
                appearance = drawUnicodeText(
                    document, rect, rotation, multiline, border, params, text, minSize, maxSize, 0);
            });
            return error ? Cos.getNullObject() : appearance;
        });
    // Unlike the entry above, this one has no tryHost around it and lets the caller choose
    // createFonts, which is fixed at 0 there.
    exportEntry(FormsPrivate.drawAppearanceUnicodeTextEx, drawUnicodeText);
}
