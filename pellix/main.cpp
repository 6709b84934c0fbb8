#include "framework/desktop/desktop.h"
#include "framework/desktop/qt/qt_side.h"
#include "pellix/application.h"

int main() {
  desktop::Begin(desktop::MakeNativeSide());
  return PellixAppMain();
}
