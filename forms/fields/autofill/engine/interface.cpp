#include "forms/fields/autofill/engine/interface.h"

#include <ios>

namespace {

struct AFSuggestionCache {
    AFFormHandle form;
    std::string name;
    std::vector<AFSuggestion> suggestions;
};
std::optional<AFSuggestionCache> cache;

AFEngine& engine()
{
    static AFEngine instance;
    return instance;
}

template <class Work> AFStatus guarded(Work work)
{
    try {
        if constexpr (std::is_void_v<decltype(work())>)
            return work(), AF_OK;
        else
            return work();
    } catch (const std::bad_alloc&) {
        return AF_NO_MEMORY;
    } catch (const std::ios_base::failure&) {
        return AF_IO_FAILURE;
    } catch (...) {
        return AF_FAILURE;
    }
}

// Another program of the same person may have learnt or removed entries.
void followDataFile()
{
    if (engine().followDataFile())
        cache.reset();
}

template <class Work> AFStatus withForm(AFFormHandle handle, Work work)
{
    return guarded([&] {
        followDataFile();
        AFActiveForm* form = engine().findForm(handle);
        return form ? guarded([&] { return work(*form); }) : AF_NOT_FOUND;
    });
}

bool isValid(std::string_view text)
{
    constexpr std::size_t longest = 512;
    return text.size() <= longest && text.find('\n') == std::string_view::npos;
}

std::optional<std::string> listedFrom(AFModel::ValueTable::const_iterator place)
{
    const auto end = engine().model().values().end();
    if (place != end && place->second->isPlaceholder())
        ++place;
    return place == end ? std::nullopt : std::optional{place->second->text()};
}

}

AFStatus AFLoad(const std::string& dataPath, const std::string& heuristicsPath, bool appends)
{
    cache.reset();
    return guarded([&] { engine().load(dataPath, heuristicsPath, appends); });
}

AFStatus AFSave()
{
    cache.reset();
    return guarded([] { engine().save(); });
}

AFStatus AFStoreChanges()
{
    cache.reset();
    return guarded([] { engine().storeChanges(); });
}

AFStatus AFSetMemoryLimit(std::uint64_t bytes)
{
    cache.reset();
    return guarded([&] { engine().setMemoryLimit(bytes); });
}

AFStatus AFFirstValue(std::optional<std::string>& text)
{
    return guarded([&] {
        followDataFile();
        text = listedFrom(engine().model().values().begin());
    });
}

AFStatus AFNextValue(std::string_view previous, std::optional<std::string>& text)
{
    return guarded([&] {
        const auto& values = engine().model().values();
        const auto found = values.find(previous);
        if (found == values.end())
            return AF_NOT_FOUND;
        text = listedFrom(std::next(found));
        return AF_OK;
    });
}

AFStatus AFHasValue(std::string_view text, bool& has)
{
    return guarded([&] {
        followDataFile();
        has = engine().model().values().contains(text);
    });
}

AFStatus AFDeleteValue(std::string_view text)
{
    cache.reset();
    return guarded([&] {
        const auto& values = engine().model().values();
        const auto found = values.find(text);
        if (found == values.end())
            return AF_NOT_FOUND;
        engine().forget(*found->second);
        return AF_OK;
    });
}

AFStatus AFOpenForm(AFFormHandle& form)
{
    return guarded([&] { form = engine().openForm(); });
}

AFStatus AFKeepForm(AFFormHandle form)
{
    cache.reset();
    return guarded([&] {
        followDataFile();
        engine().keepForm(form);
    });
}

AFStatus AFLearnForm(AFFormHandle form)
{
    cache.reset();
    return guarded([&] {
        followDataFile();
        engine().learnOpenForm(form);
    });
}

AFStatus AFCloseForm(AFFormHandle form, bool learns)
{
    cache.reset();
    return guarded([&] {
        followDataFile();
        engine().closeForm(form, learns);
    });
}

AFStatus AFDropForm(AFFormHandle form)
{
    cache.reset();
    return guarded([&] { engine().dropForm(form); });
}

AFStatus AFSetHierarchicalNames(AFFormHandle form, bool on)
{
    return withForm(form, [&](AFActiveForm&) { engine().setHierarchicalNames(on); });
}

AFStatus AFAddField(AFFormHandle form, std::string_view name, std::optional<std::string_view> value)
{
    cache.reset();
    if (!isValid(name) || !isValid(value.value_or("")))
        return AF_FAILURE;
    return withForm(form, [&](AFActiveForm& open) {
        if (open.hasField(name))
            return AF_NOT_FOUND;
        open.addField(name, value);
        return AF_OK;
    });
}

AFStatus AFHasField(AFFormHandle form, std::string_view name, bool& has)
{
    return withForm(form, [&](AFActiveForm& open) { has = open.hasField(name); });
}

AFStatus AFGetFields(AFFormHandle form, std::map<std::string, std::string>& values)
{
    return withForm(form, [&](AFActiveForm& open) {
        const AFActiveForm::Values held = open.getValues();
        for (std::size_t index = 0; index < held.size(); ++index)
            values[open.entries()[index].entry().field().name()] = held[index].value_or("");
    });
}

AFStatus AFSetFieldValue(AFFormHandle form, std::string_view name, std::string_view value)
{
    cache.reset();
    if (!isValid(value))
        return AF_FAILURE;
    return withForm(form, [&](AFActiveForm& open) {
        open.setFieldValue(name, value);
        engine().prune();
    });
}

AFStatus AFGetSuggestions(AFFormHandle form, std::string_view name, std::size_t atMost,
    std::vector<AFSuggestion>& suggestions, std::string_view start)
{
    suggestions.clear();
    return withForm(form, [&](AFActiveForm& open) {
        if (!cache || cache->form != form || cache->name != name)
            cache = AFSuggestionCache{form, std::string{name}, engine().suggest(open, name)};
        for (const AFSuggestion& each : cache->suggestions) {
            if (suggestions.size() == atMost)
                break;
            if (start.empty() || (each.text.size() > start.size() && each.text.starts_with(start)))
                suggestions.push_back(each);
        }
    });
}
