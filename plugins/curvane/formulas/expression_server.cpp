#include "plugins/curvane/formulas/expression_server.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "plugins/sdk/host.h"

namespace plugins {

using namespace plugin_protocol;

// ---- Finding it ----

static ServiceRecord ownRecord;  // in the host's chain, as long as the library is loaded

static void RegisterClientRecord(ServiceRecord*& services) {
  ServiceRecord** place = &services;
  while (*place && *place != &ownRecord) place = &(*place)->next;
  if (!*place) {
    ownRecord = {.owner = Code("SURF"), .role = kExpressionClientRole, .interface = kExpressionInterface};
    *place = &ownRecord;
  }
  HostBlock request;
  PluginCallHost(Code("PIRQ"), request);
  PluginForgive();
}

static const ServiceRecord* FindServer(const ServiceRecord* services) {
  const auto isServer = [](const ServiceRecord& record) {
    return record.owner == kExpressionServerOwner && record.size >= kLeastServerSize &&
           record.role == kExpressionServerRole && record.interface == kExpressionInterface;
  };
  while (services && !isServer(*services)) services = services->next;
  return services;
}

// False when a function is missing.
static bool BindServer(ServiceEntry entry, ExpressionServer& server) {
  void* functions[sizeof server / sizeof(void*)];
  uint32_t word = 0;
  for (int32_t i = 0; i < int32_t(std::size(functions)); ++i) functions[i] = entry(i, &word);
  std::memcpy(&server, functions, sizeof server);
  return std::ranges::count(functions, nullptr) == 0;
}

void ExprServerClient::Connect(FindServicesRecord& record) {
  if (IsOpen()) return;
  if (!record.areComplete) return RegisterClientRecord(record.services);
  const ServiceRecord* const found = FindServer(record.services);
  auto made = std::make_shared<Link>();
  if (!found || !found->entry || !BindServer(found->entry, made->server)) return;
  made->record = {.interface = kExpressionInterface, .callback = [] {}, .client = made.get()};
  link = std::move(made);
  try {
    Call(&Server::open);
  } catch (...) {  // of the server
  }
}

void ExprServerClient::Close() {
  if (IsOpen() && link.use_count() == 1) {
    try {
      Call(&Server::close);
    } catch (...) {
    }
  }
  link.reset();
}

double ExprServerClient::ReadVariable(uint32_t variable) const {
  uint32_t word = 0;
  double value = 0;
  Call(&Server::readVariable, variable, &word, &value);
  return value;
}

}  // namespace plugins
