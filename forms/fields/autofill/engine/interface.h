#pragma once

#include "forms/fields/autofill/engine/engine.h"

// These use the one engine of the process, for callers who want no exception from it. Texts are
// UTF-8. A name or value may have 512 bytes and no line feed.

enum AFStatus : std::int32_t {
    AF_OK,
    AF_NO_MEMORY,
    AF_IO_FAILURE,
    AF_NOT_FOUND, // of a form or value; also for a field that the form has already
    AF_FAILURE,
};

AFStatus AFLoad(const std::string& dataPath, const std::string& heuristicsPath, bool appends);
AFStatus AFSave(); // unless it appends, the open forms are dropped
AFStatus AFStoreChanges(); // what was learnt and deleted since, while the forms stay open
AFStatus AFSetMemoryLimit(std::uint64_t bytes);

// In alphabetical order; nothing at the end.
AFStatus AFFirstValue(std::optional<std::string>& text);
AFStatus AFNextValue(std::string_view previous, std::optional<std::string>& text);
AFStatus AFHasValue(std::string_view text, bool& has); // learnt, or in an open form
AFStatus AFDeleteValue(std::string_view text);

AFStatus AFOpenForm(AFFormHandle& form);
AFStatus AFKeepForm(AFFormHandle form); // what stands there is learnt, whatever follows
AFStatus AFLearnForm(AFFormHandle form); // at once, though it stays open
AFStatus AFCloseForm(AFFormHandle form, bool learns);
AFStatus AFDropForm(AFFormHandle form); // closes it, and not even what was kept is learnt
AFStatus AFSetHierarchicalNames(AFFormHandle form, bool on); // for all forms
// Fields are added in the order of filling.
AFStatus AFAddField(
    AFFormHandle form, std::string_view name, std::optional<std::string_view> value);
AFStatus AFHasField(AFFormHandle form, std::string_view name, bool& has);
// The fields, each with what it is known to hold, if anything.
AFStatus AFGetFields(AFFormHandle form, std::map<std::string, std::string>& values);
AFStatus AFSetFieldValue(AFFormHandle form, std::string_view name, std::string_view value);
// The best first, of those that go on from the start; without one, of all. Asking again without a
// change between costs nothing.
AFStatus AFGetSuggestions(AFFormHandle form, std::string_view name, std::size_t atMost,
    std::vector<AFSuggestion>& suggestions, std::string_view start = {});
