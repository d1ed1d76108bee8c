#pragma once

#include "forms/document/xfa_form/mirror/barcode_values.h"
#include "forms/document/xfa_form/mirror/dropped_edit.h"
#include "forms/document/xfa_form/mirror/moved_rows.h"
#include "forms/document/xfa_form/mirror/row_places.h"
#include "forms/engine/base/peers.h"
#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

#include <set>
#include <unordered_set>
#include <vector>

class CPDField;
class CWidget;
class piDocumentContext;

// Which way values go when the fields of the document and those of the form are brought in step. A
// form field without data of its own has its value in the document alone.
enum class XFAFieldSync : std::uint8_t {
    takeUnbound = 0, // the form takes such values
    showAll = 1, // the document's fields show the form's values
    exchange = 2, // the form takes such values, and the document's fields show all others
    lock = 3, // nobody can fill in the document's fields any more
    listen = 4, // no value moves
};

// Keeps the fields of a document in step with the form fields that they show.
class XFAFieldMirror {
public:
    explicit XFAFieldMirror(piDocumentContext& form)
        : form_(form)
    {
    }
    ~XFAFieldMirror();

    void syncFields(XFAFieldSync way); // nothing unless it is pending
    void resetFieldSync(); // it is pending again
    bool isSyncPending = true;
    // Each pass of the layout makes the form fields that belong to pages anew. Those of a document
    // whose pages stay go on to show them.
    void syncPageFields();
    // Once more, where fields were left as they were since the form had no values. True then.
    bool syncUnwrittenFields();
    void clearWidgetMarks(); // of a form whose pages were written
    void tellRowsWithoutPlace(); // when they have become more
    XFAMovedRows& movedRows() { return movedRows_; }

    // Empty when there is none.
    XFANode findFormNodeForField(CPDField& field) const; // by its name
    // A radio button's own. Not `byName`, the one to which the field is bound already.
    XFANode findFormFieldForWidget(PDAnnot annotation, bool byName) const;
    CWidget* findWidgetForFormNode(const XFANode& node) const; // or null

    // The items of a drop-down or other list, where data or a saved form have changed them.
    void syncChoiceListItems(XFANodeImpl& field, bool isForced);
    std::unordered_set<xqString> changedItemFields; // expressions
    std::pair<XFANode, xqString> pickedLast; // from a list box that has yet to be left
    void collectChangedItemFields(); // from a saved form
    bool isFormStateRestored = false;

    // Gives the form the value that the person has given a field, and calculates. False when the
    // form had it already.
    bool applyValue(CPDField& field, const XFANode& node, const xqString& value);
    // Whether the person may change a value that is calculated; he is told or asked.
    bool confirmCalculateOverride(const XFANode& node);
    XFABarcodeValues barcodesAtLoad;

    XFADroppedEdit droppedEdit; // of a form whose pages are written anew
    std::set<xqString> typedNames; // of fields, while the form is not merged with its data

    bool asksForOverride = true; // not while the plug-in itself sets values

    // The plug-in itself is writing the document's fields.
    bool isChangingItems() const { return itemsChanging_ != 0; }
    class ItemsChanging {
    public:
        explicit ItemsChanging(XFAFieldMirror& fields)
            : fields_(fields)
        {
            ++fields_.itemsChanging_;
        }
        ~ItemsChanging() { --fields_.itemsChanging_; }
        ItemsChanging(const ItemsChanging&) = delete;

    private:
        XFAFieldMirror& fields_;
    };

private:
    void syncField(CPDField& field, const XFANode& node, XFAFieldSync way);
    void listenTo(const XFANode& node);
    void writeAgain();

    piDocumentContext& form_;
    std::vector<xqPeer> listeners_;
    std::unordered_set<const CPDField*> linked_; // that showed a form field; some may be gone
    int itemsChanging_ = 0;
    XFARowsWithoutPlace rowsWithoutPlace_; // that the person knows of
    XFAMovedRows movedRows_;
};

// Hears from then on what people and scripts do to the document's fields.
void RegisterXFAFieldListeners();

// What tells the document's field of the changes of a form field; null when nothing does.
xqPeer FindFieldFormListener(const XFANode& node);
