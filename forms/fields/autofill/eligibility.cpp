// Which documents, fields and values take part.

#include "forms/fields/autofill/auto_fill.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/autofill/engine/interface.h"
#include "forms/fields/base/border_style.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/held_page.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <cstdlib>
#include <unicode/uchar.h>

namespace {

// Secure pages in a browser and documents that say so keep what is typed to themselves.
bool forbidsAutoComplete(PDDoc document)
{
    const ViewDoc view = PeluView.findViewDoc(document);
    // Without an external view the address doesn't matter, and the document's own property
    // decides.
    if (view && PeluView.isViewDocExternal(view)) {
        const PDDoc source
            = CoreTool.hasFileSourceDoc(document) ? CoreTool.getFileSourceDoc(document) : document;
        if (GetDocFileDisplayString(source).starts_with("https"))
            return true;
    }
    return IsDocPropertyTrue(document, "noautocomplete");
}

constexpr Fixed leastHeight = 4 * fixedOne; // of what people can read

bool isTextReadable(CWidget& widget)
{
    constexpr int leastContrast = 64;
    constexpr Fixed leastWidth = fixedFromInt(20); // percent
    constexpr std::uint16_t invisible = 3;
    const auto brightnessOf = [](const ColorSpec& color) {
        const ColorSpec::RGB8 rgb = color.getRGB8();
        return (30 * rgb.red + 59 * rgb.green + 11 * rgb.blue) / 100;
    };
    TextAttributes text;
    widget.getTextAttributes(text);
    ColorSpec ground;
    widget.getBackgroundColor(ground);
    if (ground.isSpace(ColorSpec::transparent))
        ground = {ColorSpec::gray, {fixedOne}}; // as paper is
    // Brightness goes from 0 to 255. White text on pure blue is 255 against 28, which is enough;
    // on paper it is 255 against 255, which fails.
    return (text.fontSize == 0 || text.fontSize >= leastHeight) // 0 fits the field
        && text.horizontalScaling >= leastWidth && text.renderingMode != invisible
        && std::abs(brightnessOf(text.fillColor) - brightnessOf(ground)) >= leastContrast;
}

}

bool GetFormsBoolPreference(FormsPreference id, PDDoc document)
{
    // A document can only take completion away, never switch it on. Other preferences, and calls
    // with a null document, go straight to the person's setting through the overload with one
    // argument.
    return !(id == FormsPreference::InlineAutoComplete && document && forbidsAutoComplete(document))
        && GetFormsBoolPreference(id);
}

bool IsAutoFillTextField(CPDField* field)
{
    // A null field, one of another kind and one without widgets all end up as a null widget, and
    // so as false. The first widget's hidden flag speaks for the whole field.
    const CWidget* widget = dynamic_cast<CTextField*>(field) ? field->getWidget(0) : nullptr;
    return widget && !(field->getFlags() & (flagReadOnly | flagMultiline | flagPassword))
        && !(PDModel.getAnnotFlags(widget->getAnnot()) & annotHidden)
        && !HasCalculation(field->getDict()); // which nobody types, and may copy a password
}

// A form that asks for the country may lead to a field that nobody sees, and get an account number.
bool IsAutoFillFieldInSight(CWidget& widget)
{
    const int index = widget.getPageIndex();
    if (index < 0)
        return false;
    const HeldPage page = HeldPage::own(PDModel.acquirePage(widget.getDocument(), index));
    const FixedRect crop = PDModel.getCropBox(page.get());
    const PDAnnot own = widget.getAnnot();
    const FixedRect rect = PDModel.getAnnotRect(own);
    // Halved before they are added, so that two large coordinates can't overflow on the way to the
    // centre.
    const Fixed x = rect.left / 2 + rect.right / 2, y = rect.bottom / 2 + rect.top / 2;
    const auto isInside = [&](const FixedRect& place) {
        return place.left <= x && x <= place.right && place.bottom <= y && y <= place.top;
    };
    BorderStyle border;
    widget.getBorderStyle(border);
    // The centre must lie in the crop box, and the left edge may stick out of it by less than a
    // readable height at most. The border counts twice: 9 wide, it leaves 2 of a height of 20,
    // which is under the 4 needed.
    if (!isInside(crop) || rect.left < crop.left - leastHeight
        || rect.top - rect.bottom - 2 * (Fixed{border.width} << 16) < leastHeight
        || !isTextReadable(widget))
        return false;
    // Later annotations are drawn over earlier ones, so the search runs from the top down and can
    // stop at the widget itself. One that covers a corner but not the centre doesn't hide it.
    for (std::int32_t i = PDModel.getPageAnnotCount(page.get()) - 1; i >= 0; --i) {
        const PDAnnot above = PDModel.getPageAnnot(page.get(), i);
        if (PDModel.annotsEqual(above, own))
            return true;
        const Atom kind = PDModel.getAnnotType(above);
        if (kind != "Link"_atom && kind != "Popup"_atom
            && !(PDModel.getAnnotFlags(above) & annotHidden)
            && isInside(PDModel.getAnnotRect(above)))
            return false;
    }
    return true;
}

bool IsAutoFillXFAField(const XFANode& node)
{
    XFAFieldImpl* field = AsXFAField(node);
    if (!field || field->getEffectivePresence() != XFAPresence::visible
        || field->getEffectiveAccess() != XFAAccess::open)
        return false;
    const XFANode widget{PeekXFAChoice(node, XFATag::ui)};
    // A text edit is refused just for being multi-line; other kinds of widget pass unless they
    // take a password.
    if (GetXFATag(widget) == XFATag::textEdit)
        return widget->getText(XFATag::multiLine) != "1";
    return GetXFATag(widget) != XFATag::passwordEdit;
}

bool MayBeWholeAutoFillEntry(const CAS::Text& typed)
{
    bool isEntry = false;
    AFHasValue(typed.utf8(), isEntry);
    // "Room 12" counts even if it was never entered, "Room" only if it is an entry. The test for
    // empty text must precede back().
    return isEntry || (!typed.isEmpty() && u_isdigit(typed.units().back()));
}

bool IsAutoFillStorableValue(const CAS::Text& value)
{
    const auto isOfNumber = [](char16_t unit) {
        return std::u16string_view{u"0123456789()-."}.find(unit) != std::u16string_view::npos
            || u_isUWhiteSpace(unit);
    };
    // Empty text is let through first, since all_of() holds for no units at all and would make it
    // a number. "(555) 123-4567" depends on the preference, "12b" doesn't.
    return value.isEmpty() || !std::ranges::all_of(value.units(), isOfNumber)
        || GetFormsBoolPreference(FormsPreference::StoreNumericEntries);
}

CAS::Text GetAutoFillFieldKey(CPDField& field)
{
    CAS::Text key = field.getMappingName(FormString::utf16).toText();
    // Holds for an empty mapping name as well as a blank one, and both fall back to the full name.
    if (std::ranges::all_of(key.units(), u_isUWhiteSpace))
        return field.getFullName().toText();
    return key;
}
