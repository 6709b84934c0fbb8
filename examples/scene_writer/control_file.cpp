#include "examples/scene_writer/control_file.h"

#include "common/four_char_code.h"

namespace scene_writer {

void ControlFile::AddCommand(uint32_t code, std::initializer_list<FileName> files) {
  commands.Add(code);
  for (const FileName& file : files) commands.Add(shared.Reference(file));
}

void ControlFile::Init(const Animation& animation) {
  commands.Add(FourCC("INIT"), animation.firstFrame, animation.frameCount, 0, animation.effectFrames,
               animation.frameStep, 0.0);
  commands.Add(shared.Reference(animation.temporaryFolder.value_or(animation.output)));
  commands.Add(shared.Reference(animation.output));
  commands.Add(animation.memory);
}

void ControlFile::Main(const FileName& output, const Frame& frame) {
  AddCommand(FourCC("MAIN"), {output});
  AddFrame(commands, frame, shared);
}

void ControlFile::Temp(const FileName& output, const Frame& frame) {
  AddCommand(FourCC("TEMP"), {output});
  AddFrame(commands, frame, shared);
}

void ControlFile::BlurTemp(const FileName& output, const Frame& frame) {
  AddCommand(FourCC("BTMP"), {output});
  AddFrame(commands, frame, shared);
}

void ControlFile::GlowTemp(uint32_t group, const FileName& output, const Frame& frame) {
  commands.Add(FourCC("GTMP"), group, shared.Reference(output));
  AddFrame(commands, frame, shared);
}

void ControlFile::Blur(const FileName& source, const FileName& output, uint32_t ramp, Result result) {
  AddCommand(result == Result::frame ? FourCC("BLUR") : FourCC("BLUT"), {source, output});
  commands.Add(ramp);
}

void ControlFile::Glow(const FileName& glow, const FileName& base, const FileName& output, const Halo& halo,
                       Result result) {
  AddCommand(result == Result::frame ? FourCC("GLOW") : FourCC("GLOT"), {glow, base, output});
  commands.Add(halo.size, halo.intensity);
  if (halo.layers) AddRenderLayers(commands, *halo.layers, shared);
}

void ControlFile::Panorama(const FileName& source, const FileName& output) {
  AddCommand(FourCC("QTVR"), {source, output});
}

void ControlFile::Convert(const FileName& file) { AddCommand(FourCC("CONV"), {file}); }

void ControlFile::AssembleMovie(const FileName& soundSource, const FileName& movie, uint32_t options) {
  AddCommand(FourCC("QTAS"), {soundSource, movie});
  commands.Add(options);
}

void ControlFile::MakeObjectMovie(const FileName& movie, const ObjectMovie& views) {
  AddCommand(FourCC("QTOB"), {movie});
  commands.Add(views.type, views.columns, views.rows, views.loopSize, views.loopTicks);
  commands.Add(views.startPan, views.endPan, views.startTilt, views.endTilt, views.fieldOfView);
}

void ControlFile::Delete(const FileName& file) { AddCommand(FourCC("DELT"), {file}); }

void ControlFile::Message(std::string_view text) {
  commands.Add(FourCC("MESG"), uint32_t(text.size()));
  commands.AddText(text);
}

void ControlFile::Quit() { commands.Add(FourCC("QUIT")); }

std::string ControlFile::Compose(const std::string& folder) const {
  constexpr uint32_t kVersion = 24, kHeaderSize = 56;

  uint32_t flags = uint32_t(pictures) | uint32_t(importersFirst) << 26;
  ByteWriter blocks;
  if (effectSettings) {
    flags |= 1u << 21;
    blocks.Add(uint32_t(effectSettings->size()));
    blocks.AddText(*effectSettings);
  }
  if (compression) {
    const auto& [codec, depth, quality, temporalQuality, frameRate, keyFrameRate, dataRate, milliseconds,
                 minimumQuality, minimumTemporalQuality] = *compression;
    flags |= 1u << 27;
    blocks.Add(codec, depth, quality, temporalQuality, frameRate, keyFrameRate, dataRate, milliseconds,
               minimumQuality, minimumTemporalQuality);
  }
  const auto addWord = [&](int flag, const auto& word) {
    if (!word) return;
    flags |= 1u << flag;
    blocks.Add(*word);
  };
  addWord(20, rayRecursion);
  addWord(24, cacheMemory);
  addWord(23, cacheStamp);

  const auto referencesAt = kHeaderSize + blocks.Size();
  const std::string references = shared.ReferenceTable(referencesAt, folder);
  const std::string& pool = shared.DataPool();
  const auto poolAt = uint32_t(referencesAt + references.size());
  const auto commandsAt = uint32_t(poolAt + pool.size());

  ByteWriter file;
  file.Add(kVersion, flags);
  file.Add(0, 0, uint32_t(references.size()), referencesAt);
  file.Add(0, 0, uint32_t(pool.size()), poolAt);
  file.Add(commandsAt, FourCC("ZqDC"), 0, 0);
  for (const std::string& part : {blocks.Content(), references, pool, commands.Content()}) file.AddText(part);
  return file.Content();
}

}  // namespace scene_writer
