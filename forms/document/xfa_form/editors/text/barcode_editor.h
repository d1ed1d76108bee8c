/*
 * Declares the text editor for barcode fields, which narrows the base editor to barcodes that may
 * be typed into and limits their length.
 */
#pragma once

#include "forms/document/xfa_form/editors/text/text_editor.h"

// The text that a barcode stands for, in one line.
class piXFABarcodeEditor final : public XFATextEditor {
public:
    using XFATextEditor::XFATextEditor;

    bool handlesNode(const XFALayoutNode& node) const override;
    bool isInteractive(
        const XFALayoutNode& node, const xqWidgetActivation& activation) const override;

protected:
    bool setupWidget(xqWidget& widget) override;
    std::unique_ptr<xqTextRegion> createEditedText(const XFALayoutNode& node) const override;
    xqTextRegion* getLinkTextSource(const XFALayoutNode&) const override { return nullptr; }
};
