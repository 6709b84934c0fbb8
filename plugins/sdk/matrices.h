#pragma once

#include "engine/plugins/protocol/geometry_protocol.h"

namespace plugins {

using Matrix = plugin_protocol::Matrix;
using Point3 = double[3];

void SetIdentity(Matrix& matrix);
void TransformPoint(Point3& point, const Matrix& matrix);

// Whether there is an inverse. Without one `out` holds numbers that are not finite.
bool Invert(Matrix& out, Matrix matrix);

}  // namespace plugins
