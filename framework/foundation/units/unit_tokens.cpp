#include "framework/foundation/units/unit_tokens.h"

#include <algorithm>
#include <utility>

static double TakeDigits(std::string_view& rest) {
  double number = 0;
  for (; !rest.empty() && rest.front() >= '0' && rest.front() <= '9'; rest.remove_prefix(1))
    number = number * 10 + (rest.front() - '0');
  return number;
}

static bool TakeSlash(std::string_view& rest) {
  if (!rest.starts_with('/')) return false;
  rest.remove_prefix(1);
  return true;
}

void FWRationalInchAction::Perform() {
  std::string_view rest = text;
  const bool hasSign = GetSign() == '-' || GetSign() == '+';
  rest.remove_prefix(hasSign);
  double whole = TakeDigits(rest), numerator = 0, denominator = 1;
  if (TakeSlash(rest)) {
    numerator = std::exchange(whole, 0);
    denominator = TakeDigits(rest);
  } else {
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    numerator = TakeDigits(rest);
    if (TakeSlash(rest)) denominator = TakeDigits(rest);
  }
  value = (GetSign() == '-' ? -1 : 1) * (whole + numerator / denominator);
}
