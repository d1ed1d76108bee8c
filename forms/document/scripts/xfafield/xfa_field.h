#pragma once

#include "forms/document/scripts/objects/script_call.h"
#include "forms/xfa/template/fields/field.h"

#include <optional>

class piDocumentContext;

// The class "XFAField": what scripts written for a PDF's fields may ask of the fields of an XFA
// form. Its members change the form's nodes and nothing else.

// Null unless the document has a form that is mirrored into widgets.
piDocumentContext* GetXFAFieldDocContext(PDDoc document);

// What a script has asked for by name: one node, or a group whose fields count as its widgets. It
// is looked up anew each time.
class AESXFAField {
public:
    using Index = std::optional<std::uint32_t>;
    // A group without a widget's number is itself, or else its first field that has a value.
    enum class Lookup { direct, valuedMember };

    AESXFAField(PDDoc document, const xqString& name, Index widgetIndex)
        : document(document)
        , fieldName(name)
        , widgetIndex(widgetIndex)
    {
    }

    bool isValid(); // it leads somewhere, and not to a signature
    XFANode findNode(Lookup lookup, Index defaultIndex = {}, Index explicitIndex = {});
    xqString getWidgetName() const;

    const PDDoc document;
    const xqString fieldName;
    const Index widgetIndex;

private:
    std::optional<bool> isGroup_; // settled by the first look
};

// Fails for an object whose document has closed; null for one of another class.
AESXFAField* XFAFieldRecordOf(const ScriptCall& call);
// Fails unless the running script may change the field. Setters call it before they read their
// value.
void RequireXFAFieldChange(const ScriptCall& call);

// The field that a member acts on, and what its "ui" holds. Either may be missing.
struct XFAFieldParts {
    explicit XFAFieldParts(const ScriptCall& call,
        AESXFAField::Lookup lookup = AESXFAField::Lookup::direct, AESXFAField::Index index = {});

    explicit operator bool() const { return widget != nullptr; }
    bool is(XFATag tag) const { return widget && widget->getTag() == tag; }
    bool takesText() const;
    bool isListBox() const; // and no combo box
    XFANodeImpl* getGroup() const; // of a radio button; else null
    XFANodeImpl& getFont() const; // of a button: its caption's

    XFAField field;
    XFANode widget;
};

// Also where it is the template that has it.
void RemoveXFAProperty(XFANodeImpl& owner, XFATag tag);

void AnswerEngineText(const ScriptCall& call, const xqString& text);
xqString ToEngineText(ScriptValue value);

// The members, by subject.
std::span<const ScriptMember> XFAFieldValueMembers();
std::span<const ScriptMember> XFAFieldPlaceMembers();
std::span<const ScriptMember> XFAFieldBorderMembers();
std::span<const ScriptMember> XFAFieldTextMembers();
std::span<const ScriptMember> XFAFieldStateMembers();
std::span<const ScriptMember> XFAFieldListMembers();
