#include "forms/document/pageview/view_events.h"

#include "forms/document/pageview/drawing/font_check.h"
#include "forms/document/pageview/tabbing/tab_order_mode.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/access/active_tools.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/fields/textedit/services/pelu_interactive_context.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

PageView currentPageView = nullptr;

void OnPageViewActivated(PageView pageView, std::int32_t changes, void*)
{
    if ((changes & pageViewTurned) && !IsFormsToolActive(PeluView.getPageViewDoc(pageView)))
        currentPageView = pageView;
}

void OnViewDocActivated(ViewDoc view, void*)
{
    if (view)
        currentPageView = PeluView.getPageView(view);
}

void PrepareAutoCompleteForPageView(PageView pageView)
{
    const PDDoc document = PeluView.getPDFDocument(PeluView.getPageViewDoc(pageView));
    bool hasFields = false;
    if (document && HasZazoFormFields(document, hasFields) && hasFields)
        PrimeAutoFillForPageView(pageView);
}

// Once for each page view, however often it is drawn.
void PreparePageViewForForms(PageView pageView, void*)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    if (FormInWorkflow* form = GetFormInWorkflow(view))
        form->onPageViewShown();
    const auto prepare = hostCallback<PrepareAutoCompleteForPageView>();
    PeluViewUserInterface.removePageViewCallback(prepare, pageView);
    PeluViewUserInterface.addPageViewCallback(prepare, pageView);
    const PDDoc document = PeluView.getPDFDocument(view);
    if (document && !HasFontServiceForDocument(document))
        ScheduleFontCheck(view);
}

void OnPageViewDestroyed(PageView pageView, void*)
{
    if (currentPageView == pageView)
        currentPageView = nullptr;
    PeluViewUserInterface.removePageViewCallback(
        hostCallback<PrepareAutoCompleteForPageView>(), pageView);
}

void OnViewDocOpened(ViewDoc view, void*)
{
    if (view)
        GetViewDocState(view).alive = true;
}

bool MarkOpenViewDocAlive(ViewDoc view, void*)
{
    if (view && !PeluView.isViewDocSkipped(view))
        GetViewDocState(view).alive = true;
    return true;
}

void OnViewDocWillClose(ViewDoc view, void*)
{
    if (!view)
        return;
    GetViewDocState(view).closing = true;
    CancelFontCheck(view);
    SetTabOrderMode(false, view);
}

void OnViewDocClosed(ViewDoc view, void*)
{
    ForgetViewDocState(view);
}

void EndInPlaceEditOnWidgetChange(PDPage page, std::int32_t index, void*)
{
    const PDAnnot annotation = PDModel.getPageAnnot(page, index);
    if (PDModel.getAnnotType(annotation) != "Widget"_atom)
        return;
    const ViewDoc view = PeluView.findViewDoc(PDModel.getPageDoc(page));
    if (IsAnnotInActiveEdit(view, annotation))
        PeluView.clearSelection(view, true);
}

void EndInPlaceEditOnPageViewEvent(ViewDoc view, void*, PageView pageView, void*)
{
    const auto* edit = dynamic_cast<PLTSPeluInteractiveContext*>(FindActiveTextContext(view));
    if (edit && edit->getPageView() == pageView)
        PeluView.clearSelection(view, true);
}

template <auto routine> void follow(HostNotification notification)
{
    PeluView.registerNotification(notification, extensionID, hostCallback<routine>(), nullptr);
}

}

PageView GetCurrentPageView()
{
    return currentPageView;
}

void FollowViewEvents()
{
    follow<OnPageViewActivated>(HostNotification::didChangePageView);
    follow<PreparePageViewForForms>(HostNotification::didDrawPageView);
    follow<OnViewDocActivated>(HostNotification::didActivateViewDoc);
    follow<OnViewDocOpened>(HostNotification::didOpenViewDoc);
    follow<OnViewDocClosed>(HostNotification::didCloseViewDoc);
    follow<EndInPlaceEditOnWidgetChange>(HostNotification::willRemoveAnnot);
    follow<EndInPlaceEditOnPageViewEvent>(HostNotification::didActivatePageView);
    CoreTool.registerNotification(CoreToolNotification::pageViewGone, extensionID,
        hostCallback<OnPageViewDestroyed>(), nullptr, 0);
    PeluViewUserInterface.registerNotification(InterfaceNotification::willCloseViewDoc, extensionID,
        hostCallback<OnViewDocWillClose>(), nullptr, -1);
    // Documents that were open before the plug-in started.
    PeluView.enumViewDocs(hostCallback<MarkOpenViewDocAlive>(), nullptr);
}
