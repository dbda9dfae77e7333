# A host at the keyboard, to try a machine before you write a program for it:
#
#   python3 -i manual/host.py ADDRESS      connects; Ctrl-D ends it
#   >>> PQ2_goPosition(0, 10.0)            every function of PQ2_Interface.h, as in C
#   0                                      and its result
#   >>> system("panel drive 0")            a command of the shell
import ctypes
import re
import sys
from os import system
from pathlib import Path

project = Path(__file__).resolve().parent.parent
header = (project / "pc/pq2interface/PQ2_Interface.h").read_text()
library = ctypes.CDLL(project / "build/lib/libz7ePQ2_Interface.so")

results = {"uint16_t": ctypes.c_uint16, "uint64_t": ctypes.c_uint64, "double": ctypes.c_double, "int": ctypes.c_int}


def callable_with_numbers(function, result):
    function.restype = results[result]
    return lambda *arguments: function(*(ctypes.c_double(a) if isinstance(a, float) else a for a in arguments))


for result, name in re.findall(r"^(\w+) (PQ2_\w+)\(", header, re.MULTILINE):
    if result in results:
        globals()[name] = callable_with_numbers(getattr(library, name), result)

PQ2_initializeLibrary(2, (ctypes.c_char_p * 2)(b"host", b"-nogui"), None, None, 0, 0)
print("\nPQ2_connect:", PQ2_connect(sys.argv[1].encode()))
