#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/plugins/protocol/plugin_codes.h"
#include "plugins/sdk/host_functions.h"

namespace plugins {

// Ties a variable to a control of a dialog, between bounds if it has any.
class RangeValue {
 public:
  enum class Type : uint32_t {
    none = 0,
    LONG = plugin_protocol::Code("LONG"),  // int32_t
    DOUB = plugin_protocol::Code("DOUB"),  // double
    FLOT = plugin_protocol::Code("FLOT"),  // float
    BYT1 = plugin_protocol::Code("BYT1"),  // uint8_t
    BYTE = plugin_protocol::Code("BYTE"),  // uint8_t, without bounds
    FLAG = plugin_protocol::Code("FLAG"),  // bits of a uint32_t
    ARGB = plugin_protocol::Code("ARGB"),  // the bytes alpha, red, green, blue
    STRN = plugin_protocol::Code("STRN"),  // a text of records; its bounds are lengths
  };
  using Bound = std::optional<double>;

  RangeValue() = default;  // of nothing
  RangeValue(Type type, void* variable, Bound minimum = {}, Bound maximum = {})
      : type(type), variable(variable), minimum(minimum), maximum(maximum) {}
  explicit RangeValue(int32_t& variable, Bound minimum = {}, Bound maximum = {})
      : RangeValue(Type::LONG, &variable, minimum, maximum) {}
  explicit RangeValue(double& variable, Bound minimum = {}, Bound maximum = {})
      : RangeValue(Type::DOUB, &variable, minimum, maximum) {}
  explicit RangeValue(float& variable, Bound minimum = {}, Bound maximum = {})
      : RangeValue(Type::FLOT, &variable, minimum, maximum) {}

  // The control is on when the bits are set, or clear for a negative mask.
  static RangeValue Flag(uint32_t& bits, int32_t mask) { return {Type::FLAG, &bits, mask, 0}; }

  explicit operator bool() const { return type != Type::none; }
  bool NeedsFilter() const { return minimum && (*minimum != 0 || maximum); }

  // While somebody types: a small number may still become a large one.
  bool Validate(std::string_view text) const;

  void SetFromText(std::string_view text) const;
  std::string ToText() const;
  void ReadFromControl(ZqControl* control) const;
  void WriteToControl(ZqControl* control) const;

 private:
  template <class Value>
  Value& As() const {
    return *static_cast<Value*>(variable);
  }
  template <class Value>
  Value Clamp(Value value) const;

  Type type = Type::none;
  void* variable = nullptr;
  Bound minimum, maximum;
};

// Texts show such a variable as text, other controls as their value.
bool IsTextItem(ZqControl* control);

}  // namespace plugins
