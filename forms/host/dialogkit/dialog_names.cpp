#include "forms/host/dialogkit/dialog_base.h"

#include <algorithm>
#include <iterator>

namespace {

struct DialogName {
    std::uint32_t id;
    const char* name;
};

constexpr DialogName dialogNames[] = {
    {6200, "kwtFormsPrefs"},
    {6300, "kwtImpTxt"},
    {6400, "kwtPropsSubmit"},
    {6500, "kwtAutoFillList"},
    {6621, "kwtDataCollectWizardPanel1"},
    {6622, "kwtDataCollectWizardPanel2"},
    {6623, "kwtDataCollectWizardPanel3"},
    {6700, "kwtSaveBlankCopy"},
    {6720, "kwtSaveWarning"},
    {6740, "kwtEmailBlankCopy"},
    {6770, "kwtFormWorkFlowSubmit"},
    {6780, "kwtSendDataFile"},
    {6800, "kwtCreateTable"},
    {6900, "kwtPageTemplates"},
    {6910, "kwtExportFormData"},
    {6920, "kwtExportFormDataProgress"},
    {7000, "kwtPropsAppearance"},
    {7240, "kwtPropsBarcodeSecurity"},
    {7230, "kwtPropsBarcodeValue"},
    {7010, "kwtPropsBasic"},
    {7020, "kwtPropsCalculate"},
    {7030, "kwtPropsFormat"},
    {7220, "kwtPropsOptionsBarcode"},
    {7040, "kwtPropsOptionsButton"},
    {7050, "kwtPropsOptionsCheckBox"},
    {7060, "kwtPropsOptionsComboBox"},
    {7070, "kwtPropsOptionsListBox"},
    {7080, "kwtPropsOptionsRadio"},
    {7090, "kwtPropsOptionsText"},
    {7100, "kwtPropsSelection"},
    {7110, "kwtPropsSign"},
    {7120, "kwtPropsValidate"},
    {7130, "kwtPropsSelFields"},
    {7150, "kwtSelAppear"},
    {7160, "kwtShowHide"},
    {7180, "kwtCalcOrder"},
    {7170, "kwtIconPlace"},
    {7190, "kwtDupField"},
    {7300, "kwtPropsPosition"},
    {7200, "kwtTextPropsFont"},
    {7205, "kwtTextPropsLink"},
    {7210, "kwtTextPropsParagraph"},
    {7340, "kwtTextPropsTabsLists"},
    {7320, "kwtTextPropsTabsAddDlg"},
    {8000, "kwtCreateFormWizard"},
    {8020, "kwtCreateFormPanel_Start"},
    {8010, "kwtCreateFormPanelLocateDoc"},
    {8100, "kwtDistributeFormStart"},
    {8140, "kwtDistFormPanelCreateSecureID"},
    {8150, "kwtDistFormPanelChooseSecureID"},
    {8500, "kwtAddToDataSet"},
    {8510, "kwtCompileData"},
    {8520, "kwtAddForms"},
    {8600, "kwtSecurityInfoAlert"},
    {8610, "kwtAskUserIdent"},
    {8620, "kwtDistributeProgress"},
    {8630, "kwtDistributeFinish"},
    {8640, "kwtArchiveData"},
    {8700, "kwtQuickBooksSelectForm"},
    {8710, "kwtQuickBooksOpenWarning"},
    {8720, "kwtQuickBooksCompanyFilePane"},
    {8730, "kwtQuickBooksFinishPane"},
    {8800, "kwtAuthenticate"},
    {8740, "kwtQuickBooksWizard"},
    {8900, "kwtSelectEmailClient"},
    {9030, "kwtManageParams"},
    {9040, "kwtEditParamSet"},
    {9000, "kwtPDF417CustomParams"},
    {9010, "kwtQRCodeCustomParams"},
    {9020, "kwtDataMatrixCustomParams"},
    {7350, "kwtListTypeSelectionDlg"},
    {9100, "kwtCirrovaneWarning"},
};

}

const char* LookupKWTDialogName(const char* name, std::uint32_t dialogId, const char* fallback)
{
    if (name && *name)
        return name;
    const auto found = std::ranges::find(dialogNames, dialogId, &DialogName::id);
    return found == std::end(dialogNames) ? fallback : found->name;
}
