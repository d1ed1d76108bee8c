#include "forms/document/xfa_form/mirror/shown_values.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/lc_time.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"

namespace {

// Empty where the field holds that already, or can't read it.
xqString readShownValue(XFAFieldImpl& field)
{
    const xqString value = field.getRawValueText();
    if (value.isEmpty())
        return {};
    const XFANodeImpl* const content = PeekXFAValueContent(field);
    const bool isDate = HoldsXFADateOrTime(field), isNumber = IsXFANumeric(content);
    if (!isDate && !isNumber && GetXFATag(PeekXFAWidget(field)) != XFATag::choiceList)
        return {};
    if (isDate)
        return IsXFAStoredDate(field, value) ? xqString() : ReadXFATypedDate(field, value);
    if (!field.lookupDisplayText(value).isEmpty())
        return {};
    if (const xqString item = field.getBoundItem(value); !item.isEmpty())
        return item;
    return isNumber && !IsXFANumber(*content, value) ? ReadXFATypedAmount(field, value)
                                                     : xqString();
}

}

bool IsXFAStoredDate(XFAFieldImpl& field, const xqString& value)
{
    return GetXFATag(PeekXFAValueContent(field)) == XFATag::time
        ? LcTime::parseISO(value).has_value()
        : LcDate::parseISO(value).has_value();
}

std::vector<XFANode> ReadXFAShownValues(
    XFAFormModelImpl& form, const std::unordered_set<const XFANodeImpl*>& locked)
{
    std::vector<XFANode> read;
    const XFAFormNodes nodes(form);
    for (const XFANode& node : nodes.getFields())
        if (XFAFieldImpl* field = GetXFABoundData(node.get()) && !locked.contains(node.get())
                ? AsXFAField(node)
                : nullptr)
            if (const xqString stored = readShownValue(*field); !stored.isEmpty()) {
                SetXFARawValue(*field, stored);
                read.push_back(node);
            }
    return read;
}
