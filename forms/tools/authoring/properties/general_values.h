#pragma once

#include "forms/fields/base/display_mode.h"
#include "forms/host/values/text.h"

#include <span>
#include <vector>

// What every kind of field has.
struct GeneralValues {
    DisplayMode visibility = displayVisible;
    int orientation = 0; // quarter turns against the page; -1 for any other angle
    bool readOnly = false;
    bool required = false;
    bool requiredAllowed = false; // of several widgets: for any of them
    CAS::Text name;
    CAS::Text tooltip;
    CAS::Text displayName; // the name, until somebody puts another here
};

// The values of the first of several widgets, and in what the others agree with it.
class CPropUtilsBasic : public GeneralValues {
public:
    struct Agreement {
        bool visibility = true;
        bool orientation = true;
        bool readOnly = true;
        bool required = true;
        bool name = true;
        bool tooltip = true;
    };

    // False without widgets, and after a host error; what was read until then stays.
    bool loadFromWidgets(ViewDoc view, std::span<const PDAnnot> widgets);
    // The type of its field. Atom::none, and the values as they were, when the annotation has none.
    static Atom readWidget(ViewDoc view, PDAnnot annotation, GeneralValues& values);

    static void writeRotation(CWidget& widget, int orientation); // and draws it anew
    static void writeVisibility(CWidget& widget, DisplayMode visibility);
    static void writeReadOnly(CWidget& widget, bool readOnly);
    static void writeRequired(CWidget& widget, bool required); // where the field can be
    static void redrawWidget(CWidget& widget, PageView pageView);

    std::vector<Atom> fieldTypes; // one for each widget
    Agreement agreed;
};

// Between the degrees that a widget stores and the quarter turns that it shows on its page.
int OrientationIndexFromRotation(const CWidget& widget, int degrees); // -1 for other angles
int RotationFromOrientationIndex(const CWidget& widget, int index);

// The widgets that are selected on the pages, or else in the fields panel.
std::vector<PDAnnot> GetSelectedWidgets(ViewDoc view);
