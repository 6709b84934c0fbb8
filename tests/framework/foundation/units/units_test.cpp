#include "framework/foundation/units/units.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

std::string Text(const FWUnit& unit, double value) {
  FWStr<255> text;
  unit.Format(value, text);
  return std::string(text.View());
}

TEST(Units, PrintNumbersWithTheUnit) {
  const struct {
    const FWUnit& unit;
    double value;
    const char* text;
  } cases[] = {
      {FWMeter, 0.3333333, "0.3333m"},
      {FWMeter, 0.99999, "1m"},
      {FWMeter, 1.99996, "2m"},
      {FWMeter, -0.125, "-0.125m"},
      {FWMeter, 5e12, "5000000000000m"},
      {FWDecameter, 2.05, "2.05dkm"},
      {FWFoot, 5.5, "5' 6\""},
      {FWFoot, 0, "0'"},
      {FWFoot, -0.25, "-3\""},
      {FWFoot, 6.999999999999999, "7'"},
      {FWFoot, 0.999999, "1'"},
      {FWYard, 1.5, "1yd.-1' 6\""},
      {FWYard, 2, "2yd."},
      {FWYard, 1.999999999, "2yd."},
      {FWYard, 0, "0'"},
      {FWMile, 1.5, "1mi.-2640'"},
      {FWMile, 2.9999999999, "3mi."},
      {FWInch, 0, "0\""},
      {FWInch, -2.5, "-2.5\""},
      {FWDegree, 30, "30deg"},
      {FWMinuteArc, 7.5, "7.5'"},
  };
  for (const auto& [unit, value, text] : cases) EXPECT_EQ(Text(unit, value), text);
}

template <class Unit>
struct ParsedCase {
  const char* text;
  double value;
  const Unit& unit;
};

template <class Unit>
void ExpectParsed(std::initializer_list<ParsedCase<Unit>> cases) {
  for (const auto& [text, expected, expectedUnit] : cases) {
    double value = 0;
    Unit* unit = nullptr;
    ASSERT_TRUE(Unit::Parse(text, &value, &unit)) << text;
    EXPECT_NEAR(value, expected, 1e-9) << text;
    EXPECT_STREQ(unit->GetName(), expectedUnit.GetName()) << text;
    EXPECT_TRUE(Unit::MayBecomeValid(text)) << text;
  }
}

TEST(Units, ReadWhatPeopleWrite) {
  ExpectParsed<FWLengthUnit>({
      {"5 ft 3 in", 5.25, FWFoot},
      {"2 m 50 cm", 2.5, FWMeter},
      {"7 cm", 7, FWCentimeter},
      {"3", 3, FWMeter},
      {"", 0, FWMeter},
      {"  ", 0, FWMeter},
      {"3 ", 3, FWMeter},
      {"3/4 in", 0.75, FWInch},
      {"1 1/2\"", 1.5, FWInch},
      {"-1 1/2 Inches", -1.5, FWInch},
      {"1,5E1 Kilometer", 15, FWKilometer},
      {"2 mi", 2, FWMile},
      {"2mm", 2, FWMillimeter},
      {"4 deca", 4, FWDecameter},
      {"4 d", 4, FWDecimeter},
      {"2 m - 50 cm", 2.5, FWMeter},  // a hyphen of its own
      {"2 m -50 cm 10 cm", 1.6, FWMeter},
      {"2m-50cm", 1.5, FWMeter},
      {"5'-6\"", 5.5, FWFoot},
  });
  ExpectParsed<FWAngleUnit>(
      {{"30", 30, FWDegree}, {"1 deg 30' 36\"", 1.51, FWDegree}, {"2rad.", 2, FWRadian}});
}

TEST(Units, RefuseWhatIsNoMeasure) {
  for (const char* text : {"five", "5 x", "5 m!", "1/0 in", "3/4", "5 deg"}) {
    double value = -1;
    FWLengthUnit* unit = nullptr;
    EXPECT_FALSE(FWLengthUnit::Parse(text, &value, &unit)) << text;
    EXPECT_TRUE(value == -1 && !unit) << text;
  }
}

// What a field shows must be what it is read as.
template <class Unit>
void ExpectReadAsPrinted() {
  for (const Unit* const unit : Unit::List()) {
    for (const double value : {0.0, 0.25, 1.0, 1.5, 2.75, 5.5, 1234.5, -0.25, -1.5, -5.5}) {
      const std::string text = Text(*unit, value);
      double read = 0;
      Unit* readUnit = nullptr;
      ASSERT_TRUE(Unit::Parse(text, &read, &readUnit)) << text;
      EXPECT_NEAR(read * readUnit->GetFactor() / unit->GetFactor(), value, 0.001) << text;
      for (size_t length = 0; length <= text.size(); ++length)
        EXPECT_TRUE(Unit::MayBecomeValid(text.substr(0, length))) << text << " up to " << length;
    }
  }
}

TEST(Units, ReadWhatTheyPrint) {
  ExpectReadAsPrinted<FWLengthUnit>();
  ExpectReadAsPrinted<FWAngleUnit>();
}

TEST(Units, AreFoundAndListed) {
  EXPECT_EQ(FWLengthUnit::FindByName("Foot"), &FWFoot);
  EXPECT_EQ(FWLengthUnit::FindByName("feet"), nullptr);
  EXPECT_EQ(FWLengthUnit::FindByName("degree"), nullptr);
  EXPECT_EQ(FWLengthUnit::Find(-106), &FWFoot);
  EXPECT_EQ(FWAngleUnit::Find(-203 + 0x10000), &FWMinuteArc);
  EXPECT_EQ(FWAngleUnit::Find(-106), nullptr);
  EXPECT_EQ(FWLengthUnit::List(),
            (std::vector<FWLengthUnit*>{&FWKilometer, &FWDecameter, &FWMeter, &FWDecimeter, &FWCentimeter,
                                        &FWMillimeter, &FWMile, &FWYard, &FWFoot, &FWInch}));
}

TEST(Units, CountInTheCurrentOne) {
  FWLengthUnit::SetCurrent(FWCentimeter);
  EXPECT_EQ(FWMeter.GetFactor(), 100);
  EXPECT_EQ(FWCentimeter.GetFactor(), 1);
  EXPECT_EQ(FWMeter.ToReference(2.5), 250);
  EXPECT_EQ(FWMeter.FromReference(250), 2.5);
  EXPECT_EQ(FWDegree.GetFactor(), 3.14159265359 / 180);
  FWLengthUnit::SetCurrent(FWMeter);
  EXPECT_EQ(FWCentimeter.GetFactor(), 0.01);
}

}  // namespace
