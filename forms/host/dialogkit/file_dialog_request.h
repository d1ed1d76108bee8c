#pragma once

#include "forms/host/files/path.h"
#include "pellumo/api/pelu_view.h"

#include <vector>

// One of the host's file dialogs: set it up, run it, read the results. Numbers name user-interface
// strings.
class CFileDialogRequest {
public:
    enum class Kind : std::uint32_t { open = 0, save = 1, folder = 2 };

    explicit CFileDialogRequest(Kind kind)
        : kind_(kind)
    {
    }

    void setInitialLocation(const CAS::Path& folder, HostText name); // the name may be null
    void setTitle(std::int32_t stringId);
    void addFilter(std::int32_t stringId);
    // To the last filter.
    void addType(const char* extension, std::uint32_t code1 = 0, std::uint32_t code2 = 0);
    void addFilterWithType(std::int32_t stringId, const char* extension, std::uint32_t code1 = 0,
        std::uint32_t code2 = 0);

    bool run(); // true when the person confirmed
    std::int32_t resultCount() const { return static_cast<std::int32_t>(results_.size()); }
    CAS::Path getResult(std::int32_t index) const; // no path where there is none

    CAS::Text prompt = CAS::Text::own(nullptr);
    std::uint32_t options = 0; // FileDialogRecord::Flags
    Window hostValue = nullptr; // owns the dialog
    std::int16_t chosenFilter = 0;

private:
    struct Filter {
        CAS::Text name;
        std::vector<FileType> types;
    };

    Kind kind_;
    std::vector<Filter> filters_;
    CAS::Path initialLocation_;
    CAS::Text defaultName_ = CAS::Text::own(nullptr);
    CAS::Text title_ = CAS::Text::own(nullptr);
    std::vector<CAS::Path> results_;
};
