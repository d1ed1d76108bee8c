#include "forms/host/tables/exported_entries.h"
#include "forms/host/values/cab.h"
#include "forms/host/values/host_memory.h"
#include "forms/ui/textedit/exported_entries.h"
#include "forms/ui/textedit/layout_context.h"
#include "forms/ui/textedit/text_handler.h"
#include "pellumo/api/core_tool.h"

#include <cstring>
#include <utility>

void RegisterTextEditPanels() { }
void RemoveDocumentTextContext(PDDoc) { }

// A text on its own keeps what it was given.

PeluTextHandler::PeluTextHandler(PDDoc) { }
void PeluTextHandler::applyStyle(const TextEditAttrs&, bool) { }
void PeluTextHandler::setText(const xqString& xhtml)
{
    text_ = xhtml;
}
xqString PeluTextHandler::getXHTML() const
{
    return text_;
}
xqTextAttr PeluTextHandler::getAttributes(Part) const
{
    return {};
}
void PeluTextHandler::applyAttributes(Part, const xqTextAttr&) { }

// What laid-out text looks like stands in pending_layout.cpp and pending_drawing.cpp, in-place
// editing in pending_text_edit.cpp.

void* PLTSLayoutContext::takeResources(std::uint32_t& count)
{
    if (resources_.empty())
        return nullptr;
    constexpr std::size_t recordSize = 12; // packed
    count = static_cast<std::uint32_t>(resources_.size());
    auto* records = static_cast<char*>(AllocOrRaise(count * recordSize));
    char* next = records;
    for (const ContentResource& resource : std::exchange(resources_, {})) {
        std::memcpy(next, &resource.category, 2);
        std::memcpy(next + 2, &resource.alias, 2);
        std::memcpy(next + 4, &resource.object, 8);
        next += recordSize;
    }
    return records;
}

void ExportTextEditEntries()
{
    using Context = PLTSLayoutContext;
    exportEntry(PeluTextServices.newLayoutContext, [](CosDoc document, bool xfaDocument, bool) {
        return new Context{document, xfaDocument};
    });
    exportEntry(PeluTextServices.destroyLayoutContext, [](Context* context) { delete context; });
    exportEntry(PeluTextServices.measureText,
        [](Context* context, HostText text, const TextEditAttrs* style, Fixed* width,
            Fixed* height) {
            context->setStyle(*style);
            context->fill(text, *width, *height, false);
            const FixedRect extent = context->getExtent();
            *width = extent.right;
            *height = extent.top;
        });
    exportEntry(PeluTextServices.getTextExtent,
        [](Context* context, FixedRect* out, std::uint32_t, bool) { *out = context->getExtent(); });
    exportEntry(PeluTextServices.fitTextSize,
        [](Context* context, HostText text, const TextEditAttrs* style, Fixed* width, Fixed* height,
            bool multiline, Fixed minSize, Fixed maxSize) {
            if (style)
                context->setStyle(*style);
            context->fill(text, *width, *height, multiline);
            context->fitSize(minSize, maxSize);
            return context->getSize();
        });
    exportEntry(PeluTextServices.setAssumedFont,
        [](Context* context, Atom font, Fixed size) { context->setAssumedFont(font, size); });
    exportEntry(PeluTextServices.drawLaidOutText,
        [](Context* context, const FixedRect* rect, bool multiline) {
            return context->draw(*rect, multiline);
        });
    exportEntry(PeluTextServices.drawText,
        [](Context* context, HostText text, const TextEditAttrs* style, const FixedRect* rect,
            bool multiline) {
            context->setStyle(*style);
            context->fill(text, rect->right - rect->left, rect->top - rect->bottom, multiline);
            return context->draw(*rect, multiline);
        });
    exportEntry(PeluTextServices.drawRichValue,
        [](Context* context, HostCab value, const TextEditAttrs* style, const FixedRect* rect,
            bool multiline) {
            context->setStyle(*style);
            context->fillRich(value, rect->right - rect->left, rect->top - rect->bottom, multiline);
            return context->draw(*rect, multiline);
        });
    exportEntry(PeluTextServices.drawXHTMLText,
        [](Context* context, HostText text, const TextEditAttrs* style, const FixedRect* rect,
            bool multiline) {
            const CAS::Cab spans = CAS::Cab::own(CoreTool.richTextToSpans(text, nullptr));
            context->setStyle(*style);
            context->fillRich(
                spans.handle(), rect->right - rect->left, rect->top - rect->bottom, multiline);
            return context->draw(*rect, multiline);
        });
    exportEntry(PeluTextServices.setLayoutStyle,
        [](Context* context, const TextEditAttrs* style, bool) { context->setStyle(*style); });
    exportEntry(PeluTextServices.getLayoutResources,
        [](Context* context, std::uint32_t* count) { return context->takeResources(*count); });
    exportEntry(PeluTextServices.isBarcodeTypeName, [](HostText) { return false; });
    exportEntry(PeluTextServices.setFontCreationFlag, [](Context*) {});
}
