// The methods Gpl2 and Gapnl2: the ports of any switch of the fabric, and what they are attached to.
#include "core/kit/list_values.h"
#include "core/kit/method_objects.h"
#include "platform/big_endian.h"
#include "providers/fabric/remote_ports/classes.h"
#include "providers/fabric/remote_ports/transport.h"
#include "tarix/fabric_switches.h"

namespace mox {
namespace {

// A call of one of the two methods, with its parameter object.
class PortQuery : public ObjectRequest {
public:
    PortQuery(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation, const char* className)
        : ObjectRequest(session, parametersOf(session, operation, className), MOX_OP_EXTRINSIC), targetWwn(targetWwn),
          operation(*operation)
    {
    }

    const MOX_Property& required(const MOX_PropertyDesc& parameter, const char* missing) const
    {
        const auto* found = find(instance, parameter);
        if (!found)
            ObjectRequest(session, instance, MOX_OP_NONE).refuse(MOX_MISSING_KEY, missing);
        return *found;
    }

    [[noreturn]] void refuseValue(const MOX_PropertyDesc& parameter, const char* text) const
    {
        addPropertyError(session, instance, parameter, libraryError(MOX_INVALID_PARAMETER, text));
        throw Failure{success()};
    }

    Wwn switchName(const MOX_PropertyDesc& parameter) const
    {
        const auto name = parseWwn(textOf(required(parameter, "Invalid Switch Wwn")));
        if (!name)
            refuseValue(parameter, "Switch wwn value is incorrect ");
        return *name;
    }

    MOX_Instance& addTo(InstanceList& results, const MOX_ClassId& id) const
    {
        results.add(newObject(session, targetWwn, id));
        auto& object = *results[results.size() - 1];
        check(MOX_AddAllProperties(session, &object));
        return object;
    }

    void answer(InstanceList& results) const { addResults(operation, results.release()); }

private:
    static MOX_Instance& parametersOf(MOX_Session* session, MOX_Operation* operation, const char* className)
    {
        if (operation->objects.count != 1)
            fail(MOX_INVALID_PARAMETER, "Invalid number of objects");
        const auto [result, object] =
            methodInput(session, operation, className, format("Invalid Class Name - %s class expected", className));
        if (!object)
            throw Failure{result};
        return *object;
    }

    const uint8_t* targetWwn;
    MOX_Operation& operation;
};

constexpr char notReachable[] = "Gapnl2Params - Destination not reachable.";

MOX_Instance& addAskedPort(const PortQuery& query, InstanceList& results, const std::string& port)
{
    auto& object = query.addTo(results, ZORVANT_GAPNL2_ID);
    set(query.session, object, ZORVANT_GAPNL2_INPUTPORTWWN_ID, port);
    return object;
}

void addAttached(const PortQuery& query, InstanceList& results, const std::string& port, const AttachedPort& attached)
{
    auto& object = addAskedPort(query, results, port);
    set(query.session, object, ZORVANT_GAPNL2_CONNECTEDSWITCHWWN_ID, wwnText(attached.switchName.data()));
    set(query.session, object, ZORVANT_GAPNL2_CONNECTEDPORTWWN_ID, wwnText(attached.portName.data()));
    set(query.session, object, ZORVANT_GAPNL2_PORTNUMBER_ID, attached.number);
    set(query.session, object, ZORVANT_GAPNL2_PORTTYPE_ID, attached.type);
}

void askForPort(const PortQuery& query, const Wwn& switchName, const std::string& port)
{
    const auto portName = parseWwn(port);
    if (!portName)
        query.refuseValue(ZORVANT_GAPNL2PARAMS_PORTWWN_ID, "port wwn value is incorrect ");
    const auto [status, entries] = sapi_gapnl2(seenByAdminDomain(switchName), switchName, *portName);
    if (status == QUERY_NO_SUCH_SWITCH)
        query.refuse(MOX_NO_RESOURCES, notReachable);
    if (status != 0 && status != QUERY_NOT_DECODED)
        return query.reportOperation(libraryError(MOX_NO_RESOURCES, "Gapnl2Params - Null Response."));
    InstanceList results;
    if (status == QUERY_NOT_DECODED)
        addPropertyError(query.session, addAskedPort(query, results, port), ZORVANT_GAPNL2_CONNECTEDSWITCHWWN_ID,
                         platformError(status, "No connected switch", MOX_WARNING, MOX_AREA_MOX));
    for (const auto& attached : entries)
        addAttached(query, results, port, attached);
    query.answer(results);
}

// Lists all attached ports of a switch. The reply has 4 unused bytes and the number of ports, then for each port its
// WWN, 4 unused bytes, the number of attached ports, and these.
void mox_Gapnl3(const PortQuery& query, const Wwn& switchName)
{
    constexpr size_t attachedSize = 24;
    const int32_t own = ownController();
    const int32_t controller = controllerOf(switchName);
    if (controller < 0)
        query.refuse(MOX_NO_RESOURCES, notReachable);
    if (controller == own)
        query.refuse(MOX_NO_RESOURCES, "Gapnl2Params - Source and Dest are identical.");
    const auto [status, bytes] =
        askController(controller, SAPI_ALL_ATTACHED_PORTS, RecordWriter().wwn(switchName).str());
    if (status != 0)
        query.refuse(MOX_NO_RESOURCES, "Gapnl2Params - CT Command failed.");
    if (!bytes)
        query.refuse(MOX_NO_RESOURCES, "Gapnl2Params - NULL Response from FD.");

    InstanceList results;
    RecordReader reply(*bytes);
    for (int32_t left = reply.skip(4).i32(); left > 0 && reply.ok(); --left) {
        const auto port = wwnText(reply.wwn().data());
        const int32_t count = reply.skip(4).i32();
        for (auto entry : reply.records(attachedSize, std::max(count, 0)))
            addAttached(query, results, port, {entry.wwn(), entry.wwn(), entry.i32(), entry.i32()});
    }
    if (!reply.ok())
        query.refuse(MOX_NO_RESOURCES, "Gapnl2Params - Null Response.");
    if (results.size() == 0)
        query.refuse(MOX_INVALID_CLASS, "No GAPNL2 objects present");
    query.answer(results);
}

} // namespace

MOX_Result mox_Gpl2(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    const PortQuery query(session, targetWwn, operation, "Zorvant_Gpl2Params");
    const Wwn switchName = query.switchName(ZORVANT_GPL2PARAMS_SWITCHWWN_ID);
    const auto [status, ports] = sapi_gpl2(seenByAdminDomain(switchName), switchName);
    if (status != 0)
        query.refuse(MOX_NO_RESOURCES, status == QUERY_NO_SUCH_SWITCH ? "Gpl2Params - Destination not reachable."
                                                                      : "Gpl2Params - Null Response.");
    InstanceList results;
    for (const auto& port : ports) {
        auto& object = query.addTo(results, ZORVANT_GPL2_ID);
        set(session, object, ZORVANT_GPL2_PORTNAME_ID, wwnText(port.name.data()));
        set(session, object, ZORVANT_GPL2_PORTMODULETYPE_ID, port.moduleType);
        set(session, object, ZORVANT_GPL2_PORTTXTYPE_ID, port.transmitterType);
        set(session, object, ZORVANT_GPL2_PORTTYPE_ID, port.portType);
    }
    query.answer(results);
    return success();
}

MOX_Result mox_Gapnl2(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    const PortQuery query(session, targetWwn, operation, "Zorvant_Gapnl2Params");
    const Wwn switchName = query.switchName(ZORVANT_GAPNL2PARAMS_WWNINPUTSWITCH_ID);
    const auto ports = listedTexts(query.required(ZORVANT_GAPNL2PARAMS_PORTWWN_ID, "Invalid Port Wwn"));
    if (ports.empty())
        query.refuseValue(ZORVANT_GAPNL2PARAMS_PORTWWN_ID, "Port wwn value is incorrect ");
    if (ports.size() == 1 && parseWwn(ports[0]) == Wwn{})
        mox_Gapnl3(query, switchName);
    else
        for (const auto& port : ports)
            askForPort(query, switchName, port);
    return success();
}

} // namespace mox
