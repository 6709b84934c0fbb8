#include "plugins/curvane/formulas/formula_parser.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <utility>

#include "plugins/curvane/formulas/statements.h"
#include "plugins/sdk/resource_file.h"
#include "plugins/sdk/texts.h"

namespace plugins {
namespace {

// Entries of the list of texts that says what is wrong.
enum ParseError : int32_t {
  kNoSection = 1,
  kUnknownSection,
  kSecondGeneral,
  kNoAssignment,
  kKeyTwice,
  kUnknownKey,
  kNoFlag,
  kNoReal,
  kNoCount = 10,
  kNoName,
  kNoDefault,
  kBadParameterName,
  kNamedLikeVariable,
  kNameTwice,
  kNameOfBoth,
  kBadAssignedName,
  kUnknownParameter,
  kNotAssigned,
  kMaximumOnly,
  kSliderWithoutBounds,
  kBadBuiltin = 28,
};
constexpr int32_t kErrorTexts = 128;

// The first keys of general sections and presets are the same.
enum PlaceKey { kPlaceName, kPlaceComments, kA1From, kA1To, kA1Steps, kA2From, kA2To, kA2Steps, kPicture };
constexpr std::string_view kPresetKeys[] = {"name",   "comments", "a1_min",   "a1_max", "a1_steps",
                                            "a2_min", "a2_max",   "a2_steps", "pictID"};
constexpr std::span<const std::string_view> kGeneralKeys = std::span(kPresetKeys).first(kPicture);

enum ParameterKey { kName, kTitle, kMinimum, kMaximum, kDefault, kSlider, kChannel };
constexpr std::string_view kParameterKeys[] = {"name", "title", "min", "max", "default", "slider", "channel"};

constexpr std::string_view kFormulaKeys[] = {"built_in"};

bool IsName(std::string_view text) {
  return !text.empty() && !(text.front() >= '0' && text.front() <= '9') &&
         std::ranges::all_of(text, IsNameCharacter);
}

class FormulaParser {
 public:
  FormulaParser(std::string_view text, CFormula& formula)
      : formula(formula), statements(SplitIntoStatements(text)) {}

  void Parse() {
    for (const char* name : kVariableNames) formula.variables.Add(name);
    while (next < statements.size()) ParseSection();
    section = {};
    CheckAssignedNames();
  }

  struct Failure {};

 private:
  // ---- Errors ----

  [[noreturn]] void Fail(ParseError error, std::string_view detail, const Statement* where) {
    std::string& message = formula.message;
    if (where) message = PStrFormat("Line %ld: ", where->firstLine);
    if (!section.empty()) message += PStrFormat(" (section %s)", section);
    if (!message.empty()) message += ": ";
    message += PluginGetIndexedString(kErrorTexts, error);
    message.resize(std::min<size_t>(message.size(), 254));
    formula.detail = detail.substr(0, 253);
    throw Failure();
  }
  [[noreturn]] void Fail(ParseError error, std::string_view detail) {
    Fail(error, detail, &statements[next]);
  }

  // ---- Values ----

  void ReadReal(std::string_view value, double& out) {
    if (!PStrToDouble(value.substr(0, kLongestPStr), out)) Fail(kNoReal, value);
  }
  void ReadCount(std::string_view value, int32_t& out) {
    if (!PStrToLong(value.substr(0, kLongestPStr), out) || out < 0) Fail(kNoCount, value);
  }
  bool ReadFlag(std::string_view value) {
    int32_t flag = 0;
    if (!PStrToLong(value.substr(0, kLongestPStr), flag) || flag < 0 || flag > 1) Fail(kNoFlag, value);
    return flag;
  }

  // ---- Sections ----

  static bool IsHeader(std::string_view statement) {
    return statement.size() >= 3 && statement.front() == '[' && statement.back() == ']';
  }

  // The statements up to the next header, each as a key's number and its value. Unknown keys are -1.
  template <class Take>
  void ForEachStatement(std::span<const std::string_view> keys, Take take) {
    uint32_t seen = 0;
    for (; next < statements.size() && !IsHeader(statements[next].text); ++next) {
      const std::string_view text = statements[next].text;
      const auto [key, value] = SplitStatement(text);
      if (key.empty()) Fail(kNoAssignment, text.starts_with('=') ? value : text);
      const auto found =
          std::ranges::find_if(keys, [&](std::string_view known) { return EqualsIgnoringCase(known, key); });
      const auto number = found == keys.end() ? -1 : int32_t(found - keys.begin());
      if (number >= 0 && seen >> number & 1) Fail(kKeyTwice, key);
      if (number >= 0) seen |= 1u << number;
      take(number, key, value);
    }
  }

  void ParseSection() {
    section = {};
    const std::string_view header = statements[next].text;
    if (!IsHeader(header)) Fail(kNoSection, header);
    const std::string_view name = Trim(header.substr(1, header.size() - 2));
    using Parse = void (FormulaParser::*)();
    constexpr std::pair<std::string_view, Parse> kSections[] = {
        {"general", &FormulaParser::ParseGeneral},
        {"param", &FormulaParser::ParseParameter},
        {"preset", &FormulaParser::ParsePreset},
        {"formula", &FormulaParser::ParseFormulaSection}};
    const auto* const found = std::ranges::find_if(
        kSections, [&](const auto& entry) { return EqualsIgnoringCase(entry.first, name); });
    if (found == std::end(kSections)) Fail(kUnknownSection, name);
    section = name;
    if (found == kSections && std::exchange(hasGeneral, true)) Fail(kSecondGeneral, name);
    ++next;
    (this->*found->second)();
  }

  // Texts of general sections and presets, and the bounds of the angles.
  template <class Place>
  void TakePlaceKey(int32_t key, std::string_view value, Place& place, CStringPool& pool) {
    CFormulaRange& range = key < kA2From ? place.a1 : place.a2;
    switch (key) {
      case kPlaceName:
        place.name = pool.Add(value);
        break;
      case kPlaceComments:
        place.comments = pool.Add(value);
        break;
      case kA1From:
      case kA2From:
        ReadReal(value, range.from);
        range.flags |= CFormulaRange::kFrom;
        break;
      case kA1To:
      case kA2To:
        ReadReal(value, range.to);
        range.flags |= CFormulaRange::kTo;
        break;
      case kA1Steps:
      case kA2Steps:
        ReadCount(value, range.steps);
        range.flags |= CFormulaRange::kSteps;
        break;
    }
  }

  void ParseGeneral() {
    ForEachStatement(kGeneralKeys, [&](int32_t key, std::string_view name, std::string_view value) {
      if (key < 0) Fail(kUnknownKey, name);
      TakePlaceKey(key, value, formula, formula.variables.pool);
    });
  }

  void CheckParameterName(std::string_view name) {
    const auto isName = [&](const char* variable) { return EqualsIgnoringCase(variable, name); };
    if (!IsName(name)) Fail(kBadParameterName, name);
    if (formula.FindParameter(name)) Fail(kNameTwice, name);
    if (std::ranges::any_of(kVariableNames, isName)) Fail(kNamedLikeVariable, name);
    if (formula.assignedNames.HasIgnoringCase(name)) Fail(kNameOfBoth, name);
  }

  void ParseParameter() {
    CFormulaParam parameter;
    CStringPool& pool = formula.parameterPool;
    bool hasDefault = false, wantsSlider = false;
    ForEachStatement(kParameterKeys, [&](int32_t key, std::string_view name, std::string_view value) {
      switch (key) {
        case kName:
          CheckParameterName(value);
          parameter.name = pool.Add(value);
          break;
        case kTitle:
          parameter.title = pool.Add(value);
          break;
        case kMinimum:
          ReadReal(value, parameter.minimum);
          parameter.flags |= CFormulaParam::kMinimum;
          break;
        case kMaximum:
          ReadReal(value, parameter.maximum);
          parameter.flags |= CFormulaParam::kMaximum;
          break;
        case kDefault:
          ReadReal(value, parameter.usual);
          parameter.value = parameter.usual;
          hasDefault = true;
          break;
        case kSlider:
          wantsSlider = ReadFlag(value);
          if (!wantsSlider) parameter.flags |= CFormulaParam::kNoSlider;
          break;
        case kChannel:
          if (!ReadFlag(value)) parameter.flags &= ~CFormulaParam::kChannel;
          break;
        default:
          Fail(kUnknownKey, name);
      }
    });
    const bool hasMinimum = parameter.flags & CFormulaParam::kMinimum;
    const bool hasMaximum = parameter.flags & CFormulaParam::kMaximum;
    if (hasMaximum && !hasMinimum) Fail(kMaximumOnly, "", nullptr);
    if (wantsSlider && !(hasMinimum && hasMaximum)) Fail(kSliderWithoutBounds, "", nullptr);
    if (parameter.name == kNoText) Fail(kNoName, "", nullptr);
    if (!hasDefault) Fail(kNoDefault, "", nullptr);
    formula.parameters.push_back(parameter);
  }

  void ParsePreset() {
    CFormulaPreset& preset = formula.presets.emplace_back();
    ForEachStatement(kPresetKeys, [&](int32_t key, std::string_view name, std::string_view value) {
      if (key == kPicture) return ReadCount(value, preset.picture);
      if (key >= 0) return TakePlaceKey(key, value, preset, formula.presetPool);
      const CFormulaParam* const parameter = formula.FindParameter(name);
      if (!parameter) Fail(kUnknownParameter, name);
      double number = 0;
      ReadReal(value, number);
      preset.values.push_back({parameter->name, number});
    });
  }

  void ParseFormulaSection() {
    ForEachStatement(kFormulaKeys, [&](int32_t key, std::string_view name, std::string_view value) {
      formula.statements.Add(statements[next].text);
      if (key == 0) {
        std::string message;
        if (!SetUpBuiltinFormula(value, formula, message)) Fail(kBadBuiltin, message);
        formula.flags |= CFormula::kBuiltIn;
      } else if (!IsName(name)) {
        Fail(kBadAssignedName, name);
      } else if (!formula.assignedNames.HasIgnoringCase(name)) {
        if (formula.FindParameter(name)) Fail(kNameOfBoth, name);
        formula.assignedNames.Add(name);
      }
    });
  }

  // The formula must compute a point. Its own names are those that are left.
  void CheckAssignedNames() {
    std::vector<int32_t>& offsets = formula.assignedNames.offsets;
    for (int32_t i = 0; i < kFormulaVariables; ++i) {
      const std::string_view name = kVariableNames[i];
      const auto found = std::ranges::find_if(
          offsets, [&](int32_t offset) { return formula.assignedNames.pool.View(offset) == name; });
      if (found != offsets.end()) {
        offsets.erase(found);
      } else if (i <= kZ && !(formula.flags & CFormula::kBuiltIn)) {
        Fail(kNotAssigned, name, nullptr);
      }
    }
  }

  CFormula& formula;
  const std::vector<Statement> statements;
  size_t next = 0;
  std::string section;  // for errors
  bool hasGeneral = false;
};

}  // namespace

bool ParseFormula(std::string_view text, CFormula& formula) {
  try {
    FormulaParser(text, formula).Parse();
    return true;
  } catch (FormulaParser::Failure) {
    return false;
  }
}

}  // namespace plugins
