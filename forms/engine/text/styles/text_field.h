#pragma once

#include "forms/engine/text/styles/nested_stream.h"

// Where the content of a field in a text comes from.
class xqTextFieldInfo {
public:
    enum class EmbedMode { raw, formatted };
    enum class EmbedType { som, uri, inlined };
    enum class Access { open, nonInteractive, protectedAccess, readOnly };

    xqTextFieldInfo() = default;
    xqTextFieldInfo(const xqTextFieldInfo&) = default;
    virtual ~xqTextFieldInfo() = default;

    // The room that it keeps while it is empty.
    const xqMeasurement& getReserveSpace() const { return reserveSpace_; }
    void setReserveSpace(const xqMeasurement& space);
    bool equalsInfo(const xqTextFieldInfo& other) const;

    EmbedMode embedMode = EmbedMode::formatted;
    EmbedType embedType = EmbedType::som;
    Access access = Access::protectedAccess;
    xqString embed; // a SOM expression or a URI

protected:
    virtual void onInfoChanged() { }

private:
    xqMeasurement reserveSpace_;
};

// A text inside another, where it counts as one element.
class xqTextField : public xqTextChildStream, public xqTextFieldInfo {
public:
    static constexpr xqClassId classId = 18552;

    xqTextField() = default;
    xqTextField(const xqTextField&) = default;
    explicit xqTextField(const xqTextFieldInfo& info)
        : xqTextFieldInfo(info)
    {
    }
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqTextStream::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    virtual bool equals(const xqTextField& other) const;
    virtual xqRef<xqTextField> clone() const { return new xqTextField(*this); }
    virtual void refresh() { refreshDisplay(false); }

    bool keepsRoom() const { return isEmpty() && getReserveSpace().getValue() > 0; }

protected:
    void onInfoChanged() override { refresh(); }
};
