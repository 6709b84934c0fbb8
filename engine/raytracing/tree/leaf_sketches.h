#pragma once

namespace engine {

// Gives the leaves of the finished tree their sketches, or as many as there is memory for.
void SketchLeaves();

}  // namespace engine
