#pragma once

#include "pellumo/api/numeric_text.h"
#include "pellumo/api/placeholder_item.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

// Whether the text with which a field begins only asks people to fill it in, or to complete it, as
// "Your name", "dd/mm/yyyy", "Vienna, __.__.2027" and "0.00" do. Many fields begin with their own
// name.
inline bool isEntryRequest(std::string_view text, std::string_view fieldName = {})
{
    constexpr std::string_view starts[]
        = {"enter", "type", "insert", "click", "please enter", "please type", "please insert",
            "geben sie", "bitte geben", "e g", "z b", "zb", "max muster", "john doe", "jane doe"},
        possessives[] = {"your", "ihr", "ihre", "ihren", "dein", "deine", "votre", "vos", "su",
            "sus", "tu", "il tuo", "la tua", "uw", "seu", "sua"},
        requests[] = {"click here", "fill in", "filled in", "fill out", "type here", "enter here",
            "enter your", "ausfüllen", "ausfuellen", "eingeben", "eintragen", "einfügen",
            "einfuegen", "angeben", "hier klicken", "veuillez", "saisir", "saisissez", "remplir",
            "remplissez", "indiquez", "introduzca", "escriba", "rellene", "rellenar", "inserire",
            "inserisci", "compilare", "invullen", "preencher", "insira", "digite", "mustermann"},
        labels[] = {"name", "names", "first", "last", "full", "surname", "vorname", "nachname",
            "familienname", "zuname", "and", "und", "or", "oder", "nom", "prénom", "nombre",
            "apellido", "apellidos", "nome", "cognome", "naam", "date", "datum", "fecha", "data",
            "place", "ort", "lieu", "address", "adresse", "anschrift", "street", "straße",
            "strasse", "nr", "no", "city", "stadt", "zip", "code", "plz", "postcode", "country",
            "land", "phone", "telefon", "tel", "telephone", "mobile", "fax", "e", "mail", "email",
            "signature", "unterschrift", "text", "textfeld", "textfield", "field", "feld", "value",
            "wert", "amount", "betrag", "comment", "comments", "bemerkung", "bemerkungen",
            "anmerkungen", "notes", "herr", "frau", "mr", "mrs", "ms", "iban", "bic", "number",
            "nummer"},
        links[] = {"of", "des", "der", "du", "de", "del", "della", "van"}, // "Name of the tenant"
        statements[] = {"is", "are", "may", "must", "shall", "applies", "apply", "ist", "sind",
            "darf", "dürfen", "muss", "gilt", "gelten", "beträgt", "betragen", "est", "sont", "es",
            "son", "è", "sono"}, // "Your dog may stay"
        lettersOfDigits = "adghjmstxy"; // in dates, times and numbers
    constexpr std::size_t longestRequest = 80, longestOfYours = 30;
    const std::string words = foldWords(text);
    const auto startsWith
        = [&](std::string_view start) { return words.starts_with(' ' + std::string{start} + ' '); };
    const auto isFor = [&](const auto& test) {
        std::istringstream stream{words};
        return std::all_of(std::istream_iterator<std::string>{stream}, {}, test);
    };
    const auto letters
        = std::ranges::count_if(words, [](char each) { return each < 0 || isASCIILetter(each); });
    constexpr std::ptrdiff_t currency = 3;
    if (words == " "
        || (!saysAmount(text) && letters <= currency && letters + 2 < std::ssize(words))
        || text.ends_with(' ') || text.ends_with(':') || text.find("__") != text.npos
        || text.find("...") != text.npos || text.find("…") != text.npos)
        return true;
    constexpr std::string_view open = "[<{(", close = "]>})";
    const std::size_t bracket = open.find(text.front());
    const auto isLabelOf = [&] {
        constexpr std::size_t mostWords = 4;
        std::istringstream stream{words};
        const std::vector<std::string> each{std::istream_iterator<std::string>{stream}, {}};
        return each.size() > 2 && each.size() <= mostWords && !saysAmount(text)
            && std::ranges::find(labels, each[0]) != std::end(labels)
            && std::ranges::find(links, each[1]) != std::end(links);
    };
    return (bracket != open.npos && text.back() == close[bracket]) || isLabelOf()
        || (!fieldName.empty() && words == foldWords(fieldName))
        || isFor([&](const std::string& word) {
               return word.size() > 1 && lettersOfDigits.find(word.front()) != lettersOfDigits.npos
                   && word.find_first_not_of(word.front()) == word.npos;
           })
        || ((words != " no " || text.back() == '.') // which is an answer without its point
            && isFor([&](const std::string& word) {
                   return std::ranges::find(labels, word) != std::end(labels);
               }))
        || (text.size() <= longestOfYours && !saysAmount(text)
            && std::ranges::any_of(possessives, startsWith) && isFor([&](const std::string& word) {
                   return std::ranges::find(statements, word) == std::end(statements);
               }))
        || (text.size() <= longestRequest
            && (std::ranges::any_of(starts, startsWith)
                || std::ranges::any_of(requests, [&](std::string_view request) {
                       return words.find(' ' + std::string{request} + ' ') != words.npos;
                   })));
}

// Nobody approves "Your name" when he signs. An amount of 0 may be one that he does approve.
inline bool isRequestInWords(std::string_view text, std::string_view fieldName = {})
{
    return std::ranges::none_of(text, [](char each) { return isASCIIDigit(each); })
        && isEntryRequest(text, fieldName);
}

// Whether it says something in words, or an amount or a date. A certified form that begins so is a
// contract that its author has prepared, and what is chosen there belongs to it. Others begin with
// what most people choose, and with a count of 1.
inline bool isPreparedText(std::string_view text, std::string_view fieldName = {})
{
    constexpr std::size_t longestUnit = 3;
    constexpr std::ptrdiff_t digitsOfAmount = 3;
    std::istringstream words{foldWords(text)};
    return !isEntryRequest(text, fieldName)
        && (std::ranges::count_if(text, [](char each) { return isASCIIDigit(each); })
                >= digitsOfAmount
            || std::any_of(
                std::istream_iterator<std::string>{words}, {}, [](const std::string& word) {
                    return word.size() > longestUnit && !isASCIIDigit(word.front());
                }));
}
