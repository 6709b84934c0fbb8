#include "engine/lighting/area_lights/part_sampling.h"

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/growable_array.h"

namespace engine {

// For one question, and for those that are asked before it is answered.
struct PartRoom {
  GrowArray<SeenPart> parts;
  GrowArray<int64_t> joined;
  PartRoom *inner = nullptr, *outer = nullptr;
};

struct PartRooms {
  PartRoom* first = nullptr;
  PartRoom* current = nullptr;
};
static PartRooms rooms;

void ForgetPartRooms() { rooms = {}; }

static PartRoom* EnterRoom() {
  PartRoom*& room = rooms.current ? rooms.current->inner : rooms.first;
  if (!room && (room = EngineNew<PartRoom>())) room->outer = rooms.current;
  if (room) rooms.current = room;
  return room;
}

SeenParts::SeenParts(int64_t count) : room(EnterRoom()) {
  const auto fits = [=](auto& items) { return items.capacity >= count || items.Reserve(count); };
  if (room && fits(room->parts) && fits(room->joined)) {
    parts = {room->parts.items, size_t(count)};
    joined = room->joined.items;
  } else {
    ReportOutOfMemory(FourCC("SHDW"), 1, count * int64_t(sizeof(SeenPart)));
  }
}

SeenParts::~SeenParts() {
  if (room) rooms.current = room->outer;
}

}  // namespace engine
