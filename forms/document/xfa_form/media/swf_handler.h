#pragma once

#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/properties/ex_object.h"
#include "pellumo/api/eshft.h"

// Between the scripts of a form and the SWF content that an annotation plays in one of its fields.
// The exObject of the field owns it. Without a player, or once the annotation has gone, what
// scripts ask of it raises an error.
class piSWFHandler final : public XFAExObjectHandler,
                           public std::enable_shared_from_this<piSWFHandler> {
public:
    piSWFHandler(PDAnnot annotation, XFAFieldImpl& field);
    ~piSWFHandler() override;

    static std::shared_ptr<piSWFHandler> findByAnnotation(PDAnnot annotation); // or null
    XFAField getField() const; // null once it has gone

    void setState(const xqString& state) override; // "activated" or "deactivated"
    XFAScriptValue getState() override;
    // The answer is an expression of JavaScript; an empty one while the content isn't active.
    XFAScriptValue invoke(
        const xqString& function, std::span<const XFAScriptValue> arguments) override;

    // The content calls a function of the form, by a path that starts at the field, or keeps its
    // settings in the field's value. False for what it can't call. What a script throws is thrown
    // as a CES::Val.
    bool handleScriptCall(
        PDDoc document, ScriptValue name, ScriptValue arguments, ScriptValue result);

private:
    class FieldLink;

    void requireAnnotation(const char* method) const;
    bool callField(
        PDDoc document, const std::string& path, ScriptValue arguments, ScriptValue result) const;

    PDAnnot annotation_;
    xqRef<FieldLink> link_;
};
