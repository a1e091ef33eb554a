// The numbers that the monitoring library answers with, and their texts.
#pragma once

#include "tarix/md.h"

extern "C" {

enum MdCode : int32_t {
    MD_TEXT_TOO_LONG = 3,
    MD_BAD_NAME = 5,
    MD_BAD_GROUP = 6,
    MD_BAD_ACTION = 8,
    MD_BAD_MONITOR = 9,
    MD_BAD_TIME_BASE = 10,
    MD_BAD_OPERATOR = 11,
    MD_BAD_THRESHOLD = 12,
    MD_NO_SUCH_RULE = 13,
    MD_NO_SUCH_POLICY = 14,
    MD_NO_SUCH_GROUP = 15,
    MD_NAME_TAKEN = 16,
    MD_IN_USE = 17,
    MD_PREDEFINED = 18,
    MD_LIMIT_REACHED = 19,
    MD_BAD_GROUP_TYPE = 21,
    MD_BAD_OPTIONS = 40,
    MD_BAD_ACTION_ENTRY = 49,
    MD_BAD_PORT = 72,
    MD_MEMBERS_OUT_OF_RANGE = 74,
    MD_RECIPIENTS_TOO_LONG = 75,
    MD_BAD_ADDRESS = 76,
    MD_RULE_NAME_TOO_LONG = 88,
    MD_RULE_LIMIT_REACHED = 98,
    MD_RELAY_HALF_CLEARED = 119,
    MD_BAD_QUIET_TIME = 123,
    MD_NOT_QUARANTINED = 126,
    MD_QUARANTINE_RELEASED = 127, // a success
    MD_TIMEOUT_WITH_CLEAR = 141,
    MD_PATTERN_MISSING = 150,
    MD_BAD_MEMBERS = 168,
    MD_BAD_UNQUARANTINE_TIMEOUT = 170,
    MD_NO_SUCH_FPI_PROFILE = 179,
    MD_DESCRIPTION_TOO_LONG = 183,
    MD_NO_SUCH_FLOW_PROFILE = 202,
    MD_SUBJECT_TOO_LONG = 203,
    MD_BODY_TOO_LONG = 204,
    MD_BAD_MAIL_FIELD = 205,
    MD_NO_RECIPIENTS = 206,

    MD_HIGHEST_ERROR = 10000, // what a change answers above it is a warning
    MD_NOTHING_TO_CHANGE = 10007,
    MD_BAD_DECOMMISSION_MODE = 10010,
    MD_GROUP_NAME_TOO_LONG = 10011,
    MD_POLICY_NAME_TOO_LONG = 10012,
    MD_FPI_NAME_TOO_LONG = 10013,
    MD_BAD_FEATURE = 10014,
    MD_GROUP_TYPE_FIXED = 10017,
    MD_FIRST_NOTIFICATION_SET = 10026, // successes, one for each mode
    MD_LAST_NOTIFICATION_SET = 10028,
};

// The context is the FpiProfile for MD_NO_SUCH_FPI_PROFILE, the limit (int32_t) for MD_RULE_LIMIT_REACHED, or NULL.
void mapCliErrToStrWrapper(int code, char* text, int size, const void* context);

} // extern "C"
