"""python3 tessmo.py LIBRARY: has the plug-in cut a square of 10 x 10, and tells what became of it."""

import struct
import sys
from ctypes import c_double, c_uint16, c_uint32, c_void_p

import host

Group = host.record(("host", c_void_p), ("index", c_uint32), ("group", c_void_p), ("parts", c_uint32),
                    ("vertices", c_uint32), ("facets", c_uint32))
Vertex = host.record(("host", c_void_p), ("group", c_void_p), ("number", c_uint32), ("color", c_uint32),
                     ("normal", c_double * 3), ("position", c_double * 3))
Facet = host.record(("host", c_void_p), ("group", c_void_p), ("number", c_uint32), ("color", c_uint32),
                    ("count", c_uint16), ("corners", c_uint32 * 4))
Generate = host.record(*host.HEADER, ("descendants", c_uint32), ("parts", c_uint32))
SQUARE = [(0, 0, 0), (10, 0, 0), (10, 10, 0), (0, 10, 0)]


def get_group(block):
    group = Group.from_address(block)
    group.group, group.vertices, group.facets = 1, len(SQUARE), 1


def get_vertex(block):
    vertex = Vertex.from_address(block)
    vertex.position = SQUARE[vertex.number - 1]


def get_facet(block):
    facet = Facet.from_address(block)
    facet.count, facet.corners = 4, (1, 2, 3, 4)


def area(facet):
    return sum(a[0] * b[1] - b[0] * a[1] for a, b in zip(facet, facet[1:] + facet[:1])) / 2


host.services.update(GETG=get_group, GETV=get_vertex, GETF=get_facet)
host.set_data(bytes(4) + struct.pack(">4sIf6i", b"TSMO", 0x10000, 3, 5, 0, 1, 1, 1, 0))
host.call("INIT", host.Plain())
host.call("GENM", Generate(descendants=1))
host.call("FINI", host.Plain())
print("%d vertices, %d facets of %s" % (len(host.vertices), len(host.facets), sorted(set(map(area, host.facets)))))
if host.memory:
    sys.exit("Something is left.")
