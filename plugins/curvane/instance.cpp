#include "plugins/curvane/instance.h"

#include "plugins/sdk/channels.h"
#include "plugins/sdk/instances.h"

namespace plugins {

using plugin_protocol::Code;

// ---- In the scene ----

constexpr uint32_t kMagic = Code("CRVN"), kVersion = 0x10001;

template <class Pass, class Instance>
static void PassFields(const Pass& pass, Instance& instance) {
  pass(instance.scale, instance.flip, instance.triangles, instance.currentFormula, instance.editorWidth);
}

// What is damaged leaves the usual settings, and the formulas that came before the damage.
bool CurvaneInstance::Read(CStream& stream) {
  uint32_t magic = 0, version = 0;
  ReadFields{stream}(magic, version);
  bool isWhole = magic == kMagic && int16_t(version) >= 1;
  if (isWhole) {
    PassFields(ReadFields{stream}, *this);
    isWhole = !stream.error && formulas.Read(stream);
  }
  if (!isWhole) scale = 1, flip = triangles = editorWidth = 0, currentFormula = 1;
  isFirstUse = !isWhole;
  return isWhole;
}

void CurvaneInstance::Write(CStream& stream) const {
  WriteFields{stream}(kMagic, kVersion);
  PassFields(WriteFields{stream}, *this);
  formulas.Write(stream);
}

static InstanceTable<CurvaneInstance> instances;

CurvaneInstance* CurvaneGetInstance() {
  if (CurrentCall().selector != Code("INIT")) {
    if (CurvaneInstance* const found = instances.Find()) return found;
  }
  auto made = std::make_unique<CurvaneInstance>();
  const bool isStored = ReadStored(*made);
  return instances.Add(std::move(made), isStored);
}

void CurvaneFinish() {
  CurvaneInstance* const instance = instances.Find();
  if (instance) instance->server.Close();
  instances.Remove(instance);
}

// ---- In the host's channels ----

namespace {

// Each way through the channels meets them in one order. The ways differ in what they do with groups and
// values.
template <class Way>
void ForEachChannel(CurvaneInstance& instance, Way& way) {
  const auto passAngle = [&](const char* label, CFormulaRange& range) {
    way.BeginGroup(label);
    way.Real("From", range.from, range.fromChannel);
    way.Real("To", range.to, range.toChannel);
    way.Count("Steps", range.steps, range.stepsChannel);
    way.EndGroup();
  };
  way.Real("Scale", instance.scale, instance.scaleChannel);
  passAngle("Longtitude(A1)", instance.formulas.a1);
  passAngle("Lattitude(A2)", instance.formulas.a2);
  for (CFormula& formula : instance.formulas.formulas) {
    way.BeginGroup(formula.Name() ? formula.Name() : "");
    for (int32_t i = 0; i < int32_t(formula.parameters.size()); ++i) {
      CFormulaParam& parameter = formula.parameters[i];
      if (!(parameter.flags & CFormulaParam::kChannel)) continue;
      const char* const label = formula.ParamLabel(i);
      std::string_view name = label ? label : "";
      if (name.ends_with(':')) name.remove_suffix(1);
      way.Real(name, parameter.value, parameter.channel);
    }
    way.Real("Morph Weight", formula.weight.value, formula.weight.channel);
    way.EndGroup();
  }
}

struct Declare {
  void BeginGroup(const char* label) { channels.AddLabel(label); }
  void EndGroup() { channels.EndGroup(); }
  void Real(std::string_view name, double value, uint32_t& id) { id = channels.AddReal(name, value); }
  void Count(std::string_view name, int32_t value, uint32_t& id) {
    id = channels.AddUInt(name, uint32_t(value));
  }
  PluginChannelList channels;
};

struct Load {
  void BeginGroup(const char*) {}
  void EndGroup() {}
  void Real(std::string_view, double& value, uint32_t id) { channels.Get(id, value); }
  void Count(std::string_view, int32_t& value, uint32_t id) {
    auto count = uint32_t(value);
    channels.Get(id, count);
    value = int32_t(count);
  }
  PluginChannelQuery channels;
};

struct Save {
  void BeginGroup(const char*) {}
  void EndGroup() {}
  void Real(std::string_view, double value, uint32_t id) { channels.Set(id, value); }
  void Count(std::string_view, int32_t value, uint32_t id) { channels.Set(id, uint32_t(value)); }
  PluginChannelQuery channels;
};

struct List {
  void BeginGroup(const char*) {}
  void EndGroup() {}
  void Real(std::string_view, double, uint32_t& id) { ids.push_back(&id); }
  void Count(std::string_view, int32_t, uint32_t& id) { ids.push_back(&id); }
  std::vector<uint32_t*> ids;
};

}  // namespace

void CurvaneTakeChannels(CurvaneInstance& instance, CurvaneInstance& from) {
  List own, other;
  ForEachChannel(instance, own);
  ForEachChannel(from, other);
  instance.hasChannels = from.hasChannels && own.ids.size() == other.ids.size();
  if (!instance.hasChannels) return;
  for (size_t i = 0; i < own.ids.size(); ++i) *own.ids[i] = *other.ids[i];
}

void CurvaneDeclareChannels(CurvaneInstance& instance) {
  Declare declare;
  ForEachChannel(instance, declare);
  instance.hasChannels = true;
}

void CurvaneReadChannels(CurvaneInstance& instance) {
  if (!instance.hasChannels) return;
  Load load;
  ForEachChannel(instance, load);
  instances.Store(instance);
  PluginForgive();
}

static void CurvaneWriteChannels(CurvaneInstance& instance) {
  if (!instance.hasChannels) return;
  Save save;
  ForEachChannel(instance, save);
  PluginForgive();
}

void CurvaneCommit(CurvaneInstance& instance) {
  instance.isFirstUse = false;
  CurvaneWriteChannels(instance);
  const bool isStored = instances.Store(instance);  // else the call has failed, and stays so
  if (isStored && !instance.hasChannels) PluginReleaseChannels();
}

}  // namespace plugins
