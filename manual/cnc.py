# The smallest host of a CNC: gives a drive one command, waits for its end, and shows result and position.
#
#   python3 manual/cnc.py ADDRESS DRIVE COMMAND VALUE
import socket
import struct
import sys

address = sys.argv[1]
drive, command, value = map(int, sys.argv[2:])

server = socket.socket(socket.AF_INET, socket.SOCK_DGRAM)
server.bind(("", 0))
server.settimeout(1)


def marker(number, value=None):
    """Reads a marker of the drive, or writes a value into it."""
    read, write = 7, 8
    server.sendto(struct.pack("<HBBBBBBHHi8x", server.getsockname()[1], drive + 2, 1, 5, 0,
                              read if value is None else write, 12, 250, number, value or 0), (address, 0x6100))
    return struct.unpack_from("<i", server.recv(22), 10)[0]


marker(1, value)
marker(0, command)
while marker(0) != 0:
    pass
print("result", marker(7), "position", marker(128))
