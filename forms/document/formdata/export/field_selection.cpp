/*
 * Turns a list of fields, or the wish for all of them, into the records that the writers of FDF,
 * HTML bodies and tab-delimited text work from. SelectFieldsForExport hands the field tree to a
 * FieldSelector, which either follows an include list or walks the terminal fields and leaves out
 * the excluded ones. Both ways end in VisitFieldForExport, which decides by flags, type and value.
 * A record holds a name instead of a field, so a writer looks its field up again with
 * FindExportedField and must expect null.
 */
#include "forms/document/formdata/export/field_selection.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/formdata/export/required_fields.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/actions/action_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/files/file_names.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <unordered_set>

namespace {

FormString nameOf(CosObj item)
{
    return FormString::fromCosObj(IsArray(item) ? Cos.getArrayItem(item, 0) : item);
}

// True for a single inner array that starts with null and has at least one key, such as [[null /V
// /Ff]]. Its keys then go for the fields of the whole form. A mere [[null]] has length 1 and is
// taken as an ordinary list.
bool isAllFieldsKeyList(const std::vector<CosObj>& items)
{
    return items.size() == 1 && IsArray(items[0]) && Cos.getArrayLength(items[0]) >= 2
        && IsNull(Cos.getArrayItem(items[0], 0));
}

class FieldSelector {
public:
    FieldSelector(CPDFieldTree& tree, const FieldSelectionContext& context)
        : tree_{tree}
        , context_{context}
        , extraName_{context.extraName}
    {
    }

    std::vector<FDFExportRecord> select()
    {
        const std::vector<CosObj> items = GetArrayItems(context_.fields);
        // An empty include list stays an explicit list and selects no listed field, while an empty
        // exclude list counts as no list, so that all fields are visited.
        if (context_.mode == Context::fdf && isAllFieldsKeyList(items))
            keyList_ = items[0];
        else
            hasExplicitList_ = IsArray(context_.fields) && (context_.include || !items.empty());

        if (hasExplicitList_ && context_.include)
            visitListed(items);
        else
            visitAllBut(hasExplicitList_ ? items : std::vector<CosObj>{});
        // Reported after the walk, so that the message can pick the first of all missing fields on
        // the pages. This call raises an error, and no records are returned then.
        if (!missing_.empty())
            ReportMissingRequiredFields(GetFormInWorkflow(context_.view), missing_);
        if (const CPDField* extra = find(extraName_))
            records_.push_back({extra->getFullName(), keyList_, false});
        // Moves the records out, so a selector serves for one call.
        return std::move(records_);
    }

private:
    using Context = FieldSelectionContext;

    // What has no text would find the form itself.
    CPDField* find(const FormString& name)
    {
        return name.isEmpty() ? nullptr : FindFieldByName(&tree_, name);
    }

    void visitListed(const std::vector<CosObj>& items)
    {
        for (const CosObj item : items) {
            // Set anew for each item, or the keys of one item would also go for the next. Outside
            // FDF the keys are dropped and just the name counts.
            keyList_ = context_.mode == Context::fdf && IsArray(item) ? item : Cos.getNullObject();
            if (CPDField* field = find(nameOf(item)))
                field->forEachTerminal([&](CPDField& each) { VisitFieldForExport(each); });
        }
    }

    // Not by forEachField, which refuses when a script exports in the course of another walk.
    void visitAllBut(const std::vector<CosObj>& items)
    {
        std::unordered_set<std::u16string> excluded;
        for (const CosObj item : items)
            excluded.insert(nameOf(item).units());
        // A field is left out with any of its ancestors. For "a.b.c" the lookups are "a", "a.b"
        // and at last the full name, so excluding "a.b" drops it, but excluding "a.bc" doesn't.
        // The level limit bounds the number of ancestors that are tried.
        const auto isExcluded = [&](const FormString& fullName) {
            const std::u16string name = fullName.units();
            std::size_t dot = name.find(u'.');
            for (int level = 1; dot != name.npos && level < maxFieldLevels; ++level) {
                if (excluded.contains(name.substr(0, dot)))
                    return true;
                dot = name.find(u'.', dot + 1);
            }
            return excluded.contains(name);
        };
        tree_.load();
        for (std::uint32_t i = 0; CPDField* field = tree_.getTerminalField(i); ++i)
            if (excluded.empty() || !isExcluded(field->getFullName()))
                VisitFieldForExport(*field);
    }

    void VisitFieldForExport(CPDField& field)
    {
        const std::uint32_t flags = field.getFlags();
        const Atom type = field.getType();
        // These flags win over an include list too: a field that is named there but flagged
        // against export gets no record.
        if ((flags & flagNoExport) || ((flags & flagPassword) && context_.skipPasswords))
            return;
        if (context_.mode == Context::tabText && (type == "Sig"_atom || SelectsFile(field)))
            return;

        FDFExportRecord record{field.getFullName(), keyList_, false};
        // Whoever names keys gets the field as it is. The tests below for buttons, empty values
        // and required fields don't apply.
        if (!IsNull(keyList_))
            return records_.push_back(std::move(record));
        if (type == "Button"_atom) {
            // Buttons go along in FDF alone, and there only beside an explicit list, which may
            // also be one of exclusions.
            if (context_.mode != Context::fdf || !hasExplicitList_)
                return;
            // The button has its record now. Forgetting the name keeps select() from adding a
            // second one.
            if (record.name == extraName_)
                extraName_ = {};
            record.withAppearance = true;
        } else {
            record.withAppearance = type == "Sig"_atom && hasExplicitList_;
            // Tab-delimited text takes the field whatever its value is, and so never collects
            // missing required fields here.
            if (context_.mode != Context::tabText && !isWantedWithItsValue(field))
                return;
        }
        records_.push_back(std::move(record));
    }

    // Tells whether the value, or the lack of one, belongs in the data. As a side effect it notes
    // required fields without a value in missing_.
    bool isWantedWithItsValue(CPDField& field)
    {
        const bool selectsFile = SelectsFile(field);
        const bool selectsSeveral = field.getFlags() & flagMultiSelect;
        const bool isRequired = context_.checkRequired && NeedsValue(field);
        CosObj value = field.getEntry("V"_atom);
        if (IsBlankValue(value) && field.getXFANode(true))
            value = Cos.getNullObject(); // such fields are saved with an empty text
        // Must come before the test for the off state, which counts as missing for a required
        // field, a radio button for instance. The true answer has no effect on the output, as
        // select() raises an error later.
        if (isRequired && CountsAsMissing(value)) {
            missing_.push_back(&field);
            return true;
        }
        // FDF states that a button is off; the other formats leave it out, as browsers do with
        // unchecked boxes.
        if (IsOffState(value))
            return context_.mode == Context::fdf;
        if (!IsNull(value))
            return true;
        // Who reads the data would take the default for what somebody has emptied.
        if (context_.mode == Context::fdf)
            return context_.includeEmpty
                || !IsBlankValue(GetInheritedEntry(field.getDict(), "DV"_atom));
        // A list box with multiple selection and no value sends nothing at all, even with
        // includeEmpty. A field that selects a file is sent without a value too.
        return !selectsSeveral && (context_.includeEmpty || selectsFile);
    }

    CPDFieldTree& tree_;
    const Context& context_;
    FormString extraName_; // null once its button has been met
    CosObj keyList_ = Cos.getNullObject();
    bool hasExplicitList_ = false;
    std::vector<FDFExportRecord> records_;
    std::vector<CPDField*> missing_; // required values
};

}

bool HasFieldsWithValues(PDDoc document)
{
    const piDocumentContext* form = FindDocumentContext(document, true);
    return !form || !form->usesZazoFormLayout();
}

void RequireFieldsWithValues(PDDoc document)
{
    constexpr std::int32_t severity = 4;
    // Registered once, on the first call, and the same code is used from then on.
    static const std::int32_t code = PeluSupport.registerErrorString(
        severity, "This form takes and gives its data as XDP and XML only.");
    if (!HasFieldsWithValues(document))
        raiseHostError(code);
}

std::vector<FDFExportRecord> SelectFieldsForExport(
    PDDoc document, const FieldSelectionContext& context)
{
    // An empty array passes without the check; anything else needs a form whose fields hold the
    // values.
    if (!IsArray(context.fields) || Cos.getArrayLength(context.fields) > 0)
        RequireFieldsWithValues(document);
    CPDFieldTree* tree = GetAllFields(document, true);
    return tree ? FieldSelector{*tree, context}.select() : std::vector<FDFExportRecord>{};
}

bool IsInAllExports(CPDField& field)
{
    const Atom type = field.getType();
    return !(field.getFlags() & (flagNoExport | flagPassword)) && type != "Button"_atom
        && type != "Sig"_atom && type != "Barcode"_atom && !SelectsFile(field);
}

CPDField* FindExportedField(PDDoc document, const FDFExportRecord& record)
{
    return FindFieldByName(GetAllFields(document, true), record.name);
}

DataEncoding ChooseDataEncoding(
    Atom name, PDDoc document, const std::vector<FDFExportRecord>& records)
{
    // A named encoding wins, and the fields aren't read at all.
    if (const DataEncoding named{name}; named.isNamed())
        return named;
    FormString sample;
    std::u16string whole;
    for (const FDFExportRecord& record : records) {
        CPDField* field = FindExportedField(document, record);
        if (!field)
            continue;
        // Names count as well as values, because the chosen encoding has to hold everything that
        // is written.
        whole += record.name.units();
        whole += field->getMappingName(FormString::pdfText).units();
        if (SelectsFile(*field))
            continue;
        const CosObj value = field->getEntry("V"_atom);
        for (const CosObj item : IsArray(value) ? GetArrayItems(value) : std::vector{value}) {
            const FormString text = FormString::fromCosObj(item);
            whole += text.units();
            // The first UTF-16 value serves as the sample. Values of records with a key list join
            // the whole text but never become the sample. If no value is UTF-16, the answer is the
            // encoding without a name.
            if (!sample && text.kind() == FormString::utf16 && IsNull(record.keyList))
                sample = text;
        }
    }
    return sample ? DataEncoding::forText(sample, whole) : DataEncoding{Atom::none};
}

bool SelectsFile(CPDField& field)
{
    return (field.getFlags() & flagFileSelect) && dynamic_cast<CTextField*>(&field);
}

CAS::Path GetChosenFile(CPDField& field)
{
    auto* textField = dynamic_cast<CTextField*>(&field);
    const FormString name = textField ? textField->getChosenFile() : FormString{};
    CAS::Path path;
    // Stays without a path for other kinds of fields and for a text field that reports no chosen
    // file.
    if (!name.isEmpty())
        path = MakeDIPath(name.toText());
    return path;
}

bool MayExportFormData(PDDoc document)
{
    // Zero is the answer that grants the permission.
    return PDModel.checkDocPermission(document, permissionForm, exportDataOperation, nullptr) == 0;
}

FieldListAsNames::FieldListAsNames(PDDoc document, CosObj fields)
    : names_{
        IsArray(fields) ? ConvertFieldListToNames(document, fields, true) : Cos.getNullObject()}
{
}

// The converted list belongs to this object, so what get() returns must not be used after it has
// gone.
FieldListAsNames::~FieldListAsNames()
{
    if (!IsNull(names_))
        Cos.destroyObject(names_);
}
