#pragma once

#include <cstdint>
#include <memory>

#include "engine/plugins/protocol/geometry_protocol.h"
#include "engine/plugins/protocol/service_protocol.h"

namespace plugins {

// The expression server, which some hosts bring along. Copies share one connection.
class ExprServerClient {
  using Server = plugin_protocol::ExpressionServer;
  struct Link {
    Server server;
    plugin_protocol::ExprServerConnection record;
  };
  template <class Function, class... Arguments>
  auto Call(Function Server::*function, Arguments... arguments) const {
    return (link->server.*function)(&link->record, arguments...);
  }

 public:
  // Enters Curvane into the host's chain of services, or looks there for the server.
  void Connect(plugin_protocol::FindServicesRecord& record);
  void Close();  // when no other copy is connected
  bool IsOpen() const { return link && link->record.state == plugin_protocol::kConnectionIsOpen; }

  uint32_t CompileExpression(const char* statement) const { return Call(&Server::compile, statement); }
  void ReleaseExpression(uint32_t statement) const { Call(&Server::releaseStatement, statement); }
  uint32_t CreateContext() const { return Call(&Server::createContext); }
  void ReleaseContext(uint32_t context) const { Call(&Server::releaseContext, context); }
  uint32_t DeclareVariable(uint32_t context, const char* name, uint32_t type, double value) const {
    return Call(&Server::declareVariable, context, name, type, &value);
  }
  void ReleaseVariable(uint32_t variable) const { Call(&Server::releaseVariable, variable); }
  double ReadVariable(uint32_t variable) const;
  int32_t Execute(uint32_t context, uint32_t statement) const {
    return Call(&Server::execute, context, statement);
  }

 private:
  std::shared_ptr<Link> link;
};

}  // namespace plugins
