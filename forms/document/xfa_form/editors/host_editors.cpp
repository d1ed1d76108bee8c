/*
 * Fills a client manager with the set of field editors that has the piXFA classes for buttons,
 * check boxes and radio buttons.
 */
#include "forms/document/xfa_form/editors/host_editors.h"

#include "forms/document/xfa_form/editors/button_editors.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/combo_editor.h"
#include "forms/document/xfa_form/editors/image_editor.h"
#include "forms/document/xfa_form/editors/link_editor.h"
#include "forms/document/xfa_form/editors/list_editor.h"
#include "forms/document/xfa_form/editors/signature_editor.h"
#include "forms/document/xfa_form/editors/text/barcode_editor.h"
#include "forms/document/xfa_form/editors/text/date_editor.h"
#include "forms/document/xfa_form/editors/text/text_editor.h"
#include "forms/document/xfa_form/media/swf_editor.h"

// Each editor is built with a reference to the manager and then handed over to it, so the manager
// owns what it is given here.
void AddXFAHostEditors(XFAClientManager& manager)
{
    // Apart from these three, the classes and their order match AddXFAFieldEditors, and a new kind
    // of field has to be added in both.
    manager.addEditor(std::make_unique<piXFAButtonEditor>(manager));
    manager.addEditor(std::make_unique<piXFACheckEditor>(manager));
    manager.addEditor(std::make_unique<piXFARadioEditor>(manager));
    manager.addEditor(std::make_unique<piXFADateTimeEditor>(manager));
    // The text editor is the same class in both sets, which is why its name lacks the prefix of
    // its neighbours.
    manager.addEditor(std::make_unique<XFATextEditor>(manager));
    manager.addEditor(std::make_unique<piXFAListEditor>(manager));
    manager.addEditor(std::make_unique<piXFAImageEditor>(manager));
    manager.addEditor(std::make_unique<piXFAComboEditor>(manager));
    manager.addEditor(std::make_unique<piXFABarcodeEditor>(manager));
    manager.addEditor(std::make_unique<piXFASignatureEditor>(manager));
    manager.addEditor(std::make_unique<piXFASWFEditor>(manager));
    manager.addEditor(std::make_unique<piXFALinkEditor>(manager), true);
}
