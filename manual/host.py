# A host at the keyboard, to try a machine before you write a program for it:
#
#   python3 -i manual/host.py ADDRESS      connects; Ctrl-D ends it
#   >>> PQ2_goPosition(0, 10)              every function of PQ2_Interface.h, as in C
#   0                                      and its result; Ctrl-C ends what the drives do
#   >>> system("panel drive 0")            a command of the shell
import atexit
import ctypes
import os
import re
import signal
import sys
from concurrent.futures import ThreadPoolExecutor
from functools import partial
from os import system
from pathlib import Path

project = Path(__file__).resolve().parent.parent
header = (project / "pc/pq2interface/PQ2_Interface.h").read_text()
library = ctypes.CDLL(project / "build/lib/libz7ePQ2_Interface.so")

log = os.open("/tmp/host.txt", os.O_WRONLY | os.O_CREAT | os.O_TRUNC)
terminal = os.dup(1), os.dup(2)
worker = ThreadPoolExecutor(1)


def type_of(declaration):
    if "*" in declaration:
        return ctypes.c_char_p if re.search(r"char ?\*[^*]*$", declaration) else ctypes.c_void_p
    return getattr(ctypes, "c_" + declaration.split()[0].replace("_t", ""))


def quietly(function, *arguments):
    for stream in (1, 2):  # what the library tells would stand between the answers
        os.dup2(log, stream)
    try:
        return function(*arguments)
    finally:
        for stream in (1, 2):
            os.dup2(terminal[stream - 1], stream)


def stop_drives(*_):
    library.PQ2_cancelCommand(15)
    raise KeyboardInterrupt


def to_the_end(function, *arguments):
    running = worker.submit(function, *arguments)
    while True:
        try:
            return running.result()
        except KeyboardInterrupt:  # then it ends with the move
            pass


for result, name, parameters in re.findall(r"^(\w[\w ]*?\*?) ?(PQ2_\w+)\(([^)]*)\);", header, re.MULTILINE):
    function = getattr(library, name)
    function.restype = None if result == "void" else type_of(result)
    function.argtypes = [type_of(parameter) for parameter in parameters.split(",") if parameter != "void"]
    globals()[name] = partial(quietly, to_the_end, function)

connect = PQ2_connect


def read(number, length, otherwise, drive=0):
    value = ctypes.c_uint32(otherwise)
    PQ2_readObject(drive, number, 0, length, ctypes.byref(value))
    return value.value


def PQ2_connect(address):
    result = connect(address)
    if not read(0x1310, 1, 0x40) & 0x40:
        print("The machine stop isn't armed, so an open door stops nothing: see manual/arm")
    elif not read(0x13CC, 4, 1):
        print("No input stops the machine, so an open door stops nothing: see manual/door.md")
    elif not any(read(0x13CA, 1, 1, drive) for drive in range(4)):
        print("FAULT_REACTION_MODE is 0 for all drives, so an open door stops nothing: see manual/door.md")
    return result


quietly(library.PQ2_initializeLibrary, 2, (ctypes.c_char_p * 2)(b"host", b"-nogui"), None, None, 0, 0)
atexit.register(quietly, library.PQ2_releaseLibrary)
signal.signal(signal.SIGINT, stop_drives)
print("PQ2_connect:", PQ2_connect(sys.argv[1].encode()))
