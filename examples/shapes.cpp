#include "examples/shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace shapes {

using std::numbers::pi;

// Quadrangles over a grid of vertices that closes around its columns, and perhaps around its rows.
static void AddGridFacets(Mesh& mesh, int rows, int columns, bool closesRows, Color color) {
  const auto vertex = [&](int row, int column) {
    return uint32_t(row % rows * columns + column % columns) + 1;
  };
  for (int row = 0; row < (closesRows ? rows : rows - 1); ++row) {
    for (int column = 0; column < columns; ++column) {
      mesh.facets.push_back({color,
                             {vertex(row, column), vertex(row, column + 1), vertex(row + 1, column + 1),
                              vertex(row + 1, column)},
                             2});
    }
  }
}

// A point of an outline that is turned around the vertical axis, and where its surface looks.
struct Rim {
  double radius, height;
  double outwards, upwards;  // of its normal
};

std::vector<Outline> Rounded(const std::vector<Outline>& points) {
  constexpr int kSteps = 6;
  const auto through = [](double a, double b, double c, double d, double t) {
    return b + t / 2 * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
  };
  std::vector<Outline> curve;
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    const auto &a = points[i > 0 ? i - 1 : 0], &b = points[i], &c = points[i + 1];
    const auto& d = points[std::min(i + 2, points.size() - 1)];
    for (int step = 0; step < kSteps; ++step) {
      const double t = double(step) / kSteps;
      curve.push_back({through(a.radius, b.radius, c.radius, d.radius, t),
                       through(a.height, b.height, c.height, d.height, t)});
    }
  }
  curve.push_back(points.back());
  return curve;
}

static Mesh TurnedRims(const std::vector<Rim>& rims, int segments, bool closes, Color color) {
  Mesh mesh;
  for (const Rim& rim : rims) {
    for (int j = 0; j < segments; ++j) {
      const double angle = 2 * pi * j / segments, c = std::cos(angle), s = std::sin(angle);
      mesh.vertices.push_back({rim.radius * c, rim.height, rim.radius * s});
      mesh.normals.push_back({rim.outwards * c, rim.upwards, rim.outwards * s});
    }
  }
  AddGridFacets(mesh, int(rims.size()), segments, closes, color);
  return mesh;
}

Mesh Turned(const std::vector<Outline>& outline, int segments, Color color) {
  std::vector<Rim> rims;
  const int last = int(outline.size()) - 1;
  for (int i = 0; i <= last; ++i) {
    const Outline &before = outline[std::max(i - 1, 0)], &after = outline[std::min(i + 1, last)];
    const double length = std::hypot(after.height - before.height, after.radius - before.radius);
    rims.push_back({outline[i].radius, outline[i].height, (after.height - before.height) / length,
                    (before.radius - after.radius) / length});
  }
  return TurnedRims(rims, segments, false, color);
}

Mesh Ring(double radius, double width, double thickness, int segments, Color color) {
  constexpr int kSteps = 4;  // around each edge
  const double edge = 0.25 * std::min(width, thickness);
  std::vector<Rim> rims;
  for (int corner = 0; corner < 4; ++corner) {
    const double outwards = corner == 0 || corner == 3 ? 1 : -1, upwards = corner < 2 ? 1 : -1;
    const double x = radius + outwards * (thickness / 2 - edge), y = upwards * (width / 2 - edge);
    for (int i = 0; i <= kSteps; ++i) {
      const double angle = pi / 2 * (corner + double(i) / kSteps), c = std::cos(angle), s = std::sin(angle);
      rims.push_back({x + edge * c, y + edge * s, c, s});
    }
  }
  return TurnedRims(rims, segments, true, color);
}

Mesh Pillar(double width, double height, int steps, Color color) {
  constexpr int kColumns = 8;  // of a side
  Mesh mesh;
  const double half = width / 2;
  const auto addSide = [&](const Vector& across, const Vector& up, const Vector& corner, int rows) {
    const auto first = uint32_t(mesh.vertices.size()) + 1;
    for (int i = 0; i <= rows; ++i) {
      for (int j = 0; j <= kColumns; ++j) {
        mesh.vertices.push_back(corner + double(j) / kColumns * across + double(i) / rows * up);
        mesh.normals.push_back(Unit(Cross(up, across)));
        const uint32_t here = first + uint32_t(i * (kColumns + 1) + j), above = here + kColumns + 1;
        if (i < rows && j < kColumns) mesh.facets.push_back({color, {here, here + 1, above + 1, above}});
      }
    }
  };
  for (const Vector& along : {Vector{1, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {0, 0, -1}}) {
    const Vector outwards = Cross({0, 1, 0}, along);
    addSide(width * along, {0, height, 0}, half * (outwards - along), steps);
  }
  addSide({width, 0, 0}, {0, 0, width}, {-half, height, -half}, kColumns);
  return mesh;
}

Mesh Block(const Vector& size, Color color) {
  Mesh mesh;
  for (int corner = 0; corner < 8; ++corner) {
    const auto side = [=](int axis) { return corner >> axis & 1 ? 0.5 : -0.5; };
    mesh.vertices.push_back({side(0) * size.x, side(1) * size.y, side(2) * size.z});
  }
  for (const auto& corners : {std::array<uint32_t, 4>{1, 2, 4, 3},
                              {5, 6, 8, 7},
                              {1, 2, 6, 5},
                              {3, 4, 8, 7},
                              {1, 3, 7, 5},
                              {2, 4, 8, 6}}) {
    mesh.facets.push_back({color, corners});
  }
  return mesh;
}

Mesh Sphere(double radius, int segments, Color color) {
  std::vector<Outline> outline;
  const int rings = segments / 2;
  for (int i = 0; i <= rings; ++i) {
    const double angle = pi * i / rings;
    outline.push_back({radius * std::sin(angle), -radius * std::cos(angle)});
  }
  return Turned(outline, segments, color);
}

Mesh ClosedTube(const std::function<Vector(double)>& curve, double radius, int rings, int segments,
                Color color) {
  Mesh mesh;
  for (int i = 0; i < rings; ++i) {
    const double at = double(i) / rings, step = 0.01 / rings;
    const Vector center = curve(at);
    const Vector tangent = Unit(curve(at + step) - curve(at - step));
    const Vector side = Unit(Cross(tangent, center));  // the curve winds around the origin
    const Vector up = Cross(side, tangent);
    for (int j = 0; j < segments; ++j) {
      const double angle = 2 * pi * j / segments;
      const Vector normal = std::cos(angle) * side + std::sin(angle) * up;
      mesh.vertices.push_back(center + radius * normal);
      mesh.normals.push_back(normal);
    }
  }
  AddGridFacets(mesh, rings, segments, true, color);
  return mesh;
}

static Color Grey(double shade) {
  const auto value = uint8_t(std::lround(255 * std::clamp(shade, 0.0, 1.0)));
  return {value, value, value};
}

Mesh Floor(int size, const std::function<double(const Vector&)>& shade) {
  Mesh mesh;
  const int half = size / 2;
  for (int row = -half; row < half; ++row) {
    for (int column = -half; column < half; ++column) {
      const int steps = std::hypot(row, column) < 12 ? 8 : 1;  // finer where the shade changes
      const auto first = uint32_t(mesh.vertices.size()) + 1;
      const auto vertex = [=](int i, int j) { return first + uint32_t(i * (steps + 1) + j); };
      for (int i = 0; i <= steps; ++i) {
        for (int j = 0; j <= steps; ++j) {
          const Vector point = {column + double(j) / steps, 0, row + double(i) / steps};
          mesh.vertices.push_back(point);
          mesh.colors.push_back(Grey(shade(point)));
          if (i < steps && j < steps) {
            mesh.facets.push_back(
                {{255, 255, 255}, {vertex(i, j), vertex(i, j + 1), vertex(i + 1, j + 1), vertex(i + 1, j)}});
          }
        }
      }
    }
  }
  return mesh;
}

}  // namespace shapes
