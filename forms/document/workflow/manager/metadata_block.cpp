#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/respondents.h"
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/host/values/host_time.h"
#include "forms/util/files/host_process.h"
#include "forms/util/values/cab_entries.h"
#include "forms/util/web/header_cab.h"
#include "pellumo/api/eshft.h"

#include <charconv>

namespace {

constexpr std::string_view blockMarker = "@@forms_metadata";

// What would end the line or the comment, and what would then be taken for an escape.
std::string escapeValue(const std::string& value)
{
    std::string escaped;
    for (std::size_t i = 0; i < value.size(); ++i) {
        const char c = value[i];
        const bool isEscaped = c == '\n' || c == '\r' || (c == '&' && value.substr(i + 1, 1) == "#")
            || (c == '-' && (i + 1 == value.size() || (i > 0 && value[i - 1] == '-')));
        if (isEscaped)
            escaped += "&#" + std::to_string(static_cast<int>(c)) + ";";
        else
            escaped += c;
    }
    return escaped;
}

std::string unescapeValue(std::string value)
{
    for (std::size_t start = 0; (start = value.find("&#", start)) != value.npos; ++start) {
        const std::size_t end = value.find(';', start);
        unsigned char code = 0;
        const char* digits = value.data() + start + 2;
        if (end != value.npos
            && std::from_chars(digits, value.data() + end, code).ptr == value.data() + end)
            value.replace(start, end + 1 - start, 1, static_cast<char>(code));
    }
    return value;
}

}

CAS::Text BuildFormsMetadataBlock(PDDoc document, const CAS::Text& respondentName,
    const CAS::Text& respondent, const CAS::Text& identityId, const CAS::Text& submissionId,
    const CAS::Text& documentId)
{
    std::string block = std::string{blockMarker} + "\n";
    const auto add = [&](const char* name, const std::string& value) {
        if (!value.empty())
            block += std::string{name} + ": " + escapeValue(value) + "\n";
    };
    CAS::Time now;
    now.setToNow();
    add("submissionVersion", GetHostVersionText());
    add("respondent", respondent.utf8());
    add("respondentName", respondentName.utf8());
    add("submissionTime", now.toString(1));
    add("submissionDate", now.toString()); // with its zone
    add("identityId", identityId.utf8());
    add("submissionId", submissionId.utf8());
    add("documentId", documentId.utf8());
    if (!ESHFT || !ESHFT.isEngineEnabled())
        add("withoutScripts", "true");
    if (const DocFormState* state = GetOpenDocuments().getDocStateForDocument(document)) {
        add("workflowId", state->getWorkflowText("workflowId").utf8());
        HeaderCab others{"\n"};
        others.parse(ListForeignWorkflowProperties(*state).utf8());
        for (const std::string& name : CollectCabKeys(others.entries().handle()))
            add(name.c_str(), others.entries().getText(name).utf8());
    }
    return CAS::Text::fromUTF8(block);
}

CAS::Cab ParseFormsMetadataBlock(const std::string& comment)
{
    if (!comment.starts_with(blockMarker))
        return {};
    HeaderCab lines{"\r\n"};
    lines.parse(comment.substr(blockMarker.size()));
    CAS::Cab values = CAS::Cab::create();
    for (const std::string& name : CollectCabKeys(lines.entries().handle())) {
        CAS::Text value = CAS::Text::fromUTF8(unescapeValue(lines.entries().getText(name).utf8()));
        values.putText(name, value);
    }
    return values;
}
