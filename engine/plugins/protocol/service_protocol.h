#pragma once

#include <cstddef>

#include "engine/plugins/protocol/plugin_codes.h"

// How plug-ins of one host find each other. With PINF they get a chain of records: first to enter their own,
// later to look for the one they need.
namespace plugin_protocol {

// What a service hands out for each of its functions. The second argument is reserved.
using ServiceEntry = void* (*)(int32_t function, uint32_t* word);

struct ServiceRecord {
  uint32_t owner = 0;
  uint32_t size = sizeof(ServiceRecord);
  ServiceRecord* next = nullptr;
  uint32_t reserved = 0;
  uint32_t role = 0;
  uint32_t reserved2 = 0;
  uint32_t interface = 0;
  ServiceEntry entry = nullptr;  // of a server
  uint32_t reserved3 = 0;
};
constexpr uint32_t kLeastServerSize = offsetof(ServiceRecord, entry) + sizeof(ServiceEntry);

// ---- The expression server, which runs the statements of formulas ----

constexpr uint32_t kExpressionServerOwner = Code("XPRS");
constexpr uint32_t kExpressionServerRole = Code("XPSV");
constexpr uint32_t kExpressionClientRole = Code("XPCL");
constexpr uint32_t kExpressionInterface = Code("x8DL");
constexpr uint32_t kConnectionIsOpen = Code("ALVE");
constexpr uint32_t kRealVariable = Code("REAL");

struct ExprServerConnection {
  uint32_t state = 0;  // the server sets kConnectionIsOpen
  uint32_t interface = 0;
  void (*callback)() = nullptr;
  void* client = nullptr;
};

// In the order in which the entry numbers them. Handles are never 0, which stands for failure. A statement is
// "name = expression"; its names are looked for in the context with which it is run.
struct ExpressionServer {
  void (*open)(ExprServerConnection*);
  void (*close)(ExprServerConnection*);
  uint32_t (*compile)(ExprServerConnection*, const char* statement);
  void (*releaseStatement)(ExprServerConnection*, uint32_t statement);
  uint32_t (*createContext)(ExprServerConnection*);
  void (*releaseContext)(ExprServerConnection*, uint32_t context);
  uint32_t (*declareVariable)(ExprServerConnection*, uint32_t context, const char* name, uint32_t type,
                              const double* value);
  void (*releaseVariable)(ExprServerConnection*, uint32_t variable);
  void (*readVariable)(ExprServerConnection*, uint32_t variable, uint32_t* word, double* value);
  int32_t (*execute)(ExprServerConnection*, uint32_t context, uint32_t statement);  // 0, or an error number
};

}  // namespace plugin_protocol
