#pragma once

#include <type_traits>

#include "framework/application/drawing/draw_context.h"

// Keeps one setting of a context, and puts it back.
template <auto get, auto set>
class FWSettingSaver {
 public:
  explicit FWSettingSaver(FWDrawContext& context) : context(context), setting((context.*get)()) {}
  ~FWSettingSaver() { (context.*set)(setting); }
  FWSettingSaver(const FWSettingSaver&) = delete;

 private:
  FWDrawContext& context;
  const std::invoke_result_t<decltype(get), FWDrawContext&> setting;
};
using FWForeColorSaver = FWSettingSaver<&FWDrawContext::GetForeColor, &FWDrawContext::SetForeColor>;
using FWPenModeSaver = FWSettingSaver<&FWDrawContext::GetPenMode, &FWDrawContext::SetPenMode>;
using FWOriginSaver = FWSettingSaver<&FWDrawContext::GetOrigin, &FWDrawContext::SetOrigin>;
using FWTextStyleSaver = FWSettingSaver<&FWDrawContext::GetFont, &FWDrawContext::SetFont>;

class FWColorSaver {
 public:
  explicit FWColorSaver(FWDrawContext& context) : foreColor(context), backColor(context) {}

 private:
  const FWForeColorSaver foreColor;
  const FWSettingSaver<&FWDrawContext::GetBackColor, &FWDrawContext::SetBackColor> backColor;
};

// Colours, pen mode and text style.
class FWDrawingSaver {
 public:
  explicit FWDrawingSaver(FWDrawContext& context) : colors(context), penMode(context), style(context) {}

 private:
  const FWColorSaver colors;
  const FWPenModeSaver penMode;
  const FWTextStyleSaver style;
};

// These two begin with a setting of their own.

class FWBackColorSaver : FWSettingSaver<&FWDrawContext::GetBackColor, &FWDrawContext::SetBackColor> {
 public:
  FWBackColorSaver(FWDrawContext& context, const FWColor& newColor) : FWSettingSaver(context) {
    context.SetBackColor(newColor);
  }
};

class FWClipSaver {
 public:
  FWClipSaver(FWDrawContext& context, const FWRect* newClip)
      : context(context), clip(context.SetClip(newClip)) {}
  ~FWClipSaver() { context.SetClip(&clip); }
  FWClipSaver(const FWClipSaver&) = delete;

 private:
  FWDrawContext& context;
  const FWRect clip;
};
