#pragma once

#include <map>
#include <string>

#include "examples/scene_writer/control_file.h"

using Files = std::map<std::string, std::string>;  // by their names

struct Example {
  std::string controlFile;  // its name
  scene_writer::ControlFile job;
  Files files;  // geometry and textures
};

Example Animation();
Example Poster();
Example Terrace();
Example Patio();
Example Glassware();
Example SwingRide();
Example Workshop(const std::string& programFolder);  // whose plug-ins the scene uses
