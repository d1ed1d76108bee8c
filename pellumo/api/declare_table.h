// Included by the header of each table, after `#define PELU_TABLE <name>`: declares the type
// <name>Table and the object <name> through which the entries of entries/<name>.def are called.
//
// The entry files hold two kinds of lines:
//   ENTRY(number, result, name, (parameters))   an entry as it is called
//   NAMED(number, name)                         its number is taken; nothing calls it yet
// One routine has one entry. Where a routine is known by a second name, a comment on its line says
// so.

#define PELU_JOIN_(a, b) a##b
#define PELU_JOIN(a, b) PELU_JOIN_(a, b)
#define PELU_TEXT_(a) #a
#define PELU_TEXT(a) PELU_TEXT_(a)
#define PELU_TABLE_TYPE PELU_JOIN(PELU_TABLE, Table)

struct PELU_TABLE_TYPE : FunctionTable<PELU_TABLE_TYPE> {
    static constexpr const char* name = PELU_TEXT(PELU_TABLE);
#define ENTRY(number, result, entry, parameters)                                                   \
    [[no_unique_address]] TableEntry<PELU_TABLE_TYPE, number, result parameters> entry;
#define NAMED(number, entry)
// clang-format off
#include PELU_TEXT(pellumo/api/entries/PELU_TABLE.def)
// clang-format on
#undef ENTRY
#undef NAMED
};
inline constexpr PELU_TABLE_TYPE PELU_TABLE;

#undef PELU_TABLE_TYPE
#undef PELU_TEXT
#undef PELU_TEXT_
#undef PELU_JOIN
#undef PELU_JOIN_
#undef PELU_TABLE
