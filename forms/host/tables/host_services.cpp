#include "forms/host/tables/host_services.h"

#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "system/folders.h"

bool IsHotfixEnabled(const char* key)
{
    return PeluView.getIntPref("Hotfix", key, 0) != 0;
}

void SetDocInfoValue(PDDoc document, const char* key, std::string_view value)
{
    PDModel.setDocInfo(document, key, value.data(), static_cast<std::int32_t>(value.size()));
}

void SetDocInfoText(PDDoc document, const char* key, const CAS::Text& text)
{
    SetDocInfoValue(document, key, text.getBytes(CAS::TextFormat::pdf));
}

std::string GetTemporaryItemsFolder()
{
    const auto folder = os::cachesFolder() / "TemporaryItems";
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    return std::filesystem::is_directory(folder, error) ? folder.string() : std::string{};
}
