#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/host/values/host_memory.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/spell_domain.h"

#include <optional>
#include <set>
#include <unordered_set>
#include <vector>

class CPDField;
class DocumentTextEditor;
class piDocumentContext;
struct TextEditAttrs;

// Fields are looked up anew at each use: the scripts of a correction may remove any of them.

struct CPDAnnotSpell {
    PDAnnot annotation = nullptr;

    CPDField* getField(ViewDoc view) const; // null when it belongs to none
};

struct MISpellXFANode {
    xqString expression;

    XFANode resolve(ViewDoc view) const; // null when it names nothing
};

// Where the speller is in a domain: at a widget, or at a field of an XFA form. A field of rich text
// is loaded into a buffer, in which single words can be replaced.
class SpellCheckData {
public:
    explicit SpellCheckData(SpellDomainRecord& record);
    ~SpellCheckData();
    SpellCheckData(const SpellCheckData&) = delete;
    SpellCheckData& operator=(const SpellCheckData&) = delete;

    void reset();
    std::int32_t page = -1; // that is being walked

    // Null unless the current field has rich text.
    DocumentTextEditor* getRichTextBuffer() const { return buffer_.get(); }
    void dropRichTextBuffer();

    // Widgets

    PDAnnot nextWidgetOnPage(); // null at the end
    bool isAnnotVisited(PDAnnot annotation) const;
    void setCurrentAnnot(PDAnnot annotation);
    const CPDAnnotSpell& getCurrentAnnot() const { return currentAnnot_; }
    // What the person sees: of a combo box the item, and with a buffer the text in that.
    FormString getFieldText(CPDField& field, FormString::Kind kind) const;
    CAS::Text getCurrentText() const;

    // Fields of an XFA form: xfa_fields.cpp.

    xqString nextXFAField(); // empty at the end
    bool isXFAFieldVisited(const xqString& expression) const;
    void setCurrentXFANode(const xqString& expression);
    const MISpellXFANode& getCurrentXFANode() const { return currentXFANode_; }
    FormString getXFAFieldText(const XFANode& node, FormString::Kind kind) const;
    CAS::Text getCurrentXFAText() const;

private:
    struct LessNoCase {
        bool operator()(const xqString& a, const xqString& b) const
        {
            return a.compareNoCase(b.view()) < 0;
        }
    };

    static void onDocNotification(PDDoc closing, void* state);
    void loadRichTextBuffer(const TextEditAttrs& style, const CAS::Text& value);
    FormString getBufferText(FormString::Kind kind) const;
    void collectPageXFAFields(piDocumentContext& context, std::int32_t pageIndex);

    SpellDomainRecord& record_;

    CPDAnnotSpell currentAnnot_;
    std::unordered_set<CosObj> visitedAnnots_;
    HostMemory<PDAnnot[]> pageAnnots_;
    std::int32_t pageAnnotCount_ = 0;
    std::int32_t nextAnnot_ = 0;

    MISpellXFANode currentXFANode_;
    std::set<xqString, LessNoCase> visitedXFAFields_;
    std::optional<std::vector<xqString>> pageXFAFields_;
    std::size_t nextXFAField_ = 0;

    std::unique_ptr<DocumentTextEditor> buffer_;
    PDDoc bufferDocument_ = nullptr;
};

inline SpellCheckData& StateOf(const SpellDomainRecord& record)
{
    return *static_cast<SpellCheckData*>(record.clientData);
}

// The record takes it over, and the one before is destroyed.
void SetCurrentText(SpellDomainRecord& record, CAS::Text text);
void ClearCurrentText(SpellDomainRecord& record);

bool IsSpellCheckableField(CPDField* field); // which may be null
// Markup without characters is no text. The state stays as it is.
bool HasSpellCheckText(SpellDomainRecord& record, const SpellCheckData& state, PDAnnot annotation);

// Whether the form's fields are checked in the place of the widgets that show them.
bool IsMirroredXFAForm(ViewDoc view);
bool IsTextBeingEdited(ViewDoc view);
// The speller reads stored values, and a correction would overwrite what is not stored yet.
void CommitOpenEdit(ViewDoc view);
