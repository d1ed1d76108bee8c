// What the host needs of the language. Scripts may replace any built-in function and put anything on
// Object.prototype, so all that is used here is taken before the first of them runs.
(() => {
    "use strict";
    const { apply, construct, defineProperty, getOwnPropertyDescriptor, getPrototypeOf, ownKeys, setPrototypeOf } = Reflect;
    const { get: getMember, set: setMember } = Reflect;
    const proxy = Proxy;
    const realEval = eval;
    const { hasOwn } = Object;
    const { isArray } = Array;
    const { toStringTag } = Symbol;
    const functionPrototype = Function.prototype;
    const { getTime } = Date.prototype;
    const stringValue = String.prototype.valueOf;
    const errorPrototype = Error.prototype;
    const { isPrototypeOf } = Object.prototype;
    const classes = { __proto__: null, Array, Boolean, Date, Error, Number, Object, RegExp, String };
    const compile = Function;
    const compiled = { __proto__: null };
    const scope = globalThis;
    const library = {}; // what its files share

    // These would wait or run behind the limits on a script's time.
    for (const name of ["Atomics", "FinalizationRegistry", "SharedArrayBuffer", "WebAssembly"])
        delete scope[name];

    // The host asks who has called a native function (see isCalledByConsole). The engine calls one that
    // `bind` has made, as a getter for example, in the name of whoever reads the property, so there
    // has to be a function of ours between them. Being compiled here, it counts as a form's.
    const { bind } = functionPrototype;
    const makeCaller = compile("apply", "construct", "callee",
        "return function (...list) { return new.target ? construct(callee, list) : apply(callee, this, list); }");
    const traceable = {
        bind(...list) {
            if (typeof this !== "function")
                return apply(bind, this, list);
            const caller = makeCaller(apply, construct, this);
            const copy = name =>
                hasOwn(this, name) &&
                defineProperty(caller, name, { __proto__: null, ...getOwnPropertyDescriptor(this, name) });
            copy("name");
            copy("length");
            copy("prototype");
            return apply(bind, caller, list);
        },
    };
    functionPrototype.bind = traceable.bind;

    // The accents of one letter are sorted in a time that grows with their square, and nothing ends that.
    const { localeCompare, normalize } = String.prototype;
    const { get: comparerOf } = getOwnPropertyDescriptor(Intl.Collator.prototype, "compare");
    const { test } = RegExp.prototype;
    const endlessAccents = /\p{M}{1000}/u;
    const sortable = value => {
        const text = `${value}`;
        if (apply(test, endlessAccents, [text]))
            throw new RangeError("a letter has too many accents");
        return text;
    };
    const sorting = {
        localeCompare(other, ...options) {
            return apply(localeCompare, this == null ? this : sortable(this), [sortable(other), ...options]);
        },
        normalize(...form) {
            return apply(normalize, this == null ? this : sortable(this), form);
        },
        get compare() {
            const compare = apply(comparerOf, this, []);
            return (one, other) => compare(sortable(one), sortable(other));
        },
    };
    for (const name of ["localeCompare", "normalize"])
        defineProperty(String.prototype, name, { __proto__: null, value: sorting[name] });
    defineProperty(Intl.Collator.prototype, "compare", {
        __proto__: null,
        get: getOwnPropertyDescriptor(sorting, "compare").get,
    });

    const ignore = () => {};
    const asFunction = native => (setPrototypeOf(native, functionPrototype), native);
    const defineValue = (object, name, value, enumerable) =>
        defineProperty(object, name, { __proto__: null, value, enumerable, writable: true, configurable: true });
    const succeeds = (method, object) => {
        try {
            apply(method, object, []);
            return true;
        } catch {
            return false;
        }
    };

    function setAttribute(object, name, attribute, isSet) {
        const member = getOwnPropertyDescriptor(object, name);
        if (!member)
            return;
        if (attribute !== "writable" || hasOwn(member, "value"))
            defineProperty(object, name, { __proto__: null, [attribute]: isSet });
        else if (!isSet)
            defineProperty(object, name, { __proto__: null, set: ignore });
    }

    // An object with hooks has a proxy as its prototype, which knows it as `this.object`.
    let hooks;
    let running; // the innermost script that runs in such an object
    const isForHooks = (members, name) => typeof name === "string" && !(name in members);
    const answering = object => (running?.identity === object ? running.scope : object);
    const traps = {
        __proto__: null,
        has(members, name) {
            if (!isForHooks(members, name))
                return name in members;
            const object = answering(this.object);
            return hasOwn(object, name) || apply(hooks.has, object, [name]);
        },
        get(members, name, receiver) {
            if (!isForHooks(members, name))
                return getMember(members, name, receiver);
            const object = answering(this.object);
            return apply(hooks.get, object, [name, hasOwn(object, name) ? object[name] : undefined]);
        },
        set(members, name, value, receiver) {
            const object = answering(this.object);
            if (isForHooks(members, name) && apply(hooks.set, object, [name, value]))
                return true;
            if (!hasOwn(object, name))
                return setMember(members, name, value, receiver === this.object ? object : receiver);
            object[name] = value;
            return true;
        },
    };

    // What the text declares belongs to the inner function, and so hides the scope's own names.
    const enter = compile("with (arguments[0]) return function (eval) { return eval(arguments[1]); }");

    function runInScope(scope, identity, text) {
        // The text begins by passing accessors of its variables. One that an earlier script has
        // left in the scope keeps its value.
        const declare = variables => {
            const names = ownKeys(variables);
            for (let i = 0; i < names.length; ++i) {
                const name = names[i];
                if (hasOwn(scope, name) && variables[name] === undefined)
                    variables[name] = scope[name];
                const { get, set } = getOwnPropertyDescriptor(variables, name);
                defineProperty(scope, name, { __proto__: null, get, set, enumerable: true, configurable: true });
            }
        };
        const outer = running;
        running = { __proto__: null, scope, identity };
        try {
            return apply(enter(scope), identity, [realEval, text, declare]);
        } finally {
            running = outer;
        }
    }

    return {
        __proto__: null,
        runInScope,
        connectHooks: (has, get, set) => void (hooks = { __proto__: null, has, get, set }),
        hook: object => setPrototypeOf(object, new proxy(getPrototypeOf(object), { __proto__: traps, object })),
        hasOwn,
        // The options of a call are its caller's, whatever a form has put on the prototype of all objects.
        hasOption(object, name) {
            let holder = object;
            while (holder && !hasOwn(holder, name))
                holder = getPrototypeOf(holder);
            return holder === object || (!!holder && getPrototypeOf(holder) !== null);
        },
        addMember: (object, name, value) => void defineValue(object, name, value, true),
        setAttribute,
        install: (part, locale) => part(scope, library, locale),
        construct: (name, list) => (classes[name] ? construct(classes[name], list ?? []) : undefined),
        nameClass: (object, name) => defineValue(object, toStringTag, name, false),
        defineMethod: (object, name, native) => defineValue(object, name, asFunction(native), false),
        defineGetter: (object, name, native) =>
            defineProperty(object, name,
                { __proto__: null, get: asFunction(native), set: ignore, enumerable: true, configurable: true }),
        defineSetter: (object, name, native) =>
            defineProperty(object, name,
                { __proto__: null, set: asFunction(native), enumerable: true, configurable: true }),

        fixMembers(object) {
            const names = ownKeys(object);
            for (let i = 0; i < names.length; ++i) {
                if (hasOwn(getOwnPropertyDescriptor(object, names[i]), "value"))
                    setAttribute(object, names[i], "writable", false);
                setAttribute(object, names[i], "configurable", false);
            }
        },

        runCompiled: text => apply(compiled[text] ??= compile(text), scope, []),
        // By a call of its own where it can: behind `apply` nobody sees that the host has called.
        callMethod(object, name, list) {
            const count = list ? list.length : 0;
            return count === 1 ? object[name](list[0])
                : count === 2 ? object[name](list[0], list[1])
                : count === 3 ? object[name](list[0], list[1], list[2])
                : apply(object[name], object, list ?? []);
        },

        classOf(object) {
            if (isArray(object))
                return "Array";
            if (typeof object === "function")
                return "Function";
            if (succeeds(getTime, object))
                return "Date";
            if (apply(isPrototypeOf, errorPrototype, [object]))
                return "Error";
            return succeeds(stringValue, object) ? "String" : "Object";
        },

        keysOf(object) {
            const keys = [];
            for (const key in object)
                defineValue(keys, keys.length, key, true);
            return keys;
        },

        newError(name, source, message, number) {
            const error = new classes.Error(message);
            defineValue(error, "name", name, false);
            defineValue(error, "number", number, true);
            defineValue(error, "extMessage", `${name}: ${source && source + ": "}${message}`, true);
            return error;
        },
    };
})()
