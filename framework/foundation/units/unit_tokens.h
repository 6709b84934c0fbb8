#pragma once

#include "framework/foundation/text/regex_lexer.h"

// A number that a lexer has found, with the unit behind it.
class FWUnitTokenAction : public RETokenAction {
 public:
  void Perform() override { value = text.GetDouble(); }
  double GetValue() const { return value; }
  char GetSign() const { return text.GetLength() > 0 ? text.GetText()[0] : 0; }  // if it is one

 protected:
  double value = 0;
};

// "1 1/2 in", "3/4in", or no number at all.
class FWRationalInchAction : public FWUnitTokenAction {
 public:
  void Perform() override;
};
