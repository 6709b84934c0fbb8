#include "plugins/tessmo/settings_dialog.h"

#include "plugins/sdk/dialogs/control_access.h"
#include "plugins/sdk/host.h"

namespace plugins {

constexpr int32_t kLayout = 21000;
enum Item : int32_t {
  kApply = 5,
  kSteps = 7,
  kLength = 8,
  kWeighting = 9,
  kSplitQuads = 10,
  kApplyWhen = 11,
  kColorChannel = 12,
  kKeepSource = 13,
};

CTessmoDialog::CTessmoDialog(TessmoInstance& instance)
    : CZqU_Window(kLayout, "Tessmo 1.0"), instance(instance.weak_from_this()), edited(instance) {
  EnableColorChannel();
}

RangeValue CTessmoDialog::GetItemRange(int32_t itemId) {
  switch (itemId) {
    case kSteps:
      return RangeValue(edited.maximumSteps);
    case kLength:
      return RangeValue(edited.segmentLength);
    case kWeighting:
      return RangeValue(edited.weighting);
    case kSplitQuads:
      return RangeValue(edited.splitQuads);
    case kApplyWhen:
      return RangeValue(edited.applyWhen);
    case kColorChannel:
      return RangeValue(edited.colorChannel);
    case kKeepSource:
      return RangeValue(edited.keepSource);
    default:
      return {};
  }
}

void CTessmoDialog::EnableColorChannel() {
  const bool hasColors =
      edited.weighting == TessmoInstance::kVertexColors || edited.weighting == TessmoInstance::kFacetColors;
  PluginSetControlEnableIfChanged(Find(kColorChannel), hasColors);
}

bool CTessmoDialog::Apply() {
  const std::shared_ptr<TessmoInstance> object = instance.lock();
  if (!object) return false;
  edited.lengthChannel = object->lengthChannel;  // which the host may have declared anew
  edited.stepsChannel = object->stepsChannel;
  *object = edited;
  TessmoApply(*object);
  return true;
}

bool CTessmoDialog::Run() { return CZqU_Window::Run() && Apply(); }

// The renderer has no weight maps, so two of the items exclude each other.
void CTessmoDialog::ItemHit(int32_t itemId) {
  ReadAll();
  const bool usesMap = edited.weighting == TessmoInstance::kWeightMap;
  const bool isOutside = edited.applyWhen == TessmoInstance::kOutsideRenderer;
  switch (itemId) {
    case kApply:
      if (Apply()) PluginResetHost();
      break;
    case kWeighting:
      if (usesMap) {
        edited.applyWhen = TessmoInstance::kOutsideRenderer;
        WriteItem(kApplyWhen);
      }
      EnableColorChannel();
      break;
    case kApplyWhen:
      if (usesMap && !isOutside) {
        edited.weighting = TessmoInstance::kUniform;
        WriteItem(kWeighting);
      }
      break;
    default:
      CZqU_Window::ItemHit(itemId);
  }
}

int32_t CTessmoDialog::KeyFilter(int32_t character, int32_t modifiers) {
  if (character != ' ' || !Zq_GetControlEnable(Find(kApply)))
    return CZqU_Window::KeyFilter(character, modifiers);
  ItemHit(kApply);
  return 1;
}

}  // namespace plugins
