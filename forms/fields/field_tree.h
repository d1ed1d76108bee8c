#pragma once

#include "forms/fields/named_data.h"
#include "forms/util/form_string.h"

#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

class CAgg;
class CPDField;
class CWidget;
struct TextAttributes;

// The form of one document: finds fields by full name and by dictionary, makes their objects and
// keeps the form's dictionary in order when fields and widgets come and go.
//
// Names are compared as text, whatever encoding the file has them in: the tree keeps each in the
// kind that its characters call for. A field may be deleted by any call that runs scripts.
class CPDFieldTree {
public:
    explicit CPDFieldTree(PDDoc document);
    ~CPDFieldTree();
    CPDFieldTree(const CPDFieldTree&) = delete;
    CPDFieldTree& operator=(const CPDFieldTree&) = delete;

    PDDoc getDocument() const { return document_; }
    CosObj getFormDict() const;
    // The form itself, as the parent of its top-level fields.
    CPDField* getRoot() const;

    void load(bool createWidgets); // walks the form once
    bool isLoaded() const { return loaded_; }

    // Fields that have widgets, in the order of their names.
    std::uint32_t getTerminalFieldCount();
    CPDField* getTerminalField(std::uint32_t index); // null past the end
    bool hasTerminalFields();

    // Calls the routine for each field in the order of names until it answers false. False also
    // when another walk is under way. The routine may delete the field it is given.
    using FieldRoutine = bool (*)(CPDField* field, void* clientData);
    bool forEachField(bool terminalOnly, FieldRoutine routine, void* clientData,
        CPDField* startAfter = nullptr, bool includeRoot = false, bool createWidgets = true);

    void setProperty(
        const FormString& name, std::uint64_t value, NamedData::Destroy destroy = nullptr)
    {
        properties_.set(name, value, destroy);
    }
    std::uint64_t getProperty(const FormString& name) const { return properties_.get(name); }

    // Null, with an error pending, when nothing up to the top has a name.
    FormString computeFullName(CosObj dictionary);
    void getDefaultTextState(TextAttributes& attributes);
    void* getAccessibleObject();

    // From now on GetAllFields doesn't know the tree.
    void disable() { disabled_ = true; }
    bool isDisabled() const { return disabled_; }
    std::uint32_t getMode() const { return mode_; }
    void setMode(std::uint32_t mode) { mode_ = mode; }

    // A damaged form is reported once a tree: the first time as a host error, then by true alone.
    bool raisePendingError();
    void rearmErrorReport() { errorRaised_ = false; }
    void setPendingError(); // the form's fields are damaged

    // Changing the form
    CPDField* addWidgetToField(const FormString& fullName, Atom type, PDAnnot widget);
    CosObj buildNamePath(CosObj kids, const FormString& relativeName, CosObj leaf);
    void splitFieldFromWidget(CPDField* field);
    void mergeFieldIntoWidget(CPDField* field);
    void removeWidget(CPDField* field, PDAnnot widget, bool merge);
    void removeWidgetAnnot(PDAnnot widget, bool merge);
    void unlinkDict(CosObj dictionary, bool keepParents);
    void forgetFieldDict(CosObj dictionary, bool notify);
    bool deleteFieldAnnots(CPDField* field); // false when a widget has no page
    CPDField* adoptWidgetAnnot(PDAnnot widget, bool keepCalculation, bool* collision);
    CPDField* pasteField(const CAgg& fieldProperties, const CAgg& widgetProperties);
    CWidget* duplicateWidget(
        PDAnnot source, PDPage page, const FixedRect& rect, const FormString& newName);

private:
    friend CPDField* GetOrCreateFieldForDict(
        CPDFieldTree* tree, CosObj dictionary, bool checkMarks);
    friend CPDField* FindFieldByName(CPDFieldTree* tree, const FormString& fullName);

    struct NameOrder {
        bool operator()(const FormString& a, const FormString& b) const
        {
            return CompareFormStrings(a, b) < 0;
        }
    };

    void prepareFormDict();
    CPDField* createFieldObject(const FormString& fullName, CosObj dictionary, bool createWidgets);
    void walkKids(CPDField* parent, CosObj kids, bool createWidgets);

    PDDoc document_;
    bool disabled_ = false;
    bool loaded_ = false;
    bool busy_ = false;
    bool errorRaised_ = false;
    std::int32_t pendingError_ = 0;
    std::uint32_t mode_ = 0;
    std::map<FormString, std::unique_ptr<CPDField>, NameOrder> byName_;
    std::unordered_map<CosObj, CPDField*> byDict_;
    std::vector<CPDField*> terminalFields_; // empty: to be made anew
    NamedData properties_;
    void* accessibleObject_ = nullptr;
};

// The document's tree; null for a document that is closing, and without `create` when it has none
// yet.
CPDFieldTree* GetAllFields(PDDoc document, bool create);

// Null when no field has the name.
CPDField* FindFieldByName(CPDFieldTree* tree, const FormString& fullName);

// The field that a field's or widget's dictionary belongs to. With `checkMarks`, null for one that
// is being renamed or was removed.
CPDField* GetOrCreateFieldForDict(CPDFieldTree* tree, CosObj dictionary, bool checkMarks);

// Null when the annotation is no widget of a field. The document is found when it is null.
CPDField* GetFieldFromAnnot(PDAnnot annotation, PDDoc document = nullptr);
CWidget* GetWidgetFromAnnot(PDAnnot annotation, PDDoc document = nullptr);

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

// Loops and nesting beyond this raise an error instead of a crash.
inline constexpr int maxFieldLevels = 250;
