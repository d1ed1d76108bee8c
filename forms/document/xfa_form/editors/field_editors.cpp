/*
 * Fills a client manager with one set of field editors, and sets the host's cursor for places that
 * can be clicked.
 */
#include "forms/document/xfa_form/editors/field_editors.h"

#include "forms/document/xfa_form/editors/button_editors.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/combo_editor.h"
#include "forms/document/xfa_form/editors/image_editor.h"
#include "forms/document/xfa_form/editors/link_editor.h"
#include "forms/document/xfa_form/editors/list_editor.h"
#include "forms/document/xfa_form/editors/radio_editor.h"
#include "forms/document/xfa_form/editors/signature_editor.h"
#include "forms/document/xfa_form/editors/text/barcode_editor.h"
#include "forms/document/xfa_form/editors/text/date_editor.h"
#include "forms/document/xfa_form/editors/text/text_editor.h"
#include "forms/document/xfa_form/media/swf_editor.h"

void AddXFAFieldEditors(XFAClientManager& manager)
{
    // Button, check and radio editors are the classes in which this set differs from the one that
    // AddXFAHostEditors adds. The other nine are the same, so calling both for one manager would
    // add those twice.
    manager.addEditor(std::make_unique<XFAButtonEditor>(manager));
    manager.addEditor(std::make_unique<XFACheckEditor>(manager));
    manager.addEditor(std::make_unique<XFARadioEditor>(manager));
    manager.addEditor(std::make_unique<piXFADateTimeEditor>(manager));
    manager.addEditor(std::make_unique<XFATextEditor>(manager));
    manager.addEditor(std::make_unique<piXFAListEditor>(manager));
    manager.addEditor(std::make_unique<piXFAImageEditor>(manager));
    manager.addEditor(std::make_unique<piXFAComboEditor>(manager));
    manager.addEditor(std::make_unique<piXFABarcodeEditor>(manager));
    manager.addEditor(std::make_unique<piXFASignatureEditor>(manager));
    manager.addEditor(std::make_unique<piXFASWFEditor>(manager));
    // The one editor that is added with the extra argument set; the host set does the same.
    manager.addEditor(std::make_unique<piXFALinkEditor>(manager), true);
}

void SetXFAEditCursor()
{
    constexpr std::int32_t hand = 1100;
    // The cursor is fetched from the host on each call and nothing here puts the earlier one back.
    PeluView.setCursor(PeluView.getStandardCursor(hand));
}
