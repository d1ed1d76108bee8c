// What the checks of typed text share.
((scope, library) => {
    "use strict";

    library.textOf = value => String(value ?? "");

    // The text of the field as it would be after the key.
    library.mergeChange = event => {
        const value = library.textOf(event.value);
        if (event.willCommit)
            return value;
        const start = event.selStart < 0 ? 0 : event.selStart;
        const end = event.selEnd < 0 ? value.length : Math.max(event.selEnd, start);
        return value.slice(0, start) + library.textOf(event.change) + value.slice(end);
    };

    library.refuseKey = () => {
        event.rc = false;
        if (!event.silenceErrors)
            app.beep(0);
    };

    // `demand` follows the field's name in the message.
    library.refuseValue = demand => {
        event.rc = false;
        if (!event.silenceErrors)
            app.alert(`The value of ${event.targetName ? `"${event.targetName}"` : "the field"} must be ${demand}.`);
    };

    scope.AFMergeChange = library.mergeChange;
})
