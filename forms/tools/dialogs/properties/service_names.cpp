/*
 * Takes apart and puts together field names that carry the tokens of the e-signature service. The
 * tables roles and kinds pair each token with its label, and the lookups go through them in order,
 * from a name to its token or label, or from a label back to the token. findServiceName marks
 * where the visible part of a name ends, and both stripping a name and searching it for tokens
 * depend on that place.
 */
#include "forms/tools/dialogs/properties/service_names.h"

#include "forms/host/resources/ui_strings.h"
#include "pellumo/api/core.h"

#include <algorithm>
#include <span>

namespace {

struct Token {
    UIStringId token;
    UIStringId label;
    // Set in kinds alone, the table that GetSivornTypeToken walks; in roles it stays null and must
    // not be turned into an atom.
    const char* fieldType = nullptr;
};

// A token comes before those that it contains.
constexpr Token roles[] = {
    {IDS_SIVORN_SENDER, IDS_SIVORN_LABEL_SENDER},
    {IDS_SIVORN_SIGNER1, IDS_SIVORN_LABEL_SIGNER1},
    {IDS_SIVORN_SIGNER2, IDS_SIVORN_LABEL_SIGNER2},
    {IDS_SIVORN_SIGNER3, IDS_SIVORN_LABEL_SIGNER3},
    {IDS_SIVORN_SIGNER4, IDS_SIVORN_LABEL_SIGNER4},
    {IDS_SIVORN_SIGNER5, IDS_SIVORN_LABEL_SIGNER5},
    {IDS_SIVORN_SIGNER6, IDS_SIVORN_LABEL_SIGNER6},
    {IDS_SIVORN_SIGNER, IDS_SIVORN_LABEL_SIGNER},
    {IDS_SIVORN_PREFILL, IDS_SIVORN_LABEL_PREFILL},
};
constexpr Token kinds[] = {
    {IDS_SIVORN_SIGBLOCK, IDS_WIDGET_ZQSIGBLOCK, "ZqSigBlock"},
    {IDS_SIVORN_SIG, IDS_WIDGET_ZQSIG, "ZqSig"},
    {IDS_SIVORN_INITIALS, IDS_WIDGET_ZQINITIAL, "ZqInitial"},
    {IDS_SIVORN_TITLE, IDS_WIDGET_ZQTITLE, "ZqTitle"},
    {IDS_SIVORN_COMPANY, IDS_WIDGET_ZQCOMPANY, "ZqCompany"},
    {IDS_SIVORN_NAME, IDS_WIDGET_ZQNAME, "ZqName"},
    {IDS_SIVORN_EMAIL, IDS_WIDGET_ZQEMAIL, "ZqEmail"},
    {IDS_SIVORN_DATE, IDS_WIDGET_ZQDATE, "ZqDate"},
};

std::size_t findServiceName(const CAS::Text& name)
{
    return name.units().find(MakeUIStringText(IDS_SIVORN).units());
}

// What people see of the name may look like a token, as in "due_date".
const Token* findInName(std::span<const Token> table, const CAS::Text& name)
{
    // For a name without the service's name, start is npos. A search from there finds nothing, so
    // the result is null even if the name holds the text of a token. Otherwise the first match in
    // the order of the table wins, wherever in the name it stands.
    const std::size_t start = findServiceName(name);
    const auto found = std::ranges::find_if(table, [&](const Token& each) {
        return name.units().find(MakeUIStringText(each.token).units(), start)
            != std::u16string_view::npos;
    });
    return found == table.end() ? nullptr : &*found;
}

CAS::Text tokenOfLabel(std::span<const Token> table, const CAS::Text& label)
{
    for (const Token& each : table)
        if (MakeUIStringText(each.label).compare(label) == 0)
            return MakeUIStringText(each.token);
    return {};
}

}

bool HasSivornServiceName(const CAS::Text& name)
{
    return findServiceName(name) != std::u16string_view::npos;
}

CAS::Text StripSivornServiceName(const CAS::Text& name)
{
    // If the service's name is absent, end is npos and substr keeps the whole name.
    const std::size_t end = findServiceName(name);
    CAS::Text shown;
    shown.setFromUnicode(name.units().substr(0, end));
    return shown;
}

// One token is enough for the service's name to be put in. shownName is used as it is, so a full
// name has to go through StripSivornServiceName first, or it would hold the service's name twice.
CAS::Text MakeSivornName(
    const CAS::Text& shownName, const CAS::Text& roleToken, const CAS::Text& kindToken)
{
    const CAS::Text tokens = CAS::Text::concat(roleToken, kindToken);
    if (tokens.isEmpty())
        return shownName;
    return CAS::Text::concat(CAS::Text::concat(shownName, MakeUIStringText(IDS_SIVORN)), tokens);
}

CAS::Text GetSivornRoleLabel(const CAS::Text& name)
{
    const Token* role = findInName(roles, name);
    return MakeUIStringText(role ? role->label : IDS_SIVORN_LABEL_ANYONE);
}

CAS::Text FindSivornRoleToken(const CAS::Text& name)
{
    const Token* role = findInName(roles, name);
    return role ? MakeUIStringText(role->token) : CAS::Text{};
}

CAS::Text GetSivornRoleToken(const CAS::Text& label)
{
    // The label for anyone has no row in roles, which is how it comes to give an empty token.
    return tokenOfLabel(roles, label);
}

CAS::Text GetSivornWidgetLabel(const CAS::Text& name)
{
    const Token* kind = findInName(kinds, name);
    return MakeUIStringText(kind ? kind->label : IDS_WIDGET_ZQTEXT);
}

CAS::Text FindSivornWidgetLabel(const CAS::Text& name)
{
    const Token* kind = findInName(kinds, name);
    return kind ? MakeUIStringText(kind->label) : CAS::Text{};
}

CAS::Text GetSivornWidgetToken(const CAS::Text& label)
{
    return tokenOfLabel(kinds, label);
}

CAS::Text GetSivornTypeToken(Atom fieldType)
{
    for (const Token& kind : kinds)
        if (Core.atomFromString(kind.fieldType) == fieldType)
            return MakeUIStringText(kind.token);
    return {};
}
