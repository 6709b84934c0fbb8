#pragma once

#include <cstdint>
#include <vector>

// Light that shines around what glows. It spreads down the columns of a picture, and then along its rows.
namespace engine {

// Weights by distance: a bell curve of bytes, cut where 1 is left. It ends at the farthest distance of use.
std::vector<uint8_t> MakeGlowKernel(float size, int32_t farthest);

class GlowSpread {
 public:
  // Four times the intensity doubles the light in each of the two directions. The run stops when there is no
  // memory.
  GlowSpread(int32_t width, int32_t height, float size, float intensity);
  ~GlowSpread();
  GlowSpread(const GlowSpread&) = delete;
  GlowSpread& operator=(const GlowSpread&) = delete;

  // Rows come in their order, each once all rows that shine there have been added.
  int32_t RowsNeeded(int32_t row) const;
  void AddRow(const uint32_t* words);
  void GlowRow(int32_t row, uint32_t* light);  // colour words without alpha

 private:
  struct Tap {
    int64_t offset;   // of the light from the place that takes it
    uint16_t weight;  // of the kernel, times 256
  };

  Tap TapAt(int32_t distance, int64_t offset) const;
  uint64_t Divisor(int32_t place, int32_t length) const;
  template <class DivisorAt, class Put>
  void DivideSums(DivisorAt divisorAt, Put put);
  bool SpreadDown(int32_t row);
  uint16_t* MiddleChannel(int32_t number);

  int32_t width, height;
  bool shines;
  uint64_t divisorScale;  // in 4096ths

  std::vector<uint8_t> kernel;
  std::vector<uint64_t> kernelSums;  // of its first weights
  int32_t reach;                     // of the kernel

  // A row has its channels one after the other, each in whole blocks. Its values are bytes times 256.
  int32_t planeSize;
  uint16_t* ring = nullptr;  // the last rows added
  int32_t ringSize;          // in rows
  int32_t rowsAdded = 0;
  std::vector<bool> isLit;  // for each row of the ring

  std::vector<Tap> rowTaps, columnTaps;
  std::vector<uint64_t> columnDivisors;
  std::vector<uint16_t> middle;  // a row between the two directions, with dark margins around each channel
  std::vector<uint32_t> sums;
};

}  // namespace engine
