#pragma once

namespace engine {

void ConnectScene();  // fills in what scenes ask of the floors above them

}  // namespace engine
