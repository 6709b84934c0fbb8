#include "engine/control/preferences.h"

#include <algorithm>
#include <string>

#include "engine/control/settings_text.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"

namespace engine {

struct PreferenceKey {
  std::string_view name;
  int32_t EnginePreferences::*value;
};

constexpr PreferenceKey kPreferenceKeys[] = {
    {"CULLGROUPS", &EnginePreferences::groupCulling},
    {"RTREFLECTION", &EnginePreferences::rayTracedReflection},
    {"RTREFRACTION", &EnginePreferences::rayTracedRefraction},
    {"RTSHADOW", &EnginePreferences::rayTracedShadows},
    {"RTSHADER", &EnginePreferences::rayTracedShaders},
    {"RTRECURSION", &EnginePreferences::rayRecursion},
    {"RTBSP", &EnginePreferences::bspSetting},
    {"BLOCKSIZE", &EnginePreferences::blockSize},
};

static void ReadPreferencesText(FileSpec* file, EnginePreferences& preferences) {
  SettingsText settings;
  if (!SettingsOpen(settings, file)) return;
  for (; !SettingsAtEnd(settings); SettingsNextLine(settings)) {
    PString name = SettingsNextToken(settings);
    UpperCasePString(name);
    for (const PreferenceKey& key : kPreferenceKeys) {
      if (name.View() == key.name) preferences.*key.value = SettingsReadInt(settings);
    }
  }
  SettingsClose(settings);
}

void PlixApplyPreferences(const EnginePreferences& preferences) {
  EngineSettings& settings = run.settings;
  settings.groupCulling = preferences.groupCulling != 0;
  settings.rayTracedReflection = preferences.rayTracedReflection != 0;
  settings.rayTracedRefraction = preferences.rayTracedRefraction != 0;
  settings.rayTracedShadows = preferences.rayTracedShadows != 0;
  settings.rayTracedShaders = preferences.rayTracedShaders != 0;

  // Negative values count as very large ones.
  settings.rayRecursion = std::max<uint32_t>(preferences.rayRecursion, 1);
  settings.bspSetting = std::max<uint32_t>(preferences.bspSetting, 3);
  settings.blockSize = preferences.blockSize == 0 ? EnginePreferences().blockSize
                                                  : std::max<uint32_t>(preferences.blockSize, 1024);
  AnioOpenCacheFile(nullptr, &settings.cachePageFile);
}

void PlixReadPreferences(uint64_t memoryBudget) {
  constexpr uint64_t kReserve = 1572864;  // bytes left to the host program

  InitHeaps(memoryBudget != 0 ? memoryBudget : MemoryBudget(kReserve));

  // Preferences are optional: nothing that goes wrong with them stops a run or reaches the host.
  errors.QuietFlag = true;
  EnginePreferences preferences;
  FileSpec* file = nullptr;
  const std::string path = std::string(AnioGetEngineFolder()) + "Zq Resources/PellixPreferences.txt";
  if (AnioSpecFromPath(path.c_str(), &file, FileOrigin::engine)) ReadPreferencesText(file, preferences);
  AnioFreeFileSpec(file);
  errors.AbortFlag = errors.QuietFlag = false;

  PlixApplyPreferences(preferences);
}

}  // namespace engine
