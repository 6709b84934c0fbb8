#include "pellix/link/host_names.h"

#include <gtest/gtest.h>

#include <vector>

#include "tests/support/display.h"

using test_support::Output;

TEST(HostNames, ReadAndWriteDottedTexts) {
  EXPECT_EQ(Net_NameToAddress("10.0.0.1"), 0x0A000001u);
  EXPECT_EQ(Net_NameToAddress("255.255.255.255"), 0xFFFFFFFFu);
  EXPECT_EQ(Net_FormatAddress(0x7F000001), "127.0.0.1");
  EXPECT_EQ(Net_FormatAddress(0), "0.0.0.0");
  EXPECT_EQ(Net_AddressToName(0xC0000201), "192.0.2.1");  // reserved for examples
}

TEST(HostNames, AreThoseOfTheSystem) {
  const std::string known = Output("getent ahostsv4 localhost | head -n 1 | cut -d ' ' -f 1 | tr -d '\\n'");
  std::vector<const char*> unknown = {"", "no such host", "missing.invalid"};
  if (known.empty()) {
    unknown.push_back("localhost");  // on a system where nobody has listed it yet
  } else {
    EXPECT_EQ(Net_FormatAddress(Net_NameToAddress("localhost")), known);
  }
  for (const char* name : unknown) EXPECT_THROW(Net_NameToAddress(name), Net_BadNameX) << name;
}

// By which a master can tell this host from others.
TEST(HostNames, TheLocalAddressIsLoopbackOnlyWhereThereIsNoOther) {
  const std::string address = Net_FormatAddress(Net_GetLocalAddress());
  const std::string others = Output("hostname -I | tr -d '\\n'");  // those of all interfaces but loopback
  if (others.find('.') == others.npos) {
    EXPECT_TRUE(address.starts_with("127.")) << address;
  } else {
    EXPECT_NE((' ' + others + ' ').find(' ' + address + ' '), others.npos) << address << " of " << others;
  }
}
