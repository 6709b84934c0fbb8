#pragma once

namespace engine {

void CtrlReadLights();  // the light list at the control file's position

}  // namespace engine
