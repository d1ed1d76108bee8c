#pragma once

#include "forms/document/xfa_output/base/content/layout_handlers.h"
#include "forms/document/xfa_output/toq/toq_driver.h"

// The text of a field that is being edited. What is selected in it turns with the field.
class PALiveTextHandler final : public PAFieldTextHandler {
public:
    PALiveTextHandler(TOQDriver& driver, XFAModelImpl* model, const xqMeasurement& xOffset = {})
        : PAFieldTextHandler(driver, model, xOffset)
        , driver_(driver)
    {
    }

    void drawRectangle(const xqMeasureRect& rect, XFANodeImpl& rectangle) override
    {
        PAFieldTextHandler::drawRectangle(driver_.turnWithText(rect), rectangle);
    }

private:
    TOQDriver& driver_;
};
