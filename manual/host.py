# A host at the keyboard, to try a machine before you write a program for it:
#
#   python3 -i manual/host.py ADDRESS      connects; Ctrl-D ends it
#   >>> PQ2_goPosition(0, 10.0)            every function of PQ2_Interface.h, as in C
#   0                                      and its result
#   >>> system("panel drive 0")            a command of the shell
import ctypes
import os
import re
import sys
from os import system
from pathlib import Path

project = Path(__file__).resolve().parent.parent
header = (project / "pc/pq2interface/PQ2_Interface.h").read_text()
library = ctypes.CDLL(project / "build/lib/libz7ePQ2_Interface.so")

log = os.open("/tmp/host.txt", os.O_WRONLY | os.O_CREAT | os.O_TRUNC)
terminal = os.dup(1), os.dup(2)
types = {"uint16_t": ctypes.c_uint16, "uint64_t": ctypes.c_uint64, "double": ctypes.c_double, "int": ctypes.c_int}


def for_the_keyboard(function, result):
    function.restype = types[result]

    def call(*arguments):
        for stream in (1, 2):  # what the library tells would stand between the answers
            os.dup2(log, stream)
        try:
            return function(*(ctypes.c_double(a) if isinstance(a, float) else a for a in arguments))
        finally:
            for stream in (1, 2):
                os.dup2(terminal[stream - 1], stream)
    return call


for result, name in re.findall(r"^(\w+) (PQ2_\w+)\(", header, re.MULTILINE):
    if result in types:
        globals()[name] = for_the_keyboard(getattr(library, name), result)

PQ2_initializeLibrary(2, (ctypes.c_char_p * 2)(b"host", b"-nogui"), None, None, 0, 0)
print("PQ2_connect:", PQ2_connect(sys.argv[1].encode()))
