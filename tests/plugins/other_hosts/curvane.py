"""python3 curvane.py LIBRARY: has the plug-in build a sphere, and tells how large it is.

The expression server is eval.
"""

import ctypes
import itertools
import math
import struct
import sys
from ctypes import c_char_p, c_double, c_int32, c_uint32, c_void_p

import host

# ---- The expression server ----

numbers = itertools.count(1)
things = {}  # statements and variables by their handles
contexts = {}  # with the values of their variables


def keep(thing):
    handle = next(numbers)
    things[handle] = thing
    return handle


def open_connection(connection):
    c_uint32.from_address(connection).value = host.code("ALVE")


def compile_statement(_, text):
    name, expression = text.decode().split("=", 1)
    return keep((name.strip(), compile(expression.strip(), "formula", "eval")))


def declare(_, context, name, kind, value):
    contexts[context][name.decode()] = value[0]
    return keep((context, name.decode()))


def read(_, variable, word, value):
    context, name = things[variable]
    value[0] = contexts[context][name]


def execute(_, context, statement):
    name, expression = things[statement]
    contexts[context][name] = eval(expression, vars(math), contexts[context])
    return 0


def release(_, handle):
    del things[handle]


def create_context(_):
    handle = next(numbers)
    contexts[handle] = {}
    return handle


def release_context(_, context):  # with its variables
    del contexts[context]
    for handle in [handle for handle, thing in things.items() if thing[0] == context]:
        del things[handle]


def function(result, *arguments):
    return ctypes.CFUNCTYPE(result, c_void_p, *arguments)


DOUBLE = ctypes.POINTER(c_double)
SERVER = [
    function(None)(open_connection),
    function(None)(lambda connection: None),
    function(c_uint32, c_char_p)(compile_statement),
    function(None, c_uint32)(release),
    function(c_uint32)(create_context),
    function(None, c_uint32)(release_context),
    function(c_uint32, c_uint32, c_char_p, c_uint32, DOUBLE)(declare),
    function(None, c_uint32)(release),
    function(None, c_uint32, c_void_p, DOUBLE)(read),
    function(c_int32, c_uint32, c_uint32)(execute),
]
ENTRY = ctypes.CFUNCTYPE(c_void_p, c_int32, c_void_p)(lambda index, _: ctypes.cast(SERVER[index], c_void_p).value)

Service = host.record(("owner", c_uint32), ("size", c_uint32), ("next", c_void_p), ("reserved", c_uint32),
                 ("role", c_uint32), ("reserved2", c_uint32), ("interface", c_uint32), ("entry", type(ENTRY)))

# ---- Channels, with fewer steps than the formula has ----

Text = host.record(("length", ctypes.c_uint8), ("characters", ctypes.c_char * 255))
NewChannel = host.record(("host", c_void_p), ("counter", c_uint32), ("type", c_uint32), ("name", Text),
                         ("value", c_void_p), ("reserved", c_uint32 * 3), ("number", c_uint32))
Channel = host.record(("host", c_void_p), ("number", c_uint32), ("counter", c_uint32), ("type", c_uint32),
                      ("frame", c_uint32), ("value", c_void_p))
STEPS = {b"Longtitude(A1)": 36, b"Lattitude(A2)": 18}
channels = []
group = b""


def add_channel(block):
    global group
    channel = NewChannel.from_address(block)
    if channel.type == host.code("LABL"):
        group = channel.name.characters
    elif channel.type == host.code("UINT"):
        channels.append(c_uint32(STEPS[group]))
    elif channel.type == host.code("REAL"):
        value = c_double.from_address(channel.value).value
        channels.append(c_double(value / 2 if group == b"Lattitude(A2)" else value))
    channel.number = len(channels)


def get_channel(block):
    channel = Channel.from_address(block)
    channel.value = ctypes.addressof(channels[channel.number - 1])


# ---- A formula as scenes store it ----

def names(*texts):
    pool = b"".join(text.encode() + b"\0" for text in texts)
    places = [len("".join(texts[:i])) + i for i in range(len(texts))]
    return struct.pack(">i%di" % len(texts), len(texts), *places) + struct.pack(">i", len(pool)) + pool


WEIGHT = struct.pack(">I3i4s4d", 13, -1, -1, -1, b"REAL", 1, 1, 0, 1)
SPHERE = (struct.pack(">4sId5i", b"CRVN", 0x10001, 1, 0, 0, 1, 0, 1) + struct.pack(">I2i", 0, -1, -1) +
          2 * struct.pack(">2di", -180, 180, 9) + WEIGHT + bytes(16) +
          names("r = cos(radians(A2))", "X = r * cos(radians(A1))", "Y = r * sin(radians(A1))",
                "Z = sin(radians(A2))") +
          names("X", "Y", "Z", "A1", "A2", "U", "V", "W") + names("r"))


def measure():
    area = volume = 0
    for a, *others in host.facets:
        for b, c in zip(others, others[1:]):
            u, v = ([q - p for p, q in zip(a, corner)] for corner in (b, c))
            cross = [u[i - 2] * v[i - 1] - u[i - 1] * v[i - 2] for i in range(3)]
            area += math.hypot(*cross) / 2
            volume += sum(p * q for p, q in zip(a, cross)) / 6
    return area, volume


Services = host.record(*host.HEADER, ("reserved", c_uint32 * 6), ("are_complete", c_uint32),
                       ("reserved2", c_uint32 * 7), ("services", c_void_p), ("reserved3", c_uint32))
Matrices = host.record(*host.HEADER, ("frame", c_uint32), ("times", c_double * 2), ("matrices", c_double * 96))

host.services.update(ACHN=add_channel, GCHN=get_channel)
host.set_data(bytes(4) + SPHERE)
host.call("INIT", host.Plain())
services = Services()
host.call("PINF", services)
server = Service(host.code("XPRS"), ctypes.sizeof(Service), services.services, 0, host.code("XPSV"), 0,
                 host.code("x8DL"), ENTRY)
services.services, services.are_complete = ctypes.addressof(server), 1
host.call("PINF", services)
host.call("ICHN", host.Plain())
host.call("LCHN", host.Plain())
host.call("SETM", Matrices(matrices=(c_double * 96)(*6 * [float(i % 5 == 0) for i in range(16)])))
host.call("GENM", host.Plain())
host.call("FINI", host.Plain())
print("%d vertices, %d facets, area %.4f, volume %.4f" % (len(host.vertices), len(host.facets), *measure()))
if things or contexts or host.memory:
    sys.exit("Something is left.")
