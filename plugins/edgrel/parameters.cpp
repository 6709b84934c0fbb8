#include "plugins/edgrel/parameters.h"

#include <cstddef>
#include <cstring>

#include "engine/plugins/protocol/plugin_codes.h"
#include "plugins/sdk/streams.h"

namespace plugins {

static_assert(sizeof(EdgrelParameters) == 56);

bool EdgrelParseParameters(const void* data, uint32_t size, EdgrelParameters& out) {
  if (size != sizeof out || !data) return false;
  std::memcpy(&out, data, sizeof out);
  auto* const bytes = reinterpret_cast<uint8_t*>(&out);
  for (size_t word = 0; word < sizeof out; word += 4) {
    const bool isColor =
        word == offsetof(EdgrelParameters, color) || word == offsetof(EdgrelParameters, olderColor);
    if (!isColor) ReverseByteOrder(bytes + word, 4);
  }
  return out.magic == plugin_protocol::Code("EDGL") && out.version == 1;
}

}  // namespace plugins
