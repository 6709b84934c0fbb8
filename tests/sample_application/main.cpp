#include "framework/desktop/desktop.h"
#include "framework/desktop/qt/qt_side.h"
#include "tests/sample_application/sample_application.h"

int main() {
  desktop::Begin(desktop::MakeNativeSide());
  return sample::Run() ? 0 : 1;
}
