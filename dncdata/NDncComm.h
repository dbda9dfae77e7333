// Status codes of the VX2 command set. They travel as one byte, which the messages carry unchanged; the codes below
// are those that the gateway itself gives.
#pragma once

namespace NDncComm {
enum ECommError : int {
    E_COMM_NONE = 0,
    E_COMM_NOT_AVAILABLE = 1, // no dictionary, or no such drive
    E_COMM_WRITE_MEM = 2,     // these two: the drive has refused, and the response has no field for its code
    E_COMM_READ_MEM = 3,
    E_COMM_DATA_SIZE = 5,
    E_COMM_UNKNOWN_CMD = 18,
};
}
