#pragma once

#include "forms/engine/widgets/combo_widget.h"

class piXFADisplay;

// A list with a scroll bar, which is as wide on the screen at any zoom.
class piListWidget final : public xqListWidget {
public:
    explicit piListWidget(const piXFADisplay& display)
        : display_(display)
    {
    }

    void placeScrollBar(); // anew, when the zoom has changed; nothing while it has none

private:
    void createScrollBar() override;

    const piXFADisplay& display_;
};

// A drop-down list. One that nobody may change has no button and takes no keys.
class piComboWidget final : public xqComboWidget {
public:
    // At the side at which a line ends.
    void setButtonWidth(const xqMeasurement& width, bool isAtLeft);

    // The entry that was picked last, also while the pointer has gone on to others.
    std::int32_t pickedEntry = xqListWidget::noEntry;
    // Which entry each row of the list shows, while it doesn't show them all.
    std::optional<std::vector<std::int32_t>> shownEntries;

protected:
    void onChildSelectionChanged(xqWidget& child) override;
};
