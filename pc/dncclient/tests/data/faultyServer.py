"""An FTP server that misbehaves over files and directories with telling names.

All commands are written to /tmp/commands. It greets in several lines, and names an address that isn't its own for data.
"""
import os
import socket
import struct
import time

from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.handlers import DTPHandler, FTPHandler
from pyftpdlib.servers import FTPServer

failed = set()


class DataHandler(DTPHandler):
    def close(self):
        if self.cmd_channel.fault == "reset" and not self._closed:
            self.socket.setsockopt(socket.SOL_SOCKET, socket.SO_LINGER, struct.pack("ii", 1, 0))
        super().close()


class Handler(FTPHandler):
    dtp_handler = DataHandler
    banner = "Welcome.\r\n230 only looks like the end\r\n" + "." * 80
    masquerade_address = "192.0.2.1"
    fault = ""

    def pre_process_command(self, line, cmd, arg):
        with open("/tmp/commands", "a") as commands:
            print(line, file=commands)
        super().pre_process_command(line, cmd, arg)

    def choose_fault(self, path):
        name = os.path.basename(path)
        self.fault = "" if name in failed else name.removesuffix("-once")
        if name.endswith("-once"):
            failed.add(name)

    def ftp_LIST(self, path):
        self.choose_fault(path)
        if self.fault == "unbroken":
            return self.push_dtp_data(b"x" * 2_000_000, cmd="LIST")
        return super().ftp_LIST(path)

    def ftp_RETR(self, file):
        self.choose_fault(file)
        if self.fault in ("cut", "closing", "aborted", "reset"):
            with open(file, "rb") as whole:
                return self.push_dtp_data(whole.read(os.path.getsize(file) // 2), cmd="RETR")
        if self.fault != "stalled":
            return super().ftp_RETR(file)

    def respond(self, resp, *more, **options):
        if resp[0] == "1" and self.fault == "overtaken":
            super().respond(resp + "\r\n226 Done already.")
            time.sleep(0.1)
        elif resp[:3] != "226":
            super().respond(resp, *more, **options)
        elif self.fault == "cut":
            self.close()
        elif self.fault.startswith("endless"):
            super().respond(resp)
            self.push("200-" + ("on and on\r\n" if self.fault == "endless-lines" else "on and on, ") * 100_000)
        elif self.fault != "overtaken":
            super().respond({"closing": "421 Going down.", "aborted": "426 Aborted."}.get(self.fault, resp))


Handler.authorizer = DummyAuthorizer()
Handler.authorizer.add_user("wb3", "qovt7k", "/", perm="elradfmw")
Handler.authorizer.add_user("oem", "zib5ta", "/", perm="elr")
FTPServer(("127.0.0.1", 21), Handler).serve_forever()
