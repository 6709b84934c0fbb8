#include "pellix/host/texts_out.h"

#include <algorithm>

int32_t StringOutSize(std::string_view text) {
  return int32_t(std::min<size_t>(text.size(), INT32_MAX - 1)) + 1;
}

void CopyStringOut(std::string_view text, char* buffer, int32_t* size) {
  if (!buffer || !size || *size <= 0) return;
  const size_t length = std::min(size_t(*size) - 1, text.size());
  std::copy_n(text.data(), length, buffer);
  buffer[length] = 0;
  *size = int32_t(length) + 1;
}
