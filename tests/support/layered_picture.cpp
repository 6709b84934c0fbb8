#include "tests/support/layered_picture.h"

#include <algorithm>
#include <stdexcept>

#include "common/byte_order.h"

namespace test_support {
namespace {

using Layer = LayeredPicture::Layer;
using Box = LayeredPicture::Box;

void Demand(bool isSound, const std::string& what) {
  if (!isSound) throw std::runtime_error("layered picture: " + what);
}

struct Reader {
  std::string_view bytes;

  std::string_view Take(size_t count) {
    Demand(count <= bytes.size(), "a part is too short");
    const std::string_view taken = bytes.substr(0, count);
    bytes.remove_prefix(count);
    return taken;
  }
  template <class T>
  T Number() {
    return LoadBigEndian<T>(Take(sizeof(T)).data());
  }
  Reader Part() { return {Take(Number<uint32_t>())}; }
  void Expect(std::string_view text) { Demand(Take(text.size()) == text, "no " + std::string(text)); }
};

Box ReadBox(Reader& file) {
  Box box;
  for (int32_t* edge : {&box.top, &box.left, &box.bottom, &box.right}) *edge = file.Number<int32_t>();
  return box;
}

// ---- Records ----

struct ListedChannel {
  int id;
  uint32_t length;
};

void ReadExtras(Reader extras, Layer& layer, size_t channelCount) {
  Reader mask = extras.Part();
  if (!mask.bytes.empty()) {
    Demand(mask.bytes.size() == 20, "size of a mask's data");
    layer.mask = ReadBox(mask);
  }
  Demand(extras.Part().bytes.size() >= 8 * channelCount, "too few blending ranges");
  const auto nameLength = extras.Number<uint8_t>();
  layer.name = extras.Take(nameLength);
  extras.Take(3 - nameLength % 4);
  while (!extras.bytes.empty()) {
    extras.Expect("8BIM");
    const std::string_view key = extras.Take(4);
    Reader value = extras.Part();
    if (key == "lsct") layer.group = value.Number<uint32_t>();
    if (key == "tsly") layer.alphaIsShape = value.Number<uint8_t>() != 0;
  }
}

std::vector<ListedChannel> ReadRecord(Reader& file, Layer& layer) {
  layer.box = ReadBox(file);
  std::vector<ListedChannel> channels(file.Number<uint16_t>());
  for (ListedChannel& channel : channels) channel = {file.Number<int16_t>(), file.Number<uint32_t>()};
  file.Expect("8BIM");
  layer.blend = file.Take(4);
  file.Take(4);
  ReadExtras(file.Part(), layer, channels.size());
  return channels;
}

// ---- Channels ----

// The lengths of some rows, then these rows.
std::string ReadRows(Reader& file, size_t rowCount, size_t width) {
  Reader lengths = {file.Take(2 * rowCount)};
  std::string pixels;
  for (size_t i = 0; i < rowCount; ++i) {
    const std::string row = UnpackBits(file.Take(lengths.Number<uint16_t>()));
    Demand(row.size() == width, "a row of " + std::to_string(row.size()) + " pixels");
    pixels += row;
  }
  return pixels;
}

std::string ReadChannel(Reader channel, const Box& box) {
  const auto compression = channel.Number<uint16_t>();
  const auto width = size_t(box.right - box.left), height = size_t(box.bottom - box.top);
  std::string pixels;
  if (compression == 0) {
    pixels = channel.Take(width * height);
  } else {
    Demand(compression == 1, "unknown compression");
    pixels = ReadRows(channel, height, width);
  }
  Demand(channel.bytes.empty(), "a channel is too long");
  return pixels;
}

void ReadLayers(Reader file, LayeredPicture& picture) {
  picture.layers.resize(file.Number<uint16_t>());
  std::vector<std::vector<ListedChannel>> channels;
  for (Layer& layer : picture.layers) channels.push_back(ReadRecord(file, layer));
  for (size_t i = 0; i < channels.size(); ++i) {
    Layer& layer = picture.layers[i];
    for (const auto& [id, length] : channels[i]) {
      layer.channels[id] =
          ReadChannel({file.Take(length)}, id == LayeredPicture::kMask ? layer.mask : layer.box);
    }
  }
  Demand(file.bytes.empty(), "more than the listed channels");
}

}  // namespace

std::string UnpackBits(std::string_view packed) {
  Reader file = {packed};
  std::string bytes;
  while (!file.bytes.empty()) {
    const auto header = file.Number<int8_t>();
    if (header >= 0) {
      bytes += file.Take(size_t(header) + 1);
    } else if (header != -128) {
      bytes.append(size_t(1 - header), file.Take(1)[0]);
    }
  }
  return bytes;
}

const Layer& LayeredPicture::operator[](std::string_view name) const {
  const auto found = std::ranges::find(layers, name, &Layer::name);
  Demand(found != layers.end(), "no layer " + std::string(name));
  return *found;
}

LayeredPicture ReadLayeredPicture(std::string_view bytes) {
  LayeredPicture picture;
  Reader file = {bytes};
  file.Expect("8BPS");
  Demand(file.Number<uint16_t>() == 1, "unknown version");
  file.Take(6);
  const auto channelCount = file.Number<uint16_t>();
  picture.height = file.Number<uint32_t>();
  picture.width = file.Number<uint32_t>();
  Demand(file.Number<uint16_t>() == 8 && file.Number<uint16_t>() == 3, "not in 8 bits of red, green, blue");
  file.Part();  // palette
  file.Part();  // resources
  Reader withMasks = file.Part();
  Demand(withMasks.bytes.size() % 2 == 0, "odd size");
  ReadLayers(withMasks.Part(), picture);
  Demand(withMasks.bytes.size() < 2, "more than layers");
  Demand(file.Number<uint16_t>() == 1, "unknown compression of the merged picture");
  picture.merged = ReadRows(file, size_t(channelCount) * picture.height, picture.width);
  Demand(file.bytes.empty(), "the merged picture is too long");
  return picture;
}

}  // namespace test_support
