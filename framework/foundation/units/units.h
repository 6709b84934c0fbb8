#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "framework/foundation/text/regex_lexer.h"

class FWWindow;

// What stands behind a number: "12.5cm", "5' 6"", "30deg".
class FWUnit {
 public:
  enum Traits : uint8_t { kImperial = 1, kRare = 2, kFractions = 4 };  // the last: 1 1/2, and nothing else
  struct Description {
    const char* name;     // in lower case
    int16_t tokenID;      // of its pattern in a lexer
    double size;          // in meters or radians
    const char* pattern;  // of what stands behind the number
    const char* suffix;   // the same as it is printed
    uint8_t traits = 0;
    std::string (*format)(double value) = nullptr;  // in place of number and suffix
  };
  FWUnit(const FWUnit&) = delete;

  void Format(double value, FWString& out) const;
  const char* GetName() const { return description.name; }
  int16_t GetTokenID() const { return description.tokenID; }
  bool IsImperial() const { return description.traits & kImperial; }
  bool IsCommon() const { return !(description.traits & kRare); }

  double GetFactor() const { return factor; }  // its size in reference units
  double ToReference(double value) const { return value * factor; }
  double FromReference(double value) const { return value / factor; }

  // A number, which may be missing, and the unit; with `isTyped` every beginning of that too.
  void AddPattern(RELexer& lexer, bool isTyped) const;

 protected:
  explicit FWUnit(const Description& description) : description(description), factor(description.size) {}

  const Description description;
  double factor;
};

// Lengths or angles: what all units of a kind do together.
template <class Unit>
class FWUnitKind : public FWUnit {
 public:
  static Unit* Find(int32_t tokenID);  // null when there is none, as in the next one
  static Unit* FindByName(std::string_view name);
  static std::vector<Unit*> List();  // imperial ones last, else from the largest to the smallest

  // Adds up a text such as "2 m 50 cm", in the unit that comes first. False when it has anything else.
  static bool Parse(std::string_view text, double* value, Unit** unit);
  static bool MayBecomeValid(std::string_view text);  // while it is typed

 protected:
  explicit FWUnitKind(const Description& description) : FWUnit(description) {
    GetAll().push_back(static_cast<Unit*>(this));
  }
  static std::vector<Unit*>& GetAll();

 private:
  struct Lexers;
  static Lexers& GetLexers();
};

// The reference unit is the current one, a meter at first.
class FWLengthUnit : public FWUnitKind<FWLengthUnit> {
 public:
  explicit FWLengthUnit(const Description& description) : FWUnitKind(description) {}
  static FWLengthUnit& GetDefault();  // of numbers without a unit
  static void SetCurrent(const FWLengthUnit& unit);
  static const FWLengthUnit& GetCurrent();

  // Edit texts that take lengths. The value is in reference units; null is the default unit. Defined with the
  // controls.
  static void SetLength(FWWindow* window, int32_t id, double value, const FWLengthUnit* unit);
  static bool GetLength(FWWindow* window, int32_t id, double* value, FWLengthUnit** unit);
};

// The reference unit is a radian.
class FWAngleUnit : public FWUnitKind<FWAngleUnit> {
 public:
  explicit FWAngleUnit(const Description& description) : FWUnitKind(description) {}
  static FWAngleUnit& GetDefault();

  static void SetAngle(FWWindow* window, int32_t id, double value, const FWAngleUnit* unit);
  static bool GetAngle(FWWindow* window, int32_t id, double* value, FWAngleUnit** unit);
};

extern FWLengthUnit FWMeter, FWCentimeter, FWDecimeter, FWMillimeter, FWKilometer, FWInch, FWFoot, FWYard,
    FWMile, FWFloatingInch, FWDecameter;
extern FWAngleUnit FWRadian, FWDegree, FWMinuteArc, FWSecondArc;
