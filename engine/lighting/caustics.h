#pragma once

namespace engine {

// Some light makes caustics, and the frame's groups both throw and catch them.
bool CausticsNeeded();

}  // namespace engine
