#include "engine/output/switcher/effect_curves.h"

#include <algorithm>

#include "engine/runtime/buffered_file.h"
#include "engine/runtime/four_floats.h"

namespace engine {

constexpr float kTolerance = 1.0f / 2560;

static float SlopeTo(const double* points, float start, int32_t length) {
  return float((points[length] - start) / length);
}

// Pieces of eight lengths, side by side. They add up as a reader does, so that its rounding counts.
class EightPieces {
 public:
  static constexpr int32_t kCount = 8;

  EightPieces(const double* points, float start, int32_t firstLength, int32_t longest) {
    for (int32_t i = 0; i < kCount; ++i) {
      const int32_t length = std::min(firstLength + i, longest);
      lengths[i / 4][i % 4] = length;
      slopes[i / 4][i % 4] = SlopeTo(points, start, length);
    }
    Floats values[2] = {FourOf(start), FourOf(start)};
    for (int32_t step = 1; step < std::min(firstLength + kCount - 1, longest); ++step) {
      const Floats point = FourOf(points[step]);
      for (const int half : {0, 1}) {
        values[half] += slopes[half];
        const Floats distance = values[half] - point;
        misses[half] |= ((distance > kTolerance) | (distance < -kTolerance)) & (step < lengths[half]);
      }
    }
  }
  bool Passes(int32_t i) const { return !misses[i / 4][i % 4]; }

 private:
  Floats slopes[2];
  Ints lengths[2], misses[2] = {};
};

// A longer piece counts only when all shorter ones pass too.
static int32_t PieceLength(const double* points, float start, int32_t longest) {
  for (int32_t length = 1; length < longest; length += EightPieces::kCount) {
    const EightPieces pieces(points, start, length + 1, longest);
    for (int32_t i = 0; i < EightPieces::kCount; ++i) {
      if (!pieces.Passes(i)) return std::min(length + i, longest);
    }
  }
  return longest;
}

void WriteCurve(FileSpec* file, const double* points, int32_t count) {
  constexpr int32_t kLongestPiece = 256;
  auto value = float(points[0]);
  BfioWriteFloatLE(file, value);
  for (int32_t done = 1; done < count;) {
    const double* last = points + done - 1;
    const int32_t length = PieceLength(last, value, std::min(count - done, kLongestPiece));
    const float slope = SlopeTo(last, value, length);
    BfioWriteByte(file, uint8_t(length - 1));
    BfioWriteFloatLE(file, slope);
    for (int32_t i = 0; i < length; ++i) value += slope;
    done += length;
  }
}

}  // namespace engine
