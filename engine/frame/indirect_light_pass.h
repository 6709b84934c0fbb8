#pragma once

namespace engine {

// With global illumination, finds the surfaces that each pixel shows and notes them for the light that they
// will share. Then all groups get their surfaces for the picture.
void RenderGIBuffer();

}  // namespace engine
