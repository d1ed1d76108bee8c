#include "forms/fields/appearance/fonts/font_scratch_docs.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/fields/textedit/services/layout_context.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/captioned_box.h"

// A long text of an XFA form may go on in another widget, on the next page. What one can't hold is
// the next one's.

struct CTextField::Parts {
    FormString text; // whole
    std::vector<FixedRect> places; // of the widgets
    struct Part {
        FormString text;
        XFATextCuts cuts;
    };
    std::vector<Part> all;
};

bool CTextWidget::isPartOfSeveral() const
{
    const XFANode node = field_.getWidgetCount() > 1 && (field_.getFlags() & flagMultiline)
        ? field_.getXFANode(true)
        : nullptr;
    if (!IsXFAKindOf(node, classField))
        return false;
    // What stands on each page of a kind shows the same everywhere.
    for (XFANodeImpl* parent = node->getParent(); parent; parent = parent->getParent())
        if (parent->getTag() == XFATag::pageArea)
            return false;
    return true;
}

// What the widget has of a text that goes on in the next one.
void CTextWidget::takeOwnPart(FormString& value, bool rich)
{
    std::vector<FixedRect> places;
    for (std::uint32_t i = 0; i < field_.getWidgetCount(); ++i)
        places.push_back(PDModel.getAnnotRect(field_.getWidget(i)->getAnnot()));
    if (!field_.parts || value != field_.parts->text || places != field_.parts->places) {
        auto parts = std::make_shared<CTextField::Parts>(value, places);
        std::vector<Fixed> heights;
        TextRoom room;
        for (std::uint32_t i = field_.getWidgetCount(); i-- > 0;) {
            room = static_cast<CTextWidget*>(field_.getWidget(i))->getTextRoom();
            heights.insert(heights.begin(), room.height);
        }
        room.attrs.vAlign = TextEditAttrs::top;
        PLTSLayoutContext layout(GetFontScratchDoc(getDocument()), true, false, false);
        for (const auto& [start, end] :
            layout.cutText(value.toText().handle(), rich, room.width, heights, room.attrs))
            parts->all.push_back(
                {NewFormStringFromXQString(ExportTextRange(rich ? "html" : "plain", start, end)),
                    {start, end}});
        field_.parts = std::move(parts);
    }
    const CTextField::Parts::Part& part = field_.parts->all[getIndex()];
    // An empty one isn't null, which would stand for the field's own value.
    value = part.text.isEmpty() ? FormString::plain("") : part.text;
    cuts_ = part.cuts;
}
