#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

// Portfolios: documents that show the files embedded in them as a table, as ISO 32000-1, 7.11.6,
// has it. A column is an entry of the collection's schema, and a row an embedded file.
//
// These entries of PDModel and CoreTool stand here, because few have to do with them.

// What the schema says of a column. The caller sets size and key.
struct SchemaField {
    std::uint64_t size = 40;
    Atom key = Atom::none;
    std::int32_t order = -1; // -1 where the schema has none, and to leave that as it is
    HostText label = nullptr; // the caller's, which may be null
    std::uint16_t isVisible = 1;
    std::uint16_t isEditable = 0;
    Atom subtype = Atom::none; // "S" text, "N" number, "D" date; what the schema has stays
    std::uint32_t reserved[2] = {};
};
static_assert(sizeof(SchemaField) == 40 && offsetof(SchemaField, order) == 12
    && offsetof(SchemaField, label) == 16 && offsetof(SchemaField, isVisible) == 24);

struct PortfolioEntries {
    template <int number, class Signature>
    using CoreEntry = TableEntry<CoreToolTable, number, Signature>;
    template <int number, class Signature>
    using ModelEntry = TableEntry<PDModelTable, number, Signature>;

    // A column of that key is replaced.
    CoreEntry<2,
        void(CosObj collection, Atom key, std::int32_t order, Atom subtype, HostText label)>
        addCollectionField;
    // Where the document's embedded files lie: in a file system of their own, in which a path names
    // one of them by its key. The path is the caller's. A document that is opened from there knows
    // its portfolio, into which it is saved.
    CoreEntry<114, void(PDDoc document, FileSystem* fileSystem, Path* folder)>
        getPortfolioRootFolder;
    // The embedded file that the document was opened from, or null.
    CoreEntry<115, PDFileSpec(PDDoc document)> getParentFile;

    // The null object for a collection without columns.
    ModelEntry<55, CosObj(CosObj collection)> getCollectionSchema;
    ModelEntry<104, bool(CosObj schema, SchemaField* field)>
        getSchemaField; // false: no such column
    ModelEntry<172, void(CosObj schema, const SchemaField* field)> setSchemaField;

    // Cells. False where the file has none of that kind in the column. A date is a text, too. Where
    // a text stands for a number, as "1,250.00", the cell may be a dictionary that has the text as
    // "D" and this as "Number", by which the table is sorted.
    ModelEntry<52, bool(PDFileSpec file, Atom column, HostTimeRec* date)> getCollectionItemDate;
    ModelEntry<53, bool(PDFileSpec file, Atom column, double* number)> getCollectionItemNumber;
    ModelEntry<54, bool(PDFileSpec file, Atom column, HostText text)> getCollectionItemText;
    // A zone of -48 leaves it open.
    ModelEntry<159, void(PDFileSpec file, Atom column, const HostTimeRec* date)>
        setCollectionItemDate;
    ModelEntry<160, void(PDFileSpec file, Atom column, double number)> setCollectionItemNumber;
    ModelEntry<161, void(PDFileSpec file, Atom column, HostText text)> setCollectionItemText;

    // The files stay, and the document is no portfolio any more.
    ModelEntry<143, void(PDDoc document)> removeDocCollection;
    ModelEntry<144, void(PDDoc document, Atom name)> removeNameTree;

    // Before others come in, the rows get the places in which people see them, which they keep.
    TableEntry<PeluViewUserInterfaceTable, 233, void(PDDoc document)> refreshPortfolioView;
};
inline constexpr PortfolioEntries Portfolio;
