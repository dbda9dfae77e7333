// Status codes and server types of the Zor7 command set. Both travel as one byte.
#pragma once

#include <QMetaType>

namespace NZor7Comm {
enum EZor7Error : int {
    E_NONE = 0,

    // what a server answers
    E_SERVER_TIMEOUT = 1,
    E_SERVER_SEND_ERROR = 2,
    E_SERVER_REC_ERROR = 3,
    E_SERVER_CMD_SIZE = 4,
    E_SERVER_RESP_SIZE = 5,
    E_SERVER_BUSY = 6,
    E_SERVER_FIELDBUS = 7,
    E_SERVER_NOT_IMPL = 8,
    E_SERVER_ACCESS_DENIED = 9,
    E_SERVER_OBJ_NOT_FOUND = 10,
    E_SERVER_SHM_ACCESS_ERR = 11,
    E_SERVER_SHM_BLOCK_ERR = 12,
    E_SERVER_SERIAL_ERROR = 13,
    E_SERVER_OBJ_SUBID = 14,
    E_SERVER_ODICT_NOT_VALID = 15,
    E_SERVER_OBJ_DIMENSION = 16,

    // what a client finds out by itself; never sent
    E_CLIENT_HOST_ADR = 64,
    E_CLIENT_DEVICE_OFFLINE = 65,
    E_CLIENT_TIMEOUT = 66,
    E_CLIENT_SEND_ERROR = 67,
    E_CLIENT_REC_ERROR = 68,
    E_CLIENT_NOT_IMPL = 69,
    E_CLIENT_INIT = 70,
    E_CLIENT_DATA_TYPE = 71,
    E_CLIENT_NOT_CONNECTED = 72,
};

// What kind of server answered a Ping.
enum EServerType : int {
    E_TYPE_UNKNOWN = 0,
    E_TYPE_OBJECT_SERVER = 1,
};
} // namespace NZor7Comm

Q_DECLARE_METATYPE(NZor7Comm::EZor7Error)
