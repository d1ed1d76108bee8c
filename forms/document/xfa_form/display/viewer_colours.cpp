/*
 * Copies the viewer's colour and highlight preferences into the screen driver, which draws the
 * form in the page views. takeViewerColours reads them afresh on each call and keeps nothing in
 * the display itself; the print driver is left alone. Colours pass through toRGB, which turns
 * fixed-point components into bytes.
 */
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/fields/above/workflow.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/values/cab.h"
#include "forms/util/values/color_spec.h"

namespace {

XFARGB toRGB(ColorSpec colour)
{
    colour.convertToSpace(ColorSpec::rgb);
    if (colour.space != ColorSpec::rgb)
        return {};
    // Scales 0 to fixedOne onto 0 to 255 and drops the rest: half of fixedOne gives 127. The
    // product is taken in 64 bits, so a large component can't overflow before it is clamped.
    const auto part
        = [&](int i) { return static_cast<std::int64_t>(colour.components[i]) * 255 / fixedOne; };
    return XFARGB::clamped(part(0), part(1), part(2));
}

// Black, unless the person has chosen one.
XFARGB readAccessTextColour()
{
    const CAS::Cab stored = CAS::Cab::own(PeluView.getPrefTable("Originals", "AccessTextColor"));
    ColorSpec colour;
    // Entries that are absent count as RGB with all parts 0, which is black. For another colour
    // space the stored parts are not read.
    if (stored.getInt("AccessTextColorSpace", ColorSpec::rgb) == ColorSpec::rgb)
        colour.set(ColorSpec::rgb, stored.getInt("AccessTextColorRed", 0),
            stored.getInt("AccessTextColorGreen", 0), stored.getInt("AccessTextColorBlue", 0));
    return toRGB(colour);
}

}

// What stands out on the screen is the person's choice. It is read for each drawing, so that
// nobody has to tell the display of a change.
void piXFADisplay::takeViewerColours()
{
    TOQDriver& driver = *screenDriver_;
    // Without a workflow state the driver keeps the two highlight flags it had.
    if (const FormInWorkflow* const state = GetFormInWorkflow(form_.getDocument())) {
        driver.setFieldHighlight(state->colours.isHighlightFieldsOn());
        driver.setRequiredHighlight(state->colours.isHighlightRequiredOn());
    }
    driver.fieldHighlightColour
        = toRGB(GetFormsColorPreference(FormsColorPreference::RuntimeBGIdleColor));
    driver.requiredHighlightColour
        = toRGB(GetFormsColorPreference(FormsColorPreference::RequiredFieldHLColor));
    driver.showsOverflow = GetFormsBoolPreference(FormsPreference::RuntimeShowOverflow);
    // onlyBlack is the reverse of its preference: without a stored value that is false, so
    // onlyBlack is true.
    driver.accessibleColours
        = {.isOn = PeluView.getIntPref("Originals", "AccessColorPolicy", 0) != 0,
            .onlyBlack = !PeluView.getBoolPref("Originals", "AccessOverrideDocColors", false),
            .changesLines = PeluView.getBoolPref("Access", "OverrideLineArtColors", false),
            .colour = readAccessTextColour()};
}
