#include "engine/control/effect_settings.h"

#include <algorithm>
#include <array>
#include <bit>
#include <string>

#include "common/four_char_code.h"
#include "engine/control/settings_text.h"
#include "engine/output/switcher/effect_sink.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/run_state.h"

namespace engine {

constexpr uint32_t kTag = FourCC("CTRL");

static bool IsOneOf(uint32_t type, std::initializer_list<uint32_t> types) {
  return std::ranges::find(types, type) != types.end();
}

static void ApplyEffectSettings(const EFXSettingsRec& settings) {
  EffectOutput& effects = run.effects;
  effects.present = true;
  effects.active = settings.outputPath[0] != 0;
  effects.height = settings.height;
  effects.width = settings.width;
  effects.effectType = settings.effectType;
  std::ranges::copy(settings.channelSource, effects.channelSource);
  effects.keyOutput = settings.keyOutput != 0;
  effects.channel1Used = settings.channelSource[0] != 0 && IsOneOf(settings.effectType, {3, 8, 9, 10, 11});
}

// Stops the run when the sink does not start; then there is no effect output either.
static void StartEffectSink(const EFXSettingsRec& settings, int32_t errorNumber) {
  if (!run.effects.active) return;
  if (!errors.AbortFlag) {
    FileSpec* old = nullptr;
    AnioSpecFromPath(settings.outputPath, &old);
    AnioDelete(old);
    AnioFreeFileSpec(old);
    if (EFXSinkBegin(settings)) return;
  }
  ReportInternalError(kTag, errorNumber, 0);
  run.effects = EffectOutput();
}

// A stored path may come from a system that separates names with '\', and that of a network job leads only
// into the job's folder. False when the record has no room for it.
static bool LocalizePath(char (&stored)[EFXSettingsRec::kPathLength]) {
  stored[sizeof stored - 1] = 0;
  std::string path = stored;
  std::ranges::replace(path, '\\', '/');
  const std::string& jobFolder = AnioGetJobFolder();
  if (!jobFolder.empty() && !path.empty()) path = jobFolder + std::string(PathFileName(path));
  if (path.size() >= sizeof stored) return false;
  std::ranges::fill(stored, 0);
  std::ranges::copy(path, stored);
  return true;
}

void ReadEffectSettings() {
  const uint32_t size = BfioReadLong(control.file);
  if (size > uint64_t(BfioGetLength(control.file) - BfioTell(control.file))) {
    return ReportInternalError(kTag, 14, int32_t(size));
  }

  // The block is the record as it lies in memory; what a short one leaves out is zero.
  std::array<uint8_t, sizeof(EFXSettingsRec)> bytes = {};
  const size_t known = std::min<size_t>(size, bytes.size());
  BfioReadBytes(control.file, bytes.data(), known);
  BfioSkip(control.file, int64_t(size - known));
  auto settings = std::bit_cast<EFXSettingsRec>(bytes);
  settings.secondPath[sizeof settings.secondPath - 1] = 0;
  const bool isJob = !AnioGetJobFolder().empty();
  if (!LocalizePath(settings.outputPath) || (isJob && !LocalizePath(settings.secondPath))) {
    return ReportInternalError(kTag, 15, 0);
  }

  ApplyEffectSettings(settings);
  run.effects.coloredMasks = !run.effects.active && IsOneOf(settings.effectType, {6, 7, 8, 11});
  StartEffectSink(settings, 15);
}

// ---- "EFXSettings.txt" ----

constexpr int32_t kSwitched = -2;  // source 0 or 1, as line 6 says

struct EffectKind {
  int32_t code;
  uint32_t type;
  int32_t channelSource[3];
};

constexpr EffectKind kEffectKinds[] = {
    {1, 0, {-1, -1, -1}},        {2, 1, {-1, -1, -1}},         {3, 2, {-1, -1, -1}},
    {4, 3, {kSwitched, -1, -1}}, {41, 3, {kSwitched, -1, -1}}, {42, 4, {1, 2, -1}},
    {43, 5, {0, 1, 2}},          {52, 7, {0, 1, -1}},          {6, 8, {kSwitched, -1, -1}},
    {7, 9, {kSwitched, -1, -1}}, {8, 10, {kSwitched, -1, -1}}, {9, 11, {kSwitched, -1, -1}},
};
constexpr EffectKind kOtherEffectKind = {0, 6, {0, -1, -1}};

static EffectKind FindEffectKind(int32_t code, bool channelSwitch) {
  const auto* known = std::ranges::find(kEffectKinds, code, &EffectKind::code);
  EffectKind kind = known == std::end(kEffectKinds) ? kOtherEffectKind : *known;
  if (kind.channelSource[0] == kSwitched) kind.channelSource[0] = channelSwitch;
  return kind;
}

static void ReadPathLine(SettingsText& text, char (&path)[EFXSettingsRec::kPathLength]) {
  const PString line = SettingsReadStringLine(text);
  std::ranges::copy(line.View(), path);
}

static EFXSettingsRec ReadEffectLines(SettingsText& text) {
  EFXSettingsRec settings;
  ReadPathLine(text, settings.outputPath);
  ReadPathLine(text, settings.secondPath);
  settings.word528 = uint32_t(SettingsReadIntLine(text));
  settings.lineStandard = uint32_t(SettingsReadIntLine(text));
  settings.keyOutput = SettingsReadIntLine(text) != 0;
  const bool channelSwitch = SettingsReadIntLine(text) != 0;
  settings.real592 = SettingsReadRealLine(text);
  const EffectKind kind = FindEffectKind(SettingsReadIntLine(text), channelSwitch);
  settings.word612 = uint16_t(SettingsReadIntLine(text));
  settings.word624 =
      uint16_t(SettingsAtEnd(text) ? int32_t(settings.lineStandard) : SettingsReadIntLine(text));

  settings.width = 720;
  settings.height = settings.lineStandard ? 576 : 486;
  settings.effectType = kind.type;
  std::ranges::copy(kind.channelSource, settings.channelSource);
  settings.isSpecialEffect = kind.type >= 9;
  settings.isPlainEffect = kind.type < 9 || settings.keyOutput;
  settings.hasChannel1 = kind.channelSource[0] >= 0;
  settings.hasChannel2 = kind.channelSource[1] >= 0;
  settings.hasChannel3 = kind.channelSource[2] >= 0;
  settings.hasFill = IsOneOf(kind.type, {1, 2, 6, 7, 8, 11});
  settings.hasKey = IsOneOf(kind.type, {0, 2});
  settings.hasWarp = kind.type >= 3;
  return settings;
}

void ReadEffectSettingsText() {
  constexpr uint32_t kLastType = 9;  // the others come only with a control file

  FileSpec* file = nullptr;
  SettingsText text;
  if (AnioSpecFromPath("EFXSettings.txt", &file, FileOrigin::engine) && SettingsOpen(text, file)) {
    const EFXSettingsRec settings = ReadEffectLines(text);
    SettingsClose(text);
    ApplyEffectSettings(settings);
    run.effects.coloredMasks = !run.effects.active;
    if (settings.effectType > kLastType) ReportInternalError(kTag, 16, 0);
    StartEffectSink(settings, 17);
  }
  AnioFreeFileSpec(file);
}

}  // namespace engine
