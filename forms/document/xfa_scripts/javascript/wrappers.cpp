/*
 * Gives out the script objects that stand for XFA objects and finds the XFA object behind one
 * again. A table holds one record per application model, made when its first wrapper is asked for;
 * the record owns the entries of its wrappers, the prototypes with their methods, and a root that
 * keeps the cached wrappers alive. A request goes through get, which returns a cached wrapper or
 * lets make build one. The way back is private data on the wrapper, which is cleared when the
 * wrapper leaves the record, so that scripts and finalizers that come later find null there.
 */
#include "forms/document/xfa_scripts/javascript/wrappers.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_scripts/javascript/script_objects.h"
#include "forms/document/xfa_scripts/javascript/wrapper_members.h"
#include "forms/host/tables/host_callback.h"
#include "forms/xfa/template/model/template_model.h"

#include <map>
#include <unordered_map>

namespace {

constexpr char objectKey[] = "xfaobjectimpl";
constexpr char appModelKey[] = "xfaappmodelimpl";
constexpr char libraryKey[] = "scriptobject";

constexpr XFAAvailability forViewers = 0x8;
constexpr XFAAvailability forDynamicViewers = 0x18;
constexpr std::size_t wrappersBetweenSweeps = 1024;

// The wrappers of one application model.
class XFAScriptingRecord {
public:
    XFAScriptingRecord(ScriptContext context, XFAAppModelImpl& appModel);
    ~XFAScriptingRecord();

    ScriptObject get(XFAObjectImpl& object, XFAWrapperUse use);
    ScriptObject getRoot() const { return root_; }
    bool isStrict();
    void drop(XFAObjectImpl& object); // its wrapper, if it has one
    void dropAllButRoot();
    void forget(ScriptObject wrapper); // which may have been collected

private:
    // Exists for as long as the wrapper's private data is set. forget relies on that, as it uses
    // the entry it extracts without asking whether there is one.
    struct Wrapped {
        XFAObject object;
        std::unique_ptr<XFAScriptLibrary> library;
    };

    void readSettings();
    ScriptObject make(XFAObjectImpl& object, const char* className, XFAWrapperHooks hooks);
    // Decides which methods there are.
    std::pair<XFAVersion, XFAAvailability> getEdition() const;
    ScriptObject getPrototype(XFAObjectImpl& object);
    void defineMembers(ScriptObject target, XFAObjectImpl& object);
    void sweep();

    XFAAppModel appModel_;
    ScriptContext context_;
    ScriptObject root_ = nullptr;
    bool holdsRoot_;
    std::unordered_map<ScriptObject, Wrapped> wrappers_;
    std::unordered_map<XFAObjectImpl*, ScriptObject> cache_; // the root keeps them alive
    // Keyed by version and availability too, so a change in the form's edition leads to a
    // prototype with other methods.
    std::map<std::tuple<const XFAScriptClass*, XFAVersion, XFAAvailability>, ScriptObject>
        prototypes_;
    std::size_t nextSweep_ = wrappersBetweenSweeps;
    bool areSettingsRead_ = false;
    bool isStrict_ = false;
    bool hasRunScopes_ = false; // as from version 2.8
};

// Never destroyed, so finalizers that run while the program ends still have a table to look in.
// Its elements keep their address when it grows, which the pointers from findRecord need.
std::unordered_map<XFAAppModelImpl*, XFAScriptingRecord>& records()
{
    static auto& all = *new std::unordered_map<XFAAppModelImpl*, XFAScriptingRecord>;
    return all;
}

XFAScriptingRecord* findRecord(XFAAppModelImpl* appModel)
{
    const auto found = records().find(appModel);
    return found == records().end() ? nullptr : &found->second;
}

// A wrapper that was cleared names no application model, so no record is found and nothing
// happens. The root's end is the end of the whole record, while another wrapper takes only its own
// entry along.
bool FinalizeXFAScriptObject(ScriptObject wrapper)
{
    XFAAppModelImpl* appModel = GetWrappedAppModel(wrapper);
    if (XFAScriptingRecord* record = findRecord(appModel)) {
        if (wrapper == record->getRoot())
            ReleaseXFAScripting(*appModel);
        else
            record->forget(wrapper);
    }
    return true;
}

void clear(ScriptObject wrapper)
{
    for (const char* key : {objectKey, appModelKey, libraryKey})
        ESHFT.setPrivateData(wrapper, key, nullptr);
}

XFAScriptingRecord::XFAScriptingRecord(ScriptContext context, XFAAppModelImpl& appModel)
    : appModel_(&appModel)
    , context_(context)
    , holdsRoot_(FindDocumentContextForModel(appModel))
{
    // The root's own prototype is made while root_ is still null, so getPrototype cannot tie it to
    // the root; the loop below does that afterwards.
    root_ = make(appModel, "XFAObject", XFAWrapperHooks::legacy);
    for (const auto& [key, prototype] : prototypes_)
        ESHFT.keepObject(root_, prototype, true);
    if (holdsRoot_)
        ESHFT.holdObject(root_);
}

XFAScriptingRecord::~XFAScriptingRecord()
{
    for (const auto& [wrapper, wrapped] : wrappers_)
        clear(wrapper);
    if (holdsRoot_)
        ESHFT.releaseObject(root_);
}

void XFAScriptingRecord::readSettings()
{
    // Without a template model the flags stay false and the next call asks again; once one is
    // found, later changes to it are not seen.
    XFATemplateModelImpl* model = areSettingsRead_ ? nullptr : GetXFATemplateModel(appModel_.get());
    if (!model)
        return;
    areSettingsRead_ = true;
    // The two flags part when the template has the v27Scripting flag and also the value
    // strictScoping: isStrict_ is then true, but scripts still run on the object's own wrapper,
    // since hasRunScopes_ stays false.
    isStrict_ = hasRunScopes_ = !model->isCompatibilityFlagSet(XFACompatibilityFlag::v27Scripting);
    for (xqString value : model->getPIValues("pellumo"_xa, "JavaScript"_xq)) {
        value.trimLeadingSpace();
        value.trimTrailingSpace();
        isStrict_ |= value == "strictScoping";
    }
}

bool XFAScriptingRecord::isStrict()
{
    readSettings();
    return isStrict_;
}

ScriptObject XFAScriptingRecord::get(XFAObjectImpl& object, XFAWrapperUse use)
{
    readSettings();
    if (use == XFAWrapperUse::scriptObject)
        return make(object, "XFAScriptObject",
            hasRunScopes_ ? XFAWrapperHooks::strictScope : XFAWrapperHooks::legacy);
    if (&object == appModel_.get())
        return root_;
    const bool isStrict = hasRunScopes_ && object.getTag() != XFATag::script;
    const XFAWrapperHooks hooks = isStrict ? XFAWrapperHooks::strict : XFAWrapperHooks::legacy;
    // Lists and the like are made anew for each question, and would never be let go.
    if (!object.isKindOf(XFATreeImpl::classId) && !object.isKindOf(XFAPseudoModelImpl::classId))
        return make(object, "XFAObject", hooks);

    ScriptObject wrapper = nullptr;
    if (const auto cached = cache_.find(&object); cached != cache_.end())
        wrapper = cached->second;
    else {
        sweep();
        // Cached before the library is compiled, so a script that asks for the object meanwhile
        // gets this wrapper and does not start a second compilation.
        cache_[&object] = wrapper = make(object, "XFAObject", hooks);
        ESHFT.keepObject(root_, wrapper, true);
        if (auto library = ScanXFAScriptObject(object)) {
            ESHFT.setPrivateData(wrapper, libraryKey, library.get());
            wrappers_[wrapper].library = std::move(library);
            CompileXFAScriptObject(wrapper); // which may end this record
            return wrapper;
        }
    }
    if (use != XFAWrapperUse::run || !isStrict)
        return wrapper;
    // The scope is new for each run, so variables of one script are not there for the next.
    // Sharing the identity lets `this` compare equal to the cached wrapper.
    const ScriptObject scope = make(object, "XFAObject", XFAWrapperHooks::strictScope);
    ESHFT.setObjectIdentity(scope, wrapper);
    return scope;
}

ScriptObject XFAScriptingRecord::make(
    XFAObjectImpl& object, const char* className, XFAWrapperHooks hooks)
{
    // A field may be called Date. If the language has a function of that name, it becomes the
    // prototype, so that Date.UTC is still found, and the XFA methods go on the wrapper itself.
    // Math is no function, so a field of that name gets the shared prototype.
    const ScriptObject namesake
        = hooks == XFAWrapperHooks::strictScope ? nullptr : FindLanguageNamesake(context_, object);
    const bool isCalled = namesake && ESHFT.isFunction(namesake);
    const ScriptObject wrapper
        = ESHFT.newPlainObject(context_, true, 0, isCalled ? namesake : getPrototype(object));
    if (isCalled)
        defineMembers(wrapper, object);
    ESHFT.setObjectClassName(context_, wrapper, className);
    InstallXFAWrapperHooks(wrapper, hooks);
    ESHFT.setParentObject(wrapper, root_);
    ESHFT.setFinalizer(wrapper, hostCallback<FinalizeXFAScriptObject>());
    wrappers_[wrapper].object = &object;
    ESHFT.setPrivateData(wrapper, objectKey, &object);
    ESHFT.setPrivateData(wrapper, appModelKey, appModel_.get());
    return wrapper;
}

std::pair<XFAVersion, XFAAvailability> XFAScriptingRecord::getEdition() const
{
    const piDocumentContext* form = FindDocumentContextForModel(*appModel_);
    XFATemplateModelImpl* model = form ? form->getTemplateModel() : nullptr;
    return {model ? model->getVersion() : newestXFAVersion,
        form && form->needsDynamicRender(false) ? forDynamicViewers : forViewers};
}

ScriptObject XFAScriptingRecord::getPrototype(XFAObjectImpl& object)
{
    const auto [version, availability] = getEdition();
    ScriptObject& prototype
        = prototypes_[{&object.getScriptThis().getScriptClass(), version, availability}];
    if (prototype)
        return prototype;

    const ScriptObject made = ESHFT.newPlainObject(context_, true, 0, nullptr);
    defineMembers(made, object);
    if (root_)
        ESHFT.keepObject(root_, made, true);
    return prototype = made;
}

void XFAScriptingRecord::defineMembers(ScriptObject target, XFAObjectImpl& object)
{
    const piDocumentContext* form = FindDocumentContextForModel(*appModel_);
    object.setOffersGetFocus(form && form->hasHotfix());
    const auto [version, availability] = getEdition();
    for (const xqString& name : object.listScriptMethods(version, availability, true))
        ESHFT.defineMethod(target, name.c_str(), CallXFAScriptMethod);
    ESHFT.defineGetter(target, "xfa", GetXFARootProperty);
    ESHFT.setPropertyAttributes(target, "xfa", false);
}

// Merging anew drops nodes without a word.
void XFAScriptingRecord::sweep()
{
    if (cache_.size() < nextSweep_)
        return;
    std::vector<XFAObjectImpl*> gone;
    // drop erases from cache_ itself, so nodes without a model are only gathered here and dropped
    // once the walk is over. A node that has a model but no parent merely loses the root's hold:
    // its wrapper keeps its private data and works until it is collected.
    std::erase_if(cache_, [&](const auto& entry) {
        const auto* const node = castObject<XFANodeImpl>(entry.first);
        if (node && !node->getModel())
            gone.push_back(entry.first);
        else if (node && !node->getParent()) {
            // What a script has yet to put in its place stays for as long as that has it in hand.
            ESHFT.keepObject(root_, entry.second, false);
            return true;
        }
        return false;
    });
    for (XFAObjectImpl* object : gone)
        drop(*object);
    // The limit grows with what is left, which spreads the cost over many new wrappers: if 100
    // entries stay, the next sweep comes at 2 * 100 + 1024 = 1224.
    nextSweep_ = 2 * cache_.size() + wrappersBetweenSweeps;
}

void XFAScriptingRecord::drop(XFAObjectImpl& object)
{
    if (const auto cached = cache_.find(&object); cached != cache_.end()) {
        const ScriptObject wrapper = cached->second;
        ESHFT.keepObject(root_, wrapper, false);
        forget(wrapper);
    }
}

void XFAScriptingRecord::dropAllButRoot()
{
    // Each drop takes its entry out of cache_, which ends the loop. Scopes, lists and nodes let go
    // by a sweep are not in the cache and need the second pass.
    while (!cache_.empty())
        drop(*cache_.begin()->first);
    std::erase_if(wrappers_, [&](const auto& entry) {
        if (entry.first != root_)
            clear(entry.first);
        return entry.first != root_;
    });
    nextSweep_ = wrappersBetweenSweeps;
}

void XFAScriptingRecord::forget(ScriptObject wrapper)
{
    const auto entry = wrappers_.extract(wrapper);
    // The extracted entry holds the object until the end, so its address still serves as a key. A
    // collected scope shares its object with the cached wrapper and must not take that one out of
    // the cache.
    const auto cached = cache_.find(entry.mapped().object.get());
    if (cached != cache_.end() && cached->second == wrapper)
        cache_.erase(cached);
    clear(wrapper);
}

}

ScriptObject GetXFAScriptObject(
    ScriptContext context, XFAObjectImpl& object, XFAAppModelImpl& appModel, XFAWrapperUse use)
{
    // The context counts only when the record is made, which then uses it for all later wrappers
    // of the model.
    return records().try_emplace(&appModel, context, appModel).first->second.get(object, use);
}

ScriptObject GetXFAScriptObject(
    ScriptContext context, XFAObjectImpl& object, XFAAppModelImpl& appModel)
{
    return GetXFAScriptObject(context, object, appModel, XFAWrapperUse::object);
}

XFAObjectImpl* GetWrappedObject(ScriptObject wrapper)
{
    return static_cast<XFAObjectImpl*>(ESHFT.getPrivateData(wrapper, objectKey));
}

XFAAppModelImpl* GetWrappedAppModel(ScriptObject wrapper)
{
    return static_cast<XFAAppModelImpl*>(ESHFT.getPrivateData(wrapper, appModelKey));
}

XFAScriptLibrary* GetWrappedLibrary(ScriptObject wrapper)
{
    return static_cast<XFAScriptLibrary*>(ESHFT.getPrivateData(wrapper, libraryKey));
}

bool HasStrictScoping(XFAAppModelImpl& appModel)
{
    XFAScriptingRecord* record = findRecord(&appModel);
    return record && record->isStrict();
}

void ForgetScriptObjectsOfSubtree(XFANodeImpl& node, XFAAppModelImpl& appModel)
{
    XFAScriptingRecord* record = findRecord(&appModel);
    if (!record)
        return;
    // drop may give up the last handle to the node, whose children are still to be walked.
    const XFANode held(&node);
    record->drop(node);
    for (XFANodeImpl* child : node.children())
        ForgetScriptObjectsOfSubtree(*child, appModel);
}

// Extracting comes before the record's destruction, so a finalizer that runs during it finds no
// record and returns. With keepsRoot the root, the prototypes and the settings already read stay.
void ReleaseXFAScripting(XFAAppModelImpl& appModel, bool keepsRoot)
{
    if (!keepsRoot)
        records().extract(&appModel); // it ends outside the table
    else if (XFAScriptingRecord* record = findRecord(&appModel))
        record->dropAllButRoot();
}
