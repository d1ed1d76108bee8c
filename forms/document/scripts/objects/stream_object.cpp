#include "forms/document/scripts/objects/stream_object.h"

#include "forms/document/scripts/objects/script_call.h"
#include "forms/host/files/path.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

constexpr std::int32_t maxBytesAtOnce = 16 << 20;

template <class Data> Data take(ScriptObject object, const char* key)
{
    const auto data = static_cast<Data>(ESHFT.getPrivateData(object, key));
    ESHFT.setPrivateData(object, key, nullptr);
    return data;
}

ByteStream streamOf(ScriptObject object)
{
    return static_cast<ByteStream>(ESHFT.getPrivateData(object, "ASStm"));
}

// What is no digit is skipped, and so is a last digit without its partner.
std::string decodeHex(std::string_view text)
{
    std::string bytes;
    int high = -1;
    for (const char c : text) {
        const int digit = hexDigitValue(c);
        if (digit >= 0 && high >= 0)
            bytes += static_cast<char>(std::exchange(high, -1) << 4 | digit);
        else if (digit >= 0)
            high = digit;
    }
    return bytes;
}

void readBytes(ScriptCall& call)
{
    std::int32_t count = 4096;
    call.parse({{"nBytes", count}});
    if (count > maxBytesAtOnce)
        FailScriptCall(ScriptError::refusedArgument, "nBytes");

    std::string text;
    if (const ByteStream stream = streamOf(call.object()); stream && count > 0) {
        std::string bytes(count, 0);
        std::uint32_t got = 0;
        tryHost([&] { got = PeluSupport.readStream(bytes.data(), 1, count, stream); });
        text = toLowerHex({bytes.data(), got});
    }
    call.answer(text.c_str());
}

void writeBytes(ScriptCall& call)
{
    const char* text = "";
    call.parse({{"cHex", text, Parameter::required}});
    const ByteStream stream = streamOf(call.object());
    const std::string bytes = stream ? decodeHex(text) : "";
    for (std::string_view rest = bytes; !rest.empty();) {
        const std::uint32_t written = PeluSupport.writeStream(
            rest.data(), 1, static_cast<std::uint32_t>(rest.size()), stream);
        if (written == 0)
            call.fail();
        rest.remove_prefix(written);
    }
    call.answer(static_cast<std::int32_t>(bytes.size()));
}

bool StreamObjectFinalizer(ScriptObject object)
{
    if (const auto stream = take<ByteStream>(object, "ASStm"))
        tryHost([&] { PeluSupport.closeStream(stream); });
    if (const auto file = take<HostFile>(object, "ASFile")) {
        CAS::Path path;
        path.fromFile(file);
        PeluSupport.closeFile(file);
        if (ESHFT.getPrivateData(object, "ASFileDELETE"))
            path.removeFile();
    }
    return true;
}

bool sharedStreamFinalizer(ScriptObject object)
{
    take<ByteStream>(object, "ASStm");
    delete take<CAgg*>(object, "CAgg");
    return true;
}

std::uint32_t ScriptStreamReadProc(void* buffer, std::uint32_t size, void* clientData)
{
    const auto object = static_cast<ScriptObject>(clientData);
    if (const ByteStream stream = streamOf(object))
        return PeluSupport.readStream(buffer, 1, size, stream);

    const StScriptContext context{ESHFT.getObjectContext(object)};
    const ScriptValue count = ESHFT.newNumberValue(context.get(), true, size);
    const ScriptValue answer = ESHFT.newUndefinedValue(context.get(), true);
    if (!CallMethodInExecEvent(object, "read", NewScriptArray(context.get(), {&count, 1}), answer)
        || ESHFT.getValueType(answer) != ScriptType::string)
        raiseHostError(errGeneral);
    return static_cast<std::uint32_t>(
        decodeHex(ESHFT.toCString(answer, true)).copy(static_cast<char*>(buffer), size));
}

void releaseStreamSource(void* object)
{
    ESHFT.releaseObject(static_cast<ScriptObject>(object));
}

}

ScriptObject NewStreamObject(ScriptContext context, bool temporary, ByteStream stream, bool owned)
{
    static constexpr ScriptMember members[]
        = {Method<readBytes>("read"), Method<writeBytes>("write")};
    const ScriptObject object = ESHFT.newObjectOfClass(context, temporary, "Stream", nullptr);
    ESHFT.setPrivateData(object, "ASStm", stream);
    DefineScriptMembers(object, members);
    if (owned)
        ESHFT.setFinalizer(object, hostCallback<StreamObjectFinalizer>());
    return object;
}

ScriptObject NewSharedStreamObject(ScriptContext context, const CAgg& stream)
{
    auto share = std::make_unique<CAgg>(stream);
    const ScriptObject object = NewStreamObject(context, true, share->asStream(), false);
    ESHFT.setPrivateData(object, "CAgg", share.release());
    ESHFT.setFinalizer(object, hostCallback<sharedStreamFinalizer>());
    return object;
}

ByteStream GetObjectReadStream(ScriptObject object)
{
    const StreamProcs procs{.read = hostCallback<ScriptStreamReadProc>(),
        .destroy = hostCallback<releaseStreamSource>()};
    return PeluSupport.newProcsStream(&procs, ESHFT.holdObject(object));
}
