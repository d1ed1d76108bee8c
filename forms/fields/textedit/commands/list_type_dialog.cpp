/*
 * Runs a modal dialog that offers numbering formats for a list, along with a start number and a
 * choice to continue. The table of formats is cut down to those whose first number the active
 * document has a font for, and these become the rows of a sorted list. The controls are filled
 * once from the constructor's values. OK or a double-click reads them back and hands the result to
 * the toolbar, which makes the change in the text.
 */
#include "forms/fields/textedit/commands/list_type_dialog.h"

#include "forms/engine/markup/list_numbers.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/textedit/commands/format_toolbar.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/toolkit_items.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// Ties a title to two separate codes for one format: `format` is what the toolbar is given, while
// `numbers` only serves to render a sample. A new entry needs both, and they do not follow each
// other.
struct ListType {
    UIStringId name;
    ListFormat format;
    std::uint32_t numbers; // as FormatListNumber knows them
};
// The order here does not reach the screen, since initItems sorts the rows once they are all
// added.
constexpr ListType listTypes[] = {
    {IDS_TEXTPANEL_ARABIC_INDIC, ListFormat::arabicIndic, 0},
    {IDS_TEXTPANEL_CAMBODIAN, ListFormat::khmer, 3},
    {IDS_TEXTPANEL_NUMBER, ListFormat::decimal, 4},
    {IDS_TEXTPANEL_DECIMAL_LEADING_ZERO, ListFormat::decimalLeadingZero, 5},
    {IDS_TEXTPANEL_HANGUL, ListFormat::hangul, 9},
    {IDS_TEXTPANEL_HANGUL_CONSONANT, ListFormat::hangulConsonant, 10},
    {IDS_TEXTPANEL_HEBREW, ListFormat::hebrew, 11},
    {IDS_TEXTPANEL_HIRAGANA, ListFormat::hiragana, 12},
    {IDS_TEXTPANEL_HIRAGANA_IROHA, ListFormat::hiraganaIroha, 13},
    {IDS_TEXTPANEL_JAPANESE_FORMAL, ListFormat::japaneseFormal, 14},
    {IDS_TEXTPANEL_JAPANESE_INFORMAL, ListFormat::japaneseInformal, 15},
    {IDS_TEXTPANEL_KATAKANA, ListFormat::katakana, 16},
    {IDS_TEXTPANEL_KATAKANA_IROHA, ListFormat::katakanaIroha, 17},
    {IDS_TEXTPANEL_LAO, ListFormat::lao, 18},
    {IDS_TEXTPANEL_GREEK_LOWER, ListFormat::lowerGreek, 7},
    {IDS_TEXTPANEL_ALPHABET_LOWER, ListFormat::lowerAlpha, 19},
    {IDS_TEXTPANEL_ROMAN_LOWER, ListFormat::lowerRoman, 22},
    {IDS_TEXTPANEL_PERSIAN, ListFormat::persian, 21},
    {IDS_TEXTPANEL_CHINESE_SIMPLE_FORMAL, ListFormat::simpleChineseFormal, 24},
    {IDS_TEXTPANEL_CHINESE_SIMPLE_INFORMAL, ListFormat::simpleChineseInformal, 25},
    {IDS_TEXTPANEL_THAI, ListFormat::thai, 26},
    {IDS_TEXTPANEL_CHINESE_TRADIATIONAL_FOMRAL, ListFormat::traditionalChineseFormal, 27},
    {IDS_TEXTPANEL_CHINESE_TRADIATIONAL_INFORMAL, ListFormat::traditionalChineseInformal, 28},
    {IDS_TEXTPANEL_GREEK_UPPER, ListFormat::upperGreek, 8},
    {IDS_TEXTPANEL_ALPHABET_UPPER, ListFormat::upperAlpha, 20},
    {IDS_TEXTPANEL_ROMAN_UPPER, ListFormat::upperRoman, 23},
};

class CKWTListTypeSelectionDialog : public CPeluKWTDialog {
public:
    CKWTListTypeSelectionDialog(
        TextFormatToolbar& toolbar, ListFormat format, std::int32_t start, bool continues)
        : toolbar_(toolbar)
        , format_(format)
        , start_(start)
        , continues_(continues)
    {
    }

private:
    void initItems() override;
    void notify(Notifier notifier) override;
    bool onOK() override;
    void onDestroy() override { }
    static void onDoubleClick(ItemEvent event);

    TextFormatToolbar& toolbar_;
    // These three only fill the controls when the dialog opens. onOK reads the controls, not
    // these.
    const ListFormat format_;
    const std::int32_t start_;
    const bool continues_;
};

// Whether the document can show such numbers.
bool hasFontFor(const ListType& type)
{
    // Only the first code point of the number 1 is looked up, as a sample for the whole format.
    // Without an active view, or when the sample is empty, the format is left out. The view is
    // tested first because the document is fetched through it.
    const ViewDoc view = PeluView.getActiveViewDoc();
    const xqString first = FormatListNumber(1, type.numbers);
    std::size_t start = 0;
    return view && !first.isEmpty()
        && GetFontServiceForDocument(PeluView.getPDFDocument(view), false)
               .resolveFontForCharacter(xqFontInfo{}, first.nextCodePoint(start), false, {}, {});
}

void CKWTListTypeSelectionDialog::initItems()
{
    StopErrors([&] {
        constexpr std::int32_t largestStart = 32767;
        const DialogItem start = item("xdis"_id);
        // The entry takes whole numbers from 0 to 32767; the limits are set before the value.
        UITCORE.setItemPrecision(start, 0);
        UITCORE.setItemMinIntValue(start, 0);
        UITCORE.setItemMaxIntValue(start, largestStart);
        UITCORE.setItemIntValue(start, start_);
        UITCORE.setItemBooleanValue(item("cmtg"_id), continues_);

        const CUITMultiColumnListView list{item("slyt"_id)};
        // With a scale factor of 1.5 the column is 300 wide; the cast drops any fraction.
        const double width = 200 * PeluViewUserInterface.getScaleFactor();
        const std::int32_t column = UITCORE.addListColumn(list,
            CopyTextObjectToHostString(MakeUIStringText(IDC_LIST_TYPES).handle()).c_str(),
            static_cast<std::int32_t>(width));
        // Stays null if the present format got no row. Nothing is selected here then, and
        // confirming without a choice leaves the list as it was.
        ListEntry current = nullptr;
        for (const ListType& type : listTypes) {
            if (!hasFontFor(type))
                continue;
            const ListEntry row = UITCORE.newEntry(list);
            UITCORE.setListCellText(row, column,
                CopyTextObjectToHostString(MakeUIStringText(type.name).handle()).c_str());
            // The row carries its format as its id, so onOK depends neither on the row's position,
            // which sorting changes, nor on its translated text.
            UITCORE.setEntryId(row, static_cast<std::intptr_t>(type.format));
            if (type.format == format_)
                current = row;
        }
        // `current` is a handle to the entry and not an index, so it still means the same row
        // after sorting.
        UITCORE.sortListColumn(list, column, true);
        if (current)
            UITCORE.selectEntry(current);
        UITCORE.addItemHandler(
            list, ItemEventKind::doubleClick, hostCallback<onDoubleClick>(), this);
    });
}

void CKWTListTypeSelectionDialog::onDoubleClick(ItemEvent event)
{
    // The client data is the `this` that initItems registered. A double-click has to apply the
    // choice and close the dialog itself, reporting the OK item as the one that ended it.
    auto& dialog = *static_cast<CKWTListTypeSelectionDialog*>(UITCORE.getEventClientData(event));
    if (dialog.onOK())
        UITCORE.endModalDialog(dialog.dialog(), okItemId);
}

void CKWTListTypeSelectionDialog::notify(Notifier notifier)
{
    CPeluKWTDialog::notify(notifier);
    const DialogItem start = item("xdis"_id);
    // A start field that has been emptied gets 1 back, although 0 is also allowed when typed.
    if (UITCORE.getNotifierItem(notifier) == start && GetItemText(start).isEmpty())
        UITCORE.setItemIntValue(start, 1);
}

bool CKWTListTypeSelectionDialog::onOK()
{
    // Without a selected row nothing is applied, yet the dialog still closes. The last argument is
    // false so that the chosen format and `continues` replace those of a numbered list that is
    // already there.
    if (const ListEntry row = GetSelectedListEntry(item("slyt"_id)))
        toolbar_.setOrderedListStyle(static_cast<ListFormat>(UITCORE.getEntryId(row)),
            UITCORE.getItemIntValue(item("xdis"_id)), UITCORE.getItemBooleanValue(item("cmtg"_id)),
            true, false);
    return true;
}

}

void RunListTypeSelectionDialog(
    TextFormatToolbar& toolbar, ListFormat format, std::int32_t start, bool continues)
{
    constexpr std::uint32_t dialogId = 7350;
    // The temporary lives until runModal returns, which keeps the pointer held by the double-click
    // handler valid while the dialog is open.
    CKWTListTypeSelectionDialog{toolbar, format, start, continues}.runModal(dialogId);
}
