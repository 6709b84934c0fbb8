"""Another program in which people model. It shares nothing with the tree, and its expression server is eval.

    python3 modeller.py CURVANE

Has the plug-in build a sphere from statements, and tells how large it is.
"""

import ctypes
import itertools
import math
import struct
import sys
from ctypes import c_char_p, c_double, c_int32, c_uint16, c_uint32, c_void_p


def code(text):
    return int.from_bytes(text.encode(), "big")


class Text(ctypes.Structure):
    _fields_ = [("length", ctypes.c_uint8), ("characters", ctypes.c_char * 255)]


def record(*fields):
    return type("Record", (ctypes.Structure,), {"_fields_": fields})


# ---- The expression server ----

numbers = itertools.count(1)
things = {}  # statements and variables by their handles
contexts = {}  # with the values of their variables


def keep(thing):
    handle = next(numbers)
    things[handle] = thing
    return handle


def open_connection(connection):
    c_uint32.from_address(connection).value = code("ALVE")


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

Service = record(("owner", c_uint32), ("size", c_uint32), ("next", c_void_p), ("reserved", c_uint32),
                 ("role", c_uint32), ("reserved2", c_uint32), ("interface", c_uint32), ("entry", type(ENTRY)))

# ---- What the plug-in asks for ----

Memory = record(("host", c_void_p), ("size", c_uint32), ("block", c_void_p))
Data = record(("host", c_void_p), ("data", c_void_p), ("size", c_uint32), ("second", c_void_p),
              ("second_size", c_uint32))
Answer = record(("host", c_void_p), ("first", c_uint32))
NewChannel = record(("host", c_void_p), ("counter", c_uint32), ("type", c_uint32), ("name", Text), ("value", c_void_p),
                    ("reserved", c_uint32 * 3), ("number", c_uint32))
Channel = record(("host", c_void_p), ("number", c_uint32), ("counter", c_uint32), ("type", c_uint32),
                 ("frame", c_uint32), ("value", c_void_p))
Vertex = record(("host", c_void_p), ("position", c_double * 3), ("color", c_uint32), ("normal", c_double * 3),
                ("motion", c_double * 3), ("texture", c_double * 3), ("number", c_uint32))
Facet = record(("host", c_void_p), ("color", c_uint32), ("count", c_uint16), ("vertices", c_uint32 * 4))

STEPS = {b"Longtitude(A1)": 36, b"Lattitude(A2)": 18}
memory, channels, vertices, facets = {}, [], [], []
data = ctypes.create_string_buffer(0)
group = b""


def serve(service, size, block):
    global data, group
    name = service.to_bytes(4, "big").decode()
    if name == "CREA":
        Answer.from_address(block).first = code("PYTH")
    elif name == "VERS":
        Answer.from_address(block).first = 8
    elif name == "MMAL":
        request = Memory.from_address(block)
        new = ctypes.create_string_buffer(request.size)
        request.block = ctypes.addressof(new)
        memory[request.block] = new
    elif name == "MFRE":
        del memory[Data.from_address(block).data]
    elif name == "ALOC":
        request = Data.from_address(block)
        data = ctypes.create_string_buffer(data.raw[:request.size], request.size)
        request.data = ctypes.addressof(data)
    elif name == "ACHN":
        request = NewChannel.from_address(block)
        if request.type == code("LABL"):
            group = request.name.characters
        elif request.type == code("UINT"):
            channels.append(c_uint32(STEPS[group]))
        elif request.type == code("REAL"):
            value = c_double.from_address(request.value).value
            channels.append(c_double(value / 2 if group == b"Lattitude(A2)" else value))
        request.number = len(channels)
    elif name == "GCHN":
        request = Channel.from_address(block)
        request.value = ctypes.addressof(channels[request.number - 1])
    elif name == "ADDV":
        vertices.append(list(Vertex.from_address(block).position))
        Vertex.from_address(block).number = len(vertices)
    elif name == "ADDF":
        facet = Facet.from_address(block)
        facets.append([vertices[number - 1] for number in facet.vertices[:facet.count]])
    return 0


CALLBACK = ctypes.CFUNCTYPE(c_int32, c_uint32, c_uint32, c_void_p)(serve)
HEADER = [("data", c_void_p), ("size", c_uint32), ("second", c_void_p), ("second_size", c_uint32),
          ("callback", type(CALLBACK)), ("host", c_void_p)]
Plain = record(*HEADER, ("rest", c_uint32 * 8))
Services = record(*HEADER, ("reserved", c_uint32 * 6), ("are_complete", c_uint32), ("reserved2", c_uint32 * 7),
                  ("services", c_void_p), ("reserved3", c_uint32))
Matrices = record(*HEADER, ("frame", c_uint32), ("times", c_double * 2), ("matrices", c_double * 96))


def call(selector, argument):
    argument.data, argument.size = ctypes.addressof(data), len(data)
    argument.callback, argument.host = CALLBACK, 1
    result = PLUGIN(code(selector), ctypes.sizeof(argument), ctypes.byref(argument))
    if result != 0:
        sys.exit("%s ends with %d." % (selector, result))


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
    for a, *others in facets:
        for b, c in zip(others, others[1:]):
            u, v = ([q - p for p, q in zip(a, corner)] for corner in (b, c))
            cross = [u[i - 2] * v[i - 1] - u[i - 1] * v[i - 2] for i in range(3)]
            area += math.hypot(*cross) / 2
            volume += sum(p * q for p, q in zip(a, cross)) / 6
    return area, volume


PLUGIN = ctypes.CDLL(sys.argv[1]).main
PLUGIN.argtypes = [c_uint32, c_uint32, c_void_p]
data = ctypes.create_string_buffer(bytes(4) + SPHERE, 4 + len(SPHERE))
call("INIT", Plain())
services = Services()
call("PINF", services)
server = Service(code("XPRS"), ctypes.sizeof(Service), services.services, 0, code("XPSV"), 0, code("x8DL"), ENTRY)
services.services, services.are_complete = ctypes.addressof(server), 1
call("PINF", services)
call("ICHN", Plain())
call("LCHN", Plain())
call("SETM", Matrices(matrices=(c_double * 96)(*6 * [float(i % 5 == 0) for i in range(16)])))
call("GENM", Plain())
call("FINI", Plain())
print("%d vertices, %d facets, area %.4f, volume %.4f" % (len(vertices), len(facets), *measure()))
if things or contexts or memory:
    sys.exit("Something is left.")
