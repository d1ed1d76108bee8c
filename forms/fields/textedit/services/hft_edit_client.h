/*
 * Adapts a plug-in's table of function pointers to the client interface of a text edit. Each
 * override looks up its entry in the copied table, calls it with the plug-in's own data pointer
 * last, and gives a fixed answer when the entry is null.
 */
#pragma once

#include "forms/fields/textedit/edit_client.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pelu_view.h"

// What another plug-in hands in in place of a client. Each may be null, and gets its data last.
struct EditProcedures {
    bool (*filterKey)(
        const char16_t* characters, std::uint32_t count, std::int32_t modifiers, void*);
    void (*validateChange)(EditChangeRecord* change, void*); // may reshape it, but not refuse it
    void (*changeDone)(const EditChangeRecord* change, void*);
    void (*changeTruncated)(const EditChangeRecord* change, void*);
    void (*editEnded)(void*);
    void (*selectionChanged)(std::uint32_t start, std::uint32_t end, HostText text, void*);
    bool (*adjustBounds)(const FixedRect* wanted, FixedRect* field, void*);
    void (*didDraw)(void*);
    CosObj (*getBackgroundForm)(void*);
    void (*reserved)();
};
// Ten pointers of 8 bytes, the reserved one included. Plug-ins fill the table by position, so
// entries must keep their order and number.
static_assert(sizeof(EditProcedures) == 80);

class HFTTextEditClient final : public PeluTextEditClient {
public:
    HFTTextEditClient(const EditProcedures& procedures, void* clientData)
        : procedures_(procedures)
        , data_(clientData)
    {
    }

    bool filterKey(std::u16string_view characters, std::int16_t modifiers, bool& handled) override
    {
        if (!procedures_.filterKey)
            return false;
        // Set before the call, so the key counts as handled whatever the procedure returns.
        // Without a procedure the flag stays as the caller left it.
        handled = true;
        return procedures_.filterKey(
            characters.data(), static_cast<std::uint32_t>(characters.size()), modifiers, data_);
    }
    bool willChange(EditChangeRecord& change) override
    {
        tell(procedures_.validateChange, &change);
        // The procedure returns nothing, so a change can only be altered through the record.
        return true;
    }
    void valueDidChange(const EditChangeRecord& change) override
    {
        tell(procedures_.changeDone, &change);
    }
    bool fieldFull(const EditChangeRecord& change) override
    {
        // Sounds even when no procedure is set.
        PeluView.beep(0);
        tell(procedures_.changeTruncated, &change);
        return true;
    }
    void commit() override { tell(procedures_.editEnded); }
    void selectionDidChange(std::uint32_t start, std::uint32_t end, HostText text) override
    {
        tell(procedures_.selectionChanged, start, end, text);
    }
    bool adjustBounds(const FixedRect& textBox, FixedRect& field) override
    {
        // Without a procedure the field's rectangle stays untouched.
        return procedures_.adjustBounds && procedures_.adjustBounds(&textBox, &field, data_);
    }
    void drawHighlight() override { tell(procedures_.didDraw); }
    CosObj getBackgroundAppearance() override
    {
        return procedures_.getBackgroundForm ? procedures_.getBackgroundForm(data_)
                                             : Cos.getNullObject();
    }

private:
    // Arguments go by value, so records are handed over as pointers for the procedure to reach the
    // caller's own.
    void tell(auto procedure, auto... arguments) const
    {
        if (procedure)
            procedure(arguments..., data_);
    }

    EditProcedures procedures_;
    // Passed back as it came, and not freed here.
    void* data_;
};
