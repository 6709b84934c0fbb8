#pragma once

#include <map>
#include <string>

// The files of an example by their names: its control file, its geometry and its textures.
using Files = std::map<std::string, std::string>;

Files Animation();  // example.pxq
Files Poster();     // poster.pxq
Files Terrace();    // terrace.pxq
Files Patio();      // patio.pxq
Files Glassware();  // glassware.pxq
Files SwingRide();  // swing_ride.pxq
