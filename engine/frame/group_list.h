#pragma once

namespace engine {

void CtrlReadGroups();  // the frame's groups, at the control file's position

}  // namespace engine
