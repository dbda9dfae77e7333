# The smallest host of a CNC: gives a drive one command, waits for its end, and shows result and position.
#
#   python3 manual/cnc.py ADDRESS DRIVE COMMAND VALUE
import socket
import struct
import sys

address = sys.argv[1]
drive, command, value = map(int, sys.argv[2:])
is_stop = command in (6, 14)  # these may come while another command runs

server = socket.socket(socket.AF_INET, socket.SOCK_DGRAM)
server.bind(("", 0))
server.settimeout(0.3)
count = 0


def marker(number, value=None, tries=10):
    """Reads a marker of the drive, or writes a value into it. On the network, datagrams get lost, doubled and late."""
    global count
    count = (count + 1) % 256
    question = struct.pack("<HBBBBBBHHi8x", server.getsockname()[1], drive + 2, 1, 5, count,
                           7 if value is None else 8, 12, 250, number, value or 0)
    echoed = 8 if value is None else 3  # bytes that only the answer to this question repeats
    for _ in range(tries):
        server.sendto(question, (address, 0x6100))
        try:
            while True:
                answer = server.recv(22)
                if answer[2:4] == bytes([255, count]):
                    sys.exit("krt88Dnc refuses. If there is such a drive, start vx3Dnc, and then krt88Dnc anew.")
                if answer[2:2 + echoed] == question[4:4 + echoed]:
                    return struct.unpack_from("<i", answer, 10)[0]
        except TimeoutError:
            pass
    sys.exit(f"No answer from krt88Dnc. Command {command} may run all the same.")


if not is_stop:
    if marker(0) != 0:
        sys.exit("The drive is busy, and would lose the command.")
    marker(1, value)
marker(0, command, tries=10 if is_stop else 1)  # sent again, a move could run twice
try:
    while marker(0) != 0:
        pass
except KeyboardInterrupt:
    sys.exit("The drive goes on. Command 6 stops a move, but only the cover stops a homing.")
print("result", marker(7), "position", marker(128))
