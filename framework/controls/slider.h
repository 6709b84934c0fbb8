#pragma once

#include "framework/application/views/view.h"

// Holds a number between two others. What it looks like, those derived from it decide.
class Slider : public FWView {
 public:
  static constexpr const char* kClassName = "Slider";

  bool DoMouseDown(FWEvent& event) override;
  FWStr<255> GetClassName() const override { return FWStr<255>(kClassName); }
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetRange(float newMinimum, float newMaximum, float newValue, int32_t newSteps);
  void SetValue(float newValue);  // as near as steps and two decimals allow; draws it
  float GetValue() const { return value; }
  void SetMinimum(float newMinimum);
  float GetMinimum() const { return minimum; }
  void SetMax(float newMaximum);
  float GetMax() const { return maximum; }
  void SetSteps(int32_t newSteps);  // 0 or 1: any value

 protected:
  virtual void StepArrow(FWDrawContext& /*context*/, bool /*isFirst*/) {}
  virtual bool HitThumb(const FWPoint& /*point*/) const { return false; }
  virtual void DrawArrows(FWDrawContext& /*context*/, int32_t /*which*/) {}
  virtual float ValueFromPoint(const FWPoint& /*point*/) const { return 0; }

  void SetHorizontal(bool flag) { isHorizontal = flag; }
  void SetTrack(const FWRect& rect) { track = rect; }
  const FWRect& GetTrack() const { return track; }
  bool IsTracking() const { return isTracking; }

 private:
  struct Arrow {
    FWRect rect;
    bool isPressed = false;
  };
  float Constrain(float wanted) const;
  void CalcStepSize();
  void TakeValue(float newValue);
  void TrackValue(const FWPoint& start);
  void PressArrow(Arrow& arrow, bool isFirst);

  bool isHorizontal = false;
  bool hasArrows = false;
  Arrow arrows[2];
  FWRect track;
  bool isTracking = false;
  float minimum = 0, maximum = 100, value = 0;
  int32_t steps = 0;
  float stepSize = 0;
};
