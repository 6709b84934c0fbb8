#pragma once

#include <cstdint>

// Rows of samples become rows with fewer of them. Averages weigh colours by their alpha; the linear kernels
// take colours as light, with the picture's gamma tables. Dithering takes one random number for each word
// that it makes, from the left to the right.
namespace engine {

struct KernelRows {
  const uint32_t* const* input;
  uint32_t* output;  // may be the first row of the input
  int32_t count;     // words that are made
};
using SampleKernel = void(const KernelRows& rows);

// Squares of samples that lie side by side, to one sample each.
SampleKernel Reduce2x2, Reduce2x2Linear;
SampleKernel Reduce4x4, Reduce4x4Linear;

// Half-pixels to pixels. The input is four rows, of which the middle two are the pixels' own, and the first
// pixel's own columns are 2 and 3. A box is the pixel itself, a window is twice as wide and high.
SampleKernel FilterBox, FilterBoxDither, FilterBoxLinear;
SampleKernel FilterWindow, FilterWindowDither, FilterWindowLinear;

// A window in which the samples around a pixel count as its own colour as far as they look like it, so that
// only edges are smoothed. Dithers when the frame does.
SampleKernel FilterAdaptive, FilterAdaptiveLinear;

}  // namespace engine
