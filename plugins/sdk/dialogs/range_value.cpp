#include "plugins/sdk/dialogs/range_value.h"

#include <algorithm>
#include <cstdlib>

#include "plugins/sdk/dialogs/control_access.h"
#include "plugins/sdk/texts.h"

namespace plugins {

bool IsTextItem(ZqControl* control) {
  const int32_t type = Zq_GetControlType(control);
  return type == kZqStaticText || type == kZqEditText || IsUserControl(control);
}

// ---- Texts ----

bool RangeValue::Validate(std::string_view text) const {
  const auto isWithin = [&](double value) {
    return !(minimum == 0 && value < 0) && !(maximum && value > *maximum);
  };
  switch (type) {
    case Type::LONG:
    case Type::BYT1: {
      int32_t value;
      return PStrToLong(text, value) && isWithin(value);
    }
    case Type::DOUB:
    case Type::FLOT: {
      double value;
      return PStrToDouble(text, value) && isWithin(value);
    }
    case Type::STRN:
      return !maximum || double(text.size()) <= *maximum;
    default:
      return true;
  }
}

template <class Value>
Value RangeValue::Clamp(Value value) const {
  if (minimum && value < *minimum) return Value(*minimum);
  if (maximum && value > *maximum) return Value(*maximum);
  return value;
}

void RangeValue::SetFromText(std::string_view text) const {
  int32_t whole = 0;
  double real = 0;
  switch (type) {
    case Type::LONG:
      PStrToLong(text, whole);
      As<int32_t>() = Clamp(whole);
      break;
    case Type::BYT1:
    case Type::BYTE:
      PStrToLong(text, whole);
      As<uint8_t>() = type == Type::BYTE ? uint8_t(whole) : Clamp(uint8_t(whole));
      break;
    case Type::DOUB:
      PStrToDouble(text, real);
      As<double>() = Clamp(real);
      break;
    case Type::FLOT:
      PStrToDouble(text, real);
      As<float>() = float(Clamp(real));
      break;
    case Type::STRN:
      As<PStr>() = MakePStr(maximum ? text.substr(0, size_t(std::max(*maximum - 1, 0.0))) : text);
      break;
    default:
      break;
  }
}

std::string RangeValue::ToText() const {
  constexpr int32_t kDecimals = 5;
  switch (type) {
    case Type::LONG:
      return std::to_string(As<int32_t>());
    case Type::BYT1:
      return std::to_string(As<uint8_t>());
    case Type::DOUB:
      return PStrFromDouble(As<double>(), kDecimals);
    case Type::FLOT:
      return PStrFromDouble(As<float>(), kDecimals);
    case Type::STRN:
      return std::string(View(As<PStr>()));
    default:
      return "";
  }
}

// ---- Controls ----

static bool HasText(RangeValue::Type type) {
  using enum RangeValue::Type;
  return type == LONG || type == BYT1 || type == DOUB || type == FLOT || type == STRN;
}

void RangeValue::ReadFromControl(ZqControl* control) const {
  if (IsTextItem(control)) return SetFromText(PluginGetControlText(control));
  switch (type) {
    case Type::LONG:
      As<int32_t>() = int16_t(PluginGetControlValue(control));
      break;
    case Type::BYTE:
      As<uint8_t>() = uint8_t(PluginGetControlValue(control));
      break;
    case Type::FLAG: {
      const auto mask = int32_t(*minimum);
      const auto bits = uint32_t(std::abs(mask));
      const bool isSet = (PluginGetControlValue(control) != 0) == (mask >= 0);
      As<uint32_t>() = isSet ? As<uint32_t>() | bits : As<uint32_t>() & ~bits;
      break;
    }
    case Type::ARGB: {
      int32_t red = 0, green = 0, blue = 0, alpha = 0;
      Zq_GetColorButtonColor(control, &red, &green, &blue, &alpha);
      auto& bytes = As<uint8_t[4]>();
      bytes[0] = uint8_t(alpha), bytes[1] = uint8_t(red), bytes[2] = uint8_t(green), bytes[3] = uint8_t(blue);
      break;
    }
    default:
      break;
  }
}

void RangeValue::WriteToControl(ZqControl* control) const {
  if (IsTextItem(control)) {
    if (HasText(type)) PluginSetControlText(control, ToText());
    return;
  }
  switch (type) {
    case Type::LONG:
      PluginSetControlValue(control, int16_t(As<int32_t>()));
      break;
    case Type::BYTE:
      PluginSetControlValue(control, As<uint8_t>());
      break;
    case Type::FLAG: {
      const auto mask = int32_t(*minimum);
      const bool isSet = As<uint32_t>() & uint32_t(std::abs(mask));
      PluginSetControlValue(control, isSet == (mask >= 0));
      break;
    }
    case Type::ARGB: {
      const auto& bytes = As<uint8_t[4]>();
      Zq_SetColorButtonColor(control, bytes[1], bytes[2], bytes[3], bytes[0]);
      break;
    }
    default:
      break;
  }
}

}  // namespace plugins
