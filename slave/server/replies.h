#pragma once

#include <string>

#include "slave/server/master_state.h"

// One question of a master, and what becomes of it.

struct RCP_Question {
  Bytes request;
  RCP_RequestType type;
  RCP_Caller caller;
};

struct RCP_Reply {
  uint16_t code = kRCP_Success;
  ByteWriter data;                  // of the result
  std::string master, job, status;  // for the window; what is empty stays as it is
  bool endsConnection = false;
};
