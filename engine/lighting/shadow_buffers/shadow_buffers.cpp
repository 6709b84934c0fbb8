#include "engine/lighting/shadow_buffers/shadow_buffers.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/four_char_code.h"
#include "engine/lighting/shadow_buffers/shadow_buffer_file.h"
#include "engine/maps/images/map_cache.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// Somebody may have replaced the file. Other lights of the frame keep what they have found.
static bool IsOutOfDate(const ShadowBufferRec& buffer, const FileSpec* file) {
  const uint32_t stamp = buffer.lastUse.IsInFrame() ? 0 : FileStamp(file);
  return stamp != 0 && stamp != buffer.fileStamp;
}

bool ShdoFindShadowBuffer(ShadowSettingsRec& settings) {
  const PathHash hash = AnioPathHash(settings.file);
  ShadowBufferRec* buffer = pageDirectory.shadowBuffers.head;
  while (buffer && buffer->file != hash) buffer = buffer->next;
  if (buffer && IsOutOfDate(*buffer, settings.file)) {
    ShdoFreeShadowBuffer(buffer);
    buffer = nullptr;
  }
  settings.buffer = buffer ? buffer : NewShadowBuffer(settings.file, FourCC("SHDO"));
  if (buffer) buffer->lastUse.Renew();
  return !buffer && settings.buffer;
}

// What lies in the frame's camera space, as the light saw it in the world.
static void SetProjection(ShadowSettingsRec& settings, const ShadowBufferRec& buffer) {
  const BufferProjection& view = buffer.projection;
  settings.isPerspective = view.perspective > 0;
  settings.nearDistance = float(view.nearDistance);
  settings.offsetX = float(view.centerX - buffer.rect.left);
  settings.offsetY = float(view.centerY - buffer.rect.top);
  settings.projection = MatrixProduct(frame.camera.inverseWorld, buffer.matrix);
  MatrixScale4d(settings.projection, view.xFactor * view.scale, view.yFactor * view.scale, 1);
  if (!settings.isPerspective) {
    MatrixTranslate4d(settings.projection, settings.offsetX, settings.offsetY, 0);
  }
}

// The bias becomes a share of what three texels cover at a depth of 1. Mirrored views have a negative scale.
static void SetTolerance(ShadowSettingsRec& settings, double scale) {
  constexpr float kSmallestBias = 5e-6f;
  const float bias = std::max(settings.bias, kSmallestBias);
  settings.softness /= bias;
  settings.bias = float(3 / std::abs(scale) * bias);
}

static void SetImage(ShadowSettingsRec& settings, const ShadowBufferRec& buffer) {
  settings.nearest = buffer.nearest;
  settings.farthest = buffer.farthest;
  settings.width = buffer.rect.width;
  settings.height = buffer.rect.height;
  settings.tilesAcross = buffer.tilesAcross;
  settings.pages = buffer.pages;
}

bool ShdoAttachShadowBuffer(ShadowSettingsRec& settings) {
  const bool isUnread = !settings.buffer->pages;
  // What is torn must not wait for a later run to be taken for the whole.
  if (isUnread && !ShdoReadShadowFile(*settings.buffer, settings.file)) {
    ShdoFreeShadowBuffer(std::exchange(settings.buffer, nullptr));
  }
  ShdoCloseShadowFile(settings);
  if (settings.buffer) {
    SetProjection(settings, *settings.buffer);
    SetTolerance(settings, settings.buffer->projection.scale);
    SetImage(settings, *settings.buffer);
  }
  return isUnread;
}

void ShdoCloseShadowFile(ShadowSettingsRec& settings) {
  AnioFreeFileSpec(std::exchange(settings.file, nullptr));
}

}  // namespace engine
