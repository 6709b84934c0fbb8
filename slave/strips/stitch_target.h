#pragma once

#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "zavuv/path.h"
#include "zavuv/stream.h"

using StripGroup = std::vector<Zavuv::FS_Path>;  // the strips of one image, from its top

// Where joined images go, and why one could not be made.
struct StitchTarget {
  Zavuv::FS_Path folder;
  FWStr<256> message;
  std::span<uint8_t> copyBuffer;  // the caller's, of at least one byte: all that is copied goes through it

  // Each adds to the message and answers false.
  bool Fail(std::string_view text);
  bool FailRead(std::string_view text, const Zavuv::FS_Path& file);  // the text, then the file's name
  bool FailFile(const Zavuv::FS_Path& file, std::string_view text);
};

// Copies to where a stream stands.
class BlockCopier {
 public:
  BlockCopier(Zavuv::Strm_Stream& output, std::span<uint8_t> buffer) : output(output), buffer(buffer) {}

  void CopyFileRange(const Zavuv::FS_Path& file, uint64_t offset, uint64_t count);
  void CopyFrom(Zavuv::Strm_Stream& source, uint64_t count);
  void CopyWithin(uint64_t to, uint64_t from, uint64_t count);  // from one place of the output to another

 private:
  Zavuv::Strm_Stream& output;
  const std::span<uint8_t> buffer;
};

// Has a joined file written, which is named for the image of the strips. Only a whole one gets there.
using WriteStrips = std::function<void(Zavuv::Strm_Stream& output, BlockCopier& copier)>;
bool WriteJoinedFile(const StripGroup& strips, StitchTarget& target, const WriteStrips& write);
