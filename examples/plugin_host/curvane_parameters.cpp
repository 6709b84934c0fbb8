#include "examples/plugin_host/curvane_parameters.h"

#include "common/byte_writer.h"
#include "common/four_char_code.h"

namespace plugin_host {
namespace {

// Texts one behind the other. They are named by the places where they begin.
struct Pool {
  int32_t Add(const std::string& text) {
    const auto place = int32_t(bytes.size());
    bytes.append(text).push_back('\0');
    return place;
  }
  std::string bytes;
};

void AddPool(ByteWriter& out, const Pool& pool) {
  out.Add(int32_t(pool.bytes.size()));
  out.AddText(pool.bytes);
}

void AddNames(ByteWriter& out, Pool pool, const std::vector<std::string>& names) {
  out.Add(int32_t(names.size()));
  for (const std::string& name : names) out.Add(pool.Add(name));
  AddPool(out, pool);
}

void AddRange(ByteWriter& out) { out.Add(0.0, 360.0, int32_t{100}); }

void AddParameter(ByteWriter& out, int32_t name, double value) {
  constexpr uint32_t kIsChannel = 1;
  constexpr int32_t kNone = -1;
  out.Add(kIsChannel, name, kNone, kNone, FourCC("REAL"), value, value, -1e10, 1e10);
}

// What the statements compute besides the point.
std::vector<std::string> OwnNames(const std::vector<std::string>& statements) {
  std::vector<std::string> names;
  for (const std::string& statement : statements) {
    const std::string name = statement.substr(0, statement.find_first_of(" ="));
    if (name != "X" && name != "Y" && name != "Z") names.push_back(name);
  }
  return names;
}

}  // namespace

std::string CurvaneParameters(const Formula& formula) {
  constexpr int32_t kNone = -1;
  ByteWriter out;
  out.Add(FourCC("CRVN"), uint32_t{0x10001}, 1.0, uint32_t{0}, uint32_t{0});  // scale, inside out, triangles
  out.Add(int32_t{1}, int32_t{0}, int32_t{1});                                // the first of one formula

  Pool names;
  const int32_t name = names.Add(formula.name);
  out.Add(uint32_t{0}, name, kNone);
  AddRange(out);
  AddRange(out);
  AddParameter(out, kNone, 1);  // the weight

  Pool parameterNames;
  out.Add(int32_t(formula.parameters.size()));
  for (const auto& [parameter, value] : formula.parameters)
    AddParameter(out, parameterNames.Add(parameter), value);
  AddPool(out, parameterNames);
  out.Add(int32_t{0}, int32_t{0});  // no presets
  AddNames(out, {}, formula.statements);
  AddNames(out, names, {"X", "Y", "Z", "A1", "A2", "U", "V", "W"});
  AddNames(out, {}, OwnNames(formula.statements));
  return std::move(out).Content();
}

}  // namespace plugin_host
