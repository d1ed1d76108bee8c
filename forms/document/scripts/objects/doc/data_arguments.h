#pragma once

#include "forms/document/scripts/objects/script_call.h"

// Arguments that say which data a method is about.

// One name or an array of them. Nothing, which means all fields, for an empty name, another type or
// no argument at all.
using FieldNames = std::optional<std::vector<FormString>>;
FieldNames ReadFieldNames(ScriptValue fields);

// The names as an array of the call's document; the null object for all fields.
class FieldNameList {
public:
    // With flags, each entry asks for V, F and Ff.
    FieldNameList(const ScriptCall& call, const FieldNames& names, bool withFlags = false);
    ~FieldNameList();
    FieldNameList(const FieldNameList&) = delete;
    FieldNameList& operator=(const FieldNameList&) = delete;

    CosObj get() const { return list_; }

private:
    const ScriptCall& call_;
    CosObj list_;
};

// The packets of an XDP; without an array those of the data and the annotations.
std::vector<std::string> MakePacketNameList(ScriptObject packets);
