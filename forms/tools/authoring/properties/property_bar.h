#pragma once

#include "forms/fields/dialogs/font_name_view.h"
#include "forms/host/dialogkit/views/container_views.h"
#include "forms/host/dialogkit/views/selector_views.h"
#include "forms/host/dialogkit/views/text_menu_combo.h"
#include "forms/tools/authoring/properties/appearance_values.h"

#include <functional>

// Colours, border and font of the selected widgets in one line. Without widgets it shows, and
// changes, the defaults of the active tool's type.
class FormsPropertyBar {
public:
    FormsPropertyBar(ViewDoc view, HostView parent); // the document may be null
    ~FormsPropertyBar();
    FormsPropertyBar(const FormsPropertyBar&) = delete;
    FormsPropertyBar& operator=(const FormsPropertyBar&) = delete;

    void setSelection(ViewDoc view, std::vector<PDAnnot> widgets, Atom toolType);
    bool hasSubject() const; // widgets, or a tool that makes some

private:
    void refresh();
    void enableFontViews();

    using ColorWriter = void (*)(CWidget&, const ColorSpec&);
    void changeColor(const char* defaultKey, ColorWriter write, const HostColor& color);
    void changeBorder(const BorderStyle& border);
    void changeStyle(const LineStyleRecord* style);
    void changeFont(std::int32_t entry);
    void changeSize(const CAS::Text& typed);
    void edit(std::span<const PDAnnot> widgets, const std::function<void(CWidget&)>& write);

    CPropUtilsAppearance values_;
    CAVTableContainerView container_;
    CAVColorSelectView fillColorView_;
    CAVColorSelectView borderColorView_;
    CAVColorSelectView textColorView_;
    CAVLineStyleSelectView lineStyleView_;
    CAVLineWeightSelectView lineWidthView_;
    CAVFontNameWidget fontView_;
    CTextMenuCombo sizeView_;

    ViewDoc viewDocument_ = nullptr;
    std::vector<PDAnnot> widgets_;
    Atom toolType_ = Atom::none;
};
