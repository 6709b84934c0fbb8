"""Another program in which people model. It shares nothing with the tree.

    python3 modeller.py TESSMO

Has the plug-in cut a square of 10 x 10, and tells what became of it.
"""

import ctypes
import struct
import sys
from ctypes import c_double, c_uint16, c_uint32, c_void_p


def code(text):
    return int.from_bytes(text.encode(), "big")


def record(*fields):
    return type("Record", (ctypes.Structure,), {"_fields_": fields})


Memory = record(("host", c_void_p), ("size", c_uint32), ("block", c_void_p))
Data = record(("host", c_void_p), ("data", c_void_p), ("size", c_uint32))
Answer = record(("host", c_void_p), ("first", c_uint32))
Group = record(("host", c_void_p), ("index", c_uint32), ("group", c_void_p), ("parts", c_uint32),
               ("vertices", c_uint32), ("facets", c_uint32))
Vertex = record(("host", c_void_p), ("group", c_void_p), ("number", c_uint32), ("color", c_uint32),
                ("normal", c_double * 3), ("position", c_double * 3))
Facet = record(("host", c_void_p), ("group", c_void_p), ("number", c_uint32), ("color", c_uint32),
               ("count", c_uint16), ("corners", c_uint32 * 4))
NewVertex = record(("host", c_void_p), ("position", c_double * 3), ("color", c_uint32), ("vectors", c_double * 9),
                   ("number", c_uint32))
NewFacet = record(("host", c_void_p), ("color", c_uint32), ("count", c_uint16), ("corners", c_uint32 * 4))

SQUARE = [(0, 0, 0), (10, 0, 0), (10, 10, 0), (0, 10, 0)]
SETTINGS = struct.pack(">4x4sIf6i", b"TSMO", 0x10000, 3, 5, 0, 1, 1, 1, 0)
data = ctypes.create_string_buffer(SETTINGS, len(SETTINGS))
memory, vertices, facets = {}, [], []


def serve(service, size, block):
    global data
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
    elif name == "GETG":
        request = Group.from_address(block)
        request.group, request.vertices, request.facets = 1, len(SQUARE), 1
    elif name == "GETV":
        request = Vertex.from_address(block)
        request.position = SQUARE[request.number - 1]
    elif name == "GETF":
        request = Facet.from_address(block)
        request.count, request.corners = 4, (1, 2, 3, 4)
    elif name == "ADDV":
        vertices.append(list(NewVertex.from_address(block).position))
        NewVertex.from_address(block).number = len(vertices)
    elif name == "ADDF":
        facet = NewFacet.from_address(block)
        facets.append([vertices[number - 1] for number in facet.corners[:facet.count]])
    return 0


CALLBACK = ctypes.CFUNCTYPE(ctypes.c_int32, c_uint32, c_uint32, c_void_p)(serve)
Call = record(("data", c_void_p), ("size", c_uint32), ("second", c_void_p), ("second_size", c_uint32),
              ("callback", type(CALLBACK)), ("host", c_void_p), ("descendants", c_uint32), ("parts", c_uint32))


def area(facet):
    return sum(a[0] * b[1] - b[0] * a[1] for a, b in zip(facet, facet[1:] + facet[:1])) / 2


PLUGIN = ctypes.CDLL(sys.argv[1]).main
PLUGIN.argtypes = [c_uint32, c_uint32, c_void_p]
for selector in "INIT", "GENM", "FINI":
    argument = Call(ctypes.addressof(data), len(data), None, 0, CALLBACK, 1, 1)
    result = PLUGIN(code(selector), ctypes.sizeof(argument), ctypes.byref(argument))
    if result != 0:
        sys.exit("%s ends with %d." % (selector, result))
print("%d vertices, %d facets of %s" % (len(vertices), len(facets), sorted(set(map(area, facets)))))
if memory:
    sys.exit("Something is left.")
