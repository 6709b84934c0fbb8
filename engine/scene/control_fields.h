#pragma once

#include <cstdint>

#include "engine/runtime/control_input.h"
#include "engine/runtime/math_types.h"
#include "engine/runtime/shared_tables.h"
#include "engine/scene/record_codecs.h"

// What a frame's blocks are made of: fields that follow each other in the control file, without lengths.
namespace engine {

template <Number T>
void ReadField(T& number) {
  number = BfioReadNumber<T>(control.file);
}
inline void ReadField(float& number) { number = BfioReadFloat(control.file); }
inline void ReadField(double& number) { number = BfioReadDouble(control.file); }

inline void ReadField(Rect16& rect) { rect = ReadRect16(control.file); }
inline void ReadField(ColorARGB& color) { ReadRaw4(control.file, &color); }

// Stored as four bytes, the first without meaning.
inline void ReadField(Color3& color) {
  ColorARGB stored;
  ReadField(stored);
  const float* fractions = tables.ByteFractionTable;
  color = {fractions[stored.red], fractions[stored.green], fractions[stored.blue]};
}

template <class... Field>
void ReadFields(Field&... fields) {
  (ReadField(fields), ...);
}

}  // namespace engine
