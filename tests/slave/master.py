"""A render master, as small as it can be.

    python3 master.py PORT JOB CONTROL_FILE PICTURE [FILE...]

Has the slave at that port of this machine render the control file, which names the other files, and fetches the
picture into the current folder. Ends with status 1 and says why when the slave refuses or fails.
"""

import os
import socket
import struct
import sys
import time
import zlib

BLOCK_SIZE = 260240
ACQUIRE, RELEASE, QUERY_FILE, PUT_BLOCK, GET_BLOCK, COMMENCE, STATUS = range(1, 8)
CLIENT = 1


def text(value):
    return struct.pack(">I", len(value.encode())) + value.encode()


def date_of(file):
    date = time.gmtime(os.path.getmtime(file))
    return struct.pack(">H5B", date.tm_year, date.tm_mon - 1, date.tm_mday - 1, *date[3:6])


class Slave:
    def __init__(self, port, job):
        self.connection = socket.create_connection(("127.0.0.1", port), timeout=60)
        self.head = b"RCP Cmnd\1" + socket.inet_aton("10.0.0.7") + text("") + text(job)
        self.sequence = 0

    def receive(self, count):
        received = b""
        while len(received) < count:
            part = self.connection.recv(count - len(received))
            if not part:
                sys.exit("The slave has closed the connection.")
            received += part
        return received

    def ask(self, request, body=b""):
        payload = self.head + bytes([request, 1]) + body
        self.sequence += 1
        numbers = struct.pack(">4I", CLIENT, self.sequence, zlib.adler32(payload), len(payload))
        self.connection.sendall(b"RTPReqst\1" + numbers + b"1234567" + payload)

        magic, client, sequence, checksum, length = struct.unpack(">8sx4I7x", self.receive(32))
        answer = self.receive(length)
        expected = (b"RTPRspns", CLIENT, self.sequence, zlib.adler32(answer), b"RCP Rslt\1")
        if (magic, client, sequence, checksum, answer[:9]) != expected:
            sys.exit("That is no answer to request %d." % request)
        (code,) = struct.unpack(">H", answer[9:11])
        if code != 0:
            sys.exit("Request %d ends with code %d." % (request, code))
        return answer[11:]

    def send(self, file, name, kind=b"\0\0\0\0"):
        size, date = os.path.getsize(file), date_of(file)
        if self.ask(QUERY_FILE, text(name) + kind + struct.pack(">I", size) + date) == b"\1":
            return
        with open(file, "rb") as stream:
            for index in range((size + BLOCK_SIZE - 1) // BLOCK_SIZE):
                block = stream.read(BLOCK_SIZE)
                numbers = struct.pack(">3I", index, BLOCK_SIZE, len(block))
                self.ask(PUT_BLOCK, text(name) + kind + date + numbers + block)

    def render(self):
        self.ask(COMMENCE)
        progress = 0
        while progress < 1000:
            time.sleep(0.02)
            version, is_running, progress = struct.unpack(">BBH", self.ask(STATUS))

    def fetch(self, name):
        with open(name, "wb") as stream:
            block = None
            index = 0
            while block is None or len(block) == BLOCK_SIZE:
                answer = self.ask(GET_BLOCK, text(name) + struct.pack(">3I", 0, index, BLOCK_SIZE))
                block = answer[4:]
                stream.write(block)
                index += 1


def main(port, job, control_file, picture, *files):
    slave = Slave(int(port), job)
    slave.ask(ACQUIRE)
    slave.send(control_file, "Pellix_temp", b"ZqDC")
    for file in files:
        slave.send(file, os.path.basename(file))
    slave.render()
    slave.fetch(picture)
    slave.ask(RELEASE)


main(*sys.argv[1:])
