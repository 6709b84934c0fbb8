#include "framework/desktop/desktop.h"
#include "framework/desktop/qt/qt_side.h"
#include "slave/application.h"

int main() {
  desktop::Begin(desktop::MakeNativeSide());
  return SlaveAppMain();
}
