#pragma once

namespace engine {

void LayrBeginCapture();  // from now on samples count

}  // namespace engine
