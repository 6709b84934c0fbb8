#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "plugins/curvane/instance.h"
#include "plugins/sdk/errors.h"
#include "tests/plugins/curvane/recording_server.h"
#include "tests/plugins/stand_in_host.h"

namespace test_support {

// A program in which people model, with an expression server and channels. It has one object, a surface of
// these formulas.
class Modeller : public StandInHost {
 public:
  explicit Modeller(const std::vector<std::string>& formulas) : StandInHost(plugins::PluginServeCall) {
    plugins::GetHostEnvironment() = {};
    ServeChannels();
    services[plugin_protocol::Code("PIRQ")] = [](void*) { return plugin_protocol::kDone; };
    EXPECT_EQ(Call("INIT"), plugin_protocol::kDone);
    if (!formulas.empty()) SetFormulas(Parse(formulas));
    FindServer();
  }
  ~Modeller() {
    refusedRequest = server.failingCall = SIZE_MAX;
    EXPECT_EQ(Call("FINI"), plugin_protocol::kDone);
    EXPECT_TRUE(server.handles.empty());
    EXPECT_EQ(server.connections, 0);
  }

  static std::vector<plugins::CFormula> Parse(const std::vector<std::string>& texts) {
    std::vector<plugins::CFormula> formulas;
    for (const std::string& text : texts) {
      formulas.push_back(plugins::MakeFormulaForText());
      EXPECT_TRUE(formulas.back().Parse(text)) << formulas.back().message << formulas.back().detail;
    }
    return formulas;
  }

  // As if the object had been stored with them.
  void SetFormulas(std::vector<plugins::CFormula> formulas) {
    plugins::CurvaneInstance instance;
    instance.formulas.formulas = std::move(formulas);
    plugins::CStream measured;
    instance.Write(measured);
    std::string bytes(measured.count, '\0');
    plugins::CMemStream stream({reinterpret_cast<uint8_t*>(bytes.data()), bytes.size()});
    instance.Write(stream);
    EXPECT_EQ(Call("FINI"), plugin_protocol::kDone);
    SetParameters(bytes);
    EXPECT_EQ(Call("INIT"), plugin_protocol::kDone);
  }

  // The plug-in enters itself into the chain, and then finds the server there.
  void FindServer() {
    plugin_protocol::FindServicesRecord record;
    EXPECT_EQ(Call("PINF", record), plugin_protocol::kDone);
    server.record.next = record.services;
    record.services = &server.record;
    record.areComplete = 1;
    EXPECT_EQ(Call("PINF", record), plugin_protocol::kDone);
  }

  // Builds the surface anew, with the values of these channels: "Group/Name".
  int32_t Build(const std::map<std::string, double>& values = {}) {
    wanted = values;
    EXPECT_EQ(Call("ICHN"), plugin_protocol::kDone);
    EXPECT_EQ(Call("LCHN"), plugin_protocol::kDone);
    EXPECT_EQ(SetMatrices(), plugin_protocol::kDone);
    built = {};
    server.calls.clear();
    return Generate();
  }

  std::string Describe(int32_t error) {
    plugin_protocol::DescribeRecord record;
    record.errorCode = error;
    Call("DESC", record);
    return {record.answer.characters, record.answer.length};
  }

  RecordingServer server;
  std::vector<std::string> channelNames;

 private:
  union Channel {
    double real = 0;
    uint32_t integer;
  };

  void ServeChannels() {
    using namespace plugin_protocol;
    services[Code("ACHN")] = [this](void* block) {
      auto& added = *static_cast<AddChannelBlock*>(block);
      const std::string name(added.name.characters, added.name.length);
      if (added.type == ChannelType::label) {
        group = name + "/";
      } else if (added.type == ChannelType::groupEnd) {
        group.clear();
      } else {
        Channel& channel = channels[added.channel = uint32_t(channels.size()) + 1];
        const auto value = wanted.find(group + name);
        if (added.type == ChannelType::integer) {
          std::memcpy(&channel.integer, added.value, sizeof channel.integer);
          if (value != wanted.end()) channel.integer = uint32_t(value->second);
        } else {
          std::memcpy(&channel.real, added.value, sizeof channel.real);
          if (value != wanted.end()) channel.real = value->second;
        }
        channelNames.push_back(group + name);
      }
      return kDone;
    };
    services[Code("GCHN")] = [this](void* block) {
      auto& request = *static_cast<ChannelBlock*>(block);
      const auto found = channels.find(request.channel);
      if (found == channels.end()) return kBadRecord;
      request.value = &found->second;
      return kDone;
    };
  }

  std::map<std::string, double> wanted;
  std::map<uint32_t, Channel> channels;
  std::string group;
};

}  // namespace test_support
