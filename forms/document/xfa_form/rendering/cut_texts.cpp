#include "forms/document/xfa_form/rendering/cut_texts.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/alerts.h"
#include "forms/xfa/dom/queries/node_paths.h"

namespace {

bool isCut(CPDField& field)
{
    for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i)
        if (auto* widget = dynamic_cast<CTextWidget*>(field.getWidget(i));
            widget && widget->computeOverflowState() == CTextWidget::OverflowState::overflows)
            return true;
    return false;
}

}

void TellOfCutXFATexts(piDocumentContext& form)
{
    const PDDoc document = form.getDocument();
    CPDFieldTree* const tree
        = form.needsDynamicRender(true) ? nullptr : GetAllFields(document, true);
    if (!tree)
        return;
    std::vector<XFAOwnValue> cut;
    tree->forEachField(true, [&](CPDField* field) {
        const XFANode node = field->getType() == "Tx"_atom ? field->getXFANode(true) : nullptr;
        if (IsXFAKindOf(node, classField) && !node->isPropertySpecified(XFATag::h) && isCut(*field))
            cut.push_back(
                {field->getFullName().toText(), field->getValueKey(FormString::utf16).toText()});
        return true;
    });
    if (cut.empty())
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/Print/CutTexts");
    message.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(cut)));
    ShowNoteText(PeluView.findViewDoc(document), message);
}
