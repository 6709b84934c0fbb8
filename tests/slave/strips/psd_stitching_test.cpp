#include "tests/slave/strips/strips_fixture.h"
#include "tests/support/file_size_limit.h"
#include "tests/support/stored_bytes.h"

namespace {

using test_support::StoredBytes;

constexpr int kWidth = 5;

struct Channel {
  int16_t id;
  bool hasRows = true;
};
struct Layer {
  std::string name;
  std::vector<Channel> channels;
  bool hasImage = true, hasMask = false;
};
struct Document {
  std::vector<Layer> layers;
  int firstRow = 0, rows = 0;
  int width = kWidth;
  uint16_t bits = 8, mergedChannels = 3, version = 1, compression = 1;
};

// The sizes of all rows, then the rows. Their bytes depend on the row's number in the whole image alone.
StoredBytes Rows(const Document& document, int seed) {
  StoredBytes sizes, rows;
  for (int row = document.firstRow; row < document.firstRow + document.rows; ++row) {
    const std::string packed(size_t(2 + row % 3), char(seed + row));
    sizes.Put(uint16_t(packed.size()));
    rows.Raw(packed);
  }
  return sizes.Raw(rows.bytes);
}

StoredBytes Area(const Document& document, bool isFilled) {
  return isFilled ? StoredBytes().Put(0, 0, document.rows, document.width) : StoredBytes().Repeat(4, 0);
}

StoredBytes Part(const StoredBytes& content) {
  return StoredBytes().Put(uint32_t(content.bytes.size())).Raw(content.bytes);
}

StoredBytes Layers(const Document& document) {
  StoredBytes records, data;
  int seed = 0;
  for (const Layer& layer : document.layers) {
    records.Raw(Area(document, layer.hasImage).bytes).Put(uint16_t(layer.channels.size()));
    for (const Channel& channel : layer.channels) {
      StoredBytes content;
      content.Put(uint16_t(channel.hasRows ? document.compression : 0));
      if (channel.hasRows) content.Raw(Rows(document, seed += 10).bytes);
      records.Put(channel.id, uint32_t(content.bytes.size()));
      data.Raw(content.bytes);
    }
    StoredBytes extras;
    extras.Raw(Part(layer.hasMask ? Area(document, true).Put(0) : StoredBytes()).bytes);
    extras.Put(0, uint8_t(layer.name.size())).Raw(layer.name);
    records.Raw("8BIMnorm").Put(0).Raw(Part(extras).bytes);
  }
  return StoredBytes().Put(uint16_t(document.layers.size())).Raw(records.bytes + data.bytes);
}

std::string Write(const Document& document) {
  StoredBytes file, sizes, rows;
  file.Raw("8BPS").Put(document.version, 0, uint16_t(0), document.mergedChannels);
  file.Put(document.rows, document.width, document.bits, uint16_t(3));
  file.Raw(Part({"palette"}).bytes + Part({"resources"}).bytes);
  StoredBytes layers = document.layers.empty() ? StoredBytes() : Part(Layers(document));
  if (layers.bytes.size() % 2 == 1) layers.Put(uint8_t(0));
  file.Raw(Part(layers).bytes).Put(document.compression);
  for (int i = 0; i < document.mergedChannels; ++i) {
    const std::string channel = Rows(document, 100 * i).bytes;
    sizes.Raw(channel.substr(0, size_t(2 * document.rows)));
    rows.Raw(channel.substr(size_t(2 * document.rows)));
  }
  return file.Raw(sizes.bytes + rows.bytes).bytes;
}

// With a folder that has a mask but no image of its own.
const std::vector<Layer> kLayers = {
    {"</Layer group>", {{-1, false}, {0, false}}, false},
    {"Light", {{-1}, {0}, {1}, {2}}},
    {"Masked", {{-1}, {0}, {1}, {2}, {-2}}, true, true},
    {"Folder", {{-1, false}, {0, false}, {-2}}, false, true},
};

class PsdStrips : public StripsFixture {
 protected:
  PsdStrips() {
    folder.Write("img_0.psd", Write({kLayers, 0, 2}));
    folder.Write("img_1.psd", Write(middle));
    folder.Write("img_2.psd", Write({kLayers, 6, 1}));
  }
  std::string JoinWith(const std::string& strip) {
    folder.Write("img_1.psd", strip);
    return JoinOrWhyNot({"img_1.psd", "img_2.psd", "img_0.psd"});
  }

  const Document middle = {kLayers, 2, 4};
};

TEST_F(PsdStrips, JoinToTheWholeDocument) {
  folder.Write("joined/img.psd", "old");
  EXPECT_EQ(JoinWith(Write(middle)), "");
  EXPECT_EQ(folder.Read("joined/img.psd"), Write({kLayers, 0, 7}));
  for (const char* name : {"img_0.PSD", "img_x.psd", "img.psd"}) {  // one strip is a whole document
    folder.Write(name, Write(middle));
    EXPECT_TRUE(Join({name}));
  }
  EXPECT_EQ(folder.Read("joined/img.PSD"), Write(middle));
  EXPECT_EQ(folder.Read("joined/img.psd"), Write(middle));
}

TEST_F(PsdStrips, MayComeFromOtherPrograms) {
  const auto run = [this](const std::string& command) {
    return std::system(("cd " + folder.Path() + " && " + command).c_str());
  };
  const auto makeStrips = [&](const std::string& compression) {
    return run("for i in 0 1 2; do convert a.png b.png -crop 40x10+0+${i}0 +repage -compress " + compression +
               " img_$i.psd; done");
  };
  ASSERT_EQ(run("convert -size 40x30 plasma:fractal -depth 8 a.png && convert a.png -flop b.png"), 0);
  ASSERT_EQ(makeStrips("None"), 0);
  EXPECT_EQ(JoinOrWhyNot({"img_0.psd", "img_1.psd", "img_2.psd"}),
            "Error Stitching PSD: img_0.psd is not a valid PSD file");
  ASSERT_EQ(makeStrips("RLE"), 0);
  EXPECT_EQ(JoinOrWhyNot({"img_0.psd", "img_1.psd", "img_2.psd"}), "");
  EXPECT_EQ(run("compare -metric AE 'joined/img.psd[0]' a.png null: 2> /dev/null"), 0);
  EXPECT_EQ(run("compare -metric AE 'joined/img.psd[1]' b.png null: 2> /dev/null"), 0);
}

TEST_F(PsdStrips, ThatDontFitAreRefused) {
  const std::string error = "Error Stitching PSD: ";
  const std::string invalid = error + "img_1.psd is not a valid PSD file";
  const std::string otherWidth = error + "all fragments should have same width";
  const std::string otherLayers = error + "all fragments should have same layers/channels";
  const auto changed = [this](const auto& change) {
    Document document = middle;
    change(document);
    return Write(document);
  };
  const std::pair<std::string, std::string> cases[] = {
      {"not one at all", invalid},
      {changed([](Document& strip) { strip.width = 6; }), otherWidth},
      {changed([](Document& strip) { strip.bits = 16; }), otherLayers},
      {changed([](Document& strip) { strip.mergedChannels = 4; }), otherLayers},
      {changed([](Document& strip) { strip.layers.pop_back(); }), otherLayers},
      {changed([](Document& strip) { strip.layers[1].name = "Shade"; }), otherLayers},
      {changed([](Document& strip) { strip.layers[1].channels.pop_back(); }), otherLayers},
      {changed([](Document& strip) { std::swap(strip.layers[1], strip.layers[2]); }), otherLayers},
      {changed([](Document& strip) { strip.layers[3].channels[2].hasRows = false; }), invalid},
      {changed([](Document& strip) { strip.layers[3].hasMask = false; }), invalid},
      {changed([](Document& strip) { strip.layers[1].hasImage = false; }), invalid},
      {changed([](Document& strip) { strip.layers.resize(1); }), invalid},  // nothing but an empty one
      {changed([](Document& strip) { strip.layers.clear(); }), invalid},
      {changed([](Document& strip) { strip.mergedChannels = 0; }), invalid},
      {changed([](Document& strip) { strip.compression = 0; }), invalid},
      {changed([](Document& strip) { strip.compression = 2; }), invalid},
      {changed([](Document& strip) { strip.version = 2; }), invalid},
      {changed([](Document& strip) { strip.rows = 29998; }), error + "img_2.psd is not a valid PSD file"},
  };
  for (const auto& [strip, message] : cases) EXPECT_EQ(JoinWith(strip), message);
}

TEST_F(PsdStrips, DamagedOnesLeaveNoDocument) {
  const std::string sound = Write(middle);
  for (size_t length = 0; length < sound.size(); ++length) {
    ASSERT_EQ(JoinWith(sound.substr(0, length)), "Error Stitching PSD: can't read img_1.psd") << length;
  }
  for (size_t place = 0; place < sound.size(); ++place) {
    std::string damaged = sound;
    damaged[place] = char(~damaged[place]);
    if (JoinWith(damaged).empty()) std::filesystem::remove(folder / "joined/img.psd");
  }
}

TEST_F(PsdStrips, AFullDiskLeavesTheOldDocument) {
  const auto joinOnFullDisk = [this] {
    const test_support::FileSizeLimit limit(400);
    return Join({"img_0.psd", "img_1.psd", "img_2.psd"});
  };
  EXPECT_FALSE(joinOnFullDisk());
  EXPECT_EQ(target.message.View(), "Error Stitching PSD:  file write error");
  EXPECT_TRUE(std::filesystem::is_empty(folder / "joined"));
  folder.Write("joined/img.psd", "old");
  EXPECT_FALSE(joinOnFullDisk());
  EXPECT_EQ(folder.Read("joined/img.psd"), "old");
}

}  // namespace
