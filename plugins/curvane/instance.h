#pragma once

#include <memory>

#include "plugins/curvane/formulas/expression_server.h"
#include "plugins/curvane/formulas/formula_set.h"

namespace plugins {

// What an object that uses Curvane has set.
struct CurvaneInstance : std::enable_shared_from_this<CurvaneInstance> {
  CurvaneInstance() : formulas(MakeFormulaSet()) {}

  bool Read(CStream& stream);
  void Write(CStream& stream) const;

  ExprServerClient server;
  double scale = 1;
  int32_t flip = 0;            // turns the surface inside out
  int32_t triangles = 0;       // in place of quadrangles
  int32_t currentFormula = 1;  // that the settings show, from 1
  int32_t editorWidth = 0;     // of the window for expressions; 0: its own
  CFormulaSet formulas;

  // Not stored.
  bool isFirstUse = true;
  bool hasChannels = false;
  void* hostReference = nullptr;
  uint32_t scaleChannel = 0;
};

CurvaneInstance* CurvaneGetInstance();  // of the current call; null when there can't be one

// Once a person has confirmed new settings: into the host's channels and the scene.
void CurvaneCommit(CurvaneInstance& instance);

void CurvaneTakeChannels(CurvaneInstance& instance, CurvaneInstance& from);  // which has the same formulas
void CurvaneDeclareChannels(CurvaneInstance& instance);
void CurvaneReadChannels(CurvaneInstance& instance);
void CurvaneFinish();

}  // namespace plugins
