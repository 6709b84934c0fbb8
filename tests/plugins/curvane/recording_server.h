#pragma once

#include <cstring>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "examples/plugin_host/expression_server.h"

namespace test_support {

// The expression server of the example, with a record of what is asked of it. Any of its calls can fail.
class RecordingServer {
  using Connection = plugin_protocol::ExprServerConnection;
  using Functions = plugin_protocol::ExpressionServer;

 public:
  RecordingServer() { current = this; }
  ~RecordingServer() { current = nullptr; }
  RecordingServer(const RecordingServer&) = delete;

  plugin_protocol::ServiceRecord record{.owner = plugin_protocol::kExpressionServerOwner,
                                        .role = plugin_protocol::kExpressionServerRole,
                                        .interface = plugin_protocol::kExpressionInterface,
                                        .entry = [](int32_t function, uint32_t*) {
                                          return reinterpret_cast<void* const*>(&kRecorded)[function];
                                        }};

  struct Handle {
    std::string name;
    uint32_t context = 0;  // of a variable
  };
  std::vector<std::string> calls;      // such as "run X = A1"
  std::map<uint32_t, Handle> handles;  // that have not been released
  int32_t connections = 0;
  size_t failingCall = SIZE_MAX;  // counted from 0
  bool throws = false;            // where it would answer that it has failed

 private:
  static const Functions& Original() {
    static const Functions functions = [] {
      void* found[sizeof(Functions) / sizeof(void*)];
      int32_t index = 0;
      for (void*& function : found) {
        function = plugin_host::ExpressionServerRecord().entry(index++, nullptr);
      }
      Functions bound;
      std::memcpy(&bound, found, sizeof bound);
      return bound;
    }();
    return functions;
  }

  // Whether the call is to fail.
  static bool Note(const std::string& call) {
    current->calls.push_back(call);
    if (current->calls.size() - 1 != current->failingCall) return false;
    if (current->throws) throw std::runtime_error("the server");
    return true;
  }
  static uint32_t Keep(uint32_t handle, const std::string& name, uint32_t context) {
    if (handle != 0) current->handles[handle] = {name, context};
    return handle;
  }
  static std::string Take(uint32_t handle) {
    const auto found = current->handles.find(handle);
    if (found == current->handles.end()) return "what is not there";
    const std::string name = found->second.name;
    current->handles.erase(found);
    return name;
  }

  static inline RecordingServer* current;
  static constexpr Functions kRecorded{
      .open =
          [](Connection* connection) {
            if (Note("open")) return;
            ++current->connections;
            Original().open(connection);
          },
      .close =
          [](Connection*) {
            --current->connections;
            Note("close");
          },
      .compile = [](Connection* connection, const char* text) -> uint32_t {
        if (Note(std::string("compile ") + text)) return 0;
        return Keep(Original().compile(connection, text), text, 0);
      },
      .releaseStatement =
          [](Connection* connection, uint32_t statement) {
            Original().releaseStatement(connection, statement);
            Note("release " + Take(statement));
          },
      .createContext = [](Connection* connection) -> uint32_t {
        return Note("create context") ? 0 : Keep(Original().createContext(connection), "context", 0);
      },
      .releaseContext =
          [](Connection* connection, uint32_t context) {
            Original().releaseContext(connection, context);
            std::erase_if(current->handles,
                          [=](const auto& entry) { return entry.second.context == context; });
            Note("release " + Take(context));
          },
      .declareVariable = [](Connection* connection, uint32_t context, const char* name, uint32_t type,
                            const double* value) -> uint32_t {
        std::ostringstream call;
        call << "declare " << name << " = " << *value;
        if (Note(call.str())) return 0;
        return Keep(Original().declareVariable(connection, context, name, type, value), name, context);
      },
      .releaseVariable =
          [](Connection* connection, uint32_t variable) {
            Original().releaseVariable(connection, variable);
            Note("release " + Take(variable));
          },
      .readVariable =
          [](Connection* connection, uint32_t variable, uint32_t* word, double* value) {
            Note("read " + current->handles[variable].name);
            Original().readVariable(connection, variable, word, value);
          },
      .execute = [](Connection* connection, uint32_t context, uint32_t statement) -> int32_t {
        if (Note("run " + current->handles[statement].name)) return 1;
        return Original().execute(connection, context, statement);
      },
  };
};

}  // namespace test_support
