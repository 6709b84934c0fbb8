#include "slave/strips/strip_stitching.h"

#include <algorithm>

#include "slave/folders/folder_tools.h"
#include "slave/strips/psd_stitching.h"
#include "slave/strips/rpf_stitching.h"
#include "slave/strips/strip_names.h"

using namespace Zavuv;

namespace TarvUtils_II {

// ---- Groups ----

static std::string BaseNameOf(const FS_Path& strip) {
  FWDynamicString name;
  strip.GetBaseName(name);
  return std::string(name.View());
}

static std::string ExtensionOf(const FS_Path& strip) {
  FWDynamicString extension;
  strip.GetExtension(extension);
  return std::string(extension.View());
}

static int32_t NumberOf(const FS_Path& strip) {
  uint32_t number = 0;
  ParseNumberAfter(BaseNameOf(strip), '_', number);
  return int32_t(number);
}

bool AddToStripGroup(StripGroup& group, const FS_Path& strip) {
  if (group.empty() || ExtensionOf(group[0]) != ExtensionOf(strip) ||
      !IsSameImageStrip(BaseNameOf(group[0]), BaseNameOf(strip)))
    return false;
  group.insert(std::ranges::lower_bound(group, NumberOf(strip), {}, NumberOf), strip);
  return true;
}

static std::vector<StripGroup> GroupsOf(const std::vector<FS_Path>& strips) {
  std::vector<StripGroup> groups;
  for (const FS_Path& strip : strips) {
    const auto takesStrip = [&](StripGroup& group) { return AddToStripGroup(group, strip); };
    if (std::ranges::none_of(groups, takesStrip)) groups.push_back({strip});
  }
  return groups;
}

static bool IsComplete(const StripGroup& group, StitchTarget& target) {
  for (uint32_t i = 0; i < group.size(); ++i) {
    std::string name(group[i].GetLastName().View());
    uint32_t number;
    SplitStripName(name, &number);
    if (number == i) continue;
    target.message = "Error stitching " + name + ", strip " + std::to_string(i) + " is missed";
    return false;
  }
  return true;
}

// ---- Images ----

static bool Stitch(const StripGroup& group, StitchTarget& target) {
  std::string format = ExtensionOf(group[0]);
  ToLowerAscii(format);
  if (format == "psd") return StitchPSD(group, target);
  if (format == "rpf") return StitchRPF(group, target);
  for (const FS_Path& strip : group) CopyIntoFolder(strip, target.folder);
  return true;
}

bool StitchStrips(const std::vector<FS_Path>& strips, StitchTarget& target) {
  const std::vector<StripGroup> groups = GroupsOf(strips);
  return std::ranges::all_of(groups, [&](const StripGroup& group) { return IsComplete(group, target); }) &&
         std::ranges::all_of(groups, [&](const StripGroup& group) { return Stitch(group, target); });
}

}  // namespace TarvUtils_II
