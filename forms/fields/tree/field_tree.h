#pragma once

#include "forms/fields/support/named_data.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/access.h"

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

class CAgg;
class CPDField;
class CWidget;
struct TextAttributes;

// The form of one document: finds fields by full name and by dictionary, makes their objects and
// keeps the form's dictionary in order when fields and widgets come and go.
//
// Names are compared as text, whatever encoding the file has them in. A field may be deleted by any
// call that runs scripts.
class CPDFieldTree {
public:
    // Gives the document a form when it has none.
    explicit CPDFieldTree(PDDoc document);
    ~CPDFieldTree();
    CPDFieldTree(const CPDFieldTree&) = delete;
    CPDFieldTree& operator=(const CPDFieldTree&) = delete;

    PDDoc getDocument() const { return document_; }
    CosObj getFormDict() const;
    // The form itself, as the parent of its top-level fields.
    CPDField* getRoot() const;

    // Makes the objects of all fields, once. Look-ups that need them call it. What nests in itself
    // or too deeply is left out, which is damage.
    void load();

    // Fields that have widgets, in the order of their names.
    std::uint32_t getTerminalFieldCount();
    CPDField* getTerminalField(std::uint32_t index); // null past the end
    bool hasTerminalFields();

    // Calls the routine for each field in the order of names until it answers false. False also
    // when another walk is under way. The routine may add and delete fields, the one that it is
    // given included.
    using FieldRoutine = std::function<bool(CPDField*)>;
    bool forEachField(bool terminalOnly, const FieldRoutine& routine,
        const CPDField* startAfter = nullptr, bool includeRoot = false);

    void setProperty(
        const FormString& name, std::uint64_t value, NamedData::Destroy destroy = nullptr)
    {
        properties_.set(name, value, destroy);
    }
    std::uint64_t getProperty(const FormString& name) const { return properties_.get(name); }

    // Null, with an error pending, when the topmost dictionary has no name or there is none.
    FormString computeFullName(CosObj dictionary);
    void getDefaultTextState(TextAttributes& attributes);
    AccessibleObject getAccessibleObject(); // null when the host has no accessibility

    // From now on GetAllFields doesn't know the tree.
    void disable() { disabled_ = true; }
    bool isDisabled() const { return disabled_; }
    std::int32_t getMode() const { return mode_; }
    void setMode(std::int32_t mode) { mode_ = mode; }

    // A damaged form is reported once a tree: the first time as a host error, then by true alone.
    void setPendingError();
    void setPendingError(std::int32_t error) { pendingError_ = error; }
    bool raisePendingError();
    void rearmErrorReport() { errorRaised_ = false; }

    // Changing the form

    // Makes the widget one of the field with this name, which is made when there is none. Null when
    // the name is taken by a field of another type or by a group of fields, or can't be had.
    CPDField* addWidgetToField(const FormString& fullName, Atom type, PDAnnot widget);
    // A field with one widget may be one dictionary with it, or have a dictionary of its own.
    void splitFieldFromWidget(CPDField* field);
    // Makes one field with several widgets of the dictionaries that share its name. Whether there
    // were any. A value that only one of them has stays.
    bool joinNamesakes(CPDField* field);
    void mergeFieldIntoWidget(CPDField* field);
    // The field goes with its last widget. With `merge`, one that keeps a single widget is merged
    // with it.
    void removeWidget(CPDField* field, PDAnnot widget, bool merge);
    void removeWidgetAnnot(PDAnnot widget, bool merge);
    // Takes the dictionary out of the form, and with it the parents that it leaves without kids.
    void unlinkDict(CosObj dictionary, bool keepParents);
    // Deletes the field object of a dictionary that the form no longer has.
    void forgetFieldDict(CosObj dictionary, bool notify);
    // Takes the field's widgets from their pages, which deletes it; a group's fields go one by one.
    // False when a widget is on no page.
    bool deleteFieldAnnots(CPDField* field);

    // A widget that came with an inserted page joins the field of its name or brings its own. Null
    // when it can't stay. `collision` tells that the name was taken.
    CPDField* adoptWidgetAnnot(PDAnnot widget, bool keepCalculation, bool* collision);
    CPDField* pasteField(const CAgg& fieldProperties, const CAgg& widgetProperties);
    // A copy of the widget, in the middle of the rectangle; with a null name of the same field.
    CWidget* duplicateWidget(
        PDAnnot source, PDPage page, const FixedRect& rect, const FormString& newName);

private:
    friend CPDField* GetOrCreateFieldForDict(
        CPDFieldTree* tree, CosObj dictionary, bool checkMarks);
    friend CPDField* FindFieldByName(CPDFieldTree* tree, const FormString& fullName);

    // Single-byte names before those in UTF-16, each by their bytes.
    struct NameOrder {
        bool operator()(const FormString& a, const FormString& b) const
        {
            return a.kind() != b.kind() ? a.kind() < b.kind() : a.bytes() < b.bytes();
        }
    };
    class KidsWalk;

    void prepareFormDict();
    void loadBelow(CPDField* field);
    bool addNamesake(CPDField& field, CosObj dictionary);
    CPDField* createFieldObject(const FormString& fullName, CosObj dictionary);
    CPDField* lookUpName(const FormString& fullName) const;
    CPDField* lookUpDict(CosObj dictionary) const;
    void changeName(CPDField* field, const FormString& fullName);
    void changeDict(CPDField* field, CosObj dictionary);
    void deleteField(CosObj dictionary);
    std::vector<CPDField*>::iterator placeInTerminalList(const CPDField* field);

    CosObj getSiblings(CosObj dictionary) const;
    std::int32_t findItem(CosObj array, CosObj item);
    CosObj buildNamePath(CosObj kids, std::span<const FormString> names, CosObj leaf);

    PDDoc document_;
    bool disabled_ = false;
    bool loaded_ = false;
    bool busy_ = false;
    bool errorRaised_ = false;
    std::int32_t pendingError_ = 0;
    std::int32_t mode_ = 0;
    std::uint32_t deletions_ = 0; // tells a walk that its place in byName_ may be gone
    std::int32_t lastPlace_ = 0;
    // Every name is in the kind that its characters call for.
    std::map<FormString, std::unique_ptr<CPDField>, NameOrder> byName_;
    std::unordered_map<CosObj, CPDField*> byDict_;
    std::vector<CPDField*> terminalFields_; // empty: to be made anew
    NamedData properties_;
    AccessibleObject accessibleObject_ = nullptr;
};

// The document's tree; null for a document that is closing, and without `create` when it has none
// yet.
CPDFieldTree* GetAllFields(PDDoc document, bool create);

// Ends the tree, whose fields are gone then: the form has been changed behind its back.
void ForgetAllFields(PDDoc document);

// Whether the document's form leaves it to the viewer to draw its fields.
bool FormNeedsAppearances(CosDoc document);

// Null when no field has the name.
CPDField* FindFieldByName(CPDFieldTree* tree, const FormString& fullName);

// The field that a field's or widget's dictionary belongs to. With `checkMarks`, null for one that
// is being renamed or was removed.
CPDField* GetOrCreateFieldForDict(CPDFieldTree* tree, CosObj dictionary, bool checkMarks);

// Null when the annotation is no widget of a field. The document is found when it is null.
CPDField* GetFieldFromAnnot(PDAnnot annotation, PDDoc document = nullptr);
CWidget* GetWidgetFromAnnot(PDAnnot annotation, PDDoc document = nullptr);

// Two dictionaries with one name share the field object of the first. Whether the widget belongs to
// that one.
bool OwnsWidget(const CPDField& field, CosObj widgetDict);

// The parts between the periods.
std::vector<FormString> SplitFieldName(const FormString& fullName);

CPDField* FindNearestExistingAncestor(CPDFieldTree* tree, const FormString& fullName);

enum class FieldNameCheck {
    usable = 0,
    otherType = 1,
    isGroup = 2,
    belowTerminalField = 3,
    refusesWidget = 4,
};
// Whether a field of this type may have the name; `renamed` is the field that is to take it.
FieldNameCheck CheckFieldName(CPDFieldTree* tree, const FormString& fullName, Atom type,
    CPDField* renamed = nullptr, bool allowSeveral = false);

// Fields can't nest more deeply than this, nor names have as many parts.
inline constexpr int maxFieldLevels = 250;
