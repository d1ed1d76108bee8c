/*
 * Checks the shipped English strings against the key list from which the enum is built. Both tests
 * first read the file into a multimap of keys and texts. One then goes through the keys and wants
 * a single, usable text for each; the other takes the placeholders out of chosen texts and
 * compares them with a table.
 */
#include "forms/host/resources/ui_string_ids.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <map>
#include <string>
#include <vector>

// The texts themselves, as the plug-in ships them in each language.

namespace {

std::multimap<std::string, std::string> readStrings()
{
    // A multimap keeps a repeated key twice, so that count can report it; a plain map would hide
    // the second text.
    std::multimap<std::string, std::string> strings;
    // The path is relative, so the tests depend on the working directory. If the file can't be
    // opened, the loop doesn't run and the first key looked up fails.
    std::ifstream file{"resources/en/strings.txt"};
    for (std::string line; std::getline(file, line);) {
        // The first tab divides the line; later ones belong to the text. A line without a tab,
        // even an empty one, is reported and then stored whole as a key with an empty text.
        const std::size_t tab = line.find('\t');
        EXPECT_NE(tab, line.npos) << line;
        strings.emplace(line.substr(0, tab), tab == line.npos ? "" : line.substr(tab + 1));
    }
    return strings;
}

// "%1 %sNAME% %s" for "Reason %1 in %sNAME%: %s".
std::string placeholdersOf(const std::string& text)
{
    std::string found;
    for (std::size_t at = text.find('%'); at != text.npos; at = text.find('%', at)) {
        // Finds the end of the letters and underscores behind the percent sign. In the example
        // above, the sign at 7 is followed by a digit, which gives "%1"; the one at 13 runs to the
        // next sign at 19, which gives the seven characters "%sNAME%".
        const std::size_t end = text.find_first_not_of(
            "ABCDEFGHIJKLMNOPQRSTUVWXYZ_abcdefghijklmnopqrstuvwxyz", at + 1);
        // A name needs at least two characters between its signs. Otherwise "%s%s" would be read
        // as the name "%s%" and a stray "s", not as two placeholders.
        const bool named = end != text.npos && end > at + 2 && text[end] == '%';
        const std::size_t length = named ? end + 1 - at : 2;
        // Any percent sign counts, even one meant as plain text: "50% of" yields a sign and a
        // blank. At the end of the text substr just takes the one character left.
        found += (found.empty() ? "" : " ") + text.substr(at, length);
        // Going past the whole placeholder keeps the closing sign of a name from starting another.
        // A position beyond the end is allowed, as find then returns npos.
        at += length;
    }
    return found;
}

bool hasOnlyKnownEscapes(const std::string& text)
{
    // The step of two skips the escaped character. In two backslashes and an "n", the second
    // backslash belongs to the first, and the "n" is plain text.
    for (std::size_t at = text.find('\\'); at != text.npos; at = text.find('\\', at + 2))
        if (at + 1 == text.size() || !std::strchr("nt\\", text[at + 1]))
            return false;
    return true;
}

}

TEST(UIStrings, EveryKeyHasOneText)
{
    const auto strings = readStrings();
    // KEY is defined anew here, so the list turns into string literals and a key added there is
    // checked without a change to this test.
    for (const std::string key : {
#define KEY(index, key) #key,
#include "forms/host/resources/ui_string_keys.inc"
#undef KEY
         }) {
        // This has to stop the test, because the next line uses what find returns without looking
        // whether it is the end.
        ASSERT_EQ(strings.count(key), 1u) << key;
        const std::string& text = strings.find(key)->second;
        // Fails for an empty text as well as for one of blanks only.
        EXPECT_NE(text.find_first_not_of(' '), text.npos) << key;
        EXPECT_TRUE(hasOnlyKnownEscapes(text)) << key << ": " << text;
    }
}

TEST(UIStrings, HavePlaceholdersForWhatCodeFillsIn)
{
    // Maps the placeholders, in the order in which they stand in the text, to the keys that need
    // just these. The order counts for numbered ones too: "%2 %1" would not match "%1 %2", nor
    // would a repeated "%1" match a single one. A key that isn't listed is not checked, so a new
    // text with placeholders needs an entry here.
    const std::map<std::string, std::vector<std::string>> expected{
        // Formats of printf: their order counts.
        {"%d %d", {"OUTOF"}},
        {"%d", {"BARCODE_YXRATIO_FORMAT", "BARCODE_ECC_FORMAT"}},
        {"%s",
            {"ERROR_LOCAL_F_KEY", "ERROR_LOCAL_F_KEY_XDP", "ERROR_FDF_FORM_NF",
                "ERROR_FDF_FORM_NF_BROWSE", "ERROR_FDF_NF", "ERROR_TEXTDEFAULTFORMAT",
                "ERROR_LISTFORMATADD", "ERROR_INVALID_FIELD", "ERROR_WRONGFORMAT_TEXT",
                "BARCODE_EDIT_FORM_RESERVED_DUPLICATE", "FONTNAME_BOLDITALIC", "FONTNAME_BOLD",
                "FONTNAME_ITALIC", "FONTNAME_NORMAL", "WEBLINK_MISSING", "DIGITS",
                "TOOLBAR_SUBMIT_SUBJECT", "TOOLBAR_SUBMIT_SUBJECT_WF",
                "FWF_FORM_FILLIN_TIP_HAS_SUBMIT", "FWF_SUBMIT_BUTTON_TIP",
                "FWF_INTERNET_EMAIL_HELP2", "ADDTODATASET_FILE_NOT_EXIST",
                "ADDTODATASET_PATH_NOT_EXIST", "CREATE_FORM_FILE_NOT_FOUND", "VUV_SCRIPT_EXCEPTION",
                "VUV_UNTRUSTED_CONNECTION_EXCEPTION"}},
        {"%0",
            {"XFA_CALCULATE_OVERRIDE_MESSAGE", "VUV_VALIDATE_WARNING_MESSAGE",
                "VUV_VALIDATE_WARNING_MESSAGE_NULLTEST"}},
        {"%1",
            {"ERROR_SUBMIT_OPEN_FILE", "ERROR_FAIL_EMAIL", "ERROR_DETAILED_ERR",
                "ERROR_FIELD_MISMATCH", "ERROR_CANNOT_ADD_DATASET", "ERROR_NOT_DATASET",
                "ERROR_OPEN_RESOURCE", "ERROR_FAIL_LOAD_METADATA",
                "ERROR_UNSUPPORTED_DATA_FORMAT_IN_DATASET", "ERROR_FAIL_IMPORT_DATA",
                "ERROR_DATASET_NOT_FOUND", "ERROR_FAILED_OPEN_FORM",
                "ERROR_FAILED_SEND_REMIND_EMAIL", "ERROR_DATA_ALREADY_IN_DATASET",
                "ERROR_DATASET_NOT_ARCHIVE_FILE", "ERROR_NOT_ALL_VALUES_MATCH_CHOICES",
                "ERROR_NOT_ALL_VALUES_MATCH_CHOICES_LISTBOX", "ERROR_NOT_MULTI_CHOICE_FIELD",
                "ERROR_VALUE_NOT_MATCH_CHOICES", "ERROR_VALUE_NOT_NUMBER",
                "ERROR_DIST_FILE_NOT_FOUND", "ERROR_FAIL_DELETE_WORKFLOW", "ERROR_WORKFLOW_ENDED",
                "ERROR_FILE_NOT_IN_WORKFLOW", "ERROR_COULD_NOT_OPEN_DATA_ITEM",
                "DIST_FORM_FAIL_CREATE_DATA_SET", "ADDTODATASET_FAILED_ADD_FILE",
                "ADDTODATASET_ALLOW_MISMATCHED_FORM", "COMPILEDATA_FAIL_OPEN_DATA",
                "COMPILEDATA_INVALID_DATA", "COMPILEDATA_PROCESSING_FILE",
                "SHAREDWF_IMPORTING_DATA", "SHAREDWF_DEFAULT_REMIND_SUBJ",
                "SHAREDWF_DEFAULT_REMIND_BODY", "SHAREDWF_ARCHIVING", "SHAREDWF_ACRHIVE_DONE",
                "SHAREDWF_UPDATE_NEW_DATA", "SHAREDWF_EXPORT_DATA_DONE",
                "SHAREDWF_CONNECT_GUEST_WF_FAIL", "SOURCE_ACCESS_WARNING"}},
        {"%1 %2",
            {"UNDO_VALUE_CHANGE", "UNDO_PROPERTY_CHANGE", "UNDO_FIELD_CREATION",
                "UNDO_FIELD_DELETION", "UNDO_FIELD_RESIZE", "UNDO_FIELD_MOVE",
                "BARCODE_EDIT_FORM_USER_DUPLICATE", "ADDTODATASET_FAIL_OPEN_DATA_SET"}},
        {"%formname%",
            {"SHAREDWF_ASK_DEL_WORKFLOW_DISTRIBUTED", "SHAREDWF_ASK_DEL_WORKFLOW_DISTRIBUTED_EMAIL",
                "SHAREDWF_ASK_DEL_WORKFLOW_RECEIVED"}},
        {"%sERROR%", {"SUBMIT_ERROR"}},
        {"%sCONT_TYPE%", {"CANNOT_HANDLE_CONTENT_TYPE"}},
        {"%sTOOLTIP% %sCOMMENT%", {"TOOLTIP_SIG_TEMPLATE_COMMENT"}},
        {"%sPACKAGE%", {"SELFHEAL_FORM_FILL", "SELFHEAL_FORM_ACTION"}},
        {"%sOPERATION% %sCONNECTION%", {"WSAUTH_CONTEXT"}},
        // Messages of the engine take their parameters in a fixed order.
        {"%s %s",
            {"VUV_12580", "VUV_12588", "VUV_12605", "VUV_16749", "VUV_16753", "VUV_20500",
                "VUV_29187", "VUV_29189", "VUV_29191", "VUV_29219", "VUV_29270", "VUV_29443",
                "VUV_29505", "VUV_29515", "VUV_30408", "VUV_30412"}},
        {"%s %s %s",
            {"VUV_12663", "VUV_29226", "VUV_29292", "VUV_29304", "VUV_29433", "VUV_29498",
                "VUV_29514", "VUV_30720", "VUV_30736"}},
        {"%s %s %s %s", {"VUV_12410", "VUV_29217", "VUV_29285", "VUV_29355", "VUV_30308"}},
    };
    const auto strings = readStrings();
    for (const auto& [placeholders, keys] : expected)
        for (const std::string& key : keys) {
            // The table leaves out the prefix "IDS_", which is put in front here. Of a repeated
            // key only one text is compared; the other test reports the repetition.
            const auto string = strings.find("IDS_" + key);
            ASSERT_NE(string, strings.end()) << key;
            EXPECT_EQ(placeholdersOf(string->second), placeholders)
                << key << ": " << string->second;
        }
}
