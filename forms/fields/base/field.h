#pragma once

#include "forms/fields/base/widget.h"
#include "forms/fields/support/named_data.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/access.h"
#include "pellumo/api/form_flags.h"

#include <functional>
#include <memory>
#include <vector>

class CAgg;
class CPDFieldTree;
class FieldGuard;

// One node of a document's form: a field with its widgets, or a group of fields, which has no
// widget and passes what is asked of widgets and flags on to its children. It is a view over the
// field's dictionary; the tree makes it, owns it and finds it again.
//
// Every change of a value goes through setValue: listeners may refuse or replace it, then it is
// written, announced, and the document is calculated. Any of them may run scripts that delete this
// very field: who goes on with it afterwards asks a FieldGuard first.
class CPDField {
public:
    CPDField(CPDFieldTree& tree, CosObj dictionary, FormString fullName);
    virtual ~CPDField();
    CPDField(const CPDField&) = delete;
    CPDField& operator=(const CPDField&) = delete;

    virtual void widgetAdded();
    // Moves the widgets, or with an annotation that one alone, to the field of the new name, which
    // is made when there is none. The field that holds them afterwards: this one when the name
    // can't be had.
    virtual CPDField* rename(const FormString& newName, PDAnnot widget, bool undoable);
    virtual void getProperties(CAgg& properties);
    // The field that has them afterwards, since a name among them renames it; null when scripts
    // deleted it.
    virtual CPDField* setProperties(const CAgg& properties, PDAnnot widget);
    virtual Atom getType() const; // Atom::none for a group
    virtual FormString getScriptTypeName() const;
    virtual bool canChangeValue(bool addingWidget, void* extra = nullptr);
    virtual bool supportsRequired() const;

    enum FlagsOperation : std::uint32_t {
        replaceAnnotFlags = 0,
        replaceFlags = 1,
        addAnnotFlags = 2,
        clearAnnotFlags = 3,
        addFlags = 4,
        clearFlags = 5,
    };
    virtual void setFlags(std::uint32_t operation, std::uint32_t bits);

    // The field's own entry, not an inherited one; types that keep their value elsewhere answer it
    // for `V`.
    virtual CosObj getEntry(Atom key);
    // Whether the value was written: not when it is unchanged or a listener refused it.
    virtual bool setValue(CosObj value, Atom key);
    // What scripts and exports see.
    virtual FormString getValueString(FormString::Kind kind);
    virtual FormString getValueKey(FormString::Kind kind);
    virtual bool setValueText(const FormString& text);
    virtual bool setValueFromText(HostText text); // null clears the value
    virtual CosObj getDVKey();
    virtual void setDVKey(CosObj value); // the null object removes it
    virtual FormString getDVText(FormString::Kind kind);
    virtual void setDVText(const FormString& text);
    virtual void setDVFromText(HostText text);
    virtual void getDefaultWidgetSize(Fixed& width, Fixed& height);
    virtual bool resetToDefault(bool checkPermissions);
    // The text that the page shows for this value (for null, for the present one); format scripts
    // have their say.
    virtual FormString getDisplayValue(const FormString& value);
    virtual void regenerateAppearances(const FormString& displayText, bool keepExisting);
    // The tree has just made the field and knows it now.
    virtual void fieldRegistered();
    // All other dictionaries of the same name have been found.
    virtual void namesakesAdded();
    virtual void removeWidget(std::uint32_t index);
    virtual void copyKeysTo(CosObj destination, bool move, bool withName);
    virtual void removeKeys(bool withName);
    virtual void addWidgetSlot();
    // Makes the widget object of this type in its slot.
    virtual void createWidget(PDAnnot annotation, std::uint32_t index);

    // Where the field stands
    CPDFieldTree& getTree() const { return tree_; }
    PDDoc getDocument() const;
    CosObj getDict() const { return dictionary_; } // the null object for the form itself
    const FormString& getFullName() const { return fullName_; }
    CosObj getKids();
    std::uint32_t getChildCount();
    CPDField* getChild(std::uint32_t index);
    void getChildren(std::vector<CPDField*>& children, bool sorted); // appends
    CPDField* getParent(); // null for the form itself
    bool isSelfOrAncestorOf(const CPDField& other) const;
    void getNameParts(std::vector<FormString>& parts) const; // appends

    // Some programs write a field anew for each place where it is shown. Such a dictionary keeps
    // its place in the file, its widgets are widgets of this field, and what is filled in is
    // written into it as well. Whoever changes the form has CPDFieldTree::joinNamesakes make one
    // of them first.
    void addNamesake(CosObj dictionary);
    const std::vector<CosObj>& getNamesakes() const { return namesakes_; }

    // Calls the routine for this field or, when it is a group, for each field with widgets below
    // it. Fields that are deleted meanwhile are left out.
    void forEachTerminal(const std::function<void(CPDField&)>& routine);
    void forEachWidget(const std::function<void(CWidget&)>& routine);

    // Widgets. Their objects are made when they are first asked for.
    bool hasWidgets() const { return !widgets_.empty(); }
    std::uint32_t getWidgetCount() const { return static_cast<std::uint32_t>(widgets_.size()); }
    // The null object past the end. Asked for the count, it first puts the kids of nameless
    // dictionaries in the place of those, which some programs hang between a field and its widgets.
    CosObj getWidgetAnnotDict(std::uint32_t* count, std::uint32_t index);
    CWidget* getWidget(std::uint32_t index, bool create = true); // null past the end
    // The widget of this annotation (not its index). One that no slot has is a damaged form, which
    // the tree reports once.
    CWidget* findWidget(PDAnnot annotation);

    // Flags and keys
    std::uint32_t getFlags();
    FormString getTooltip(FormString::Kind kind);
    void setTooltip(const FormString& text);
    FormString getMappingName(FormString::Kind kind);
    void setMappingName(const FormString& text);
    void setTriggerAction(Atom trigger, PDAction action);
    void notifyAttributeChanged(Atom key, CWidget* widget = nullptr);

    // For every widget, those of all children included
    void setHighlightMode(Atom mode);
    void setBorderStyle(const BorderStyle& border);
    void setBorderColor(const ColorSpec& color);
    void setBackgroundColor(const ColorSpec& color);
    void setWidgetsTextStyle(const TextAttributes& attributes, std::uint32_t mask);
    // While deferred, nothing is drawn; the end of it draws at once.
    void setAppearanceDeferred(bool deferred);
    bool isAppearanceDeferred() const { return appearanceDeferred_; }

    std::uint32_t getNativeZeroDigit();
    void setNativeZeroDigit(std::uint32_t codePoint);
    std::uint32_t getMEOptions();
    void changeMEOptions(std::uint32_t bits, std::uint32_t operation);

    void setNamedData(const FormString& name, std::uint64_t value, NamedData::Destroy destroy)
    {
        namedData_.set(name, value, destroy);
    }
    std::uint64_t getNamedData(const FormString& name) const { return namedData_.get(name); }

    // The node of an XFA form that shows this field; empty when there is none.
    XFANode getXFANode(bool create);
    void bindXFANode(const XFANode& node);

    AccessibleObject getAccessibleObject(); // null when the host has no accessibility
    std::int32_t getDriverTag() const { return driverTag_; } // -1 for none
    void setDriverTag(std::int32_t tag) { driverTag_ = tag; }

    // Set once the form no longer has the field; the object lives on until the tree lets go of it.
    bool isRemoved() const { return removed_; }

protected:
    CosObj readEntry(Atom key) const; // the null object for the form itself
    // What a listener proposes in the place of a value, as fields of this type store it.
    virtual CosObj newValueObject(const FormString& text);
    void tellNamesakesOfValue();
    // Of all widgets, in their order.
    std::vector<CosObj> listWidgetDicts(std::size_t limit = -1) const;

    std::vector<std::unique_ptr<CWidget>> widgets_; // empty where nobody asked yet

private:
    friend class CPDFieldTree; // re-indexes a field whose dictionary changes, marks it removed
    friend class FieldGuard;

    CPDField* moveWidgets(const FormString& newName, const std::vector<PDAnnot>& annotations,
        const CPDField* target, bool undoable);
    void unlinkXFANode();
    void makeWidget(CosObj dictionary, std::uint32_t index);

    CPDFieldTree& tree_;
    CosObj dictionary_;
    FormString fullName_;
    std::vector<CosObj> namesakes_;
    bool appearanceDeferred_ = false;
    bool regenerating_ = false;
    bool removed_ = false;
    NamedData namedData_;
    XFANode xfaNode_;
    AccessibleObject accessibleObject_ = nullptr;
    std::int32_t driverTag_ = -1;
    FieldGuard* guards_ = nullptr; // the newest
};

// Tells whether a field is still there after calls that may have deleted it. Guards of one field
// end in the reverse order of their making, as automatic variables do.
class FieldGuard {
public:
    explicit FieldGuard(CPDField& field)
        : field_(&field)
        , older_(field.guards_)
    {
        field.guards_ = this;
    }
    ~FieldGuard()
    {
        if (field_)
            field_->guards_ = older_;
    }
    FieldGuard(const FieldGuard&) = delete;
    FieldGuard& operator=(const FieldGuard&) = delete;

    explicit operator bool() const { return field_ && !field_->isRemoved(); }

private:
    friend class CPDField;

    CPDField* field_;
    FieldGuard* older_;
};

// "." in the kind of the name that it joins.
FormString GetNameSeparator(const FormString& name);
