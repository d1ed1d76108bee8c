/*
 * Makes an engine's script objects on demand and decides which script each character is shaped
 * with. ItemizeScripts first settles the characters that speak for themselves, then lets a Ballot
 * decide each neutral one from its language, its own script and its two neighbours. The ballot
 * asks the server's cached scripts whether they accept the character, so itemizing can itself
 * create scripts. A client may replace a script when it is first made, and a font may later change
 * which model of an Indic script is current.
 */
#include "forms/engine/shaping/scripts/script_server.h"

#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/scripts/cursive_scripts.h"
#include "forms/engine/shaping/scripts/indic/indic_scripts.h"
#include "forms/engine/shaping/scripts/khmer_script.h"
#include "forms/engine/shaping/scripts/simple_scripts.h"
#include "forms/engine/shaping/scripts/thai_lao_scripts.h"
#include "forms/engine/shaping/unicode/languages.h"

namespace shaping {

namespace {

std::unique_ptr<WRScript> makeScript(FenlixImpl& engine, ScriptCode code)
{
    using enum ScriptCode;
    switch (code) {
    case unknown:
        return std::make_unique<WRUnknownScript>(engine);
    case roman:
        return std::make_unique<WRRomanScript>(engine);
    case arabic:
        return std::make_unique<WRArabicScript>(engine);
    case hebrew:
        return std::make_unique<WRHebrewScript>(engine);
    case greek:
        return std::make_unique<WRGreekScript>(engine);
    case cyrillic:
        return std::make_unique<WRCyrillicScript>(engine);
    case khmer:
        return std::make_unique<WRKhmerScript>(engine);
    case thai:
        return std::make_unique<WRThaiScript>(engine);
    case lao:
        return std::make_unique<WRLaotianScript>(engine);
    case armenian:
        return std::make_unique<WRArmenianScript>(engine);
    case mongolian:
        return std::make_unique<WRMongolianScript>(engine);
    case syriac:
        return std::make_unique<WRSyriacScript>(engine);
    case thaana:
        return std::make_unique<WRThaanaScript>(engine);
    default:
        if ((code >= devanagari && code <= burmese) || code == tibetan)
            return makeIndicScript(engine, code, IndicModel::first);
        return std::make_unique<WRScript>(engine);
    }
}

// The client clears `isUnanswered` to have another script's class used.
struct ScriptOverride {
    // The client is handed this struct as raw bytes with its size, so the field order and widths
    // are a fixed layout: the flag is at offset 4 and the replacement at 6.
    ScriptCode requested;
    std::uint16_t reserved = 0;
    std::uint8_t isUnanswered = 1;
    std::uint8_t padding = 0;
    ScriptCode replacement = ScriptCode::unknown;
};
static_assert(sizeof(ScriptOverride) == 8 && offsetof(ScriptOverride, replacement) == 6);

// What a character says about the script of a neutral one beside it.
struct Voter {
    // The order matters: the values index the weight tables in Ballot::hear, and ItemizeScripts
    // takes everything below `voted` as settled by the character itself.
    enum State { ofItsLanguage, ofAnotherScript, voted, undecided };

    State state;
    ScriptCode languageScript;
    ScriptCode charScript;
    std::uint8_t level;
};

class Ballot {
public:
    explicit Ballot(const Voter& neutral)
        : neutral_(neutral)
    {
        // The language's script starts far ahead, so a single foreign neighbour can't outvote it.
        // Take a neutral character of unknown script in Arabic text, beside Roman letters on its
        // level. One letter gives Roman 2 * 15 = 30 against 36 + 2 * 4 = 44 for Arabic; a letter
        // on both sides gives 60 against 52, and Roman wins.
        add(neutral.languageScript, 36);
        if (neutral.charScript != neutral.languageScript)
            add(neutral.charScript, 2);
    }

    void hear(const Voter& neighbour)
    {
        constexpr int forLanguage[] = {16, 4, 2, 1};
        constexpr int forCharacter[] = {16, 15, 2, 1};
        const int weight = neighbour.level == neutral_.level ? 2 : 1;
        add(neighbour.languageScript, weight * forLanguage[neighbour.state]);
        add(neighbour.charScript, weight * forCharacter[neighbour.state]);
    }

    // A tie goes to the earlier candidate: the language's script, then the character's own.
    ScriptCode winner(WRScriptServer& server, char32_t code) const
    {
        Candidate best{neutral_.charScript, 0};
        // Unknown can't win as a candidate, but it remains the result when the character's own
        // script is unknown and no other candidate accepts it. The character's own script needs no
        // such consent.
        for (const Candidate& candidate : std::span(candidates_).first(count_)) {
            if (candidate.score > best.score && candidate.script != ScriptCode::unknown
                && (candidate.script == neutral_.charScript
                    || server.getScript(candidate.script).acceptsChar(code)))
                best = candidate;
        }
        return best.script;
    }

private:
    struct Candidate {
        ScriptCode script;
        int score;
    };

    void add(ScriptCode script, int score)
    {
        std::size_t place = 0;
        while (place < count_ && candidates_[place].script != script)
            ++place;
        if (place == count_)
            candidates_[count_++] = {script, 0};
        candidates_[place].score += score;
    }

    Voter neutral_;
    // Six places suffice for two scripts of the neutral character and two from each of two
    // neighbours. `add` has no bounds check, so a third call of `hear` could overrun the array.
    std::array<Candidate, 6> candidates_{};
    std::size_t count_ = 0;
};

}

WRScript& WRScriptServer::makeFirstScript(ScriptCode code)
{
    ScriptOverride override{code};
    if (IWRClient* client = engine_.getFontContext()->getClient())
        client->query("ALL "_tag, "enas"_tag, &override, sizeof override);
    // The object is filed under the code that was asked for, even if the client chose another, so
    // later requests find it and the client isn't asked again.
    WRScriptList& list = listOf(code);
    list.variants.push_back(
        makeScript(engine_, override.isUnanswered ? code : override.replacement));
    list.current = list.variants.back().get();
    return *list.current;
}

WRScript& WRScriptServer::getScriptForChar(char32_t code)
{
    return getScript(GetCharScript(code));
}

WRScript& WRScriptServer::processScriptCode(LanguageCode language)
{
    return getScript(ScriptOfLanguage(language));
}

WRScript& WRScriptServer::selectIndicScriptVersion(WRScript& script, FenlixFont& font)
{
    const ScriptCode code = script.getScriptCode();
    const Tag newTag = code == ScriptCode::oriya ? "ory2"_tag
        : code == ScriptCode::malayalam          ? "mlm2"_tag
        : code == ScriptCode::devanagari         ? "dev2"_tag
                                                 : 0;
    // Scripts without a second model keep the object they came with.
    if (!newTag)
        return script;
    const bool isNew = engine_.getFontAccess().hasFeature(
        font.getFontID(), anyFeature, newTag, anyScriptOrLanguage);
    WRScriptList& list = listOf(code);
    // Both models stay in `variants` once made, so going back and forth between fonts reuses them
    // and references to the other one remain valid. Only `current` changes, and with it what
    // getScript gives from then on.
    const auto known = std::ranges::find(
        list.variants, isNew ? newTag : tagOfScript(code), &WRScript::getOpenTypeTag);
    if (known != list.variants.end()) {
        list.current = known->get();
    } else {
        list.variants.push_back(
            makeIndicScript(engine_, code, isNew ? IndicModel::second : IndicModel::first));
        list.current = list.variants.back().get();
    }
    return *list.current;
}

void WRScriptServer::ItemizeScripts(std::vector<ScriptCode>& resolved)
{
    const CharBuffer& chars = engine_.chars;
    const int count = chars.getCount();
    resolved.resize(count);
    std::vector<Voter> voters(count);
    ScriptCode languageScript = ScriptCode::roman;
    for (int i = 0; i < count; ++i) {
        const FenlixChar& character = chars.at(i);
        // The language belongs to the style, so it is looked up again only where the style
        // changes.
        if (i == 0 || character.style != chars.at(i - 1).style)
            languageScript = ScriptOfLanguage(engine_.client().getLanguageCode(character.style));
        const WRScript& script = getScriptForChar(character.code);
        Voter& voter = voters[i]
            = {Voter::undecided, languageScript, script.getScriptCode(), character.level};
        if (!script.isNeutralChar(character.code)) {
            voter.state = voter.charScript == languageScript ? Voter::ofItsLanguage
                                                             : Voter::ofAnotherScript;
        } else if (i > 0 && voters[i - 1].state < Voter::voted
            && (IsNonSpacingMark(character.code) || character.code == zeroWidthJoiner
                || character.code == zeroWidthNonJoiner)) {
            // Marks and joiners take the script of the settled character before them. Being
            // settled in turn, they pass it on, so a whole row of marks follows its base. Behind
            // an undecided character they go to the vote.
            voter.state = Voter::ofItsLanguage;
            voter.charScript = voters[i - 1].charScript;
        }
        resolved[i] = voter.charScript;
    }

    // One round is enough: the neighbour before is always decided by then.
    for (int i = 0; i < count; ++i) {
        if (voters[i].state != Voter::undecided)
            continue;
        Ballot ballot(voters[i]);
        if (i > 0)
            ballot.hear(voters[i - 1]);
        if (i + 1 < count)
            ballot.hear(voters[i + 1]);
        // Only `resolved` gets the winner. The voter keeps its original script, and as `voted` it
        // carries little weight with the next neutral character.
        resolved[i] = ballot.winner(*this, chars.at(i).code);
        voters[i].state = Voter::voted;
    }
}

}
