#include "framework/foundation/units/units.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

#include "common/saturated.h"
#include "framework/foundation/text/string_patterns.h"
#include "framework/foundation/text/text.h"
#include "framework/foundation/units/unit_tokens.h"

// ---- Numbers as text ----

static std::string WholeText(double value) {
  char digits[512];  // the largest double has 309
  return {digits,
          std::to_chars(std::begin(digits), std::end(digits), value, std::chars_format::fixed, 0).ptr};
}

static constexpr int32_t kDecimals = 4, kScale = 10000;

// Of a number that is not negative, with up to four decimals.
static std::string NumberText(double value) {
  double whole = std::floor(value);
  int32_t fraction = (Saturated<int32_t>((value - whole) * kScale * 10) + 5) / 10;
  if (fraction == kScale) {
    fraction = 0;
    ++whole;
  }
  std::string text = WholeText(whole);
  if (fraction == 0) return text;
  const std::string digits = std::to_string(fraction);
  text += "." + std::string(kDecimals - digits.size(), '0') + digits;
  return text.substr(0, text.find_last_not_of('0') + 1);
}

static std::string InchText(double inches) {
  const std::string number = NumberText(inches);
  return number == "0" ? "" : number + '"';
}

// Whole units, and what is left in smaller ones; either may be missing.
static std::string PartsText(double whole, const char* suffix, const char* separator,
                             const std::string& rest) {
  if (whole == 0) return rest;
  return WholeText(whole) + suffix + (rest.empty() ? "" : separator + rest);
}

static constexpr int32_t kInchesPerFoot = 12, kFeetPerYard = 3, kFeetPerMile = 5280;

// Rounded as it is printed before it is split: 11.99999 inches are a foot.
static std::string ImperialText(double value, int32_t feetPerUnit, const char* suffix,
                                const char* separator) {
  const double inchesPerUnit = feetPerUnit * kInchesPerFoot;
  double whole = std::floor(value);
  double inches = std::round((value - whole) * inchesPerUnit * kScale) / kScale;
  if (inches == inchesPerUnit) {
    inches = 0;
    ++whole;
  }
  const double feet = std::floor(inches / kInchesPerFoot);
  const std::string rest = PartsText(feet, "'", " ", InchText(inches - feet * kInchesPerFoot));
  const std::string text = PartsText(whole, suffix, separator, rest);
  return text.empty() ? "0'" : text;
}

static std::string FeetText(double feet) { return ImperialText(feet, 1, "'", " "); }
static std::string YardText(double yards) { return ImperialText(yards, kFeetPerYard, "yd.", "-"); }
static std::string MileText(double miles) { return ImperialText(miles, kFeetPerMile, "mi.", "-"); }

void FWUnit::Format(double value, FWString& out) const {
  const double size = std::abs(value);
  out = value < 0 ? "-" : "";
  out += description.format ? description.format(size) : NumberText(size) + description.suffix;
}

// ---- The units ----

FWLengthUnit FWMeter({"meter", -100, 1, "m(eter)% | m.?", "m"});
FWLengthUnit FWCentimeter({"centimeter", -101, 0.01, "c(entimeter)% | cm.?", "cm"});
FWLengthUnit FWDecimeter({"decimeter", -102, 0.1, "d(ecimeter)% | dm.?", "dm", FWUnit::kRare});
FWLengthUnit FWMillimeter({"millimeter", -103, 0.001, "mil(limeter)% | mm.?", "mm"});
FWLengthUnit FWKilometer({"kilometer", -104, 1000, "k(ilometer)% | km.?", "km"});
FWLengthUnit FWInch({"inch", -105, 0.0254, "\" | i(nches)% | in.?", "\"",
                     FWUnit::kImperial | FWUnit::kFractions});
FWLengthUnit FWFoot({"foot", -106, 0.3048, "' | f(eet)% | f(oot)% | ft.?", "'", FWUnit::kImperial, FeetText});
FWLengthUnit FWYard({"yard", -107, 0.9144, "y(ard)% | yd.?", "yd.", FWUnit::kImperial | FWUnit::kRare,
                     YardText});
FWLengthUnit FWMile({"mile", -108, 1609, "mi(le)% | mi.", "mi.", FWUnit::kImperial, MileText});
FWLengthUnit FWFloatingInch({"floating inch", -109, 0.0254, "\" | i(nches)% | in.?", "\"",
                             FWUnit::kImperial | FWUnit::kRare});
FWLengthUnit FWDecameter({"decameter", -110, 10, "deca(meter)% | dkm.?", "dkm", FWUnit::kRare});

static constexpr double kPi = 3.14159265359;
FWAngleUnit FWRadian({"radian", -201, 1, "r(ad)%.?", "rad"});
FWAngleUnit FWDegree({"degree", -202, kPi / 180, "d(eg)%.?", "deg"});
FWAngleUnit FWMinuteArc({"minute of arc", -203, kPi / 10800, "' | m(in.)%", "'"});
FWAngleUnit FWSecondArc({"second of arc", -204, kPi / 648000, "\" | s(ec.)%", "\""});

FWLengthUnit& FWLengthUnit::GetDefault() { return FWMeter; }
FWAngleUnit& FWAngleUnit::GetDefault() { return FWDegree; }

static const FWLengthUnit* currentLengthUnit = &FWMeter;

const FWLengthUnit& FWLengthUnit::GetCurrent() { return *currentLengthUnit; }

void FWLengthUnit::SetCurrent(const FWLengthUnit& unit) {
  currentLengthUnit = &unit;
  for (FWLengthUnit* const each : GetAll()) each->factor = each->description.size / unit.description.size;
}

// ---- Finding them ----

template <class Unit>
std::vector<Unit*>& FWUnitKind<Unit>::GetAll() {
  static std::vector<Unit*> units;
  return units;
}

template <class Unit, class Test>
static Unit* FindUnit(const std::vector<Unit*>& units, Test test) {
  const auto found = std::ranges::find_if(units, test);
  return found == units.end() ? nullptr : *found;
}

template <class Unit>
Unit* FWUnitKind<Unit>::Find(int32_t tokenID) {
  return FindUnit(GetAll(), [&](const Unit* unit) { return unit->GetTokenID() == int16_t(tokenID); });
}

template <class Unit>
Unit* FWUnitKind<Unit>::FindByName(std::string_view name) {
  FWDynamicString lowerCase(name);
  FWLowerCase(lowerCase);
  return FindUnit(GetAll(), [&](const Unit* unit) { return lowerCase.View() == unit->GetName(); });
}

template <class Unit>
std::vector<Unit*> FWUnitKind<Unit>::List() {
  std::vector<Unit*> units = GetAll();
  std::erase_if(units, [](const FWUnit* unit) { return unit == &FWFloatingInch; });
  std::ranges::sort(units, {}, [](const Unit* unit) { return std::pair(unit->IsImperial(), -unit->factor); });
  return units;
}

// ---- Reading text ----

template <class Action>
static std::unique_ptr<RETokenAction> MakeAction() {
  return std::make_unique<Action>();
}

void FWUnit::AddPattern(RELexer& lexer, bool isTyped) const {
  const bool takesFractions = description.traits & kFractions;
  const std::string number =
      takesFractions ? R"((([\+ \-]? [0-9]+ \x20+)? [0-9]+ \/ [0-9]+)?)" : FWSignedRealPattern() + "%?";
  lexer.AddPattern("(" + number + "\\x20* (" + description.pattern + "))" + (isTyped ? "%" : ""),
                   description.tokenID,
                   takesFractions ? MakeAction<FWRationalInchAction> : MakeAction<FWUnitTokenAction>);
}

// What people type is a beginning most of the time; what they have entered should be complete, as "5 " would
// be a beginning of all units.
template <class Unit>
struct FWUnitKind<Unit>::Lexers {
  static constexpr int16_t kBareNumber = -10;

  Lexers() {
    for (RELexer* const lexer : {&entered, &typed}) {
      lexer->Reset(true, false);
      lexer->AddPattern("\\-+", kREBlank);
      lexer->AddPattern(FWSignedRealPattern() + "%", kBareNumber, MakeAction<FWUnitTokenAction>);
      for (const Unit* const unit : GetAll()) unit->AddPattern(*lexer, lexer == &typed);
      lexer->Compile();
    }
  }
  RELexer entered, typed;
};

template <class Unit>
typename FWUnitKind<Unit>::Lexers& FWUnitKind<Unit>::GetLexers() {
  static Lexers lexers;
  return lexers;
}

template <class Unit>
bool FWUnitKind<Unit>::MayBecomeValid(std::string_view text) {
  RELexer& lexer = GetLexers().typed;
  lexer.SetInput(text);
  for (;;) {
    const int16_t found = lexer.NextToken(nullptr, true);
    if (found == kREEnd) return true;
    if (found == kRENoMatch || found == kRENotReady) return false;
  }
}

// In feet and inches a sign counts until the next one: -5' 6" are five and a half feet. The hyphen of 5'-6"
// is none.
template <class Unit>
bool FWUnitKind<Unit>::Parse(std::string_view text, double* value, Unit** unit) {
  RELexer& lexer = GetLexers().entered;
  lexer.SetInput(text);
  Unit *first = nullptr, *justBefore = nullptr;
  double sum = 0, sign = 1;
  for (;;) {
    std::unique_ptr<RETokenAction> token;
    const int16_t found = lexer.NextToken(&token, false);
    if (found == kREEnd) break;
    if (found == kREBlank) {
      justBefore = nullptr;
      continue;
    }
    if (!token) return false;
    const auto& part = static_cast<const FWUnitTokenAction&>(*token);
    if (!std::isfinite(part.GetValue())) return false;
    Unit* const partUnit = found == Lexers::kBareNumber ? &Unit::GetDefault() : Find(found);
    const bool isJoined = justBefore && justBefore->IsImperial();
    if (part.GetSign() == '-') {
      if (!isJoined) sign = -1;
    } else if (part.GetSign() == '+' || !partUnit->IsImperial()) {
      sign = 1;
    }
    if (!first) first = partUnit;
    sum += sign * std::abs(part.GetValue()) * partUnit->factor / first->factor;
    justBefore = partUnit;
  }
  *value = sum;
  *unit = first ? first : &Unit::GetDefault();
  return true;
}

template class FWUnitKind<FWLengthUnit>;
template class FWUnitKind<FWAngleUnit>;
