/*
 * Moves barcode parameters between a cabinet and the items of a dialog. The base helper handles
 * the width, and the PDF417 and QR Code helpers add their own items around it. Preparing the items
 * ends in loadValues, which shows out-of-range or missing values as valid ones; saveValues writes
 * the shown values back, so a set is corrected by being confirmed. The custom dialogs keep one
 * cabinet and leave its items to one helper.
 */
#include "forms/fields/kinds/barcode/paramsets/params_editors.h"

#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_context.h"

#include <algorithm>

using EditParamsHelper = CSymbologyDispatcher::EditParamsHelper;

namespace {

// Widths count in 1/300 inch, the unit FormatSymbolDimension expects. The ratio is height divided
// by width.
constexpr std::int32_t narrowest = 2, widest = 12;
constexpr std::int32_t largestRatio = 4, highestPDF417Level = 8;
constexpr ItemId ratioItem = "pcly"_id, pdf417LevelItem = "pecc"_id, qrLevelItem = "qecc"_id;

// A missing or zero width gives the default 3; others are clamped, so 1 becomes 2 and 20 becomes
// 12.
std::int32_t boundedWidth(const CAS::Cab& set)
{
    const std::int32_t width = set.getInt("XSymWidth", 0);
    return width ? std::clamp(width, narrowest, widest) : 3;
}

// The entry ids carry the values themselves, so the result doesn't depend on the text or place of
// the entry.
std::int32_t selectedId(DialogItem item)
{
    return static_cast<std::int32_t>(UITCORE.getEntryId(GetSelectedListEntry(item)));
}

void limitToWholeNumbers(DialogItem item, std::int32_t minimum, std::int32_t maximum)
{
    UITCORE.setItemPrecision(item, 0);
    UITCORE.setItemMinIntValue(item, minimum);
    UITCORE.setItemMaxIntValue(item, maximum);
}

}

// Searches from the front. When the loop runs off the end, index equals count and entry 0 is
// chosen, as for a QR Code level of 9.
void SelectListEntryById(DialogItem item, std::intptr_t id)
{
    const DialogItem list = UITCORE.getItemList(item);
    std::int32_t index = 0;
    const std::int32_t count = UITCORE.getEntryCount(list);
    while (index < count && UITCORE.getEntryId(UITCORE.getListEntry(list, index)) != id)
        ++index;
    SelectListEntryByIndex(item, index < count ? index : 0);
}

// Gives each entry its width as id, which selectedId later reads back. The closing loadValues is
// virtual and reaches the derived helper, so an override must have its own lists and limits ready
// before it calls this method.
void EditParamsHelper::initDialog(CPeluKWTDialog& dialog, const CAS::Cab& set) const
{
    const DialogItem list = dialog.item(xDimensionItem_);
    for (std::int32_t width = narrowest; width <= widest; ++width)
        UITCORE.setEntryId(AddListEntry(list, FormatSymbolDimension(width).handle()), width);
    loadValues(dialog, set);
}

void EditParamsHelper::loadValues(CPeluKWTDialog& dialog, const CAS::Cab& set) const
{
    SelectListEntryById(dialog.item(xDimensionItem_), boundedWidth(set));
}

void EditParamsHelper::saveValues(CPeluKWTDialog& dialog, CAS::Cab& set) const
{
    set.putInt("XSymWidth", selectedId(dialog.item(xDimensionItem_)));
}

DialogItem EditParamsHelper::getGroupItem(CPeluKWTDialog& dialog) const
{
    return dialog.item(groupItem_);
}

CPDF417EditParamsHelper::CPDF417EditParamsHelper()
    : EditParamsHelper("pclx"_id, "pdf4"_id)
{
}

void CPDF417EditParamsHelper::initDialog(CPeluKWTDialog& dialog, const CAS::Cab& set) const
{
    limitToWholeNumbers(dialog.item(ratioItem), 1, largestRatio);
    limitToWholeNumbers(dialog.item(pdf417LevelItem), 0, highestPDF417Level);
    EditParamsHelper::initDialog(dialog, set);
}

// The stored height is turned into a ratio with the bounded width, not the stored one: 10 / 4
// gives 2, and 100 at width 20 gives 100 / 12 = 8, shown as 4. A missing height shows ratio 2 and
// a missing level shows 4, while a stored level 0 is kept.
void CPDF417EditParamsHelper::loadValues(CPeluKWTDialog& dialog, const CAS::Cab& set) const
{
    EditParamsHelper::loadValues(dialog, set);
    const std::int32_t height = set.getInt("XSymHeight", 0);
    const std::int32_t level = set.getInt("ECC", -1);
    UITCORE.setItemIntValue(dialog.item(ratioItem),
        height ? std::clamp(height / boundedWidth(set), 1, largestRatio) : 2);
    UITCORE.setItemIntValue(
        dialog.item(pdf417LevelItem), level < 0 ? 4 : std::min(level, highestPDF417Level));
}

// The base must save first, because boundedWidth reads the new width from the set. With width 4
// and ratio 2 the height becomes 8; the old width would give a height that doesn't fit the choice.
void CPDF417EditParamsHelper::saveValues(CPeluKWTDialog& dialog, CAS::Cab& set) const
{
    EditParamsHelper::saveValues(dialog, set);
    set.putInt("XSymHeight", UITCORE.getItemIntValue(dialog.item(ratioItem)) * boundedWidth(set));
    set.putInt("ECC", UITCORE.getItemIntValue(dialog.item(pdf417LevelItem)));
}

CQRCodeEditParamsHelper::CQRCodeEditParamsHelper()
    : EditParamsHelper("qclx"_id, "qrcd"_id)
{
}

void CQRCodeEditParamsHelper::initDialog(CPeluKWTDialog& dialog, const CAS::Cab& set) const
{
    // The id is the position in qrCodeLevels, which is also the number stored under ECC. The list
    // has to be full before the base method loads the values.
    for (std::intptr_t level = 0; const char letter : qrCodeLevels)
        UITCORE.setEntryId(
            AddListEntry(dialog.item(qrLevelItem), CAS::Text::fromChar(letter).handle()), level++);
    EditParamsHelper::initDialog(dialog, set);
}

void CQRCodeEditParamsHelper::loadValues(CPeluKWTDialog& dialog, const CAS::Cab& set) const
{
    EditParamsHelper::loadValues(dialog, set);
    SelectListEntryById(dialog.item(qrLevelItem), set.getInt("ECC", 0));
}

void CQRCodeEditParamsHelper::saveValues(CPeluKWTDialog& dialog, CAS::Cab& set) const
{
    EditParamsHelper::saveValues(dialog, set);
    const std::int32_t level = selectedId(dialog.item(qrLevelItem));
    // Keeps a number with no letter out of the set. The width has already been written when this
    // throws.
    if (level >= std::ssize(qrCodeLevels))
        throw IllegalECCLevelException{};
    set.putInt("ECC", level);
}

CDataMatrixEditParamsHelper::CDataMatrixEditParamsHelper()
    : EditParamsHelper("dclx"_id, "dtmx"_id)
{
}

CSymbologyCustomParamsDialog::CSymbologyCustomParamsDialog(const CAS::Cab& set,
    std::unique_ptr<EditParamsHelper> editor, std::uint32_t dialogId, const char* picture)
    : params_(set)
    , editor_(std::move(editor))
    , dialogId_(dialogId)
    , picture_(picture)
{
}

ItemId CSymbologyCustomParamsDialog::runModal()
{
    PrepareHostForModalDialog();
    return CPeluKWTDialog::runModal(dialogId_);
}

void CSymbologyCustomParamsDialog::initItems()
{
    // Stays in force to the end of the method, so that the picture and the texts of the list
    // entries are looked up within it.
    const StKWTResourceContext resources;
    UITCORE.setItemPictureByName(item("dmpc"_id), picture_);
    editor_->initDialog(*this, params_);
}

// The one place where params_ changes after construction, so a dialog left without OK still
// returns what it was given.
bool CSymbologyCustomParamsDialog::onOK()
{
    editor_->saveValues(*this, params_);
    return true;
}

CPDF417CustomParamsDialog::CPDF417CustomParamsDialog(const CAS::Cab& set)
    : CSymbologyCustomParamsDialog(
        set, std::make_unique<CPDF417EditParamsHelper>(), 9000, "XYDimension.png")
{
}

CQRCodeCustomParamsDialog::CQRCodeCustomParamsDialog(const CAS::Cab& set)
    : CSymbologyCustomParamsDialog(
        set, std::make_unique<CQRCodeEditParamsHelper>(), 9010, "QRCodeXDim.png")
{
}

CDataMatrixCustomParamsDialog::CDataMatrixCustomParamsDialog(const CAS::Cab& set)
    : CSymbologyCustomParamsDialog(
        set, std::make_unique<CDataMatrixEditParamsHelper>(), 9020, "DataMatrixXDim.png")
{
}
