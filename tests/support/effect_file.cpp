#include "tests/support/effect_file.h"

#include <cstring>
#include <stdexcept>

namespace test_support {
namespace {

class Reader {
 public:
  Reader(const std::string& bytes, uint64_t position) : bytes(bytes), position(position) {}

  template <class T>
  T Next() {
    if (position > bytes.size() || bytes.size() - position < sizeof(T))
      throw std::out_of_range("end of file");
    T value;
    std::memcpy(&value, &bytes[position], sizeof value);
    position += sizeof value;
    return value;
  }

  // Packets of up to 128 copies, or of so many different units.
  std::vector<double> Runs(size_t unitCount, size_t unitSize) {
    std::vector<double> values;
    while (values.size() < unitCount * unitSize) {
      const int header = Next<uint8_t>();
      const int copies = header < 128 ? header + 1 : 1, units = header < 128 ? 1 : header - 127;
      for (int unit = 0; unit < units; ++unit) {
        std::vector<double> value(unitSize);
        for (double& byte : value) byte = Next<uint8_t>();
        for (int i = 0; i < copies; ++i) values.insert(values.end(), value.begin(), value.end());
      }
    }
    if (values.size() > unitCount * unitSize) throw std::length_error("a run goes on behind its plane");
    return values;
  }

  std::vector<double> Curve(size_t count) {
    auto value = Next<float>();
    std::vector<double> values(count > 0, value);
    while (values.size() < count) {
      const int length = Next<uint8_t>() + 1;
      const auto slope = Next<float>();
      for (int i = 0; i < length; ++i) values.push_back(value += slope);
    }
    if (values.size() > count) throw std::length_error("a piece goes on behind its curve");
    return values;
  }

  const std::string& bytes;
  uint64_t position;
};

std::vector<double> Colors(Reader& reader, size_t width) {
  std::vector<double> colors = reader.Runs(width, 3);
  for (size_t i = 0; i < colors.size(); i += 3) std::swap(colors[i], colors[i + 2]);  // stored red first
  return colors;
}

EffectFile::Frame ReadFrame(const std::string& bytes, uint64_t start) {
  constexpr uint32_t kColored = 0x10;
  EffectFile::Frame frame = {};
  Reader header(bytes, start);
  frame.width = header.Next<uint32_t>();
  frame.height = header.Next<uint32_t>();
  header.position = start + 24;
  std::vector<bool> isPresent(13);
  for (uint32_t y = 0; y < frame.height; ++y) {
    Reader reader(bytes, start + header.Next<uint64_t>());
    if (y == 0) {
      frame.typeWord = reader.Next<uint32_t>();
      if (reader.Next<uint32_t>() != 12) throw std::runtime_error("no list of 12 planes");
      for (uint32_t plane = 1; plane <= 12; ++plane) isPresent[plane] = reader.Next<uint32_t>() == plane;
    }
    const bool colored = frame.typeWord & kColored;
    EffectFile::Line line;
    for (const int plane : {1, 2, 3, 4, 6, 5, 7, 9, 8, 10, 12, 11}) {
      if (!isPresent[plane]) continue;
      const bool isMask = plane == 4 || plane == 7 || plane == 10;
      if (colored && (isMask || plane == 3))
        line[plane] = Colors(reader, frame.width);
      else if (plane == 3)
        line[plane] = reader.Runs(frame.width / 2, 4);
      else if (isMask || plane < 3)
        line[plane] = reader.Runs(frame.width, 1);
      else
        line[plane] = reader.Curve(frame.width);
    }
    frame.lines.push_back(line);
  }
  return frame;
}

}  // namespace

EffectFile ReadEffectFile(const std::string& bytes) {
  EffectFile file = {};
  Reader header(bytes, 4);
  const auto frameCount = header.Next<uint32_t>();
  const auto tableStart = header.Next<uint64_t>();
  header.position = 20;
  file.width = header.Next<uint32_t>();
  file.height = header.Next<uint32_t>();
  file.typeWord = header.Next<uint32_t>();
  header.position = 48;
  file.frameRate = header.Next<double>();
  file.aspect = header.Next<double>();
  Reader table(bytes, tableStart);
  for (uint32_t i = 0; i < frameCount; ++i) {
    const auto start = table.Next<uint64_t>(), length = table.Next<uint64_t>();
    if (i == 0) file.tableSize = uint32_t((start - tableStart) / 16);
    if (length % 4 != 0) throw std::runtime_error("a frame ends at an odd place");
    file.frames.push_back(ReadFrame(bytes.substr(0, start + length), start));
  }
  return file;
}

}  // namespace test_support
