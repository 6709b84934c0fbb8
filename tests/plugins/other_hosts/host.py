"""A program that uses a geometry plug-in. It shares nothing with the tree.

Scripts add what they serve to `services`, and put the parameters of their object behind the plug-in's first word.
"""

import ctypes
import sys
from ctypes import c_double, c_int32, c_uint16, c_uint32, c_void_p


def code(text):
    return int.from_bytes(text.encode(), "big")


def record(*fields):
    return type("Record", (ctypes.Structure,), {"_fields_": fields})


Memory = record(("host", c_void_p), ("size", c_uint32), ("block", c_void_p))
Released = record(("host", c_void_p), ("block", c_void_p))
Data = record(("host", c_void_p), ("data", c_void_p), ("size", c_uint32))
Answer = record(("host", c_void_p), ("first", c_uint32))
Vertex = record(("host", c_void_p), ("position", c_double * 3), ("color", c_uint32), ("vectors", c_double * 9),
                ("number", c_uint32))
Facet = record(("host", c_void_p), ("color", c_uint32), ("count", c_uint16), ("corners", c_uint32 * 4))

memory, vertices, facets = {}, [], []
data = ctypes.create_string_buffer(4)


def answer(value):
    def write(block):
        Answer.from_address(block).first = value
    return write


def allocate(block):
    request = Memory.from_address(block)
    new = ctypes.create_string_buffer(request.size)
    request.block = ctypes.addressof(new)
    memory[request.block] = new


def release(block):
    del memory[Released.from_address(block).block]


def resize_data(block):
    request = Data.from_address(block)
    set_data(data.raw[:request.size], request.size)
    request.data = ctypes.addressof(data)


def add_vertex(block):
    vertex = Vertex.from_address(block)
    vertices.append(list(vertex.position))
    vertex.number = len(vertices)


def add_facet(block):
    facet = Facet.from_address(block)
    facets.append([vertices[number - 1] for number in facet.corners[:facet.count]])


services = {"CREA": answer(code("PYTH")), "VERS": answer(8), "MMAL": allocate, "MFRE": release, "ALOC": resize_data,
            "ADDV": add_vertex, "ADDF": add_facet}


def serve(service, size, block):
    services.get(service.to_bytes(4, "big").decode(), lambda block: None)(block)
    return 0


CALLBACK = ctypes.CFUNCTYPE(c_int32, c_uint32, c_uint32, c_void_p)(serve)
HEADER = [("data", c_void_p), ("size", c_uint32), ("second", c_void_p), ("second_size", c_uint32),
          ("callback", type(CALLBACK)), ("host", c_void_p)]
Plain = record(*HEADER, ("rest", c_uint32 * 8))
PLUGIN = ctypes.CDLL(sys.argv[1]).main
PLUGIN.argtypes = [c_uint32, c_uint32, c_void_p]


def set_data(content, size=None):
    global data
    data = ctypes.create_string_buffer(content, size or len(content))


def call(selector, argument):
    argument.data, argument.size = ctypes.addressof(data), len(data)
    argument.callback, argument.host = CALLBACK, 1
    result = PLUGIN(code(selector), ctypes.sizeof(argument), ctypes.byref(argument))
    if result != 0:
        sys.exit("%s ends with %d." % (selector, result))
