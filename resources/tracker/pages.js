// The pages of the tracker, row by row. What names and addresses say comes from other people.
({
    write(kind, feed, folder, ids, server) {
        const lines = [];
        const row = (...cells) => lines.push(cells.map(
            cell => encodeURIComponent(String(cell).replace(/[\ud800-\udfff]/gu, "\ufffd"))).join("\t"));
        const text = (label, value) => value !== undefined && value !== "" && row("text", label + " " + value);
        const act = (label, action, id) =>
            row("link", label, "pellumo:Forms?action=" + action + "&workflow=" + encodeURIComponent(id));
        const isMine = feed.endsWith("/MyForms.rss");

        const distributed = (form, id) => {
            text(IDS_FORMS_TRACKER_DEF_LIST_DISTRIBUTED_ON, form.cDistributedOn);
            if (form.bIsOfColleague)
                row("text", "Only the tracker of whoever has sent the form knows who was invited.");
            else
                text(IDS_FORMS_TRACKER_DEF_LIST_TOTAL_NUM_OF_RECIPIENTS, form.nRecipients);
            text(IDS_FORMS_TRACKER_TABLE_HEADER_NUM_RESPONSES_RECEIVED + ":", form.nResponses
                + (form.nNewResponses ? ", " + IDS_FORMS_TRACKER_NUM_NEW_FORMS_RECVD.replace("%1", form.nNewResponses) : ""));
            text(IDS_FORMS_TRACKER_DEF_LIST_RESPONSES_LOCATION, form.cResponsesLocation);
            text(IDS_FORMS_TRACKER_DEF_LIST_FORM_LOCATION, form.cFormLocation);
            if (form.cState == "Ended")
                row("text", IDS_FORMS_TRACKER_DATA_COLLECTION_HAS_ENDED);
            act(IDS_FORMS_TRACKER_VIEW_RESPONSES_LINK, "openResponses", id);
            act(IDS_FORMS_TRACKER_EDIT_FILE_LOCATION, "changeResponsesLocation", id);
            act(IDS_FORMS_TRACKER_OPEN_ORIGINAL_FORM, "openForm", id);
            act(IDS_FORMS_TRACKER_EMAIL_ALL, "emailAll", id);
            act(IDS_FORMS_TRACKER_EMAIL_NON_RESPONDENTS, "emailNonRespondents", id);
            act(IDS_FORMS_TRACKER_INVITE, "invite", id);
            if (form.cState == "Active")
                act(IDS_FORMS_TRACKER_END_DATA_COLLECTION, "end", id);
            act(IDS_FORMS_TRACKER_REMOVE_FORM_MENU, "delete", id);
            row("table", IDS_FORMS_TRACKER_TABLE_HEADER_RECIPIENT_NAME, IDS_SHAREDWF_RESPONDENT_EMAIL,
                IDS_FORMS_TRACKER_TABLE_HEADER_LAST_RESPONSE_DATE_TIME, IDS_FORMS_TRACKER_TABLE_HEADER_NUM_RESPONSES);
            for (const [key, each] of Object.entries(form.oRecipients))
                row("row", key, each.cName, each.cEmail, each.cLastResponseDateTime || IDS_FORMS_TRACKER_NO_RESPONSE_YET, each.nResponses);
            row("pick", "Show Response", "pellumo:Forms?action=selectData&workflow=" + encodeURIComponent(id) + "&recipient=");
        };

        const received = (form, id) => {
            text("From:", form.cDistributorName ? form.cDistributorName + " <" + form.cDistributorEmail + ">" : form.cDistributorEmail);
            text(IDS_FORMS_TRACKER_DEF_LIST_RECEIVED_ON, form.cReceivedOn);
            text(IDS_FORMS_TRACKER_DEF_LIST_LAST_OPENED, form.cLastOpenedOn);
            text(IDS_FORMS_TRACKER_TABLE_HEADER_LAST_DATE_TIME_SUBMITTED + ":", form.cLastSubmittedOn);
            text(IDS_FORMS_TRACKER_DEF_LIST_FORM_LOCATION, form.cFormLocation);
            act(IDS_FORMS_TRACKER_VIEW_FORM, "openForm", id);
            act(IDS_FORMS_TRACKER_EMAIL_INITIATOR, "emailInitiator", id);
            act(IDS_FORMS_TRACKER_REMOVE_FORM_MENU, "removeForm", id);
            row("table", IDS_FORMS_TRACKER_TABLE_HEADER_SUBMITTED_DATE_TIME, IDS_FORMS_TRACKER_TABLE_HEADER_STATUS);
            const states = {
                Successful: IDS_FORMS_TRACKER_STATUS_SUCCESSFUL,
                Pending: IDS_FORMS_TRACKER_STATUS_PENDING,
                Failed: IDS_FORMS_TRACKER_STATUS_FAILED,
            };
            for (const each of form.oSubmissions)
                row("row", "", each.cSubmitDateTime, states[each.cStatus] || "");
        };

        const pages = {
            summary() {
                const updates = Object.entries(FormWorkflow.getAggregateFormWorkflowInfo().sectionFeed() || {});
                for (const [title, form] of updates)
                    row("link", title + ": " + IDS_FORMS_TRACKER_NUM_NEW_FORMS_RECVD.replace("%1", form.newRespondents), form.docLink);
                this.group();
            },
            group() {
                if (!FormWorkflow.haveFormWorkflows) {
                    row("text", IDS_FORMS_TRACKER_NO_FORMS_TITLE);
                    row("text", IDS_FORMS_TRACKER_NO_FORMS_BODY);
                }
                row("link", "Create a Form", "pellumo:Forms?action=createForm");
                row("link", IDS_FORMS_TRACKER_DISTRIBUTE_FORM, "pellumo:Forms?action=distributeForm");
            },
            feed() {
                row("text", isMine ? IDS_FORMS_TRACKER_MY_FORMS_DESC : IDS_FORMS_TRACKER_PARTICIPANT_FORMS_DESC);
            },
            folder() {
                row("ask", "Remove Folder...",
                    isMine ? IDS_SHAREDWF_ASK_DEL_FOLDER_DISTRIBUTED : IDS_SHAREDWF_ASK_DEL_FOLDER_RECEIVED,
                    "removeFolder(" + JSON.stringify(feed) + "," + JSON.stringify(folder) + ")");
            },
            items() {
                const form = ids.length == 1 && FormWorkflow.getFormWorkflowInfo(ids[0]);
                if (form) {
                    if (form.cError) {
                        row("text", form.cError);
                        act("Try Again", "restart", ids[0]);
                    }
                    (isMine ? distributed : received)(form, ids[0]);
                } else if (ids.length > 1) {
                    row("ask", "Remove Forms from Tracker...",
                        isMine ? IDS_SHAREDWF_ASK_DEL_MULTIPLE_DISTRIBUTED : IDS_SHAREDWF_ASK_DEL_MULTIPLE_RECEIVED,
                        "removeSelected()");
                } else {
                    row("text", IDS_FORMS_TRACKER_DEF_ERROR);
                }
                if (!server)
                    row("folder", folder);
            },
            server() {
                text("Forms:", FormWorkflow.getNumberOfFormWorkflowsOnServer(server));
                for (const id of ids) {
                    const error = FormWorkflow.getFormWorkflowError(id);
                    if (error)
                        row("text", error);
                }
            },
        };
        pages[kind]();
        return lines.join("\n");
    },

    file(feed, ids, folder) {
        if (folder && !FormWorkflow.getFormWorkflowFolders(feed).includes(folder))
            FormWorkflow.addFormWorkflowFolder(feed, folder);
        FormWorkflow.setFormFolderForMultipleForms(feed, ids, folder);
    },
    removeFolder(feed, folder) {
        FormWorkflow.removeFormWorkflowFolder(feed, folder);
    },
    removeSelected() {
        FormWorkflow.removeMultipleSelectedFormWorkflowsInTracker();
    },
    remove(ids) {
        ids.forEach(id => FormWorkflow.unregisterFormsWorkflow(id));
    },
})
