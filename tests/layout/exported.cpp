// What programs and class modules of a switch exchange with the library. They were built long ago, so all of this has
// to stay as it is: the records, what the functions take and give, and the size of the data.
#include "tests/layout/statements.h"

#include <string_view>

#include <mox/distributed_chassis.h>
#include <mox/mox.h>

// ---- Records

// <mox/result.h>
SIZE(MOX_Result, 1032);
AT(MOX_Result, subcode, 4);
// The text takes the rest of the record: 1032 minus 8 leaves 1024 bytes. The functions marked r
// below return this record by value, so its size is also the room that their callers set aside.
AT(MOX_Result, text, 8);
SIZE(MOX_ErrorHalf, 1040);
AT(MOX_ErrorHalf, rc, 4);
// The description has the same 1024 bytes as the text of MOX_Result, from 8 to 1032. Two words
// follow it, which makes 1040.
AT(MOX_ErrorHalf, desc, 8);
AT(MOX_ErrorHalf, severity, 1032);
AT(MOX_ErrorHalf, area, 1036);
SIZE(mox_obj_err_t, 2080);
// The second half starts where the first one ends, and 2 times 1040 gives the 2080 above. A change
// to MOX_ErrorHalf therefore counts twice here.
AT(mox_obj_err_t, library, 1040);

// <mox/class.h>
SIZE(MOX_ClassId, 88);
AT(MOX_ClassId, name, 4);
// The name has the 41 bytes from 4 to 45. The REST name follows without a gap, so neither can be
// widened without moving what lies behind it.
AT(MOX_ClassId, restName, 45);
SIZE(MOX_ClassEntry, 24);
// The pointers in this record are 4 bytes wide, so all numbers here hold for a 32-bit build only.
// The entries stand in an array, and their size of 24 is the step from one class to the next.
AT(MOX_ClassEntry, properties, 4);
AT(MOX_ClassEntry, numProperties, 8);
AT(MOX_ClassEntry, operations, 12);
AT(MOX_ClassEntry, restExposed, 16);
AT(MOX_ClassEntry, resourceType, 20);
SIZE(MOX_OperationTable, 76);
// The table consists of 4-byte slots, so an offset divided by 4 gives the slot, counted from 0:
// deleteInstance is 5, set is 7, rename is 11 and cliUsage is 18, the last of 19. An operation put
// in between would make programs built earlier call the wrong slot.
AT(MOX_OperationTable, deleteInstance, 20);
AT(MOX_OperationTable, create, 24);
AT(MOX_OperationTable, set, 28);
AT(MOX_OperationTable, rename, 44);
AT(MOX_OperationTable, validateCache, 56);
AT(MOX_OperationTable, cliUsage, 72);

// <mox/property.h>
AT(MOX_PropertyDesc, index, 0);
AT(MOX_PropertyDesc, type, 4);
// The three names are equally wide: 8 to 116, 128 to 236 and 244 to 352 are 108 bytes each, with
// the flags and numbers in the gaps between them.
AT(MOX_PropertyDesc, name, 8);
SIZE(MOX_PropertyDesc, 356);
AT(MOX_PropertyDesc, isKey, 116);
AT(MOX_PropertyDesc, encoding, 120);
AT(MOX_PropertyDesc, isRest, 124);
AT(MOX_PropertyDesc, restName, 128);
AT(MOX_PropertyDesc, access, 236);
AT(MOX_PropertyDesc, platformMask, 240);
AT(MOX_PropertyDesc, restItemName, 244);
AT(MOX_PropertyDesc, querySupported, 352);
SIZE(MOX_Property, 32);
AT(MOX_Property, id, 0);
// The value takes the 16 bytes of MOX_Value, so 8 plus 16 gives 24, where unsupported begins. A
// wider kind of value would move that flag and enlarge each property.
AT(MOX_Property, value, 8);
AT(MOX_Property, unsupported, 24);
SIZE(MOX_Value, 16);
SIZE(MOX_ValueMapEntry, 12);
AT(MOX_ValueMapEntry, value, 4);
AT(MOX_ValueMapEntry, type, 8);
// All four array records keep their count at offset 4, behind one word; only the value map has a
// row width behind it.
AT(MOX_NumberArray, count, 4);
AT(MOX_StringArray, count, 4);
AT(MOX_InstanceArray, count, 4);
AT(MOX_ValueMapArray, count, 4);
AT(MOX_ValueMapArray, rowWidth, 8);

// <mox/request.h>
SIZE(MOX_ObjArray, 16);
AT(MOX_ObjArray, instances, 8);
AT(MOX_ObjArray, count, 12);
AT(MOX_Operation, opcode, 8);
AT(MOX_Operation, opname, 12);
AT(MOX_Operation, objects, 56);
// The two lists lie next to each other: 56 plus the 16 bytes of MOX_ObjArray gives 72. Behind the
// results, which end at 88, there are 20 more bytes up to the size of 108.
AT(MOX_Operation, results, 72);
SIZE(MOX_Operation, 108);
AT(MOX_Request, replyMarker, 0);
AT(MOX_Request, operations, 4);
AT(MOX_Request, op, 40);
// An operation is embedded in the request, and 40 plus its 108 bytes gives 148. If MOX_Operation
// grows, this offset and all those below it move.
AT(MOX_Request, auth_p, 148);
AT(MOX_Request, audit, 152);
AT(MOX_Request, majorVersion, 156);
AT(MOX_Request, minorVersion, 160);
AT(MOX_Request, restFormat, 164);
AT(MOX_Request, parentContainer, 168);
// An upper limit and not an exact size, so the tail may still change. The last offset stated is
// 168, which leaves 68 bytes for parentContainer and whatever follows it.
static_assert(sizeof(MOX_Request) <= 236); // callers provide no more
SIZE(MOX_AuthInfo, 20);
AT(MOX_AuthInfo, userRole, 8);
AT(MOX_AuthInfo, chassisRole, 12);
AT(MOX_AuthInfo, mode, 16);
SIZE(MOX_AuditData, 320);
AT(MOX_AuditData, appName, 128);
AT(MOX_RequestAttributes, txnId, 4);
AT(MOX_RequestAttributes, responseUrl, 8);
AT(MOX_RequestAttributes, opcode, 12);
AT(MOX_RequestAttributes, asyncId, 16);
AT(MOX_RequestAttributes, asyncPartialResp, 20);
AT(MOX_RequestAttributes, className, 24);
AT(MOX_RequestAttributes, opname, 28);
// The pointer opname ends at 32, so at most 24 bytes can follow it.
static_assert(sizeof(MOX_RequestAttributes) <= 56); // likewise
SIZE(MOX_ResponseAttributes, 16);
SIZE(MOX_RestLeafInfo, 56);
AT(MOX_RestLeafInfo, keyTypes, 12);
// The key types fill the 40 bytes from 12 to 52, and the count is the last word of the 56.
AT(MOX_RestLeafInfo, nameCount, 52);
SIZE(MOX_RestQueryList, 8);

// <mox/session.h>
AT(MOX_Session, majorVersion, 64);
AT(MOX_Session, minorVersion, 68);
AT(MOX_Session, eventMap, 72);
AT(MOX_Session, flags, 76);
AT(MOX_Session, responseFile, 80);
AT(MOX_Session, nothingWritten, 84);
AT(MOX_Session, objectCount, 88);
AT(MOX_Session, asyncId, 92);
AT(MOX_Session, roleTable, 96);
// The role table ends here: from 96 to 1120 it has 1024 bytes, as many as the one in
// MOX_AsyncRecord, where it runs from 2360 to 3384. The two widths have to change together.
AT(MOX_Session, queries, 1120);
AT(MOX_Session, queryCount, 1124);
AT(MOX_Session, fabricIds, 1128);
// The list of fabric ids has 64 bytes, from 1128 to 1192.
AT(MOX_Session, currentFabricId, 1192);
AT(MOX_Session, collected, 1196);
// Exact, unlike the limit for MOX_Request. Programs declare the session themselves, so the library
// must not write beyond the 1232 bytes that they were built with.
SIZE(MOX_Session, 1232);
AT(MOX_CollectedRow, row, 8);
SIZE(MOX_QueryParameter, 8);

// <mox/operation.h>
SIZE(MOX_OperationCleanup, 16);
AT(MOX_OperationCleanup, function, 8);
AT(MOX_OperationCleanup, argument, 12);
SIZE(MOX_Token, 1024);
AT(MOX_Token, length, 2);
// The header takes 4 bytes and leaves 1020 of the 1024 for the value. The length has only the 2
// bytes from 2 to 4.
AT(MOX_Token, value, 4);

// <mox/async.h>
SIZE(MOX_AsyncRecord, 3508);
AT(MOX_AsyncRecord, id, 8);
AT(MOX_AsyncRecord, requestType, 12);
AT(MOX_AsyncRecord, sequence, 16);
AT(MOX_AsyncRecord, replyStatus, 32);
AT(MOX_AsyncRecord, opcode, 48);
AT(MOX_AsyncRecord, txnType, 56);
AT(MOX_AsyncRecord, txnAction, 60);
AT(MOX_AsyncRecord, txnStatus, 64);
AT(MOX_AsyncRecord, state, 68);
AT(MOX_AsyncRecord, command, 72);
AT(MOX_AsyncRecord, appName, 117);
AT(MOX_AsyncRecord, appUser, 158);
// These texts are 41 bytes apart: 117, 158, 199 and 240. That is also the width of the name in
// MOX_ClassId, from 4 to 45, so a class name that fits there fits here.
AT(MOX_AsyncRecord, className, 199);
AT(MOX_AsyncRecord, message, 240);
// The message takes the 2072 bytes from 240 up to here, more than half of the record.
AT(MOX_AsyncRecord, format, 2312);
AT(MOX_AsyncRecord, methodName, 2316);
AT(MOX_AsyncRecord, roleTable, 2360);
AT(MOX_AsyncRecord, pid, 3384);
AT(MOX_AsyncRecord, environment, 3388);
// The environment is embedded at 3388, and its 112 bytes end at 3500. The flags and what follows
// them have the last 8 bytes.
AT(MOX_AsyncRecord, sessionFlags, 3500);
SIZE(MOX_Environment, 112);
AT(MOX_Environment, address, 41);
// The address has the 40 bytes from 41 to 81, and the role at most 23, up to 104.
AT(MOX_Environment, role, 81);
AT(MOX_Environment, adminDomain, 104);
AT(MOX_Environment, interface, 108);
AT(MOX_ActiveTxn, id, 0);

// <mox/cache.h>
SIZE(MOX_CacheProvider, 88);
AT(MOX_CacheProvider, objectName, 16);
// The object name has at most 44 bytes, from 16 to 60, and the class for change notices at most
// 24, up to the partition at 84.
AT(MOX_CacheProvider, scnClass, 60);
AT(MOX_CacheProvider, partitionId, 84);
SIZE(MOX_CacheCallbacks, 12);
AT(MOX_CacheCallbacks, update, 4);
// The last of three callbacks of 4 bytes each, which makes the 12 of the record.
AT(MOX_CacheCallbacks, checkChange, 8);
SIZE(MOX_CacheSettings, 20);
AT(MOX_CacheSettings, directory, 8);
AT(MOX_CacheSettings, globalCheck, 16);

// <mox/agents.h>
SIZE(MOX_ThreadRecord, 340);

// <mox/plugin_kit/admin_domains.h>
SIZE(MOX_UserADInfo, 608);
AT(MOX_UserADInfo, adIds, 12);
// The ids before it take 256 bytes, from 12 to 268, and the name itself 64, up to 332.
AT(MOX_UserADInfo, homeADName, 268);
AT(MOX_UserADInfo, adNameList, 332);
AT(MOX_UserADInfo, adIdList, 336);
AT(MOX_UserADInfo, vfCount, 340);
AT(MOX_UserADInfo, vfIds, 344);
// The last word of the record: 604 plus 4 gives 608. The ids before it have 260 bytes from 344 on.
AT(MOX_UserADInfo, vfRoleList, 604);

// <mox/platform.h>
AT(MOX_QMTPortList, count, 4);
AT(MOX_QMTPortList, items, 8);
SIZE(MOX_TQSlotRange, 4);
SIZE(MOX_TQIndexRange, 6);
// A size of 6 is possible only with an alignment of at most 2 bytes, so no member here can be a
// 4-byte integer without packing.
AT(MOX_TQIndexRange, indexStart, 2);
SIZE(MOX_TQPortSelection, 40);
AT(MOX_TQPortSelection, allPorts, 36);

// <mox/support_upload.h>
SIZE(VQConfig, 552);
AT(VQConfig, ownedFields, 4);
AT(VQConfig, period, 8);
AT(VQConfig, startTime, 12);
AT(VQConfig, port, 16);
AT(VQConfig, collectionHour, 20);
AT(VQConfig, collectionMinute, 24);
AT(VQConfig, server, 28);
// The server has 100 bytes, the user 65 and the password 32. The proxy repeats these widths
// further down, with 280, 380, 445 and 477 as its borders.
AT(VQConfig, user, 128);
AT(VQConfig, password, 193);
AT(VQConfig, startDate, 225);
// Both sets of features are 8 bytes wide, at 248 and 256. The functions that get and set them
// below therefore have the kind l and not i.
AT(VQConfig, features, 248);
AT(VQConfig, userFeatures, 256);
AT(VQConfig, endTimePeriod, 264);
AT(VQConfig, retryTime, 268);
AT(VQConfig, proxyPort, 272);
AT(VQConfig, proxyProtocol, 276);
AT(VQConfig, proxyServer, 280);
AT(VQConfig, proxyUser, 380);
AT(VQConfig, proxyPassword, 445);
AT(VQConfig, groupTag, 477);
// The group tag ends here at the latest, after 67 bytes from 477 on, and 8 bytes remain up to 552.
AT(VQConfig, proxyUnchecked, 544);
SIZE(VqMetaMapEntry, 1072);
// The bits take the last 8 bytes, so 1064 plus 8 gives 1072.
AT(VqMetaMapEntry, bits, 1064);
SIZE(VqDiagRequest, 47432);
AT(VqDiagRequest, schemaUrl, 55);
AT(VqDiagRequest, streamAddress, 983);
AT(VqDiagRequest, streamCertificate, 1096);
// Only the last 16 bytes are left for the passes; nearly all of this large record lies before
// them.
AT(VqDiagRequest, passes, 47416);
SIZE(VqUploadRequest, 1424);
AT(VqUploadRequest, user, 128);
AT(VqUploadRequest, password, 256);
// User and password have 128 bytes each, from 128 and 256 on, and the directory has 1024, up to
// the protocol at 1408.
AT(VqUploadRequest, directory, 384);
AT(VqUploadRequest, protocol, 1408);
AT(VqUploadRequest, port, 1420);

// <mox/web_front_end.h>
SIZE(MgmtAppConfig, 28);
AT(MgmtAppConfig, restDisabled, 4);
// The stated members are 4 bytes apart, and seven words make up the 28 bytes.
AT(MgmtAppConfig, effectiveProtocol, 8);
AT(MgmtAppConfig, restOverHttp, 12);
AT(MgmtAppConfig, keepAliveDisabled, 16);
AT(MgmtAppConfig, keepAliveTimeout, 20);
AT(MgmtAppConfig, nonAdminAccess, 24);

// <mox/app_registry.h>
SIZE(rte_info_t, 771);
SIZE(feature_info_t, 1036);
AT(feature_info_t, status, 1032);
SIZE(app_info_t, 1808);
// The feature begins at 772, the next multiple of 4 after the 771 bytes of rte_info_t. With the
// 1036 bytes of feature_info_t it ends at 1808, the size of the whole.
AT(app_info_t, feature, 772);
SIZE(data_model_t, 1304);
AT(data_model_t, major, 776);
AT(data_model_t, mofFile, 788);
// The file name before it has the 257 bytes from 788 to 1045. The class name starts right behind
// it, at an odd offset.
AT(data_model_t, topLevelClass, 1045);

// <mox/crypto.h>
SIZE(TemplateOption, 72);
AT(TemplateOption, value, 68);
SIZE(TemplateGroup, 740);
AT(TemplateGroup, validate, 8);
AT(TemplateGroup, apply, 12);
AT(TemplateGroup, verify, 16);
// The options take the 720 bytes from 20 to 740, which is room for ten records of 72 bytes. An
// eleventh would change the group and with it TDefGrps below.
AT(TemplateGroup, options, 20);
AT(TemplateTransferArgs, user, 20);

// <mox/ethernet.h>
AT(MOX_CeeInterface, mode, 12);
AT(MOX_CeeInterface, layer2Type, 20);

// <mox/monitoring.h>
SIZE(MOX_ProfileDescription, 3076);
// The description is split near its middle: 1540 bytes lie before the use case and 1536 from there
// to the end.
AT(MOX_ProfileDescription, useCase, 1540);

// ---- Functions
//
// The kind of the result, and in brackets those of the arguments: p pointer, i integer of up to 32 bits, l of 64,
// r MOX_Result, e mox_obj_err_t, v nothing, . further arguments

template <class T>
constexpr char kind()
{
    // The record types have kinds of their own because a result of that size comes back in memory
    // that the caller provides. A program that expects another kind of result would pass its
    // arguments differently.
    if (std::is_void_v<T>)
        return 'v';
    if (std::is_same_v<T, MOX_Result>)
        return 'r';
    if (std::is_same_v<T, mox_obj_err_t>)
        return 'e';
    // These branches are chosen at compile time so that sizeof is not applied to void, which has
    // no size. Function pointers count as p, and bool and enumerations as integers.
    if constexpr (std::is_pointer_v<T>)
        return 'p';
    else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
        return sizeof(T) > 4 ? 'l' : 'i';
    // No string below contains this character, so a reference, a floating-point number or another
    // record passed by value fails its assertion.
    return '?';
}
// Takes the result and the arguments from the type of a function pointer and spells them as one
// string. For a function that returns a MOX_Result and takes two pointers and an int it compares
// with "r(ppi)". The parameter has no name because the pointer serves only for its type.
template <class R, class... A>
constexpr bool has(R (*)(A...), std::string_view kinds)
{
    // The array has no terminating zero, so its length has to be passed along. Without arguments
    // the pack is empty, and the result is, for example, "r()".
    const char own[]{kind<R>(), '(', kind<A>()..., ')'};
    return kinds == std::string_view(own, sizeof own);
}
// A function with further arguments has another type and does not match the template above. Its
// dot stands behind the named arguments, as in "v(pp.)".
template <class R, class... A>
constexpr bool has(R (*)(A..., ...), std::string_view kinds)
{
    const char own[]{kind<R>(), '(', kind<A>()..., '.', ')'};
    return kinds == std::string_view(own, sizeof own);
}
// Casts a null pointer to the type of the function, so the check runs while compiling and calls
// nothing. It sees only kinds: a pointer to another type, or two swapped pointers, give the same
// string and pass unnoticed.
#define TAKES(name, kinds) static_assert(has(static_cast<decltype(&name)>(nullptr), kinds))

// <mox/class.h>
TAKES(MOX_getClassByName, "p(p)");
TAKES(MOX_getClassByRestName, "p(p)");
TAKES(MOX_getClassName, "p(p)");
TAKES(MOX_getPropertyIdByName, "p(pp)");

// <mox/instance.h>
TAKES(MOX_AllocInstance, "r(pppp)");
TAKES(MOX_FreeInstance, "r(pp)");
// The integer makes this one differ from MOX_FreeInstance. A caller that leaves it out would still
// link with a C name, so the string is what keeps the two apart.
TAKES(MOX_FreeInstances, "r(ppi)");
TAKES(MOX_FreeObjectContents, "r(pp)");
TAKES(MOX_FreeProperties, "r(pp)");
TAKES(MOX_CloneObject, "r(ppp)");
TAKES(MOX_AddProperty, "r(ppp)");
TAKES(MOX_AddAllProperties, "r(pp)");
TAKES(mox_AddPropertiesFromMetaData, "r(ppi)");
TAKES(MOX_GetProperty, "r(pppp)");
TAKES(MOX_GetNextProperty, "r(ppp)");
TAKES(MOX_GetNewKeyProperty, "r(pppp)");
TAKES(mox_AddNewKeyProperty, "r(pppp)");
TAKES(mox_NewPropListToArray, "r(pp)");
TAKES(freePropertyValue, "v(p)");
TAKES(mox_FreeValueMapArray, "v(p)");
TAKES(mox_FreeValueMapList, "v(p)");
TAKES(mox_FreeUint64Array, "v(p)");
TAKES(mox_FreeStringArray, "v(p)");
TAKES(mox_freeArrayValue, "v(p)");
TAKES(mox_getArraySize, "i(p)");
TAKES(mox_printArrayElement, "i(ppi)");
TAKES(copyProperty, "i(pp)");
TAKES(freeProperty, "v(p)");
TAKES(mox_getClassName, "p(p)");
TAKES(mox_getNumberOfProperties, "i(p)");
TAKES(mox_getNumberOfKeyProperties, "i(p)");
TAKES(mox_getNumberOfNonKeyProperties, "i(p)");
TAKES(isKeyProperty, "i(p)");
TAKES(mox_isArrayType, "i(i)");
TAKES(mox_propertyTypeToString, "v(ppi)");
TAKES(mox_printObject, "v(pp)");
TAKES(MOX_AddError, "r(ppipp)");
TAKES(MOX_AddPropertyError, "r(ppp)");
TAKES(MOX_GetPropertyError, "r(pppp)");
TAKES(MOX_GetNextPropertyError, "r(pppp)");
TAKES(MOX_GetObjError, "r(pppp)");
TAKES(MOX_CheckErrors, "i(ppippi)");
TAKES(moxErrorToStr, "v(ppi)");
TAKES(mox_getCamelCase, "i(pp)");
TAKES(mox_getKebabCase, "i(pp)");

// <mox/operation.h>
TAKES(MOX_Initialize, "r(pppp)");
// No arguments, yet the result is still a whole MOX_Result.
TAKES(MOX_Cleanup, "r()");
TAKES(mox_initCache, "i()");
// The dot stands for the further arguments behind the five named ones, so the string belongs to
// the second form of has().
TAKES(moxDbgPrint, "i(pippp.)");
TAKES(esm_trace, "v()");
TAKES(MOX_GetInstance, "r(ppp)");
// Reading and changing one object has three pointers, which installed.cpp fills with the session,
// the WWN and the object. Enumerating below takes four, and the associated operations take five.
TAKES(MOX_SetInstance, "r(ppp)");
TAKES(MOX_CreateInstance, "r(ppp)");
TAKES(MOX_DeleteInstance, "r(ppp)");
TAKES(MOX_RenameInstance, "r(ppp)");
TAKES(MOX_EnumerateInstances, "r(pppp)");
TAKES(MOX_EnumerateInstanceKeys, "r(pppp)");
TAKES(MOX_EnumerateSelectedInstances, "r(ppppp)");
TAKES(MOX_EnumerateAssociatedInstances, "r(ppppp)");
TAKES(MOX_EnumerateAssociatedInstanceKeys, "r(ppppp)");
TAKES(MOX_CreateAssociatedInstances, "r(ppppp)");
TAKES(MOX_DeleteAssociatedInstances, "r(ppppp)");
TAKES(MOX_SetAssociatedInstance, "r(ppppp)");
TAKES(MOX_GetAssociatedInstance, "r(ppppp)");
TAKES(mox_setToken, "r(ipi)");
TAKES(MOX_ValidateCache, "r(ppp)");
TAKES(MOX_IsAccessAllowed, "r()");
TAKES(mox_DefaultEnumerateInstances, "r(pppp)");
TAKES(mox_DefaultEnumerateAssociatedInstances, "r(ppppp)");
TAKES(mox_AddEnumerateError, "r(ppppip)");
TAKES(mox_AddEmptyList, "r(pppp)");
TAKES(mox_addNVData, "i(ppp)");
TAKES(mox_getNVData, "p(p)");
TAKES(mox_addOperationCleanup, "i(p)");
TAKES(mox_doOperationCleanup, "i()");
TAKES(mox_getEventTs, "i(pi)");

// <mox/keys.h>
TAKES(mox_CreateSwitchObjectKeys, "r(pppp)");
TAKES(mox_CreateConfigureSwitchObjectKeys, "r(pppp)");
TAKES(mox_CreatePortObjectKeys, "r(pppp)");

// <mox/request.h>
TAKES(mox_xmlHandler, "r(ppipppppp)");
// The nine kinds can be read off the call in day.cpp: session, document, its length as the only
// integer, then the reply, the address of its length, the WWN, the sender, a null pointer and the
// attributes.
TAKES(mox_jsonHandler, "r(ppipppppp)");
TAKES(mox_syncHandler, "r(ppipppppp)");
// One pointer fewer than mox_xmlHandler, so the two cannot stand in for each other. The JSON pair
// has nine arguments each.
TAKES(xml_handler, "r(ppippppp)");
TAKES(json_handler, "r(ppipppppp)");
TAKES(MOX_ProcessXMLRequestThruMoxd, "r(pipipp)");
TAKES(isMOXDContextRequired, "i(p)");
TAKES(MOX_DecodeXML, "r(ppipp)");
TAKES(MOX_EncodeXML, "r(pppp)");
// One pointer more than MOX_DecodeXML, which takes session, text, length, WWN and request, as
// xml_fuzz.cpp shows.
TAKES(MOX_DecodeJSON, "r(ppippp)");
TAKES(MOX_EncodeJSON, "r(pppp)");
TAKES(MOX_GetRestKeyPropvalues, "i(ppp)");
TAKES(mox_ExecuteOpCode, "r(pppp)");
TAKES(mox_FreeRequest, "v(pp)");
TAKES(mox_getRequestAttributes, "r(ppp)");
TAKES(mox_getRequestAttributes_js, "i(ppp)");
TAKES(mox_getResponseAttributes, "r(ppp)");
TAKES(MOX_ParseAuditFromReq, "r(ppipp)");
TAKES(mox_validate_rest_method, "i(pppipii)");
TAKES(MOX_GetSupportedMethods, "i(ppipipi)");
TAKES(mox_rest_validate_queryparam, "i(pppp)");
TAKES(MOX_AllocFileWriteInstance, "r(pppp)");
TAKES(MOX_FreeFileWriteInstance, "r(pp)");
TAKES(MOX_FileWriteInstance, "i(pp)");
TAKES(MOX_FilePrint, "i(ppi)");
TAKES(get_file_response, "p(pp)");

// <mox/platform.h>
TAKES(MOX_IsValidIPV4, "i(p)");
TAKES(MOX_IsValidIPV6AddressPrefix, "i(pi)");
TAKES(MOX_IsValidAddressPrefix, "i(p)");
TAKES(MOX_IsValidAddress, "i(p)");
TAKES(validateDNSName, "i(p)");
TAKES(verify_ipaccess, "i(pp)");
TAKES(MOXQMTPortListParser, "p(pip)");
TAKES(MOXaddToPortlist, "i(pp)");
TAKES(MOXFreeQMTPortList, "v(p)");
TAKES(MOX_TQSlotPortListParser, "i(pp)");
TAKES(MOX_TQIndexPortListParser, "i(pp)");

// <mox/async.h>
TAKES(mox_notifyAsyncHandler, "i(ppp)");
TAKES(mox_scheduleAsyncRequest, "i(ppp)");
TAKES(mox_scheduleTxnRequest, "i(ppp)");
TAKES(mox_getAsyncStatus, "i(ppp)");
TAKES(mox_setAsyncStatus, "i(ppp)");
TAKES(mox_abortAsyncOperation, "i(ppp)");
TAKES(mox_getTxnMaxSeqNum, "i(ppp)");
TAKES(mox_FinishADTxnCommit, "i(pp)");
TAKES(mox_getTxnIdFromPid, "i(ppp)");
TAKES(mox_getId, "i(p)");
TAKES(mox_get_static_asyncId, "i(p)");
TAKES(is_mox_static_asyncId, "i(ip)");
TAKES(is_mox_file_async_response, "i(p)");
// The nine arguments of mox_jsonHandler with one more integer at the end.
TAKES(mox_asyncHandler, "r(ppippppppi)");
TAKES(mox_txnHandler, "r(ppippp)");
TAKES(mox_cliAsyncHandler, "r(pppp)");
TAKES(getAsyncId, "r(ppip)");
TAKES(mox_getSequenceNum, "r(ppip)");
TAKES(mox_createAsyncResponseObject, "r(ppp)");
TAKES(mox_createTxnResponseObject, "r(ppp)");
TAKES(mox_enumerateTxnResponseObject, "r(ppp)");
TAKES(mox_startTxn, "i(ippi)");
// Starting, stopping, committing and saving a transaction share the same kinds, so a mix-up among
// the four would not be found here.
TAKES(mox_stopTxn, "i(ippi)");
TAKES(mox_commitTxn, "i(ippi)");
TAKES(mox_saveTxn, "i(ippi)");
TAKES(mox_getActiveTxn, "i(ip)");
TAKES(mox_commitCompleteTxn, "i(i)");
TAKES(mox_getTxnType, "i(p)");
TAKES(mox_getTxnAction, "i(p)");
TAKES(mox_getTxnSource, "i(p)");
TAKES(mox_save, "i(ipi)");
TAKES(mox_retrieve, "i(ipp)");
TAKES(mox_remove, "i(i)");
// The sequence functions take one more integer than mox_save, mox_retrieve and mox_remove,
// directly behind the first.
TAKES(mox_saveSequence, "i(iipi)");
TAKES(mox_retrieveSequence, "i(iipp)");
TAKES(mox_removeSequence, "i(ii)");
TAKES(mox_saveFileToDir, "i(pppi)");
TAKES(mox_retrieveFileFromDir, "i(pppp)");
TAKES(mox_removeFileFromDir, "i(pp)");
TAKES(mox_system, "i(ppp)");

// <mox/cache.h>
TAKES(initCacheEngine, "i(p)");
TAKES(registerCacheProvider, "i(pp)");
TAKES(startCacheEngine, "i()");
TAKES(UnregisterCacheProvider, "i(p)");
TAKES(stopCacheEngine, "i()");
TAKES(cacheProcessScn, "i(p)");
TAKES(getCache, "i(ppppp)");
TAKES(setCache, "i(pppi)");
TAKES(initCache, "i()");
TAKES(dumpCacheTable, "v()");
TAKES(mox_intCompare, "i(pp)");

// <mox/records.h>
TAKES(mox_switchVersionInitialize, "i()");
TAKES(mox_switchVersionSet, "i()");
TAKES(mox_switchVersionGet, "i(ipp)");
TAKES(mox_switchVercionSCNSet, "i(p)");
TAKES(mox_HAscnHandleForVersion, "i(p)");
TAKES(checkHAtoRestart, "i(i)");
TAKES(mox_init_cache_isw_port_details, "i()");
TAKES(mox_get_isw_port_details, "i(ip)");
TAKES(mox_uninit_isw_port_details, "v()");
TAKES(mox_init_esm_portcfg, "i()");
TAKES(mox_get_esm_portcfg, "i(ip)");
TAKES(mox_uninit_esm_portcfg, "v()");

// <mox/agents.h>
TAKES(getPortDynamicmapping, "i()");
TAKES(getSnmpPort, "i(iipp)");
TAKES(getRelativePort, "i(ipp)");
TAKES(getNextRelativePort, "i(ppp)");
TAKES(snmp_getFwdlStatus, "i()");
TAKES(mox_set_TQ_status, "v(i)");
TAKES(mox_get_TQ_status, "i()");
TAKES(getFPIState, "i(p)");
TAKES(setDeviceKey, "i(p)");
TAKES(setReportInterval, "i(i)");
TAKES(setscgconfig, "i(p)");
TAKES(getReportInterval, "i()");
TAKES(updateMoxThread, "i(p)");
TAKES(sendKafkaHandler, "i()");
TAKES(isSwitchEncryptionCapable, "i()");

// <mox/ag_vf.h>
TAKES(mox_GetAGNPortObject, "r(ppi)");
TAKES(mox_SetAGNPortObject, "r(ppi)");
TAKES(mox_GetAGFPortObject, "r(ppi)");
TAKES(mox_SetAGFPortObject, "r(ppi)");
TAKES(disableSwitches, "v()");
TAKES(IsPortFCMember, "i(pi)");
TAKES(getGigetype, "i(piiii)");

// <mox/app_registry.h>
TAKES(addAppRegistry, "i(ppi)");
TAKES(getRteInfoByID, "i(pp)");
TAKES(getFeatureInfoByID, "i(ip)");
TAKES(getModelInfoByID, "i(ppiii)");
TAKES(getAllRteInfo, "i(pp)");
TAKES(getAllAppInfo, "i(pp)");
TAKES(getAllAppInfoByRteId, "i(ppp)");
TAKES(getAllModelInfo, "i(pp)");
TAKES(getAllModelInfoByAppID, "i(ipp)");
TAKES(free_app_registry, "v(p)");
TAKES(free_data_model, "v(p)");
TAKES(test_init_registry, "v()");
TAKES(alloc_app_info, "p(pppippppi)");
TAKES(clone_app_info, "p(p)");
TAKES(alloc_data_model, "p(ipppiiipp)");
TAKES(clone_data_model, "p(p)");
TAKES(createDataModelList, "p(pi)");
TAKES(appGetNodeByID, "p(pi)");
// The functions ending in _int have the same kinds as their namesakes above. If one of a pair
// changes, look at the other as well.
TAKES(getRteInfoByID_int, "i(pp)");
TAKES(getFeatureInfoByID_int, "i(ip)");
TAKES(getModelInfoByID_int, "i(ppiii)");
TAKES(getAllRteInfo_int, "i(pp)");
TAKES(getAllAppInfo_int, "i(pp)");
TAKES(getAllAppInfoByRteId_int, "i(ppp)");
TAKES(getAllModelInfo_int, "i(pp)");
TAKES(getAllModelInfoByAppID_int, "i(ipp)");

// <mox/chassis.h>
TAKES(MOX_SetChassisName, "e(p)");
TAKES(checkFwVersionOnCP, "i()");
TAKES(firmware_strnchr, "p(pii)");
TAKES(get_ron, "i()");
TAKES(convSensorTypeToString, "p(p)");

// <mox/crypto.h>
TAKES(secCryptoSystemConfig, "i(iip)");
TAKES(countAlg, "i(pi)");
TAKES(IS_GRP_VALID, "i(p)");
TAKES(IS_OPT_VALID, "i(pp)");
TAKES(cryptoCfgApplyData, "i(p)");
TAKES(cryptoCfgVerifyData, "i(ppp)");
TAKES(cryptoErrMsgDisplay, "v(pi)");
TAKES(cryptoErrMsgFree, "v(pi)");
TAKES(cryptoFinal, "v(ii)");
TAKES(cryptoCfgChange, "i(ppp)");
TAKES(isValidTemplateName, "i(p)");
TAKES(isUserTempName, "i(p)");
TAKES(isValidInputArgs, "i(p)");
TAKES(mox_CreateSecCryptoTemplateObjectKeys, "r(ppp)");
TAKES(mox_SecurityComplianceOperation, "r(ppp)");

// <mox/ethernet.h>
TAKES(mox_get_fcoe_errstr, "e(i)");
// Returns the double error record of 2080 bytes by value, not a pointer to a text, although the
// name ends in errstr.
TAKES(mox_get_dce_errstr, "e(i)");
// A 64-bit result, which a 32-bit program takes from two registers. Narrowed to an int it would
// have the kind i and fail here.
TAKES(getCEEPortSpeed, "l(i)");
TAKES(get_mode_string, "p(i)");
TAKES(get_L2Type_string, "p(p)");
TAKES(dce_macprint, "p(pp)");
TAKES(moxd_ipi_send_req, "i(ii)");
TAKES(getAllCEEPhyTEInterface, "i(p)");
TAKES(mox_SetFcoePropertiesOnLAG, "i(ppppiiipi)");
TAKES(mox_get_fclag_bl_id, "i(pip)");
TAKES(mox_SetLLDPStatsInstance, "r(pp)");
TAKES(mox_SetLLDPNbrInstance, "r(pp)");

// <mox/fabric.h>
TAKES(mox_VisibleADList, "r(ppppp)");
TAKES(mox_GetVirtualSwitchFCPortInstance, "r(ppp)");

// <mox/fcr.h>
TAKES(mox_CreatePhantomPortObjectKeys, "r(pppp)");
TAKES(mox_AddPhantomPortAttributes, "r(pppp)");
TAKES(mox_CreateLsanDeviceObject, "r(ppipp)");

// <mox/ficon.h>
TAKES(setPortNameList, "i(pp)");
TAKES(mox_NVEncodeCUPInstance, "r(pppppp)");
TAKES(mox_NVEncodeErr, "r(ppp)");

// <mox/identity.h>
TAKES(radiusNameValid, "i(ppip)");
TAKES(tacacsNameValid, "i(ppip)");
TAKES(ldapNameValid, "i(ppip)");
TAKES(localAdirEnableRequested, "r(pppppp)");
TAKES(mox_CreateIPSecPolicyKeys, "r(ppp)");

// <mox/logging.h>
TAKES(__log_init__, "i()");
TAKES(get_msg_count, "i(p)");
// Takes no session, unlike most functions with this result.
TAKES(mox_ClearAuditLogInstances, "r()");
TAKES(get_auditm_reserved, "i(pii)");
TAKES(get_totalslots, "i()");
TAKES(check_portwwn, "i(p)");
TAKES(mox_SetSysMonitorInstance, "r(ppp)");

// <mox/maintenance.h>
TAKES(mox_ConfigDownloadOp, "r(ppp)");
TAKES(mox_populate_slotbitmap, "i(pp)");
TAKES(mox_getSanityState, "i(ppppiip)");
TAKES(mox_getFdbData, "i(ippi)");

// <mox/metadata.h>
TAKES(mox_getPropertyByName, "p(pp)");
TAKES(mox_getPropertyByRestName, "p(pp)");
TAKES(mox_getPropertyByClassRestName, "p(pp)");
TAKES(mox_is_valid_local_class, "r(p)");

// <mox/monitoring.h>
TAKES(mox_pelkcfg_set_keyprop, "r(ppp)");
TAKES(mox_fill_fpi_policy_prop, "r(pppip)");
TAKES(mox_fill_fpi_action_prop, "r(pppip)");
TAKES(mox_fill_fpi_not_supported, "r()");
TAKES(mox_fillBriefStats, "r()");
TAKES(mox_fillR4BriefStats, "r(ppip)");
TAKES(mox_CreateTopTalkingFlows, "r(pppp)");
TAKES(handlePorterr, "i()");
TAKES(mox_free_associate_obj, "v(pp)");
TAKES(mox_GetPGStateInstance, "r(ppp)");
TAKES(mox_GetThresholdInstance, "r(ppp)");
TAKES(mox_EnumerateThresholdInstances, "r(pppp)");

// <mox/plugin_kit/admin_domains.h>
TAKES(getMyADName, "i(pi)");
TAKES(getADName, "i(ipi)");
TAKES(getDefinedADName, "i(ipi)");
TAKES(getEffectiveADList, "i(pi)");
TAKES(getDefinedADList, "i(pi)");
TAKES(getDefinedADIDList, "i(pi)");
TAKES(getUserADInfo, "i(pp)");
TAKES(getADIdList, "i(p)");
TAKES(getADNameList, "i(ipp)");
TAKES(getVFRoleList, "i(pipp)");
TAKES(getRoleStr, "v(ip)");
TAKES(mox_is_root_user, "i()");
TAKES(current_setting, "p()");

// <mox/plugin_kit/extension.h>
TAKES(for_each_GigE_port, "r(ppp)");
TAKES(getNextGigePort, "i(i)");
TAKES(createFCIPPortStatsObjectKeys, "r(pppiii)");
TAKES(mox_esmtcp_operation_mode, "p(i)");
TAKES(mox_esm_hacfg_ntos, "p(i)");
TAKES(mox_esm_dp_state_ntos, "p(i)");
TAKES(mox_esm_dp_hastate_ntos, "p(i)");
TAKES(mox_esm_hclstage_ntos, "p(i)");
TAKES(mox_esm_dpcom_ntos, "p(i)");
TAKES(mox_esm_qos_str, "p(i)");
TAKES(mox_esm_arl_type, "p(i)");
TAKES(mox_esm_tnlcir_op_status, "p(i)");
TAKES(mox_esm_llalg_ntos, "p(i)");
TAKES(mox_esm_ntos_peerboardtype, "p(i)");
TAKES(mox_esm_cir_admin_status_ntos, "p(i)");
TAKES(mox_esm_arl_algo_ntos, "p(ipp)");
// Has two pointers behind the number, as mox_esm_arl_algo_ntos does, while the other functions
// ending in _ntos take the number alone.
TAKES(mox_esm_compression_ntos, "p(ipp)");
TAKES(mox_get_hacfg_val, "i(p)");
TAKES(mox_get_qos_val, "i(p)");

// <mox/plugin_kit/ports.h>
TAKES(mox_GetPortList, "i(ppp)");
TAKES(getMasterPortNum, "i(ip)");
TAKES(getPortSpeedFromCap, "i(p)");
TAKES(portsupspeed, "v(ipi)");
TAKES(isValidEE, "i(p)");
TAKES(get_npivlimit, "i(p)");
TAKES(set_npivlimit, "i(i)");
TAKES(clearNFMapping, "i(ipi)");
TAKES(mox_GetISLList, "i(ppp)");
TAKES(mox_GetISLValues, "i(pipppppp)");
TAKES(mox_GetISLAttribs, "i(ipppppp)");

// <mox/plugin_kit/switch.h>
TAKES(isFCRSupported, "i()");
TAKES(isFCREnabled, "i()");
TAKES(isFCoEEnabled, "i()");
TAKES(isFiconDisabledBlade, "i(i)");
TAKES(MOX_essGetIsFeatureSupported, "i(iii)");
TAKES(mox_Fid2Swno, "i(i)");
TAKES(getSwitchEnclosureModel, "i(pi)");
TAKES(getTraceDumpTime, "i()");
TAKES(mox_getAllEmObjects, "i(p)");
TAKES(for_each_object, "i(pip)");
TAKES(getSensorByIndex, "i(pii)");
TAKES(mox_getEthernetPortLinkState, "i(pi)");
TAKES(mox_getEthernetPortLinkSpeed, "i(pi)");
TAKES(getSwitchIpAddressV6, "i(ipipii)");
TAKES(getSwitchIpAddressV6Only, "i(ipi)");
TAKES(preferredServerAddress, "i(p)");
TAKES(getNonDeprecatedIPV6Addrs, "i(p)");
TAKES(mox_vyx_validation_csctl, "i(ipi)");
TAKES(mox_get_csctl, "i()");
TAKES(configSystemReboot, "i()");

// <mox/plugin_kit/values.h>
TAKES(mox_validate_strtol, "i(pppppiip)");
TAKES(parse_url, "i(pppppppii)");
// The second function with further arguments, after moxDbgPrint; only the two pointers before them
// are fixed.
TAKES(mox_xml_error2, "v(pp.)");
TAKES(printTimeStr, "i()");

// <mox/port_texts.h>
TAKES(getStrTypeFromPortScn, "p(i)");
TAKES(segReasonPrt, "i(ipii)");
TAKES(segDetReasonPrt, "i(ipiii)");

// <mox/ports.h>
TAKES(mox_EnumerateGigeMediaInstanceKeys, "r(pppp)");
TAKES(mox_CreateTEMediaObjectWithKeys, "r(ppip)");
TAKES(mox_SetTrunkAreaInstance, "r(pp)");
TAKES(getPortListTA, "i(ppp)");
TAKES(fabSetIpcTimeout, "p(p)");

// <mox/security_policies.h>
TAKES(initIPFilterPolicyCfg, "i()");
TAKES(ipfilterTxn, "i(pppii)");
TAKES(ipfilterAbort, "i(pp)");

// <mox/snmp.h>
TAKES(seclevelfromstring, "i(p)");
TAKES(getSeverityValue, "i(p)");
TAKES(getAuthProtocolValue, "i(p)");
TAKES(getPrivProtocolValue, "i(p)");
TAKES(getSeverityName, "p(i)");
TAKES(getAuthProtocol, "p(i)");
TAKES(getPrivProtocol, "p(i)");
TAKES(moxSetSnmpEngineId, "i(pip)");
TAKES(mox_CreateSNMPACLInstance, "r(ppp)");
TAKES(mox_DeleteSNMPACLInstance, "r(ppp)");
TAKES(mox_CreateSNMPV1TrapInstance, "r(ppp)");
TAKES(mox_DeleteSNMPV1TrapInstance, "r(ppp)");
TAKES(mox_CreateSNMPV3TrapInstance, "r(ppp)");
TAKES(mox_DeleteSNMPV3TrapInstance, "r(ppp)");

// <mox/statistics.h>
TAKES(dump_wyr_port_perf_file, "i()");
TAKES(dump_wyr_port_stats_file, "i()");
TAKES(dump_wyr_tw_port_stats_file, "i()");
TAKES(dump_wyr_to_pg_stats_file, "i()");
TAKES(wyrdc_lib_dump_port_perf_json_file, "i()");
TAKES(simulate_wyr_cpu_busy_tm, "i(ii)");

// <mox/support_upload.h>
TAKES(getVQConfigBM, "i(pi)");
TAKES(getVQConfig, "i(p)");
TAKES(setVQConfig, "i(pi)");
TAKES(set_defaultVQConfig, "i()");
TAKES(vqConfigDefault, "i()");
TAKES(getVQState, "i()");
TAKES(getVQPeriod, "i()");
TAKES(getVQStartTime, "i()");
TAKES(getVQPort, "i()");
TAKES(getVQCfgSourceBM, "i()");
TAKES(getVQProxyPort, "i()");
TAKES(getVQProxyProtocol, "i()");
TAKES(getVQRetrytime, "i()");
TAKES(getVQEndtimeperiod, "i()");
// Gives back all 64 bits, as wide as the features in VQConfig. The other getters of single numbers
// in this group return an i.
TAKES(getVQFeature, "l()");
TAKES(getVQUserFeature, "l()");
TAKES(getVQServer, "i(p)");
TAKES(getVQProxyServer, "i(p)");
TAKES(getVQStartDate, "i(p)");
TAKES(getVQGrouptag, "i(p)");
TAKES(getVQCollectionStartTime, "i(p)");
TAKES(getVQUserPass, "i(pp)");
TAKES(getVQProxyUserPass, "i(pp)");
TAKES(getVQUserConfig, "i(p)");
TAKES(setVQState, "i(i)");
TAKES(setVQPeriod, "i(i)");
TAKES(setVQStartTime, "i(i)");
TAKES(setVQPort, "i(i)");
TAKES(setVQCfgSourceBM, "i(i)");
TAKES(setVQProxyPort, "i(i)");
TAKES(setVQProxyProtocol, "i(i)");
TAKES(setVQRetrytime, "i(i)");
TAKES(setVQEndtimeperiod, "i(i)");
// The only argument is 64 bits wide and fills two words on this platform. If it shrank to an int,
// programs built earlier would still pass two.
TAKES(setVQFeature, "i(l)");
TAKES(setVQUserFeature, "i(l)");
TAKES(setVQServer, "i(p)");
// Takes an integer besides the text, which setVQServer does not.
TAKES(setVQProxyServer, "i(pi)");
TAKES(setVQStartDate, "i(p)");
TAKES(setVQGrouptag, "i(p)");
TAKES(setVQCollectionStartTime, "i(p)");
TAKES(setVQUserPass, "i(pp)");
TAKES(setVQProxyUserPass, "i(pp)");
TAKES(initVQUserName, "i()");
TAKES(initVQProxyProtocolName, "i()");
TAKES(vq_init_config_keys, "i()");
TAKES(vq_get_platform_default_state, "i()");
TAKES(vq_is_platform_supported, "i()");
TAKES(vq_check_input_string, "i(pi)");
TAKES(vq_is_valid_host, "i(p)");
TAKES(vq_is_weekday, "i(p)");
TAKES(vq_is_valid_date, "i(p)");
TAKES(vq_is_valid_cstime, "i(pi)");
TAKES(vq_check_date_params, "i(pi)");
TAKES(vq_get_next_weekday, "p(p)");
TAKES(vq_get_protocolname, "p(i)");
TAKES(vq_is_valid_proxy_protocol, "i(p)");
TAKES(isVQfeatureDisabled, "i(l)");
// The 64-bit argument comes first. Its place matters, since it takes two words and so shifts the
// arguments behind it.
TAKES(vq_is_valid_feature, "i(lpii)");
TAKES(vq_cfg_notify_tesl, "i(i)");
TAKES(vq_get_meta_map, "i(pi)");
TAKES(troubleshootVQ, "i(ip)");
TAKES(mox_vq_troubleshoot, "i(ip)");
TAKES(vqUploadDiag, "i(pp)");
TAKES(vq_upload_diagnosis, "i(pp)");
TAKES(vq_validate_upload_params, "i(p)");
TAKES(vq_err2str, "p(ip)");
TAKES(vq_validate_dns, "i(p)");
TAKES(vq_encodeInventory, "i(p)");

// <mox/web_front_end.h>
TAKES(getCertFile, "p()");
TAKES(getKeyFile, "p()");
TAKES(getCACertFile, "p()");
TAKES(check_cert, "i(ppp)");
TAKES(isValidCert, "i()");
TAKES(isHttpsEnabled, "i()");
TAKES(isHttpEnabled, "i()");
TAKES(isKeepAliveEnabled, "i()");
TAKES(get_https_state, "i()");
TAKES(getMgmtAppConfig, "i(p)");
TAKES(setMgmtAppConfig, "i(p)");
TAKES(LQauthModeUpdate, "i(i)");
TAKES(notifyWebd, "i(i)");
TAKES(teslLSoperationNotify, "i(ii)");
TAKES(byteSwapLtoB, "i(i)");

// <mox/classes/...>, generated
TAKES(mox_GetVfAllRestTrunkInstance, "r(ppp)");
// The handlers of the classes have the kinds of the public operations above: three pointers to get
// an object and four to enumerate. A handler with other kinds would not fit the call that reaches
// it through the operation table.
TAKES(mox_EnumerateVfAllRestTrunkInstanceKeys, "r(pppp)");
TAKES(mox_GetVfAllSwitchInstance, "r(ppp)");
TAKES(mox_EnumerateVfAllSwitchInstanceKeys, "r(pppp)");
TAKES(mox_GetVfAllSwitchGigEPortInstance, "r(ppp)");
TAKES(mox_EnumerateVfAllSwitchGigEPortInstanceKeys, "r(pppp)");
TAKES(mox_EnumerateVfAllNsInfoInstances, "r(pppp)");
TAKES(mox_EnumerateVfAllFabricViewInstances, "r(pppp)");
TAKES(mox_EnumerateVfAllGigEStatsInstances, "r(pppp)");
TAKES(mox_EnumerateVfAllSwitchFCPortStatsInstances, "r(pppp)");
TAKES(mox_EnumerateVfAllEffectiveConfInstances, "r(pppp)");
TAKES(mox_EnumerateVfAllDefinedConfInstances, "r(pppp)");
TAKES(mox_GetMetaInfoInstance, "r(ppp)");
TAKES(mox_GetMemtestInstance, "r(ppp)");
TAKES(mox_EnumerateMemtestInstanceKeys, "r(pppp)");
// The fifth pointer belongs to the associated form, as in MOX_EnumerateAssociatedInstanceKeys.
TAKES(mox_EnumerateMemtestAssociatedInstanceKeys, "r(ppppp)");
TAKES(mox_SetMemtestInstance, "r(ppp)");
TAKES(mox_CreateMemtestInstance, "r(ppp)");
TAKES(mox_DeleteMemtestInstance, "r(ppp)");
// Has the same three pointers as MOX_RenameInstance, so it fits the same kind of slot.
TAKES(mox_memtestRenameStub, "r(ppp)");
TAKES(mox_Enumerate_AppServer, "r(pppp)");
TAKES(mox_GetSampleContainerInstance, "r(ppp)");
TAKES(mox_EnumerateSampleContainerInstances, "r(pppp)");
TAKES(mox_SetSampleContainerInstance, "r(ppp)");
TAKES(mox_GetSampleListInstance, "r(ppp)");
TAKES(mox_EnumerateSampleListInstances, "r(pppp)");
TAKES(mox_CreateSampleListInstance, "r(ppp)");
TAKES(mox_SetSampleListInstance, "r(ppp)");
TAKES(mox_DeleteSampleListInstance, "r(ppp)");

// ---- Data

SIZE(num_classes, 4);
// The sizes of variables matter as much as those of records: on ELF systems a program can hold its
// own copy of a library's variable, with the room fixed when it was linked. A variable that grew
// would no longer fit there.
SIZE(new_classes, 4);
SIZE(new_num_classes, 4);
SIZE(ccaseKey, 4);
SIZE(debugUCLI, 4);
SIZE(ReturnValue, 4);
SIZE(cache_g, 4);
SIZE(switchVersionListInfo, 4);
SIZE(switchVersionLock, 24);
// The two locks are larger than one word, so replacing their type by another kind of lock would
// show here.
SIZE(gisw_lock, 24);
// This is a variable that holds the address of a function. The star leads to the function itself,
// so its result and arguments are checked, and since only the type is used the pointer is not
// read.
TAKES(*local_moxdAsyncRequest, "i(pipp)");
TAKES(*local_moxdGetAllEmObj, "i(p)");
TAKES(*local_moxdGetEmChassisObject, "i(p)");
TAKES(*local_moxdInitiateMOXDEMCacheUpdate, "v(i)");
SIZE(roname, 32);
SIZE(reg_org_date, 9);
SIZE(rc_ron, 4);
// Written as the number of entries times the size of one: seven groups of 740 bytes, the size of
// TemplateGroup above. A new entry changes the first factor, a new member the second.
SIZE(TDefGrps, 7 * 740);
SIZE(paramLookUp, 20 * 8);
SIZE(optLookUp, 25 * 12);
SIZE(certEntities, 4 * 16);
SIZE(certTypes, 7 * 16);
SIZE(algorithms, 3 * 8);
// Four entries of 3076 bytes, the size of MOX_ProfileDescription, make 12304.
SIZE(predef_profile_desc_table, 4 * 3076);
SIZE(cfg_read_failed_flag, 4);
SIZE(gFlowDataPtr, 4);
SIZE(mox_ex_cfg_groups, 4);
SIZE(mox_ex_entries, 4);
SIZE(mox_fcr_err, 4);
SIZE(log_msg_count, 4);
SIZE(log_init_check, 4);
SIZE(log_con, 4);
// Programs find these variables by name, so even such short names have to stay as they are.
SIZE(domain, 4);
SIZE(fid, 4);
SIZE(supportDist, 4);
SIZE(chassisname, 4);
SIZE(wwn, 30);
SIZE(status_message, 1024);
